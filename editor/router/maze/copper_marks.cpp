/*
 * Turns the outlines of copper into marks on the status cells of the maze. Each shape is reduced
 * to runs of cells, and a Brush rewrites the cells of a run by table lookup, from old status to
 * new. The four tables are built at compile time by underCopper(), for own or foreign copper,
 * fixed or rippable. A Brush picks its tables when it is made, so the goal, and during a hop the
 * shadow, must be set up before.
 */
#include "editor/router/maze/copper_marks.h"

#include <array>
#include <cstdlib>

#include "editor/base/octant.h"
#include "editor/clearances/object_list.h"
#include "editor/router/maze/cost_tables.h"
#include "editor/router/maze/maze_memory.h"

namespace {

constexpr uint8_t kOwnFixed = kCellSolid, kOwnRippable = kCellCopperMask;

/// Where copper of two kinds meets, the own net's wins over another's and fixed over rippable.
constexpr uint8_t underCopper(uint8_t status, bool own, bool rippable) {
  const int code = codeOf(status), copper = status & kCellCopperMask;
  if (code == kCellObstacle || code == kCellOffMap || (code == kCellCopper && copper == 0) ||
      (code >= kCellFailed && (status & kCellSourceSide)))
    return kCellObstacle;
  // Such a cell keeps its code, and only its copper bits change.
  if (code == kCellFailed || code == kCellTooTight) {
    if (!rippable || copper == kCellSolid) return withMark(kCellSolid, code);
    return withMark(own || copper == kOwnRippable ? kOwnRippable : uint8_t{kCellRippable}, code);
  }
  if (own) return rippable && copper != kCellSolid ? kOwnRippable : kOwnFixed;
  // The cell stays the own net's: fixed copper of another net on own rippable copper gives
  // kOwnFixed.
  if (copper == kOwnRippable) return rippable ? kOwnRippable : kOwnFixed;
  if (rippable) return copper == kCellSolid ? kForeignCopper : uint8_t{kCellRippable};
  return copper == kCellSolid && code != kCellCopper ? kOwnFixed : kForeignCopper;
}

using MarkTable = std::array<uint8_t, 256>;

// Bit 0 of the index means own and bit 1 rippable, as tableFor() composes it: foreign rippable
// copper uses table 2.
constexpr auto kMarkTables = [] {
  std::array<MarkTable, 4> tables{};
  for (int kind = 0; kind < 4; ++kind)
    for (int status = 0; status < 256; ++status)
      tables[kind][status] = underCopper(uint8_t(status), kind & 1, kind & 2);
  return tables;
}();

/// Marks one kind of copper on one layer; during a hop in the shadow too, as its net sees it.
class Brush {
 public:
  Brush(int layer, int net, bool rippable)
      : layer_(layer),
        table_(tableFor(net, goalNet(), rippable)),
        shadowTable_(MzGoal.inHop && !maze.shadow.empty() ? &tableFor(net, maze.shadowNet, rippable)
                                                          : nullptr) {}

  void fill(const CellBox& cells) const {
    const CellBox box = cells.within(inner_);
    if (box.high.x < box.low.x) return;
    for (int y = box.low.y; y <= box.high.y; ++y) {
      const int first = maze.indexOf({box.low.x, y}, layer_), last = first + box.high.x - box.low.x;
      translate(maze.cells.data(), first, last, table_);
      if (shadowTable_) translate(maze.shadow.data(), first, last, *shadowTable_);
      // Tiles covered only in part are marked too: if the shift were 4, cells 14 to 33 would touch
      // tiles 0 to 2.
      for (int tile = first >> Maze::kTileShift; tile <= last >> Maze::kTileShift; ++tile)
        maze.tiles[tile] = kTileTouched;
    }
  }

 private:
  static int goalNet() {
    return UrObjValid && MzGoal.objIndex <= UrObjLast() ? UrObj(MzGoal.objIndex).net : 0;
  }
  static const MarkTable& tableFor(int net, int currentNet, bool rippable) {
    return kMarkTables[(net > 0 && net == currentNet) + 2 * rippable];
  }
  static void translate(uint8_t* cell, int first, int last, const MarkTable& table) {
    for (int i = first; i <= last; ++i) cell[i] = table[cell[i]];
  }

