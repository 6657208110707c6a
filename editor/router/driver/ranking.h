// The order in which a pass takes the connections of its window.
#pragma once

/// Chains their entries through `sub`, from the goal's `nextObjIndex` on, and counts them in its
/// `remainingCount`. Needs an open level: a connection that only cuts a corner of the window is led
/// round it.
void RankRoutes();
