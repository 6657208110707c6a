#include "zibdb/core/merge/copper_there.h"

#include <algorithm>
#include <cmath>

#include "zibdb/board_tables.h"
#include "zibdb/core/merge/rounding.h"
#include "zibdb/corners.h"
#include "zibdb/database.h"

namespace {

/// Tracing bends tracks by so much to where others meet them.
int reachOfBends() { return std::max(roundingOfFiles(), lengthOfInches(0.0002)); }

/// Whoever takes parts out straightens small steps of the tracks that stay. That is well within
/// their copper.
int reachWithin(int width) {
  return std::max(reachOfBends(), std::min(width / 4, lengthOfInches(0.002)));
}

bool areNear(Point a, Point b) {
  const Point way = wayBetween(a, b);
  return std::hypot(double(way.x), double(way.y)) <= reachOfBends();
}

/// Whether the one has copper wherever the other has.
bool standsFor(int padstack, int other) {
  for (int layer = 1; padstack != other && layer <= boardHeader().layerCount; ++layer)
    if (hasShapeOn(other, layer) && !hasShapeOn(padstack, layer)) return false;
  return true;
}

}  // namespace

CopperThere::Track CopperThere::trackOf(RouteCorners route, int i) {
  const Point a = placeOf(route[i]), b = placeOf(route[nextCorner(route, i)]);
  return {a, b, startsArc(route, i) ? placeOf(route[i + 1]) : a, route[i].layer, route[i].width};
}

void CopperThere::add(const DbConn& route) {
  for (const DbCrn& corner : cornersOf(route))
    if (corner.via != 0) add(placeOf(corner), corner.via);
  for (int i = 0; i + 1 < route.cornerCount; i = nextCorner(route, i))
    if (route.corner[i].layer != 0) tracks_.push_back(trackOf(route, i));
}

bool CopperThere::hasVia(Point at, int padstack) const {
  return std::ranges::any_of(vias_, [&](const Via& via) {
    return areNear(via.at, at) && standsFor(via.padstack, padstack);
  });
}

/// Tracks in one line may hold it together, wherever they have their ends.
bool CopperThere::holds(const Track& track) const {
  const Point way = wayBetween(track.a, track.b);
  const double length = std::hypot(double(way.x), double(way.y)), reach = reachWithin(track.width);
  const bool isArc = track.centre != track.a;
  std::vector<std::pair<double, double>> held;
  for (const Track& other : tracks_) {
    if (other.layer != track.layer || other.width + roundingOfFiles() < track.width) continue;
    if (isArc != (other.centre != other.a)) continue;
    if (isArc) {
      const bool isSame = areNear(other.a, track.a) && areNear(other.b, track.b);
      const bool isTurned = areNear(other.a, track.b) && areNear(other.b, track.a);
      if (areNear(other.centre, track.centre) && (isSame || isTurned)) return true;
      continue;
    }
    double along[2];
    bool isInLine = length > 0;
    for (const bool isEnd : {false, true}) {
      const Point p = wayBetween(track.a, isEnd ? other.b : other.a);
      along[isEnd] = (double(p.x) * way.x + double(p.y) * way.y) / length;
      isInLine &= std::abs(double(p.x) * way.y - double(p.y) * way.x) <= reach * length;
    }
    if (isInLine) held.push_back(std::minmax(along[0], along[1]));
  }
  std::ranges::sort(held);
  double end = 0;
  for (const auto& [from, to] : held)
    if (from <= end + reach) end = std::max(end, to);
  return end + reach >= length;
}

RouteParts CopperThere::partsOf(RouteCorners route) const {
  RouteParts parts;
  for (int i = 0; i <= route.last(); ++i)
    if (route[i].via != 0 && hasVia(placeOf(route[i]), route[i].via)) parts.vias.insert(i);
  for (int i = 0; i < route.last(); i = nextCorner(route, i))
    if (route[i].layer != 0 && holds(trackOf(route, i))) parts.tracks.insert(i);
  return parts;
}
