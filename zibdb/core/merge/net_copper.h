// What a merge asks of the connections of one net.
#pragma once

#include <map>
#include <set>
#include <vector>

#include "zibdb/core/merge/copper_there.h"
#include "zibdb/disjoint_sets.h"
#include "zibdb/pin.h"

using Connections = std::vector<int>;

void takeOut(const RouteParts& parts, DbConn& route);
/// Those that no track of the route reaches.
void dropLoneVias(DbConn& route);
/// Whether a route is one that the other side has taken up; then that is taken out of it. What is
/// `there` all the same stays. With anything new in it, it is new as a whole.
bool isOutdated(const CopperTakenUp& takenUp, const CopperThere& there, DbConn& route);
/// Reads a connection less what is there; whether any copper is left.
bool readNewCopper(int connection, const CopperThere& there, DbConn& route);

/// Whether a track of theirs ends at that pin.
bool haveTrackAt(Pin pad, const Connections& connections);

/// Pins with tracks all the way from one to the other.
class JoinedPins {
 public:
  /// `all` that may be joined or asked for.
  explicit JoinedPins(const Connections& all);

  static bool isFinished(const DbConn& route);
  static bool isFinished(int connection) { return isFinished(*ConnGetPtr(connection)); }
  void join(int connection);  ///< if it is finished
  bool has(int connection);   ///< whether its ends are joined

 private:
  std::map<Pin, int> numbers_;
  DisjointSets groups_;
};
