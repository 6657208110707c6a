/*
 * Takes copies of two connections that meet at corner `join` and brings their ways together again
 * at `spanEnd`. Pairings are tried in a fixed order, via with via, via with segment, segment with
 * segment, and the first that is close enough settles the outcome. A pairing sets the span ends,
 * as a rule at one shared place; then the cheaper run between `join` and `spanEnd` is copied over
 * the dearer, and one of the two is bent so that it leaves at a drawable angle. Insertions shift
 * corner indices, so `join` and `spanEnd` must be kept in step with the route.
 */
#include "editor/router/tidy/joining.h"

#include "editor/base/distance.h"
#include "editor/clearances/closest_points.h"
#include "editor/router/room.h"
#include "editor/router/tidy/scores.h"
#include "editor/router/tidy/straightener.h"

// The far end is tested before the near one, so a segment of no length yields its later corner.
// With join 2, spanEnd 5 and segment 3, a new corner gets index 4 and spanEnd becomes 6, while
// join stays 2.
int CleanSlot::cornerAt(int segment, Point point) {
  if (point == place(segment + 1)) return segment + 1;
  if (point == place(segment)) return segment;
  if (!insertCorner(route, segment, point)) return -1;
  if (join > segment) ++join;
  if (spanEnd > segment) ++spanEnd;
  return segment + 1;
}

