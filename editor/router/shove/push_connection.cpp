// Moves one connection out of the way of a sweep, a step at a time, with a handful of moves: an
// upright segment gets a bay, a diagonal a notch, a via or an open end slides on. Each move first
// pushes for its new copper. The connection is stored only when all of it is clear.
#include "editor/base/host.h"
#include "editor/router/shove/push.h"

namespace {

// One pass makes one move, and the last has to find nothing left to do, so at most 19 moves can
// clear a connection.
constexpr int kMostPasses = 20;

enum class Outcome { kLeftAlone, kMoved, kStuck };
Outcome movedIf(bool done) { return done ? Outcome::kMoved : Outcome::kStuck; }

/// Where an upright segment is to go: to `x`, between two heights.
struct Bay {
  int x, low, high;
};

/// How one end of a segment gets into a bay, from outside in.
struct Approach {
  Point corner;               ///< where the segment's own corner is then
  std::optional<Point> edge;  ///< where it leaves its old line, if not at that corner
  Point mouth;                ///< where it has reached the new line
};

bool addToHopTable(int index, int corner) {
  for (int entry = 1; entry <= MzGoal.hopCount; ++entry) {
    if (MzGoal.hopObj[entry] == index) return true;
  }
  if (MzGoal.hopCount >= kMostHops || isPlaneNet(UrObj(index).net)) return false;
  ++MzGoal.hopCount;
  MzGoal.hopObj[MzGoal.hopCount] = int16_t(index);
  MzGoal.hopCrn[MzGoal.hopCount] = int16_t(corner);
  return true;
}

// Works on a copy of the route and touches the stored connection only in store(). moveClear() and
// rip() turn the copy into the sweep's view and back again before they succeed, so hasRoom() and
// store() see it as it lies on the board. rip() begins again from the stored route, so a copy that
// moveClear() has spoiled does not matter.
class PushedConnection {
 public:
  PushedConnection(Shove& shove, const Sweep& sweep, int index)
      : shove_(shove),
        sweep_(sweep),
        index_(index),
        clearance_(entrySpacing(sweep.plane.layer, sweep.kind, sweep.self, kTrackClass, index)) {}

  bool moveClear();
  bool hasRoom() const;
  bool rip();
  void store() {
    reduceRoute(&route_);
    replaceConnection(index_, &route_);
  }

 private:
  // What is in the way.
  bool isWithin(Point a, Point b, int distance) const;
  bool segmentIsHit(int i) const;
  bool viaIsHit(int i) const;
  int ahead(int x) const { return (x - sweep_.x) * sweep_.dir; }  ///< below 0: behind the line

  // The moves.
  Outcome onePass();
  Outcome clearSegment(int i);
  Outcome moveUpright(int i);
  Outcome notchDiagonal(int i);
  Outcome slideOpenEnd(int end, int other);
  bool moveVia(int i);
  bool moveJumper(int i);

  std::optional<Approach> approach(int end, int outward, int bayX, int edgeY) const;
  bool jumpOver(int i, int blocker, Bay& bay);
  int pushLine(int x, int y1, int y2, int halfWidth, ObjClass kind) {
    return MzPush(shove_, {sweep_.plane, x, y1, y2, halfWidth, sweep_.dir, kind, index_});
  }
  DbCrn& at(int i) { return route_.corner[i]; }
  const DbCrn& at(int i) const { return route_.corner[i]; }

  bool ripSegments(int first, int last);

