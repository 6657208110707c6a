// The block tool: marks an area, or object after object, and moves all of it as one.
#include <optional>

#include "editor/edits/pour_fills.h"
#include "editor/edits/reconnect.h"
#include "editor/tools/block/block.h"
#include "editor/tools/obstacles/outlines.h"
#include "messages/tools.h"
#include "zibdb/busy_cursor.h"

using namespace tools;

namespace {

using namespace texts::block_tool;

// Set by a shift, a turn or a lock. At IDM_SELECT it decides whether the edit is committed or
// cancelled. Going back with the pointer does not clear it.
bool hasChanged = false;
Follower follower;
std::optional<int> shownAs;  ///< DrawMode

// Ghosts go when they are drawn a second time, a highlight needs kDrawErase. With nothing shown it
// must draw nothing, since a stray ghost drawing would put one on the screen.
void hideBlock() {
  if (shownAs) drawBlock(shownAs == kDrawGhost ? kDrawGhost : kDrawErase);
  shownAs.reset();
}

void showBlock() {
  // A second ghost drawing would take the first away.
  if (shownAs == kDrawGhost) return;
  shownAs = isFollowing() ? kDrawGhost : kDrawHighlight;
  drawBlock(*shownAs);
}

// Hides the block where it was drawn, changes it, and shows it in its new place. The constant 1
// lets callers assign the result to hasChanged.
template <class Change>
int changeBlock(Change change) {
  redrawAround(hideBlock, change, showBlock);
  return 1;
}

/// By the standard rule, whatever the net's own.
void reconnectTorn(int net) {
  DbNet record = *NetGetPtr(net);
  if (record.flags & kNetNotSelectable) return;
  // The standard rule goes into the edit only for the time of the reconnection. The record is read
  // again afterwards, so that restoring the net's own rule does not write back the older copy.
  const uint8_t own = std::exchange(record.reconnection, kReconnectStandard);
  if (own != kReconnectStandard) putInEdit(kKindNet, net, &record, 0);
  reconnectNetInEdit(net);
  AltGet(kKindNet, net, &record);
  record.reconnection = own;
  if (own != kReconnectStandard) putInEdit(kKindNet, net, &record, 0);
}

int blockCancel() {
  shownAs.reset();  // the window is painted anew
  cancelToolEdit();
  BlockRemoveMasterFP();
  becomeIdle();
  return 1;
}

/// In the way of nothing that must stay, with online checks. Otherwise the block is still held. One
/// that is deleted needs no room.
bool putDown(bool isDeleted) {
  EditLevel step;
  UStatusText(LangStr(kRestoring));
  const std::set<int> torn = BlockRevert();
  // BlockRevert has to come first, as it yields the nets to join again. Failing here returns
  // before keep(), and blockFinish goes on holding the block.
  if (Ui->kind == kRouteWindow && !isDeleted && !UpRipUpClear()) return false;
  UStatusText(LangStr(kReconnecting));  // by new connections, which no check knows
  for (const int net : torn) reconnectTorn(net);
  step.keep();
  return true;
}

int blockFinish(bool isDeleted = false) {
  const BusyCursor busy;
  hideBlock();
  if (!putDown(isDeleted)) {
    Ui->followsPointer = true;  // from the pointer it can be dropped
    return UrObjInvalidate(), showBlock(), 1;
  }
  AltInvalidatePours(0);
  commitToolEdit();
  // The edit is already closed, so cancelToolEdit inside finds depth 0 and returns; what is left
  // is to drop the master and become idle.
  blockCancel();
  UStatusText(LangStr(kDone));
  return 1;
}

int showMenu(std::vector<int> items) {
  items.insert(items.end(),
               {cmd::kUndo, kSeparator, checkedIf(prefs.blockSelectLocked, cmd::kBlockTakesLocked),
                checkedIf(prefs.blockSelectInvisible, cmd::kBlockTakesInvisible),
                checkedIf(!prefs.blockBreakTracks, cmd::kBlockKeepsTracks)});
  return showToolMenu(items);
}

int BlockToolChoice(int command) {
  if (AltGetDepth() == 0) return blockCancel(), 0;  // another window has ended the edit
  switch (command) {
    case IDM_DRAG_INIT:
      return follower.begin(), 1;
    case IDM_MOUSE_MOVE:
      if (const Point way = follower.step(); way != Point{})
        hasChanged = changeBlock([=] { blockShift(way); });
      return trackPointer(kCursorCommand);
    case IDM_POINTER_LEFT:
      returnPointer();
      return changeBlock([] { blockShift(follower.goBack()); });
    case cmd::kFollowPointer:  // the view has it follow or rest
      return holdHere(), 0;
    case IDM_EXTEND:
      return changeBlock([] {
        // A block on the pointer first goes back to where it was taken up, so that the pick adds
        // to it at rest. follower.begin() then measures from there.
        if (std::exchange(Ui->followsPointer, false)) blockShift(follower.wayBack());
        follower.begin();
        if (!blockPick()) UBeep();
      });
    case IDM_SELECT:
      return hasChanged ? blockFinish() : blockCancel();
    case IDM_LET_GO:
      // A changed block that rests is put down; one still following the pointer is given up with
      // its changes.
      return hasChanged && !isFollowing() ? blockFinish() : blockCancel();
    case IDM_SYNC:
      if (!hasChanged || isFollowing()) return 1;
      blockFinish();
      // blockFinish leaves the edit open when there was no room: depth 0 gives false, depth 1
      // gives true.
      return Mode.lacksRoom = AltGetDepth() > 0, 1;
    case IDM_EXPOSE:
      return showBlock(), 1;
    case IDM_RELEASE:
      return hideBlock(), 1;
    case IDM_CONTEXT_MENU:
      return showMenu({cmd::kRotate, cmd::kLock, cmd::kDelete, cmd::kFollowPointer});
    case cmd::kRotate:
    case cmd::kLock:
      return hasChanged = changeBlock(command == cmd::kRotate ? blockTurn : blockLock);
    case cmd::kDelete:
      return blockDelete(), blockFinish(true);
    default:
      return command == IDM_END_DRAG;
  }
}

/// The new block rests.
template <class Select>
int holdBlock(Select select) {
  // The master must exist before select fills the block; after a failed select blockCancel removes
  // it again.
  BlockCreateMasterFP();
  if (!select()) return UBeep(), blockCancel();
  Mode.choice = BlockToolChoice;
  Ui->followsPointer = hasChanged = false;
  follower.begin();
  UStatusPrompt(kHeldPrompt);
  return showBlock(), 1;
}

int markArea(int event) {
  const auto outline = std::make_unique<DbObs>();
  outline->kind = kObsBlockSelection;
  outline->net = kNoNet;
  const Point here = snapped();
  AltView entry;
  if (event == IDM_SELECT) return beginOutline(*outline, 0, &here), 1;
  if (event == IDM_END_DRAG) {
    makeRectangle(*outline, dragBox());
  } else {
    if (AltGetDepth() == 0) return becomeIdle(), 1;
    // The drawn outline is record 1 of the open edit, and has to be copied out before that edit is
    // cancelled.
    AltLoad(1, &entry, outline.get());
    cancelToolEdit();
  }
  ObsCalcMinMax(outline.get());
  return holdBlock([&] { return BlockCreate(outline.get(), prefs.blockBreakTracks); });
}

int showSwitches() {
  checkMenuItem(cmd::kBlockTakesLocked, prefs.blockSelectLocked);
  checkMenuItem(cmd::kBlockTakesInvisible, prefs.blockSelectInvisible);
  // The menu words it the other way round: keeping tracks is checked while blockBreakTracks is 0.
  checkMenuItem(cmd::kBlockKeepsTracks, !prefs.blockBreakTracks);
  return 1;
}

int toggle(int& preference, const char* key) {
  preference = !preference;
  savePreference(key, preference);
  return showSwitches();
}

}  // namespace

