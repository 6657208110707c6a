#include "editor/routing/board/wire_room.h"

#include <algorithm>

#include "zibdb.h"

WireRoom::WireRoom() {
  MzLevTableInit();
  eachCopper({.kinds = kDrawnCopper}, *this);
}

bool WireRoom::has(const PlacedPad& pad, int net) const {
  return std::ranges::none_of(routingLayers, [&](int layer) {
    const std::optional<Figure> figure = pad.figure(layer);
    if (!figure) return false;
    const Extents box = figure->extents();
    return std::ranges::any_of(copper_[layer], [&](const Piece& piece) {
      if (piece.net == net && net != 0) return false;
      const int spacing = objSpacing(layer, pad.objClass(), net, piece.objClass, piece.net);
      return areWithin(box, piece.box, spacing) &&
             isTooClose(signedGap(*figure, piece.figure), spacing);
    });
  });
}

void WireRoom::take(const PlacedPad& pad, int net) {
  for (const int layer : routingLayers)
    if (const std::optional<Figure> figure = pad.figure(layer))
      add(layer, *figure, pad.objClass(), net);
}

void WireRoom::add(const ObstacleShape& drawn, int net) {
  for (const int layer : routingLayers)
    for (const ObstacleShape::Edge& edge : drawn.edgesOn(layer))
      add(layer, edge.figure, drawn.objClass(), net);
}

void WireRoom::route(const RoutedCopper& route) {
  if (!route.connection) return add(obstacleShape(route.id, 0), route.net);
  std::vector<CopperPiece> pieces;
  copperPieces(*route.connection, 0, route.corners.last(), pieces);
  for (const CopperPiece& piece : pieces)
    for (const int layer : routingLayers)
      if (const std::optional<Figure> figure = pieceFigure(*route.connection, piece, layer))
        add(layer, *figure, piece.objClass(), route.net);
}

void WireRoom::pads(int component, const DbComp& record) {
  for (int pin = padCountOf(record); pin >= 1; --pin)
    take(PlacedPad(record, pin), netOfPad(component, pin));
}

void WireRoom::obstacle(const DbObs& record, int id, int component) {
  add(obstacleShape(id, component), netOfObstacle(record, component));
}

void WireRoom::text(const DbText&, int id, int component) {
  const DbText text = placedText(id, component);
  if (text.xMin > text.xMax) return;
  for (const int layer : routingLayers)
    if (text.layer == 0 || text.layer == layer) add(layer, textBlock(text), kTrackClass, 0);
}
