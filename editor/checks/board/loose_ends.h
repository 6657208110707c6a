// Loose ends: where a track ends in the open, and the connection goes on unrouted.
#pragma once

#include <vector>

#include "editor/clearances/check.h"

struct LooseEnd {
  int corner;  ///< of its connection
  Point at;
  int layer;  ///< of the track
};
std::vector<LooseEnd> looseEndsOf(const DbConn&);

/// What a connection of its net has where a loose end lies.
enum EndContact { kNothingThere, kOtherLayersOnly, kMeetsIt };
EndContact contactAt(const DbConn&, const LooseEnd&);

/// Marks those that lie on copper of their own net without a via to its layer.
void checkLooseEnds(const CheckScope&);
