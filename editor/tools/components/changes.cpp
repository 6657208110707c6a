// What can be done to picked components without putting them down.
#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/component_edits.h"
#include "editor/edits/connection_corners.h"
#include "editor/placer/placer.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/tools/common/session.h"
#include "messages/tools.h"
#include "zibdb/lengths.h"
#include "zibdb/mirror.h"
#include "zibdb/pin.h"
#include "zibdb/placed_pads.h"

using namespace tools;

namespace {

using namespace texts::component_edits;
using texts::tools::kNoComponentPicked;

// A cluster's head carries its own id in cluster, because recalcCluster writes it there too; so
// the head does not stand alone any more than its members do.
bool standsAlone(const DbComp& component) {
  return !(component.flags & kCompNotPlaced) && component.cluster == 0;
}

/// Around the pad centres of a component; without pads, around all of it.
Extents padBox(int id, const DbComp& component) {
  Extents box;
  const int pads = padCountOf(component);
  if (pads == 0) include(box, boxOf(component));
  for (int pad = 1; pad <= pads; ++pad) box.add(placeOf(Pin{id, pad}));
  return box;
}

/// Around the pad centres of the selection; with `all` also of clusters and unplaced components.
Extents padBox(bool all) {
  // Stays empty, in the sense of isEmpty, when no entry qualifies. UpRotate relies on that to tell
  // whether there is anything to turn and which components to measure by.
  Extents box;
  for (const AltView& entry : editEntries(kKindComponent)) {
    const DbComp& component = recordOf<DbComp>(entry);
    if (isSelected(entry) && (all || standsAlone(component)))
      include(box, padBox(entry.id, component));
  }
  return box;
}

bool showsConnections() { return Ui->kind == kDesignWindow || Ui->kind == kRouteWindow; }

/// The ratsnest is taken from where the components are now.
void restartRatsnest() {
  placeEdit.dragOrigin = placeEdit.dragLast;
  refreshPairs();
}

/// About the middle of its pads, which stay where they were; a second time brings all back.
void mirror(int id) {
  DbComp component = latestComp(id);
  CompExtentsFromAlt(id, &component);
  const Extents box = padBox(id, component);
  const ScratchSym footprint;
  if (!isFreeVia(component) && component.footprint != 0) {
    AltGet(kKindFootprint, component.footprint, footprint.get());
    // Asked before MirrorComp changes anything, so a refused component stays as it is, and
    // UpMirror still goes on to the next one.
    if (!canMirror(*footprint)) return refuse(kNoRoomForPadstacks);
    MirrorComp(id, 1);
    // MirrorComp works by id on the edit, so the copies of the component and its footprint read
    // above are out of date and are fetched again.
    component = latestComp(id);
    AltGet(kKindFootprint, component.footprint, footprint.get());
    if (inLibrary()) component.name = footprint->name;
    // This amounts to xMin + xMax - x, the origin reflected in the middle of the old pad box. With
    // pads from 100 to 300 and the origin at 150, it adds -50 and 150 and gives 250: 50 left of
    // the middle becomes 50 right of it.
    component.x += (box.xMin - component.x) + (box.xMax - component.x);
  }
  CompExtentsFromAlt(id, &component);
  putInEdit(kKindComponent, id, &component, 0);
}

/// In the edit, and meant by what is done there.
bool isHeld(int id) {
  // ViasAside puts kAltContext on free vias that have come along, so these are not drawn into a
  // cluster although they are in the edit.
  const int entry = AltGetObj(kKindComponent, id);
  return entry != 0 && !(AltLoadPtr(entry)->view.flags & kAltContext);
}

/// Calls change(component) for those of the edit and the members of their clusters, and puts them.
template <class Change>
void changeWithMembers(Change change) {
  // The ids are gathered before anything is put. A put brings members into the edit and the change
  // may rewrite cluster, and both are what the test below reads.
  std::vector<int> ids;
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const int head = latestComp(id).cluster;
    if (isHeld(id) || (head != 0 && isHeld(head))) ids.push_back(id);
  }
  for (const int id : ids) {
    DbComp component = latestComp(id);
    change(component);
    putInEdit(kKindComponent, id, &component, 0);
  }
}

}  // namespace

