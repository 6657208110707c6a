/*
 * Turns the corners of connections, their vias, teardrops and placed pads into figures and boxes.
 * A segment takes its layer and width from the corner it begins at, and an arc takes three
 * corners: start, centre and end. copperPieces() lists a connection's copper as light records of
 * box, corner and layer, from which pieceFigure() makes the exact figure later. Via sizes and the
 * choice of layers rest on routingLayers, so the layer table has to be built first.
 */
#include "zibdb/routed_copper.h"

#include "zibdb.h"
#include "zibdb/pin.h"

Figure ViaShape::figure(Point at) const {
  const double x = at.x, y = at.y;
  // A round via is a line of no length, with the radius as half its width.
  if (!square) return {Figure::kLine, {{x, y}, {x, y}, {}, {}}, double(radius)};
  return Figure::pad(at, {radius, radius, radius, radius, 0, kShapeSquare, 0, 0}, angle);
}

ViaShape viaShape(int padstack, int layer) {
  DbThruLev pad;
  ThruGetLev(padstack, layer, &pad);
  if (pad.shape == kShapeNone) return {};
  // The largest of the four extents stands for the whole pad, so a rectangle reaching 30 sideways
  // and 20 up is treated as a square reaching 30 each way.
  return {std::max({pad.left, pad.bottom, pad.right, pad.top}),
          pad.shape == kShapeSquare || pad.shape == kShapeRectangle, pad.angle};
}

int viaReach(int padstack) {
  int reach = 0;
  // Covers the pad on whichever routing layer it is largest, so one box serves the via on all of
  // them.
  for (const int layer : routingLayers) reach = std::max(reach, viaShape(padstack, layer).reach());
  return reach;
}

GeoArc connArcGet(RouteCorners corners, int i) {
  if (i < 0 || i > corners.last() - 2) ComErrInt(2160110, i);
  if (!startsArc(corners, i)) ComErrInt(2160120, i);
  const DbCrn &start = corners[i], &centre = corners[i + 1], &end = corners[i + 2];
  // The cross product of the arms from the centre to start and end. With the centre at 0,0, a
  // start at 10,0 and an end at 0,10 give 100, a left turn; an end at 0,-10 gives -100. The flag
  // decides only at 0, when the arms lie on one line and either way round is possible. Doubles
  // keep the products from overflowing.
  const double turn = (double(start.x) - centre.x) * (double(end.y) - centre.y) -
                      (double(start.y) - centre.y) * (double(end.x) - centre.x);
  const bool turnsLeft = turn != 0 ? turn > 0 : (centre.flags & kCornerCounterClockwise) != 0;
  const int16_t direction = turnsLeft ? kCornerCounterClockwise : kCornerClockwise;
  return {start.x, start.y, centre.x, centre.y, end.x, end.y, start.width, direction, 0};
}

Figure trackFigure(RouteCorners corners, int i) {
  // An odd width is rounded down to an even one, 7 to 6, so that half of it is whole; trackBox()
  // gets the same 3 from 7 / 2.
  const int width = corners[i].width & ~1;
  if (startsArc(corners, i)) return Figure::arc(connArcGet(corners, i), width);
  return Figure::line(placeOf(corners[i]), placeOf(corners[i + 1]), width);
}

Extents trackBox(RouteCorners corners, int i) {
  if (startsArc(corners, i)) return trackFigure(corners, i).extents();
  return boxAround(placeOf(corners[i]), placeOf(corners[i + 1]), corners[i].width / 2);
}

double trackLength(RouteCorners corners, int i) {
  const Figure track = trackFigure(corners, i);
  const Figure::Spot start = track.spot[0], end = track.spot[1], centre = track.spot[2];
  if (track.core != Figure::kArc) return std::hypot(end.x - start.x, end.y - start.y);
  const double sweep = std::atan2(end.y - centre.y, end.x - centre.x) -
                       std::atan2(start.y - centre.y, start.x - centre.x);
  const double radius = std::hypot(start.x - centre.x, start.y - centre.y);
  // The sweep is counted counterclockwise from spot 0 to spot 1. From 90 to -90 degrees the
  // difference is -180, which becomes 180; equal angles give a full circle.
  return radius * (sweep > 0 ? sweep : sweep + 2 * std::numbers::pi);
}

