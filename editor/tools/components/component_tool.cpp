/*
 * Turns the commands and mouse events of a window into picking, moving, changing and storing
 * components. While nothing is held, CompTool looks events up in kWhileIdle; a successful pick
 * goes through hold, which sends IDM_DRAG_INIT to CompToolChoice and so makes that the running
 * mode. Commands are then looked up in kWhilePicked until the selection is put down or cancelled.
 * The handlers share the open edit, placeEdit and Ui->followsPointer, which tells a selection on
 * the pointer from one that rests. What is drawn of the selection has to be hidden before the edit
 * changes and shown again afterwards; workOnPicked does both for its callers.
 */
#include "editor/tools/components/component_tool.h"

#include "editor/base/lookups.h"
#include "editor/checks/checks.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/component_edits.h"
#include "editor/placer/placer.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/frame/windows.h"
#include "editor/tools/common/session.h"
#include "editor/tools/components/picking.h"
#include "messages/base.h"
#include "messages/placer.h"
#include "messages/tools.h"
#include "zibdb/message_format.h"

using namespace tools;

namespace {

using namespace texts::component_tool;
using texts::tools::kNoComponentPicked;

// The depth alone is not enough: an edit can be open without a component in it, and callers go on
// to take the first entry.
bool holdsAny() { return AltGetDepth() > 0 && !editEntries(kKindComponent).empty(); }
/// That were picked themselves.
bool holdsVias() {
  // One via that was picked itself is enough. Vias that have come along do not count, or they
  // would block the commands meant for the parts.
  return std::ranges::any_of(editEntries(kKindComponent), [](const AltView& entry) {
    return recordOf<DbComp>(entry).freeVia & kFreeViaOrTestPoint && !hasComeAlong(entry);
  });
}

void hidePicked() { eraseDragLines(kDragHide); }
void showPicked() {
  if (Ui) eraseDragLines(kDragShow);
}

void promptHolding() { UStatusPrompt(isFollowing() ? kDropPrompt : kRestPrompt); }

// Runs the work with the selection off the screen and returns 1, so that handlers can return its
// result directly.
template <class Work>
int workOnPicked(Work work) {
  redrawAround(hidePicked, work, showPicked);
  // The work may have ended the mode; the prompt for holding would then be wrong.
  if (Mode.choice == CompToolChoice) promptHolding();
  return 1;
}

// For work that alters the components themselves: beginChange comes first, and the status line is
// brought up to date once the selection is shown again.
template <class Change>
int changePicked(Change change) {
  workOnPicked([&] { beginChange(), change(); });
  return UiUpdateStatus(), 1;
}

/// Free vias come along when a part that follows the pointer is moved.
void addConnections() {
  // The argument is 0 in one case, a selection that follows the pointer and is still unchanged.
  // The placement window gets no connections in its edit.
  if (Ui->kind != kPlaceWindow) AltAddCompConns(!isFollowing() || !editChangesNothing());
}

/// After a pick, which may have failed.
int hold(int picked) {
  // A pick can also report success and leave no level open; that counts as a failure as well.
  if (!picked || AltGetDepth() == 0) return 0;
  addConnections();
  CompToolChoice(IDM_DRAG_INIT);
  showPicked();
  UiUpdateStatus();  // the change of the lengths begins with these lines
  return 1;
}

// Puts the selection down. When UpRestartDrag returns false there is still something to hold, so
// the mode is started again if it has been ended, and the selection is shown.
void drop(Chosen places = Chosen::kByHand) {
  hidePicked();
  if (UpRestartDrag(places)) return;
  if (!Mode.choice) CompToolChoice(IDM_DRAG_INIT);
  showPicked();
}

/// What the placer has not done, as it says, leaves all on the pointer.
int placeAndDrop(bool (*place)(), Chosen places = Chosen::kByPlacer) {
  if (!holdsAny()) return UMessage(LangStr(kNoComponentPicked)), 1;
  bool isDone = false;
  redrawAround(
      hidePicked, [&] { beginChange(), isDone = place(); },
      [&] { isDone ? drop(places) : showPicked(); });
  return 1;
}

// The flag is set before the drop, so that it is stored together with the place.
int setFlag(int command) {
  hidePicked();
  UpSetSelFlag(command);
  return drop(), 1;
}

// addCompInit notes it before UcCompCopy runs, and deleteAdded puts it back, so that adding
// something and giving it up does not leave the board marked as modified.
int16_t modifiedBeforeAdding = 0;  ///< the header's mark
bool isCopy = false;               ///< what was added last

/// An added component is in its table already, for its drawing to belong to it.
void deleteAdded() {
  // The ids are gathered while the entries exist, since cancelToolEdit takes them away. The
  // records go after that, and the mark is put back last, so that the deletion cannot overwrite
  // it.
  std::vector<int> ids;
  for (const AltView& entry : editEntries(kKindComponent))
    if (entry.flags & kAltExists && KindIdValid(kKindComponent, entry.id)) ids.push_back(entry.id);
  cancelToolEdit();
  deleteRecords(kKindComponent, ids);
  changeHeader([](dbView& header) { header.modified = modifiedBeforeAdding; });
}

int cancel(int) {
  hidePicked();
  // addedCompId reads the first entry, so it must be asked while the edit is still open.
  addedCompId() != 0 ? deleteAdded() : cancelToolEdit();
  placeEdit.pickCount = 0;
  returnToFormerTool();
  drcEndTrial();
  Mode.busy = nullptr;
  becomeIdle();
  return 1;
}

// ---------------------------------------------------------------- adding

bool testForLocked() {
  return std::ranges::any_of(editEntries(kKindComponent), [](const AltView& entry) {
    return (recordOf<DbComp>(entry).flags & (kCompLocked | kCompFixed)) != 0;
  });
}

/// What the next copy would undo: the copy on the pointer, and changes of what rests.
bool holdsWork() {
  // A stored selection that follows the pointer does not count, even when it has moved: the copy
  // takes over from it and the model goes back to its place.
  return addedCompId() != 0 || (holdsAny() && !isFollowing() && !editChangesNothing());
}

/// It is put down, and its first part is the model of the next copy.
bool keepWorkAsModel() {
  // The id is followed because putting down may change it; 0 means that there is no component left
  // to serve as a model.
  const FollowedId id(kKindComponent, editEntries(kKindComponent).front().id);
  if (!putDown()) return false;
  AltPush();
  // With id 0 the new level stays empty. addCompInit then finds nothing held and adds without a
  // model.
  if (id != 0) AltPut(kKindComponent, id, 0, CompGetPtr(id));
  return true;
}

int addCompInit(int) {
  if (!routerIsReady() || !UpInit()) return 1;
  const bool isCarried = placeEdit.carried != Point{};
  // Asking again while a fresh copy is on the pointer must not stack up another one.
  if (addedCompId() != 0 && isCopy && isFollowing() && !isCarried) return 1;  // it is in hand
  UStatusSetPrefix("");
  UStatusAnnounce(LangStr(texts::shared::kAdding));
  hidePicked();
  {
    // While this lives, CompToolChoice runs no action but IDM_DRAG_INIT, the one sent below. The
    // block ends before the redraw, so that the window can be painted again.
    const PictureHold held;
    if (holdsWork() && !keepWorkAsModel()) {
      refuse(kCopyDoesNotFit);
    } else {
      Ui->followsPointer = true;
      if (holdsAny()) beginChange();  // the copy of a locked part is free
      modifiedBeforeAdding = boardHeader().modified;
      // Has to be asked before UcCompCopy: until then only a model can be in the edit, afterwards
      // the new component is there too.
      isCopy = holdsAny();
      placeEdit.carried = {};
      if (!UcCompCopy()) return cancel(0);
      // What is still locked or fixed cannot be dragged, so it is put down at once, or given up if
      // that fails.
      if (testForLocked()) return UpRestartDrag() ? 1 : cancel(0);
      startCompDrag();
      CompToolChoice(IDM_DRAG_INIT);
    }
  }
  WinRedraw(0);                           // the model is back in its place
  isFollowing() ? showPicked() : drop();  // the place may have been typed
  return 1;
}

// ---------------------------------------------------------------- while something is picked

int beginHolding(int) {
  // From here on the commands go to CompToolChoice, until becomeIdle ends the mode.
  Mode.choice = CompToolChoice;
  promptHolding();
  showSelectionSummary();
  return 1;
}

/// What rests is stored and stays picked.
int storePicked(int) {
  // What follows the pointer has no final place yet, and an unchanged edit has nothing to store.
  if (isFollowing() || editChangesNothing()) return 1;
  return workOnPicked([] {
    // Storing closes the edit, so the ids are carried across it to pick the same parts again;
    // those that come out as 0 are left out.
    FollowedIds parts(kKindComponent);
    parts.ids = selectedIds(kKindComponent);
    // The edit stays as it is when the parts cannot be stored, and lacksRoom tells of it.
    if (!putDown()) return void(Mode.lacksRoom = true);
    AltPush();
    // Taken from the board, not from the old edit: the stored record is what later changes are
    // measured against.
    for (const int id : parts.ids)
      if (id != 0) putInEdit(kKindComponent, id, CompGetPtr(id), kAltPicked);
    addConnections();
    UpStartDrag();
  });
}

int movePicked(int) {
  // Drawn anew only when the pointer has got ahead of the selection.
  if (isFollowing() && isBehindPointer()) showPicked();
  if (!isFollowing() && Ui->kind != kPlaceWindow) placeEdit.dragLast = snapped();
  return trackPointer(kCursorCommand);
}

bool wasOnlyClicked() {
  return editChangesNothing() &&
         std::ranges::any_of(editEntries(kKindComponent),
                             [](const AltView& entry) { return entry.flags & kAltJustPicked; });
}

/// What is new has no place to go back to, and stays.
int goBack(int) {
  // carried is cleared so that addCompInit again takes the copy for one in hand.
  if (isFollowing() && addedCompId() != 0) return placeEdit.carried = {}, 0;
  returnPointer();
  return workOnPicked(UpGoBack);
}

/// A resting selection begins to follow from here, not from where the pointer was last seen.
int toggleFollowing(int) {
  return workOnPicked([] {
    // Must come before the change of state, and UpStartDrag after it, so that the drag starts from
    // this place in the new state.
    holdHere();
    Ui->followsPointer = !Ui->followsPointer;
    UpStartDrag();
    if (isFollowing() && wasOnlyClicked()) placeEdit.pickedAt = pointer();
  });
}

/// For one command that does not move it. Its free vias are not meant.
bool pickInPlace() {
  Ui->followsPointer = false;
  // Following is switched off before the pick and on again if nothing was found, as the next pick
  // is to follow the pointer.
  if (!UpPick()) return Ui->followsPointer = true, false;
  // Not addConnections, which would pass 1 for a selection that rests.
  if (Ui->kind != kPlaceWindow) AltAddCompConns(0);
  CompToolChoice(IDM_DRAG_INIT);
  showPicked();
  return true;
}

/// As after a click that has only picked it. If the person then cancels what it was picked for, it
/// is let go.
bool followsUnchanged() { return isFollowing() && editChangesNothing(); }

/// With what was confirmed the part rests, so that it stays. What is new comes into sight for its
/// dialog, and follows on.
void restAfterDialog() {
  if (holdsAny() && addedCompId() == 0) Ui->followsPointer = false;
}

int editProperties(int) {
  // Noted first, because the next line makes followsUnchanged false.
  const bool wasUnchanged = followsUnchanged();
  if (wasUnchanged) Ui->followsPointer = false;
  bool accepted = false;
  workOnPicked([&] {
    accepted = UeComp();
    if (accepted) restAfterDialog(), UpStartDrag();
  });
  // A cancelled dialog lets the part go if it was merely picked; one that had been moved or was
  // resting stays held.
  return accepted || !wasUnchanged ? 1 : cancel(0);
}

int changeFootprint(int) {
  workOnPicked([] {
    if (UpChangeFootprint()) restAfterDialog();
  });
  // After a confirmed change a stored part rests, so this is false; after a cancelled one a part
  // that was merely picked is let go.
  return followsUnchanged() ? cancel(0) : 1;
}

int pickMore(int) {
  // addedCompId judges the whole edit by its first entry, so a new component is never mixed with
  // further picks.
  if (addedCompId() != 0) return 1;
  return workOnPicked([] {
    if (!pickAlso(UpPick)) return;
    UpStartDrag();
    addConnections();
    showSelectionSummary();
  });
}

int makeRoom(int) {
  hidePicked();
  bool cleared;
  {
    const PictureHold held;
    USetCursor(kCursorBusy);
    UClearKeyStates();
    PlTreeClose();
    // A level of its own, above what is held, so that discardSteps can drop a clearing that has
    // failed without losing the selection.
    AltPush();
    cleared = PlClearAlt() == 1;
  }
  if (cleared) return drop(), 1;
  refuse(kNoRoomCleared);
  discardSteps();
  PlTreeClose();
  showPicked();
  return 1;
}

// Refused for a new component, which first has to be put down.
int changeCluster(int command) {
  if (addedCompId() != 0) return refuse(kNotWhileAdding), 1;
  return changePicked([=] { command == cmd::kMakeCluster ? UpPickCluster() : UpClusterBreak(); });
}

int deletePicked(int) {
  // For a new component, deleting and giving up are the same: cancel removes its record as well.
  if (addedCompId() != 0) return cancel(0);
  hidePicked();
  UStatusAnnounce(LangStr(texts::shared::kDeleting));
  bool deleted;
  {
    const PictureHold held;
    deleted = UcCompDelete(1);
  }
  // Nothing was deleted. A part picked just for this is let go; one that was already moved or
  // resting is shown again and stays held.
  if (!deleted && followsUnchanged()) return cancel(0);
  if (!deleted) return showPicked(), UiUpdateStatus(), 1;
  drop();
  // The probed component may be among those just deleted, so its id is checked before the probe is
  // sent again.
  if (Ui->probed.kind == kKindComponent && KindIdValid(kKindComponent, Ui->probed.id))
    SendProbe(kKindComponent, Ui->probed.id, 0, 0);
  return 1;
}

int toggleAllPairs(int) {
  return workOnPicked([] { placeEdit.allPairs = !placeEdit.allPairs; });
}

int reconnectPicked(int) {
  // The placement window has no connections in its edit, so there the command switches the display
  // of pairs instead.
  return Ui->kind == kPlaceWindow ? toggleAllPairs(0) : workOnPicked(UpReconnNets);
}

// Answers to the top and bottom layer only and returns 0 for others. Parts already on that side
// are left out: with 4 on top and 7 at the bottom, the command for BOT mirrors 4 and leaves 7.
int flipSelectionToLayer(int layer) {
  const bool toBottom = layer == LevFind("BOT");
  if (!toBottom && layer != LevFind("TOP")) return 0;
  std::vector<int> thereAlready;
  for (const AltView& entry : editEntries(kKindComponent))
    if (bool(recordOf<DbComp>(entry).flags & kCompBottom) == toBottom)
      thereAlready.push_back(entry.id);
  return changePicked([&] { UpMirror(thereAlready); });
}

bool haveViasComeAlong() { return std::ranges::any_of(editEntries(kKindComponent), hasComeAlong); }

/// These choose another place for the parts, wherever they have been carried.
constexpr int kChoosingPlaces[] = {cmd::kSwap, cmd::kPlaceSelection, cmd::kPlaceInMatrix,
                                   cmd::kPack, cmd::kRouteNextConnection};

/// Free vias that have come along are not meant by what is done to parts: they stay where they are,
/// and at home when the parts go elsewhere.
class ViasAside {
 public:
  explicit ViasAside(int command) {
    if (!haveViasComeAlong()) return;
    // Everything goes home before the vias are marked. The parts are about to get other places,
    // and a via marked where it was carried would stay there.
    if (isFollowing() && isOneOf(kChoosingPlaces, command)) goBack(0);
    if (haveViasComeAlong()) mark(true);
  }
  ~ViasAside() {
    // The command may have put the selection down or cancelled it, and then there is no entry left
    // to unmark.
    if (areAside_ && holdsAny()) mark(false);
  }

