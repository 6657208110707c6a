/*
 * Tries small rewrites of a route one at a time and keeps those that pass the tests in accept. The
 * passes walk over pairs of segments and offer replacement corners; accept builds these into
 * trial_, fits the vias, compares scores, asks the board, and only then copies trial_ to route_. A
 * taken rewrite shifts the corner numbers, so the shortcut pass ends there and is started again
 * from the front. Cached scores describe route_ as it stands, and accept drops them when it
 * changes the route.
 */
#include "editor/router/tidy/straightener.h"

#include "editor/base/host.h"
#include "editor/router/room.h"
#include "editor/router/tidy/scores.h"

namespace {

constexpr int kMostRewrites = 400;   ///< rewrites of equal score could go round in circles
constexpr int kLongestShortcut = 4;  ///< segments
constexpr int kTolerableExit = 10000;

bool isLevelOrUpright(Point a, Point b) { return a.x == b.x || a.y == b.y; }
bool isNewCornerAllowed(Point p) { return isOnStep(p) && isInside(p, UrState.mapBox); }

// Place and via stay; only layer and width come from the segment.
DbCrn onLayer(DbCrn corner, const DbCrn& segment) {
  corner.layer = segment.layer;
  corner.width = segment.width;
  return corner;
}

int acuteCorners(const DbConn& route) {
  int count = 0;
  for (int i = 1; i < lastCorner(route); ++i) count += isAcuteAt(route, i);
  return count;
}

/// Where a level or upright leg from `anchor` meets the line from `near` to `far`.
std::optional<Point> footOn(Point anchor, Point near, Point far, bool mayLieOutside) {
  const Point way = wayBetween(near, far), off = wayBetween(near, anchor);
  if (way == Point{} || !isOctilinear(near, far)) return std::nullopt;
  // A zero cross product means that the anchor already lies on the line, so the leg can run
  // straight to `near`.
  if (int64_t{way.x} * off.y == int64_t{way.y} * off.x) return near;
  const auto isWithin = [](int part, int whole) {
    return part >= std::min(whole, 0) && part <= std::max(whole, 0);
  };
  if (way.y == 0 && (mayLieOutside || isWithin(off.x, way.x))) return Point{anchor.x, near.y};
  if (way.x == 0 && (mayLieOutside || isWithin(off.y, way.y))) return Point{near.x, anchor.y};
  if (way.x == 0 || way.y == 0) return std::nullopt;

  // On a diagonal, x and y change by equal amounts. From (0,0) to (10,10) with the anchor at
  // (4,-3), off.x is 4, and an upright leg meets the line at (4,4). The ends themselves do not
  // count, and the upright leg is tried before the level one.
  const int slope = signOf(way.x) * signOf(way.y);
  const auto isStrictlyWithin = [&](int part, int whole) {
    return part != 0 && part != whole && isWithin(part, whole);
  };
  if (isStrictlyWithin(off.x, way.x)) return Point{anchor.x, near.y + slope * off.x};
  if (isStrictlyWithin(off.y, way.y)) return Point{near.x + slope * off.y, anchor.y};
  return std::nullopt;
}

/// Where the lines through two segments cross; `b1` when they are one line.
std::optional<Point> crossingOf(Point a1, Point a2, Point b1, Point b2) {
  if (a1 == a2 || b1 == b2 || !isOctilinear(a1, a2) || !isOctilinear(b1, b2)) return std::nullopt;
  const Point u{signOf(a2.x - a1.x), signOf(a2.y - a1.y)},
      v{signOf(b2.x - b1.x), signOf(b2.y - b1.y)};
  const Point apart = wayBetween(a1, b1);
  const int cross = u.x * v.y - u.y * v.x;
  // Solves a1 + t*u = b1 + s*v for t = reach / cross. With a1 (0,0), u (1,0), b1 (8,3) and v
  // (1,1), cross is 1 and reach is 5, so the lines meet at (5,0).
  const int64_t reach = int64_t{apart.x} * v.y - int64_t{apart.y} * v.x;
  if (cross == 0) return reach == 0 ? std::optional(b1) : std::nullopt;
  // Two diagonals give a cross of 2 or -2; an odd reach then puts the crossing between whole
  // units.
  if (reach % cross != 0) return std::nullopt;
  return moved(a1, {clamped(u.x * reach / cross), clamped(u.y * reach / cross)});
}

}  // namespace

