/*
 * Improves how a route leaves its pads, by straightening the exit or by dropping a via next to the
 * pad. Both improvements are written for the start of a route only; atBothEnds runs them a second
 * time on a reversed copy to reach the other end. An exit is first found as a point that the pad
 * allows and that is free, then tried out on a copy which replaces the route only if it scores no
 * worse and passes the check. Dropping a via works in place and restores the two corners on
 * failure.
 */
#include "editor/router/tidy/route_ends.h"

#include "editor/edits/connection_corners.h"
#include "editor/router/room.h"
#include "editor/router/tidy/scores.h"

namespace {

constexpr int kLongestExit = 100;  ///< steps

/// Runs `improve` on the route's start, and then on its end as the start.
template <class Improve>
bool atBothEnds(DbConn& route, Improve improve) {
  DbConn reversed;
  // Must run before the copy is made, so that the second pass sees what the first has changed. As
  // the route itself is passed here, `improve` has to leave it intact when it returns false.
  const bool atStart = improve(route);
  ConnCpy(&reversed, &route);
  ConnReverse(&reversed);
  // A failed second pass only discards the copy.
  if (!improve(reversed)) return atStart;
  ConnReverse(&reversed);
  ConnCpy(&route, &reversed);
  return true;
}

// More than two corners are required, so corner 2 may be read once this holds.
bool startIsFree(const DbConn& route) {
  return route.cornerCount > 2 && route.fromComp > 0 && !isHeld(route.corner[0]) &&
         !isHeld(route.corner[1]) && !isArc(route.corner[1]) &&
         isInside(placeOf(route.corner[0]), UrState.mapBox);
}

int64_t lengthInBlocks(const DbConn& route) {
  int64_t length = 0;
  for (int i = 0; i < lastCorner(route); ++i) {
    const Point way = wayBetween(placeOf(route.corner[i]), placeOf(route.corner[i + 1]));
    length += std::abs(int64_t{way.x}) + std::abs(int64_t{way.y});
  }
  return length;
}

/// Toward where the route is heading: one step, or {0, 0} when the pad allows no such way.
Point pickExitDir(const DbConn& route, int allowed, int blocked) {
  const Point pad = placeOf(route.corner[0]);
  const auto isFarOut = [&](const DbCrn& c) {
    return !isArc(c) && (c.via || DistPointPoint(pad.x, pad.y, c.x, c.y) > nearDistance());
  };
  // When no corner qualifies, the search ends on the last corner, so `target` can be dereferenced
  // in either case.
  const DbCrn* const target =
      std::find_if(route.corner + 1, route.corner + lastCorner(route), isFarOut);
  const Point way = wayBetween(pad, placeOf(*target));
  const Point level{signOf(way.x), 0}, upright{0, signOf(way.y)};
  const int excess = std::abs(way.x) - std::abs(way.y);
  // At exactly 45 degrees there is no major direction, and the diagonal gets its turn first.
  const Point major = excess > 0 ? level : excess < 0 ? upright : Point{};
  const Point diagonal =
      diagonalsAllowed() ? Point{way.x >= 0 ? 1 : -1, way.y >= 0 ? 1 : -1} : Point{};

  // Blocked directions are only orthogonal, hence the diagonal is tested against `allowed` alone.
  // For a way of (300, 100) the order is right, diagonal, up; blocked directions come last, but
  // still before giving up.
  const int free = allowed & ~blocked;
  const std::pair<Point, int> choices[] = {{major, free},   {diagonal, allowed}, {upright, free},
                                           {level, free},   {major, allowed},    {upright, allowed},
                                           {level, allowed}};
  for (const auto& [step, open] : choices) {
    if (exitDirection(step.x, step.y) & open) return step;
  }
  return {};
}

// Works on one end of one route. The pad's place, layer and width are read once at construction,
// so an adjuster is not to be used again after its route has been changed.
class ExitAdjuster {
 public:
  ExitAdjuster(int index, DbConn& route) : index_(index), route_(route) {}

  std::optional<Point> findExitPoint() const;
  bool attemptAdjustExit(Point exit);

