// Two connections of one net that have met, and run side by side from there: they are made to meet
// again where they part, and both take the better of the two ways in between.
#pragma once

#include "editor/edits/connection_corners.h"

/// A copy of one of the two.
struct CleanSlot {
  int index = 0;  ///< in the display list
  DbConn route;
  int join = -1;                   ///< the corner where they meet
  int spanStart = 0, spanEnd = 0;  ///< the corners between which it touches the other
  bool changed = false;
  bool reversed = false;

  DbCrn& at(int corner) { return route.corner[corner]; }
  const DbCrn& at(int corner) const { return route.corner[corner]; }
  Point place(int corner) const { return placeOf(route.corner[corner]); }

  /// The corner of segment `segment` at `point`, a new one if need be; -1 when there is no room.
  int cornerAt(int segment, Point point);
};

enum class Joined { kNotClose, kDone, kSpoilt };

/// Whether the result keeps the rules is for the caller to check.
Joined joinAtVias(CleanSlot& a, CleanSlot& b);

/// Whether the vias of two corners are nearer than vias of different nets may be.
bool viasAreClose(const DbCrn& a, const DbCrn& b);