// A corner's layer is that of the segment which begins there, so equal layers on both sides mean
// one continuous track. Needs an inner corner, as both neighbours are read.
bool isAcuteAt(const DbConn& route, int i) {
  const DbCrn* const corner = route.corner + i;
  return corner->layer != 0 && corner->layer == corner[-1].layer &&
         !turnOk(placeOf(*corner), placeOf(corner[-1]), placeOf(corner[1]));
}

FreeRange freeRangeOf(const DbConn& route) {
  const DbCrn* const corner = route.corner;
  const int end = lastCorner(route);
  const auto isFixed = [&](int i) { return isArc(corner[i]) || isHeld(corner[i]); };
  int first = 0, last = end;
  while (first < end &&
         (isFixed(first) || corner[first].layer == 0 || (first > 0 && isArc(corner[first - 1]))))
    ++first;
  while (last > 0 &&
         (isFixed(last) || corner[last - 1].layer == 0 || (last < end && isArc(corner[last + 1]))))
    --last;
  // Each end moves out by one, because the fixed corner next to the free ones can still serve as
  // the unmoved end of a rewrite. When every corner is fixed, `last` is 0 and the range is empty.
  return {std::max(first - 1, 0), last == 0 ? 0 : std::min(last + 1, end)};
}

// --------------------------------------------------------------------------- taking a rewrite

bool Straightener::isUsable(int corner) const {
  return !isArcPiece(route_, corner) && carriesTracks(at(corner).layer) &&
         isInside(place(corner), UrState.mapBox);
}

// Only the corners strictly between the two ends are looked at, since the ends keep their places.
bool Straightener::mayReplace(const Rewrite& rewrite) const {
  for (int i = rewrite.first + 1; i < rewrite.last; ++i) {
    if (isHeld(at(i)) || isArc(at(i)) || keepsVia(route_, i) || at(i).layer == 0) return false;
  }
  return true;
}

/// Gives the trial's new corners the vias that their layers need.
bool Straightener::fitVias(const Rewrite& rewrite) {
  // The trial already has the new corners, so the former vias must be read from route_, whose
  // numbering the rewrite still matches.
  const auto old = cornersOf(route_).subspan(rewrite.first, rewrite.last - rewrite.first + 1);
  const int last = rewrite.first + int(rewrite.corners.size()) - 1;
  for (int i = rewrite.first; i <= last; ++i) {
    DbCrn& corner = trial_.corner[i];
    const bool isEnd = i == lastCorner(trial_);
    const int before = i > 0 ? trial_.corner[i - 1].layer : 0, after = isEnd ? 0 : corner.layer;
    if (before == 0 || after == 0) {  // a pad or a gap, which had its layer for a reason
      // At least one of the two layers is 0, so the OR yields the other. A changed layer needs a
      // via with a shape on it, or a pad at the route's end that takes it.
      const int layer = before | after, had = before ? at(rewrite.last - 1).layer : old[0].layer;
      if (layer == had || hasShapeOn(corner.via, layer)) continue;
      const int component = i == 0 ? route_.fromComp : isEnd ? route_.toComp : 0;
      if (component < 1 || !mayEndOn(component, i == 0 ? route_.fromPin : route_.toPin, layer))
        return false;
      continue;
    }
    const auto former = std::ranges::find_if(
        old, [&](const DbCrn& c) { return c.via && placeOf(c) == placeOf(corner); });
    const int had = former == old.end() ? 0 : former->via;
    const bool stillFits = hasShapeOn(had, before) && hasShapeOn(had, after);
    // No layer change needs no via. Otherwise the via that stood at this place stays if it reaches
    // both layers, and a new one is picked only if it does not.
    const int via = before == after ? 0 : stillFits ? had : viaPick(before, after);
    if (before != after && via == 0) return false;
    if (via != corner.via && (isHeld(corner) || keepsVia(trial_, i))) return false;
    if (via && via != had && isOnOwnPad(via, placeOf(corner), route_.net)) return false;
    corner.via = uint8_t(via);
  }
  return true;
}

