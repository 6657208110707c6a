// Clears room for the segments of a path, one after the other, and builds the path anew through it.
#include "editor/base/host.h"
#include "editor/router/shove/stitch.h"
#include "zibdb/scratch.h"

namespace {

/// Unroutes every segment that is not free after all, and closes its cells.
bool doubleCheck(DbConn& path) {
  // A gap in the result is how the caller learns which segment failed. Every segment is still
  // checked after the first failure, so that one pass opens them all.
  bool passed = true;
  for (int i = 0; i < lastCorner(path); ++i) {
    DbCrn& corner = path.corner[i];
    const Point a = placeOf(corner), b = placeOf(path.corner[i + 1]);
    if (!carriesTracks(corner.layer) || isArcPiece(path, i)) continue;
    // A segment with an end cell outside the inner cells is not judged here and keeps its layer.
    if (!innerCells().holds(cellOf(a)) || !innerCells().holds(cellOf(b))) continue;
    if (isFree({corner.layer}, a, b, corner.width / 2, MzGoal.objIndex)) continue;
    if (DebugMode) OutFormat("doubleCheck: failed crn=%d", i);
    // Cells first, layer second: closing needs the layer that the next line wipes out.
    closeCellsAlong(a, b, corner.layer);
    corner.layer = 0;
    passed = false;
  }
  return passed;
}

// Builds the new path in cleared_ while reading the old one from path_. clear(i) appends segment i
// to the end of cleared_, so the segments must come in order. The old path is not quite constant
// meanwhile: clearUpright shifts the corner after its segment, and the next call starts from
// there. Only clearAll copies the result back.
class SegmentClearer {
 public:
  SegmentClearer(Shove& shove, DbConn& path) : shove_(shove), path_(path) {
    // The new path starts with its first corner twice, as a segment without length, so that there
    // is an end to append to. The first of the pair holds the via and flags until clearAll merges
    // the two.
    std::memcpy(&cleared_, &path, connectionSize(1));
    cleared_.corner[1] = cornerLike(path.corner[0], placeOf(path.corner[0]));
    cleared_.cornerCount = 2;
  }

  /// Replaces the path.
  void clearAll();

 private:
  Point at(int i) const { return placeOf(path_.corner[i]); }
  bool staysAsItIs(int i) const;
  bool clear(int i);
  bool copy(int i);
  bool pushFreeFixed(int i);
  bool pushFree(Point from, Point to, const DbCrn& segment);
  bool clearUpright(int i, bool transposed);
  bool clearDiagonal(int i);
  void finishEnds(int i, Stitches&);
  void spareCorners(int i, Stitches&, bool endIsPlain) const;

