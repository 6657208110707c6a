/*
 * Sorts boxes into the square cells of a grid, each box into every cell that its extent reaches,
 * so that a question about a window looks only at the cells there.
 */
#include "editor/pour/shapes/grid.h"

#include <new>
#include <numeric>

namespace pour {
namespace {

constexpr double kItemsPerCell = 3;
constexpr size_t kMostEntries = 250'000'000;  ///< a gigabyte

}  // namespace

Grid::Grid(std::vector<Box> boxes) : boxes_(std::move(boxes)) {
  if (boxes_.empty()) return;
  for (const Box& box : boxes_) bounds_.add(box);
  const Vec size = bounds_.high - bounds_.low + Vec{1, 1};
  const double cells = double(boxes_.size()) / kItemsPerCell;
  // Aims at a third as many cells as boxes; the second limit keeps a long thin area from getting
  // far more columns or rows than that.
  cellsPerUnit_ = std::min(std::sqrt(cells / (size.x * size.y)), cells / std::max(size.x, size.y));
  columns_ = int(size.x * cellsPerUnit_) + 1;
  rows_ = int(size.y * cellsPerUnit_) + 1;

  const auto eachCellOf = [this](int item, auto&& visit) {
    const Cell first = homes_[item], last = cellOf(boxes_[item].high);
    for (int row = first.row; row <= last.row; ++row) {
      for (int column = first.column; column <= last.column; ++column)
        visit(row * columns_ + column);
    }
  };
  const int count = int(boxes_.size());
  homes_.reserve(count);
  starts_.assign(cellCount() + 1, 0);
  size_t entries = 0;
  for (int item = 0; item < count; ++item) {
    homes_.push_back(cellOf(boxes_[item].low));
    eachCellOf(item, [&](int cell) { ++starts_[cell], ++entries; });
    if (entries > kMostEntries) throw std::bad_alloc();
  }
  // Each start is now the end of its cell's items; filling from the back brings it down to their
  // beginning.
  std::partial_sum(starts_.begin(), starts_.end(), starts_.begin());
  items_.resize(entries);
  for (int item = count - 1; item >= 0; --item)
    eachCellOf(item, [&](int cell) { items_[--starts_[cell]] = item; });
}

}  // namespace pour
