// The whole window into the map.
#include <utility>

#include "editor/base/host.h"
#include "editor/router/maze/map_parts.h"
#include "zibdb.h"

namespace {

/// Calls `map` for the entries of those kinds. False after Escape.
template <class Map>
bool forEntries(std::initializer_list<UrObjKind> kinds, Map map) {
  constexpr int kBetweenPolls = 16;
  for (int index = 1; index <= UrObjLast(); ++index) {
    if (std::ranges::find(kinds, UrObj(index).kind) == kinds.end()) continue;
    if (index % kBetweenPolls == 0 && host::interrupted()) return false;
    map(index);
  }
  return true;
}

bool mapPads() {
  int lastComponent = 0;
  return forEntries({kPadEntry}, [&](int index) {
    const UrObjEntry& entry = UrObj(index);
    const DbComp& component = latestComp(entry.id);
    if (std::exchange(lastComponent, entry.id) != entry.id) keepViasFromUnder(component);
    DbSymPad pad;
    if (padOfEntry(entry, component, &pad)) MapPad(&pad, component.rotation, index, 0);
  });
}

void PadNetFromConn(int component, int pin, const UrObjEntry& connection) {
  const int index = component != 0 ? UrObjFindPad(component, pin) : 0;
  if (index == 0) return;
  UrObj(index).net = connection.net;
  UrObj(index).flags |= connection.flags & kEntryNetRules;
}

bool mapConnections() {
  return forEntries({kConnectionEntry}, [](int index) {
    const DbConn& connection = *ConnGetPtr(UrObj(index).id);
    ConnWindowFlag(index, connection);
    PadNetFromConn(connection.fromComp, connection.fromPin, UrObj(index));
    PadNetFromConn(connection.toComp, connection.toPin, UrObj(index));
    mapConnection(&connection, index);
  });
}

bool mapObstaclesAndTexts() {
  return forEntries({kObstacleEntry, kTextEntry},
                    [](int index) { mapObstacleOrText(index, nullptr, 0); });
}

/// The map takes the size that the view has given its box.
void MazeAlloc() {
  const Cell far = cellOf({UrState.mapBox.xMax, UrState.mapBox.yMax});
  constexpr int kMostCells = 1001;
  UrState.cellsX = std::clamp(far.x + 1, 1, kMostCells) | 1;
  UrState.cellsY = std::clamp(far.y + 1, 1, kMostCells) | 1;
  MazeClear();
  ObjMapClear();
}

}  // namespace

int MapAll() {
  if (!maze.wanted || !UrObjValid) return 0;
  OutStr("MapAll: Starting");
  MazeAlloc();
  if (!mapPads() || !MapViaBlockAreas() || !mapConnections()) return 0;
  MapPadChannels();  // the pads have their nets now
  if (!mapObstaclesAndTexts()) return 0;
  OutStr("MapAll: Finished");
  return 1;
}

/// Erasing the connections has cleared the maze, and their list is a new one: everything has to go
/// in again.
int MapConns() { return MapAll(); }

void MapEraseConns() {
  if (hasMap()) ObjMapRemoveConnections();
}
