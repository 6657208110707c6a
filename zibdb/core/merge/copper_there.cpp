#include "zibdb/core/merge/copper_there.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "zibdb/board_tables.h"
#include "zibdb/core/merge/places.h"
#include "zibdb/corners.h"
#include "zibdb/database.h"
#include "zibdb/holes.h"

namespace {

/// Whoever takes parts out of a board straightens small steps of the tracks that stay, so these may
/// lie aside by so much, within the copper.
constexpr double kAsideInches = 0.002;

/// Tracing bends tracks by so much to where others meet them.
int bend() { return std::max(roundingOfFiles(), lengthOfInches(0.0002)); }

bool areNear(Point a, Point b) {
  const Point way = wayBetween(a, b);
  return std::hypot(double(way.x), double(way.y)) <= bend();
}

/// An end of a track, or the centre of an arc.
Point spotOf(const Figure& track, int i) {
  return {rounded(track.spot[i].x), rounded(track.spot[i].y)};
}

/// Whether copper lies all the way, also where one piece goes on from another.
bool leadsFrom(Point a, Point b, const std::vector<Figure>& copper) {
  if (std::ranges::any_of(copper, [&](const Figure& piece) {
        return gap(Figure::disc(a), piece) == 0 && gap(Figure::disc(b), piece) == 0;
      }))
    return true;
  const Point half{middle(a.x, b.x), middle(a.y, b.y)};
  return half != a && half != b && leadsFrom(a, half, copper) && leadsFrom(half, b, copper);
}

/// Whether a track may lie on that piece. Its ends may also lie on an arc that goes round.
bool canLieOn(const Figure& piece, const Figure& track) {
  if (piece.core != track.core) return false;
  return track.core != Figure::kArc || areNear(spotOf(piece, 2), spotOf(track, 2));
}

/// Whether the one joins all that the other joins there. No place is drilled twice.
bool standsFor(int padstack, int other) {
  return padstack == other || holeOf(*ThruGetPtr(padstack)) || joinsLayersOf(padstack, other);
}

}  // namespace

bool joinsLayersOf(int padstack, int other) {
  constexpr int kNoCopper = kLayerDocument | kLayerDrill | kLayerUnused;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    if (!(LevGetPtr(layer)->flags & kNoCopper) && hasShapeOn(other, layer) &&
        !hasShapeOn(padstack, layer))
      return false;
  return true;
}

void CopperThere::add(const DbConn& route) {
  for (const DbCrn& corner : cornersOf(route))
    if (corner.via != 0) add(placeOf(corner), corner.via);
  for (int i = 0; i + 1 < route.cornerCount; i = nextCorner(route, i)) {
    const DbCrn& start = route.corner[i];
    if (start.layer == 0) continue;
    Figure track = trackFigure(route, i);
    const int aside = isPartial_ ? lengthOfInches(kAsideInches) : bend();
    track.radius = std::min<double>(track.radius, aside);
    pieces_.push_back({track, track.extents(), start.layer, start.width});
  }
}

/// A way may be shorter within a pad.
void CopperThere::add(Point at, int padstack) {
  vias_.push_back({at, padstack});
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
    const DbThruLev& shape = ThruGetPtr(padstack)->level[layer];
    if (shape.shape == kShapeNone) continue;
    const int within = std::min({shape.left, shape.right, shape.bottom, shape.top});
    const Figure pad = Figure::disc(at, 2 * within);
    pieces_.push_back({pad, pad.extents(), layer, std::numeric_limits<int>::max()});
  }
}

bool CopperThere::hasVia(Point at, int padstack) const {
  return std::ranges::any_of(vias_, [&](const Via& via) {
    return areNear(via.at, at) && standsFor(via.padstack, padstack);
  });
}

bool CopperThere::holds(const Figure& track, int layer, int width) const {
  const Extents box = track.extents();
  std::vector<Figure> near;
  for (const Piece& piece : pieces_)
    if (piece.layer == layer && piece.width >= width - roundingOfFiles() &&
        areWithin(piece.box, box) && canLieOn(piece.figure, track))
      near.push_back(piece.figure);
  return leadsFrom(spotOf(track, 0), spotOf(track, 1), near);
}

RouteParts CopperThere::partsOf(RouteCorners route) const {
  RouteParts parts;
  for (int i = 0; i <= route.last(); ++i)
    if (route[i].via != 0 && hasVia(placeOf(route[i]), route[i].via)) parts.vias.insert(i);
  for (int i = 0; i < route.last(); i = nextCorner(route, i))
    if (route[i].layer != 0 && holds(trackFigure(route, i), route[i].layer, route[i].width))
      parts.tracks.insert(i);
  return parts;
}
