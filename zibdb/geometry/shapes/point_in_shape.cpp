// Whether a point lies inside an obstacle's shape.
#include <algorithm>
#include <cmath>

#include "zibdb/drawing_tables.h"
#include "zibdb/geometry.h"
#include "zibdb/numbers.h"
#include "zibdb/scratch.h"

namespace {

enum Place { kOutside = 0, kInside = 1, kOnEdge = 2 };

/// A ray to the right leaves a shape as often as it enters it when it starts outside. An edge
/// counts with its lower end and without its upper one, so corners count once or not at all.
Place placeInPolygon(Point p, const DbCrn* corner, int count) {
  bool inside = false;
  for (int i = 0; i + 1 < count; ++i) {
    const DbCrn &a = corner[i], &b = corner[i + 1];
    const auto [low, high] = std::minmax(a.y, b.y);
    if (p.y < low || p.y > high) continue;
    if (a.y == b.y) {
      if (std::min(a.x, b.x) <= p.x && p.x <= std::max(a.x, b.x)) return kOnEdge;
      continue;
    }
    const double share = (double(p.y) - a.y) / (double(b.y) - a.y);
    const double x = a.x + share * (double(b.x) - a.x);
    if (rounded(x) == p.x) return kOnEdge;
    if (p.y < high && x > p.x) inside = !inside;
  }
  return inside ? kInside : kOutside;
}

}  // namespace

int IntPointCircle(int px, int py, const DbObs* circle) {
  const DbCrn &edge = circle->corner[0], &centre = circle->corner[1];
  const int radius = DistPointPoint(edge.x, edge.y, centre.x, centre.y);
  const int distance = DistPointPoint(px, py, centre.x, centre.y);
  return radius < distance ? kOutside : distance < radius ? kInside : kOnEdge;
}

int IntPointPoly(int px, int py, const DbObs* polygon) {
  if (polygon->flags & kObsCircle) return IntPointCircle(px, py, polygon);
  if (!(polygon->flags & kObsArcs)) {
    return placeInPolygon({px, py}, polygon->corner, polygon->cornerCount);
  }
  const ScratchObs straight;
  ObsCpy(straight.get(), polygon);
  ObsToPoly(straight.get());
  return placeInPolygon({px, py}, straight->corner, straight->cornerCount);
}
