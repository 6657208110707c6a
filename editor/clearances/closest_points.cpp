#include "editor/clearances/closest_points.h"

#include <algorithm>

#include "editor/base/octant.h"

namespace {

/// Products of two coordinates, and of those with a third, fit.
using Wide = __int128_t;

/// Above 0 when `p` lies left of the way from `a` to `b`.
Wide sideOf(Point p, Point a, Point b) {
  return (Wide{b.x} - a.x) * (Wide{p.y} - a.y) - (Wide{b.y} - a.y) * (Wide{p.x} - a.x);
}

bool areOpposite(Wide a, Wide b) { return (a < 0 && b > 0) || (a > 0 && b < 0); }

/// The point at that fraction of the way. Both coordinates are cut towards `a`, so it lies exactly
/// on a segment that is level, upright or at 45 degrees.
Point along(Point a, Point b, Wide share, Wide whole) {
  return {int(a.x + (Wide{b.x} - a.x) * share / whole),
          int(a.y + (Wide{b.y} - a.y) * share / whole)};
}

Wide squaredDistance(const ClosestPoints& pair) {
  const Wide dx = Wide{pair.onFirst.x} - pair.onSecond.x;
  const Wide dy = Wide{pair.onFirst.y} - pair.onSecond.y;
  return dx * dx + dy * dy;
}

/// Segments of a higher rank hold more points of the lattice.
int rankOf(Point a, Point b) { return a.x == b.x || a.y == b.y ? 2 : isOctilinear(a, b); }

}  // namespace

Point closestPointSeg(Point p, Point a, Point b) {
  const Wide dx = Wide{b.x} - a.x, dy = Wide{b.y} - a.y;
  const Wide share = dx * (Wide{p.x} - a.x) + dy * (Wide{p.y} - a.y), whole = dx * dx + dy * dy;
  if (share <= 0) return a;
  return share >= whole ? b : along(a, b, share, whole);
}

ClosestPoints closestSegSeg(Point a1, Point a2, Point b1, Point b2) {
  const Wide sideA1 = sideOf(a1, b1, b2), sideA2 = sideOf(a2, b1, b2);
  const Wide sideB1 = sideOf(b1, a1, a2), sideB2 = sideOf(b2, a1, a2);
  if (areOpposite(sideA1, sideA2) && areOpposite(sideB1, sideB2)) {
    const Point crossing = rankOf(a1, a2) >= rankOf(b1, b2)
                               ? along(a1, a2, sideA1, sideA1 - sideA2)
                               : along(b1, b2, sideB1, sideB1 - sideB2);
    return {crossing, crossing};
  }
  if (a2.x < a1.x) std::swap(a1, a2);
  const ClosestPoints atEnds[] = {{a1, closestPointSeg(a1, b1, b2)},
                                  {a2, closestPointSeg(a2, b1, b2)},
                                  {closestPointSeg(b1, a1, a2), b1},
                                  {closestPointSeg(b2, a1, a2), b2}};
  return std::ranges::min(atEnds, {}, squaredDistance);
}
