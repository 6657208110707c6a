// Distances between points, segments and upright rectangles.
//
// Design checks and routing live in these: whatever is upright or runs at 45 degrees is measured
// in whole numbers, and a root is taken only for an oblique result.
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>

#include "zibdb/geometry.h"
#include "zibdb/numbers.h"

namespace {

/// Not measured yet; above every distance on a board.
constexpr int kNotYet = 0x7FFFFFF;

// The ends come in either order; functions that need them sorted swap their own copy.
struct Segment {
  Point a, b;
};

// Mirrors at the diagonal, which leaves distances unchanged. Level segments thus reuse the code
// for upright ones.
Point swappedAxes(Point p) { return {p.y, p.x}; }
Segment swappedAxes(Segment s) { return {swappedAxes(s.a), swappedAxes(s.b)}; }

// In 64 bits, because two int coordinates can be further apart than an int holds.
int64_t difference(int a, int b) { return int64_t{a} - b; }

int toPoint(Point p, Point q) {
  const int64_t dx = difference(p.x, q.x), dy = difference(p.y, q.y);
  if (dx == 0) return clamped(std::abs(dy));
  if (dy == 0) return clamped(std::abs(dx));
  // Rounded to the nearest unit: (1, 1) away is 1.41 + 0.5, cut to 1.
  return truncated(std::sqrt(double(dx) * double(dx) + double(dy) * double(dy)) + 0.5);
}

/// From a point to the upright segment at `x` from y1 to y2.
int toUpright(Point p, int x, int y1, int y2) {
  if (y1 > y2) std::swap(y1, y2);
  // Beyond either end that end is nearest; between them the level gap is the distance. Equal ends
  // work too.
  if (p.y <= y1) return toPoint(p, {x, y1});
  if (p.y >= y2) return toPoint(p, {x, y2});
  return clamped(std::abs(difference(p.x, x)));
}

int toSegment(Point p, Segment s) {
  // Also takes segments without length, so the divisions below never meet a length of 0.
  if (s.a.x == s.b.x) return toUpright(p, s.a.x, s.a.y, s.b.y);
  if (s.a.y == s.b.y) return toUpright(swappedAxes(p), s.a.y, s.a.x, s.b.x);
  // Makes dx positive, which the 45 degree tests and `along >= dx` rely on.
  if (s.a.x > s.b.x) std::swap(s.a, s.b);
  const int64_t dx = difference(s.b.x, s.a.x), dy = difference(s.b.y, s.a.y);
  const int64_t px = difference(p.x, s.a.x), py = difference(p.y, s.a.y);
  if (dy == dx || dy == -dx) {
    // The foot of the perpendicular, counted in steps along x. From (6, 2) to the segment (0, 0)
    // to (10, 10) it is 8 / 2 = 4, so the foot is (4, 4) and the distance 3.
    const int64_t along = (dy == dx ? px + py : px - py) / 2;
    if (along <= 0) return toPoint(p, s.a);
    if (along >= dx) return toPoint(p, s.b);
    return toPoint(p, {int(s.a.x + along), int(s.a.y + (dy == dx ? along : -along))});
  }
  const double length = double(dx) * dx + double(dy) * dy;
  // The foot as a share of the segment, 0 at its first end and 1 at its second. Outside that range
  // the nearer end counts.
  const double along = (double(px) * dx + double(py) * dy) / length;
  if (along <= 0) return toPoint(p, s.a);
  if (along >= 1) return toPoint(p, s.b);
  return toPoint(p, {s.a.x + truncated(dx * along), s.a.y + truncated(dy * along)});
}

/// From a segment to the upright one at `x` from y1 to y2, which are not the same.
int toUpright(Segment s, int x, int y1, int y2) {
  if (s.a.x == s.b.x) {
    if (s.a.y > s.b.y) std::swap(s.a, s.b);
    if (y1 > y2) std::swap(y1, y2);
    // Both are upright: if one ends below the other's start, the facing ends are nearest. If their
    // heights overlap, just the gap in x remains.
    if (y2 < s.a.y) return toPoint(s.a, {x, y2});
    if (s.b.y < y1) return toPoint(s.b, {x, y1});
    return clamped(std::abs(difference(x, s.a.x)));
  }
  if (s.a.y == s.b.y) {
    const auto [left, right] = std::minmax(s.a.x, s.b.x);
    const auto [low, high] = std::minmax(y1, y2);
    // Each clamp picks the point nearest to the other line, so crossing segments yield the same
    // point twice and 0.
    return toPoint({std::clamp(x, left, right), s.a.y}, {x, std::clamp(s.a.y, low, high)});
  }
  // Where the segment's line passes x (0 at its second end), and where on the upright one.
  const double dx = difference(s.a.x, s.b.x), dy = difference(s.a.y, s.b.y);
  const double toX = difference(x, s.b.x);
  const double onSegment = toX / dx;
  int least = kNotYet;
  // The crossing lies beyond an end of the segment, so that end is a candidate. It is kept, since
  // the upright one may be missed as well.
  if (onSegment <= 0) least = toUpright(s.b, x, y1, y2);
  if (onSegment >= 1) least = toUpright(s.a, x, y1, y2);
  // 0 at y2 and 1 at y1; equal heights would divide by 0. For (0, 0) to (10, 10) against x = 4
  // from 0 to 8, onSegment is 0.6 and onUpright 0.5, so they cross and the result is 0.
  const double onUpright =
      (dy * toX - dx * difference(y2, s.b.y)) / (double(difference(y1, y2)) * dx);
  if (onUpright <= 0) return std::min(least, toSegment(Point{x, y2}, s));
  if (onUpright >= 1) return std::min(least, toSegment(Point{x, y1}, s));
  return least == kNotYet ? 0 : least;
}

// Sorts out the simple cases first: segments without length become points, upright and level ones
// go to toUpright. Only oblique pairs reach the general calculation.
int toSegment(Segment a, Segment b) {
  if (a.a.x == a.b.x) {
    return a.a.y == a.b.y ? toSegment(a.a, b) : toUpright(b, a.a.x, a.a.y, a.b.y);
  }
  if (b.a.x == b.b.x) {
    return b.a.y == b.b.y ? toSegment(b.a, a) : toUpright(a, b.a.x, b.a.y, b.b.y);
  }
  if (a.a.y == a.b.y) return toUpright(swappedAxes(b), a.a.y, a.a.x, a.b.x);
  if (b.a.y == b.b.y) return toUpright(swappedAxes(a), b.a.y, b.a.x, b.b.x);

  const double ax = difference(a.a.x, a.b.x), ay = difference(a.a.y, a.b.y);
  const double bx = difference(b.a.x, b.b.x), by = difference(b.a.y, b.b.y);
  const double cross = bx * ay - by * ax;
  // Parallel lines have no single crossing to divide by. The shortest way then starts at one of
  // the four ends.
  if (std::abs(cross) < 1) {
    return std::min({toSegment(a.a, b), toSegment(a.b, b), toSegment(b.a, a), toSegment(b.b, a)});
  }
  // Where the lines cross: 0 at a segment's second end, 1 at its first.
  const double wx = difference(b.b.x, a.b.x), wy = difference(b.b.y, a.b.y);
  // Shares between 0 and 1 on both segments mean a crossing. (0, 0) to (4, 2) against (0, 2) to
  // (4, 0) has cross 16 and gives 8 / 16 = 0.5 twice, so the distance is 0.
  const double onA = (bx * wy - by * wx) / cross, onB = (ax * wy - ay * wx) / cross;
  int least = kNotYet;
  if (onA <= 0) least = toSegment(a.b, b);
  if (onA >= 1) least = toSegment(a.a, b);
  // When both segments miss the crossing, an end of either can be nearest, so the smaller of the
  // two distances counts.
  if (onB <= 0) return std::min(least, toSegment(b.b, a));
  if (onB >= 1) return std::min(least, toSegment(b.a, a));
  return least == kNotYet ? 0 : least;
}

}  // namespace