 private:
  bool isFreeTo(Point p) const {
    return GatherIsEmpty(pad_, p, kTrackClass, layer_, halfWidth_, index_);
  }
  int distanceToPad(Point p) const {
    return DistPntPad(route_.fromComp, route_.fromPin, layer_, p.x, p.y);
  }
  bool isClearOfPad(Point p) const {
    return distanceToPad(p) >= halfWidth_ + clearanceOn(layer_, kTrackClass, kPadClass);
  }
  Point along(Point way, int length) const { return moved(pad_, {way.x * length, way.y * length}); }
  Point roundedOutward(Point p, Point way) const;
  int freeLength(Point way) const;
  int halfWayToNeighbours(Point way, int length) const;
  std::optional<Point> findObliqueExitPoint() const;
  int firstKeptCorner(Point exit) const;

  const int index_;
  DbConn& route_;
  // These initialisers read route_, which therefore has to be declared above them.
  const Point pad_ = placeOf(route_.corner[0]);
  const int layer_ = route_.corner[0].layer, halfWidth_ = route_.corner[0].width / 2;
  const int step_ = routingStep();
};

// Rounds away from the pad. With a step of 25, x = 110 becomes 125 when heading right and 100 when
// heading left; a coordinate without movement stays as it is, even off the grid.
Point ExitAdjuster::roundedOutward(Point p, Point way) const {
  const auto round = [&](int value, int toward) {
    return toward > 0 ? roundedUp(value, step_) : toward < 0 ? roundedDown(value, step_) : value;
  };
  return {round(p.x, way.x), round(p.y, way.y)};
}

/// How far the exit may run: up to the first blocker; off the grid only until it is clear of the
/// pad.
int ExitAdjuster::freeLength(Point way) const {
  const bool diagonal = way.x != 0 && way.y != 0;
  int most = kLongestExit;
  if (diagonal || !isOnStep(pad_)) {
    // Counts steps until the track clears the pad; a diagonal gets one step more.
    for (most = 0; most < kLongestExit && !isClearOfPad(along(way, most * step_));) ++most;
    most += diagonal;
  }
  int free = 0;
  // Binary search that relies on a longer exit covering the shorter ones: `free` is known to be
  // open, `blocked` is taken as closed. The longest is probed first. If 40 steps are open out of
  // 100, the probes are 100, 50, 25, 37, 43, 40 and 41. Zero steps count as open, which
  // findExitPoint has checked beforehand.
  for (int blocked = most + 1, steps = most; free + 1 < blocked; steps = middle(free, blocked))
    (isFreeTo(along(way, steps * step_)) ? free : blocked) = steps;
  return free * step_;
}

/// Leaves other nets' pads straight ahead as much room for their own exits.
int ExitAdjuster::halfWayToNeighbours(Point way, int length) const {
  ObjList ahead;
  // Looks twice as far as the exit, because a pad shortens it only when nearer than that: for a
  // length of 400, a pad at 600 cuts it to 300, one at 800 changes nothing.
  MapSegCollisions(pad_, along(way, 2 * length), kTrackClass, layer_, halfWidth_, ahead);
  for (const int index : ahead) {
    const UrObjEntry& entry = UrObj(index);
    if (entry.kind != kPadEntry || entry.net == route_.net) continue;
    DbSymPad other;
    SymGetPadIdx(entry.id, entry.sub, &other);
    length = std::min(length, DistPointPoint(pad_.x, pad_.y, other.x, other.y) / 2);
  }
  return length;
}

std::optional<Point> ExitAdjuster::findExitPoint() const {
  if (route_.cornerCount < 4 || route_.corner[1].via || !carriesTracks(layer_) || !isFreeTo(pad_))
    return std::nullopt;
  const Point way = pickExitDir(route_, padExitDirs(route_.fromComp, route_.fromPin, layer_),
                                blockedExitDirs(pad_, layer_, route_.net));
  if (way == Point{}) return findObliqueExitPoint();

  const bool diagonal = way.x != 0 && way.y != 0;
  const int length = diagonal ? freeLength(way) : halfWayToNeighbours(way, freeLength(way));
  if (length < UrState.grid / 2) return std::nullopt;
  const Point exit = roundedOutward(along(way, length), way);
  // Rounding outward can pass the length that was tested, by less than a step. If the point is not
  // free, a straight exit goes back one step and so ends within that length.
  return isFreeTo(exit) ? exit : moved(exit, {-way.x * step_, -way.y * step_});
}

/// Out of a pad that stands at an odd angle: along its axis, to the nearest grid line.
std::optional<Point> ExitAdjuster::findObliqueExitPoint() const {
  const DbThruLev& shape =
      *ThruGetLevPtr(CompGetPinPadstack(route_.fromComp, route_.fromPin), layer_);
  const int angle = normalisedAngle(shape.angle + CompGetPtr(route_.fromComp)->rotation);
  const bool hasAxis = shape.shape >= kShapeSquare && shape.shape <= kShapeOval;
  // Pads at multiples of 45 degrees are left out, as the regular directions suit them.
  if (!hasAxis || angle % (kQuarterTurn / 2) == 0) return std::nullopt;

  const int width = shape.left + shape.right, height = shape.bottom + shape.top;
  Point axis = turned(width >= height ? Point{width / 2, 0} : Point{0, height / 2}, angle);
  const Point heading = wayBetween(pad_, placeOf(route_.corner[2]));
  // The axis has two ends; it is flipped only if it points away from the route in both
  // coordinates.
  if (signOf(axis.x) * signOf(heading.x) < 0 && signOf(axis.y) * signOf(heading.y) < 0)
    axis = {-axis.x, -axis.y};
  // Both components serve as divisors below.
  if (axis.x == 0 || axis.y == 0) return std::nullopt;

  const Point onGrid = roundedOutward(pad_, axis);
  if (!isFreeTo(onGrid)) return std::nullopt;
  if (distanceToPad(onGrid) >= halfWidth_) return onGrid;
  // The smaller share is where the axis first crosses a grid line. From (10, 10) along (40, 20)
  // with a step of 25, the shares are 15/40 and 15/20, so the exit lies at (25, 17), on the line x
  // = 25.
  const double part =
      std::min(double(onGrid.x - pad_.x) / axis.x, double(onGrid.y - pad_.y) / axis.y);
  const Point onAxis = moved(pad_, {truncated(axis.x * part), truncated(axis.y * part)});
  return isFreeTo(onAxis) ? std::optional(onAxis) : std::nullopt;
}

/// The corners before it only wander in the direction that the exit now takes at once.
int ExitAdjuster::firstKeptCorner(Point exit) const {
  const auto headingOf = [&](int k) {
    return exitDirection(route_.corner[k].x - pad_.x, route_.corner[k].y - pad_.y);
  };
  const auto isBetween = [](int a, int b, int c) { return (a < b && b < c) || (c < b && b < a); };
  int k = 1;
  for (; k < lastCorner(route_); ++k) {
    const DbCrn& corner = route_.corner[k];
    if (corner.layer != layer_ || corner.via || isHeld(corner) || isArc(route_.corner[k + 1]))
      break;
    // Stops at a corner beyond the exit, since replacing that one would make the route turn back.
    if (isBetween(pad_.x, exit.x, corner.x) || isBetween(pad_.y, exit.y, corner.y)) break;
    if (headingOf(k + 1) != headingOf(2)) break;
  }
  return k;
}

bool ExitAdjuster::attemptAdjustExit(Point exit) {
  if (!isInside(exit, UrState.mapBox) || !isClearOfPad(exit)) return false;
  const int k = firstKeptCorner(exit);
  const Point kept = placeOf(route_.corner[k]);
  const Point toKept = wayBetween(pad_, kept), out = wayBetween(pad_, exit);
  // An exit that heads away from the kept corner in either coordinate would have to double back.
  if (signOf(toKept.x) * signOf(out.x) < 0 || signOf(toKept.y) * signOf(out.y) < 0) return false;
  // An exit that overshoots is cut to the kept corner: from x = 0 with the exit at 300 and the
  // corner at 200, it ends at 200.
  if (out.y == 0 && toKept.x != 0 && std::abs(out.x) > std::abs(toKept.x)) exit.x = kept.x;
  if (out.x == 0 && toKept.y != 0 && std::abs(out.y) > std::abs(toKept.y)) exit.y = kept.y;
  // A straight exit turns at a right angle toward the kept corner; after a diagonal one the
  // shorter leg comes first. From an exit at (100, 0) to a corner at (250, 80), the elbow is (100,
  // 80).
  const bool uprightFirst =
      out.y == 0 || (out.x != 0 && std::abs(kept.y - exit.y) < std::abs(kept.x - exit.x));
  const Point elbow = uprightFirst ? Point{exit.x, kept.y} : Point{kept.x, exit.y};

  DbConn changed;
  ConnCpy(&changed, &route_);
  const DbCrn& model = route_.corner[0];
  // Corners 1 to k - 1 give way to the exit and the elbow. With k = 1 nothing is removed and both
  // are inserted.
  if (!replaceCorners(changed, 1, k - 1, {cornerLike(model, exit), cornerLike(model, elbow)}))
    return false;
  reduceRoute(&changed);
  if (ConnCmp(&changed, &route_)) return false;
  // The exit score decides and length only breaks ties, so a better exit may make the route
  // longer.
  const auto merit = [](const DbConn& r) { return std::pair(exitScore(r), lengthInBlocks(r)); };
  if (merit(changed) > merit(route_)) return false;
  // The pad, the exit, the elbow and the kept corner span at most three segments, hence the limit
  // of 3.
  if (!CheckConnSpan({routingWindow}, UrObj(index_).id, &changed, 0,
                     std::min(3, lastCorner(changed))))
    return false;
  ConnCpy(&route_, &changed);
  return true;
}

bool dropEndVia(int index, DbConn& route) {
  if (!startIsFree(route) || keepsVia(route, 1)) return false;
  DbCrn &pad = route.corner[0], &via = route.corner[1];
  if (!via.via || pad.layer == 0 || !carriesTracks(via.layer) || isJumperLayer(via.layer))
    return false;
  if (!isInside(placeOf(via), UrState.mapBox) || !isOctilinear(placeOf(pad), placeOf(via)))
    return false;

  const Point way = wayBetween(placeOf(pad), placeOf(via));
  const int64_t cells = 2 * (std::abs(int64_t{way.x}) + std::abs(way.y)) / UrState.grid;
  const bool straight = way.x == 0 || way.y == 0;
  // A long run on the other layer can cost more than the via it saves. With a grid of 50, a
  // straight way of 200 makes 2 * 200 / 50 = 8 cells. Diagonal ways skip this comparison.
  if (straight && cells * freeStepCost(via.layer, way.y == 0) > viaCost(via.via)) return false;
  if (!mayEndOn(route.fromComp, route.fromPin, via.layer)) return false;

  // `pad` and `via` are references into the route, so copies are needed to undo the trial.
  const DbCrn padBefore = pad, viaBefore = via;
  pad.layer = via.layer;
  pad.width = via.width;
  via.via = 0;
  if (CheckConnSpan({routingWindow}, UrObj(index).id, &route, 0, 1)) return true;
  pad = padBefore;
  via = viaBefore;
  return false;
}

}  // namespace

bool adjustPadExits(int index, DbConn& route) {
  if (isOn(kRtNoExitAdjusting) || isFastPass()) return false;
  return atBothEnds(route, [&](DbConn& fromHere) {
    if (!startIsFree(fromHere)) return false;
    // Built anew for each end, on whichever orientation atBothEnds passes in.
    ExitAdjuster adjuster(index, fromHere);
    const std::optional<Point> exit = adjuster.findExitPoint();
    return exit && adjuster.attemptAdjustExit(*exit);
  });
}

bool dropEndVias(int index, DbConn& route) {
  return !isOn(kRtNoStraightening) &&
         atBothEnds(route, [&](DbConn& fromHere) { return dropEndVia(index, fromHere); });
}
