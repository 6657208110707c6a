/*
 * Gives the tools one way to open, commit and cancel an edit and to track the pointer. openEdit
 * starts a level only when there is none and remembers the pointer; steps may be stacked on it,
 * which commitToolEdit merges before it writes. Both ways of ending hide the picture first and
 * finish in afterEdit, which drops what was derived from the old board. Mode.choice says whether a
 * tool holds something, and callers reset it through becomeIdle.
 */
#include "editor/tools/common/session.h"

#include <cstring>

#include "editor/edits/commit.h"
#include "editor/edits/pour_fills.h"
#include "editor/placer/placer.h"
#include "editor/routing/routing.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/shell/settings/settings_section.h"
#include "messages/tools.h"

namespace tools {
namespace {

using namespace texts::tools;

struct Hold {
  Point pointer, snapped;
} hold;

/// Erasing has left holes in what lay below the edit, and others keep lists of the old board.
void afterEdit() {
  PlTreeClose();
  PairClose();
  TotalLengthInvalidate();
  if (!Ui) return;
  if (Ui->kind == kRouteWindow) UrObjInvalidate();
  if (Ui->block && Ui->block->window) WinRedraw(0);
}

int limitOf(int kind) {
  switch (kind) {
    case kKindNet:
      return kMaxNets - 1;
    case kKindPadstack:
      return kMaxPadstacks;
    case kKindConnection:
      return kMaxConnections;
    case kKindText:
      return kMaxTexts;
    default:
      return kMaxObstacles;
  }
}

}  // namespace

// ---------------------------------------------------------------- pointer and window

Extents dragBox() {
  Extents box;
  box.add({Ui->pressX, Ui->pressY});
  box.add({Ui->releaseX, Ui->releaseY});
  return box;
}

void movePointerTo(Point place) {
  CursorToBoardPoint(place.x, place.y);
  Ui->mouseX = Ui->snappedX = place.x;
  Ui->mouseY = Ui->snappedY = place.y;
  holdHere();
}

void holdHere() { hold = {pointer(), snapped()}; }

void returnPointer() {
  Ui->mouseX = hold.pointer.x, Ui->mouseY = hold.pointer.y;
  Ui->snappedX = hold.snapped.x, Ui->snappedY = hold.snapped.y;
  Ui->movedX = Ui->movedY = 0;
}

void usePlacementGrid() {
  Ui->gridX = boardHeader().placementGridX;
  Ui->gridY = boardHeader().placementGridY;
}

void useDetailGrid() {
  Ui->gridX = boardHeader().detailGridX;
  Ui->gridY = boardHeader().detailGridY;
}

bool routerIsReady() { return Ui && (Ui->kind != kRouteWindow || UrObjValidate(0)); }

bool hasFootprintToEdit() {
  if (!inLibrary() || (boardHeader().footprintCount > 0 && boardHeader().componentCount > 0))
    return true;
  UMessage(LangStr(kNoFootprint));
  return false;
}

bool hasRoomFor(int kind, int count) {
  // The next id less one is the last in use: with next id 101 and a limit of 104, four more fit
  // and five do not.
  if (newRecordId(kind) - 1 + count <= limitOf(kind)) return true;
  refuse(kTableFull);
  return false;
}

void promptWhileIdle(int message) {
  if (!Mode.choice) UStatusPrompt(message);
}

void refuse(int message) { UStatusBeep(LangStr(message)); }

int trackPointer(int cursor) {
  USetCursor(cursor);
  if (!Mode.choice || !isFollowing()) Ui->movedX = Ui->movedY = 0;  // nothing moves
  UiUpdateStatus();
  return 1;
}

void savePreference(const char* key, int value) { writeSetting("PREFERENCES", key, value); }

void checkMenuItem(int command, bool checked) {
  UMenuSetState(command, checked ? kMenuChecked : kMenuUnchecked);
}

int minimiseConnections() {
  if (Ui->kind == kPlaceWindow) return UiRouteCommand(cmd::kFirstLayer), 1;
  UpReconnNets();
  if (Ui->kind == kRouteWindow) UrObjInvalidate();
  return 1;
}

int showToolMenu(const std::vector<int>& items) {
  UMenuBeginPopup();
  for (const int item : items) {
    // An item's sign tells its kind: a negative one becomes a check item under its positive
    // command. The separator is tested first, whatever its value.
    if (item == kSeparator)
      UMenuAddPopupSeparator();
    else if (item < 0)
      UMenuAddPopupCheck(-item);
    else
      UMenuAddPopupItem(item);
  }
  UMenuTrackPopup();
  return 1;
}

int layerOfCommand(int command) {
  const int layer = command - cmd::kFirstLayer;
  // Layer 0 and layerCount itself both count: with 4 layers the commands from kFirstLayer to
  // kFirstLayer + 4 give 0 to 4, and the next gives -1.
  return layer >= 0 && layer <= boardHeader().layerCount ? layer : -1;
}

// ---------------------------------------------------------------- the edit

void openEdit() {
  if (AltGetDepth() > 0) return;
  forgetEditPicture();
  UHighlightObject(0, 0, 0);
  AltPush();
  holdHere();
}

void closeEditIfEmpty() {
  if (AltGetDepth() == 1 && AltGetMax() == 0) AltPopKeepingUndo(0);
}

void mergeSteps() {
  while (AltGetDepth() > 1) AltPop(1);
}

void discardSteps() {
  while (AltGetDepth() > 1) AltPop(0);
}

void commitToolEdit() {
  hideEdit();
  if (AltGetDepth() == 0) return;
  // Records that were picked but not changed are let go, so no commit is made for them.
  if (editChangesNothing()) return cancelToolEdit();
  // Reconnection and pours work on the merged records, so they come after this and before the
  // commit.
  mergeSteps();
  if (Ui && Ui->kind == kPlaceWindow) reconnectChangedNets();
  pourMarkersRefresh(1);
  ObsAltInvalidatePours();
  commitEdit();
  afterEdit();
}

void cancelToolEdit() {
  hideEdit();
  if (AltGetDepth() == 0) return;
  ObsAltInvalidatePours();  // they may have been filled where they were held
  while (AltGetDepth() > 0) AltPopKeepingUndo(0);
  afterEdit();
}

void becomeIdle() {
  // Cleared before IDM_INIT is sent, since promptWhileIdle stays silent while a choice is set.
  Mode.choice = nullptr;
  if (!Ui) return;
  Ui->followsPointer = true;
  Ui->flags &= ~kWinBoxDrag;
  UStatusSetPrefix("");
  if (Ui->graphic) UiToolEvent(IDM_INIT);
  trackPointer(kCursorIdle);
}

AltView pickRecord(int kind, int id, const void* record, int flags) {
  // Asked first, because after putInEdit the record would be found in either case. One that was
  // already there is not drawn again.
  const bool isKnown = AltGetObj(kind, id) != 0;
  putInEdit(kind, id, record, flags);
  if (!isKnown) DrawAltLast();
  AltView entry;
  GetAltView(AltGetObj(kind, id), &entry);
  return entry;
}

void pickAnew() {
  // The list holds copies of the entries, since the cancel takes the edit's own away. KindGet then
  // reads the records without the edit, so its changes are dropped; turn and key2 are carried over
  // by hand.
  std::vector<AltView> picked;
  for (int i = 1; i <= AltGetMax(); ++i)
    if (const AltView& entry = AltLoadPtr(i)->view; entry.flags & kAltPicked)
      picked.push_back(entry);
  cancelToolEdit();
  openEdit();
  const ScratchObs record;
  for (const AltView& entry : picked) {
    KindGet(entry.kind, entry.id, record.get());
    const int flags = entry.flags & (int{kAltPicked} | kAltJustPicked);
    AltView& anew = AltLoadPtr(pickRecord(entry.kind, entry.id, record.get(), flags).index)->view;
    anew.turn = entry.turn, anew.key2 = entry.key2;
  }
}

bool pickAlso(int (*pick)()) {
  const bool wasCarried = isFollowing();
  if (wasCarried && isNew(AltLoadPtr(1)->view)) return false;  // it has no place to go back to
  // The pick is made as for a resting edit; if it finds nothing, the former following is restored.
  // After a success the carried records start again from their places on the board.
  Ui->followsPointer = false;
  if (!pick()) return Ui->followsPointer = wasCarried, false;
  if (wasCarried) pickAnew();
  return true;
}

void deleteAllHeld() {
  hideEdit();
  mergeSteps();
  AltSetFlag(kAltDeleted);
  commitToolEdit();
}

// ---------------------------------------------------------------- places

int rotationStep() {
  return boardHeader().rotationStep != 0 ? boardHeader().rotationStep : kQuarterTurn;
}

int drawingComponent() { return inLibrary() ? 1 : 0; }

int16_t drawingOwner() { return inLibrary() ? CompGetPtr(1)->footprint : int16_t{0}; }

Point toFrame(Point onBoard, int component) {
  // Component 0 is the board itself. An owner at (100, 200) without rotation turns the board point
  // (130, 250) into (30, 50); with a rotation, that way is also turned back.
  if (component == 0) return onBoard;
  const DbComp& owner = latestComp(component);
  return turned(wayBetween({owner.x, owner.y}, onBoard), -owner.rotation);
}

void toBoard(DbObs& obstacle, int component) {
  if (component == 0) return;
  const DbComp& owner = latestComp(component);
  ObsRotate(&obstacle, owner.x, owner.y, owner.rotation);
}

void toFrame(DbObs& obstacle, int component) {
  if (component == 0) return;
  const DbComp& owner = latestComp(component);
  // Undoes toBoard in two calls: first the shift back to the owner's origin, then the turn about
  // it.
  ObsRotate(&obstacle, -owner.x, -owner.y, 0);
  ObsRotate(&obstacle, 0, 0, -owner.rotation);
}

}  // namespace tools
