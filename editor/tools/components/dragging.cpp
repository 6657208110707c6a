// Picked components follow the pointer, with their connections or, in the place window, with the
// ratsnest of their nets.
#include <optional>

#include "editor/base/still_hand.h"
#include "editor/checks/checks.h"
#include "editor/edits/component_edits.h"
#include "editor/edits/edited_connections.h"
#include "editor/edits/pour_fills.h"
#include "editor/placer/placer.h"
#include "editor/tools/common/session.h"
#include "messages/tools.h"

using namespace tools;

namespace {

using namespace texts::dragging;

// The line resources are freed after each drawing, so a caller needs to keep nothing but the
// pairs.
void drawPairs(const PairList& pairs, int mode) {
  DrawPairLines(&pairs, mode);
  PairLinesFree();
}

// Drawing the same pairs again in the mode that put them there takes them off, so `dragPairs` must
// still hold what was drawn. The flag falls with the test, and a second call draws nothing.
void hideDragPairs() {
  if (std::exchange(placeEdit.linesDrawn, false)) drawPairs(placeEdit.dragPairs, kDrawGhost);
}

/// With its first step a clicked part goes onto the grid, and a cluster to the pointer. Several
/// parts keep their distances.
Point firstStepOf(const DbComp& component, const AltView& entry) {
  // The remainder has the sign of the value, so a part goes to the grid line nearer to zero: with
  // a grid of 25, 1030 steps by -5 to 1025, and -1030 by +5 to -1025. A grid of 0 gives no step
  // instead of a division by zero.
  const auto rest = [](int value, int grid) { return grid > 0 ? value % grid : 0; };
  if (component.cluster != 0) return wayBetween({component.x, component.y}, placeEdit.dragLast);
  if (!(entry.flags & kAltJustPicked) || placeEdit.pickCount > 1) return {};
  return {-rest(component.x, Ui->gridX), -rest(component.y, Ui->gridY)};
}

// Works once per pick, as it empties `pickedAt`; UpGoBack() sets that again.
void leavePlace() {
  if (!std::exchange(placeEdit.pickedAt, {})) return;
  changeSelected<DbComp>(kKindComponent, [](DbComp& component, const AltView& entry) {
    const Point step = firstStepOf(component, entry);
    // try_emplace() keeps a step that is already noted. So parts that went back set out with the
    // same first step again, and UpGoBack() can subtract exactly what was added.
    moveComponent(component, placeEdit.firstSteps.try_emplace(entry.id, step).first->second);
  });
  // The pairs are selected anew for where the parts are now, so the way that PairDrag() gets must
  // start here, too.
  placeEdit.dragOrigin = placeEdit.dragLast;
  refreshPairs();
}

/// Parts that have been back in their place may be turned, or on the other side. Their tracks are
/// led to them anew from where the board has them, as after that change there, whatever their way
/// was.
void leadTracksAnew() {
  // Where nets were joined anew meanwhile, the board has other ones.
  const std::vector<AltView> tracks = editEntries(kKindConnection);
  // Such entries no longer match a stored connection, so reloading by id would lose or confuse
  // them. They are repaired as they stand.
  if (std::ranges::any_of(tracks, [](const AltView& entry) {
        return isNew(entry) || entry.flags & (int{kAltDeleted} | kAltLoaded | kAltRejoined);
      }))
    return UcConnAltRepair();
  // Overwrites the edited track with the stored one.
  changeSelected<DbConn>(kKindConnection, [](DbConn& connection, const AltView& entry) {
    ConnGet(entry.id, &connection);
  });
  changeSelected<DbComp>(kKindComponent, [](const DbComp& component, AltView& entry) {
    const DbComp& stored = *CompGetPtr(entry.id);
    if ((component.flags ^ stored.flags) & kCompBottom) return;
    // A part turned and then turned back has a difference of 0 and gets no flag.
    entry.turn = int16_t(normalisedAngle(component.rotation - stored.rotation));
    if (entry.turn != 0) entry.flags |= kAltTurned;
  });
  UcConnAltRepair();
  // The turn is meant for the one repair above. Left standing, it would still be there at the next
  // step of the drag.
  changeSelected<DbComp>(kKindComponent, [](const DbComp&, AltView& entry) {
    entry.flags &= ~kAltTurned;
    entry.turn = 0;
  });
}

/// Lets the components catch up with the pointer; how far they went.
Point follow() {
  // When the parts are not behind, `to` is `dragLast` and the step comes out as zero.
  const bool goes = isBehindPointer();
  const Point to = goes ? snapped() : placeEdit.dragLast;
  // Both ends are rounded before the subtraction, so a step is a whole number of grid units. With
  // a grid of 25 and the datum at 0, going from 30 to 70 means from 25 to 75, a step of 50 and not
  // 40.
  const Point step = wayBetween(onToolGrid(placeEdit.dragLast), onToolGrid(to));
  // beginChange() has to come before the first movement: it returns early once the edit differs
  // from the board, and connections and locks would stay as they were. A part that is still in its
  // place may leave it even with a zero step, because its first step can differ from zero.
  if (isFollowing() && goes && (placeEdit.pickedAt || step != Point{})) beginChange(), leavePlace();
  placeEdit.dragLast = to;
  // The origin slides along with the pointer, so the distance between it and `dragLast` stays the
  // same and the pairs are not stretched.
  if (!isFollowing()) {
    placeEdit.dragOrigin = moved(placeEdit.dragOrigin, step);
    return {};
  }
  AltInvalidatePours(0);
  placeEdit.followed = moved(placeEdit.followed, step);
  placeEdit.carried = moved(placeEdit.carried, step);
  changeSelected<DbComp>(
      kKindComponent, [=](DbComp& component, const AltView&) { moveComponent(component, step); });
  if (Ui->kind != kPlaceWindow) placeEdit.wentBack ? leadTracksAnew() : UcConnAltRepair();
  return step;
}

/// But for the locks that their first step has taken off.
bool areAsStored() {
  // Compares whole records byte by byte. The lock bit is put back into the copy first, since
  // beginChange() clears it and it would count as a difference.
  return std::ranges::all_of(editEntries(kKindComponent), [](const AltView& entry) {
    if (!(entry.flags & kAltPicked)) return true;
    const DbComp& stored = *CompGetPtr(entry.id);
    DbComp now = recordOf<DbComp>(entry);
    now.flags |= stored.flags & kCompLocked;
    return std::memcmp(&now, &stored, sizeof now) == 0;
  });
}

// Puts the starts of the pairs on a circle of half the radius. With 4 pairs and a radius of 100
// the first moves by (50, 0), the second by (0, -50). With no pairs the loop does not run, so
// nothing is divided by 0.
void spreadAroundCluster(PairList& pairs, int radius) {
  for (int i = 0; i < pairs.count; ++i) {
    const double angle = 2 * std::numbers::pi * (i + 1) / pairs.count;
    pairs.pair[i].fromX += truncated(radius / 2 * std::sin(angle));
    pairs.pair[i].fromY += truncated(radius / 2 * std::cos(angle));
  }
}

// ---------------------------------------------------------------- what comes along

bool isFullyRouted(const DbConn& connection) {
  return std::ranges::all_of(segmentsOf(connection), [](const DbCrn& c) { return c.layer != 0; });
}

/// Asks once whether free vias at the far ends of tracks are to move too.
class ViaCompany {
 public:
  // A corner carries the layer of the segment that starts there, so with 4 corners the last
  // segment is that of corner[2]. An end whose segment has layer 0 is not routed, and its via is
  // not offered.
  void offerEndsOf(const DbConn& connection) {
    if (connection.cornerCount < 2) return;
    if (connection.corner[0].layer != 0) offer(connection.fromComp, connection);
    if (connection.corner[connection.cornerCount - 2].layer != 0)
      offer(connection.toComp, connection);
  }

