// An index of all copper and barriers of the board, for work that is not bound to the routing
// window. While it is built the checks are in board mode: they find their neighbours here, and name
// objects by their ids. The display list and the maze are gone meanwhile.
//
// It shows the board as it was when it was built, but for the connections that were reloaded.
#pragma once

#include <vector>

#include "editor/clearances/object_list.h"
#include "zibdb/extents.h"

inline bool qtreeBuilt = false;

void MzQTreeInit();   ///< replaces one that is there
void MzQTreeClose();  ///< brings the maze back if Init took it away; also without a tree

/// The index for a scope. One that is built already is used, and stays.
class RouterIndex {
 public:
  RouterIndex() {
    if (own_) MzQTreeInit();
  }
  ~RouterIndex() {
    if (own_) MzQTreeClose();
  }
  RouterIndex(const RouterIndex&) = delete;
  RouterIndex& operator=(const RouterIndex&) = delete;

 private:
  const bool own_ = !qtreeBuilt;
};

/// Takes up the connections of the open edit as they are now. Those that it creates or deletes are
/// left out.
void MzQTreeReloadAlt();
/// The same for one connection; null takes it out.
void MzQTreeReloadConn(int id, const DbConn* connection);

/// Each object once, like an entry of the display list. A connection's `sub` is the corner of one
/// of its parts that were found; a `net` is 0 or a real one.
using MzGatherList = std::vector<UrObjEntry>;

// Gathers empty the list first. Layer 0 is every layer.

/// What has a box that overlaps the rectangle.
void MzQTreeGatherRect(Point corner, Point opposite, int layer, MzGatherList& list);
/// The rectangle grown by `extra` and all the room that an object of the class may need.
void MzQTreeGatherNear(Point corner, Point opposite, int objClass, int layer, int extra,
                       MzGatherList& list);
/// All that may be too close to the copper of corners `first` to `last`.
void MzQTreeGatherConn(const DbConn* connection, int first, int last, MzGatherList& list);

int MzQTreePinNet(int component, int pin);  ///< 0: no connection ends there
uint8_t& MzQTreeMarks(int connection);      ///< UrObjFlag, as the display list would hold them
