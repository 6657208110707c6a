// Threads the new path through placed stitch points, pushing once more where a link is not free.
#include "editor/router/shove/stitch.h"

namespace {

// Works from the path's last corner: `layer_` and `width_` are set anew by thread for the point at
// hand, and all that is added goes through extendPath. Points that cannot be linked are marked
// kUnplaced, which stitchSeg reads afterwards.
class Threader {
 public:
  Threader(Shove& shove, Stitches& stitches, DbConn& path)
      : shove_(shove), stitches_(stitches), path_(path) {}

  bool threadAll();

 private:
  DbCrn& end() { return path_.corner[lastCorner(path_)]; }
  int endLayer() const { return path_.corner[lastCorner(path_) - 1].layer; }
  bool extend(Point to, int via = 0) { return extendPath(path_, to, layer_, width_, via); }

  int endOfFreeRun(int k);
  bool isSkipped(int k);
  bool thread(const StitchPoint&, bool endsPath);
  bool link(Point to, int via, bool endsPath);
  bool linkStraight(Point from, Point to);
  std::optional<Point> elbowFor(Point from, Point to, bool endsPath);
  bool isFree(Point a, Point b) const;
  bool clearLeg(Point a, Point b);

  Shove& shove_;
  Stitches& stitches_;
  DbConn& path_;
  const Plane plane_ = stitches_.plane;
  int layer_ = plane_.layer, width_ = stitches_.width;  ///< of the link at hand
};

Point inWindow(Point p) {
  const Extents& box = UrState.innerBox;
  return {std::clamp(p.x, box.xMin, box.xMax), std::clamp(p.y, box.yMin, box.yMax)};
}

/// What lies outside the window was there before.
bool Threader::isFree(Point a, Point b) const {
  if (!mzSegInMap(a, b, layer_)) return true;
  // Only a segment along an axis keeps its line when its ends are clamped. With a window up to
  // 100, the diagonal from (80,90) to (110,120) would end at (100,100), beside its own line.
  if (a.x == b.x || a.y == b.y) a = inWindow(a), b = inWindow(b);
  return ::isFree({layer_}, a, b, width_ / 2, MzGoal.objIndex);
}

bool Threader::clearLeg(Point a, Point b) {
  if (isFree(a, b)) return true;
  // Transposed for a leg along x, because a push expects its segment to run along y. The outcome
  // of the push is not asked for; the test after it decides.
  const Plane plane{layer_, a.x != b.x};
  const Point p = plane.flip(inWindow(a)), q = plane.flip(inWindow(b));
  pushBothWays(shove_, {plane, p.x, p.y, q.y, width_ / 2, 0, kTrackClass, MzGoal.objIndex});
  return isFree(a, b);
}

// Tests again after each kind of push and stops as soon as the way is free: first around both
// ends, if ripping up is allowed, then around the middle without it.
bool Threader::linkStraight(Point from, Point to) {
  if (isFree(from, to)) return true;
  if (MzGoal.ripFail) {
    shove_.ripFallback = true;
    for (const Point at : {from, to}) pushAround(shove_, layer_, at, width_ / 2);
    shove_.ripFallback = false;
    if (isFree(from, to)) return true;
  }
  pushAround(shove_, layer_, {middle(from.x, to.x), middle(from.y, to.y)}, width_ / 2);
  return isFree(from, to);
}

std::optional<Point> Threader::elbowFor(Point from, Point to, bool endsPath) {
  const Point a = plane_.flip(from), b = plane_.flip(to);
  // In the plane, from (0,0) to (10,50), the first elbow is (0,50), along the segment and then
  // sideways; the second is (10,0), sideways first.
  Point elbows[] = {plane_.flip(Point{a.x, b.y}), plane_.flip(Point{b.x, a.y})};
  if (endsPath) std::ranges::reverse(elbows);  // a pad is entered as the wave entered it
  const auto isInside = [](Point elbow) { return elbow == inWindow(elbow); };
  // Both elbows are tried as they are before anything is pushed for either.
  for (const Point elbow : elbows) {
    if (isInside(elbow) && isFree(from, elbow) && isFree(elbow, to)) return elbow;
  }
  for (const Point elbow : elbows) {
    if (isInside(elbow) && clearLeg(from, elbow) && clearLeg(elbow, to)) return elbow;
  }
  return std::nullopt;
}

bool Threader::link(Point to, int via, bool endsPath) {
  const Point from = placeOf(end());
  if (from == to) return extend(to, via);
  const bool mayRunStraight =
      from.x == to.x || from.y == to.y ||
      (isOctilinear(from, to) && (stitches_.diagonal || diagonalsAllowed()));
  if (mayRunStraight && linkStraight(from, to)) return extend(to, via);
  // If a link along an axis was not free, its elbows fall on its own two ends, so this amounts to
  // one more push along its whole length.
  const std::optional<Point> elbow = elbowFor(from, to, endsPath);
  return elbow && extend(*elbow) && extend(to, via);
}

bool Threader::thread(const StitchPoint& point, bool endsPath) {
  layer_ = plane_.layer;
  width_ = stitches_.width;
  const Point to = plane_.flip(point.place());
  // The path can go on in this layer if it is there already, or if the via at its end reaches it.
  if (endLayer() == layer_ || hasShapeOn(end().via, layer_)) return link(to, point.via, endsPath);
  if (!point.via) return false;

  // The change of layer is still to come, at this point.
  layer_ = endLayer();
  // Up to the via the track keeps the layer and width of the path so far, and the via then makes
  // the change.
  width_ = path_.corner[lastCorner(path_) - 1].width;
  return link(to, point.via, endsPath);
}

// A point left out is no failure: the next link starts from the same end and bridges it. Vias,
// pinned points and those outside the window are kept even off the grid.
bool Threader::isSkipped(int k) {
  const StitchPoint& point = stitches_.points[k];
  const int grid = routingStep();
  return Shove::keepsToGrid() && (point.x % grid != 0 || point.y % grid != 0) && !point.via &&
         !end().via && !(point.flags & (kPinned | kOutside));
}

/// How far the points from `k` on lie in line with the path's end and can be reached in one link.
int Threader::endOfFreeRun(int k) {
  const std::vector<StitchPoint>& points = stitches_.points;
  const Point from = plane_.flip(placeOf(end()));
  // After a gap, a skipped point or a change of layer the end is not at the point before, and the
  // points are taken singly.
  if (k == 0 || from != points[k - 1].place() || endLayer() != plane_.layer) return k;
  const auto isInLine = [&](int i) {
    return i < int(points.size()) && !(points[i].flags & kUnplaced) && !isSkipped(i) &&
           (stitches_.diagonal || points[i].x == from.x);
  };
  // From an end at x = 20, points at 20, 20, 20 and 30 give the third. If the point `k` itself is
  // out of line, `k` comes back and there is no run.
  int last = k;
  while (isInLine(last) && isInLine(last + 1)) ++last;
  return last;
}

bool Threader::threadAll() {
  std::vector<StitchPoint>& points = stitches_.points;
  const int count = int(points.size());
  bool whole = true;
  for (int k = 0, triedUpTo = 0; k < count; ++k) {
    // A run that proved blocked is not tried again from its later points; up to `triedUpTo` they
    // are linked one by one.
    if (const int last = k > triedUpTo ? endOfFreeRun(k) : k; last > k) {
      triedUpTo = last;
      const Point to = plane_.flip(points[last].place());
      if (isFree(placeOf(end()), to) && extend(to, points[last].via)) {
        k = last;
        continue;
      }
    }
    StitchPoint& point = points[k];
    const Point at = plane_.flip(point.place());
    if (!(point.flags & kUnplaced) && endLayer() == 0) {  // the track begins anew, after a gap
      // Stretches the gap to this point. A gap before the first point was in the path already and
      // does not count against it; a later one does.
      whole &= extendPath(path_, at, 0, stitches_.width) && k == 0;
      if (point.via) end().via = point.via;
      // Adds a segment of no length, so that endLayer gives the right layer for the next point.
      // The via is set before this, while the corner at the end of the gap is still the last.
      whole &= extendPath(path_, at, plane_.layer, stitches_.width);
      continue;
    }
    if (!(point.flags & kUnplaced)) {
      if (isSkipped(k) || thread(point, stitches_.endsPath && k == count - 1)) continue;
      point.flags |= kUnplaced;
      if (k == 0) closeCellsAlong(placeOf(end()), at, plane_.layer);  // where points were dropped
    }
    whole = false;
    // Gaps in a row become one, as extendPath moves the end of a gap instead of adding a corner.
    extendPath(path_, at, 0, stitches_.width);
  }
  return whole;
}

/// Closes the point's row from where it started to just beyond the room that it tried.
void closeRow(const Stitches& stitches, StitchPoint point) {
  const bool forGood = point.flags & kBetweenPads;
  if (!forGood && !(point.flags & kStuckRight)) point.high += UrState.grid / 2;
  if (!forGood && !(point.flags & kStuckLeft)) point.low -= UrState.grid / 2;
  const Plane plane = stitches.plane;
  const auto cellAt = [&](int x) {
    const Cell cell = cellOf(plane.flip(Point{x, point.y}));
    return plane.flip(Point{cell.x, cell.y});
  };
  const Point start = cellAt(point.startX);
  for (const int dir : {-1, +1}) {
    // From a start in cell 10, with room from cell 8 to 12, this closes 10 down to 7 and then 11
    // to 13. The start is done once, on the way left.
    const int last = cellAt(dir > 0 ? point.high : point.low).x + dir;
    for (int x = dir > 0 ? start.x + 1 : start.x; (last - x) * dir >= 0; x += dir) {
      const Point flipped = plane.flip(Point{x, start.y});
      const Cell cell{flipped.x, flipped.y};
      if (!innerCells().holds(cell)) break;
      const uint8_t status = MazeCellGet(cell, plane.layer);
      const int code = status & kCellCodeMask;
      if (code == kCellTooTight || code == kCellObstacle || code == kCellOffMap) break;
      // A seed is overwritten only when the row is closed for good.
      if (code == kCellSeed && !forGood) break;
      MazeCellSet(cell, plane.layer,
                  (status & kCellCopperMask) | (forGood ? kCellTooTight : kCellFailed));
      // The copper cell itself is closed, keeping its copper bits, but nothing behind it.
      if (code == kCellCopper) break;
    }
  }
}

}  // namespace