int BlockTool(int event) {
  switch (event) {
    case IDM_INIT:
      promptWhileIdle(kMarkPrompt);
      Ui->gridX = Ui->gridY = boardHeader().placementGridX;
      return showSwitches();
    case IDM_GRID_CHANGED:
      return useDetailGrid(), 1;
    case IDM_MOUSE_MOVE:
      return trackPointer(kCursorIdle);
    case IDM_SELECT:
    case IDM_END_DRAG:
      UEndCommand();
      [[fallthrough]];
    case cmd::kBlockOutlineDrawn:
      return markArea(event);
    case IDM_EXTEND:
      return UEndCommand(), holdBlock(blockPick);
    case cmd::kSelectAll:
    case cmd::kBlockSelectAll:
      // A null outline stands for everything, so there is nothing to cut tracks at. While a block
      // is held the command counts as handled and does nothing.
      return Mode.choice ? 1 : holdBlock([] { return BlockCreate(nullptr, false); });
    case IDM_CONTEXT_MENU:
      return showMenu({cmd::kBlockSelectAll, cmd::kMinimiseConnections});
    case cmd::kMinimiseConnections:
      return Mode.choice ? 1 : minimiseConnections();
    case cmd::kBlockTakesLocked:
      return toggle(prefs.blockSelectLocked, "BLOCK_SELECT_LOCKED");
    case cmd::kBlockTakesInvisible:
      return toggle(prefs.blockSelectInvisible, "BLOCK_SELECT_INVISIBLE");
    case cmd::kBlockKeepsTracks:
      return toggle(prefs.blockBreakTracks, "BLOCK_BREAK_TRACKS");
    default:
      return 0;
  }
}