 private:
  void mark(bool areAside) {
    areAside_ = areAside;
    hidePicked();
    for (const AltView& entry : editEntries(kKindComponent)) {
      int16_t& flags = AltLoadPtr(entry.index)->view.flags;
      // hasComeAlong does not look at kAltContext, so the second call finds the same entries as
      // the first and clears what that one set.
      if (hasComeAlong(entry))
        flags = int16_t(areAside ? flags | kAltContext : flags & ~kAltContext);
    }
    if (Mode.choice == CompToolChoice) showPicked();
  }

  // True between the two calls of mark. While it is false the destructor leaves the flags alone.
  bool areAside_ = false;
};

// CompToolChoice swallows these when a via was picked itself, and otherwise runs them with
// ViasAside. Turning, changing sides, locking and deleting are not listed, so they also reach
// vias.
constexpr int kNotForVias[] = {cmd::kSwap,
                               cmd::kFix,
                               cmd::kMakeCluster,
                               cmd::kBreakCluster,
                               cmd::kChangeFootprint,
                               cmd::kPlaceSelection,
                               cmd::kPlaceInMatrix,
                               cmd::kPack,
                               cmd::kRouteNextConnection};

// A command without a row here is tried as the name of a layer. The two drag events are answered
// with 1 and do nothing, so that no area is picked while something is held.
constexpr Action kWhilePicked[] = {
    {IDM_DRAG_INIT, beginHolding},
    {IDM_EXPOSE, just<showPicked>},
    {IDM_RELEASE, just<hidePicked>},
    {IDM_MOUSE_MOVE, movePicked},
    {IDM_POINTER_LEFT, goBack},
    {IDM_MOUSE_DRAG, [](int) { return 1; }},
    {IDM_END_DRAG, [](int) { return 1; }},
    {IDM_SELECT, [](int) { return drop(), 1; }},
    {IDM_EXTEND, pickMore},
    {IDM_LET_GO, cancel},
    {IDM_SYNC, storePicked},
    {IDM_DEFAULT, editProperties},
    {cmd::kProperties, editProperties},
    {cmd::kFollowPointer, toggleFollowing},
    {cmd::kMakeRoom, makeRoom},
    {cmd::kSwap, [](int) { return addedCompId() ? refuse(kNotWhileAdding) : swapComp(), 1; }},
    {cmd::kFix, setFlag},
    {cmd::kLock, setFlag},
    {cmd::kMakeCluster, changeCluster},
    {cmd::kBreakCluster, changeCluster},
    {cmd::kRotate, [](int) { return changePicked([] { UpRotate(1); }); }},
    {cmd::kRotateAboutCorner, [](int) { return changePicked([] { UpRotate(0); }); }},
    {cmd::kOppositeSide, [](int) { return changePicked([] { UpMirror(); }); }},
    {cmd::kChangeFootprint, changeFootprint},
    {cmd::kPlaceSelection, [](int) { return placeAndDrop(UpPlaceSelected); }},
    {cmd::kPlaceInMatrix,
     [](int) {
       // The placer's own option decides whether the drop is told that parts may overlap.
       const bool mayOverlap = placementStrategy().options & kMatrixMayOverlap;
       return placeAndDrop(placeInMatrix,
                           mayOverlap ? Chosen::kByPlacerOverlapping : Chosen::kByPlacer);
     }},
    {cmd::kPack, [](int) { return placeAndDrop([] { return UpPackSelected(), true; }); }},
    {cmd::kNewItem, addCompInit},
    {cmd::kDelete, deletePicked},
    {cmd::kMinimiseConnections, reconnectPicked},
    {cmd::kFirstLayer, toggleAllPairs},
};

// ---------------------------------------------------------------- the tool

int takeGrid(int) {
  usePlacementGrid();
  // Comes after usePlacementGrid, which would otherwise replace the via grid again.
  if (Ui->toolFlags & kFreeViaOrTestPoint) Ui->gridX = Ui->gridY = boardHeader().viaGrid;
  return 1;
}

int start(int) {
  if (!UpInit()) return 0;
  promptWhileIdle(kPickPrompt);
  return takeGrid(0);
}

// Ends the running command before it picks, so that the pick starts from a finished edit; the
// result is 0 when nothing was taken up.
template <auto pick>
int pickAnew(int) {
  UEndCommand();
  if (!routerIsReady()) return 0;
  return hold(pick());
}

/// A key means the component under the pointer; a menu has none there.
int pickAndPassOn(int command) {
  if (!holdsAny() && Ui->inCommand) return UMessage(LangStr(kNoComponentPicked)), 1;
  if (!holdsAny() && componentAtPointer().component == 0) return refuse(kNoComponentPicked), 1;
  // These leave the part on the pointer, so they need an ordinary pick with its connections. The
  // other commands pick in place and work on a part that rests.
  constexpr int kMoving[] = {cmd::kRotate, cmd::kOppositeSide, cmd::kMakeCluster};
  const bool inPlace = !holdsAny() && !isOneOf(kMoving, command);
  if (!(inPlace ? pickInPlace() : hold(holdsAny() || UpPick()))) return 1;
  CompToolChoice(command);
  // If the command changed nothing, for example because its dialog was cancelled, the part picked
  // for it is let go. holdsAny is asked again because the command may have ended the edit itself.
  return inPlace && holdsAny() && editChangesNothing() ? cancel(0) : 1;
}

int pickNext(int command) {
  // What follows the pointer is put down, what rests is let go. If the edit is still open after
  // that, the next line gives up rather than pick on top of it.
  if (AltGetDepth() > 0) UiRouteCommand(isFollowing() ? IDM_SELECT : IDM_LET_GO);
  if (AltGetDepth() > 0 || !routerIsReady()) return 1;
  Ui->followsPointer = true;
  if (!hold(UpPickNext(command))) USetCursor(kCursorIdle);
  return 1;
}

int placeNext(int command) {
  pickNext(command);
  // The new pick goes straight to the placer, as if the person had chosen kPlaceSelection for it.
  return holdsAny() ? CompToolChoice(cmd::kPlaceSelection) : 1;
}

int pickByCriteria(int) {
  UEndCommand();  // while it is known what rests, and so stays
  Ui->followsPointer = true;
  pickAnew<UpPickAll>(0);
  return 1;
}

int showMenu(int) {
  using namespace cmd;
  if (AltGetDepth() == 0)
    return showToolMenu({kNewItem, kSeparator, kQueueByCriteria, kSelectAll, kPlaceNext,
                         kSelectNext, kMinimiseConnections, kUndo});
  // None of the commands in kNotForVias is offered here, as CompToolChoice would ignore them for a
  // picked via.
  if (Ui->toolFlags & kFreeViaOrTestPoint)
    return showToolMenu({kProperties, kNewItem, kDelete, kSeparator, kLock, kSelectNext,
                         kMinimiseConnections, kFollowPointer, kUndo});
  return showToolMenu({kProperties,
                       kNewItem,
                       kDelete,
                       kSeparator,
                       kMakeRoom,
                       kPack,
                       kPlaceInMatrix,
                       kPlaceSelection,
                       kSwap,
                       kRotate,
                       kOppositeSide,
                       kChangeFootprint,
                       kSeparator,
                       kMakeCluster,
                       kBreakCluster,
                       kLock,
                       kFix,
                       kSelectNext,
                       kMinimiseConnections,
                       kFollowPointer,
                       kUndo});
}

int needsSelection(int) { return UMessage(LangStr(kNoComponentPicked)), 1; }

// Commands that need a component go to pickAndPassOn, which picks one and sends the same command
// to CompToolChoice; each of them therefore needs a row in kWhilePicked too.
constexpr Action kWhileIdle[] = {
    {IDM_INIT, start},
    {IDM_GRID_CHANGED, takeGrid},
    {IDM_MOUSE_MOVE, [](int) { return trackPointer(kCursorIdle); }},
    {IDM_END_DRAG, [](int) { return pickAnew<UpPickArea>(0), 1; }},
    {IDM_SELECT, pickAnew<UpPick>},
    {IDM_EXTEND, pickAnew<UpPick>},
    {IDM_CONTEXT_MENU, showMenu},
    {IDM_DEFAULT, pickAndPassOn},
    {cmd::kProperties, pickAndPassOn},
    {cmd::kDelete, pickAndPassOn},
    {cmd::kLock, pickAndPassOn},
    {cmd::kFix, pickAndPassOn},
    {cmd::kOppositeSide, pickAndPassOn},
    {cmd::kMakeCluster, pickAndPassOn},
    {cmd::kChangeFootprint, pickAndPassOn},
    {cmd::kRotate, pickAndPassOn},
    {cmd::kSwap, [](int) { return refuse(kNoComponentPicked), 1; }},
    {cmd::kPlaceSelection, needsSelection},
    {cmd::kPlaceInMatrix, needsSelection},
    {cmd::kPack, needsSelection},
    {cmd::kQueueByCriteria, just<SelectCriteriaDialog>},
    {cmd::kSelectAll, pickByCriteria},
    {cmd::kPlaceNext, pickNext},
    {cmd::kPickNextComponent, pickNext},
    {cmd::kSelectNext, pickNext},
    {cmd::kRouteNextConnection, placeNext},
    {cmd::kMinimiseConnections, just<minimiseConnections>},
    {cmd::kNewItem, addCompInit},
};

std::string summaryOf(int id) {
  const DbComp& component = latestComp(id);
  const ScratchSym footprint;
  // Cleared first, because without a footprint nothing else fills in the name that is read below.
  footprint->name = 0;
  if (component.footprint != 0) AltGet(kKindFootprint, component.footprint, footprint.get());
  const std::string shape = NameStr(footprint->name);
  if (!(component.freeVia & kFreeViaOrTestPoint))
    return messageText(kNamedComponent, NameStr(component.name), shape);
  std::string text =
      messageText(component.freeVia & kFreeVia ? kNamedFreeVia : kNamedTestPoint, shape);
  // A component that is not stored yet has no valid id, so no net is looked up for it and the text
  // ends with its shape.
  const int net = KindIdValid(kKindComponent, id) ? FrViaGetNetId(id) : 0;
  if (KindIdValid(kKindNet, net)) text += messageText(kOnNet, NameStr(NetGetPtr(net)->name));
  return text;
}

}  // namespace

