// Puts the objects of the display list into the object map and the maze, and keeps both in step
// with edits. Without a map none of these does anything.
//
// Who changes objects in an edit calls MapAltShadow(1) and MapAlt(0) before keeping the level, and
// MapAltUndo before discarding one whose objects are in the map. Connections are found by the
// display-list index that was given to AltPut.
#pragma once

#include "zibdb/records.h"

int MapAll();    ///< the whole window anew; 1, or 0 after Escape
int MapConns();  ///< only the connections, after MapEraseConns
void MapEraseConns();

/// Corners `from` to `to`, which may lie past the last. Erasing also takes the connection out of
/// the squares that the range shares with the rest of it: mark the neighbours again.
void MapConnRange(const DbConn* connection, int entry, int from, int to, int erase);
inline void mapConnection(const DbConn* connection, int entry, int erase = 0) {
  MapConnRange(connection, entry, 0, kMaxCorners, erase);
}

/// Erases the newest version of the entry's connection from the map, marks
/// `connection` and puts it into the open level.
void replaceConnection(int entry, const DbConn* connection);

/// Its pads, obstacles and texts at the place of `component`, which may differ from the stored one.
void CompMap(int id, const DbComp* component, int erase);

// All in board coordinates; `rotation` is that of the pad's component.
void MapPad(const DbSymPad* pad, int rotation, int entry, int erase);
void MapObstacle(int entry, const DbObs* obstacle, int erase);
void MapText(int entry, const DbText* text, int erase);

void MapAlt(int erase);        ///< the objects of the open edit as they are now,
void MapAltShadow(int erase);  ///< and as they were before it
void MapAltUndo();             ///< what the innermost level changed goes back
