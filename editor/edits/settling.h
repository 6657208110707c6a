// The one road from an edit that is finished to one that may be stored.
//
// Connections have followed their parts (UcConnAltRepair). Now nothing that the edit has changed
// may be too close to anything: tracks that are in its way are unrouted, and what must stay refuses
// the edit. What was too close before is left alone. Nothing may repair the connections
// afterwards: that would begin again from the stored ones.
#pragma once

#include <climits>
#include <functional>
#include <string>
#include <vector>

enum class Settled { kYes, kNoRoom, kDeclined };

/// `mayRip` is asked before the first track is unrouted. Connections from `firstNew` on count as
/// changed, also when the edit has them as they are stored. It needs no routing window, and leaves
/// the router's list and map behind: they must be made anew.
Settled settleEdit(const std::function<bool()>& mayRip, int firstNew = INT_MAX);

/// For a placement that is kept whatever it meets: tracks in the way of the parts that the edit has
/// moved are unrouted. Clusters only count where they are put down: in a batch they have yet to be
/// placed.
void clearWayOfMovedParts(bool withClusters = false);
/// Names those of the parts that are too close to a track, or to a pad or drawing that is not their
/// own. Empty when there is none.
std::string tellsCrowded(const std::vector<int>& parts, bool withClusters = false);

/// For what is stored without being held first, in a sheet: it refuses (refusal.h) what has no room
/// with the focus on `field`, unless errors are allowed.
void settleOrRefuse(int field);
