// What a run leaves alone: tracks that may not be ripped up, and pins that a pour joins.
//
// New tracks cut pours, and where they do shows only when the pours are filled again. What has
// copper of its own and is joined by a pour is left out of a run until the run has cut it off. A
// batch routes what has none all the same, or there would be no room left for what comes open at
// last. When a run is over, whatever pours join has again the copper that it had before, but for
// the few tracks that are needed.
#pragma once

#include <vector>

/// Before a run lays its first track. To do so again in the same run does nothing.
void noteBoardBeforeRun();

bool isLeftToPours(int connection);

/// It has been complete since before the run, and may not be ripped up: no pass lays it anew.
bool isKept(int connection);

/// Fills the pours anew. What they had joined, and join no more, is no longer left to them.
std::vector<int> cutOffFromPours();

/// When the last track is laid. Fills the pours anew.
void takeNeedlessTracks();
