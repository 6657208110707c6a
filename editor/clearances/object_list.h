// The router's display list: what lies in and near its map.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "zibdb/layer_table.h"

enum UrObjKind : uint8_t {
  kNoEntry = 0,  ///< only at index 0
  kPadEntry = 1,
  kConnectionEntry = 2,
  kObstacleEntry = 3,
  kBoardEdgeEntry = 4,  ///< only at index 1
  kTextEntry = 5,
};

enum UrObjFlag : uint8_t {
  kEntryInWindow = 0x01,    ///< a segment of the connection lies in the map
  kEntryChanged = 0x02,     ///< in this attempt it failed a check, or the shove has moved it
  kEntryDone = 0x04,        ///< checked or routed: not to be taken again in this pass
  kEntryBusy = 0x08,        ///< the shove or the sharing of exits is at it
  kEntryShadow = 0x10,      ///< a pad that is measured where the enclosing level has it
  kEntryExcluded = 0x20,    ///< the connection or its net is not to be routed
  kEntryUnselected = 0x40,  ///< outside what is being routed
  kEntryNetRules = 0x80,    ///< its net has widths or spacings of its own
};

struct UrObjEntry {
  UrObjKind kind = kNoEntry;
  uint8_t flags = 0;  ///< UrObjFlag
  int16_t id = 0;     ///< of a pad: its component
  int16_t net = 0;    ///< of a pad: 0 until a connection at its pin is mapped
  int16_t sub = 0;    ///< the pin of a pad; the component of an obstacle or text, 0 the board
};
static_assert(sizeof(UrObjEntry) == 8);

inline int UrObjValid = 0;                 ///< from UrObjStart until the list is reset or overflows
inline std::vector<UrObjEntry> UrObjList;  ///< only the calls below add to it

void UrObjReset();
void UrObjStart();  ///< a list with nothing but its two heads; objects follow from index 2
void UrObjAdd(UrObjKind kind, int flags, int id, int subId, int net);

/// The highest index in use.
inline int UrObjLast() { return UrObjList.empty() ? 0 : int(UrObjList.size()) - 1; }

[[noreturn]] void failForEntry(int index);

/// The entry itself. A wrong index, or a list that is not valid, ends the program.
inline UrObjEntry& UrObj(int index) {
  if (size_t(index) >= UrObjList.size()) failForEntry(index);
  return UrObjList[index];
}
inline void UrObjGet(int index, UrObjEntry* out) { *out = UrObj(index); }

/// The indices of all connections, rising.
std::span<const int16_t> UrObjConnections();
/// The same for the obstacles that keep vias out.
std::span<const int16_t> UrObjViaKeepOuts();

// An index; 0 when the object is not in the list.
int UrObjFindConn(int connection);
int UrObjFindPad(int component, int pin);
int UrObjFindObs(int obstacle, int component = -1);  ///< -1: of whichever component

void UrObjConnFlagsSet(int mask);  ///< in every connection
void UrObjConnFlagsClear(int mask);
void UrObjConnFlagSet(int index, int mask);  ///< it must be a connection
inline void UrObjFlagsClear(int index, int mask) { UrObj(index).flags &= ~mask; }
void UrObjNetMark();  ///< excludes the connections of nets that cannot be selected

/// A line of debug output. A negative index stands for a net.
void urObjDescribe(int index, const char* prefix);

/// The room between the objects of two entries.
inline int entrySpacing(int layer, int firstClass, int first, int secondClass, int second) {
  return objSpacing(layer, firstClass, UrObj(first).net, secondClass, UrObj(second).net);
}
