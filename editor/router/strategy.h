// The router's copy of the current strategy entry (UrState.strategy), and the walk of a run through
// its passes and windows.
#pragma once

#include "editor/router/router_state.h"

/// Makes that entry the current one, and reads it.
void selectStrategy(int entry);

/// Values that the router cannot work with, as a file may hold them, are replaced in the board too.
void readStrategy();
void writeStrategy();

/// Enabled and not done.
inline bool isDue(int word) { return (word & (kPassEnabled | kPassDone)) == kPassEnabled; }

inline bool isVertical(int direction) { return direction == kSweepUp || direction == kSweepDown; }
inline bool isHorizontal(int direction) {
  return direction == kSweepLeft || direction == kSweepRight;
}

/// From now on windows have half the size. False when they cannot be smaller.
bool halveWindows();

/// Lays the map around that point. 0 when its grid or its place has changed.
int placeMap(Point centre);

/// The board as far as a window's width from its connections: what lies beyond, often by mistake,
/// gives a sweep nothing to do.
Extents areaToRoute();
/// Whether any meets the map around that point.
bool hasConnections(Point centre);

/// Moves the header's current window on: along the first direction to the edge of that area, from
/// the first window to the other edge, and so in one row after the other. False after the last.
bool nextWindow();
