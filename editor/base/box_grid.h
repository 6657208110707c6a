// Finds the boxes that meet a box, among many.
//
// A box is listed in every square of a grid that it touches. One that would touch too many goes
// into a coarser grid, and so on: the levels of a quadtree, each kept as an array. What lies beyond
// the area counts to the squares at its rim, so any coordinates will do.
#pragma once

#include <algorithm>
#include <vector>

#include "zibdb/extents.h"

class BoxGrid {
 public:
  /// For about so many boxes, most of which lie in the area.
  BoxGrid(const Extents& area, int expected);

  void add(const Extents& box, int value);
  void remove(const Extents& box, int value);

  /// Calls `take(value, box)` once for each box that meets `query`, edges included. The same
  /// history gives the same order.
  template <class Take>
  void visit(const Extents& query, Take take) const {
    for (const Level& level : levels_) {
      if (level.squares.empty()) continue;
      const Extents range = rangeOf(level, query);
      for (int y = range.yMin; y <= range.yMax; ++y) {
        for (int x = range.xMin; x <= range.xMax; ++x) {
          for (const Item& item : level.squares[y * level.columns + x]) {
            const Extents& box = item.box;
            // One branch for all four sides: none of them could be foreseen.
            if ((box.xMin > query.xMax) | (box.xMax < query.xMin) | (box.yMin > query.yMax) |
                (box.yMax < query.yMin))
              continue;
            // Of the squares that both touch, only the lower left one answers.
            if (x > range.xMin && level.column(box.xMin - origin_.x) < x) continue;
            if (y > range.yMin && level.row(box.yMin - origin_.y) < y) continue;
            take(item.value, box);
          }
        }
      }
    }
  }

  /// The same without the boxes that only touch it.
  template <class Take>
  void visitOverlapping(const Extents& query, Take take) const {
    visit(query, [&](int value, const Extents& box) {
      if (box.xMin < query.xMax && query.xMin < box.xMax && box.yMin < query.yMax &&
          query.yMin < box.yMax)
        take(value, box);
    });
  }

 private:
  struct Item {
    Extents box;
    int value;
  };
  struct Level {
    int shift, columns, rows;                ///< a square's side is two to the power of `shift`
    std::vector<std::vector<Item>> squares;  ///< none until it gets a box

    int column(int64_t x) const { return int(std::clamp<int64_t>(x >> shift, 0, columns - 1)); }
    int row(int64_t y) const { return int(std::clamp<int64_t>(y >> shift, 0, rows - 1)); }
  };

  Extents rangeOf(const Level& level, const Extents& box) const {
    return {level.column(box.xMin - origin_.x), level.row(box.yMin - origin_.y),
            level.column(box.xMax - origin_.x), level.row(box.yMax - origin_.y)};
  }
  template <class Change>
  void changeSquaresOf(const Extents& box, Change change);

  struct {
    int64_t x = 0, y = 0;
  } origin_;
  std::vector<Level> levels_;  ///< the finest first; the last takes any box
};
