// The pin tool, and the gate tool, which takes all pins of a gate as one. Where footprints may be
// edited, the pin tool also moves, turns, adds and deletes pads.
#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/edited_connections.h"
#include "editor/placer/placer.h"
#include "editor/sheets/words.h"
#include "editor/shell/commands.h"
#include "editor/tools/common/session.h"
#include "editor/tools/pins/pin_edits.h"
#include "messages/tools.h"

using namespace tools;

namespace {

using namespace texts::pin_tool;

// Empty means that the pad is away from its place; a pad just added starts so.
std::optional<Point> pickedAt;  ///< until the pad has left its place

bool isGateTool() { return Ui->tool == kGateSwapTool; }
bool editsFootprint() { return (inLibrary() || prefs.allowCompEdits) && !isGateTool(); }

// For the gate tool, a pin counts as picked if its gate name in the package equals that of the
// picked pin. Without a package there are no gates to compare, and only the pin itself counts.
bool isPicked(const Pin& picked, int pin) {
  const int package = latestComp(picked.component).package;
  if (pin == picked.pad || !isGateTool() || package == 0) return pin == picked.pad;
  DbPackPin one, other;
  PackGetPad(package, pin, &one);
  PackGetPad(package, picked.pad, &other);
  return one.gateName == other.gateName;
}

// Draws the picked pads with the obstacles and connections that the edit holds. As a ghost, a
// connection is drawn by DrawOneConn; otherwise its corners are drawn in full.
void drawPinPairs(int mode) {
  if (AltGetDepth() == 0) return;
  const Pin picked = pickedPin();
  if (picked.component == 0) return;
  const DbComp component = latestComp(picked.component);
  for (int pin = padCountOf(component); pin >= 1; --pin)
    if (isPicked(picked, pin)) DrawCompPad(picked.component, &component, pin, mode, 0);
  for (const AltView& entry : editEntries(kKindObstacle))
    ViewDrawObs(&recordOf<DbObs>(entry), mode, 0);
  for (const AltView& entry : editEntries(kKindConnection)) {
    const DbConn& connection = recordOf<DbConn>(entry);
    mode == kDrawGhost ? DrawOneConn(&connection)
                       : DrawConnPart(&connection, 0, 0, connection.cornerCount - 1, 1);
  }
}

bool isMoving() { return editsFootprint() && isFollowing(); }

// The pad itself is drawn only while it moves. The pair lines in the placement window are
// collected for each drawing and freed right after it.
Ghost ghost([] {
  if (isMoving()) drawPinPairs(kDrawGhost);
  if (Ui->kind != kPlaceWindow || AltGetDepth() == 0) return;
  const auto [component, pin] = pickedPin();
  (isGateTool() ? PairGateCollect : PairPinCollect)(component, pin, &placeEdit.dragPairs);
  DrawPairLines(&placeEdit.dragPairs, kDrawGhost);
  PairLinesFree();
});

/// A paint leaves out the component that the edit holds; its other pads belong to the picture.
int showPins() {
  if (PictureHold::isHeld() || ghost.isShown() || AltGetDepth() == 0) return 1;
  const Pin picked = pickedPin();
  const DbComp component = latestComp(picked.component);
  DrawCompObs(picked.component, &component, kDrawNormal, 0);
  // The picked pad is erased from the picture here, and then appears either highlighted, when it
  // rests, or in the ghost, when it moves.
  for (int pin = padCountOf(component); pin >= 1; --pin)
    DrawCompPad(picked.component, &component, pin, pin == picked.pad ? kDrawErase : kDrawNormal, 0);
  if (!isMoving()) drawPinPairs(kDrawHighlight);
  return ghost.show(), 1;
}

template <class Change>
int changePins(Change change) {
  // The ghost is drawn from the edit's records, so it is hidden before `change` alters them.
  redrawAround([] { ghost.hide(); }, change, showPins);
  return 1;
}

// Returns 1, so callers that want the event to go on add their own 0 after it.
int pinCancel() {
  ghost.hide();
  cancelToolEdit();
  placeEdit.pickCount = 0;
  return becomeIdle(), 1;
}

int pinEditRestart(bool checksOverlap) {
  return changePins([=] {
    // If the user declines the overlap, the edit stays open as it was. Callers that go on
    // afterwards must look at AltGetDepth, as pinCopy does.
    if (checksOverlap && pinOverlapsAnother() && !UAskYesNo(LangStr(kOverlaps))) return;
    UpRestartDrag();
  });
}

void pinStatusPrompt(const Pin& picked) {
  const DbComp& component = latestComp(picked.component);
  const std::vector<int> nets = netsAtPin(picked.component, picked.pad);
  const std::string net = nets.empty() ? LangStr(kWithoutNet)
                          : nets.size() > 1
                              ? LangStr(kManyNets)
                              : messageText(kOneNet, nameText(NetGetPtr(nets[0])->name));
  const std::string stack = nameText(ThruGetPtr(SymGetThru(component.footprint, picked.pad))->name);
  UStatusSetPrefix(messageText(kPinPrefix, nameText(component.name),
                               padName(component.footprint, picked.pad), net, stack)
                       .c_str());
}

int PinToolChoice(int command);

bool pinPick() {
  if (!hasFootprintToEdit() || !UpPick()) return false;
  const Pin picked = pickedPin();
  // A pick without a pin is dropped, and so is a free via on the board when footprints may be
  // edited.
  if (picked.pad == 0 || (editsFootprint() && !inLibrary() && FrViaIsFreeVia(picked.component, 0)))
    return pinCancel(), false;
  pinStatusPrompt(picked);
  // Connections at the picked pins, or at all pins of the gate, join the edit, so that they are
  // drawn with it and pinMoveTo can repair them.
  for (int id = ConnCompFirst(picked.component); id != 0; id = ConnCompNext(picked.component, id)) {
    const DbConn& c = *ConnGetPtr(id);
    if ((c.fromComp == picked.component && isPicked(picked, c.fromPin)) ||
        (c.toComp == picked.component && isPicked(picked, c.toPin)))
      addConnectionToEdit(id);
  }
  pickPinObstacles();
  pickedAt = pointer();
  return PinToolChoice(IDM_DRAG_INIT);
}

int addPin(int component, int model) {
  if (!pinAppend(component, model)) return 1;
  // The new pad counts as having left its place. Following is switched on before IDM_DRAG_INIT,
  // which would otherwise set pickedAt to the pointer.
  pickedAt.reset();
  Ui->followsPointer = true;
  return PinToolChoice(IDM_DRAG_INIT);
}

/// What rests stays as it has been changed.
int pinCopy() {
  const Pin picked = pickedPin();
  const bool keepsWork = pickedPinIsNew() || (!isFollowing() && !editChangesNothing());
  keepsWork ? pinEditRestart(true) : pinCancel();
  return AltGetDepth() > 0 ? 1 : addPin(picked.component, picked.pad);
}

/// What is new has no place to go back to, and stays.
int pointerLeft() {
  if (isMoving() && pickedPinIsNew()) return 0;
  // The pointer is put back first, since its place then becomes the new pickedAt. An empty old
  // value tells that the pad had moved, and only then is pinGoBack needed.
  returnPointer();
  const bool isAway = !std::exchange(pickedAt, pointer());
  return isMoving() && isAway ? changePins(pinGoBack) : isMoving();
}

int pinTestPointToggle() {
  // The edit's own mark is not read back: the value is the opposite of what the board has, and the
  // restart follows at once. No pad has moved, so overlaps are not asked about.
  putPourSeed(pickedPin(), !isPourSeed(pickedPin()));
  return pinEditRestart(false);
}

int pinProperties() {
  int accepted = 0;
  changePins([&] {
    // Where footprints are not edited, the dialog concerns the pin's net only.
    if (!editsFootprint()) return void(accepted = UePinNet());
    const int id = latestComp(pickedPin().component).footprint;
    const ScratchSym footprint;
    // The footprint is taken as the edit has it, so a pad moved earlier keeps its place; key2
    // tells which pad is meant.
    AltGet(kKindFootprint, id, footprint.get());
    AltLoadPtr(AltPut(kKindFootprint, id, 0, footprint.get()))->view.key2 =
        int16_t(pickedPin().pad);
    accepted = UeSym();
    if (accepted) Ui->followsPointer = false;  // a typed place stays
  });
  // A declined dialog leaves a moving pad in hand, but ends the hold on a resting one.
  if (!accepted) return isMoving() ? 1 : pinCancel();
  // Changes to the footprint stay in the open edit until it is finished, while a net change is
  // finished at once.
  return editsFootprint() ? 1 : pinEditRestart(false);
}

// The seed entry carries a check mark if the board already has the pin as a seed. A free via gets
// no swap entry.
int showHeldMenu() {
  using namespace cmd;
  if (isGateTool()) return showToolMenu({kSwap});
  if (editsFootprint())
    return showToolMenu({kProperties, kDelete, kNewItem, kFollowPointer, kSeparator, kRotate});
  const int seed = checkedIf(isPourSeed(pickedPin()), kPourSeed);
  return FrViaIsFreeVia(pickedPin().component, 0) ? showToolMenu({kProperties, seed})
                                                  : showToolMenu({kProperties, kSwap, seed});
}

// Handles events while a pin is held. Returning 0 hands the event on, which lets a click that ends
// one hold pick the next pin.
int PinToolChoice(int command) {
  // While the picture is held, mouse moves are swallowed and other commands are passed on
  // untouched.
  if (PictureHold::isHeld()) return command == IDM_MOUSE_MOVE;
  if (AltGetDepth() == 0) return pinCancel(), 0;  // another window has ended the edit
  const bool changesPad =
      command == cmd::kRotate || command == cmd::kNewItem || command == cmd::kDelete;
  if (changesPad && !editsFootprint()) return refuse(kNoFootprintEdits), 1;
  switch (command) {
    case IDM_DRAG_INIT:
      if (!isFollowing()) pickedAt = pointer();
      Mode.choice = PinToolChoice;
      UStatusPrompt(editsFootprint() ? kMovingPrompt : kHeldPrompt);
      [[fallthrough]];
    case IDM_EXPOSE:
      return showPins();
    case IDM_RELEASE:
      return ghost.hide(), 1;
    case IDM_MOUSE_MOVE:
      // At rest, pickedAt keeps up with the pointer, so a pad that starts to follow does not jump
      // until the pointer has really moved.
      if (!isFollowing()) pickedAt = pointer();
      if (isMoving() && !isStill(pickedAt))
        changePins([] { pinMoveTo(toFrame(snapped(), pickedPin().component)); });
      return trackPointer(kCursorCommand);
    case IDM_POINTER_LEFT:
      return pointerLeft();
    case IDM_EXTEND:  // what is carried goes back, and the tool picks the next pad
      // A new pad that is still carried has no earlier place, so the click is swallowed and the
      // pad stays in hand.
      if (isMoving() && pickedPinIsNew()) return 1;
      if (isMoving()) return pinCancel(), Ui->followsPointer = false, 0;
      [[fallthrough]];
    case IDM_SELECT:
      return editsFootprint() ? pinEditRestart(true) : (pinCancel(), 0);
    case IDM_LET_GO:
      return pinCancel();
    case IDM_DEFAULT:
    case cmd::kProperties:
      return pinProperties();
    case IDM_CONTEXT_MENU:
      return showHeldMenu();
    case cmd::kSwap:
      return ghost.hide(), UpSwap(IDM_EXPOSE), 1;
    case cmd::kPourSeed:
      return pinTestPointToggle();
    case cmd::kMinimiseConnections:
      return Ui->kind == kPlaceWindow ? 1 : changePins(minimiseConnections);
    case cmd::kRotate:
      return changePins(pinRotatePad);
    case cmd::kNewItem:
      return pinCopy();
    case cmd::kDelete:
      // A new pin exists only in the edit, so cancelling is enough to remove it.
      if (pickedPinIsNew()) return pinCancel();
      return ghost.hide(), pinDelete(), pinEditRestart(false);
    case cmd::kFirstLayer:
      return refuse(kHeldPrompt), 1;
    default:
      return command == IDM_END_DRAG;
  }
}

}  // namespace

