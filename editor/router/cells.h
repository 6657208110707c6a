// From places on the board to cells of the maze and back, and the router's roundings.
//
// Even cells lie on the lines of the routing grid, odd ones between them. A grid may be odd: a
// cell's point is rounded up and the way back rounds down, so that a cell's point is in that cell.
#pragma once

#include <algorithm>

#include "editor/base/grid_doubling.h"
#include "editor/router/router_state.h"
#include "zibdb/boxes.h"

inline int floorDivided(int64_t value, int64_t by) {
  return clamped(value / by - (value % by < 0));
}
inline int roundedDown(int value, int step) { return floorDivided(value, step) * step; }
inline int roundedUp(int value, int step) { return -roundedDown(-value, step); }

/// Tracks lie on multiples of this: the person's own grid.
inline int routingStep() { return gridDoubled ? UrState.grid / 2 : UrState.grid; }

inline int GridRoundUp(int value) { return roundedUp(value, UrState.grid); }
inline int GridRoundDown(int value) { return roundedDown(value, UrState.grid); }

/// Half grid lines are counted from the board's zero.
inline int halfGridLineAt(int value) { return floorDivided(2 * int64_t{value}, UrState.grid); }
inline int placeOfHalfGridLine(int line) {
  return floorDivided(int64_t{line} * UrState.grid + 1, 2);
}
inline int HalfGridRoundDown(int value) { return placeOfHalfGridLine(halfGridLineAt(value)); }
inline bool isOnHalfGrid(int value) { return HalfGridRoundDown(value) == value; }
inline int HalfGridRoundUp(int value) {
  return isOnHalfGrid(value) ? value : placeOfHalfGridLine(halfGridLineAt(value) + 1);
}
inline bool isOnHalfGrid(Point p) { return isOnHalfGrid(p.x) && isOnHalfGrid(p.y); }

/// Whether a track may have a corner there.
inline bool isOnStep(Point p) { return p.x % routingStep() == 0 && p.y % routingStep() == 0; }

inline Point pointOf(Cell cell) {
  return {UrState.mapBox.xMin + placeOfHalfGridLine(cell.x),
          UrState.mapBox.yMin + placeOfHalfGridLine(cell.y)};
}

inline Point fromMapCorner(Point p) {
  return wayBetween({UrState.mapBox.xMin, UrState.mapBox.yMin}, p);
}

/// The cell at or below and left of `p`. Like the next two it may lie outside the maze.
inline Cell cellOf(Point p) {
  p = fromMapCorner(p);
  return {halfGridLineAt(p.x), halfGridLineAt(p.y)};
}
inline Cell nearestCell(Point p) { return cellOf(moved(p, {UrState.grid / 4, UrState.grid / 4})); }

/// The even cell where the nearest grid lines cross.
inline Cell nearestGridCell(Point p) {
  const Cell cell = cellOf(moved(p, {UrState.grid / 2, UrState.grid / 2}));
  return {cell.x & ~1, cell.y & ~1};
}

/// Cells from `low` to `high`, both included; none when `high` is the lesser.
struct CellBox {
  Cell low, high;

  bool holds(Cell c) const {
    return c.x >= low.x && c.x <= high.x && c.y >= low.y && c.y <= high.y;
  }
  CellBox grown(int by) const { return {{low.x - by, low.y - by}, {high.x + by, high.y + by}}; }
  CellBox within(const CellBox& bounds) const {
    return {{std::max(low.x, bounds.low.x), std::max(low.y, bounds.low.y)},
            {std::min(high.x, bounds.high.x), std::min(high.y, bounds.high.y)}};
  }
  static CellBox between(Cell a, Cell b) {
    return {{std::min(a.x, b.x), std::min(a.y, b.y)}, {std::max(a.x, b.x), std::max(a.y, b.y)}};
  }
};

inline CellBox allCells() { return {{0, 0}, {UrState.cellsX - 1, UrState.cellsY - 1}}; }
inline CellBox innerCells() { return allCells().grown(-2 * UrState.margin); }
inline Extents innerBoxOf(const Extents& map) {
  const int64_t margin = int64_t{UrState.margin} * UrState.grid;
  return grown(map, -margin, -margin);
}

/// Cuts the segment down to what lies in `box`; false when nothing does.
bool mzClipSeg(Cell& a, Cell& b, const CellBox& box);

/// Whether a part of the segment lies in the inner box. An unrouted one (`layer` 0) that only runs
/// along its edge does not.
bool mzSegInMap(Point a, Point b, int layer);
/// The same for the segment from this corner of a connection to the next.
inline bool mzSegInMap(const DbCrn* corner) {
  return mzSegInMap({corner[0].x, corner[0].y}, {corner[1].x, corner[1].y}, corner[0].layer);
}
