// Fills one pour or copper area with strokes.
//
// Everything that the copper must stay away from is grown by its clearance and half a stroke, and
// becomes a keep-off. The fill is then a set difference: the zone's outline, the borders of the
// keep-offs and the scan lines, less what lies outside the zone or inside a keep-off. No step
// depends on the order of the objects. Ties bridge the rings around the pour's own pads, and
// strokes that no copper of the net reaches are dropped.
#pragma once

#include <string>

#include "editor/pour/shapes/units.h"

namespace pour {

/// A piece of a finished fill, in whole pour units.
struct Stroke {
  enum Role : uint8_t { kScanLine, kBorder, kTie };

  Point from, to;  ///< the lower end first; a tie starts in its pad
  Point centre;
  int radius;  ///< 0: straight
  int width;
  Role role;

  Curve curve() const;
  friend bool operator==(const Stroke&, const Stroke&) = default;
};

/// Where a fill touches a pad, a via or a piece of track of its net. That copper is known by the
/// room it takes, since records change their numbers: it counts for as long as it lies there.
struct Contact {
  Box copper;
  int island;  ///< contacts of one island are joined
};

struct Filling {
  enum Outcome { kFilled, kInterrupted, kRefused, kBadOutline, kOutOfMemory };

  Outcome outcome = kFilled;
  std::string complaint{};
  std::vector<Stroke> strokes{};
  std::vector<Contact> contacts{};
  std::vector<DbError> unreachedPads{};
};

// These change nothing of the board and show no message. The zone is given as placed.
Filling GeoPourFill(const DbObs& pour);
Filling GeoAreaFill(const DbObs& area);  ///< stays away from nothing, and keeps its islands
void freeSpareMemory();                  ///< what fills keep for those that follow

}  // namespace pour
