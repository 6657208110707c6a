// Corners on the edge of the routing window, so that what lies inside can be treated apart.
#include "editor/base/octant.h"
#include "editor/edits/connection_corners.h"
#include "editor/router/cells.h"

namespace {

bool isInWindow(const DbCrn& corner) { return isInside(placeOf(corner), UrState.innerBox); }

/// Gives a segment with one end in the window a corner where it leaves, unless it has one there.
bool splitAtEdge(DbConn& connection, int segment) {
  const DbCrn &a = connection.corner[segment], &b = connection.corner[segment + 1];
  if (isArcPiece(connection, segment) || !isOctilinear(placeOf(a), placeOf(b))) return false;
  const Point inside = placeOf(isInWindow(a) ? a : b), outside = placeOf(isInWindow(a) ? b : a);
  const Point way = wayBetween(inside, outside);
  const Extents& box = UrState.innerBox;
  int room = INT_MAX;
  if (way.x != 0) room = way.x > 0 ? box.xMax - inside.x : inside.x - box.xMin;
  if (way.y != 0) room = std::min(room, way.y > 0 ? box.yMax - inside.y : inside.y - box.yMin);
  const Point crossing = moved(inside, {signOf(way.x) * room, signOf(way.y) * room});
  return room > 0 && insertCorner(connection, segment, crossing);
}

}  // namespace

int connSplitAtWindow(DbConn* connection, int index) {
  for (int i = 0; i < lastCorner(*connection); ++i) {
    const DbCrn &a = connection->corner[i], &b = connection->corner[i + 1];
    if (!carriesTracks(a.layer) || (isHeld(a) && isHeld(b))) continue;
    const bool leaves = isInWindow(a);
    if (leaves == isInWindow(b) || !splitAtEdge(*connection, i)) continue;
    if (leaves ? i < index : i <= index) ++index;  // it keeps to the half inside
    ++i;
  }
  return index;
}

int splitSegAtWindow(DbConn* connection, int segment) {
  return segment >= 0 && segment < lastCorner(*connection) &&
         isInWindow(connection->corner[segment]) && !isInWindow(connection->corner[segment + 1]) &&
         splitAtEdge(*connection, segment);
}