 private:
  void offer(int id, const DbConn& connection) {
    if (!FrViaIsFreeVia(id, kFreeViaOrTestPoint) || AltGetObj(kKindComponent, id)) return;
    // While parts already follow the pointer there is no question, and the vias are taken. The
    // answer holds as long as this object, which is one call of AltAddCompConns().
    if (!wanted_) wanted_ = isFollowing() || UAskYesNo(LangStr(kIncludeVias));
    if (!*wanted_) return;
    // The via's other connections join the edit even if the via itself then stays, because its
    // track is not routed throughout or it remains locked.
    for (int other = ConnCompFirst(id); other != 0; other = ConnCompNext(id, other))
      addConnectionToEdit(other);
    const DbComp& via = *CompGetPtr(id);
    if (isFullyRouted(connection) && (!(via.flags & kCompLocked) || unlocks()))
      pickRecord(kKindComponent, id, &via, 0);
  }

  bool unlocks() {
    if (!unlocks_) unlocks_ = UAskYesNo(LangStr(kUnlockVias));
    return *unlocks_;
  }

  std::optional<bool> wanted_, unlocks_;
};

}  // namespace

Point onToolGrid(Point p) {
  // Rounds to the grid that runs through the datum. With a datum of 1010 and a grid of 25 the
  // lines lie at 10, 35, 60, so 70 goes to 60. The double and the 64-bit product keep extreme
  // coordinates from overflowing before they are clamped. A grid of 0 leaves the value alone.
  const auto nearest = [](int value, int datum, int grid) {
    if (grid <= 0) return value;
    const int first = datum % grid;
    return clamped(int64_t{rounded((double(value) - first) / grid)} * grid + first);
  };
  return {nearest(p.x, boardHeader().datumX, Ui->gridX),
          nearest(p.y, boardHeader().datumY, Ui->gridY)};
}

