/*
 * Answers what a search asks about its window, from the object list and the map. The gathers share
 * one path: a map query fills the index list, via keep-outs are added to it, and the entries are
 * then copied out to the caller. The other methods test points, mark connections and cells, or
 * hand changed connections back.
 */
#include "editor/router/routing_window.h"

#include "editor/edits/connection_corners.h"
#include "editor/router/mapping.h"
#include "editor/router/maze/collisions.h"
#include "editor/router/maze/maze.h"
#include "editor/router/switches.h"
#include "zibdb.h"
#include "zibdb/copper.h"

namespace {

// Shared by both gathers, so one must have copied its entries out before the next begins.
ObjList indices;

/// The object map need not hold them: the maze has them in its table of via sites.
void addViaKeepOuts(const Extents& box) {
  for (const int16_t index : UrObjViaKeepOuts()) {
    const UrObjEntry& entry = UrObj(index);
    const int margin = MzLevTable[0].rowMax[kViaClass];
    if (!areWithin(obstacleShape(entry.id, entry.sub).box, box, margin)) continue;
    // An index may be there already from the map query or from an earlier via of the same span.
    if (std::ranges::find(indices, index) == indices.end()) indices.push_back(index);
  }
}

void takeEntries(MzGatherList& list) {
  list.clear();
  for (const int index : indices) list.push_back(UrObj(index));
}

template <class IsWanted>
std::vector<UrObjEntry> listedEntries(IsWanted isWanted) {
  std::vector<UrObjEntry> entries;
  std::ranges::copy_if(UrObjList, std::back_inserter(entries), isWanted, &UrObjEntry::kind);
  return entries;
}

}  // namespace

std::vector<int> RoutingWindow::connections() const {
  std::vector<int> ids;
  for (const int index : UrObjConnections()) ids.push_back(UrObj(index).id);
  return ids;
}

std::vector<UrObjEntry> RoutingWindow::pads() const {
  return listedEntries([](int kind) { return kind == kPadEntry; });
}

std::vector<UrObjEntry> RoutingWindow::drawings() const {
  return listedEntries([](int kind) { return kind == kObstacleEntry || kind == kTextEntry; });
}

void RoutingWindow::gatherNearSpan(const DbConn& connection, int first, int last,
                                   MzGatherList& list) const {
  MapGatherConn(&connection, first, last, indices);
  // Both ends count: first 2 and last 4 take the three corners 2, 3 and 4.
  for (const DbCrn& corner : cornersOf(connection).subspan(first, last - first + 1))
    if (corner.via) addViaKeepOuts(boxAround(placeOf(corner), placeOf(corner)));
  takeEntries(list);
}

void RoutingWindow::gatherNearBox(const Extents& box, int objClass, int layer,
                                  MzGatherList& list) const {
  MapCollide({box.xMin, box.yMin}, {box.xMax, box.yMax}, objClass, layer, 0, true, indices);
  if (objClass == kViaClass) addViaKeepOuts(box);
  takeEntries(list);
}

uint8_t* RoutingWindow::marks(int connection) const {
  // 0 means not listed, since place 0 belongs to a head of the list. The pointer goes into the
  // list itself, so don't keep it while entries are added.
  const int index = UrObjFindConn(connection);
  return index ? &UrObj(index).flags : nullptr;
}

// The connection must be listed unless it is the goal's, because marks() gives null for others.
void RoutingWindow::noteFailure(int connection) const {
  if (connection != MzGoal.connIndex) *marks(connection) |= kEntryChanged;
}

bool RoutingWindow::holds(Point p) const { return isInside(p, UrState.mapBox); }

bool RoutingWindow::mayChangeAt(Point p) const { return isInside(p, UrState.innerBox); }

void RoutingWindow::splitAtEdge(DbConn& connection) const { connSplitAtWindow(&connection, 0); }

void RoutingWindow::CheckMapMark(const Extents& spot, int layer) const {
  // Just under half a step, for the upper corner alone: grid 25 gives 12, grid 24 gives 11.
  const int beyondCell = (UrState.grid - 1) / 2;
  const CellBox cells{cellOf({spot.xMin, spot.yMin}),
                      cellOf(moved({spot.xMax, spot.yMax}, {beyondCell, beyondCell}))};
  closeCells(cells, layer, cellCodes(kCellFailed, kCellTooTight));
}

void RoutingWindow::replace(int id, const DbConn& changed) const {
  replaceConnection(UrObjFindConn(id), &changed);
}

// Either condition alone leaves changesOnly false.
Check trialCheck(bool ownNetPasses) {
  return {.scope = routingWindow,
          .mode = kCheckMap,
          .ownNetPasses = ownNetPasses,
          .changesOnly = isOn(kTestNoInstallCheck) && (passFlags() & kPassFast)};
}