// Turns the selection by one step as a group, in two passes: first every origin goes round the
// pivot, then the group is moved back so that its reference point, the centre or the lower corner
// of the pad box, is where it was. Does nothing when the selection is empty.
void UpRotate(int aboutCentre) {
  // Components that stand alone set the pivot if there are any, and then they alone are moved
  // back. Otherwise clusters and unplaced components are measured and moved as well.
  const bool takesAll = isEmpty(padBox(false));
  const auto reference = [=] {
    const Extents box = padBox(takesAll);
    return aboutCentre ? centreOf(box) : Point{box.xMin, box.yMin};
  };
  if (isEmpty(padBox(true))) return;
  EditLevel step;
  const Point pivot = reference();
  changeSelected<DbComp>(kKindComponent, [&](DbComp& component, AltView& entry) {
    const int rotation = NextRotation(component.rotation);
    // The entry keeps the turn relative to the old rotation, normalised because the difference
    // turns negative when the rotation passes the full circle.
    entry.turn = int16_t(normalisedAngle(rotation - component.rotation));
    entry.flags |= kAltTurned;
    const Point origin = turnedAbout({component.x, component.y}, pivot, NextRotation(0));
    component.x = origin.x, component.y = origin.y;
    // A free via goes round with the group but keeps rotation 0.
    component.rotation = isFreeVia(component) ? int16_t{0} : int16_t(rotation);
    CompExtentsFromAlt(entry.id, &component);
  });
  // Turning about a corner does not keep the corner. If a box of 100 by 40 at (0, 0) comes to lie
  // from x = -40 to 0, its new corner is (-40, 0) and everything goes back by (40, 0).
  const Point back = wayBetween(reference(), pivot);
  changeSelected<DbComp>(kKindComponent, [&](DbComp& component, const AltView&) {
    if (takesAll || standsAlone(component)) moveComponent(component, back);
  });
  // Has to come before the next loop, which clears kAltTurned and the angle: during the repair the
  // entries still tell how they were turned.
  if (showsConnections()) UcConnAltRepair();
  changeSelected<DbComp>(kKindComponent, [](const DbComp&, AltView& entry) {
    entry.flags = int16_t((entry.flags & ~kAltTurned) | kAltMoved);
    entry.turn = 0;
  });
  restartRatsnest();
  step.keep();
}

// Each component is mirrored about its own pads, so the parts of a group do not change places.
// Entries whose ids are in leftOut are passed over.
void UpMirror(std::span<const int> leftOut) {
  EditLevel step;
  for (const AltView& entry : editEntries(kKindComponent))
    if (isSelected(entry) && std::ranges::find(leftOut, entry.id) == leftOut.end())
      mirror(entry.id);
  UcConnAltRepair();
  restartRatsnest();
  step.keep();
}

// False means that the footprint was not changed: after a beep in the pin and gate swap tools, or
// when the selection of a footprint does not return 1. The caller then leaves the part following
// the pointer.
bool UpChangeFootprint() {
  if (Ui->tool == kPinTool || Ui->tool == kGateSwapTool) return UBeep(), false;
  EditLevel step;
  if (UcCompSymSelect() != 1) return false;
  PlTreeClose();
  restartRatsnest();
  step.keep();
  return true;
}

void UpSpreadSelected() {
  if (AltGetDepth() == 0 || AltGetFirst(kKindComponent) == 0)
    return UMessage(LangStr(kNoComponentPicked));
  if (Ui->graphic) eraseDragLines(kDragHide);
  CompAutoSpreadAlt();
  // The repair follows the spreading, so that it sees the new places; the selected connections are
  // unrouted after it, and the whole edit is committed at once.
  UcConnAltRepair();
  changeSelected<DbConn>(kKindConnection,
                         [](DbConn& connection, const AltView&) { unrouteConnection(connection); });
  commitToolEdit();
  placeEdit.pickCount = 0;
  if (Ui->graphic) becomeIdle();
}

void UpSetSelFlag(int command) {
  if (command != cmd::kFix && command != cmd::kLock) ComErrInt(52314, command);
  changeSelected<DbComp>(kKindComponent, [=](DbComp& component, const AltView& entry) {
    // The flag is added and never taken away here, so a second kFix or kLock changes nothing.
    if (!hasComeAlong(entry)) component.flags |= command == cmd::kFix ? kCompFixed : kCompLocked;
  });
}

