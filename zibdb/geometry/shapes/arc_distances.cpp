// Clearances that involve arcs. Callers compare magnitudes: some results are negative.
#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "zibdb/base.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/geometry.h"
#include "zibdb/numbers.h"
#include "zibdb/scratch.h"

namespace {

// Equal ends stand for the full circle, not for an arc without length.
bool isCircle(const GeoArc& arc) { return arc.x1 == arc.x2 && arc.y1 == arc.y2; }
int radiusOf(const GeoArc& arc) { return DistPointPoint(arc.x1, arc.y1, arc.xc, arc.yc); }

int between(Point p, Point q) { return DistPointPoint(p.x, p.y, q.x, q.y); }
int toSegment(Point p, Point a, Point b) { return DistPointSeg(p.x, p.y, a.x, a.y, b.x, b.y); }
int turn(Point centre, Point p, Point q) {
  return DistCounterClock(centre.x, centre.y, p.x, p.y, q.x, q.y);
}

/// Above 0: the segment lies inside, and so far its farther end is from the circle. Below 0: it
/// passes outside at that distance.
int segmentToCircle(int radius, Point centre, Point a, Point b) {
  // The braces matter: minmax of a list returns values, while the form with two arguments would
  // return references to temporaries that are gone after this line.
  const auto [near, far] = std::minmax({between(a, centre), between(b, centre)});
  if (near <= radius && radius <= far) return 0;
  if (far < radius) return radius - far;
  // Both ends are outside here, but the middle may cut the circle; the minimum with 0 covers that.
  // For radius 10, a segment passing at 15 gives -5 and one passing at 7 gives 0.
  return std::min(0, radius - toSegment(centre, a, b));
}

/// Where the line from `centre` through `end` passes the line through a and b.
bool rayCrossing(Point centre, Point end, Point a, Point b, Point* at) {
  return IntSegSeg(&at->x, &at->y, centre.x, centre.y, end.x, end.y, a.x, a.y, b.x, b.y) == 1;
}

// Measures at the corners of the decomposed arc and not along the pieces between them, so the
// result is as fine as DecomposeArc divides. That function also needs an open database.
template <class Measure>
int leastOverCorners(const GeoArc& arc, Measure measure) {
  const ScratchObs corners;
  DecomposeArc(&arc, corners.get());
  int least = kNoCoordinate;
  for (int i = 0; i < corners->cornerCount; ++i) {
    least = std::min(least, measure(Point{corners->corner[i].x, corners->corner[i].y}));
  }
  return least;
}

}  // namespace

// A full circle counts as a filled disc: a point inside it is at distance 0. An open arc counts as
// a bare line.
int DistPointArc(int px, int py, const GeoArc* arc) {
  const Point p{px, py};
  if (isCircle(*arc)) return std::max(0, between(p, {arc->xc, arc->yc}) - radiusOf(*arc));
  return leastOverCorners(*arc, [p](Point corner) { return between(p, corner); });
}

// Cuts the segment at the rays from the centre through the arc's ends. The parts outside the span
// are measured to the nearer end of the arc, the part within it to the circle. A full circle has
// no such rays and counts as a filled disc.
int DistSegArc(int x1, int y1, int x2, int y2, const GeoArc* arc) {
  const Point centre{arc->xc, arc->yc};
  Point a{x1, y1}, b{x2, y2};
  const int radius = radiusOf(*arc);
  if (isCircle(*arc)) return std::max(0, toSegment(centre, a, b) - radius);

  // Both run counter-clockwise about the centre.
  Point start{arc->x1, arc->y1}, end{arc->x2, arc->y2};
  if (arc->flags & kCornerClockwise) std::swap(start, end);
  if (turn(centre, a, b) < 0) std::swap(a, b);

  // The whole segment lies on the far side of one end's ray, so only that end can be nearest.
  if (turn(centre, end, a) >= 0) return toSegment(end, a, b);
  if (turn(centre, start, b) <= 0) return toSegment(start, a, b);
  const bool entersPastStart = turn(centre, start, a) < 0;
  const bool leavesPastEnd = turn(centre, end, b) > 0;

  // The segment starts within the span, so at most the end's ray cuts it.
  if (!entersPastStart) {
    if (!leavesPastEnd) return segmentToCircle(radius, centre, a, b);
    Point leaves;
    if (!rayCrossing(centre, end, a, b, &leaves)) ComErrInt(5263017, 551);
    return std::min(toSegment(end, leaves, b), segmentToCircle(radius, centre, a, leaves));
  }
  Point enters;
  if (!rayCrossing(centre, start, a, b, &enters)) ComErrInt(5263014, 504);
  const int least =
      std::min(toSegment(start, a, enters), segmentToCircle(radius, centre, enters, b));
  if (!leavesPastEnd) return least;
  // Rounding can put `enters` beside the end's ray; then all the rest lies past the end.
  Point leaves;
  if (!rayCrossing(centre, end, enters, b, &leaves)) leaves = enters;
  return std::min(least, toSegment(end, leaves, b));
}

