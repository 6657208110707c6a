/*
 * Fits segments to the eight directions and reworks the corners of a held route. straighten first
 * erases corners that say nothing, then moves the held segment's joints to exact line crossings;
 * squareOff inserts a corner instead, which dropSquaredOff can take out later. Nothing is
 * remembered between calls: the route and its held index are the whole state. Erasing shifts
 * indices, so changeHeldRoute finds the held copper again by its place.
 */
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
  // The smallest residue picks the direction: a way of (100, 1) gives 100, 1, 101 and 99, so the
  // level line wins and a hair of 1 accepts it.
  const Line line = *std::ranges::min_element(kDirections, {}, beside);
  if (anchor == place || beside(line) > hair) return std::nullopt;
  // Taking c from the anchor keeps that point exactly on the line; only `place` may be off it.
  return Line{line.a, line.b, line.a * anchor.x + line.b * anchor.y};
}

std::optional<Point> crossing(const Line& p, const Line& q) {
  const int64_t det = p.a * q.b - q.a * p.b;
  if (det == 0) return std::nullopt;
  // Two diagonals give a det of 2 or -2, and the division truncates: x + y = 5 and x - y = 2 meet
  // at (3.5, 1.5), which becomes (3, 1).
  return Point{clamped((p.c * q.b - q.c * p.b) / det), clamped((p.a * q.c - q.a * p.c) / det)};
}

/// The joint of the held segment with the one before it, or after it, goes where both are straight.
void straightenJoint(HeldRoute& held, int side, int hair) {
  const int joint = held.segment + (side > 0), far = joint + side;
  if (far < 0 || far > lastCorner(held.route)) return;
  DbCrn* const corner = held.route.corner;
  // A segment's layer is stored at its first corner, so the lower of the two indices tells the
  // neighbour's.
  if (corner[std::min(joint, far)].layer == 0 || isArc(corner[joint]) || isArc(corner[far])) return;
  const Point at = placeOf(corner[joint]);
  // Both lines are anchored at the ends that stay, so the joint alone moves.
  const auto own = lineFrom(side > 0 ? held.start() : held.end(), at, hair),
             neighbour = lineFrom(placeOf(corner[far]), at, hair);
  if (!own || !neighbour) return;
  if (const auto met = crossing(*own, *neighbour)) moveTo(corner[joint], *met);
}

bool isPlainCorner(const DbConn& route, int i) {
  const DbCrn* const corner = route.corner + i;
  // The range test must come first, since the rest reads the corners on both sides.
  return i >= 1 && i < lastCorner(route) && !corner->via && corner->layer != 0 &&
         corner->layer == corner[-1].layer && corner->width == corner[-1].width &&
         !isArc(corner[-1]) && !isArc(corner[0]) && !isArc(corner[1]);
}

bool beginsStub(const DbConn& route, int i, int hair) {
  const Point way = wayBetween(placeOf(route.corner[i]), placeOf(route.corner[i + 1]));
  return std::max(std::abs(way.x), std::abs(way.y)) <= hair;
}

/// Whether the route would be the same without that corner, but for a hair.
bool saysNothing(const DbConn& route, int i, int hair) {
  if (!isPlainCorner(route, i)) return false;
  const DbCrn* const corner = route.corner + i;
  const Point before = placeOf(corner[-1]), at = placeOf(*corner), after = placeOf(corner[1]);
  // In line is not enough: at the middle of (0, 0), (10, 0), (4, 0) the route turns back, so that
  // corner stays.
  return beginsStub(route, i, hair) ||
         (areInLine(before, at, after, hair) && !onSameSide(at, before, after));
}

}  // namespace

std::optional<int> xOnLine(Point a, Point b, int y) {
  if (a.y == b.y) return std::nullopt;
  return rounded(a.x + (double(y) - a.y) * (double(b.x) - a.x) / (double(b.y) - a.y));
}

