/*
 * Answers each question afresh from the tables and the header of the board. Nothing is kept
 * between calls, so an answer holds only until the board changes.
 */
#include "editor/base/lookups.h"

#include "zibdb.h"

std::vector<int> connectionsOfNet(int net) {
  std::vector<int> ids;
  for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) ids.push_back(id);
  return ids;
}

DbError markerOf(int id) {
  DbError marker;
  DbErrorGet(id, &marker);
  return marker;
}

DbPs placementStrategy() {
  DbPs strategy;
  PsGet(&strategy);
  return strategy;
}

bool isTestPoint(int padstack) { return ThruGetPtr(padstack)->flags & kPadstackTestPoint; }

bool isInViaList(int net, int padstack) {
  DbAttr listed;
  return AttrGet(kAttrNetVia, kKindNet, net, padstack, &listed);
}

bool hasOutlineAnywhere() {
  for (int id = 1; id <= boardHeader().obstacleCount; ++id)
    if (ObsGetPtr(id)->kind == kObsBoardOutline) return true;
  return false;
}

Extents visibleArea() {
  const dbView& header = boardHeader();
  return {header.viewLeft, header.viewBottom, header.viewRight, header.viewTop};
}

// The subtraction is done in 64 bits, since a view from a far negative to a far positive
// coordinate could overflow an int.
int pickRadius() { return int((int64_t{boardHeader().viewRight} - boardHeader().viewLeft) / 100); }

// Minutes appear only when the angle is no whole degree. With 60 units to the degree, 5400 gives
// "90" and 5430 gives "90 30'".
std::string rotationText(int rotation) {
  constexpr int kPerDegree = kFullTurn / 360;
  const int stored = int16_t(rotation), minutes = stored % kPerDegree;
  const std::string degrees = std::to_string(stored / kPerDegree);
  return minutes == 0 ? degrees : degrees + " " + std::to_string(minutes) + "'";
}
