// Finds among many boxes those near a place. Made once, then only asked.
#pragma once

#include <span>

#include "editor/pour/shapes/curve.h"

namespace pour {

class Grid {
 public:
  Grid() = default;
  explicit Grid(std::vector<Box> boxes);

  const Box& bounds() const { return bounds_; }
  const Box& box(int item) const { return boxes_[item]; }
  int cellCount() const { return columns_ * rows_; }
  std::span<const int> cell(int index) const {
    return {items_.data() + starts_[index], items_.data() + starts_[index + 1]};
  }

  /// Asks about each item whose box meets `window`, once, until the answer is true.
  template <class Question>
  bool any(const Box& window, Question&& question) const {
    if (boxes_.empty() || !window.meets(bounds_)) return false;
    const Cell first = cellOf(window.low), last = cellOf(window.high);
    for (int row = first.row; row <= last.row; ++row) {
      for (int column = first.column; column <= last.column; ++column) {
        for (const int item : cell(row * columns_ + column)) {
          const Cell home = homes_[item];
          const bool isFirstSight =
              std::max(home.column, first.column) == column && std::max(home.row, first.row) == row;
          if (isFirstSight && boxes_[item].meets(window) && question(item)) return true;
        }
      }
    }
    return false;
  }

  template <class Visit>
  void each(const Box& window, Visit&& visit) const {
    any(window, [&](int item) { return visit(item), false; });
  }

 private:
  struct Cell {
    int column, row;
  };
  Cell cellOf(Vec p) const {
    return {int(std::clamp((p.x - bounds_.low.x) * cellsPerUnit_, 0.0, columns_ - 1.0)),
            int(std::clamp((p.y - bounds_.low.y) * cellsPerUnit_, 0.0, rows_ - 1.0))};
  }

  std::vector<Box> boxes_;
  std::vector<Cell> homes_;  ///< where each box has its lower left corner
  Box bounds_;
  double cellsPerUnit_ = 0;
  int columns_ = 0, rows_ = 0;
  std::vector<size_t> starts_;  ///< by cell, into `items_`
  std::vector<int> items_;
};

}  // namespace pour
