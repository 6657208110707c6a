#include "editor/routing/slide/geometry.h"

namespace {

/// Where a * x + b * y = c; a and b are 0, 1 or -1.
struct Line {
  int64_t a, b, c;
};

/// The line through `anchor`, in one of the eight directions, that passes `place` within `hair`.
std::optional<Line> lineFrom(Point anchor, Point place, int hair) {
  constexpr Line kDirections[] = {{1, 0, 0}, {0, 1, 0}, {1, 1, 0}, {1, -1, 0}};
  const Point way = wayBetween(anchor, place);
  const auto beside = [&](const Line& line) { return std::abs(line.a * way.x + line.b * way.y); };
  const Line line = *std::ranges::min_element(kDirections, {}, beside);
  if (anchor == place || beside(line) > hair) return std::nullopt;
  return Line{line.a, line.b, line.a * anchor.x + line.b * anchor.y};
}

std::optional<Point> crossing(const Line& p, const Line& q) {
  const int64_t det = p.a * q.b - q.a * p.b;
  if (det == 0) return std::nullopt;
  return Point{clamped((p.c * q.b - q.c * p.b) / det), clamped((p.a * q.c - q.a * p.c) / det)};
}

/// The joint of the held segment with the one before it, or after it, goes where both are straight.
void straightenJoint(HeldRoute& held, int side, int hair) {
  const int joint = held.segment + (side > 0), far = joint + side;
  if (far < 0 || far > lastCorner(held.route)) return;
  DbCrn* const corner = held.route.corner;
  if (corner[std::min(joint, far)].layer == 0 || isArc(corner[joint]) || isArc(corner[far])) return;
  const Point at = placeOf(corner[joint]);
  const auto own = lineFrom(side > 0 ? held.start() : held.end(), at, hair),
             neighbour = lineFrom(placeOf(corner[far]), at, hair);
  if (!own || !neighbour) return;
  if (const auto met = crossing(*own, *neighbour)) moveTo(corner[joint], *met);
}

/// Whether the route would be the same without that corner, but for a hair.
bool saysNothing(const DbConn& route, int i, int hair) {
  const DbCrn* const corner = route.corner + i;
  if (i < 1 || i >= lastCorner(route) || corner->via || corner->layer == 0 ||
      corner->layer != corner[-1].layer || corner->width != corner[-1].width || isArc(corner[-1]) ||
      isArc(corner[0]) || isArc(corner[1]))
    return false;
  const Point before = placeOf(corner[-1]), at = placeOf(*corner), after = placeOf(corner[1]);
  const Point way = wayBetween(at, after);
  const bool isStub = std::max(std::abs(way.x), std::abs(way.y)) <= hair;
  return isStub || (areInLine(before, at, after, hair) && !onSameSide(at, before, after));
}

}  // namespace

std::optional<int> xOnLine(Point a, Point b, int y) {
  if (a.y == b.y) return std::nullopt;
  return rounded(a.x + (double(y) - a.y) * (double(b.x) - a.x) / (double(b.y) - a.y));
}

double distanceToSegment(Point p, Point a, Point b) {
  const double x = double(b.x) - a.x, y = double(b.y) - a.y;
  const double px = double(p.x) - a.x, py = double(p.y) - a.y;
  const double part = a == b ? 0 : std::clamp((px * x + py * y) / (x * x + y * y), 0.0, 1.0);
  return std::hypot(px - part * x, py - part * y);
}

bool onSameSide(Point centre, Point a, Point b) {
  const Point toA = wayBetween(centre, a), toB = wayBetween(centre, b);
  return int64_t{toA.x} * toB.x > 0 || int64_t{toA.y} * toB.y > 0;
}

bool anchorStart(HeldRoute& held) {
  if (!insertCorner(held.route, held.segment, held.start())) return false;
  ++held.segment;
  return true;
}

bool anchorEnd(HeldRoute& held) { return insertCorner(held.route, held.segment, held.end()); }

void dropHairs(DbConn& route, int first, int last, int hair) {
  for (int i = last; i >= first; --i)
    if (saysNothing(route, i, hair)) eraseCorners(route, i);
}

bool squareOff(HeldRoute& held, int hair) {
  const Point start = held.start(), end = held.end();
  const auto line = lineFrom(start, end, hair);
  if (!line) return true;
  const Point met{line->a == 0 ? end.x : clamped(line->c - line->b * end.y),
                  line->a == 0 ? clamped(line->c) : end.y};
  return met == end || insertCorner(held.route, held.segment, met);
}

void straighten(HeldRoute& held, int hair) {
  changeHeldRoute(
      held, [&](DbConn& route) { dropHairs(route, held.segment - 1, held.segment + 1, hair); });
  for (const int side : {-1, 1}) straightenJoint(held, side, 2 * hair);
}

void changeHeldRoute(HeldRoute& held, const std::function<void(DbConn&)>& change) {
  const Point centre{middle(held.start().x, held.end().x), middle(held.start().y, held.end().y)};
  const int layer = held.route.corner[held.segment].layer;
  change(held.route);
  const auto remoteness = [&](int i) {
    const DbCrn* const corner = held.route.corner + i;
    return std::pair(corner->layer != layer,
                     distanceToSegment(centre, placeOf(corner[0]), placeOf(corner[1])));
  };
  held.segment = std::min(held.segment, lastCorner(held.route) - 1);
  for (int i = 0; i < lastCorner(held.route); ++i)
    if (remoteness(i) < remoteness(held.segment)) held.segment = i;
}
