// Undo: back to how the board was before the last edit.
#include "editor/base/grid_doubling.h"
#include "editor/base/preferences.h"
#include "editor/checks/checks.h"
#include "editor/edits/pour_fills.h"
#include "editor/placer/placer.h"
#include "editor/pour/pour.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/graph_commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/scopes.h"
#include "editor/tools/tools.h"
#include "editor/views/views.h"
#include "messages/shell.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"

namespace {

using namespace texts::dispatch;

/// Pours that the open edit touches lose their fill. Whether there was one.
bool dropTouchedFills() {
  const int obstacles = ObsAltInvalidatePours();
  return AltInvalidatePours(1) || obstacles;
}

/// Lets every window show what the open edit changes, and makes it so.
void showAndCommit() {
  if (Ui->kind == kRouteWindow && Ui->tool == kManualShoveTool) UrObjInvalidate();
  const bool hasSeenEdit = GeoFillsFreeNewest(), hasDropped = dropTouchedFills() || hasSeenEdit;
  const bool hasColors = !editEntries(kKindColorRule).empty();
  UiRouteCommand(IDM_ALT_NOTIFY);
  UBroadcastCommand(IDM_ALT_NOTIFY);
  AltPop(1);  // past the gate: what Undo brings back has its markers already
  if (Ui->kind == kPlaceWindow) {
    PlTreeClose();
    PairUpdate();
  }
  if (hasColors) followColors();
  if (hasDropped || hasColors) ViewRepaintAll();  // the current window may be a sheet
}

void undoLastEdit(int nothingToUndo) {
  UEndCommand();
  while (AltGetDepth() > 0) AltPop(0);
  const int markers = boardHeader().errorCount;
  drcEndTrial();
  if (boardHeader().errorCount != markers) ViewRepaintAll();  // erasing them has left scars
  TotalLengthInvalidate();
  const int undone = AltUndo(gridDoubled);
  if (undone < 0) return UStatusBeep(LangStr(kNoCopyToUndo));
  if (undone == 0) {  // all has come back from a file, into the same database
    trueWidthOnNewBoard();
    GeoFillsFreeAll();
    followColors();
    WinRedrawAll();
    return;
  }
  if (AltGetMax() == 0) {
    UStatusBeep(LangStr(nothingToUndo));
    AltPop(0);
    return;
  }
  showAndCommit();
}

/// What is being edited goes back; the board itself is as it was all the time.
void undoOpenEdit() {
  if (!Ui->followsPointer) UiGraphCommand(cmd::kFollowPointer);
  const bool hasDropped = dropTouchedFills();
  UEndCommand();
  if (hasDropped) WinRedraw(0);
}

}  // namespace

void UiUndo() {
  WaitCursor wait;
  if (AltGetDepth() > 0) ComErrExpectAlt(50530, AltGetDepth());
  undoLastEdit(kNothingToUndo);
}

void UiGraphUndo() {
  WaitCursor wait;
  if (AltGetDepth() > 0)
    undoOpenEdit();
  else
    undoLastEdit(kNothingToUndoInView);
  UiUpdateStatus();
}
