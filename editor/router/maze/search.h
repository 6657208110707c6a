// Finds a path for the goal's span through the maze. One search is
//
//   MazeReset, PrepConn;  then for each attempt  WaveReset, seedExits, mzExpand, PathFind
//
// and pathAttachEnds makes a whole connection of what was found. The path keeps no clearances yet:
// the shove makes room for it.
#pragma once

#include "zibdb/records.h"

/// Reads the goal's connection, chooses the span and its ends, takes the span out of the map and
/// makes the rest of its net passable. 0, with the map as it was, when it cannot be routed here.
int PrepConn(DbConn* connection);

/// The first step of that alone: span and ends into the goal. 0 when nothing lies in the window.
int ConnEndsInMap(const DbConn* connection);

int seedExits();  ///< starts a wave at each end; 0 for a connection without a net

constexpr int kToTheEnd = 200000000;

/// Grows the waves by fewer than `steps` cells. 1 when they have met: the goal tells where.
int mzExpand(int steps);
bool isWaveEmpty();

/// The corners from the source's seed over the goal's meeting cell to the target's, and in the goal
/// their cost and the tracks that they cross. 0 when there is no such path.
int PathFind(DbConn* path);

/// Closes the cells where the path begins and ends: a path that comes back has failed beyond them.
void closeExitsOf(const DbConn& path);

/// Leads both ends into their pads, or on along the copper that they have reached. 0: unchanged.
int pathAttachEnds(DbConn* path);
