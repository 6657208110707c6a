// Where lines and segments meet, and whether a point lies on them.
//
// IntSegSeg and its two parts take endless lines, IntSegCross and IntSegSegClass segments with
// ends. Their results differ in more than that, and callers compare them: each keeps its own.
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>

#include "zibdb/base.h"
#include "zibdb/geometry.h"
#include "zibdb/numbers.h"

namespace {

enum Meeting { kApart = 0, kMeet = 1, kSameLine = 2 };

/// A difference of points. Its parts are whole numbers, held so that products do not overflow.
struct Way {
  double x, y;

  // Each coordinate becomes a double before the subtraction, since the difference of two distant
  // ints may not fit an int.
  Way(Point from, Point to) : x(double(to.x) - from.x), y(double(to.y) - from.y) {}
  // A way without length counts as both rising and falling.
  bool rises() const { return x == y; }
  bool falls() const { return x == -y; }
};

/// Whole numbers, so that less than 1 is nothing.
double cross(const Way& a, const Way& b) { return a.x * b.y - a.y * b.x; }
bool isNothing(double value) { return std::abs(value) < 1; }

bool between(int value, int a, int b) { return std::min(a, b) <= value && value <= std::max(a, b); }

void put(int* x, int* y, Point p) {
  *x = p.x;
  *y = p.y;
}

int meetAt(int* x, int* y, Point p) {
  put(x, y, p);
  return kMeet;
}

// The sum is taken in 64 bits and then clamped, as nearly parallel lines can meet far outside the
// range of coordinates.
Point along(Point from, const Way& way, double share) {
  return {clamped(int64_t{from.x} + rounded(way.x * share)),
          clamped(int64_t{from.y} + rounded(way.y * share))};
}

/// To the nearest whole number, halves toward zero.
int nearestTowardZero(double value) {
  // 2.5 gives ceil(2.0) = 2, 2.6 gives ceil(2.1) = 3, and -2.5 gives floor(-2.0) = -2.
  return truncated(value > 0 ? std::ceil(value - 0.5) : std::floor(value + 0.5));
}

struct Segment {
  Point a, b;

  Way way() const { return {a, b}; }
  bool isPoint() const { return a == b; }
  bool isUpright() const { return a.x == b.x; }
  bool isLevel() const { return a.y == b.y; }
  bool endsAt(Point p) const { return p == a || p == b; }
};

/// Whether the boxes around the segments have nothing in common.
bool liesBeyond(const Segment& p, const Segment& q) {
  return std::max(p.a.x, p.b.x) < std::min(q.a.x, q.b.x) ||
         std::max(q.a.x, q.b.x) < std::min(p.a.x, p.b.x) ||
         std::max(p.a.y, p.b.y) < std::min(q.a.y, q.b.y) ||
         std::max(q.a.y, q.b.y) < std::min(p.a.y, p.b.y);
}

/// With its ends in order along a line that p runs on too.
Segment ordered(Segment s, bool byY) {
  if (byY ? s.a.y > s.b.y : s.a.x > s.b.x) std::swap(s.a, s.b);
  return s;
}

/// The crossing of two segments that are not parallel; false when they do not reach it.
bool crossing(const Segment& p, const Segment& q, Point* at) {
  const Way dp = p.way(), dq = q.way(), between{p.a, q.a};
  const double parallel = cross(dq, dp);
  // Solves p.a + onP * dp = q.a + onQ * dq. For (0, 0) to (4, 4) and (0, 4) to (4, 0), parallel is
  // 32 and both numerators are 16, so both shares are 0.5 and the point is (2, 2).
  const double onP = cross(dq, between) / parallel, onQ = cross(dp, between) / parallel;
  if (onP < 0 || onP > 1 || onQ < 0 || onQ > 1) return false;
  *at = {nearestTowardZero(p.a.x + onP * dp.x), nearestTowardZero(p.a.y + onP * dp.y)};
  return true;
}

}  // namespace

// ------------------------------------------------------------------------- a point and a line

void IntProjPoint(int* x, int* y, int px, int py, int x1, int y1, int x2, int y2) {
  if (x1 == x2) return put(x, y, {x1, py});
  if (y1 == y2) return put(x, y, {px, y1});
  // The left end becomes the base, so rounding comes out the same whichever way round the ends are
  // given.
  if (x1 > x2) std::swap(x1, x2), std::swap(y1, y2);
  const Way line({x1, y1}, {x2, y2}), toPoint({x1, y1}, {px, py});
  if (line.rises() || line.falls()) {
    // On a diagonal the foot is found in whole numbers: for (0, 0) to (10, 10) and the point (4,
    // 7) the step is 11 / 2 = 5, which gives (5, 5).
    const int64_t step = int64_t(line.rises() ? toPoint.x + toPoint.y : toPoint.x - toPoint.y) / 2;
    return put(x, y, {clamped(x1 + step), clamped(y1 + (line.rises() ? step : -step))});
  }
  const double share =
      (toPoint.x * line.x + toPoint.y * line.y) / (line.x * line.x + line.y * line.y);
  put(x, y, along({x1, y1}, line, share));
}

