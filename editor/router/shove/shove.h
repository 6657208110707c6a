// Makes room for a path: pushes other copper aside, or rips it up and routes it again.
// docs/shove.md tells how.
#pragma once

#include <deque>
#include <span>
#include <vector>

#include "zibdb/records.h"

/// Clears the way for `path`, the new route of the goal's connection, inside the caller's open
/// level. 1: it is mapped and put into the level. Either way `path` becomes the route as far as it
/// was cleared, with unrouted gaps elsewhere, and the caller keeps or discards the level.
int ShovePath(DbConn* path);

/// While a shove runs: the centre lines of its path, as found and as cleared so far. Nothing may be
/// pushed onto them. Empty at all other times.
std::span<const DbConn* const> shoveGuardedPaths();

/// A path that could not be shoved in, kept for a later try that may rip up what is in its way.
struct ShoveRetryRecord {
  int key;                 ///< it is due once paths cost this much
  std::vector<char> path;  ///< a connection, cut after its last corner

  const DbConn* connection() const { return reinterpret_cast<const DbConn*>(path.data()); }
};
/// Oldest first. ShovePath only adds; the driver takes and empties.
std::deque<ShoveRetryRecord>& shoveRetryRecords();

// Hops. `entry` counts from 1 in the goal's hop table.

int hopRip(int entry);    ///< unroutes the segment that the path crosses; 0: it leaves the map
void hopFail(int entry);  ///< closes its cells, so that later waves do not try to cross there
int HopAttempt(int entry, int partial);  ///< routes the gap again; 1 when done or not needed
