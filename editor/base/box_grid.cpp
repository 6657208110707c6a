/*
 * Builds the levels of the grid and files boxes in them. Both add and remove let changeSquaresOf
 * choose the level and its squares from the box alone, so a box has to be removed with the extents
 * it was added with.
 */
#include "editor/base/box_grid.h"

namespace {

constexpr int kBoxesPerSquare = 2;
constexpr int kMostSquaresOfBox = 48;
constexpr int kShiftBetweenLevels = 2;

}  // namespace

BoxGrid::BoxGrid(const Extents& area, int expected) : origin_{area.xMin, area.yMin} {
  const int64_t width = std::max<int64_t>(int64_t{area.xMax} - area.xMin, 0);
  const int64_t height = std::max<int64_t>(int64_t{area.yMax} - area.yMin, 0);
  const auto squaresAt = [&](int shift) {
    return double((width >> shift) + 1) * double((height >> shift) + 1);
  };
  // Doubles the side of the squares until there are at most half as many as boxes expected: 100
  // boxes allow 50 squares.
  int shift = 0;
  while (squaresAt(shift) > std::max(expected / kBoxesPerSquare, 1)) ++shift;
  for (;; shift += kShiftBetweenLevels) {
    levels_.push_back({shift, int(width >> shift) + 1, int(height >> shift) + 1, {}});
    // The last level has at most 48 squares, so changeSquaresOf finds room there for any box.
    if (squaresAt(shift) <= kMostSquaresOfBox) break;
  }
}

template <class Change>
void BoxGrid::changeSquaresOf(const Extents& box, Change change) {
  for (Level& level : levels_) {
    const Extents range = rangeOf(level, box);
    if ((range.xMax - range.xMin + 1) * (range.yMax - range.yMin + 1) > kMostSquaresOfBox) continue;
    // Takes effect on first use only; later the size already fits and the lists stay.
    level.squares.resize(level.columns * level.rows);
    for (int y = range.yMin; y <= range.yMax; ++y)
      for (int x = range.xMin; x <= range.xMax; ++x) change(level.squares[y * level.columns + x]);
    return;
  }
}

void BoxGrid::add(const Extents& box, int value) {
  changeSquaresOf(box, [&](std::vector<Item>& items) { items.push_back({box, value}); });
}

void BoxGrid::remove(const Extents& box, int value) {
  changeSquaresOf(box, [&](std::vector<Item>& items) {
    std::erase_if(items, [&](const Item& item) { return item.value == value; });
  });
}