int DistRectArc(int x1, int y1, int x2, int y2, const GeoArc* arc) {
  // The test for inside needs sorted corners.
  if (x1 > x2) std::swap(x1, x2);
  if (y1 > y2) std::swap(y1, y2);
  const auto inside = [&](int x, int y) { return x1 <= x && x <= x2 && y1 <= y && y <= y2; };
  // The edges alone would miss an arc lying wholly within the rectangle.
  if (inside(arc->x1, arc->y1) || inside(arc->x2, arc->y2)) return 0;
  const int edges[] = {DistSegArc(x1, y1, x2, y1, arc), DistSegArc(x2, y1, x2, y2, arc),
                       DistSegArc(x2, y2, x1, y2, arc), DistSegArc(x1, y2, x1, y1, arc)};
  // Looked for before the minimum, because a negative clearance from DistSegArc would hide a
  // touching edge: of -4, 0, 7 and 9 the answer is 0, not -4.
  const bool touches = std::ranges::find(edges, 0) != std::end(edges);
  return touches ? 0 : *std::ranges::min_element(edges);
}

int DistArcArc(const GeoArc* a, const GeoArc* b) {
  const Point centreA{a->xc, a->yc}, centreB{b->xc, b->yc};
  const int radiusA = radiusOf(*a), radiusB = radiusOf(*b);
  // A circle is its centre grown by the radius, so the distance to the centre is enough; an
  // overlap gives 0.
  if (isCircle(*a)) return std::max(0, DistPointArc(a->xc, a->yc, b) - radiusA);
  if (isCircle(*b)) return std::max(0, DistPointArc(b->xc, b->yc, a) - radiusB);

  // Facing means that the other centre lies in a direction the arc covers. This decides whether
  // the circles, one circle or just the ends are compared.
  const bool aFacesB = ArcInSpan(b->xc, b->yc, a), bFacesA = ArcInSpan(a->xc, a->yc, b);
  if (aFacesB && bFacesA) {
    // In 64 bits, since both radii are subtracted from the distance.
    const int64_t distance = between(centreA, centreB), apart = distance - radiusA - radiusB;
    if (apart >= 0) return int(apart);
    // The circles overlap or are nested. When each centre is outside the other circle, or each
    // inside, the distance counts as 0. Otherwise the small circle may lie within the large one:
    // radii 2 and 10 with centres 5 apart leave 10 - 5 - 2 = 3.
    const bool outA = distance >= radiusA, outB = distance >= radiusB;
    if (outA == outB) return 0;
    return clamped(
        std::max<int64_t>(0, outA ? radiusB - distance - radiusA : radiusA - distance - radiusB));
  }
  // Only one arc covers the direction of the other, so its circle stands for it: the other arc's
  // distance from its centre, less its radius.
  if (aFacesB) return std::abs(DistPointArc(a->xc, a->yc, b) - radiusA);
  if (bFacesA) return std::abs(DistPointArc(b->xc, b->yc, a) - radiusB);
  const Point endsA[] = {{a->x1, a->y1}, {a->x2, a->y2}};
  const Point endsB[] = {{b->x1, b->y1}, {b->x2, b->y2}};
  return std::min({between(endsA[0], endsB[0]), between(endsA[0], endsB[1]),
                   between(endsA[1], endsB[0]), between(endsA[1], endsB[1])});
}

// Unlike in DistSegArc, a circle is an outline here. For radius 10 and ends at 3 and 6 from the
// centre this gives 4, where DistSegArc gives 0. Open arcs are measured from their corners to the
// segment.
int DistSegArcDecomp(int x1, int y1, int x2, int y2, const GeoArc* arc) {
  const Point centre{arc->xc, arc->yc}, a{x1, y1}, b{x2, y2};
  if (isCircle(*arc)) {
    if (IntSegArc(x1, y1, x2, y2, arc)) return 0;
    const int radius = radiusOf(*arc);
    const auto [near, far] = std::minmax({between(a, centre), between(b, centre)});
    if (far < radius) return radius - far;
    if (near > radius) return std::min(near, toSegment(centre, a, b)) - radius;
  }
  return leastOverCorners(*arc, [&](Point corner) { return toSegment(corner, a, b); });
}

// Corners of the first arc against straight pieces of the second, so swapping the arcs can change
// the result a little. The work grows with the product of both corner counts.
int DistArcArcDecomp(const GeoArc* a, const GeoArc* b) {
  const ScratchObs pieces;
  DecomposeArc(b, pieces.get());
  return leastOverCorners(*a, [&](Point corner) {
    int least = kNoCoordinate;
    // Each piece joins two neighbouring corners, so there is one piece fewer than corners.
    for (int i = 0; i + 1 < pieces->cornerCount; ++i) {
      const DbCrn &from = pieces->corner[i], &to = pieces->corner[i + 1];
      least = std::min(least, toSegment(corner, {from.x, from.y}, {to.x, to.y}));
    }
    return least;
  });
}