// Expects the picked components to be in the edit already, as refreshPairs() counts them. It also
// empties `pickedAt`, so a caller that wants the parts to rest at first must set that afterwards.
void UpStartDrag() {
  if (!UpInit()) return cancelToolEdit();
  placeEdit.dragOrigin = placeEdit.dragLast = snapped();
  placeEdit.pickedAt = {};
  placeEdit.followed = {};
  placeEdit.firstSteps.clear();
  placeEdit.wentBack = false;
  placeEdit.dragPairs.count = 0;  // until they are drawn
  Ui->movedX = Ui->movedY = 0;
  refreshPairs();
  USetCursor(kCursorCommand);
}

void UpGoBack() {
  placeEdit.dragLast = snapped();
  const Point way = std::exchange(placeEdit.followed, {});
  // Parts that have not left their place, or had no first step, need no way back unless they have
  // followed the pointer.
  const bool isThere = placeEdit.pickedAt || placeEdit.firstSteps.empty();
  if (!isFollowing() || (way == Point{} && isThere)) return;
  AltInvalidatePours(0);
  // Undoes the common way and each part's own first step together: after (50, 0) and a first step
  // of (-5, -5) the part moves by (-45, 5).
  changeSelected<DbComp>(kKindComponent, [=](DbComp& component, const AltView& entry) {
    moveComponent(component, wayBetween(moved(way, placeEdit.firstSteps[entry.id]), {}));
  });
  if (areAsStored()) pickAnew();  // without the free vias that came along
  if (Ui->kind != kPlaceWindow) AltAddCompConns(0), leadTracksAnew();
  // The parts now rest as after a click, until the pointer leaves this spot.
  if (!placeEdit.firstSteps.empty()) placeEdit.pickedAt = pointer();
  placeEdit.dragOrigin = placeEdit.dragLast;
  placeEdit.wentBack = true;
  refreshPairs();
}

bool isBehindPointer() {
  if (!placeEdit.pickedAt) return snapped() != placeEdit.dragLast;
  if (isStillAt(*placeEdit.pickedAt)) return false;
  // An unchanged grid point is not enough to say no: a part that was picked off the grid still has
  // its first step to make.
  return snapped() != placeEdit.dragLast ||
         std::ranges::any_of(editEntries(kKindComponent), [](const AltView& entry) {
           return isSelected(entry) && firstStepOf(recordOf<DbComp>(entry), entry) != Point{};
         });
}

// The next step is measured from `dragLast`, so setting it to the part's origin brings that origin
// to the pointer. With several parts there is no single origin to hold.
void UpHoldByOrigin() {
  if (AltGetDepth() == 0 || placeEdit.pickCount != 1) return;
  const DbComp& held = latestComp(AltGetFirst(kKindComponent));
  placeEdit.dragLast = {held.x, held.y};
}

