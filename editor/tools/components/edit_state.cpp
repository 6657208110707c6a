/*
 * Builds, refreshes and drops the one state that placing by hand shares between its steps.
 * UpInit() builds it on the first call and returns at once on later ones, until UpClose() has
 * dropped it. In between, refreshPairs() has to follow each change of what is picked: it derives
 * the selection from the open edit and, in the place window, hands it to the pair code. The
 * window's flags and menus are adapted when the state is built, and forgetAll() takes those flags
 * back.
 */
#include "editor/tools/components/edit_state.h"

#include "editor/edits/edit_entries.h"
#include "editor/placer/placer.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/menus/menus.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"

namespace {

constexpr int kNotInLibrary[] = {cmd::kOnlineChecks, cmd::kPlaceMode, cmd::kComponentEdits,
                                 kPlainPathTool,     kViaPathTool,    kSteerTool,
                                 kManualShoveTool,   kRouteTool};

bool isPlacingKind() { return Ui && (Ui->kind == kPlaceWindow || Ui->kind == kLibraryWindow); }

// `Ui` may be null here. The fresh state has `exists` false, so the next UpInit() builds anew.
void forgetAll() {
  if (isPlacingKind()) Ui->flags &= ~kWinNoConnections;
  if (Ui && Ui->kind == kLibraryWindow) Ui->flags &= ~kWinCompMarks;
  PairClose();
  PlTreeClose();
  placeEdit = {};
}

/// These windows draw pairs in place of connections.
void adaptWindow() {
  Ui->flags |= kWinNoConnections | kWinNoRouting;
  if (Ui->kind == kLibraryWindow) {
    Ui->flags |= kWinCompMarks;
    for (const int command : kNotInLibrary) UMenuSetState(command, kMenuGreyed);
    return;
  }
  UMenuSetState(cmd::kOnlineChecks, kMenuGreyed);
  UMenuSetState(cmd::kComponentEdits, kMenuGreyed);
  UMenuSetState(cmd::kPlaceMode, kMenuChecked);
}

/// What the command line has asked for once a window can place.
void handOver() {
  if (!hasSwitch('i')) return;
  if (hasSwitch('p')) {
    Flags['b' - 'a'] = 1;
    Flags['i' - 'a'] = 0;
    UPostCommand(cmd::kAutoplace);
  } else if (hasSwitch('l')) {
    UPostCommand(cmd::kNewItem);
  }
}

}  // namespace

int UpInit() {
  if (placeEdit.exists) return 1;
  USetCursor(kCursorBusy);
  while (AltGetDepth() > 0 && !UDIsOpen()) AltPopKeepingUndo(1);  // a dialog still works on it
  forgetAll();
  // `exists` is still false if this fails, so a later call tries again.
  if (isPlacingKind() && DrawInit() != 1) return 0;
  Ui->gridX = boardHeader().placementGridX;
  Ui->gridY = boardHeader().placementGridY;
  placeEdit.exists = true;
  // Ids begin at 1, hence one element more than there are components.
  placeEdit.selection.assign(boardHeader().componentCount + 1, 0);
  if (isPlacingKind()) adaptWindow();  // pairs and tree are made when they are first asked
  Mode.choice = nullptr;
  handOver();
  USetCursor(kCursorIdle);
  return 1;
}

void UpClose() {
  const int cursor = USetCursor(kCursorBusy);
  forgetAll();
  // An open edit keeps the repairs waiting.
  if (boardHeader().loaded && AltGetDepth() == 0) DbRepair();
  USetCursor(cursor);
}

void UpSelectionBuild() {
  const int count = boardHeader().componentCount;
  Selection& selection = placeEdit.selection;
  selection.assign(newRecordId(kKindComponent), 0);
  placeEdit.pickCount = 0;
  if (AltGetDepth() == 0) return;
  for (const AltView& entry : editEntries(kKindComponent)) {
    if (entry.id >= int(selection.size())) continue;  // deleted during the edit
    if (entry.flags & kAltContext) continue;
    selection[entry.id] = 1;
    ++placeEdit.pickCount;
  }
  for (int id = 1; id <= count; ++id) {
    // Read through the edit, so a cluster changed there counts. If head 7 is selected, a component
    // 9 with cluster 7 is marked and counted too; those already marked are skipped and not counted
    // twice.
    const int head = static_cast<const DbComp*>(AltGetPtr(kKindComponent, id))->cluster;
    if (selection[id] || head < 1 || head > count || !selection[head]) continue;
    selection[id] = 1;
    ++placeEdit.pickCount;
  }
}

void refreshPairs() {
  UpSelectionBuild();
  PairClose();
  if (!Ui || Ui->kind != kPlaceWindow) return;  // elsewhere connections are drawn
  PairSelect(placeEdit.selection);
  PairUpdate();
}
