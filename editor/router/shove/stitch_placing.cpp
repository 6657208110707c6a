// Where the stitch points of a segment go: room for each, then the grid, then straight runs.
#include "editor/router/shove/stitch.h"

namespace {

// A slide is half a step, so a point gets at most 12 steps away from its place. Passes without a
// slide are not counted; they end by themselves, as the room grows until it is the full half
// width.
constexpr int kMostSlides = 24;  ///< half steps, of a point that looks for room
constexpr size_t kBlockersToJump = 3;

enum class Effort { kLook, kPush };

// Runs placeAll first: it gives the points their room in `low` and `high`, which movePoint then
// widens as snapping and aligning shift them. What a look in grow has met stays in `blockers_`,
// where settleBetweenPads and jump read it.
class Placer {
 public:
  Placer(Shove& shove, Stitches& stitches)
      : shove_(shove), stitches_(stitches), points_(stitches.points) {}

  bool placeAll();
  void snapToGrid(Effort);
  void align(int direction, Effort);
  bool movePoint(StitchPoint&, int x, Effort);

 private:
  bool place(int k);
  bool grow(StitchPoint&, Effort);
  bool isBlocked(Point at, int room, int dir, Effort);
  bool settleBetweenPads(StitchPoint&);
  bool jump(int k);
  bool jumpOver(int k, const Extents& box, int dir);
  bool growByForce(StitchPoint&);
  // Afterwards the known room is exactly the track's width about `x`; what grow had gathered on
  // its way is forgotten.
  void settle(StitchPoint& point, int x) const {
    point.x = x;
    point.low = x - halfWidth_;
    point.high = x + halfWidth_;
  }

  bool widenRoom(StitchPoint&, int x, Effort);
  bool viaFollows(const StitchPoint&, int x, Effort);
  bool snapRun(std::span<StitchPoint> run, int dir);
  bool isOnGrid(int x) const { return x % step_ == 0; }
  int gridLine(int x, int dir) const {
    return dir > 0 ? roundedUp(x, step_) : roundedDown(x, step_);
  }
  // Index 0 is the left and 1 the right, the same numbering as `side` in settleBetweenPads and
  // jump.
  ObjList& blockersOn(int dir) { return blockers_[dir > 0]; }

  Shove& shove_;
  Stitches& stitches_;
  std::vector<StitchPoint>& points_;
  // These are computed from `stitches_`, so they have to be declared after it: members are
  // initialised in the order of their declaration.
  const Plane plane_ = stitches_.plane;
  const int halfWidth_ = stitches_.halfWidth();
  const int step_ = routingStep();
  const int self_ = MzGoal.objIndex;