int DistPointPoint(int x1, int y1, int x2, int y2) { return toPoint(Point{x1, y1}, {x2, y2}); }

int DistPointSeg(int px, int py, int x1, int y1, int x2, int y2) {
  return toSegment(Point{px, py}, Segment{{x1, y1}, {x2, y2}});
}

// Clamping gives the nearest point of the rectangle, or the point itself when it is inside, hence
// 0. std::clamp requires the corners to be sorted first.
int DistPointRect(int px, int py, int x1, int y1, int x2, int y2) {
  if (x1 > x2) std::swap(x1, x2);
  if (y1 > y2) std::swap(y1, y2);
  return toPoint(Point{px, py}, {std::clamp(px, x1, x2), std::clamp(py, y1, y2)});
}

int DistSegSeg(int ax1, int ay1, int ax2, int ay2, int bx1, int by1, int bx2, int by2) {
  return toSegment(Segment{{ax1, ay1}, {ax2, ay2}}, Segment{{bx1, by1}, {bx2, by2}});
}

int DistSegRect(int sx1, int sy1, int sx2, int sy2, int rx1, int ry1, int rx2, int ry2) {
  const Segment s{{sx1, sy1}, {sx2, sy2}};
  // A flat rectangle is a segment. It must leave here because toUpright needs edges of some
  // length.
  if (rx1 == rx2 || ry1 == ry2) return toSegment(s, Segment{{rx1, ry1}, {rx2, ry2}});
  if (rx1 > rx2) std::swap(rx1, rx2);
  if (ry1 > ry2) std::swap(ry1, ry2);
  // The left and lower borders are left out, but a segment ending there still gets 0 from the
  // edges below.
  const auto inside = [&](Point p) { return rx1 < p.x && p.x <= rx2 && ry1 < p.y && p.y <= ry2; };
  // Without this a segment wholly inside would get its distance to the nearest edge.
  if (inside(s.a) || inside(s.b)) return 0;
  return std::min({toUpright(s, rx1, ry1, ry2), toUpright(swappedAxes(s), ry1, rx1, rx2),
                   toUpright(swappedAxes(s), ry2, rx1, rx2), toUpright(s, rx2, ry1, ry2)});
}

// Takes the edges of the first rectangle one by one against the second. An edge with an end inside
// the second gives 0 at once through DistSegRect, which also sorts the second's corners; the
// first's may come in any order.
int DistRectRect(int ax1, int ay1, int ax2, int ay2, int bx1, int by1, int bx2, int by2) {
  const auto edge = [&](int x1, int y1, int x2, int y2) {
    return DistSegRect(x1, y1, x2, y2, bx1, by1, bx2, by2);
  };
  return std::min({edge(ax1, ay1, ax2, ay1), edge(ax2, ay1, ax2, ay2), edge(ax1, ay2, ax2, ay2),
                   edge(ax1, ay1, ax1, ay2)});
}
