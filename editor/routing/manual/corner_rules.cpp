/*
 * Works out the bends between a corner and the pointer from integer coordinates alone.
 * addPathCorners first records the pointer's gesture and direction, then returns a straight leg, a
 * right angle or the bend that diagonalBend picks. The memory lives in CornerRules and changes
 * with each call that has a distinct target, so equal targets can give different bends after
 * different pointer movements. exchangeLegs, snapTo45 and arcsTo keep no state and depend only on
 * their arguments.
 */
#include "editor/routing/manual/corner_rules.h"

#include <cstdlib>

#include "editor/base/octant.h"

namespace {

// Differences are taken in 64 bits, since two int coordinates of opposite sign can lie further
// apart than an int holds.
struct Offset {
  int64_t x, y;

  Offset(Point from, Point to) : x(int64_t{to.x} - from.x), y(int64_t{to.y} - from.y) {}
  int64_t across() const { return std::abs(x); }
  int64_t up() const { return std::abs(y); }
  int64_t shorter() const { return std::min(across(), up()); }
  bool isOnAxis() const { return x == 0 || y == 0; }
};

/// From `place`, by `x` and `y` in the directions of `way`.
Point toward(Point place, const Offset& way, int64_t x, int64_t y) {
  // A negative distance goes back against `way`; diagonalBend uses that to count from the target.
  return {clamped(place.x + signOf(way.x) * x), clamped(place.y + signOf(way.y) * y)};
}

// Two legs on the same one of eight lines. Opposite directions pass too, and a leg of no length
// fits any line.
bool isStraightRun(Point a, Point c, Point e) {
  const Offset in(a, c), out(c, e);
  return (in.y == 0 && out.y == 0) || (in.x == 0 && out.x == 0) ||
         (in.x == in.y && out.x == out.y) || (in.x == -in.y && out.x == -out.y);
}

bool isSharpTurn(Point a, Point c, Point e, Point target) {
  const Offset in(a, c), out(c, e), rest(c, target);
  const bool backInX = signOf(in.x) * signOf(out.x) < 0, backInY = signOf(in.y) * signOf(out.y) < 0;
  // After a level or upright leg a right angle is still fine, as the product of the signs is 0
  // then.
  if (in.isOnAxis()) return backInX || backInY;
  // After a slanting leg, going back on one axis is sharp only if the target lies further off
  // along that axis. After a leg (10,10), a rest of (-20,5) is sharp and (-5,20) is not.
  return (backInX && rest.up() < rest.across()) || (backInY && rest.across() < rest.up());
}

}  // namespace

void CornerRules::noteGesture(const PathStart& start, int64_t dx, int64_t dy, bool diagonals,
                              bool isFinal) {
  // Where gestures do not count, only a final path gets a preference. Elsewhere, with grid 10,
  // offsets (40,5) give Straight and (40,35) Diagonal, while (40,20) keeps the earlier turn, so
  // the bend does not flicker.
  if (gestures_ != kAlways && !(gestures_ == kAtFreeCorners && start.isFree))
    gestureTurn_ = !isFinal ? Turn::None : diagonals ? Turn::Diagonal : Turn::Straight;
  else if (dx < grid_ || dy < grid_)
    gestureTurn_ = Turn::Straight;
  else if (std::abs(dx - dy) < grid_)
    gestureTurn_ = Turn::Diagonal;
}

void CornerRules::noteDirection(Point from, Point to, bool isStraight) {
  const Offset way(from, to);
  // Reads alongX_ at each call, so the last line measures along the axis just chosen.
  const auto along = [&] { return *alongX_ ? way.x : way.y; };
  if (isStraight)
    alongX_ = way.y == 0;
  else if (!alongX_)
    alongX_ = way.across() >= way.up();
  else if ((along() > 0) != isRising_)
    alongX_ = !*alongX_;
  isRising_ = along() > 0;
}

