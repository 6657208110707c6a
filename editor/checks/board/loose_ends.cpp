// Missing vias that no connection shows any more.
//
// When a net is traced anew from its copper, as on loading, a connection that changed its layer
// without a via falls into pieces, and the unrouted links between them may lead elsewhere. What is
// left of the fault is a loose end that lies exactly on its own net, but on another layer.
#include "editor/checks/board/board_checks.h"
#include "editor/edits/connection_corners.h"
#include "zibdb.h"
#include "zibdb/copper.h"

namespace {

/// What a net has at one point of one layer.
struct Found {
  bool land = false;   ///< a pad or a via
  bool track = false;  ///< with its centre line
};

Found copperAt(const CheckScope& scope, Point at, int net, int layer) {
  const Extents box = boxAround(at, at);
  const Figure point = Figure::disc(at);
  MzGatherList near;
  std::vector<CopperPiece> pieces;
  scope.gatherNearBox(box, kTrackClass, layer, near);
  Found found;
  for (const UrObjEntry& entry : near) {
    if (entry.net != net) continue;
    if (entry.kind == kPadEntry) {
      const std::optional<Figure> pad = PlacedPad(latestComp(entry.id), entry.sub).figure(layer);
      found.land |= pad && gap(*pad, point) == 0;
    } else if (entry.kind == kConnectionEntry) {
      const DbConn& connection = latestConn(entry.id);
      copperPieces(connection, 0, lastCorner(connection), pieces, &box);
      for (const CopperPiece& piece : pieces) {
        std::optional<Figure> figure = pieceFigure(connection, piece, layer);
        if (!figure) continue;
        if (!piece.isVia()) figure->radius = 1;
        (piece.isVia() ? found.land : found.track) |= gap(*figure, point) == 0;
      }
    }
  }
  return found;
}

bool lacksVia(const CheckScope& scope, Point at, int net, int layer) {
  if (copperAt(scope, at, net, layer).land) return false;
  return std::ranges::any_of(routingLayers, [&](int other) {
    const Found below = other == layer ? Found{} : copperAt(scope, at, net, other);
    return below.land || below.track;
  });
}

/// The layer of the track that ends at this inner corner, 0 none. Where the unrouted link has no
/// length the connection still shows the change of layer.
int looseLayerAt(const DbConn& connection, int i) {
  const DbCrn &before = connection.corner[i - 1], &corner = connection.corner[i];
  if (corner.via || isArc(corner) || (before.layer != 0) == (corner.layer != 0)) return 0;
  const DbCrn& linked = connection.corner[corner.layer ? i - 1 : i + 1];
  return placeOf(linked) == placeOf(corner) ? 0 : std::max(before.layer, corner.layer);
}

}  // namespace

void checkLooseEnds(const CheckScope& scope) {
  for (const int id : scope.connections()) {
    const DbConn& connection = latestConn(id);
    for (int i = 1; i < lastCorner(connection); ++i) {
      const Point at = placeOf(connection.corner[i]);
      const int layer = looseLayerAt(connection, i);
      if (layer && isRoutingLayer(layer) && scope.holds(at) &&
          lacksVia(scope, at, connection.net, layer))
        addMarker({kErrLayerChange, at, 0, Party::connection(id, i)}, kMarkerOfCheck);
    }
  }
}