// Handles events while nothing is held; once pinPick or addPin succeeds, PinToolChoice takes over
// through Mode.choice.
int PinTool(int event) {
  switch (event) {
    case IDM_INIT:
      if (!UpInit()) return 0;
      promptWhileIdle(isGateTool() ? kGatePrompt : kPinPrompt);
      [[fallthrough]];
    case IDM_GRID_CHANGED:
      return usePlacementGrid(), 1;
    case IDM_MOUSE_MOVE:
      return trackPointer(kCursorIdle);
    case IDM_SELECT:
    case IDM_EXTEND:
      UEndCommand();
      if (pinPick()) return 1;
      if (!inLibrary()) UBeep();  // there the click goes on to other tools
      return 0;
    // Deleting and showing properties work without a held pin: the pin under the pointer is picked
    // first, then the same command is given to PinToolChoice.
    case cmd::kDelete:
      if (!editsFootprint()) return refuse(kNoFootprintEdits), 1;
      [[fallthrough]];
    case IDM_DEFAULT:
    case cmd::kProperties:
      UEndCommand();
      // A command that is still running after UEndCommand prevents the pick, so the user is asked
      // to select a pin.
      if (Ui->inCommand) return UMessage(LangStr(kSelectPin)), 1;
      return pinPick() ? PinToolChoice(event) : (UBeep(), 1);
    case IDM_CONTEXT_MENU:
      return showToolMenu(
          {inLibrary() ? int{cmd::kNewItem} : cmd::kMinimiseConnections, cmd::kUndo});
    case cmd::kSwap:
    case cmd::kPourSeed:
      return UBeep(), 1;
    case cmd::kMinimiseConnections:
      return minimiseConnections();
    case cmd::kNewItem:
      if (!inLibrary()) return refuse(editsFootprint() ? kPickToCopy : kNoFootprintEdits), 1;
      UEndCommand();
      // The last pad is the model, so a row continues. An empty footprint gives model 0, which
      // makes the first pad.
      return !hasFootprintToEdit() || addPin(1, padCountOf(*CompGetPtr(1)));
    default:
      return 0;
  }
}