// From (0,0) to (30,10) the slant is 10: the bend is (10,10) with the diagonal first and (20,0)
// with the straight leg first.
Point CornerRules::diagonalBend(const PathStart& start, Point target) const {
  const Offset way(start.at, target), in(start.before, start.at);
  const int64_t slant = way.shorter();
  const Point diagonalFirst = toward(start.at, way, slant, slant);
  const Point straightFirst = toward(target, way, -slant, -slant);
  const bool prefersDiagonal = start.isFree
                                   ? gestureTurn_ != Turn::Straight && !start.forbidsDiagonal
                                   : !in.isOnAxis() || start.before == start.at;
  const Point usual = prefersDiagonal ? diagonalFirst : straightFirst;
  const Point other = prefersDiagonal ? straightFirst : diagonalFirst;
  // Past a fixed corner the path normally changes direction at once. It keeps the old one if
  // changing would double back, or if the gesture asks for it and the leg really continues the
  // track.
  if (start.isFree || isSharpTurn(start.before, start.at, other, target)) return usual;
  const Turn keepsOn = prefersDiagonal ? Turn::Diagonal : Turn::Straight;
  return gestureTurn_ == keepsOn && isStraightRun(start.before, start.at, usual) ? usual : other;
}

std::vector<Point> CornerRules::addPathCorners(const PathStart& start, Point target,
                                               RouteStyle style, bool isFinal) {
  if (target == start.at) return {};
  const Offset way(start.at, target);
  const bool diagonals = style == RouteStyle::Diagonal || style == RouteStyle::Curves;
  noteGesture(start, way.across(), way.up(), diagonals, isFinal);
  const bool isStraight =
      style == RouteStyle::AnyAngle || way.isOnAxis() || (diagonals && way.across() == way.up());
  noteDirection(start.at, target, isStraight);
  if (isStraight) return {target};
  if (diagonals) return {diagonalBend(start, target), target};
  return {*alongX_ ? Point{target.x, start.at.y} : Point{start.at.x, target.y}, target};
}

bool exchangeLegs(const PathStart& start, std::vector<Point>& legs) {
  if (legs.size() != 2) return false;
  // The second leg is laid off from the start: (0,0), (10,10), (30,10) gets the bend (20,0).
  // `legs` stays untouched on false.
  const Point bend = moved(start.at, wayBetween(legs[0], legs[1]));
  if (start.isFree ? start.forbidsDiagonal && !Offset(start.at, bend).isOnAxis()
                   : isSharpTurn(start.before, start.at, bend, legs[1]))
    return false;
  legs[0] = bend;
  return true;
}

Point snapTo45(Point place, Point anchor, bool diagonals) {
  const Offset way(anchor, place);
  const int64_t slant = way.shorter();
  // The diagonal wins up to a ratio of 2 to 1: an offset of (30,20) becomes (20,20), but (50,20)
  // becomes (50,0).
  if (diagonals && std::max(way.across(), way.up()) <= 2 * slant)
    return toward(anchor, way, slant, slant);
  return way.across() > way.up() ? Point{place.x, anchor.y} : Point{anchor.x, place.y};
}

std::vector<Point> arcsTo(const PathStart& start, Point pointer, bool diagonals) {
  const Offset in(start.before, start.at), way(start.at, pointer);
  const int64_t radius = way.shorter(), half = radius / 2;
  if (start.before == start.at || !in.isOnAxis() || half == 0) return {};
  const bool isLevel = in.y == 0;
  if (isLevel ? signOf(in.x) != signOf(way.x) : signOf(in.y) != signOf(way.y)) return {};
  // Coordinates in the frame of the track: `ahead` continues it, `aside` leaves it towards the
  // pointer.
  const auto at = [&](int64_t ahead, int64_t aside) {
    return isLevel ? toward(start.at, way, ahead, aside) : toward(start.at, way, aside, ahead);
  };

  const Point turned = at(radius, radius), onward = snapTo45(pointer, turned, diagonals);
  // One quarter circle leaves the track at a right angle, which suits a pointer further aside than
  // ahead.
  if (onward != turned && (isLevel ? onward.x == turned.x : onward.y == turned.y))
    return {at(0, radius), turned, onward};
  // Otherwise two quarters of half the radius shift the track sideways and keep its direction.
  // Halving drops an odd unit: a radius of 7 gives arcs of 3 and an end at (6,6).
  const Point shifted = at(2 * half, 2 * half);
  return {at(0, half), at(half, half), at(2 * half, half), shifted,
          snapTo45(pointer, shifted, diagonals)};
}