// Takes the whole rectangle between the two cells and one cell around it, not just those on the
// line.
void closeCellsAlong(Point a, Point b, int layer) {
  closeCells(CellBox::between(cellOf(a), cellOf(b)).grown(1), layer,
             cellCodes(kCellSeed, kCellTooTight));
}

bool extendPath(DbConn& path, Point to, int layer, int width, int via) {
  DbCrn& end = path.corner[lastCorner(path)];
  const DbCrn& before = path.corner[lastCorner(path) - 1];
  // The path needs two corners at least, since a corner holds the layer and width of the segment
  // that leaves it. For gaps the width does not matter.
  const bool alike = before.layer == layer && (layer == 0 || before.width == width);
  if (alike && placeOf(end) == to) {
    if (!end.via) end.via = uint8_t(via);
    return true;
  }
  const bool inLine =
      layer == 0 || (before.x == end.x && end.x == to.x) || (before.y == end.y && end.y == to.y);
  // From (0,0) to (0,30), going on to (0,50) just moves the last corner, while (20,50) needs a new
  // one. A corner with a via, a held one or the end of an arc stays where it is.
  if (alike && inLine && !end.via && !isHeld(end) && !isArc(before)) {
    moveTo(end, to);
    end.via = uint8_t(via);
    return true;
  }
  end.layer = uint8_t(layer);
  end.width = width;
  if (!insertCorner(path, lastCorner(path), to)) return false;
  path.corner[lastCorner(path)].via = uint8_t(via);
  return true;
}

bool stitchSeg(Shove& shove, Stitches& stitches, DbConn& path) {
  // A path that keeps coming back is made to fail from its second segment on, and so is closed.
  const bool preventsLoop = UrState.loopPrevent;
  // With all points marked as unplaced, threading leaves nothing but a gap, and their rows are
  // closed below.
  if (preventsLoop && shove.stitchedAny) {
    for (StitchPoint& point : stitches.points) point.flags |= kUnplaced;
  }
  shove.stitchedAny = true;

  // Has to come before the closing of rows, because threading marks further points as unplaced.
  const bool whole = Threader(shove, stitches, path).threadAll();
  if (!whole && MzLevTable[stitches.plane.layer].routeEnable) {
    for (const StitchPoint& point : stitches.points) {
      if (point.flags & kUnplaced) closeRow(stitches, point);
    }
  }
  return whole;
}
