// Corners put in and taken out, and the widths that nets ask for.
#include "editor/edits/connection_corners.h"

#include <cstring>

#include "zibdb.h"

bool replaceCorners(DbConn& connection, int first, int count, std::span<const DbCrn> corners) {
  const int added = int(corners.size());
  const int total = connection.cornerCount - count + added;
  // Only growth is held to the limit, so a connection that is already over it can still be
  // shortened.
  if (added > count && total > kMostCornersByInsertion) return false;
  DbCrn* const at = connection.corner + first;
  // The tail moves first and may overlap itself. With 10 corners, 4 put in for 2 from corner 3 on:
  // the 5 from corner 5 go to 7, and 12 remain.
  std::memmove(at + added, at + count, sizeof(DbCrn) * (connection.cornerCount - first - count));
  std::ranges::copy(corners, at);
  connection.cornerCount = int16_t(total);
  return true;
}

bool insertCorner(DbConn& connection, int after, Point place) {
  return replaceCorners(connection, after + 1, 0, {cornerLike(connection.corner[after], place)});
}

void eraseCorners(DbConn& connection, int first, int count) {
  DbCrn* const corner = connection.corner;
  // Copying upwards is right here, as the target lies before the source.
  std::copy(corner + first + count, corner + connection.cornerCount, corner + first);
  connection.cornerCount = int16_t(connection.cornerCount - count);
}

void unrouteConnection(DbConn& connection) {
  if (connection.cornerCount < 2) return;
  // The last corner must be brought forward before the count is cut, or the far end would be lost.
  connection.corner[1] = connection.corner[connection.cornerCount - 1];
  connection.cornerCount = 2;
  for (DbCrn& corner : std::span(connection.corner, 2)) {
    corner.layer = corner.via = 0;
    corner.flags &= kCornerLocked;
  }
  connection.flags &= ~(kConnArc | kConnThroughPlane);
}

int joinUnroutedSegments(DbConn& connection) {
  const int before = connection.cornerCount;
  // Runs backwards so that a deletion does not shift corners still to be looked at. Segments on
  // layers 0, 0, 0, 1 become 0, 1, and 2 is returned.
  for (int i = before - 2; i >= 1; --i)
    if (connection.corner[i - 1].layer == 0 && connection.corner[i].layer == 0)
      ConnCrnDelete(&connection, i, 1);
  return before - connection.cornerCount;
}

void transposeCorners(DbConn& connection) {
  for (DbCrn& corner : std::span(connection.corner, size_t(connection.cornerCount))) {
    std::swap(corner.x, corner.y);
    corner.flags = turnedRound(corner.flags);  // it is a mirror image
  }
}

namespace {

bool hasWidthRules(int net) { return net > 0 && (NetGetPtr(net)->flags & kNetLayerWidths); }

}  // namespace

// A rule that is zero or negative counts as none.
int widthOnLayer(int net, int layer, int otherwise) {
  DbAttr rule;
  const bool ruled = hasWidthRules(net) && AttrGet(kAttrNetWidth, kKindNet, net, layer, &rule);
  return ruled && rule.value > 0 ? rule.value : otherwise;
}

void ConnFixWidth(DbConn* connection, int useNetWidth) {
  if (!(connection->flags & kConnNetAttribute) || connection->net < 1) return;
  const int netWidth = useNetWidth ? NetGetPtr(connection->net)->connWidth : 0;
  for (int i = 0; i < lastCorner(*connection); ++i) {
    DbCrn& corner = connection->corner[i];
    if (!carriesTracks(corner.layer)) continue;
    // One locked corner is not enough to keep the width here; both ends of the segment must be
    // locked.
    if (corner.flags & connection->corner[i + 1].flags & kCornerLocked) continue;
    // The rule for the layer goes first, then the net's width if it was asked for and is not 0,
    // then the present width.
    corner.width = widthOnLayer(connection->net, corner.layer, netWidth ? netWidth : corner.width);
  }
}

void applyLayerWidths(DbConn* connection) {
  if (!hasWidthRules(connection->net)) return;
  for (int i = 0; i < lastCorner(*connection); ++i) {
    DbCrn& corner = connection->corner[i];
    // Here a lock on the corner where the segment starts is enough to keep its width.
    if (carriesTracks(corner.layer) && !(corner.flags & kCornerLocked))
      corner.width = widthOnLayer(connection->net, corner.layer, corner.width);
  }
}
