// What a merge asks of the connections of one net.
#pragma once

#include <vector>

#include "zibdb/copper_claim.h"
#include "zibdb/drawn_copper.h"
#include "zibdb/pin.h"

using Connections = std::vector<int>;

/// Parts of a file with another unit have their pads a little beside the ends of the tracks.
void settleEnds();

void takeOut(const RouteParts& parts, DbConn& route);
/// Those that no track of the route reaches.
void dropLoneVias(DbConn& route);

/// Whether tracks lead all the way from one pin to the other.
bool isFinished(const DbConn& route);

/// What joins pins of a net besides its tracks. A pour need not come to all that lies within its
/// outline, but it comes to vias.
class NetPlanes {
 public:
  explicit NetPlanes(int net);

  bool hold(Point at, int padstack) const;  ///< whether a via there leads to one of them
  bool hold(Pin pin) const;

 private:
  const bool hasLayer_;
  std::vector<ObstacleShape> pours_;
};

/// Pins that tracks join, from one to the next. All planes of the net are one more.
using Way = std::vector<Pin>;
constexpr Pin kPlanes{-1, 0};

std::vector<Way> waysOf(const DbConn& route, const NetPlanes& planes);
