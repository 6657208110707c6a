// An edit may bring tracks on two layers together where nobody has asked for a via. It sets one
// only where there is room, whether online checks are on or not.
#pragma once

#include "editor/edits/connection_corners.h"

/// Whether copper on one layer meets copper on another at that corner.
inline bool changesLayer(const DbConn& connection, int corner) {
  if (corner < 1 || corner >= lastCorner(connection)) return false;
  const int before = connection.corner[corner - 1].layer, after = connection.corner[corner].layer;
  return before != 0 && after != 0 && before != after;
}

/// Whether the vias by which the connection changes its layer at that place are there already in
/// its net, or keep the spacing on all layers. Not where none joins the two.
bool mayChangeLayerAt(Point place, int id, const DbConn& connection);