bool hasTeardrops() { return drawSettings.teardrops && boardHeader().flags & kBoardTeardrops; }

std::vector<Figure> teardropsOf(const DbConn& connection, int i) {
  std::vector<Figure> lines;
  if (connection.corner[i].layer == 0 || !hasTeardrops()) return lines;
  for (const bool atEnd : {false, true}) {
    // The drop at the far end belongs to corner i + 1. Its outline comes back as separate lines,
    // whose order pieceFigure() relies on.
    const DbObs* const drop = DbTearDrop(&connection, atEnd ? i + 1 : i, atEnd);
    for (int k = 0; drop && k + 1 < drop->cornerCount; ++k)
      lines.push_back(
          Figure::line(placeOf(drop->corner[k]), placeOf(drop->corner[k + 1]), drop->width & ~1));
  }
  return lines;
}

void copperPieces(const DbConn& connection, int first, int last, std::vector<CopperPiece>& pieces,
                  const Extents* near) {
  // This call empties the list first, so the teardrops have to be added after it.
  copperPieces(RouteCorners(connection), first, last, pieces, near);
  if (!hasTeardrops()) return;
  for (int i = first; i < last; ++i) {
    const int layer = connection.corner[i].layer;
    if (layer == 0 || !isRoutingLayer(layer)) continue;
    int number = 0;
    for (const Figure& line : teardropsOf(connection, i)) {
      // Lines outside `near` are counted too: the number is the line's place, from 1, in what
      // teardropsOf() returns.
      ++number;
      const Extents box = line.extents();
      if (!near || areWithin(box, *near)) pieces.push_back({box, i, layer, number});
    }
  }
}

void copperPieces(RouteCorners corners, int first, int last, std::vector<CopperPiece>& pieces,
                  const Extents* near) {
  pieces.clear();
  const auto add = [&](const Extents& box, int corner, int layer) {
    if (!near || areWithin(box, *near)) pieces.push_back({box, corner, layer});
  };
  // Vias include the one at `last`, while tracks begin before it. Layer 0 marks a piece as a via,
  // present on several layers.
  for (int i = first; i <= last; ++i) {
    const DbCrn& corner = corners[i];
    if (corner.via) add(boxAround(placeOf(corner), placeOf(corner), viaReach(corner.via)), i, 0);
  }
  // A span that begins or ends at the centre of an arc has the whole arc.
  if (first > 0 && first < last && startsArc(corners, first - 1)) --first;
  for (int i = first; i < last; i = nextCorner(corners, i)) {
    const int layer = corners[i].layer;
    if (layer != 0 && isRoutingLayer(layer)) add(trackBox(corners, i), i, layer);
  }
}

Extents copperBox(const DbConn& connection) {
  // Kept between calls to reuse its memory; copperPieces() replaces the contents each time.
  static std::vector<CopperPiece> pieces;
  copperPieces(connection, 0, connection.cornerCount - 1, pieces);
  Extents box;
  for (const CopperPiece& piece : pieces) extend(box, piece.box);
  return box;
}

std::optional<Figure> pieceFigure(const DbConn& connection, const CopperPiece& piece, int layer) {
  // Checked before the track, as a teardrop has the layer and corner of the track it belongs to.
  // The connection must be unchanged since the pieces were listed, or the number points at another
  // line.
  if (piece.teardrop && piece.layer == layer)
    return teardropsOf(connection, piece.corner)[size_t(piece.teardrop) - 1];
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
  // A pin out of range leaves the pad at the component's own place, which is then what padPlace()
  // returns.
  if (pin < 1 || pin > padCountOf(component)) return;
  DbSymPad pad;
  SymGetPadFromAlt(&component, pin, &pad);
  at = {pad.x, pad.y};
  padstack = pad.padstack;
  flags = pad.flags;
}

Point padPlace(const DbComp& component, int pad) { return PlacedPad(component, pad).at; }
Point placeOf(Pin pin) { return padPlace(latestComp(pin.component), pin.pad); }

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

int netOfPad(int component, int pin) {
  if (component <= 0 || component > boardHeader().componentCount || pin <= 0) return 0;
  const int id = ConnFind(component, pin, 0);
  // The first connection found at the pin gives the net; a negative net counts as none.
  return id != 0 ? std::max<int>(ConnGetPtr(id)->net, 0) : 0;
}
