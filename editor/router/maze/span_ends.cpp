// Which span of a connection is routed in this window, and where its two ends lie in the maze.
//
// An end outside the window is "clipped": the search then goes to the place where its track leaves
// the window or, when there is no track yet, to the window's edge on that side.
#include "editor/router/maze/span_ends.h"

#include "editor/router/maze/maze_memory.h"
#include "editor/router/maze/search.h"
#include "zibdb.h"
#include "zibdb/corners.h"

namespace {

/// Whether a span may begin with the segment from corner `i`, or end with it.
bool isLoose(const DbConn& connection, int i, int atCorner) {
  const DbCrn* const corner = connection.corner;
  if (isArc(corner[i]) || isArc(corner[i + 1]) || !mzSegInMap(&corner[i])) return false;
  if (corner[i].layer == 0) return true;
  return !(isHeld(corner[i]) && isHeld(corner[i + 1])) && isOnStep(placeOf(corner[atCorner]));
}

bool isLocked(const DbCrn& corner) { return corner.flags & kCornerLocked; }

/// 1 to 9 as on a telephone's keys. A corner counts as the side that the sweep leaves to do.
int WindowSideCode(Cell cell) {
  const CellBox inner = innerCells();
  int column = cell.x <= inner.low.x ? 0 : cell.x >= inner.high.x ? 2 : 1;
  int row = cell.y >= inner.high.y ? 0 : cell.y <= inner.low.y ? 2 : 1;
  if (column != 1 && row != 1) {
    const int direction = UrState.strategy.currentDirection[0];
    if (direction == (row == 0 ? kSweepDown : kSweepUp)) row = 1;
    if (direction == (column == 0 ? kSweepRight : kSweepLeft)) column = 1;
  }
  return 1 + column + 3 * row;
}

int routedOrAny(int layer) {
  return layer >= 1 && layer <= kMaxLayers && isRouted(layer) ? layer : 0;
}

/// The one routed layer on which the pad can be reached; 0 when there are several, or none.
int PadSingleLayer(int component, int pin) {
  if (component == 0) return routedOrAny(-pin);
  const int footprint = CompGetPtr(component)->footprint;
  if (footprint == 0 || pin > SymPadsFromAlt(footprint)) return 0;
  const int padstack = CompGetPinPadstack(component, pin);
  int found = 0;
  for (const int layer : maze.routedLayers) {
    if (!ThruIsDefined(padstack, layer)) continue;
    if (found != 0) return 0;
    found = layer;
  }
  return found;
}

struct SpanEnd {
  int corner;
  Cell cell;
  int layer = 0;
  int side = 0;
  bool isReachable = true;
};

/// Moves an end of the span outward (`way` -1 or +1) as far as the connection may be routed anew.
SpanEnd findEnd(const DbConn& connection, int i, int way) {
  const DbCrn* const corner = connection.corner;
  const CellBox inner = innerCells();
  const int final = way < 0 ? 0 : connection.cornerCount - 1;
  const auto layerTowards = [&](int direction) { return corner[direction < 0 ? i - 1 : i].layer; };
  for (; i != final; i += way) {
    const Cell cell = cellOf(placeOf(corner[i]));
    if (isLocked(corner[i]) || isHeld(corner[way < 0 ? i - 1 : i])) break;
    if (isArc(corner[i + way]) || !inner.holds(cell)) break;
    if (layerTowards(way) != 0) {
      if (!MzGoal.ripBack || !isOnStep(placeOf(corner[i]))) break;
    } else if (!inner.grown(-1).holds(cell)) {
      return {i + way, cellOf(placeOf(corner[i + way])), 0, WindowSideCode(cell)};
    }
  }

  SpanEnd end{i, cellOf(placeOf(corner[i]))};
  if (inner.holds(end.cell)) {
    end.layer = i != final ? routedOrAny(layerTowards(way))
                : way < 0  ? PadSingleLayer(connection.fromComp, connection.fromPin)
                           : PadSingleLayer(connection.toComp, connection.toPin);
    return end;
  }
  end.side = WindowSideCode(end.cell);
  end.layer = routedOrAny(layerTowards(-way));
  Cell crossing = end.cell, inward = cellOf(placeOf(corner[i - way]));
  const bool crosses = mzClipSeg(crossing, inward, inner);
  end.isReachable = crosses || (way > 0 && end.layer == 0);
  end.cell = end.layer != 0 ? crossing
                            : Cell{std::clamp(end.cell.x, 0, UrState.cellsX),
                                   std::clamp(end.cell.y, 0, UrState.cellsY)};
  return end;
}

}  // namespace

bool hasSpan(const DbConn& connection) {
  return MzGoal.crn1Index >= 0 && MzGoal.crn1Index < MzGoal.crn2Index &&
         MzGoal.crn2Index < connection.cornerCount;
}

void ConnSpanInWindow(const DbConn& connection) {
  const DbCrn* const corner = connection.corner;
  const int last = connection.cornerCount - 1;
  int first = 0, end = last;
  while (first < last && !isLoose(connection, first, first)) ++first;
  while (end > first && !isLoose(connection, end - 1, end)) --end;
  if (hasLockBetween(connection, first, end)) {
    const auto isGap = [&](int i) { return corner[i].layer == 0 && isLoose(connection, i, i); };
    int gap = first;
    while (gap < end && !isGap(gap)) ++gap;
    int from = gap < end ? gap : first, to = from + 1;
    while (from > first && !isLocked(corner[from])) --from;
    while (to < end && !isLocked(corner[to])) ++to;
    first = from, end = to;
  }
  MzGoal.crn1Index = first;
  MzGoal.crn2Index = end;
}

bool hasLockBetween(const DbConn& connection, int first, int last) {
  return first + 1 < last &&
         std::any_of(connection.corner + first + 1, connection.corner + last, isLocked);
}

int ConnEndsInMap(const DbConn* connection) {
  if (MzGoal.ripBack || !hasSpan(*connection)) {
    MzGoal.ripBack = 1;
    ConnSpanInWindow(*connection);
    if (!hasSpan(*connection)) return 0;
  }
  if (hasLockBetween(*connection, MzGoal.crn1Index, MzGoal.crn2Index)) return 0;
  MzGoal.routeWidth = connection->corner[MzGoal.crn1Index].width;
  MzGoal.pathCost = 0;
  MzGoal.crnCount = connection->cornerCount;

  const SpanEnd source = findEnd(*connection, MzGoal.crn1Index, -1);
  const SpanEnd target = findEnd(*connection, MzGoal.crn2Index, +1);
  MzGoal.crn1Index = source.corner;
  MzGoal.srcPoint = placeOf(connection->corner[source.corner]);
  MzGoal.srcCell = source.cell;
  MzGoal.srcLayer = source.layer;
  MzGoal.srcSide = source.side;
  MzGoal.crn2Index = target.corner;
  MzGoal.tgtPoint = placeOf(connection->corner[target.corner]);
  MzGoal.tgtCell = target.cell;
  MzGoal.tgtLayer = target.layer;
  MzGoal.tgtSide = target.side;
  return source.isReachable && target.isReachable;
}
