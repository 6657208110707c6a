/*
 * Decides whether a connection may change layers at a place: the via must reach both layers, and
 * then either stand there in the net already or pass a spacing check.
 */
#include "editor/edits/layer_changes.h"

#include "editor/clearances/board_index.h"
#include "editor/clearances/clearances.h"
#include "editor/edits/edited_connections.h"
#include "zibdb.h"
#include "zibdb/copper.h"

namespace {

bool standsInNet(const DbCrn& via, int net) {
  const auto isSame = [&](const DbCrn& other) {
    return other.via == via.via && placeOf(other) == placeOf(via);
  };
  return std::ranges::any_of(latestConnectionsOfNet(net), [&](int id) {
    return std::ranges::any_of(cornersOf(latestConn(id)), isSame);
  });
}

bool hasRoomForVia(int id, const DbConn& connection, int corner) {
  const DbCrn& via = connection.corner[corner];
  // The check covers this one corner, so an index of the via's own reach is enough.
  const Extents spot = boxAround(placeOf(via), placeOf(via), viaReach(via.via));
  const IndexedBoard board(&spot);
  return CheckConnSpan({.scope = board, .rules = spacingOnly()}, id, &connection, corner, corner);
}

}  // namespace

bool mayChangeLayerAt(Point place, int id, const DbConn& connection) {
  for (int i = 1; i < lastCorner(connection); ++i) {
    const DbCrn& corner = connection.corner[i];
    if (placeOf(corner) != place || !changesLayer(connection, i)) continue;
    // A corner stores the layer of the segment that leaves it, so the arriving layer is on the
    // corner before. From layer 1 to 3, the via needs a shape on both.
    const bool isJoined =
        hasShapeOn(corner.via, (&corner)[-1].layer) && hasShapeOn(corner.via, corner.layer);
    if (!isJoined || !(standsInNet(corner, connection.net) || hasRoomForVia(id, connection, i)))
      return false;
  }
  return true;
}