int CompTool(int event) {
  // Nothing is held here, so there is nothing to let go; the event still counts as dealt with.
  if (event == IDM_LET_GO) return 1;
  for (const Action& action : kWhileIdle)
    if (action.command == event) return action.act(event);
  return 0;
}

// The running mode while components are held. Returns what the handler returns, or 0 when the edit
// is gone or the command is not known here.
int CompToolChoice(int command) {
  if (PictureHold::isHeld() && command != IDM_DRAG_INIT)  // under one of its own dialogs
    return command == IDM_EXPOSE || command == IDM_RELEASE || command == IDM_MOUSE_MOVE;
  if (AltGetDepth() == 0) return becomeIdle(), 0;  // another window has ended the edit
  // Declared outside the block so that the vias stay marked until the action below has returned.
  std::optional<ViasAside> vias;
  if (isOneOf(kNotForVias, command)) {
    if (holdsVias()) return 1;
    vias.emplace(command);
  }
  for (const Action& action : kWhilePicked)
    if (action.command == command) return action.act(command);
  const int layer = layerOfCommand(command);
  return layer > 0 ? flipSelectionToLayer(layer) : 0;
}

void startCompDrag() { UpStartDrag(); }

// The first entry speaks for the whole edit, which works because pickMore takes nothing in
// addition to a new component. 0 means that nothing is held or that the first part was stored
// before.
int addedCompId() {
  if (!holdsAny()) return 0;
  const AltView first = editEntries(kKindComponent).front();
  return first.flags & kAltExists ? first.id : 0;
}

void showSelectionSummary() {
  const std::vector<AltView> entries = editEntries(kKindComponent);
  int sort = kFreeViaOrTestPoint;
  // Only what the entries have in common survives. Free vias alone keep their bit, but with an
  // ordinary part among them nothing is left, and the text speaks of components.
  for (const AltView& entry : entries) sort &= recordOf<DbComp>(entry).freeVia;
  const int many = sort & kFreeVia ? kFreeVias : sort & kTestPoint ? kTestPoints : kComponents;
  // Not the number of entries, which also includes vias that have come along.
  const int count = placeEdit.pickCount;
  const std::string text = entries.empty() ? ""
                           : count <= 1    ? summaryOf(entries.front().id)
                                           : messageText(many, count);
  UStatusSetPrefix(text.c_str());
  UiUpdateStatus();
}
