// The whole board as a check sees it: its objects come from the board, their neighbours from the
// index.
#include "editor/clearances/board_index.h"
#include "zibdb.h"
#include "zibdb/copper.h"

// A connection without corners is left out: the span that judgedSpan gives for it would end at
// corner -1.
std::vector<int> IndexedBoard::connections() const {
  std::vector<int> ids;
  for (int id = 1; id <= boardHeader().connectionCount; ++id)
    if (ConnGetPtr(id) && latestConn(id).cornerCount > 0) ids.push_back(id);
  return ids;
}

// The net of each pad comes from the index, not from the component, so the index must be built. A
// pin where no connection ends gets net 0.
std::vector<UrObjEntry> IndexedBoard::pads() const {
  std::vector<UrObjEntry> pads;
  for (int16_t id = 1; id <= boardHeader().componentCount; ++id) {
    const int pins = padCountOf(latestComp(id));
    for (int16_t pin = 1; pin <= pins; ++pin)
      pads.push_back({kPadEntry, 0, id, int16_t(MzQTreePinNet(id, pin)), pin});
  }
  return pads;
}

std::vector<UrObjEntry> IndexedBoard::drawings() const {
  std::vector<UrObjEntry> entries;
  const auto counts = [](const DbObs& obstacle) {
    return isRoutingLayer(obstacle.layer) && isAmong(kDrawnCopper | kBarriers, obstacle.kind);
  };
  for (const auto [id, component] : placedObstacles(counts)) {
    const ObstacleShape& shape = obstacleShape(id, component);
    // Copper that is tied to a pin goes by the net which that pin of its component has in the
    // index; anything else brings its own net.
    const int net = shape.tiedPin ? MzQTreePinNet(component, shape.tiedPin) : shape.net;
    entries.push_back({kObstacleEntry, 0, int16_t(id), int16_t(net), int16_t(component)});
  }
  for (const auto [id, component] : placedTexts(isRoutingLayer))
    entries.push_back({kTextEntry, 0, int16_t(id), 0, int16_t(component)});
  return entries;
}

void IndexedBoard::gatherNearSpan(const DbConn& connection, int first, int last,
                                  MzGatherList& list) const {
  MzQTreeGatherConn(&connection, first, last, list);
}

void IndexedBoard::gatherNearBox(const Extents& box, int objClass, int layer,
                                 MzGatherList& list) const {
  MzQTreeGatherNear({box.xMin, box.yMin}, {box.xMax, box.yMax}, objClass, layer, 1, list);
}

uint8_t* IndexedBoard::marks(int connection) const { return &MzQTreeMarks(connection); }

// Both places get the same record. With the index alone the edit would lose the change, and with
// the edit alone later gathers would still measure against the old course.
void IndexedBoard::replace(int id, const DbConn& changed) const {
  MzQTreeReloadConn(id, &changed);
  AltPut(kKindConnection, id, 0, &changed);
}
