// Missing vias that no connection shows any more.
//
// When a net is traced anew from its copper, as on loading, a connection that changed its layer
// without a via falls into pieces, and the unrouted links between them may lead elsewhere. What is
// left of the fault is a loose end that lies exactly on its own net, but on another layer.
#include "editor/checks/board/loose_ends.h"

#include "editor/edits/connection_corners.h"
#include "zibdb.h"
#include "zibdb/copper.h"

namespace {

/// The layer of the track that ends at this inner corner, 0 none. Where the unrouted link has no
/// length the connection still shows the change of layer.
int looseLayerAt(const DbConn& connection, int i) {
  const DbCrn &before = connection.corner[i - 1], &corner = connection.corner[i];
  if (corner.via || isArc(corner) || (before.layer != 0) == (corner.layer != 0)) return 0;
  const DbCrn& linked = connection.corner[corner.layer ? i - 1 : i + 1];
  return placeOf(linked) == placeOf(corner) ? 0 : std::max(before.layer, corner.layer);
}

EndContact contactAt(const PlacedPad& pad, const LooseEnd& end) {
  const auto liesOn = [&](int layer) {
    const std::optional<Figure> figure = pad.figure(layer);
    return figure && gap(*figure, Figure::disc(end.at)) == 0;
  };
  if (liesOn(end.layer)) return kMeetsIt;
  return std::ranges::any_of(routingLayers, liesOn) ? kOtherLayersOnly : kNothingThere;
}

bool lacksVia(const CheckScope& scope, const LooseEnd& end, int net) {
  EndContact best = kNothingThere;
  MzGatherList near;
  for (const int layer : routingLayers) {
    scope.gatherNearBox(boxAround(end.at, end.at), kTrackClass, layer, near);
    for (const UrObjEntry& entry : near) {
      if (entry.net != net || best == kMeetsIt) continue;
      if (entry.kind == kPadEntry)
        best = std::max(best, contactAt(PlacedPad(latestComp(entry.id), entry.sub), end));
      else if (entry.kind == kConnectionEntry)
        best = std::max(best, contactAt(latestConn(entry.id), end));
    }
  }
  return best == kOtherLayersOnly;
}

}  // namespace

std::vector<LooseEnd> looseEndsOf(const DbConn& connection) {
  std::vector<LooseEnd> ends;
  for (int i = 1; i < lastCorner(connection); ++i)
    if (const int layer = looseLayerAt(connection, i); layer && isRoutingLayer(layer))
      ends.push_back({i, placeOf(connection.corner[i]), layer});
  return ends;
}

/// A track is met by its centre line, so its teardrops do not count.
EndContact contactAt(const DbConn& connection, const LooseEnd& end) {
  static std::vector<CopperPiece> pieces;
  const Extents box = boxAround(end.at, end.at);
  const Figure point = Figure::disc(end.at);
  copperPieces(RouteCorners(connection), 0, lastCorner(connection), pieces, &box);
  EndContact best = kNothingThere;
  for (const CopperPiece& piece : pieces) {
    for (const int layer : routingLayers) {
      std::optional<Figure> figure = pieceFigure(connection, piece, layer);
      if (!figure || (!piece.isVia() && layer == end.layer)) continue;
      if (!piece.isVia()) figure->radius = 1;
      if (gap(*figure, point) == 0)
        best = std::max(best, layer == end.layer ? kMeetsIt : kOtherLayersOnly);
    }
  }
  return best;
}

void checkLooseEnds(const CheckScope& scope) {
  for (const int id : scope.connections()) {
    const DbConn& connection = latestConn(id);
    for (const LooseEnd& end : looseEndsOf(connection))
      if (scope.holds(end.at) && lacksVia(scope, end, connection.net))
        addMarker({kErrLayerChange, end.at, 0, Party::connection(id, end.corner)}, kMarkerOfCheck);
  }
}