void AltAddCompConns(int withVias) {
  const bool offersVias = withVias && prefs.moveFreeVias && Ui && Ui->toolFlags == 0;
  // While this stands, drawRemainder() hides what is drawn and returns, so nothing moves between
  // two additions.
  const PictureHold hold;
  ViaCompany vias;
  for (const AltView& entry : editEntries(kKindComponent)) {
    if (!KindIdValid(kKindComponent, entry.id)) continue;
    for (int id = ConnCompFirst(entry.id); id != 0; id = ConnCompNext(entry.id, id)) {
      const bool isHeld = AltGetObj(kKindConnection, id) != 0;
      if (!isHeld) addConnectionToEdit(id);
      // Connections that the edit already holds are offered again during a drag, as their vias may
      // not have come along yet.
      if (offersVias && (!isHeld || isFollowing())) vias.offerEndsOf(*ConnGetPtr(id));
    }
  }
}

void beginChange() {
  if (!editChangesNothing()) return;
  if (isFollowing() && Ui->kind != kPlaceWindow) AltAddCompConns(1);
  changeSelected<DbComp>(
      kKindComponent, [](DbComp& component, const AltView&) { component.flags &= ~kCompLocked; });
}

// The order matters: the old picture goes while the parts are still where it was drawn, then they
// move, then the new one is drawn. The hiding also precedes the early returns, so no lines are
// left behind.
void drawRemainder(int mode) {
  hideEdit();
  hideDragPairs();
  if (AltGetDepth() == 0 || PictureHold::isHeld()) return;
  drcEndTrial();
  if (mode == kDragHide) return;
  const Point step = follow();
  showEdit();
  if (prefs.allowDrcErrors) drcAfterEdit(isFollowing(), isFollowing());
  if (Ui->kind != kPlaceWindow) return;
  const Point total = wayBetween(onToolGrid(placeEdit.dragOrigin), onToolGrid(placeEdit.dragLast));
  PairDrag(total, step, placeEdit.allPairs, &placeEdit.dragPairs);
  drawPairs(placeEdit.dragPairs, kDrawGhost);
  placeEdit.linesDrawn = true;
}

// The ratsnest of the whole board is taken off before follow() moves the parts.
void eraseDragLines(int mode) {
  if (Ui->kind == kPlaceWindow && placeEdit.ratsnestShown) PlaceRatsnestToggle(kDrawGhost);
  drawRemainder(mode);
}

void PlaceRatsnestToggle(int drawMode) {
  static std::vector<RatsnestPair> drawn;  // they go as they came, whatever has moved since
  const auto list = std::make_unique<PairList>();
  if (!placeEdit.ratsnestShown) {
    drawn.clear();
    PairInit();
    for (int id = 1; id <= boardHeader().componentCount; ++id) {
      const DbComp& component = latestComp(id);
      // The head, whose `cluster` is its own id, stands for all members.
      if (component.cluster != 0 && component.cluster != id) continue;
      PairCollect(id, list.get(), 0);
      if (component.cluster != 0) spreadAroundCluster(*list, component.clusterRadius);
      drawn.insert(drawn.end(), list->pair, list->pair + list->count);
    }
  }
  // A PairList holds at most kMaxPairs, so one pair more than that makes a second round with a
  // count of 1. When hiding, the list serves as nothing but this buffer.
  for (size_t first = 0; first < drawn.size(); first += kMaxPairs) {
    list->count = int16_t(std::min<size_t>(kMaxPairs, drawn.size() - first));
    std::copy_n(drawn.begin() + first, list->count, list->pair);
    DrawPairLines(list.get(), drawMode);
  }
  PairLinesFree();
  placeEdit.ratsnestShown = !placeEdit.ratsnestShown;
}

int dragLineCount() { return placeEdit.dragPairs.count; }

// The index must be below dragLineCount(); it is not checked. A pair without a coordinate at
// either end gives an empty line.
DragLine dragLine(int index) {
  const RatsnestPair& pair = placeEdit.dragPairs.pair[index];
  if (pair.fromX == kNoCoordinate || pair.toX == kNoCoordinate) return {};
  return {pair.fromX, pair.fromY, pair.toX, pair.toY};
}
