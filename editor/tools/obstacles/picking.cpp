// Picking obstacles, and the corner, segment or arc of an outline that the person means.
#include "editor/sheets/sheets.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/settings/options.h"
#include "editor/tools/common/holding.h"
#include "editor/tools/obstacles/outlines.h"
#include "messages/tools.h"
#include "zibdb/canvas.h"
#include "zibdb/exact_distances.h"

namespace tools {
namespace {

using namespace texts::obstacle_tool;

/// Calls act(id, component, placed) for every place at which an obstacle can be picked.
template <class Act>
void forEachPickable(Act act) {
  const ScratchObs placed;
  for (int id = 1; id <= boardHeader().obstacleCount; ++id) {
    const DbObs& stored = *ObsGetPtr(id);
    // Owner 0 is a free obstacle. A positive owner is taken in the library alone; a negative one
    // is the part -owner, and outside the library it needs allowCompEdits.
    if (stored.owner > 0 ? !inLibrary() : stored.owner < 0 && !prefs.allowCompEdits && !inLibrary())
      continue;
    if (Ui->tool == kDimensionTool && !(stored.flags & kObsDimension)) continue;
    if (AltGetObj(kKindObstacle, id) || !LevelIsVisible(stored.layer, 1) || !ObsPickValid(&stored))
      continue;
    const int component = stored.owner > 0 ? CompSymNext(0, stored.owner) : -stored.owner;
    // act() gets a copy that it may change, as ObsToPoly() does, and the stored obstacle stays as
    // it is.
    ObsCpy(placed.get(), &stored);
    toBoard(*placed, component);
    act(id, component, *placed);
  }
}

int nearestPiece(const DbObs& outline, int& least) {
  int nearest = 0;
  least = distance(pointer(), placeOf(outline.corner[0]));
  // Runs downwards with a strict comparison, so of two equally near pieces in the loop the higher
  // index wins; within an arc that is its centre.
  for (int i = outline.cornerCount - 2; i >= 0; --i) {
    const int away = distanceToPiece(outline, i, pointer());
    if (away < least) least = away, nearest = i;
  }
  return nearest;
}

int pickReach() { return pickRadius() * (inLibrary() ? 1 : 2); }

/// The less, the rather it is taken.
int64_t scoreOf(const DbObs& outline, int away) {
  // Each layer of difference counts as one unit: 10 away and two layers off scores 12. So between
  // obstacles at the same distance, the one closer to the current layer is taken.
  return int64_t{away} + std::abs(outline.layer - Ui->layer);
}

/// Turns the outline round where that puts the nearer end of the segment first.
void uaPickCorner(AltView& entry, DbObs& stored, DbObs& placed) {
  int away;
  int held = nearestPiece(placed, away);
  const auto toCorner = [&](int i) { return distance(pointer(), placeOf(placed.corner[i])); };
  if (isCircle(placed) || placed.cornerCount < 2) return void(entry.key2 = 0);
  if (isCentre(placed, held + 1)) ++held;
  if (isCentre(placed, held)) return void(entry.key2 = int16_t(held));
  if (toCorner(held + 1) < toCorner(held)) {
    obsReverse(stored);
    obsReverse(placed);
    // With five corners, segment 1 joins corners 1 and 2. Turned round, these are 3 and 2, so it
    // has become segment 2.
    held = placed.cornerCount - 2 - held;
  }
  const DbCrn &a = placed.corner[held], &b = placed.corner[held + 1];
  // On a segment 90 long, at d from the nearer end, 45 - d < 2d holds beyond d = 15: the outer
  // sixths mean the corner, the stretch between them the segment.
  const bool isSegment =
      distance(pointer(), {middle(a.x, b.x), middle(a.y, b.y)}) < 2.0 * toCorner(held);
  entry.key2 = int16_t(held);
  if (isSegment) entry.flags |= kAltSegmentGrabbed;
}

bool touches(DbObs& outline, const Extents& box) {
  if (!areWithin(boxOf(outline), box)) return false;
  // A box that reaches out of the extents is taken as touching without a closer look. One within
  // them may lie in the empty middle, so there the pieces are measured, with half the line width
  // allowed.
  if (!contains(boxOf(outline), box)) return true;
  ObsToPoly(&outline);
  for (const DbCrn* c = outline.corner; c + 1 < outline.corner + outline.cornerCount; ++c)
    if (DistSegRect(c->x, c->y, c[1].x, c[1].y, box.xMin, box.yMin, box.xMax, box.yMax) <=
        outline.width / 2)
      return true;
  return false;
}

AltView take(int id, int component) {
  AltView& entry = AltLoadPtr(pickRecord(kKindObstacle, id, ObsGetPtr(id)).index)->view;
  entry.turn = int16_t(component);
  const AltView taken = entry;
  if (Ui->tool == kDimensionTool) TouchSuffixSiblings(kKindObstacle, ObsGetPtr(id));
  return taken;
}

void announce(int id) {
  if (id == 0) return;
  SendProbe(kKindObstacle, id, 0, 0);
  const std::string name = messageText(kObstaclePrefix, NameStr(ObsGetPtr(id)->name));
  UStatusSetPrefix(AltGetMax() == 1 ? name.c_str() : "");
}

}  // namespace

int distanceToPiece(const DbObs& outline, int index, Point p) {
  const DbCrn* const corner = outline.corner;
  // Corner 1 is the centre and corner 0 lies on the rim: with a radius of 50, a point 80 from the
  // centre is 30 away.
  if (isCircle(outline))
    return std::abs(distance(p, placeOf(corner[1])) -
                    distance(placeOf(corner[0]), placeOf(corner[1])));
  if (isCentre(outline, index)) --index;
  if (isCentre(outline, index + 1))
    return rounded(gap(Figure::disc(p), Figure::arc(corner + index)));
  return DistPointSeg(p.x, p.y, corner[index].x, corner[index].y, corner[index + 1].x,
                      corner[index + 1].y);
}

void obsReverse(DbObs& outline) {
  const std::span corners(outline.corner, outline.cornerCount);
  std::ranges::reverse(corners);
  // An arc that is run through from its other end bends the other way.
  for (DbCrn& corner : corners) corner.flags = turnedRound(corner.flags);
}

int UaPick() {
  const int tolerance = pickReach();
  struct {
    int id = 0, component = 0;
    int64_t score = INT64_MAX;
  } best;
  forEachPickable([&](int id, int component, DbObs& placed) {
    Extents reach = boxOf(placed);
    reach.grow(tolerance);
    if (!isInside(pointer(), reach)) return;
    int away;
    nearestPiece(placed, away);
    const int64_t score = scoreOf(placed, away);
    // A filled area is hit anywhere inside, yet it competes with the distance to its edge, so a
    // line nearer to the pointer wins over the area around it.
    const bool isHit =
        score <= tolerance || (isFilledKind(placed.kind) && (ObsToPoly(&placed), true) &&
                               IntPointPoly(Ui->mouseX, Ui->mouseY, &placed));
    if (isHit && score < best.score) best = {id, component, score};
  });
  // Returns before openEdit(), so a click that hits nothing leaves the edit alone.
  if (best.id == 0) return 0;
  openEdit();
  AltView entry = take(best.id, best.component);
  const ScratchObs stored, placed;
  ObsGet(best.id, stored.get());
  // The placed copy serves for measuring on the board; the stored one goes back into the edit in
  // its own frame. uaPickCorner() turns both round together, or the held index would fit just one
  // of them.
  ObsCpy(placed.get(), stored.get());
  toBoard(*placed, best.component);
  if (Ui->tool != kDimensionTool) uaPickCorner(entry, *stored, *placed);
  AltStore(&entry, stored.get());
  announce(best.id);
  if (stored->layer != 0) WinSetLayer(stored->layer);
  Ui->movedX = Ui->movedY = 0;
  return 1;
}

int obsPickArea(bool withComponents) {
  openEdit();
  forEachPickable([=](int id, int component, DbObs& placed) {
    if ((component == 0 || withComponents) && touches(placed, dragBox())) take(id, component);
  });
  // take() needs the open edit, which is given up again if the box has caught nothing.
  closeEditIfEmpty();
  if (AltGetDepth() > 0) announce(AltGetFirst(kKindObstacle));
  return AltGetDepth() > 0;
}

}  // namespace tools

bool isOnOutline() {
  using namespace tools;
  const int tremble = pickRadius() / 4;  // some pixels
  bool isOn = false;
  forEachPickable([&](int, int, DbObs& placed) {
    int away;
    nearestPiece(placed, away);
    const int line = hasLineWidth(placed.kind) ? placed.width / 2 : 0;
    // The second test keeps to the reach that UaPick() allows, which half the width of a broad
    // line could exceed.
    isOn |= away <= line + tremble && scoreOf(placed, away) <= pickReach();
  });
  return isOn;
}
