// Finds, among many numbered boxes, those that overlap a given one.
//
// The area is cut into square bins, and a box is listed in every bin that it reaches. What lies
// outside the area counts at its edge, so any box may be entered and asked for.
#pragma once

#include <bit>
#include <cmath>
#include <vector>

#include "editor/placer/room/boxes.h"

class PlacementGrid {
 public:
  PlacementGrid() : bins_(1) {}
  PlacementGrid(const Extents& area, int expectedBoxes) : origin_{area.xMin, area.yMin} {
    constexpr int64_t kMostBinsAcross = 256;
    const int64_t width = std::max<int64_t>(widthOf(area), 1);
    const int64_t height = std::max<int64_t>(heightOf(area), 1);
    const double side = std::sqrt(double(width) * double(height) / std::max(expectedBoxes, 1));
    shift_ = std::bit_width(uint64_t(std::max(int64_t(side), (width + height) / kMostBinsAcross)));
    columns_ = int(width >> shift_) + 1;
    rows_ = int(height >> shift_) + 1;
    bins_.resize(size_t(columns_) * rows_);
  }

  void add(int number, const Extents& box) {
    for (int y = row(box.yMin); y <= row(box.yMax); ++y)
      for (int x = column(box.xMin); x <= column(box.xMax); ++x)
        bins_[y * columns_ + x].push_back({box, number});
  }

  /// `box` is the one that it was added with.
  void remove(int number, const Extents& box) {
    for (int y = row(box.yMin); y <= row(box.yMax); ++y)
      for (int x = column(box.xMin); x <= column(box.xMax); ++x)
        std::erase_if(bins_[y * columns_ + x], [=](const Item& i) { return i.number == number; });
  }

  /// Calls visit(number, box) once for each.
  template <class Visit>
  void forOverlapping(const Extents& box, Visit visit) const {
    const int left = column(box.xMin), right = column(box.xMax);
    const int bottom = row(box.yMin), top = row(box.yMax);
    for (int y = bottom; y <= top; ++y) {
      for (int x = left; x <= right; ++x) {
        for (const Item& item : bins_[y * columns_ + x]) {
          if (!overlap(item.box, box)) continue;
          const bool metBefore =
              (x > left && column(item.box.xMin) < x) || (y > bottom && row(item.box.yMin) < y);
          if (!metBefore) visit(item.number, item.box);
        }
      }
    }
  }

 private:
  struct Item {
    Extents box;
    int number;
  };

  int binAt(int64_t way, int count) const {
    return int(std::clamp<int64_t>(way >> shift_, 0, count - 1));
  }
  int column(int x) const { return binAt(int64_t{x} - origin_.x, columns_); }
  int row(int y) const { return binAt(int64_t{y} - origin_.y, rows_); }

  Point origin_;
  int shift_ = 0;  ///< a bin's side is two to this power
  int columns_ = 1, rows_ = 1;
  std::vector<std::vector<Item>> bins_;
};
