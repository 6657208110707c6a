#include "editor/routing/slide/jog.h"

#include "editor/router/cells.h"
#include "zibdb.h"

namespace {

/// In the frame where the segment runs towards larger x, level unless it is a diagonal.
struct Jog {
  Point p, s, a, b, e, n;
};

std::optional<Point> crossing(Point a, Point b, Point c, Point d) {
  constexpr int kOnePoint = 1;
  Point at;
  if (IntSegSeg(&at.x, &at.y, a.x, a.y, b.x, b.y, c.x, c.y, d.x, d.y) != kOnePoint) return {};
  return at;
}

/// Two lines with less than this between them, as the sine of their angle, cross far away.
constexpr double kShallow = 0.25;

bool isLevel(Point start, Point end) {
  const Point way = wayBetween(start, end);
  return std::abs(way.y) <= kShallow * std::abs(way.x);
}

/// Whether the route goes on at `b` as good as straight.
bool runsOn(Point a, Point b, Point c) {
  const Point in = wayBetween(a, b), out = wayBetween(b, c);
  const double across = double(in.x) * out.y - double(in.y) * out.x;
  return std::abs(across) <= kShallow * std::hypot(in.x, in.y) * std::hypot(out.x, out.y);
}

std::optional<SlideFrame> frameFor(Point start, Point end, Point pointer, bool ninety) {
  SlideFrame frame{.flip = isLevel({start.y, start.x}, {end.y, end.x})};
  if (!frame.flip && !isLevel(start, end)) {
    frame.flip = (*yOnLine(start, end, pointer.x) < pointer.y) != (start.y > end.y);
    if (!frame.flip && !ninety) return std::nullopt;
  }
  frame.mirror = frame.toCanonical(start).x > frame.toCanonical(end).x;
  return frame;
}

/// Pads, ends of copper, arcs, the via at the end and what goes on straight stay in place.
bool anchorEnds(HeldRoute& held) {
  const DbCrn* corner = held.route.corner + held.segment;
  const auto staysAt = [&](int i) {
    return runsOn(placeOf(corner[i - 1]), placeOf(corner[i]), placeOf(corner[i + 1]));
  };
  const bool startStays =
      held.segment == 0 || corner[-1].layer == 0 || isArc(corner[-1]) || staysAt(0);
  const bool endStays = held.segment + 1 == lastCorner(held.route) || corner[1].via ||
                        corner[1].layer != corner[0].layer || isArc(corner[2]) || staysAt(1);
  return (!startStays || anchorStart(held)) && (!endStays || anchorEnd(held));
}

/// Whether `y` lies past `limit`, seen from `from`.
bool isPast(int y, int from, int limit) {
  return (limit < from && y < limit) || (limit > from && y > limit);
}

/// Keeps the target between the neighbouring segments. In the 135-degree style it may pass the
/// level of P: the segment from there then leans the other way.
Point clipTarget(Jog& jog, Point target, bool ninety) {
  if (isPast(target.y, jog.s.y, jog.p.y)) {
    if (ninety)
      target.y = jog.p.y;
    else
      jog.s.y = clamped(2 * int64_t{jog.p.y} - jog.s.y);
  }
  target.x = std::max(target.x, xOnLine(jog.p, jog.s, target.y).value_or(jog.s.x));
  if (ninety && isPast(target.y, jog.e.y, jog.n.y)) target.y = jog.n.y;
  target.x = std::min(target.x, xOnLine(jog.e, jog.n, target.y).value_or(jog.e.x));
  return target;
}

/// Places S, A and B. `fromPad`: P is the connection's first corner.
bool calcCoords(Jog& jog, Point target, bool ninety, bool fromPad) {
  const Point oldStart = jog.s;
  const bool level = isLevel(jog.s, jog.e);
  jog.a = clipTarget(jog, target, ninety);
  const std::optional<int> oldY = yOnLine(oldStart, jog.e, jog.a.x);
  if (!oldY) return false;
  const Point slide = wayBetween({jog.a.x, *oldY}, jog.a);

  if (jog.p == jog.s && level) {
    jog.s = moved(jog.s, {!ninety && fromPad ? std::abs(slide.y) : 0, slide.y});
  } else {
    const Point along = jog.p == jog.s ? moved(jog.s, {1, 0}) : jog.s;
    const auto start = crossing(jog.p, along, moved(oldStart, slide), moved(jog.e, slide));
    if (!start) return false;
    jog.s = *start;
  }
  // An upright jog meets a diagonal at 45 degrees already.
  jog.b = moved({jog.a.x, *oldY}, {!ninety && level ? std::abs(slide.y) : 0, 0});
  const std::optional<Point> onNext = crossing(jog.a, jog.b, jog.e, jog.n);
  if (onNext && distanceToSegment(*onNext, jog.e, jog.n) < 1) jog.b = *onNext;
  return true;
}

bool noSpike(const Jog& jog) {
  return !onSameSide(jog.a, jog.s, jog.b) && !onSameSide(jog.b, jog.a, jog.e);
}

/// Where the jog has reached the next segment, the way to E and back would be a stub.
void dropStub(Jog& jog) {
  if (jog.e == jog.n) return;
  if (distanceToSegment(jog.a, jog.e, jog.n) < 1) jog.b = jog.a;
  if (distanceToSegment(jog.b, jog.e, jog.n) < 1) jog.e = jog.b;
}

}  // namespace

bool splitSeg(HeldRoute& held, Point pointer, const SlideRules& rules, int width,
              const Extents* window) {
  if (isArcPiece(held.route, held.segment)) return false;
  const std::optional<SlideFrame> frame = frameFor(held.start(), held.end(), pointer, rules.ninety);
  if (!frame || !anchorEnds(held)) return false;

  DbCrn* const corner = held.route.corner + held.segment;
  const auto at = [&](int i) { return frame->toCanonical(placeOf(corner[i])); };
  Jog jog{.p = at(-1), .s = at(0), .a = {}, .b = {}, .e = at(1), .n = at(2)};
  if (!calcCoords(jog, frame->toCanonical(pointer), rules.ninety, held.segment == 1) ||
      !noSpike(jog))
    return false;
  dropStub(jog);
  for (const Point point : {jog.p, jog.s, jog.a, jog.b, jog.e})
    if (window && !isInside(frame->fromCanonical(point), *window)) return false;

  moveTo(corner[0], frame->fromCanonical(jog.s));
  moveTo(corner[1], frame->fromCanonical(jog.e));
  if (!insertCorner(held.route, held.segment, frame->fromCanonical(jog.b)) ||
      !insertCorner(held.route, held.segment, frame->fromCanonical(jog.a)))
    return false;
  corner[0].width = width;
  return true;
}
