// What a merge asks of the connections of one net.
#pragma once

#include <set>
#include <vector>

#include "zibdb/core/merge/copper_there.h"
#include "zibdb/joined_pins.h"

using Connections = std::vector<int>;

/// Parts of a file with another unit have their pads a little beside the ends of the tracks.
void settleEnds();

void takeOut(const RouteParts& parts, DbConn& route);
/// Those that no track of the route reaches.
void dropLoneVias(DbConn& route);
/// Tracks that lead from none of the ends that a route still has, and vias without any.
void dropLooseTracks(DbConn& route, bool hasStart, bool hasEnd);
/// Whether a route is one that the other side has taken up; then that is taken out of it. What is
/// `there` all the same stays. With anything new in it, it is new as a whole.
bool isOutdated(const CopperTakenUp& takenUp, const CopperThere& there, DbConn& route);
/// Reads a connection less what is there; whether any copper is left.
bool readNewCopper(int connection, const CopperThere& there, DbConn& route);

/// Whether a track of theirs ends at that pin.
bool haveTrackAt(Pin pad, const Connections& connections);

/// Whether tracks lead all the way from one pin to the other.
bool isFinished(const DbConn& route);

void joinIfFinished(JoinedPins& joined, int connection);

/// What joins pins of a net besides its tracks. Only vias tell which pins they reach, for a pour
/// need not come to all that lies within its outline.
class NetPlanes {
 public:
  explicit NetPlanes(int net);

  bool isEmpty() const { return !hasLayer_ && pours_.empty(); }
  bool hold(Point at, int padstack) const;  ///< whether a via there leads to one of them

 private:
  const bool hasLayer_;
  std::vector<ObstacleShape> pours_;
};