  Shove& shove_;
  DbConn& path_;
  DbConn cleared_;
  const int step_ = routingStep();
};

// Tells clearUpright that the corner before such a segment may not slide, because clear will copy
// the segment with its old ends. A gap, on layer 0, does not count: it can follow a corner
// anywhere.
bool SegmentClearer::staysAsItIs(int i) const {
  const int layer = path_.corner[i].layer;
  return layer != 0 && (!carriesTracks(layer) || isFixedSegment(path_, i) ||
                        !isOctilinear(at(i), at(i + 1)) || !mzSegInMap(at(i), at(i + 1), layer));
}

bool SegmentClearer::copy(int i) {
  const bool arrived = placeOf(cleared_.corner[lastCorner(cleared_)]) == at(i);
  // When the segment before ended elsewhere, a gap leads to this one's start. The last corner is
  // then replaced by both old corners, which brings their widths, vias and flags along unchanged.
  if (!arrived && !extendPath(cleared_, at(i), 0, path_.corner[i].width)) return false;
  return replaceCorners(cleared_, lastCorner(cleared_), 1, cornersOf(path_).subspan(i, 2));
}

/// For a line that cannot give way itself: a walk along it that pushes all round.
bool SegmentClearer::pushFree(Point from, Point to, const DbCrn& segment) {
  const int halfWidth = segment.width / 2, self = MzGoal.objIndex;
  if (isFree({segment.layer}, from, to, halfWidth, self)) return true;
  // Flipped so that the line runs mostly along y, which makes x the direction of pushing.
  const Plane plane{segment.layer, std::abs(to.x - from.x) > std::abs(to.y - from.y)};
  const Point start = plane.flip(from), way = wayBetween(start, plane.flip(to));
  // Each piece is at most half a grid long in y. With a grid of 10 and a way of 12 there are 12 /
  // 5 + 1 = 3 pieces, ending at 4, 8 and 12. The maximum keeps the divisor from being 0, and the
  // 64 bit type holds the products below.
  const int64_t pieces = std::abs(way.y) / std::max(UrState.grid / 2, 1) + 1;
  Point a = start;
  for (int64_t piece = 1; piece <= pieces; ++piece) {
    // Measured from the start and not from the piece before, so that rounding does not add up and
    // the last piece ends exactly at the goal.
    const Point b = moved(start, {int(way.x * piece / pieces), int(way.y * piece / pieces)});
    const Point before = std::exchange(a, b);
    // A piece that ends outside the window is passed over without counting as a failure.
    if (!isInside(plane.flip(b), UrState.innerBox) || isFree(plane, before, b, halfWidth, self))
      continue;
    pushBothWays(shove_, {plane, b.x, before.y, b.y, halfWidth, 0, kTrackClass, self});
    // Sideways pushing leaves what sits beyond the ends of the piece, so each end is pushed clear
    // in all four directions, but only while the piece is still blocked.
    for (const Point end : {before, b}) {
      if (!isFree(plane, before, b, halfWidth, self))
        pushAround(shove_, plane.layer, plane.flip(end), halfWidth);
    }
    if (!isFree(plane, before, b, halfWidth, self)) return false;
  }
  return true;
}

bool SegmentClearer::pushFreeFixed(int i) {
  const DbCrn* const corner = path_.corner + i;
  if (isArc(corner[0])) return true;  // with the arc's first half
  if (!startsArc(path_, i)) return pushFree(at(i), at(i + 1), *corner);

  const GeoArc arc = connArcGet(path_, i);
  ScratchObs chords;
  DecomposeArc(&arc, chords.get());
  // The arc is cleared chord by chord, each as a straight line with the width and layer of the
  // arc's corner.
  for (int k = 0; k + 1 < chords->cornerCount; ++k) {
    if (!pushFree(placeOf(chords->corner[k]), placeOf(chords->corner[k + 1]), *corner))
      return false;
  }
  return true;
}

/// Tells the points which of them lie outside the window or must stay, and gives them their vias.
void SegmentClearer::finishEnds(int i, Stitches& stitches) {
  for (StitchPoint& point : stitches.points) {
    if (!isInside(stitches.plane.flip(point.place()), UrState.innerBox)) point.flags |= kOutside;
  }
  const DbCrn& end = cleared_.corner[lastCorner(cleared_)];
  // A via that already stands at the end of the new path is not given again. For the first segment
  // it waits in the doubled first corner, and clearAll hands it on.
  const bool viaIsSet = i == 0 || end.via != 0;
  if (!viaIsSet) stitches.points.front().via = path_.corner[i].via;
  if (i == 0) stitches.points.front().flags |= kPinned;
  stitches.endsPath = i + 1 == lastCorner(path_);
}

/// The wave turns right in front of copper that lies across its way, where no point finds room by
/// sliding or pushing sideways. The points near a plain corner need not be reached.
void SegmentClearer::spareCorners(int i, Stitches& stitches, bool endIsPlain) const {
  const Plane plane = stitches.plane;
  // Measured along the segment only. With a width of 10, a clearance of 8 and a grid of 25, the
  // points less than 43 from the corner are counted.
  const int reach =
      stitches.width + clearanceOn(plane.layer, kTrackClass, kTrackClass) + UrState.grid;
  const auto countNear = [&](int corner) {
    return int(std::ranges::count_if(stitches.points, [&](const StitchPoint& point) {
      return std::abs(point.y - plane.flip(at(corner)).y) < reach;
    }));
  };
  const DbCrn& start = path_.corner[i];
  // The start is plain only when the segment before lies on the same layer and neither a via nor a
  // hold ties the corner down.
  if (i > 0 && path_.corner[i - 1].layer == plane.layer && !start.via && !isHeld(start))
    stitches.spareAtStart = countNear(i);
  if (endIsPlain) stitches.spareAtEnd = countNear(i + 1);
}

/// A level segment is upright when transposed.
bool SegmentClearer::clearUpright(int i, bool transposed) {
  DbCrn& next = path_.corner[i + 1];
  Stitches stitches{{path_.corner[i].layer, transposed}, path_.corner[i].width, {}};
  const Plane plane = stitches.plane;
  const Point from = plane.flip(at(i)), to = plane.flip(at(i + 1));
  const Extents window = plane.flip(UrState.innerBox);
  const int dir = to.y < from.y ? -1 : +1;
  // A start outside the window is followed by points from the window's edge on, so none are made
  // for the stretch beyond it.
  const int firstY = std::clamp(from.y, window.yMin, window.yMax);

  std::vector<StitchPoint>& points = stitches.points;
  points.push_back({from.x, from.y});
  // Points lie on multiples of the step, strictly past the start. From 12 up to 25 with a step of
  // 5 they are 15, 20 and 25; from 12 down to 3 they are 10 and 5, and the end is added below if
  // it is needed.
  for (int y = dir > 0 ? roundedDown(firstY, step_) + step_ : roundedUp(firstY, step_) - step_;
       (to.y - y) * dir >= 0 && y > window.yMin && y < window.yMax; y += dir * step_)
    points.push_back({from.x, y});

  // A plain corner in a lane is left out: the next segment begins where it finds room.
  const bool isLast = i + 1 == lastCorner(path_);
  const bool endIsFixed = isLast || isHeld(next) || staysAsItIs(i + 1);
  // True for a gap or a segment at right angles. A diagonal must not count, since shifting its
  // first corner sideways would bend it. Testing isLast first keeps at(i + 2) within the path.
  const bool turns = !isLast && (next.layer == 0 || plane.flip(at(i + 2)).y == to.y);
  if (points.back().y != to.y && (endIsFixed || next.via || !turns || !isInside(to, window)))
    points.push_back({to.x, to.y});
  finishEnds(i, stitches);
  if (next.via) points.back().via = next.via;
  if (endIsFixed) points.back().flags |= kPinned;
  spareCorners(i, stitches, turns && !endIsFixed && !next.via);

  // What lies off the half grid is a way into a pad, or copper that the path shares.
  const bool snap = i > 0 && !isLast && isOnHalfGrid(from.x);
  const bool placed = placeStitches(shove_, stitches, snap);
  // The corner takes the x where the last point found room but keeps its y, so it slides along the
  // next segment, which stays straight.
  if (turns && !endIsFixed) moveTo(next, plane.flip(Point{points.back().x, to.y}));
  // Stitching comes first in the condition so that the segment is laid even when a point found no
  // place.
  return stitchSeg(shove_, stitches, cleared_) && placed;
}

// The points step along both axes at once and go straight to stitchSeg, without placeStitches.
// From (0, 0) to (12, -12) with a step of 5 they are (0, 0), (5, -5), (10, -10) and the end, which
// is pinned.
bool SegmentClearer::clearDiagonal(int i) {
  Stitches stitches{{path_.corner[i].layer}, path_.corner[i].width, {}, true};
  const Point from = at(i), way = wayBetween(from, at(i + 1));
  for (int gone = 0; gone < std::abs(way.x); gone += step_)
    stitches.points.push_back({from.x + signOf(way.x) * gone, from.y + signOf(way.y) * gone});
  stitches.points.push_back({at(i + 1).x, at(i + 1).y});
  finishEnds(i, stitches);
  stitches.points.back().via = path_.corner[i + 1].via;
  stitches.points.back().flags |= kPinned;
  return stitchSeg(shove_, stitches, cleared_);
}

bool SegmentClearer::clear(int i) {
  const DbCrn &corner = path_.corner[i], &next = path_.corner[i + 1];
  if (corner.layer == 0) {
    if (!extendPath(cleared_, at(i + 1), 0, corner.width, next.via)) return false;
    cleared_.corner[lastCorner(cleared_)].flags = next.flags;
    return true;
  }
  // After a failure the rest is copied without pushing, unless attempts are limited.
  if (!carriesTracks(corner.layer) || (shove_.failed && !MzGoal.limitAttempts)) return copy(i);
  if (isFixedSegment(path_, i)) {
    const bool free = pushFreeFixed(i);
    // Copying comes first, so that a fixed segment stays in the path even when its surroundings
    // did not give way.
    return copy(i) && free;
  }
  if (!mzSegInMap(at(i), at(i + 1), corner.layer)) return copy(i);
  if (corner.x == next.x || corner.y == next.y) return clearUpright(i, corner.x != next.x);
  if (isOctilinear(at(i), at(i + 1))) return clearDiagonal(i);

  if (isFree({corner.layer}, at(i), at(i + 1), corner.width / 2, MzGoal.objIndex)) return copy(i);
  // A segment at an odd angle is never pushed for. Blocked, it is not appended at all, and a later
  // copy or the end of clearAll bridges the hole with a gap.
  closeCellsAlong(at(i), at(i + 1), corner.layer);
  return false;
}

void SegmentClearer::clearAll() {
  const int last = lastCorner(path_);
  for (int i = 0; i < last; ++i) {
    if (host::interrupted()) break;
    // Brought up to date before every segment, so it holds what is laid so far while segment i
    // pushes.
    ConnCpy(&shove_.built, &cleared_);
    if (!clear(i)) shove_.failed = true;
    DbCrn& end = cleared_.corner[lastCorner(cleared_)];
    // The lock belongs to a place, so it is dropped where the path no longer ends at the old
    // corner.
    if (placeOf(end) == at(i + 1)) end.flags |= path_.corner[i + 1].flags & kCornerLocked;
  }
  // Also reached after an interruption: the remainder becomes one gap to the old end, or, without
  // room for another corner, the last one is moved there.
  if (placeOf(cleared_.corner[lastCorner(cleared_)]) != at(last)) {
    OutStr("ClearSeg: failed last crn");
    if (!extendPath(cleared_, at(last), 0, path_.corner[last - 1].width))
      moveTo(cleared_.corner[lastCorner(cleared_)], at(last));
    shove_.failed = true;
  }
  cleared_.corner[lastCorner(cleared_)].layer = 0;
  if (placeOf(cleared_.corner[1]) == at(0) && cleared_.cornerCount > 2 && !cleared_.corner[1].via) {
    cleared_.corner[1].via = cleared_.corner[0].via;  // the corner that it was begun with
    cleared_.corner[1].flags |= cleared_.corner[0].flags;
    eraseCorners(cleared_, 0);
  }
  reduceRoute(&cleared_);
  ConnCpy(&path_, &cleared_);
}

}  // namespace

bool ClearSeg(Shove& shove, DbConn& path) {
  ConnCpy(&shove.reference, &path);
  // Taken before clearAll overwrites the path; with width 0 the copy keeps only the course of the
  // old route.
  for (int i = 0; i < path.cornerCount; ++i) shove.reference.corner[i].width = 0;
  SegmentClearer(shove, path).clearAll();
  if ((!shove.failed || MzGoal.nearestFlag) && !doubleCheck(path)) {
    OutStr("ClearSeg: FAILED doubleCheck");
    shove.failed = true;
  }
  // Must follow the checks, as it turns any failure found by them into success. The path has been
  // replaced in either case.
  if (Shove::takesAnything()) shove.failed = false;
  return !shove.failed;
}