bool Straightener::keepsRules(const Rewrite& rewrite) {
  const int last = rewrite.first + int(rewrite.corners.size()) - 1;
  // The key covers place, layer and via of the new corners, and whether they begin at the route's
  // start.
  uint64_t key = rewrite.first == 0 ? 1 : 0;
  for (int i = rewrite.first; i <= last; ++i) {
    const DbCrn& corner = trial_.corner[i];
    // Layer and via share one number: layer 2 with via 3 gives 515.
    for (const int value : {corner.x, corner.y, corner.layer << 8 | corner.via})
      key = (key ^ uint32_t(value)) * 0x9E3779B97F4A7C15 + (key >> 32);
  }
  if (refused_.contains(key)) return false;
  bool free = true;
  // Looks for room along each new segment first; the full rule check runs only when all of them
  // are free.
  for (int i = rewrite.first; i < last && free; ++i) {
    const DbCrn* const corner = trial_.corner + i;
    free = GatherIsEmpty(placeOf(corner[0]), placeOf(corner[1]), kTrackClass, corner->layer,
                         corner->width / 2, index_);
  }
  if (free && CheckConnSpan({routingWindow}, UrObj(index_).id, &trial_, rewrite.first, last))
    return true;
  refused_.insert(key);
  return false;
}

bool Straightener::keepsExits(bool atStart, bool atEnd) {
  for (const int end : {0, 1}) {
    if (!(end ? atEnd : atStart)) continue;
    const auto scoreOf = end ? endExitScore : exitScore;
    if (!exitScore_[end]) exitScore_[end] = scoreOf(route_);
    // Normally an exit may not get worse than it was. While exitsMaySuffer_ is set, a rise from 0
    // to 500 still passes, as the limit is then at least 10000.
    const int limit = std::max(*exitScore_[end], exitsMaySuffer_ ? kTolerableExit : 0);
    if (scoreOf(trial_) > limit) return false;
  }
  return true;
}

// The rewrite's corners are a temporary list that lives only for the call, so they must not be
// kept. On refusal route_ is unchanged, and trial_ holds leftovers.
bool Straightener::accept(const Rewrite& rewrite) {
  ConnCpy(&trial_, &route_);
  if (!mayReplace(rewrite) ||
      !replaceCorners(trial_, rewrite.first, rewrite.last - rewrite.first + 1, rewrite.corners) ||
      !fitVias(rewrite))
    return false;
  ConnFixWidth(&trial_, 0);
  if (!score_) score_ = connStraightScore(route_);
  // An equal score is enough. The rules are checked here because they use the rewrite's corner
  // numbers, which hold only until reduceRoute edits the trial.
  if (connStraightScore(trial_) > *score_ || !keepsRules(rewrite)) return false;

  const int sharpBefore = rewrite.onlyBlunt ? acuteCorners(route_) : 0;
  reduceRoute(&trial_);
  if (rewrite.onlyBlunt && acuteCorners(trial_) > sharpBefore) return false;
  // A trial that reduces to the route it came from must count as no change, or the pass would
  // report success and be repeated for nothing.
  if (ConnCmp(&trial_, &route_)) return false;
  if (!keepsExits(rewrite.first == 0, rewrite.last == lastCorner(route_))) return false;
  ConnCpy(&route_, &trial_);
  score_ = std::nullopt;
  exitScore_[0] = exitScore_[1] = std::nullopt;
  return true;
}

// ------------------------------------------------------------------------------- the rewrites

/// Which of two segments a new leg from `from` toward `to` takes its layer from.
std::optional<int> Straightener::layerForLeg(int own, int other, Point from, Point to) const {
  // On one layer there is nothing to choose. Otherwise the first segment whose layer suits the leg
  // wins: for a leg 30 across and 10 up, biases of 20 and 80 select the second. A bias of 50 suits
  // both directions, and if neither layer suits there is no leg.
  if (at(own).layer == at(other).layer) return own;
  const bool mostlyLevel = std::abs(to.x - from.x) > std::abs(to.y - from.y);
  for (const int segment : {own, other}) {
    const int bias = UrState.strategy.layerDirection[at(segment).layer];
    if (mostlyLevel ? bias >= 50 : bias <= 50) return segment;
  }
  return std::nullopt;
}

/// From corner `a` straight onto segment `b`.
bool Straightener::shortcutToNext(int a, int b) {
  // The route (0,0), (4,4), (4,-6) becomes (0,0), (4,0), (4,-6). From the route's first corner the
  // foot may also lie beyond the ends of a level or upright segment.
  const std::optional<Point> foot = footOn(place(a), place(b), place(b + 1), a == 0);
  if (!foot || (b == a + 1 && *foot == place(b)) || !isNewCornerAllowed(*foot)) return false;
  const std::optional<int> leg = layerForLeg(a, b, place(a), place(b + 1));
  return leg && accept({a, b + 1, {onLayer(at(a), at(*leg)), cornerLike(at(b), *foot), at(b + 1)}});
}