double distanceToSegment(Point p, Point a, Point b) {
  const double x = double(b.x) - a.x, y = double(b.y) - a.y;
  const double px = double(p.x) - a.x, py = double(p.y) - a.y;
  // Clamping makes a point beyond an end measure to that end; equal ends would divide by zero.
  const double part = a == b ? 0 : std::clamp((px * x + py * y) / (x * x + y * y), 0.0, 1.0);
  return std::hypot(px - part * x, py - part * y);
}

bool onSameSide(Point centre, Point a, Point b) {
  const Point toA = wayBetween(centre, a), toB = wayBetween(centre, b);
  return int64_t{toA.x} * toB.x > 0 || int64_t{toA.y} * toB.y > 0;
}

bool anchorStart(HeldRoute& held) {
  if (!insertCorner(held.route, held.segment, held.start())) return false;
  // The new corner follows the outer one, so the held segment now begins one index later.
  ++held.segment;
  return true;
}

bool anchorEnd(HeldRoute& held) { return insertCorner(held.route, held.segment, held.end()); }

bool squareOff(HeldRoute& held, int hair) {
  const Point start = held.start(), end = held.end();
  const auto line = lineFrom(start, end, hair);
  if (!line) return true;
  // From (0, 0) to (100, 1) the line is y = 0 and `met` is (100, 0), which leaves a last segment
  // one unit long.
  const Point met{line->a == 0 ? end.x : clamped(line->c - line->b * end.y),
                  line->a == 0 ? clamped(line->c) : end.y};
  return met == end || insertCorner(held.route, held.segment, met);
}

void dropSquaredOff(DbConn& route, const DbConn& before, int hair) {
  // Going backwards, an erased corner does not shift those still to be visited. Short segments
  // whose corner was already in `before` stay.
  for (int i = lastCorner(route) - 1; i > 0; --i)
    if (isPlainCorner(route, i) && beginsStub(route, i, hair) &&
        std::ranges::find(cornersOf(before), placeOf(route.corner[i]), placeOf) ==
            cornersOf(before).end())
      eraseCorners(route, i);
}

bool isSameToTheEye(DbConn a, DbConn b, int hair) {
  for (DbConn* const route : {&a, &b})
    for (int i = lastCorner(*route) - 1; i > 0; --i)
      if (saysNothing(*route, i, hair)) eraseCorners(*route, i);
  return std::ranges::equal(cornersOf(a), cornersOf(b), [=](const DbCrn& p, const DbCrn& q) {
    const Point off = wayBetween(placeOf(p), placeOf(q));
    return std::max(std::abs(off.x), std::abs(off.y)) <= 2 * hair && p.layer == q.layer &&
           p.width == q.width && p.via == q.via;
  });
}

void straighten(HeldRoute& held, int hair) {
  changeHeldRoute(held, [&](DbConn& route) {
    // held.segment is still the old index here, as changeHeldRoute updates it only after this
    // returns; indices out of range are turned down by isPlainCorner.
    for (int i = held.segment + 1; i >= held.segment - 1; --i)
      if (saysNothing(route, i, hair)) eraseCorners(route, i);
  });
  for (const int side : {-1, 1}) straightenJoint(held, side, 2 * hair);
}

void changeHeldRoute(HeldRoute& held, const std::function<void(DbConn&)>& change) {
  // The middle must be taken before the change, while the old index still fits.
  const Point centre{middle(held.start().x, held.end().x), middle(held.start().y, held.end().y)};
  const int layer = held.route.corner[held.segment].layer;
  change(held.route);
  const auto remoteness = [&](int i) {
    const DbCrn* const corner = held.route.corner + i;
    // Pairs compare the layer first, so a segment on the held layer beats a nearer one on another.
    return std::pair(corner->layer != layer,
                     distanceToSegment(centre, placeOf(corner[0]), placeOf(corner[1])));
  };
  held.segment = std::min(held.segment, lastCorner(held.route) - 1);
  for (int i = 0; i < lastCorner(held.route); ++i)
    if (remoteness(i) < remoteness(held.segment)) held.segment = i;
}