  Shove& shove_;
  const Sweep sweep_;
  const int index_;
  const int clearance_;
  const int step_ = routingStep();
  DbConn route_;  ///< while it is moved: as the sweep's plane sees it
};

// ------------------------------------------------------------------------- what is in the way

bool PushedConnection::isWithin(Point a, Point b, int distance) const {
  // A cheap test by boxes comes before the exact gap. With a distance of 30 and a line at x 100
  // that ends at y 200, a point at (125, 225) gets past the boxes, but its gap to the line's end
  // is about 35, so it is not within.
  if (std::min(a.x, b.x) >= sweep_.x + distance || std::max(a.x, b.x) <= sweep_.x - distance ||
      std::min(a.y, b.y) >= sweep_.y2 + distance || std::max(a.y, b.y) <= sweep_.y1 - distance)
    return false;
  const Figure line = Figure::line({sweep_.x, sweep_.y1}, {sweep_.x, sweep_.y2});
  return isTooClose(gap(line, Figure::line(a, b)), distance);
}

bool PushedConnection::segmentIsHit(int i) const {
  return at(i).layer == sweep_.plane.layer &&
         isWithin(placeOf(at(i)), placeOf(at(i + 1)), clearance_ + at(i).width / 2 + sweep_.reach);
}

bool PushedConnection::viaIsHit(int i) const {
  const int layer = sweep_.plane.layer;
  const int radius = viaRadius(at(i).via, layer);
  if (radius == 0 || ahead(at(i).x) < 0) return false;
  const int clearance = entrySpacing(layer, sweep_.kind, sweep_.self, kViaClass, index_);
  return isWithin(placeOf(at(i)), placeOf(at(i)), clearance + radius + sweep_.reach);
}

bool PushedConnection::moveClear() {
  // Nested pushes must not move the stored connection while its copy is being changed, for storing
  // the copy would overwrite their work.
  const Immovable inMotion(index_);
  ConnCpy(&route_, &latestConn(UrObj(index_).id));
  if (sweep_.plane.transposed) transposeCorners(route_);
  for (int pass = 0; pass < kMostPasses; ++pass) {
    reduceRoute(&route_);
    const Outcome outcome = onePass();
    if (outcome == Outcome::kMoved) continue;
    if (sweep_.plane.transposed) transposeCorners(route_);
    // A first pass that finds no move is a failure: the caller wants the connection out of the
    // way, and nothing has changed.
    return outcome == Outcome::kLeftAlone && pass > 0;
  }
  OutStr("PushConn: FAIL infinite loop");
  return false;
}

/// A push for one of its corners may have led others to where it has just made room for another.
bool PushedConnection::hasRoom() const {
  const auto [first, last] = changedSpan(route_, latestConn(UrObj(index_).id), false);
  for (int i = first; i <= last; ++i) {
    const DbCrn& corner = at(i);
    const Point place = placeOf(corner);
    for (const int layer : routingLayers)
      if (const int radius = viaRadius(corner.via, layer);
          radius && !isClearOfObjects(place, place, kViaClass, layer, radius, index_))
        return false;
    if (i < last && corner.layer && !isArcPiece(route_, i) &&
        !isClearOfObjects(place, placeOf(at(i + 1)), kTrackClass, corner.layer, corner.width / 2,
                          index_))
      return false;
  }
  return true;
}

/// Makes one move: vias first, for their tracks cannot leave before them.
Outcome PushedConnection::onePass() {
  // A move can insert corners and shift the indexes behind them, so a pass stops after the first.
  // A via that is hit but cannot move ends the attempt, while a segment that is left alone lets
  // the next one have its turn.
  for (int i = 0; i < lastCorner(route_) && MzGoal.shoveLevel >= kShoveShallow; ++i) {
    if (viaIsHit(i)) return movedIf(moveVia(i));
  }
  for (int i = 0; i < lastCorner(route_); ++i) {
    if (!segmentIsHit(i)) continue;
    if (const Outcome outcome = clearSegment(i); outcome != Outcome::kLeftAlone) return outcome;
  }
  return Outcome::kLeftAlone;
}

Outcome PushedConnection::clearSegment(int i) {
  const DbCrn &a = at(i), &b = at(i + 1);
  if (std::max(ahead(a.x), ahead(b.x)) < 0) return Outcome::kLeftAlone;
  if (a.x == b.x || isFixedSegment(route_, i) || isJumperLayer(a.layer)) return moveUpright(i);
  if (std::abs(b.x - a.x) == std::abs(b.y - a.y)) {
    if (const Outcome outcome = notchDiagonal(i); outcome != Outcome::kLeftAlone) return outcome;
  }
  const bool hasNext = i + 1 < lastCorner(route_);
  if (hasNext && at(i + 2).x == b.x && segmentIsHit(i + 1))
    return ahead(b.x) >= 0 ? moveUpright(i + 1) : Outcome::kLeftAlone;
  if (!isOctilinear(placeOf(a), placeOf(b))) return Outcome::kLeftAlone;

  // A corner holds the layer of the segment that starts at it. Where the end nearer to the pusher
  // borders on an unrouted segment, the track can simply be cut back.
  const bool pointsBack = ahead(b.x) < ahead(a.x);
  if (pointsBack && hasNext && b.layer == 0 && ahead(b.x) >= 0) return slideOpenEnd(i + 1, i);
  if (!pointsBack && i > 0 && at(i - 1).layer == 0 && ahead(a.x) >= 0)
    return slideOpenEnd(i, i + 1);
  const bool crossesTheBand = a.y == b.y && std::max(ahead(a.x), ahead(b.x)) > 0;
  return crossesTheBand ? Outcome::kStuck : Outcome::kLeftAlone;
}

// --------------------------------------------------------------------------- upright segments

/// `end` is a corner of the segment, `end + outward` its neighbour on the other side.
std::optional<Approach> PushedConnection::approach(int end, int outward, int bayX,
                                                   int edgeY) const {
  const DbCrn& corner = at(end);
  const Point place = placeOf(corner);
  // How far the segment runs on beyond the edge of the bay. For one from y 0 to 500 and a bay from
  // 100 to 300 it is 200 at the upper end and 100 at the lower, so both corners stay and the track
  // leaves its line at the edges. At 0 or less the bay reaches the corner, and the corner itself
  // has to be dealt with.
  const int beyond = (corner.y - edgeY) * (corner.y > at(end - outward).y ? 1 : -1);
  if (beyond > 0) return Approach{place, Point{corner.x, edgeY}, {bayX, edgeY}};
  if (end == 0 || end == lastCorner(route_)) return std::nullopt;

  const Approach jog{place, std::nullopt, {bayX, corner.y}};
  const int nextLayer = at(std::min(end, end + outward)).layer;
  // Where the next segment is on another layer the corner cannot follow. It may stay only exactly
  // at the edge, for within the bay it would still be in the way.
  if (nextLayer != 0 && nextLayer != sweep_.plane.layer)
    return beyond == 0 ? std::optional(jog) : std::nullopt;
  if (corner.via || isHeld(corner) || isArc(at(end + outward))) return jog;
  if (nextLayer == 0) return Approach{jog.mouth, std::nullopt, jog.mouth};

  const Point way = wayBetween(place, placeOf(at(end + outward)));
  if (way.x * sweep_.dir <= 0) return jog;
  if (way.y != 0 && std::abs(way.x) != std::abs(way.y)) return std::nullopt;
  // The corner slides along the neighbouring track, which keeps its direction. From (100, 200),
  // with the bay at x 125 and a neighbour at (200, 300), it gets to (125, 225).
  const Point slid{bayX, corner.y + signOf(way.y) * std::abs(bayX - corner.x)};
  return Approach{slid, std::nullopt, slid};
}

/// Widens the bay until it takes in the pad or via that stopped it, if there is room on all sides.
bool PushedConnection::jumpOver(int i, int blocker, Bay& bay) {
  if (!shove_.jumpAllowed || shove_.aligning) return false;
  std::optional<Extents> box =
      boxToJump(sweep_.plane, blocker, {bay.x, middle(bay.low, bay.high)}, index_);
  if (!box) return false;
  const int halfWidth = at(i).width / 2;
  box->grow(halfWidth);
  // The box is rounded outwards to the step, so that rounding cannot cost clearance: with a step
  // of 25 and a push to the right, an edge at 297 puts the track at 300.
  const Bay wide{sweep_.dir > 0 ? roundedUp(box->xMax, step_) : roundedDown(box->xMin, step_),
                 std::min(bay.low, roundedDown(box->yMin, step_)),
                 std::max(bay.high, roundedUp(box->yMax, step_))};
  const auto [bottom, top] = std::minmax(at(i).y, at(i + 1).y);
  if ((wide.x - bay.x) * sweep_.dir <= 0 || bottom > wide.low || top < wide.high) return false;

  // The results of these pushes are not used; isFree decides afterwards whether there is room. The
  // two level pieces are pushed outwards, and need the crosswise view because a sweep is upright.
  pushLine(wide.x, wide.low, wide.high, halfWidth, kTrackClass);
  if (!isFree(sweep_.plane, {wide.x, wide.low}, {wide.x, wide.high}, halfWidth, index_))
    return false;
  for (const auto& [y, outward] : {std::pair{wide.low, -1}, {wide.high, +1}}) {
    MzPush(shove_,
           {sweep_.plane.crosswise(), y, bay.x, wide.x, halfWidth, outward, kTrackClass, index_});
    if (!isFree(sweep_.plane, {bay.x, y}, {wide.x, y}, halfWidth, index_)) return false;
  }
  bay = wide;
  return true;
}

Outcome PushedConnection::moveUpright(int i) {
  if (isFixedSegment(route_, i)) return Outcome::kStuck;
  if (isJumperLayer(at(i).layer)) return movedIf(moveJumper(i));
  if (at(i).y == at(i + 1).y) return Outcome::kStuck;

  // The margin keeps the track clear above and below the sweep as well. With a step of 25, a sweep
  // from y 100 to 200 and a margin of 24, the bay runs from 75 to 225.
  const int halfWidth = at(i).width / 2, margin = sweep_.reach + clearance_ + halfWidth;
  Bay bay{at(i).x + sweep_.dir * step_, roundedDown(sweep_.y1 - margin, step_),
          roundedUp(sweep_.y2 + margin, step_)};
  std::optional<Approach> in, out;
  const auto plan = [&] {
    const bool rises = at(i).y < at(i + 1).y;
    in = approach(i, -1, bay.x, rises ? bay.low : bay.high);
    out = approach(i + 1, +1, bay.x, rises ? bay.high : bay.low);
    return in && out;
  };
  if (!plan()) return Outcome::kStuck;
  const int blocker = pushLine(bay.x, in->mouth.y, out->mouth.y, halfWidth, sweep_.kind);
  if (blocker && !(jumpOver(i, blocker, bay) && plan())) return Outcome::kStuck;

  moveTo(at(i), in->corner);
  moveTo(at(i + 1), out->corner);
  // Each point goes in right behind corner i, so they are added from the far end back. Those that
  // coincide with a moved corner are left out.
  for (const std::optional<Point> place : {out->edge, {out->mouth}, {in->mouth}, in->edge}) {
    const bool isNew = place && *place != in->corner && *place != out->corner;
    if (isNew && !insertCorner(route_, i, *place)) return Outcome::kStuck;
  }
  return Outcome::kMoved;
}

// -------------------------------------------------------------------------------- other moves

/// One step of the diagonal, where the line crosses it, becomes a stair that points away.
Outcome PushedConnection::notchDiagonal(int i) {
  const int dir = sweep_.dir;
  const bool leadsAway = ahead(at(i).x) < ahead(at(i + 1).x);
  const Point near = placeOf(at(leadsAway ? i : i + 1)), far = placeOf(at(leadsAway ? i + 1 : i));
  const int rise = signOf(far.y - near.y);
  const auto heightAt = [&](int x) { return near.y + rise * (x - near.x) * dir; };

  // The push counts only if the sweep's end, on the side to which the diagonal heads, lies beyond
  // the point where the line crosses it. Near (0, 0), far (200, 200) and a push to the right at x
  // 100 from y 50 to 150 with a reach of 10 give a lead of 160 against a height of 100.
  const int lead = rise > 0 ? sweep_.y2 + sweep_.reach : sweep_.y1 - sweep_.reach;
  const bool pushesOnIt = (lead - heightAt(sweep_.x)) * rise > 0 && (lead - near.y) * rise >= 0;
  if (!pushesOnIt || ahead(far.x) <= 0) return Outcome::kLeftAlone;

  // The cut is moved back to leave a whole step before the far end, but not past the near one. In
  // the example above, with a step of 25, the cut is at 100 and the riser at 125, so the track
  // goes from (100, 100) to (125, 100) and then to (125, 125).
  int cut = dir > 0 ? roundedDown(sweep_.x, step_) : roundedUp(sweep_.x, step_);
  if ((far.x - cut) * dir < step_) cut = far.x - dir * step_;
  if ((cut - near.x) * dir < 0) cut = near.x;
  const int riser = cut + dir * std::min(step_, (far.x - cut) * dir);
  Point stair[] = {{riser, heightAt(riser)}, {riser, heightAt(cut)}, {cut, heightAt(cut)}};
  if (pushLine(riser, stair[0].y, stair[1].y, at(i).width / 2, kTrackClass)) return Outcome::kStuck;

  if (!leadsAway) std::ranges::reverse(stair);
  for (const Point place : stair) {
    if (place != near && place != far && !insertCorner(route_, i, place)) return Outcome::kStuck;
  }
  return Outcome::kMoved;
}

/// The track only gets shorter, so nothing has to give way.
Outcome PushedConnection::slideOpenEnd(int end, int other) {
  if (at(end).via || isHeld(at(end))) return Outcome::kStuck;
  const Point way = wayBetween(placeOf(at(end)), placeOf(at(other)));
  // The end moves by equal amounts in x and y on a diagonal and stops at the other corner at the
  // latest: a way of (60, -60) and a step of 25 give (25, -25).
  const int length = std::min(step_, std::abs(way.x));
  moveTo(at(end), moved(placeOf(at(end)), {signOf(way.x) * length, signOf(way.y) * length}));
  return Outcome::kMoved;
}

bool PushedConnection::moveVia(int i) {
  const DbCrn via = at(i);
  if (i == 0 || isHeld(via) || isArc(at(i - 1)) || isArc(at(i + 1))) return false;
  if (isJumperLayer(at(i - 1).layer)) return moveJumper(i - 1);
  if (isJumperLayer(via.layer)) return moveJumper(i);

  const Point to{via.x + sweep_.dir * step_, via.y};
  if (step_ < boardHeader().viaGrid || !viaMayStand(via.via, sweep_.plane.flip(to), route_.net))
    return false;
  if (!pushForVia(shove_, via.via, to, sweep_.plane.transposed, sweep_.dir, index_)) return false;

  // Both tracks still come to the old place, and run on from there.
  const DbCrn arriving = cornerLike(at(i - 1), placeOf(via)),
              leaving = cornerLike(via, placeOf(via));
  DbCrn shifted = via;
  moveTo(shifted, to);
  return replaceCorners(route_, i, 1, {arriving, shifted, leaving});
}

/// A jumper is a straight wire: it moves as a whole, with both of its vias.
bool PushedConnection::moveJumper(int i) {
  if (at(i).x != at(i + 1).x || i == 0 || i + 1 == lastCorner(route_)) return false;
  if (isHeld(at(i)) || isHeld(at(i + 1))) return false;
  const int viaGrid = boardHeader().viaGrid;
  DbCrn start = at(i), end = at(i + 1);
  start.x = end.x = start.x + sweep_.dir * (viaGrid > 0 ? viaGrid : UrState.grid);

  const Plane wire{start.layer, sweep_.plane.transposed};
  if (MzPush(shove_,
             {wire, start.x, start.y, end.y, start.width / 2, sweep_.dir, kTrackClass, index_}))
    return false;
  for (const DbCrn& corner : {start, end}) {
    if (!pushForVia(shove_, corner.via, placeOf(corner), wire.transposed, sweep_.dir, index_))
      return false;
  }
  // Two corners become four: the old places stay as the ends of the tracks on both sides, joined
  // to the jumper's new ones by short level pieces.
  const DbCrn before = cornerLike(at(i - 1), placeOf(at(i)));
  const DbCrn after = cornerLike(end, placeOf(at(i + 1)));
  return replaceCorners(route_, i, 2, {before, start, end, after});
}

// --------------------------------------------------------------------------------- ripping up

/// Unroutes the segments from corner `first` to `last`, and those next to them where they may go.
bool PushedConnection::ripSegments(int first, int last) {
  const auto mayGo = [&](int i) {
    return i >= 0 && i < lastCorner(route_) && !isHeld(at(i)) && !isHeld(at(i + 1)) &&
           !isFixedSegment(route_, i) &&
           isInside(sweep_.plane.flip(placeOf(at(i))), UrState.innerBox) &&
           isInside(sweep_.plane.flip(placeOf(at(i + 1))), UrState.innerBox);
  };
  // A via needs both its segments to go, a hit segment only itself. Its neighbours go too where
  // they may, but one that has to stay is no failure: for a hit from corner 3 to 4, segments 2 and
  // 4 are optional.
  if (first == last ? !mayGo(first - 1) || !mayGo(first) : !mayGo(first)) return false;
  if (hasTestPoint(at(first)) || hasTestPoint(at(last))) return false;
  for (int i = first - 1; i <= last; ++i) {
    if (mayGo(i)) at(i).layer = 0;
  }
  at(first).via = at(last).via = 0;
  return true;
}

bool PushedConnection::rip() {
  ConnCpy(&route_, &latestConn(UrObj(index_).id));
  if (route_.flags & (kConnNoShove | kConnNoRipUp)) return false;
  connSplitAtWindow(&route_, 0);
  if (sweep_.plane.transposed) transposeCorners(route_);

  // The hits are collected before anything is ripped up, because ripping sets layers and vias to
  // 0, which the tests for a hit read.
  std::vector<std::pair<int, int>> hit;
  for (int i = 0; i < lastCorner(route_); ++i) {
    if (viaIsHit(i)) hit.emplace_back(i, i);
    if (segmentIsHit(i)) hit.emplace_back(i, i + 1);
  }
  for (const auto& [first, last] : hit) {
    if (!ripSegments(first, last)) return false;
  }
  if (sweep_.plane.transposed) transposeCorners(route_);
  // The hop table is written last, so that a refused rip leaves no entry.
  return !hit.empty() && addToHopTable(index_, hit.front().first);
}

}  // namespace

bool PushConn(Shove& shove, const Sweep& sweep, int index) {
  if (host::interrupted()) return false;
  PushedConnection pushed(shove, sweep, index);
  // Moving comes first and must also pass hasRoom; ripping up is tried only where the shove allows
  // it. Until store() the connection itself is unchanged.
  const bool isClear = pushed.moveClear() && pushed.hasRoom();
  if (!isClear && !(shove.ripFallback && pushed.rip())) return false;
  pushed.store();
  return true;
}
