#include "zibdb/extents.h"

#include <algorithm>
#include <cstdlib>

namespace {

/// Whether the shorter way from direction `a` to `b` runs clockwise.
bool turnsClockwise(Point a, Point b) { return int64_t{a.x} * b.y < int64_t{a.y} * b.x; }

Point from(Point origin, Point p) {
  return {clamped(int64_t{p.x} - origin.x), clamped(int64_t{p.y} - origin.y)};
}

/// Which axis point of its circle (0 east, 1 north, 2 west, 3 south) comes next after `p`.
int nextAxis(Point p, bool clockwise) {
  if (p.x == 0) return (p.y > 0) == clockwise ? 0 : 2;
  if (clockwise) return p.x < 0 ? (p.y >= 0 ? 1 : 2) : (p.y > 0 ? 0 : 3);
  return p.x < 0 ? (p.y > 0 ? 2 : 3) : (p.y >= 0 ? 1 : 0);
}

/// Exact when an end lies straight above or beside the centre.
int64_t arcRadius(Point start, Point end) {
  if (start.x == 0 && end.y == 0) return std::abs(int64_t{start.y});
  if (end.x == 0 && start.y == 0) return std::abs(int64_t{end.y});
  return truncated(std::hypot(start.x, start.y));
}

}  // namespace

void Extents::add(Point p) {
  xMin = std::min(xMin, p.x);
  yMin = std::min(yMin, p.y);
  if (p.x != kNoCoordinate) xMax = std::max(xMax, p.x);
  if (p.y != kNoCoordinate) yMax = std::max(yMax, p.y);
}

void Extents::addArc(Point start, Point centre, Point end, bool clockwise) {
  add(start);
  add(end);
  const Point a = from(centre, start), b = from(centre, end);
  const int64_t radius = arcRadius(a, b);
  const Point axis[4] = {{clamped(centre.x + radius), centre.y},
                         {centre.x, clamped(centre.y + radius)},
                         {clamped(centre.x - radius), centre.y},
                         {centre.x, clamped(centre.y - radius)}};
  const int step = clockwise ? 3 : 1;
  int next = nextAxis(a, clockwise);
  const int last = nextAxis(b, clockwise);
  // Ends in one quarter: either a short arc between them or nearly the whole circle.
  const bool wholeRound =
      next == last && (start == end || (clockwise ? turnsClockwise(b, a) : turnsClockwise(a, b)));
  const int points = wholeRound ? 4 : ((last - next) * (clockwise ? -1 : 1) + 4) % 4;
  for (int i = 0; i < points; ++i, next = (next + step) % 4) add(axis[next]);
}

void Extents::addCorners(const DbCrn* corner, int count) {
  const auto at = [corner](int i) { return Point{corner[i].x, corner[i].y}; };
  for (int i = 0; i < count; ++i) {
    if (!isArcCentre(corner, i, count)) {
      add(at(i));
    } else {
      addArc(at(i - 1), at(i), at(i + 1), corner[i].flags & kCornerClockwise);
    }
  }
}

void Extents::grow(int distance) {
  xMin = clamped(int64_t{xMin} - distance);
  yMin = clamped(int64_t{yMin} - distance);
  xMax = clamped(int64_t{xMax} + distance);
  yMax = clamped(int64_t{yMax} + distance);
}

ArcFit arcThrough(Point start, Point middle, Point end) {
  // Measured from `start`, so that the products stay exact enough far from the origin.
  const double mx = double(middle.x) - start.x, my = double(middle.y) - start.y;
  const double ex = double(end.x) - start.x, ey = double(end.y) - start.y;
  const double turn = mx * ey - my * ex;
  if (turn == 0) return {};
  const double m2 = mx * mx + my * my, e2 = ex * ex + ey * ey;
  const double x = start.x + (ey * m2 - my * e2) / (2 * turn);
  const double y = start.y + (mx * e2 - ex * m2) / (2 * turn);
  if (std::abs(x) > kNoCoordinate / 2 || std::abs(y) > kNoCoordinate / 2) return {};
  return {{int(std::lround(x)), int(std::lround(y))},
          turn > 0 ? kCornerCounterClockwise : kCornerClockwise};
}