  const int layer_;
  const CellBox inner_ = innerCells();
  const MarkTable& table_;
  const MarkTable* const shadowTable_;
};

struct Run {
  int first, last;
};

/// Along one axis whose cell 0 lies at `origin`: the cells from `low` to `high`, or the nearest.
Run cellsCovered(int64_t low, int64_t high, int origin) {
  const int from = clamped(low - origin), to = clamped(high - origin);
  const Run run{halfGridLineAt(from - 1) + 1, halfGridLineAt(to)};
  if (run.first <= run.last) return run;
  // Copper that fits between two lines still marks one. The added quarter grid is half the
  // distance between lines and turns rounding down into rounding to the nearest.
  const int nearest = halfGridLineAt(middle(from, to) + UrState.grid / 4);
  return {nearest, nearest};
}

/// The same for the ends of a track on the grid, which stop at the last step that they reach.
Run stepsCovered(int a, int b, int origin) {
  // Rounded before the origin is taken off, as the steps count from coordinate 0. Ends 12 and 47
  // with step 10 give 20 to 40; 12 and 18 give an empty run, and nothing is marked.
  const int step = routingStep();
  return {halfGridLineAt(roundedUp(std::min(a, b), step) - origin),
          halfGridLineAt(roundedDown(std::max(a, b), step) - origin)};
}

// Both ends must lie on one exact diagonal, as x follows from y: from (2, 3) to (5, 6) it marks
// (2, 3), (3, 4), (4, 5) and (5, 6).
void markDiagonal(const Brush& brush, Cell from, Cell to) {
  if (from.y > to.y) std::swap(from, to);
  const int lean = signOf(to.x - from.x);
  const CellBox inner = innerCells();
  for (int y = std::max(from.y, inner.low.y); y <= std::min(to.y, inner.high.y); ++y) {
    const Cell cell{from.x + lean * (y - from.y), y};
    brush.fill({cell, cell});
  }
}

/// For each cell along the longer axis, a run across it.
void markSlanted(const Brush& brush, Point a, Point b, int halfWidth) {
  // With the longer axis laid along x the slope stays between -1 and 1, and the division below
  // cannot be by zero, since the caller's ends differ.
  const bool isSteep = std::abs(int64_t{b.y} - a.y) > std::abs(int64_t{b.x} - a.x);
  a = fromMapCorner(a), b = fromMapCorner(b);
  if (isSteep) a = transposed(a), b = transposed(b);
  if (a.x > b.x) std::swap(a, b);
  const double slope = (double{1} * b.y - a.y) / (double{1} * b.x - a.x);
  // The half width as measured along the other axis: slope 0.75 and half width 8 give 8 * 1.25 =
  // 10.
  const int reach = truncated(halfWidth * std::hypot(1.0, slope));
  const Run along = cellsCovered(a.x, b.x, 0);
  const int end = std::min(along.last, isSteep ? maze.height : maze.width);
  for (int i = std::max(along.first, 0); i <= end; ++i) {
    const int64_t centre = a.y + std::llround(slope * (int64_t{placeOfHalfGridLine(i)} - a.x));
    const Run across = cellsCovered(centre - reach, centre + reach, 0);
    brush.fill(isSteep ? CellBox{{across.first, i}, {across.last, i}}
                       : CellBox{{i, across.first}, {i, across.last}});
  }
}

}  // namespace

void MazeMarkBox(Point corner, Point opposite, int layer, int radius, int net) {
  if (!maze.has(layer)) return;
  const Brush brush(layer, net, false);
  const auto [left, right] = std::minmax(corner.x, opposite.x);
  const auto [bottom, top] = std::minmax(corner.y, opposite.y);
  const Run rows =
      cellsCovered(int64_t{bottom} - radius, int64_t{top} + radius, UrState.mapBox.yMin);
  for (int y = std::max(rows.first, 0); y <= std::min(rows.last, maze.height); ++y) {
    const int at = pointOf({0, y}).y;
    const double beyond = double(std::max({int64_t{bottom} - at, int64_t{at} - top, int64_t{0}}));
    // Rounds the corners: with radius 10, a row 6 beyond the box reaches 8 to each side. The row
    // that cellsCovered() picks as the nearest can lie beyond the radius, hence the floor of 0
    // under the root.
    const auto reach = int64_t(std::sqrt(std::max(0.0, 1.0 * radius * radius - beyond * beyond)));
    const Run columns = cellsCovered(left - reach, right + reach, UrState.mapBox.xMin);
    brush.fill({{columns.first, y}, {columns.last, y}});
  }
}

void MazeMarkFigure(const Figure& figure, int layer, int net) {
  if (!maze.has(layer)) return;
  const Brush brush(layer, net, false);
  forCellsNear(figure, UrState.grid / 4, 1, [&](Cell cell) { brush.fill({cell, cell}); });
}

void MazeMarkSeg(Point a, Point b, int layer, int halfWidth, bool rippable, int net) {
  if (!maze.has(layer)) return;
  const int step = routingStep();
  const bool isThin = halfWidth <= step && a != b;
  const StepCost plain = plainCost(layer);
  if (isThin && a.y == b.y && a.y % step == 0) {
    const Run run = stepsCovered(a.x, b.x, UrState.mapBox.xMin);
    const int y = cellOf(a).y;
    // A level track stays rippable only where steps along x cost at least as much as steps along
    // y; equal costs count as well.
    Brush(layer, net, rippable && plain.h >= plain.v).fill({{run.first, y}, {run.last, y}});
  } else if (isThin && a.x == b.x && a.x % step == 0) {
    const Run run = stepsCovered(a.y, b.y, UrState.mapBox.yMin);
    const int x = cellOf(a).x;
    Brush(layer, net, rippable && plain.v >= plain.h).fill({{x, run.first}, {x, run.last}});
  } else if (a.x == b.x || a.y == b.y) {
    // Wide or off-grid tracks along an axis, and single points, become boxes, which are marked as
    // fixed.
    MazeMarkBox(a, b, layer, halfWidth, net);
  } else if (isOctilinear(a, b) && halfWidth < step && isOnHalfGrid(a)) {
    markDiagonal(Brush(layer, net, rippable), cellOf(a), cellOf(b));
  } else {
    markSlanted(Brush(layer, net, false), a, b, halfWidth);
  }
}