// A free via or test point that is stored already and is in the edit without having been picked
// itself. New ones do not count, as they have no place on the board to stay at.
bool hasComeAlong(const AltView& entry) {
  return !isNew(entry) && !(entry.flags & kAltPicked) &&
         (recordOf<DbComp>(entry).freeVia & kFreeViaOrTestPoint);
}

// The selection is built anew first, since the placer is handed placeEdit.selection. False leaves
// the parts held, as placeAndDrop sees to.
bool UpPlaceSelected() {
  UpSelectionBuild();
  const DbPs strategy = placementStrategy();
  return PlaceComponents(placeEdit.selection, strategy.percent2[0], strategy.percent1[0],
                         strategy.state[0]) != 0;
}

void UpPackSelected() {
  UpSelectionBuild();
  PackComponents(placeEdit.selection);
}

void UpRenameSelected() {
  UpSelectionBuild();
  const DbPs strategy = placementStrategy();
  RenameComponents(strategy.primaryDir, strategy.secondaryDir,
                   placeEdit.pickCount > 0 ? placeEdit.selection : Selection{});
}

// ---------------------------------------------------------------- clusters

int recalcCluster() {
  constexpr double kNear = 0.1;  // inches
  int head = 0;
  Extents all;
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    if (!isHeld(id)) continue;
    // The held component with the most pads becomes the head. Ids ascend and the comparison is
    // strict, so among equals the lowest id wins.
    if (head == 0 || padCountOf(latestComp(id)) > padCountOf(latestComp(head))) head = id;
    include(all, boxOf(latestComp(id)));
  }
  if (head == 0) return 0;
  double area = 0;
  changeWithMembers([&](DbComp& member) {
    member.cluster = int16_t(head);
    member.clusterRadius = 0;
    // The added 1 lets a component with an empty area still count towards the radius.
    area += (double(member.xMax) - member.xMin) * (double(member.yMax) - member.yMin) + 1;
  });
  const auto gathered = [](int origin, int own, int centre) {
    const int64_t goal = 2 * int64_t{centre} - own;
    return std::abs(goal - origin) < lengthOfInches(kNear) ? int(goal) : origin;
  };
  changeSelected<DbComp>(kKindComponent, [&](DbComp& member, const AltView& entry) {
    // Only the head gets a radius, that of a circle with the area of the members' boxes together:
    // an area of 31416 gives 100. The pass before has set it to 0 for the others.
    if (entry.id == head) member.clusterRadius = truncated(std::sqrt(area / std::numbers::pi));
    const Point own = centreOf(boxOf(member)), centre = centreOf(all);
    const Point goal{gathered(member.x, own.x, centre.x), gathered(member.y, own.y, centre.y)};
    moveComponent(member, wayBetween({member.x, member.y}, goal));
  });
  return head;
}

void UpPickCluster() {
  const int head = recalcCluster();
  if (head == 0) return UBeep();
  // The head is read again here, because recalcCluster may have moved it; the drag must start from
  // its present origin.
  movePointerTo({latestComp(head).x, latestComp(head).y});
  UpStartDrag();
}

// Holding the head frees its whole cluster, also members that were not picked. Holding just a
// member frees that member, and the rest stay with their head.
void UpClusterBreak() {
  changeWithMembers([](DbComp& member) { member.cluster = 0; });
  UpStartDrag();
}

// A placement outline that names a layer decides. Otherwise the pads do: 0 when a single pad has
// shapes on two layers, -1 without a footprint or without any shape. Document layers do not count.
int CompSingleLayer(int component) {
  for (int id = ObsCompFirst(component); id != 0; id = ObsNext(id)) {
    const DbObs& obstacle = *ObsGetPtr(id);
    if (obstacle.kind == kObsPlacementOutline && obstacle.layer != 0) return obstacle.layer;
  }
  const int footprint = CompGetPtr(component)->footprint;
  int found = -1;
  for (int pad = 1; footprint != 0 && pad <= SymPads(footprint); ++pad) {
    int layers = 0;
    for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
      if (LevGetPtr(layer)->flags & kLayerDocument ||
          !hasShapeOn(SymGetThru(footprint, pad), layer))
        continue;
      if (++layers > 1) return 0;
      found = layer;
    }
  }
  return found;
}
