/*
 * Finds the coordinate that a dimension's point takes over, and the edge of the board beside which
 * the point lies. dimSnap offers pads and outline corners to a Nearest, which keeps the best one
 * in view, and stores that one in `target` for the ghost mark. The snap hides the mark, and it is
 * dimShowTarget that brings it back. The zone decides which of the two coordinates is replaced.
 */
#include "editor/tools/dimensions/snapping.h"

#include <optional>

#include "editor/tools/common/session.h"
#include "messages/tools.h"
#include "zibdb/pin.h"

using namespace tools;

namespace {

using namespace texts::snapping;

bool missesOutline = false;
std::optional<Point> target;
Ghost targetMark([] {
  if (target) DrawTargetMark(target->x, target->y, kDrawGhost, kMarkCentre);
});

std::vector<const DbObs*> boardOutlines() {
  std::vector<const DbObs*> outlines;
  for (int id = ObsBoardFirst(); id != 0; id = ObsNext(id))
    if (ObsGetPtr(id)->kind == kObsBoardOutline) outlines.push_back(ObsGetPtr(id));
  return outlines;
}

/// The nearest of the points in view: by the measured coordinate first, then by the other.
class Nearest {
 public:
  Nearest(Point p, Zone zone) : p_(p), measuresX_(zone == kAbove || zone == kBelow) {}

  void offer(Point candidate) {
    // The comparison is strict, so of two equal candidates the earlier one stays. Pads are offered
    // before corners and win such a tie.
    if (isInside(candidate, view_) && (!best || rank(candidate) < rank(*best))) best = candidate;
  }
  // For p = (100, 50) above the board and a best point of (120, 900) the result is (120, 50).
  // Without a candidate p comes back unchanged.
  Point snapped() const {
    return !best ? p_ : measuresX_ ? Point{best->x, p_.y} : Point{p_.x, best->y};
  }

  std::optional<Point> best;

 private:
  std::pair<int64_t, int64_t> rank(Point c) const {
    // Widened before subtracting, since the difference of two far coordinates may not fit an int.
    const int64_t dx = std::abs(int64_t{c.x} - p_.x), dy = std::abs(int64_t{c.y} - p_.y);
    return measuresX_ ? std::pair{dx, dy} : std::pair{dy, dx};
  }

  const Point p_;
  const bool measuresX_;
  const Extents view_ = visibleArea();
};

void dimSnapPad(Nearest& nearest) {
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    if (!areWithin(boxOf(*CompGetPtr(id)), visibleArea())) continue;
    for (int pad = 1; pad <= padCountOf(*CompGetPtr(id)); ++pad)
      nearest.offer(placeOf(Pin{id, pad}));
  }
}

void dimSnapOutline(Nearest& nearest) {
  const std::vector<const DbObs*> outlines = boardOutlines();
  if (outlines.empty()) {
    if (!std::exchange(missesOutline, true)) UMessage(LangStr(kNoOutline));
    return;
  }
  // The corners come from the first outline alone, whereas dimZoneOf takes the box around all of
  // them.
  for (const DbCrn& corner : std::span(outlines[0]->corner, outlines[0]->cornerCount))
    if (!isArc(corner)) nearest.offer(placeOf(corner));
}

}  // namespace

Zone dimZoneOf(Point p, Zone& memory) {
  Extents board;
  for (const DbObs* outline : boardOutlines()) include(board, boxOf(*outline));
  if (isEmpty(board)) board.add({});
  const int column = 1 + (p.x >= board.xMin) + (p.x > board.xMax);
  const int row = (p.y <= board.yMax) + (p.y < board.yMin);
  // Rows count 0 to 2 from beyond yMax downwards, columns 1 to 3 from left to right. The even keys
  // are the four sides: 2 beyond yMax, 4 left, 6 right, 8 below yMin. The odd ones are the corners
  // and the inside (5), where `memory` stays as it was. The values of Zone have to match these
  // keys.
  if (const int key = 3 * row + column; key % 2 == 0) memory = Zone(key);
  return memory;
}

Point dimSnap(Point p, Zone zone) {
  Nearest nearest(p, zone);
  if (prefs.snapToPadDimension) dimSnapPad(nearest);
  if (prefs.snapToBrdoutDimension) dimSnapOutline(nearest);
  // Must come before `target` changes, because the mark is drawn from it.
  targetMark.hide();
  target = nearest.best;
  return nearest.snapped();
}

void dimForgetMissingOutline() { missesOutline = false; }

void dimShowTarget() { targetMark.show(); }
void dimHideTarget() { targetMark.hide(); }
