// What the files that map objects share. For this room only.
#pragma once

#include "editor/clearances/object_list.h"
#include "editor/router/mapping.h"
#include "editor/router/maze/maze_memory.h"
#include "editor/router/maze/object_map.h"
#include "zibdb/copper.h"

/// Whether there is a map, and a list that its entries refer to.
inline bool hasMap() { return maze.isLaidOut() && UrObjValid; }

inline MarkMode fixedOrErased(int erase) { return erase ? kMarkErase : kMarkFixed; }

/// The pad of a pad entry, on the board; false when its footprint has lost it.
bool padOfEntry(const UrObjEntry& entry, const DbComp& component, DbSymPad* pad);

/// The obstacle or text of that entry as the open edit has it; `owner` places it, null the one in
/// the edit.
void mapObstacleOrText(int entry, const DbComp* owner, int erase);
void mapPlacedObstacle(int entry, DbObs* obstacle, const DbComp* owner, int erase);

/// The tracks and vias of corners `from` to `to`. Tracks between two held corners, arcs and vias
/// are marked as `held`, other tracks as `loose`.
void mapCorners(int entry, RouteCorners corners, int from, int to, MarkMode held, MarkMode loose);
inline void mapCorners(int entry, RouteCorners corners, int from, int to, MarkMode mode) {
  mapCorners(entry, corners, from, to, mode, mode);
}

/// A pad at an odd angle: its box into the object map, its true shape into the maze.
void ObjMapMarkFigure(int entry, const Figure& figure, int layer, MarkMode mode);

/// Jumpers may not end under a part: on a board with jumper layers no via may stand there.
void keepViasFromUnder(const DbComp& component);

/// Brings the flags of a connection's entry up to date.
void ConnWindowFlag(int entry, const DbConn& connection);

/// Closes the gaps between pads that no track fits through.
void MapPadChannels();
/// Closes, for the goal's connection only, those that are too narrow for its track.
void closeNarrowPasses(int net, int trackWidth);
/// Keeps vias away from pads, and notes the channels between pads in line. False after Escape.
bool MapViaBlockAreas();
