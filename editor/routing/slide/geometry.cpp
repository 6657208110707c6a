#include "editor/routing/slide/geometry.h"

#include "editor/base/octant.h"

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

void squareNeighbours(HeldRoute& held, int reach) {
  const Point start = held.start(), end = held.end();
  for (const int side : {-1, 1}) {
    const int joint = held.segment + (side > 0), far = joint + side;
    if (far < 0 || far > lastCorner(held.route)) continue;
    DbCrn& corner = held.route.corner[joint];
    const DbCrn& neighbour = held.route.corner[std::min(joint, far)];
    const Point from = placeOf(held.route.corner[far]), off = wayBetween(from, placeOf(corner));
    if (neighbour.layer == 0 || isArc(neighbour) || isOctilinear(from, placeOf(corner))) continue;
    const std::optional<int> x = std::abs(off.x) <= reach ? from.x : xOnLine(start, end, from.y);
    const std::optional<int> y = std::abs(off.x) <= reach ? yOnLine(start, end, from.x) : from.y;
    if (x && y && std::abs(corner.x - *x) <= reach && std::abs(corner.y - *y) <= reach)
      moveTo(corner, {*x, *y});
  }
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
