// No route gets a via in the pad at its end by an edit by hand.
#pragma once

#include "editor/edits/connection_corners.h"

/// An unrouted segment without length takes the via's place. In a full connection the via stays,
/// and so does one that is `stored` there: it may be what joins the track to its pad.
inline void clearEndVias(DbConn& route, const DbConn& stored) {
  const bool isNew = !stored.corner[0].via, isNewAtEnd = !stored.corner[lastCorner(stored)].via;
  if (isNew && route.corner[0].via && insertCorner(route, 0, placeOf(route.corner[0])))
    route.corner[0].via = route.corner[0].layer = 0;
  const int last = lastCorner(route);
  if (isNewAtEnd && route.corner[last].via &&
      insertCorner(route, last - 1, placeOf(route.corner[last])))
    route.corner[last].layer = route.corner[last + 1].via = 0;
}