int IntIsOnLine(int px, int py, int x1, int y1, int x2, int y2) {
  // An upright line whose ends are equal holds no point.
  if (x1 == x2) return y1 != y2 && px == x1;
  if (y1 == y2) return py == y1;
  return isNothing(cross(Way({px, py}, {x1, y1}), Way({x1, y1}, {x2, y2})));
}

int IntIsOnSeg(int px, int py, int x1, int y1, int x2, int y2) {
  return IntIsOnLine(px, py, x1, y1, x2, y2) && between(px, x1, x2) && between(py, y1, y2);
}

int IntIsInSeg(int px, int py, int x1, int y1, int x2, int y2) {
  // Expects a point known to be on the line, so one coordinate decides: y for an upright segment,
  // x otherwise.
  return x1 == x2 ? between(py, y1, y2) : between(px, x1, x2);
}

// ------------------------------------------------------------------------------ endless lines

int IntSegVert(int* x, int* y, int x1, int y1, int x2, int y2, int vx, int vy1, int) {
  // The upright is endless, so its second y is not used. IntSegSeg hands over x and y exchanged to
  // treat level lines here too.
  const Way line({x2, y2}, {x1, y1});
  const double toLine = double(vx) - x2;
  if (line.x == 0) {
    put(x, y, x1 == vx ? Point{vx, vy1} : Point{0, 0});
    return x1 == vx ? kSameLine : kApart;
  }
  put(x, y, {vx, clamped(int64_t{y2} + rounded(line.y * (toLine / line.x)))});
  return kMeet;
}

int IntSegDiag(int* x, int* y, int x1, int y1, int x2, int y2, int dx1, int dy1, int dx2, int dy2) {
  const Way p({x2, y2}, {x1, y1}), q({dx2, dy2}, {dx1, dy1}), w({x2, y2}, {dx2, dy2});
  if (!p.rises() && !p.falls()) ComErrVoid(5262071);
  if ((p.rises() && q.rises()) || (p.falls() && q.falls())) {
    // The first end of q is written even when the diagonals are apart; IntSegSeg sets it back to
    // (0, 0).
    put(x, y, {dx1, dy1});
    return (p.rises() ? w.rises() : w.falls()) ? kSameLine : kApart;
  }
  if (p.rises() && q.falls()) {
    const int64_t step = int64_t(w.x + w.y) / 2;
    put(x, y, {clamped(x2 + step), clamped(y2 + step)});
  } else if (p.falls() && q.rises()) {
    const int64_t step = -int64_t(w.x + w.y) / 2;
    put(x, y, {clamped(dx2 + step), clamped(dy2 + step)});
  } else {
    // The share of q's way at which it meets p's diagonal. With p rising through (0, 0), q's
    // second end at (0, 6) and its way (4, -2), it is 6 / 6 = 1 and the point is (4, 4). The
    // divisor is not 0, as parallel diagonals have returned above.
    const double share = p.rises() ? (w.y - w.x) / (q.x - q.y) : -(w.x + w.y) / (q.x + q.y);
    put(x, y, along({dx2, dy2}, q, share));
  }
  return kMeet;
}