/// From segment `a` straight to corner `b`.
bool Straightener::shortcutFromPrev(int a, int b) {
  // The mirror image of shortcutToNext: segment `a` is given back to front, so that `near` is
  // again the end closer to the anchor.
  const std::optional<Point> foot =
      footOn(place(b), place(a + 1), place(a), b == lastCorner(route_));
  if (!foot || (b == a + 2 && *foot == place(a + 1)) || !isNewCornerAllowed(*foot)) return false;
  const std::optional<int> leg = layerForLeg(b - 1, a, place(b), place(a));
  return leg && accept({a, b, {at(a), cornerLike(at(*leg), *foot), at(b)}});
}

/// Segments `a` and `b` run on until they meet.
bool Straightener::joinAtIntersection(int a, int b, bool anyPair) {
  // Without anyPair, one segment must be diagonal and the other level or upright.
  if (!anyPair &&
      isLevelOrUpright(place(a), place(a + 1)) == isLevelOrUpright(place(b), place(b + 1)))
    return false;
  // The lines are extended as needed: (0,0), (4,0), (6,2), (6,9) meet at (6,0), and four corners
  // become three.
  const std::optional<Point> joint = crossingOf(place(a), place(a + 1), place(b), place(b + 1));
  if (!joint || !isNewCornerAllowed(*joint) || !turnOk(*joint, place(a), place(b + 1)))
    return false;
  if (b - a <= 2 && (*joint == place(a + 1) || at(a).layer != at(b).layer)) return false;
  return accept({a, b + 1, {at(a), cornerLike(at(b), *joint), at(b + 1)}});
}

/// The right angle at the corner after `a`.
bool Straightener::chamferCorner(int a, int leg) {
  if (a + 2 > lastCorner(route_) || at(a).layer != at(a + 1).layer || at(a + 1).via) return false;
  const Point vertex = place(a + 1);
  const Point back = wayBetween(vertex, place(a)), on = wayBetween(vertex, place(a + 2));
  const bool isRightAngle = (back.x == 0 && on.y == 0) || (back.y == 0 && on.x == 0);
  // One part of each way is 0, so the sum is the segment's signed length. Both segments must be at
  // least as long as the leg.
  if (!isRightAngle || std::abs(back.x + back.y) < leg || std::abs(on.x + on.y) < leg) return false;
  if (!isUsable(a) || !isUsable(a + 1) || !isInside(place(a + 2), UrState.mapBox)) return false;

  // With the vertex at (10,0), neighbours at (0,0) and (10,10) and a leg of 4, the corner gives
  // way to (6,0) and (10,4).
  const Point in = moved(vertex, {signOf(back.x) * leg, signOf(back.y) * leg});
  const Point out = moved(vertex, {signOf(on.x) * leg, signOf(on.y) * leg});
  return isOnStep(in) && isOnStep(out) &&
         accept({a,
                 a + 2,
                 {at(a), cornerLike(at(a), in), cornerLike(at(a + 1), out), at(a + 2)},
                 true});
}

/// Leaves the first corner diagonally, straight onto the third segment.
bool Straightener::cutFirstCorner() {
  if (route_.cornerCount <= 3 || !isUsable(0) || !isUsable(2)) return false;
  const Point start = place(0), heading = wayBetween(start, place(2));
  if (!isLevelOrUpright(start, place(1)) || heading.x == 0 || heading.y == 0) return false;
  const bool parallel = (start.x == place(1).x && place(2).x == place(3).x) ||
                        (start.y == place(1).y && place(2).y == place(3).y);
  if (parallel) return false;
  // From (0,0), (4,0), (6,2), (6,9) the diagonal out of the start meets the third segment's line
  // at (6,6), which leaves (0,0), (6,6), (6,9).
  const std::optional<Point> joint =
      crossingOf(start, moved(start, {signOf(heading.x), signOf(heading.y)}), place(2), place(3));
  if (!joint || !isNewCornerAllowed(*joint) || !turnOk(*joint, start, place(3))) return false;
  const std::optional<int> leg = layerForLeg(0, 2, start, place(3));
  return leg && accept({0, 3, {onLayer(at(0), at(*leg)), cornerLike(at(2), *joint), at(3)}});
}

