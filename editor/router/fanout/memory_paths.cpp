// The pins of memory chips stand in rows and columns. A connection along one of them needs no maze:
// it runs straight, or in a bay round the one pad in its way.
#include <array>

#include "editor/edits/connection_corners.h"
#include "editor/router/fanout.h"
#include "editor/router/room.h"

namespace {

/// What MemClassify found, for memArrayPath.
struct MemoryRun {
  bool level = false;
  int layer = 0;
  int obstacle = 0;  ///< display-list index of the pad in the way
} memoryRun;

/// The cheapest layer of those that favour this direction; 0 when there is none.
int layerFor(int net, bool level) {
  const uint32_t allowed = NetGetPtr(net)->routeLayers;
  int best = 0;
  for (const int layer : routingLayers) {
    if (!MzLevTable[layer].routeEnable || UrState.strategy.layerCost[layer] == 100) continue;
    const int along = freeStepCost(layer, level);
    if (!(allowed >> (layer - 1) & 1) || along > freeStepCost(layer, !level)) continue;
    if (best == 0 || along < freeStepCost(best, level)) best = layer;
  }
  return best;
}

/// The four corners of a bay, out to x = `line`, in an upright run past a pad at height `padY`.
std::array<Point, 4> bayCorners(Point start, Point end, int padY, int line) {
  if (diagonalsAllowed()) {
    const int slant = std::abs(line - start.x) * (end.y < start.y ? -1 : 1);
    const int leave = GridRoundDown(middle(start.y - slant, padY));
    const int back = GridRoundDown(middle(end.y - slant, padY));
    return {{{start.x, leave}, {line, leave + slant}, {line, back}, {start.x, back + slant}}};
  }
  int leave = GridRoundDown(middle(start.y, padY)), back = GridRoundDown(middle(end.y, padY));
  // Bays on the two sides of a column are staggered.
  const int stagger = (start.x < line ? UrState.grid : 0) * (leave < back ? -1 : 1);
  leave += stagger;
  back -= stagger;
  return {{{start.x, leave}, {line, leave}, {line, back}, {start.x, back}}};
}

}  // namespace

int MemClassify(int jog, const DbConn* connection) {
  if (connection->fromComp < 1 || connection->toComp < 1 || connection->cornerCount < 2) return 0;
  if (std::ranges::any_of(cornersOf(*connection), isHeld)) return 0;
  const Point start = placeOf(connection->corner[0]);
  const Point end = placeOf(connection->corner[lastCorner(*connection)]);
  const bool level = start.x != end.x;
  if ((level && start.y != end.y) || (level ? start.y : start.x) % UrState.grid != 0) return 0;
  if (!innerCells().holds(cellOf(start)) || !innerCells().holds(cellOf(end))) return 0;

  if (DebugMode) OutFormat("MemClassify: %s", level ? "Horizontal" : "Vertical");
  memoryRun = {level, layerFor(connection->net, level)};
  if (memoryRun.layer == 0) return 0;
  ObjList inTheWay;
  MapSegCollisions(start, end, kTrackClass, memoryRun.layer, 1, inTheWay);
  for (const int index : inTheWay) {
    const UrObjEntry& entry = UrObj(index);
    const bool ofStart = entry.id == connection->fromComp, ofEnd = entry.id == connection->toComp;
    if (entry.kind != kPadEntry || (ofStart && entry.sub == connection->fromPin) ||
        (ofEnd && entry.sub == connection->toPin))
      continue;
    if (memoryRun.obstacle != 0 || (jog && !ofStart && !ofEnd)) return 0;
    memoryRun.obstacle = index;
  }
  return !jog || memoryRun.obstacle != 0;
}

int memArrayPath(int jog, DbConn* connection) {
  const auto [level, layer, obstacle] = memoryRun;
  if (layer < 1 || layer > boardHeader().layerCount) ComErrInt(2181042, layer);
  AltGet(kKindConnection, MzGoal.connIndex, connection);
  eraseCorners(*connection, 1, connection->cornerCount - 2);
  DbCrn& first = connection->corner[0];
  first.layer = uint8_t(layer);
  first.width = widthOnLayer(connection->net, layer, first.width);
  if (obstacle == 0) return 1;

  const UrObjEntry& entry = UrObj(obstacle);
  DbSymPad pad;
  PadRect rect;
  CompPadLoc(entry.id, entry.sub, layer, &pad, &rect);
  if (rect.angle != 0) return 0;
  MzGoal.hopCount = 0;

  const auto seen = [&](Point p) { return level ? transposed(p) : p; };
  const Point start = seen(placeOf(first)), end = seen(placeOf(connection->corner[1]));
  const int room =
      entrySpacing(layer, kTrackClass, MzGoal.objIndex, kPadClass, obstacle) + first.width / 2;
  const bool forward = (start.y < end.y) != level;
  const bool highSide = (forward == (entry.id == connection->fromComp)) == (jog != 0);
  const int line = highSide ? GridRoundUp(seen({rect.xMax, rect.yMax}).x + room)
                            : GridRoundDown(seen({rect.xMin, rect.yMin}).x - room);
  for (const Point corner : bayCorners(start, end, seen({pad.x, pad.y}).y, line)) {
    if (!insertCorner(*connection, lastCorner(*connection) - 1, seen(corner))) return 0;
  }
  return 1;
}