  ObjList blockers_[2];  ///< what was last seen on the left and on the right
  bool jumped_ = false;
  bool failed_ = false;
};

// ------------------------------------------------------------------------------- finding room

bool Placer::isBlocked(Point at, int room, int dir, Effort effort) {
  // A result other than 0 counts as blocked. A push leaves the lists of blockers as they are.
  if (effort == Effort::kPush)
    return MzPush(shove_, {plane_, at.x, at.y, at.y, room, dir, kTrackClass, self_}) != 0;
  ObjList found;
  GatherBlockers(at, at, kTrackClass, plane_.layer, room, self_, found, plane_.transposed,
                 dir > 0 ? kTowardsRight : kTowardsLeft);
  if (found.empty()) return false;
  // A look that finds nothing keeps the older list for its side, so the last thing met there is
  // still known when grow has given up.
  blockersOn(dir) = std::move(found);
  return true;
}

/// The point swells to the track's width, and slides away from what stops it, until both sides
/// have.
bool Placer::grow(StitchPoint& point, Effort effort) {
  // With a step of 10 and a half width of 12, the room goes from 5 to 12 when nothing is met. If
  // the right side stops the first try, x moves 5 to the left and the next room is 10.
  int x = point.x, room = std::min(step_ / 2, halfWidth_);
  bool stoppedRight = false, stoppedLeft = false;
  for (int slides = 0; slides < kMostSlides && !(stoppedRight && stoppedLeft);) {
    const bool right = isBlocked({x, point.y}, room, +1, effort);
    const bool left = isBlocked({x, point.y}, room, -1, effort);
    // Rooms that were blocked are taken in too. A failed search leaves point.x alone but keeps
    // these bounds, and closeRow later closes cells as far as they reach.
    point.low = std::min(point.low, x - room);
    point.high = std::max(point.high, x + room);
    if (!right && !left && room == halfWidth_) {
      settle(point, x);
      return true;
    }
    // The marks stay set while the point slides: to be stopped once from either side, even at
    // different places, ends the search.
    stoppedRight |= right;
    stoppedLeft |= left;
    if (right || left) {
      x += (right ? -1 : 1) * (step_ / 2);
      ++slides;
    }
    room = std::min(room + (right || left ? step_ / 2 : step_), halfWidth_);
  }
  return false;
}

/// Pads seldom leave their passage on the grid: the middle between two may be free all the same.
bool Placer::settleBetweenPads(StitchPoint& point) {
  if (Shove::keepsToGrid()) return false;
  std::optional<Extents> box[2];
  for (const int side : {0, 1}) {
    // Both sides must have been stopped by a pad, as the first in their lists.
    if (blockers_[side].empty() || UrObj(blockers_[side].front()).kind != kPadEntry) return false;
    box[side] = boxToJump(plane_, blockers_[side].front(), point.place(), self_);
    if (!box[side]) return false;
  }
  // A left box that ends at 100 and a right one that begins at 140 give 120. The flag set below
  // keeps snapping and aligning from moving the point off this middle.
  const Point between{middle(box[0]->xMax, box[1]->xMin), point.y};
  if (!stitches_.isFree(between, between)) return false;
  settle(point, between.x);
  point.flags |= kBetweenPads;
  return true;
}

/// Takes the points that pass `box` round its side `dir`, if that way is free.
bool Placer::jumpOver(int k, const Extents& box, int dir) {
  const auto passes = [&](int i) { return points_[i].y > box.yMin && points_[i].y < box.yMax; };
  const int end = int(points_.size()) - 1;
  // The run takes in one point beyond the box at either end, where the track turns out and back.
  // If the segment starts or stops beside the box there is no such point, and the jump is refused.
  int first = k, last = k;
  while (first > 0 && passes(first)) --first;
  while (last < end && passes(last)) ++last;
  const std::span run = std::span(points_).subspan(first, last - first + 1);
  const auto mustStay = [](const StitchPoint& p) { return p.via || (p.flags & kNotToMove); };
  if (passes(first) || passes(last) || std::ranges::any_of(run, mustStay)) return false;

  // Rounded away from the box, so that the grid does not bring the track nearer: a right edge at
  // 43 gives 50 with a step of 10.
  const int x = gridLine(dir > 0 ? box.xMax : box.xMin, dir);
  const Point in{x, run.front().y}, out{x, run.back().y};
  if (!stitches_.isFree(in, out) || !stitches_.isFree(run.front().place(), in) ||
      !stitches_.isFree(out, run.back().place()))
    return false;
  // Points after `k` are moved before placeAll comes to them, so place then tests them on the way
  // round.
  for (StitchPoint& point : run) settle(point, x);
  return true;
}

/// Once in a segment: round a pad or via, the shorter way first.
bool Placer::jump(int k) {
  if (jumped_ || !shove_.jumpAllowed) return false;
  const StitchPoint& point = points_[k];
  for (size_t rank = 0; rank < kBlockersToJump; ++rank) {
    std::optional<Extents> box[2];
    for (const int side : {0, 1}) {
      if (rank >= blockers_[side].size()) continue;
      box[side] = boxToJump(plane_, blockers_[side][rank], point.place(), self_);
      // Once grown by half the track's width, the edges of the box are where the track's centre
      // may run.
      if (box[side]) box[side]->grow(halfWidth_);
    }
    // A point at 50 with a left box from 30 and a right box up to 90 has 20 to go to the left and
    // 40 to the right, so the left is tried first. With a box on one side alone, the missing one
    // is passed over.
    const bool leftFirst = box[0] && box[1] && point.x - box[0]->xMin < box[1]->xMax - point.x;
    for (const int side : {int{!leftFirst}, int{leftFirst}}) {
      if (box[side] && jumpOver(k, *box[side], side ? +1 : -1)) return jumped_ = true;
    }
  }
  return false;
}

// The second try starts from the same x, as a failed one does not move the point. Both permissions
// are withdrawn after their try, so that they do not reach the later pushes of snapping and
// aligning. jumpAllowed, once cleared here, stays cleared for the points that follow.
bool Placer::growByForce(StitchPoint& point) {
  if (isFastPass()) return false;
  if (UrState.anyLayerFlag8) shove_.jumpAllowed = false;
  shove_.ripFallback = MzGoal.ripFail;
  bool placed = grow(point, Effort::kPush);
  shove_.ripFallback = false;
  if (!placed && (boardHeader().flags & kBoardPushParts)) {
    shove_.compPushEnabled = true;
    placed = grow(point, Effort::kPush);
    shove_.compPushEnabled = false;
  }
  return placed;
}

// Goes from the mildest means to the harshest: stay, slide, squeeze between pads, jump, and push
// at last. The lists are emptied first, or the blockers of an earlier point would steer this one.
bool Placer::place(int k) {
  StitchPoint& point = points_[k];
  if (stitches_.isFree(point.place(), point.place())) {
    settle(point, point.x);
    return true;
  }
  for (ObjList& seen : blockers_) seen.clear();
  if (grow(point, Effort::kLook) || settleBetweenPads(point) || jump(k)) return true;
  const bool givesUp = Shove::givesUpEarly() && (shove_.failed || (failed_ && k > 2));
  // With no room on record, closeRow closes little more than the point's own cell.
  if (givesUp) point.low = point.high = point.x;
  return !givesUp && growByForce(point);
}

// Needs at least one point, and leaves at least one, on which placeStitches relies for the last
// point.
bool Placer::placeAll() {
  const bool allFree = !((points_.front().flags | points_.back().flags) & kOutside) &&
                       stitches_.isFree(points_.front().place(), points_.back().place());
  const int count = int(points_.size());
  int first = 0, end = count;
  for (int k = 0; k < end; ++k) {
    if (allFree) {
      settle(points_[k], points_[k].x);
    } else if ((points_[k].flags & kOutside) || place(k)) {
      continue;
    } else if (k > first && k >= count - stitches_.spareAtEnd) {
      // With 10 points and 2 to spare at the end, a failure at 8 ends the segment at 7, while a
      // failure at 7 counts as one.
      end = k;  // copper lies across the way: the next segment makes room beside it
    } else if (k < stitches_.spareAtStart && k + 1 < count) {
      // This drops the points before `k` as well, even those that had found room.
      first = k + 1;
    } else {
      // The second flag makes closeRow mark the cells as too tight, and not merely as failed.
      points_[k].flags |= kUnplaced | kBetweenPads;
      failed_ = true;
    }
  }
  // The tail goes first, since `end` is counted from the beginning that the next line cuts off.
  points_.resize(end);
  points_.erase(points_.begin(), points_.begin() + first);
  return !failed_;
}

// ------------------------------------------------------------------------ moving placed points

bool Placer::widenRoom(StitchPoint& point, int x, Effort effort) {
  const int dir = x > point.x ? +1 : -1;
  int& edge = dir > 0 ? point.high : point.low;
  const StitchFlag stuck = dir > 0 ? kStuckRight : kStuckLeft;
  // `reached` is how far the centre may go in the room already known. With a half width of 4, x at
  // 10 and `high` at 14 it starts at 10; on the way to 20 with a step of 8, pushes are made at 14,
  // 18 and 20, and `high` ends at 24.
  for (int reached = edge - dir * halfWidth_; (x - reached) * dir > 0;) {
    if (point.flags & stuck) return false;
    if (effort == Effort::kLook) {
      if (!stitches_.isFree({reached, point.y}, {x, point.y})) return false;
      reached = x;
    } else {
      reached += dir * std::min(std::max(step_ / 2, 1), (x - reached) * dir);
      if (isBlocked({reached, point.y}, halfWidth_, dir, effort)) point.flags |= stuck;
      if (point.flags & stuck) return false;
    }
    edge = reached + dir * halfWidth_;
  }
  return true;
}

// The via is pushed along in half steps like the track, but the final test decides. A look skips
// the pushes and just tests the new place.
bool Placer::viaFollows(const StitchPoint& point, int x, Effort effort) {
  const int viaGrid = boardHeader().viaGrid, dir = x > point.x ? +1 : -1;
  const Point to{x, point.y};
  if (viaGrid > 0 && x % viaGrid != 0) return false;
  if (!viaMayStand(point.via, plane_.flip(to), UrObj(self_).net)) return false;
  for (int reached = point.x; effort == Effort::kPush && reached != x;) {
    reached += dir * std::min(std::max(step_ / 2, 1), (x - reached) * dir);
    if (!pushForVia(shove_, point.via, {reached, point.y}, plane_.transposed, dir, self_))
      return false;
  }
  return isFreeForVia(point.via, plane_.flip(to), self_);
}

// On failure x stays as it was, though the room may have been widened and a side marked as stuck,
// which spares later calls the same push.
bool Placer::movePoint(StitchPoint& point, int x, Effort effort) {
  if (x == point.x) return true;
  if (!widenRoom(point, x, effort) || (point.via && !viaFollows(point, x, effort))) return false;
  point.x = x;
  return true;
}

/// A whole run of points in one lane at once, where the grid line beside it is free.
bool Placer::snapRun(std::span<StitchPoint> run, int dir) {
  const int x = gridLine(run.front().x, dir);
  if (!stitches_.isFree({x, run.front().y}, {x, run.back().y})) return false;
  for (StitchPoint& point : run) {
    // The lane was tested as a whole just now, so it is entered as known room and movePoint need
    // not test it again. A via may still refuse; its point then stays behind for the pushing
    // round.
    point.low = std::min(point.low, x - halfWidth_);
    point.high = std::max(point.high, x + halfWidth_);
    movePoint(point, x, Effort::kLook);
  }
  return true;
}

/// Points keep to the side that worked last, so that only one neighbour is disturbed.
void Placer::snapToGrid(Effort effort) {
  int dir = +1;
  for (auto first = points_.begin(); first != points_.end();) {
    const auto end = std::find_if(first, points_.end(), [&](const StitchPoint& point) {
      return point.x != first->x || (point.flags & kNotToMove);
    });
    const std::span run(first, end);
    // A run is empty when its first point must not be moved; that point is stepped over, or the
    // loop would not advance.
    first = run.empty() ? first + 1 : end;
    if (run.empty() || isOnGrid(run.front().x)) continue;
    if (effort == Effort::kLook && (snapRun(run, dir) || snapRun(run, -dir))) continue;
    for (StitchPoint& point : run) {
      if (movePoint(point, gridLine(point.x, dir), effort)) continue;
      if (movePoint(point, gridLine(point.x, -dir), effort)) dir = -dir;
    }
  }
}

// Going up, a point takes the x of the one before it, which may itself have just moved, so one
// pass can carry a lane along the whole segment. Points off the grid neither move nor serve as a
// model.
void Placer::align(int direction, Effort effort) {
  const int count = int(points_.size());
  for (int k = direction > 0 ? 1 : count - 2; k >= 0 && k < count; k += direction) {
    StitchPoint& point = points_[k];
    const int x = points_[k - direction].x;
    if (x != point.x && !(point.flags & kNotToMove) && isOnGrid(x) && isOnGrid(point.x))
      movePoint(point, x, effort);
  }
}

}  // namespace

bool placeStitches(Shove& shove, Stitches& stitches, bool snap) {
  Placer placer(shove, stitches);
  if (!placer.placeAll() && !Shove::takesAnything()) return false;
  if (snap) {
    // All moves that are free are made before anything is pushed for the rest.
    placer.snapToGrid(Effort::kLook);
    placer.snapToGrid(Effort::kPush);
  }
  shove.aligning = true;
  for (const Effort effort : {Effort::kLook, Effort::kPush}) {
    placer.align(+1, effort);
    placer.align(-1, effort);
  }
  shove.aligning = false;

  // Snapping and aligning leave a pinned point alone, but finding room may have slid it. It has to
  // return to where it started, or it counts as unplaced.
  StitchPoint& last = stitches.points.back();
  if ((last.flags & kPinned) && !placer.movePoint(last, last.startX, Effort::kPush))
    last.flags |= kUnplaced;
  return std::ranges::none_of(stitches.points, [](const auto& p) { return p.flags & kUnplaced; });
}