namespace {

constexpr int kViaScore = 2000;
constexpr int kAcuteScore = 5000;
// Added once per run, and worth as much as 50 vias or 20 acute corners.
constexpr int kObliqueScore = 100'000;

// ----------------------------------------------------------------------------- the shared run

std::span<const DbCrn> runOf(const CleanSlot& slot) {
  // The corner at spanEnd is left out, so the run is empty when join equals spanEnd.
  return cornersOf(slot.route).subspan(slot.join, slot.spanEnd - slot.join);
}

// The sum starts at corner 0 and not at join, so the way from the pad to the meeting point weighs
// in too. Only the oblique test is limited to the run itself.
int64_t sharedRunScore(const CleanSlot& slot) {
  int64_t score = exitScore(slot.route);
  bool oblique = false;
  for (int i = 0; i < slot.spanEnd; ++i) {
    if (isArcPiece(slot.route, i)) continue;
    const DbCrn& corner = slot.at(i);
    const Point way = wayBetween(slot.place(i), slot.place(i + 1));
    const int64_t blocks = std::abs(int64_t{way.x}) + std::abs(way.y);
    // Elsewhere than on layer 0, only travel across the layer's direction costs anything. On layer
    // 0 the whole way counts five times: with a grid of 50, a segment of 300 by 100 adds 5 * 400 /
    // 50 = 40.
    score += (corner.layer ? runAcrossLayer(&corner) : 5 * blocks) / UrState.grid;
    if (corner.via) score += kViaScore;
    // The turn at spanEnd is not scored, since bendToMeet may still change it.
    if (i + 1 < slot.spanEnd && isAcuteAt(slot.route, i + 1)) score += kAcuteScore;
    oblique |= i >= slot.join && corner.layer && !isOctilinear(slot.place(i), slot.place(i + 1));
  }
  return oblique ? score + kObliqueScore : score;
}

void copySharedRun(CleanSlot& to, const CleanSlot& from) {
  const auto own = runOf(to), other = runOf(from);
  const auto mustStay = [](const DbCrn& c) { return isHeld(c) || isArc(c) || hasTestPoint(c); };
  const auto isGap = [](const DbCrn& c) { return c.layer == 0; };
  if (own.empty() || (own.size() == 1 && other.size() <= 1)) return;
  // The first corner of `to` is exempt because its via and flags are carried over below. In `from`
  // even the first corner must be free, as it would be duplicated into a second route.
  if (std::ranges::any_of(own.subspan(1), mustStay) || std::ranges::any_of(other, isGap) ||
      std::ranges::any_of(other, mustStay))
    return;
  // Taken by value, because `own` looks into the very corners that replaceCorners rewrites.
  const DbCrn joint = own.front();
  if (!replaceCorners(to.route, to.join, int(own.size()), other)) return;
  to.at(to.join).via = joint.via;  // the vias at both ends are mended when it is reduced
  to.at(to.join).flags |= joint.flags;
  to.spanEnd = to.join + int(other.size());
  to.changed = true;
}

/// Where one has no run at all, the other's is a loop.
bool preferSecondRun(const CleanSlot& a, const CleanSlot& b) {
  // On equal scores the run of `a` is kept, as the comparison is strict.
  return b.join == b.spanEnd || (a.join < a.spanEnd && sharedRunScore(b) < sharedRunScore(a));
}

void mergeSharedRun(CleanSlot& a, CleanSlot& b) {
  // Runs are interchangeable only between the same two places. The start is checked here; that the
  // ends coincide is up to the callers.
  if (a.join > a.spanEnd || b.join > b.spanEnd || a.place(a.join) != b.place(b.join)) return;
  if (preferSecondRun(a, b)) {
    copySharedRun(a, b);
  } else {
    copySharedRun(b, a);
  }
}

// ------------------------------------------------------------------------------------ parting

/// The corner of two free legs from `from` to `to` whose first makes no acute angle with the ways
/// to `neighbours`.
std::optional<Point> elbowPath(int index, const DbCrn& from, Point to,
                               std::span<const Point> neighbours) {
  const Point start = placeOf(from), way = wayBetween(start, to);
  const auto isFree = [&](Point a, Point b) {
    return GatherIsEmpty(a, b, kTrackClass, from.layer, from.width / 2, index);
  };
  // `start` as the elbow means that no bend is needed. The neighbours are not consulted for such a
  // straight way.
  if (way.x == 0 || way.y == 0) return isFree(start, to) ? std::optional(start) : std::nullopt;

  const int shorter = std::min(std::abs(way.x), std::abs(way.y));
  // From (0, 0) to (100, 30) the slant is (30, 30), which gives the elbows (30, 30) and (70, 0),
  // then (100, 0) and (0, 30) without diagonals. The order is the order of preference.
  const Point slant{signOf(way.x) * shorter, signOf(way.y) * shorter};
  std::vector<Point> elbows;
  if (diagonalsAllowed()) elbows = {moved(start, slant), moved(to, {-slant.x, -slant.y})};
  const Point level{to.x, start.y}, upright{start.x, to.y};
  const bool mostlyLevel = std::abs(way.y) < std::abs(way.x);
  elbows.insert(elbows.end(), {mostlyLevel ? level : upright, mostlyLevel ? upright : level});
  for (const Point elbow : elbows) {
    // With the elbow on `start` the first leg has no length, so the direction is taken from the
    // second.
    const auto isBlunt = [&](Point p) { return turnOk(start, elbow == start ? to : elbow, p); };
    if (std::ranges::all_of(neighbours, isBlunt) && isFree(start, elbow) && isFree(elbow, to))
      return elbow;
  }
  return std::nullopt;
}

/// Gives the segment after the span's end that elbow.
bool bendAt(CleanSlot& slot, Point elbow) {
  const int e = slot.spanEnd;
  // An elbow on either end adds nothing to the segment, and a corner there would only be a
  // duplicate.
  if (elbow == slot.place(e) || elbow == slot.place(e + 1)) return true;
  if (!insertCorner(slot.route, e, elbow)) return false;
  Straightener(slot.index, slot.route).restraightenAt(e);
  return slot.changed = true;
}

/// From the span's end to the corner after the next, which spares the way back to where a via was.
bool bendPastNextCorner(CleanSlot& slot) {
  const int e = slot.spanEnd;
  if (e + 3 > lastCorner(slot.route)) return false;
  const DbCrn& next = slot.at(e + 1);
  if (next.layer != slot.at(e).layer || next.via || isHeld(next) ||
      isFixedSegment(slot.route, e + 1))
    return false;
  splitSegAtWindow(&slot.route, e + 1);
  // Looked for before the corner is erased, so that a failure leaves the corner where it was.
  const std::optional<Point> elbow = elbowPath(slot.index, slot.at(e), slot.place(e + 2), {});
  if (!elbow) return false;
  eraseCorners(slot.route, e + 1);
  slot.changed = true;
  return bendAt(slot, *elbow);
}

/// Lets the slot's connection go on from where the two part, by legs that look drawn.
bool bendToMeet(CleanSlot& slot, const CleanSlot& other) {
  const int e = slot.spanEnd, f = other.spanEnd;
  // Nothing has to be bent where the route ends here or goes on along layer 0.
  if (e == lastCorner(slot.route) || slot.at(e).layer == 0) return true;
  if (isFixedSegment(slot.route, e) || !carriesTracks(slot.at(e).layer)) return false;
  splitSegAtWindow(&slot.route, e);

  const bool otherGoesOn = f < lastCorner(other.route);
  const bool onOneLayer = otherGoesOn && other.at(f).layer == slot.at(e).layer;
  if (otherGoesOn && !onOneLayer && bendPastNextCorner(slot)) return true;

  std::vector<Point> neighbours;
  if (onOneLayer) {
    // One that runs along the same way is no fork.
    const auto heading = [&](Point p) {
      return exitDirection(p.x - slot.at(e).x, p.y - slot.at(e).y);
    };
    if (heading(other.place(f + 1)) != heading(slot.place(e + 1)))
      neighbours.push_back(other.place(f + 1));
  }
  // The track that arrives at the span's end must not form an acute angle with the way on either.
  if (e > 0 && slot.at(e - 1).layer == slot.at(e).layer) neighbours.push_back(slot.place(e - 1));
  const auto isBlunt = [&](Point p) { return turnOk(slot.place(e), slot.place(e + 1), p); };
  if (isOctilinear(slot.place(e), slot.place(e + 1)) && std::ranges::all_of(neighbours, isBlunt))
    return true;

  std::optional<Point> elbow = elbowPath(slot.index, slot.at(e), slot.place(e + 1), neighbours);
  // A second try without the neighbours accepts an acute fork rather than no connection at all.
  if (!elbow) elbow = elbowPath(slot.index, slot.at(e), slot.place(e + 1), {});
  return elbow && bendAt(slot, *elbow);
}

/// The span ends of both lie at one place now.
Joined finish(CleanSlot& a, CleanSlot& b) {
  // Merging comes first: it can move spanEnd and replace the segment that arrives there, and
  // bendToMeet reads both.
  mergeSharedRun(a, b);
  // One good bend is enough, so `b` is touched only when `a` cannot be bent.
  return bendToMeet(a, b) || bendToMeet(b, a) ? Joined::kDone : Joined::kSpoilt;
}

// ------------------------------------------------------------------------------ meeting again

bool isInnerVia(const CleanSlot& slot, int corner) {
  // The range test comes first, since callers pass indices down to -1.
  return corner > 0 && corner < lastCorner(slot.route) && slot.at(corner).via &&
         !isArc(slot.at(corner - 1)) && !isArc(slot.at(corner + 1));
}

/// The track that came to the via goes on to `place`, where the via then stands.
bool shiftVia(CleanSlot& slot, int corner, Point place, int via) {
  if (isHeld(slot.at(corner)) || hasTestPoint(slot.at(corner))) return false;
  DbCrn shifted = slot.at(corner);
  moveTo(shifted, place);
  shifted.via = uint8_t(via);
  // The old place stays as a plain corner with the layer and width of the arriving track. A via at
  // corner 4 thus leaves a corner 4 behind and stands at corner 5, the new spanEnd.
  const DbCrn arriving = cornerLike(slot.at(corner - 1), slot.place(corner));
  if (!replaceCorners(slot.route, corner, 1, {arriving, shifted})) return false;
  if (slot.join > corner) ++slot.join;
  slot.spanEnd = corner + 1;
  return slot.changed = true;
}

Joined joinViaToVia(CleanSlot& a, int i, CleanSlot& b, int j) {
  if (!isInnerVia(a, i) || !isInnerVia(b, j)) return Joined::kNotClose;
  if (!viasAreClose(a.at(i), b.at(j))) return Joined::kNotClose;
  // The span ends move only once closeness is certain; kNotClose must leave both slots as they
  // were for the next attempt.
  a.spanEnd = i;
  b.spanEnd = j;
  if (a.place(i) != b.place(j) && !shiftVia(a, i, b.place(j), b.at(j).via)) return Joined::kSpoilt;
  return finish(a, b);
}

/// The via of `a` at corner `i`, and segment `j` of `b`.
Joined joinViaToSegment(CleanSlot& a, int i, CleanSlot& b, int j) {
  if (j < 0 || !isInnerVia(a, i) || isArcPiece(b.route, j)) return Joined::kNotClose;
  const DbCrn via = a.at(i), track = b.at(j);
  if (!carriesTracks(track.layer) || !hasShapeOn(via.via, track.layer)) return Joined::kNotClose;
  // With a track 200 wide, a clearance of 150 and a via radius of 300 the reach is 550, and a
  // distance of exactly 550 is no longer close.
  const int reach = track.width / 2 + clearanceOn(track.layer, kViaClass, kTrackClass) +
                    viaRadius(via.via, track.layer);
  const Point at = placeOf(via), foot = closestPointSeg(at, b.place(j), b.place(j + 1));
  if (distance(at, foot) >= reach) return Joined::kNotClose;

  const int end = distance(at, b.place(j)) < distance(at, b.place(j + 1)) ? j : j + 1;
  const Point endPlace = b.place(end);
  a.spanEnd = i;
  // Moving the via onto the nearer end of the segment is preferred, as `b` then needs no further
  // corner.
  if (foot != at && distance(at, endPlace) < reach && viaMayStand(via.via, endPlace, a.route.net) &&
      isOnViaGrid(endPlace) && isFreeForVia(via.via, endPlace, a.index)) {
    b.spanEnd = end;
    return shiftVia(a, i, endPlace, via.via) ? finish(a, b) : Joined::kSpoilt;
  }
  b.spanEnd = b.cornerAt(j, foot);
  if (b.spanEnd < 0) return Joined::kSpoilt;
  if (foot == at) return finish(a, b);
  if (a.join >= i || a.at(i - 1).layer != track.layer) return Joined::kDone;
  // The new corner takes index i, so a.spanEnd already points at it and the via moves to i + 1.
  // The join lies before i and keeps its index.
  if (!insertCorner(a.route, i - 1, foot)) return Joined::kSpoilt;
  a.changed = true;
  return finish(a, b);
}

/// The segments that end at the span ends.
Joined joinSegments(CleanSlot& a, CleanSlot& b) {
  const int i = a.spanEnd - 1, j = b.spanEnd - 1;
  if (i < 0 || j < 0 || isArcPiece(a.route, i) || isArcPiece(b.route, j)) return Joined::kNotClose;
  const int layer = a.at(i).layer;
  if (layer != b.at(j).layer || !carriesTracks(layer)) return Joined::kNotClose;

  // Where they run side by side they meet as late as they can.
  const Point endA = a.place(i + 1), endB = b.place(j + 1);
  const ClosestPoints pairs[] = {{endA, closestPointSeg(endA, b.place(j), endB)},
                                 {closestPointSeg(endB, a.place(i), endA), endB},
                                 closestSegSeg(a.place(i), endA, b.place(j), endB)};
  const auto apart = [](const auto& pair) { return distance(pair.onFirst, pair.onSecond); };
  // The first of equal minima wins, and the pairs with the span ends are listed first. Parallel
  // tracks therefore meet at an end instead of somewhere along the way.
  const auto [onA, onB] = *std::ranges::min_element(pairs, {}, apart);
  const int reach =
      a.at(i).width / 2 + b.at(j).width / 2 + clearanceOn(layer, kTrackClass, kTrackClass);
  if (distance(onA, onB) >= reach) return Joined::kNotClose;

  a.spanEnd = a.cornerAt(i, onA);
  b.spanEnd = b.cornerAt(j, onB);
  if (a.spanEnd < 0 || b.spanEnd < 0) return Joined::kSpoilt;
  if (onA != onB) {  // across to the other, and back again
    if (a.spanEnd <= a.join) return Joined::kDone;
    const DbCrn track = a.at(a.spanEnd - 1);
    // With spanEnd 4, corner 4 lies at onA, corner 5 at onB, and the old corner at onA becomes 6.
    // Raising spanEnd to 5 puts it on the place where `b` has its own.
    if (!replaceCorners(a.route, a.spanEnd, 0, {cornerLike(track, onA), cornerLike(track, onB)}))
      return Joined::kSpoilt;
    ++a.spanEnd;
    mergeSharedRun(a, b);
    return Joined::kDone;
  }
  return finish(a, b);
}

}  // namespace

