// Whether arcs meet segments and each other.
#include <algorithm>
#include <cmath>
#include <utility>

#include "zibdb/geometry.h"
#include "zibdb/numbers.h"

namespace {

// Taken from the first end alone and rounded to whole units by DistPointPoint.
int radiusOf(const GeoArc& arc) { return DistPointPoint(arc.x1, arc.y1, arc.xc, arc.yc); }

bool shareAnEnd(const GeoArc& a, const GeoArc& b) {
  const Point a1{a.x1, a.y1}, a2{a.x2, a.y2}, b1{b.x1, b.y1}, b2{b.x2, b.y2};
  return a1 == b1 || a1 == b2 || a2 == b1 || a2 == b2;
}

}  // namespace

// ArcInSpan looks only at the direction from the centre, so the point must already be known to lie
// on both circles.
int ArcsHavePoint(const GeoArc* a, const GeoArc* b, int px, int py) {
  return ArcInSpan(px, py, a) && ArcInSpan(px, py, b);
}

// Crosses the full circles, then asks whether either crossing lies in both spans. The four results
// stay unwritten when the arcs share an end or the circles do not meet. A 1 does not say which of
// the two points counts; ArcsHavePoint tells.
int IntArcArc(const GeoArc* a, const GeoArc* b, int* x1, int* y1, int* x2, int* y2) {
  if (shareAnEnd(*a, *b)) return 1;
  const double dx = double(b->xc) - a->xc, dy = double(b->yc) - a->yc;
  const double radiusA = radiusOf(*a), radiusB = radiusOf(*b);
  const double distance = std::hypot(dx, dy);
  // A common centre has to leave here, since the distance is divided by below. The other two tests
  // are circles too far apart and one circle within the other.
  if (distance == 0 || distance > radiusA + radiusB || distance < std::abs(radiusA - radiusB)) {
    return 0;
  }
  // The common chord stands square on the line of the centres.
  const double foot = (distance + (radiusA * radiusA - radiusB * radiusB) / distance) / 2;
  // For circles that just touch, rounding can push the foot past the radius; the root then takes
  // 0. With both radii 5 and centres 8 apart along x, foot is 4 and half is 3, so the points are
  // (4, 3) and (4, -3) from the first centre.
  const double half = std::sqrt(std::max(0.0, radiusA * radiusA - foot * foot));
  const double ux = dx / distance, uy = dy / distance;
  *x1 = rounded(a->xc + foot * ux - half * uy);
  *y1 = rounded(a->yc + foot * uy + half * ux);
  *x2 = rounded(a->xc + foot * ux + half * uy);
  *y2 = rounded(a->yc + foot * uy - half * ux);
  return ArcsHavePoint(a, b, *x1, *y1) || ArcsHavePoint(a, b, *x2, *y2);
}

int SegEndInArcSpan(int x1, int y1, int x2, int y2, const GeoArc* arc) {
  return ArcInSpan(x1, y1, arc) || ArcInSpan(x2, y2, arc);
}

int IntSegArc(int x1, int y1, int x2, int y2, const GeoArc* arc) {
  const int radius = radiusOf(*arc);
  if (DistPointSeg(arc->xc, arc->yc, x1, y1, x2, y2) > radius) return 0;
  if (!SegEndInArcSpan(x1, y1, x2, y2, arc)) return 0;
  const int toFirst = DistPointPoint(arc->xc, arc->yc, x1, y1);
  const int toSecond = DistPointPoint(arc->xc, arc->yc, x2, y2);
  // A circle is convex, so a segment with both ends inside never reaches it.
  if (toFirst < radius && toSecond < radius) return 0;

  const auto meets = [&](int distance, int x, int y) {
    return distance == radius || (distance > radius && ArcInSpan(x, y, arc));
  };
  if (meets(toFirst, x1, y1) || meets(toSecond, x2, y2)) return 1;
  // What is left has one end inside the circle and within the span, the other outside both. Such a
  // segment leaves through the arc unless it first touches one of the two radii that bound the
  // span.
  const auto clearOf = [&](int x, int y) {
    return DistSegSeg(x1, y1, x2, y2, arc->xc, arc->yc, x, y) != 0;
  };
  return clearOf(arc->x1, arc->y1) && clearOf(arc->x2, arc->y2);
}
