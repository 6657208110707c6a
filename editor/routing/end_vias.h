// No route edited by hand keeps a via in the pad at its end.
#pragma once

#include "editor/edits/connection_corners.h"

/// An unrouted segment without length takes the via's place. In a full connection the via stays.
inline void clearEndVias(DbConn& route) {
  if (route.corner[0].via && insertCorner(route, 0, placeOf(route.corner[0])))
    route.corner[0].via = route.corner[0].layer = 0;
  const int last = lastCorner(route);
  if (route.corner[last].via && insertCorner(route, last - 1, placeOf(route.corner[last])))
    route.corner[last].layer = route.corner[last + 1].via = 0;
}