bool viasAreClose(const DbCrn& a, const DbCrn& b) {
  const int apart = distance(placeOf(a), placeOf(b));
  // One layer on which both have a shape and come too near is enough.
  return std::ranges::any_of(routingLayers, [&](int layer) {
    return hasShapeOn(a.via, layer) && hasShapeOn(b.via, layer) &&
           apart < viaRadius(a.via, layer) + viaRadius(b.via, layer) +
                       clearanceOn(layer, kViaClass, kViaClass);
  });
}

Joined joinAtVias(CleanSlot& a, CleanSlot& b) {
  for (CleanSlot* const slot : {&a, &b}) {
    if ((slot->at(slot->spanEnd).flags | slot->at(slot->join).flags) & kCornerLocked)
      return Joined::kNotClose;
    if (slot->join < slot->spanEnd) splitSegAtWindow(&slot->route, slot->spanEnd - 1);
  }
  // These indices stay valid through all attempts, because an attempt that changes a slot never
  // reports kNotClose.
  const int i = a.spanEnd, j = b.spanEnd;
  Joined result = Joined::kNotClose;
  const auto settles = [&](Joined attempt) { return (result = attempt) != Joined::kNotClose; };
  for (const auto& [ofA, ofB] : {std::pair{i, j}, {i, j - 1}, {i - 1, j}, {i - 1, j - 1}}) {
    if (settles(joinViaToVia(a, ofA, b, ofB))) return result;
  }
  // Tracks that go on side by side behind their vias take the span's end further.
  for (int ofA = i; ofA >= a.join; --ofA) {
    for (int ofB = j; ofB >= b.join; --ofB) {
      // Vias at the same place are passed over, since the two routes already coincide there.
      // Counting down makes the latest close pair win.
      if (a.place(ofA) != b.place(ofB) && settles(joinViaToVia(a, ofA, b, ofB))) return result;
    }
  }
  for (const int back : {1, 0}) {
    if (settles(joinViaToSegment(a, i - back, b, j - 1))) return result;
    // The roles are swapped here, so that a via of `b` can be joined to a track of `a`.
    if (settles(joinViaToSegment(b, j - back, a, i - 1))) return result;
  }
  return joinSegments(a, b);
}
