// Readies the maze for one connection: its span leaves the map, the copper of its net becomes a way
// to go, and its pads are closed on the sides where no track may leave them.
#include <cstdlib>

#include "editor/base/octant.h"
#include "editor/clearances/clearances.h"
#include "editor/router/maze/cost_tables.h"
#include "editor/router/maze/exits.h"
#include "editor/router/maze/map_parts.h"
#include "editor/router/maze/maze.h"
#include "editor/router/maze/search.h"
#include "editor/router/maze/span_ends.h"
#include "editor/router/router.h"
#include "zibdb.h"
#include "zibdb/corners.h"
#include "zibdb/scratch.h"

namespace {

constexpr int kStraightOnLargePad = 2;  ///< cells from its centre

/// Latched corners, and a via from which nothing leads on yet (a fan-out), are there to be kept.
bool hasPartsToKeep(const DbConn& connection) {
  const DbCrn* const corner = connection.corner;
  const int last = connection.cornerCount - 1;
  for (int i = 0; i <= last; ++i) {
    const bool besideGap =
        (i > 0 && corner[i - 1].layer == 0) || (i < last && corner[i].layer == 0);
    if ((corner[i].flags & kCornerLatched) || (corner[i].via && besideGap)) return true;
  }
  return false;
}

void chooseWhatToKeep(DbConn& connection) {
  MzGoal.ripBack = 1;
  if (!hasPartsToKeep(connection)) return;
  const ScratchConn latched;
  ConnCpy(latched.get(), &connection);
  for (int i = 0; i < connection.cornerCount; ++i) {
    latched->corner[i].flags |= kCornerLatched;
    if (isInside(placeOf(connection.corner[i]), UrState.mapBox))
      connection.corner[i].flags &= ~kCornerLatched;
  }
  ConnSpanInWindow(*latched);
  MzGoal.ripBack = !hasSpan(connection);
}

/// The straight way, and by the pass's search limit a share of a detour with three vias.
void CostLimitInit() {
  constexpr int kUnlimited = 0x70000000;
  const int64_t dx = std::abs(MzGoal.srcCell.x - MzGoal.tgtCell.x);
  const int64_t dy = std::abs(MzGoal.srcCell.y - MzGoal.tgtCell.y);
  const StepCost least = plainCost(0);
  const int detour = clamped(least.v / 2 * dx + least.h / 2 * dy + 3 * viaCost(0));
  const int allowed =
      CostScale(UrState.strategy.searchLimit[MzGoal.passIndex], 0, detour, kUnlimited);
  const int limit = int(std::min<int64_t>(least.v * dy + least.h * dx + allowed, kUnlimited));
  MzGoal.costEstimate =
      MzGoal.routeMode == kModeSteering ? limit : limit / 2;  // two waves share it
}

void guardFreeCells(const CellBox& cells, int layer) {
  closeCells(cells, layer, ~cellCodes(kCellFree));
}

/// Maps the pad as the goal's own. False when it is not in the list.
bool padPrep(int component, int pin, DbSymPad* pad) {
  const int entry = component != 0 ? UrObjFindPad(component, pin) : 0;
  if (entry == 0 || !padOfEntry(UrObj(entry), latestComp(component), pad)) return false;
  UrObj(entry).net = UrObj(MzGoal.objIndex).net;
  MapPad(pad, latestComp(component).rotation, entry, 0);
  return true;
}

/// Leaves a pad of the goal's net open only along the ways out that it allows.
void PadExitZone(int component, int pin) {
  DbSymPad pad;
  if (!padPrep(component, pin, &pad)) return;
  const Cell centre = gridDoubled ? nearestCell({pad.x, pad.y}) : nearestGridCell({pad.x, pad.y});
  if (!innerCells().holds(centre)) return;
  for (const int layer : maze.routedLayers) {
    PadRect box;
    CompPadLoc(component, pin, layer, &pad, &box);
    if (box.shape == kShapeNone || box.angle != 0) continue;
    const int exits = waysOutOf(component, pin, layer);
    CellBox guarded{cellOf({HalfGridRoundUp(box.xMin), HalfGridRoundUp(box.yMin)}),
                    cellOf({box.xMax, box.yMax})};  // whose points the pad covers
    // On a large pad the track may turn: its centre line may well end at a row of pins.
    const CellBox core = CellBox{centre, centre}.grown(kStraightOnLargePad);
    if (guarded.grown(-2).holds(core.low) && guarded.grown(-2).holds(core.high)) guarded = core;
    const auto [low, high] = guarded;
    const struct {
      int way;
      CellBox cells;
    } sides[] = {{kUp, {{low.x, centre.y + 1}, {high.x, centre.y + 1}}},
                 {kDown, {{low.x, centre.y - 1}, {high.x, centre.y - 1}}},
                 {kRight, {{centre.x + 1, low.y}, {centre.x + 1, high.y}}},
                 {kLeft, {{centre.x - 1, low.y}, {centre.x - 1, high.y}}}};
    for (const auto& [way, cells] : sides)
      if (!(exits & way)) guardFreeCells(cells.within(guarded), layer);
  }
}

void MapNetObjects(int net) {
  if (net < 1 || net > boardHeader().netCount || (NetGetPtr(net)->flags & kNetShare)) return;
  for (int index = 1; index <= UrObjLast(); ++index) {
    const UrObjEntry& entry = UrObj(index);
    if (entry.net != net || index == MzGoal.objIndex) continue;
    if (entry.kind == kPadEntry)
      PadExitZone(entry.id, entry.sub);
    else if (entry.kind == kConnectionEntry)
      mapConnection(&latestConn(entry.id), index);
    else
      mapObstacleOrText(index, nullptr, 0);
  }
}

/// A pad that lies only on a layer closed to its net. What shares it may still be reached: the
/// connection then leads there, past the pad.
bool isDeadEnd(const DbConn& connection, bool atStart, int layer) {
  return layer != 0 && !MzGoal.layerEnable[layer] && !hasSharedEnd(connection, atStart);
}

}  // namespace

int PrepConn(DbConn* connection) {
  if (!hasMap() || MzGoal.objIndex == 0) return 0;
  AltGet(kKindConnection, MzGoal.connIndex, connection);
  if (DebugMode) ConnOut(connection, "PrepConn", 1);
  if (MzGoal.routeMode != kModeSteering && MzGoal.routeMode != kModeOneConnection && !MzGoal.inHop)
    chooseWhatToKeep(*connection);
  if (!ConnEndsInMap(connection)) {
    OutStr("PrepConn: not in window");
    return 0;
  }
  PrepNet(connection->net);
  const int entry = MzGoal.objIndex, first = MzGoal.crn1Index, last = MzGoal.crn2Index;
  OutFormat("PrepConn: obj#%d, conn#%d, corners %d-%d", entry, MzGoal.connIndex, first, last);
  if (connection->cornerCount == 2 && (isDeadEnd(*connection, true, MzGoal.srcLayer) ||
                                       isDeadEnd(*connection, false, MzGoal.tgtLayer)))
    return 0;
  CostLimitInit();

  MapConnRange(connection, entry, first, last, 0);  // as its own: what stays of it is passable
  MapConnRange(connection, entry, first, last, 1);
  MapConnRange(connection, entry, 0, first, 0);
  MapConnRange(connection, entry, last, kMaxCorners, 0);
  MapNetObjects(UrObj(entry).net);
  PadExitZone(connection->fromComp, connection->fromPin);
  PadExitZone(connection->toComp, connection->toPin);
  closeNarrowPasses(connection->net, MzGoal.routeWidth);
  return 1;
}
