// The one place where the checks tell board mode from window mode: which objects there are, and
// which of them lie near a piece of copper. Either way an object is an entry as in the display
// list.
#pragma once

#include "editor/clearances/board_index.h"
#include "zibdb/records.h"

inline int connectionIdOf(int ref) { return qtreeBuilt ? ref : UrObj(ref).id; }
inline int refOfConnection(int id) { return qtreeBuilt ? id : UrObjFindConn(id); }  ///< 0 none
inline uint8_t& marksOf(int ref) { return qtreeBuilt ? MzQTreeMarks(ref) : UrObj(ref).flags; }

std::vector<int> connectionRefs();
std::vector<UrObjEntry> padEntries();

/// The obstacles and texts on routing layers; of the obstacles at least those that are copper.
std::vector<UrObjEntry> drawingEntries();

/// On the board everything is; in window mode what lies in the map.
bool isInCheckWindow(Point p);

/// All that may be too close to the copper of corners `first` to `last`.
void gatherNearSpan(const DbConn& connection, int first, int last, MzGatherList& list);
/// The same for an object of that class which has this box on the layer.
void gatherNearBox(const Extents& box, int objClass, int layer, MzGatherList& list);

/// Whether the checks treat it as copper now.
bool isCheckedCopper(int obstacleKind);