// ------------------------------------------------------------------------------------- passes

/// Makes the first shortcut of that kind that is possible.
bool Straightener::straightenPass(Shortcut kind) {
  const FreeRange range = freeRangeOf(route_);
  for (int a = range.first; a < range.last; ++a) {
    if (!isUsable(a)) continue;
    for (int b = a + 1; b <= a + kLongestShortcut && b < range.last && isUsable(b); ++b) {
      // Neighbouring segments already meet, and have no corner between them that these two kinds
      // could save.
      if (kind != kToNext && b == a + 1) continue;
      if (kind == kToNext         ? shortcutToNext(a, b)
          : kind == kFromPrevious ? shortcutFromPrev(a, b)
                                  : joinAtIntersection(a, b, kind == kJoinAny))
        return true;
    }
  }
  return false;
}

bool Straightener::chamferAll(int leg) {
  bool changed = false;
  // Such a leg would put new corners off the routing step.
  if (leg % routingStep() != 0) return false;
  for (int a = 0; a + 2 <= lastCorner(route_); ++a) changed |= chamferCorner(a, leg);
  return changed;
}

bool Straightener::StraightenConn() {
  if (isOn(kRtNoStraightening)) return false;
  bool changed = reduceRoute(&route_);
  score_ = std::nullopt;
  int rewritesLeft = kMostRewrites;
  // All kinds draw on one budget, and the try that finds nothing costs one as well.
  const auto exhaust = [&](Shortcut kind) {
    while (rewritesLeft-- > 0 && !host::interrupted() && straightenPass(kind)) changed = true;
  };
  for (const Shortcut kind : {kToNext, kFromPrevious, kJoinAny}) exhaust(kind);
  if (UrState.strategy.flags & kStrategyChamfers) {
    // Longest first, since a chamfered corner is no longer a right angle: a grid of 20 tries legs
    // of 40, 30, 20 and 10, and the short ones serve corners with less room.
    for (const int halfGrids : {4, 3, 2, 1}) changed |= chamferAll(halfGrids * UrState.grid / 2);
    // kJoinAny could extend the two sides of a chamfer back to their right angle; kJoinDiagonal
    // refuses such a pair.
    exhaust(kJoinDiagonal);
  }
  // The count falls below zero only when a loop asks for a rewrite with none left.
  if (rewritesLeft < 0) OutStr("StraightenConn: Infinite loop");
  return changed;
}

bool Straightener::chamferConn() {
  if (!(UrState.strategy.flags & kStrategyChamfers) || isOn(kRtNoStraightening)) return false;
  bool changed = false;
  for (const int halfGrids : {4, 3, 2, 1, 6, 10})
    changed |= chamferAll(halfGrids * UrState.grid / 2);
  // Two rounds treat both ends, and the second reversal restores the direction.
  for (int end = 0; end < 2; ++end) {
    changed |= cutFirstCorner();
    reverse();
  }
  return changed;
}

bool Straightener::restraightenAt(int corner) {
  if (!(UrState.strategy.flags & kStrategyChamfers)) return false;
  exitsMaySuffer_ = true;
  // chamferCorner cuts the corner after its argument, so these are corner + 1 and corner + 2. One
  // chamfer ends the search.
  for (const int a : {corner, corner + 1}) {
    for (const int halfGrids : {4, 2, 1}) {
      if (chamferCorner(a, halfGrids * UrState.grid / 2)) return true;
    }
  }
  return false;
}

bool Straightener::removeAcuteCorners() {
  exitsMaySuffer_ = true;
  int rewrites = 0;
  for (int i = 0; i + 2 <= lastCorner(route_) && rewrites < kMostRewrites; ++i) {
    if (!isAcuteAt(route_, i + 1) || !isUsable(i) || !isUsable(i + 1)) continue;
    if (!shortcutToNext(i, i + 1) && !shortcutFromPrev(i, i + 2)) continue;
    ++rewrites;
    // Starts over, because the corner numbers have shifted and the rewrite may have made another
    // acute corner further forward.
    i = -1;
  }
  exitsMaySuffer_ = false;
  return rewrites > 0;
}

// The two exit scores change places with the ends they belong to, while the route's score is
// worked out anew when next needed.
void Straightener::reverse() {
  ConnReverse(&route_);
  score_ = std::nullopt;
  std::swap(exitScore_[0], exitScore_[1]);
}
