/*
 * Tells the checks which objects there are and which lie near a piece of copper, in one of two
 * ways that each call chooses by qtreeBuilt. With the tree, entries are made from the board's
 * records and neighbours come from the tree. Without it, both come from the display list and the
 * object map. A connection's ref is its id in the first case and an index into the display list in
 * the second, so none may be kept while the tree is built or closed.
 */
#include "editor/clearances/check_scope.h"

#include "editor/base/settings_in_force.h"
#include "editor/router/maze/collisions.h"
#include "zibdb.h"
#include "zibdb/copper.h"

namespace {

// Shared by the window mode gathers. Each has to end with takeEntries, before another call uses it
// again.
ObjList indices;

/// The object map need not hold them: the maze has them in its table of via sites.
void addViaKeepOuts(const Extents& box) {
  for (const int16_t index : UrObjViaKeepOuts()) {
    const UrObjEntry& entry = UrObj(index);
    const int margin = MzLevTable[0].rowMax[kViaClass];
    if (!areWithin(obstacleShape(entry.id, entry.sub).box, box, margin)) continue;
    // Several vias of a span may lie near the same keep-out, and the map may have found it
    // already; a gathered list has each object once.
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

std::vector<int> connectionRefs() {
  if (!qtreeBuilt) return {UrObjConnections().begin(), UrObjConnections().end()};
  std::vector<int> ids;
  for (int id = 1; id <= boardHeader().connectionCount; ++id)
    if (ConnGetPtr(id) && latestConn(id).cornerCount > 0) ids.push_back(id);
  return ids;
}

std::vector<UrObjEntry> padEntries() {
  if (!qtreeBuilt) return listedEntries([](int kind) { return kind == kPadEntry; });
  std::vector<UrObjEntry> pads;
  for (int16_t id = 1; id <= boardHeader().componentCount; ++id) {
    const int pins = padCountOf(latestComp(id));
    for (int16_t pin = 1; pin <= pins; ++pin)
      pads.push_back({kPadEntry, 0, id, int16_t(MzQTreePinNet(id, pin)), pin});
  }
  return pads;
}

// In window mode every listed obstacle comes back, whatever its kind, so callers still have to
// sort out what is copper. The board's obstacles are chosen by isCheckedCopper.
std::vector<UrObjEntry> drawingEntries() {
  if (!qtreeBuilt)
    return listedEntries([](int kind) { return kind == kObstacleEntry || kind == kTextEntry; });
  std::vector<UrObjEntry> entries;
  const auto isCopper = [](const DbObs& obstacle) {
    return isRoutingLayer(obstacle.layer) && isCheckedCopper(obstacle.kind);
  };
  for (const auto [id, component] : placedObstacles(isCopper)) {
    const ObstacleShape& shape = obstacleShape(id, component);
    const int net = shape.tiedPin ? MzQTreePinNet(component, shape.tiedPin) : shape.net;
    entries.push_back({kObstacleEntry, 0, int16_t(id), int16_t(net), int16_t(component)});
  }
  for (const auto [id, component] : placedTexts(isRoutingLayer))
    entries.push_back({kTextEntry, 0, int16_t(id), 0, int16_t(component)});
  return entries;
}

bool isInCheckWindow(Point p) { return qtreeBuilt || isInside(p, UrState.mapBox); }

void gatherNearSpan(const DbConn& connection, int first, int last, MzGatherList& list) {
  if (qtreeBuilt) return MzQTreeGatherConn(&connection, first, last, list);
  MapGatherConn(&connection, first, last, indices);
  // The span includes both ends: corners 2 to 4 are 4 - 2 + 1 = 3 corners. A via goes in as a box
  // of a single point, which addViaKeepOuts widens by its margin.
  for (const DbCrn& corner : cornersOf(connection).subspan(first, last - first + 1))
    if (corner.via) addViaKeepOuts(boxAround(placeOf(corner), placeOf(corner)));
  takeEntries(list);
}

void gatherNearBox(const Extents& box, int objClass, int layer, MzGatherList& list) {
  const Point low{box.xMin, box.yMin}, high{box.xMax, box.yMax};
  if (qtreeBuilt) return MzQTreeGatherNear(low, high, objClass, layer, 1, list);
  MapCollide(low, high, objClass, layer, 0, true, indices);
  if (objClass == kViaClass) addViaKeepOuts(box);
  takeEntries(list);
}

// Goes by the rules in force at the moment of the call, not by those of a Check.
bool isCheckedCopper(int kind) {
  return isAmong(drawnCopper(!(drcRulesInForce & kDrcWithoutDetail)), kind);
}
