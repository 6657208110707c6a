// The router's display list: what lies in and near its map.
#pragma once

#include <cstdint>

enum UrObjKind : uint8_t {
  kNoEntry = 0,  ///< only at index 0
  kPadEntry = 1,
  kConnectionEntry = 2,
  kObstacleEntry = 3,
  kBoardEdgeEntry = 4,  ///< only at index 1
  kTextEntry = 5,
};

struct UrObjEntry {
  UrObjKind kind = kNoEntry;
  uint8_t flags = 0;
  int16_t id = 0;  ///< of a pad: its component
  int16_t net = 0;
  int16_t sub = 0;  ///< the pin of a pad; the component of an obstacle or text, 0 the board
};
static_assert(sizeof(UrObjEntry) == 8);

extern int UrObjValid;  ///< from UrObjStart until the list is reset or overflows

void UrObjReset();
void UrObjStart();  ///< a list with nothing but its two heads; objects follow from index 2
void UrObjAdd(UrObjKind kind, int flags, int id, int subId, int net);
int UrObjLast();  ///< the highest index in use
void UrObjGet(int index, UrObjEntry* out);
int UrObjFindConn(int connection);  ///< its index, 0 when it is not in the list
