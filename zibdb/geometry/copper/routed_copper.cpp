#include "zibdb.h"
#include "zibdb/copper.h"

Figure ViaShape::figure(Point at) const {
  const double x = at.x, y = at.y;
  if (!square) return {Figure::kLine, {{x, y}, {x, y}, {}, {}}, double(radius)};
  return Figure::pad(at, {radius, radius, radius, radius, 0, kShapeSquare, 0, 0}, angle);
}

ViaShape viaShape(int padstack, int layer) {
  const DbThruLev& pad = *ThruGetLevPtr(padstack, layer);
  if (pad.shape == kShapeNone) return {};
  return {std::max({pad.left, pad.bottom, pad.right, pad.top}),
          pad.shape == kShapeSquare || pad.shape == kShapeRectangle, pad.angle};
}

int viaReach(int padstack) {
  int reach = 0;
  for (const int layer : routingLayers) reach = std::max(reach, viaShape(padstack, layer).reach());
  return reach;
}

GeoArc connArcGet(const DbConn& connection, int corner) {
  if (corner < 0 || corner > connection.cornerCount - 3) ComErrInt(2160110, corner);
  if (!startsArc(connection, corner)) ComErrInt(2160120, corner);
  const DbCrn* const start = connection.corner + corner;
  const DbCrn &centre = start[1], &end = start[2];
  const double turn = (double(start->x) - centre.x) * (double(end.y) - centre.y) -
                      (double(start->y) - centre.y) * (double(end.x) - centre.x);
  // Only half a circle needs to be told which way it goes.
  const bool turnsLeft = turn != 0 ? turn > 0 : (centre.flags & kCornerCounterClockwise) != 0;
  const int16_t direction = turnsLeft ? kCornerCounterClockwise : kCornerClockwise;
  return {start->x, start->y, centre.x, centre.y, end.x, end.y, start->width, direction, 0};
}

Figure trackFigure(const DbConn& connection, int corner) {
  const DbCrn* const start = connection.corner + corner;
  const int width = start->width & ~1;
  if (startsArc(connection, corner)) return Figure::arc(connArcGet(connection, corner), width);
  return Figure::line(placeOf(start[0]), placeOf(start[1]), width);
}

Extents trackBox(const DbConn& connection, int corner) {
  if (startsArc(connection, corner)) return trackFigure(connection, corner).extents();
  const DbCrn* const start = connection.corner + corner;
  return boxAround(placeOf(start[0]), placeOf(start[1]), start->width / 2);
}

double trackLength(const DbConn& connection, int corner) {
  const Figure track = trackFigure(connection, corner);
  const Figure::Spot start = track.spot[0], end = track.spot[1], centre = track.spot[2];
  if (track.core != Figure::kArc) return std::hypot(end.x - start.x, end.y - start.y);
  const double sweep = std::atan2(end.y - centre.y, end.x - centre.x) -
                       std::atan2(start.y - centre.y, start.x - centre.x);
  const double radius = std::hypot(start.x - centre.x, start.y - centre.y);
  return radius * (sweep > 0 ? sweep : sweep + 2 * std::numbers::pi);
}

void copperPieces(const DbConn& connection, int first, int last, std::vector<CopperPiece>& pieces,
                  const Extents* near) {
  pieces.clear();
  const auto add = [&](const Extents& box, int corner, int layer) {
    if (!near || areWithin(box, *near)) pieces.push_back({box, corner, layer});
  };
  for (int i = first; i <= last; ++i) {
    const DbCrn& corner = connection.corner[i];
    if (corner.via) add(boxAround(placeOf(corner), placeOf(corner), viaReach(corner.via)), i, 0);
  }
  // A span that begins or ends at the centre of an arc has the whole arc.
  if (first > 0 && first < last && startsArc(connection, first - 1)) --first;
  for (int i = first; i < last; i = nextCorner(connection, i)) {
    const int layer = connection.corner[i].layer;
    if (layer != 0 && isRoutingLayer(layer)) add(trackBox(connection, i), i, layer);
  }
}

Extents copperBox(const DbConn& connection) {
  static std::vector<CopperPiece> pieces;
  copperPieces(connection, 0, connection.cornerCount - 1, pieces);
  Extents box;
  for (const CopperPiece& piece : pieces) extend(box, piece.box);
  return box;
}

std::optional<Figure> pieceFigure(const DbConn& connection, const CopperPiece& piece, int layer) {
  if (piece.layer == layer) return trackFigure(connection, piece.corner);
  if (!piece.isVia()) return std::nullopt;
  const DbCrn& corner = connection.corner[piece.corner];
  const ViaShape via = viaShape(corner.via, layer);
  if (!via) return std::nullopt;
  return via.figure(placeOf(corner));
}

PlacedPad::PlacedPad(const DbComp& component, int pin)
    : at{component.x, component.y},
      rotation(component.rotation),
      isFreeVia(component.freeVia & kFreeViaOrTestPoint) {
  if (pin < 1 || pin > padCountOf(component)) return;
  DbSymPad pad;
  SymGetPadFromAlt(&component, pin, &pad);
  at = {pad.x, pad.y};
  padstack = pad.padstack;
  flags = pad.flags;
}

DbThruLev PlacedPad::shape(int layer) const {
  DbThruLev found{};
  if (padstack != 0) ThruGetLev(padstack, layer, &found);
  return found;
}

std::optional<Figure> PlacedPad::figure(int layer) const {
  const DbThruLev found = shape(layer);
  if (found.shape == kShapeNone) return std::nullopt;
  return Figure::pad(at, found, rotation);
}