int IntSegSeg(int* x, int* y, int ax1, int ay1, int ax2, int ay2, int bx1, int by1, int bx2,
              int by2) {
  if (ax1 < ax2) std::swap(ax1, ax2), std::swap(ay1, ay2);
  put(x, y, {0, 0});
  const Way a({ax2, ay2}, {ax1, ay1}), b({bx2, by2}, {bx1, by1});
  // A segment without length is projected onto the other, and the foot is written although the
  // result is kApart.
  if (a.x == 0 && a.y == 0) {
    IntProjPoint(x, y, ax1, ay1, bx1, by1, bx2, by2);
    return kApart;
  }
  // Comes before the test for a b without length, so against an upright a such a b is not
  // projected: it gives kSameLine at the same x, else kApart with (0, 0).
  if (a.x == 0) return IntSegVert(x, y, bx1, by1, bx2, by2, ax1, ay1, ay2);
  if (b.x == 0 && b.y == 0) {
    IntProjPoint(x, y, bx1, by1, ax1, ay1, ax2, ay2);
    return kApart;
  }
  if (b.x == 0) return IntSegVert(x, y, ax1, ay1, ax2, ay2, bx1, by1, by2);
  if (a.y == 0) return IntSegVert(y, x, by1, bx1, by2, bx2, ay1, ax1, ax2);
  if (b.y == 0) return IntSegVert(y, x, ay1, ax1, ay2, ax2, by1, bx1, bx2);
  int result = kMeet;
  if (a.rises() || a.falls()) {
    result = IntSegDiag(x, y, ax1, ay1, ax2, ay2, bx1, by1, bx2, by2);
  } else if (b.rises() || b.falls()) {
    result = IntSegDiag(x, y, bx1, by1, bx2, by2, ax1, ay1, ax2, ay2);
  } else {
    const Way w({ax2, ay2}, {bx2, by2});
    const double parallel = cross(b, a);
    if (!isNothing(parallel)) {
      put(x, y, along({bx2, by2}, b, cross(a, w) / parallel));
    } else if (isNothing(cross(b, w))) {
      put(x, y, {bx1, by1});
      result = kSameLine;
    } else {
      result = kApart;
    }
  }
  if (result == kApart) put(x, y, {0, 0});
  return result;
}

// ------------------------------------------------------------------------- segments with ends

int IntSegCross(int* x, int* y, int px1, int py1, int px2, int py2, int qx1, int qy1, int qx2,
                int qy2) {
  const Segment p{{px1, py1}, {px2, py2}}, q{{qx1, qy1}, {qx2, qy2}};
  // Boxes with something in common already prove that an upright and a level segment meet, so the
  // next two cases need no range test.
  if (p.isPoint() || q.isPoint() || liesBeyond(p, q)) return kApart;
  if (p.isUpright() && q.isLevel()) return meetAt(x, y, {px1, qy1});
  if (p.isLevel() && q.isUpright()) return meetAt(x, y, {qx1, py1});
  if (isNothing(cross(q.way(), p.way()))) {
    if (!isNothing(cross(Way(p.a, q.a), p.way()))) return kApart;
    const Segment first = ordered(p, p.isUpright()), second = ordered(q, p.isUpright());
    // Segments on one line share either a single end or a stretch. (0, 0) to (4, 4) and (4, 4) to
    // (9, 9) meet at (4, 4); a shared stretch returns kSameLine and leaves x and y unwritten.
    if (first.a == second.b) return meetAt(x, y, first.a);
    if (first.b == second.a) return meetAt(x, y, first.b);
    return kSameLine;
  }
  Point at;
  return crossing(p, q, &at) ? meetAt(x, y, at) : kApart;
}

int IntSegSegClass(int* x, int* y, int px1, int py1, int px2, int py2, int qx1, int qy1, int qx2,
                   int qy2) {
  enum { kNone = 0, kCross = 1, kSame = 2, kOverlap = 3, kSharedEnd = 4, kTouch = 5 };
  const Segment p{{px1, py1}, {px2, py2}}, q{{qx1, qy1}, {qx2, qy2}};
  if (p.isPoint() || q.isPoint() || liesBeyond(p, q)) return kNone;
  // From here on x and y hold p's first end, even where the result turns out to be kNone.
  put(x, y, p.a);
  if (p.endsAt(q.a) && p.endsAt(q.b)) return kSame;
  if (isNothing(cross(q.way(), p.way()))) {
    if (!isNothing(cross(Way(p.a, q.a), p.way()))) return kNone;
    const Segment first = ordered(p, p.isUpright()), second = ordered(q, p.isUpright());
    if (first.a == second.b || first.b == second.a) {
      put(x, y, first.a == second.b ? first.a : first.b);
      return kSharedEnd;
    }
    const auto onQ = [&](Point end) { return IntIsInSeg(end.x, end.y, qx1, qy1, qx2, qy2); };
    // If neither end of p is on q, then q lies within p and its first end will do. The single
    // coordinate that IntIsInSeg looks at suffices, as all four ends are on one line.
    put(x, y, onQ(p.a) ? p.a : onQ(p.b) ? p.b : q.a);
    return kOverlap;
  }
  if (q.endsAt(p.a) || q.endsAt(p.b)) {
    put(x, y, q.endsAt(p.a) ? p.a : p.b);
    return kSharedEnd;
  }
  Point at;
  if (!crossing(p, q, &at)) return kNone;
  put(x, y, at);
  // The crossing is compared after rounding, so one that rounds to an end counts as kTouch even
  // when the segments pass through each other.
  return p.endsAt(at) || q.endsAt(at) ? kTouch : kCross;
}
