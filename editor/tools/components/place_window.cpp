// What the place window and the library window do with a command. The rest is their tool's.
#include "editor/dialogs/property_dialogs.h"
#include "editor/placer/placer.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/tools/common/session.h"

using namespace tools;

namespace {

// The call flips the ratsnest, so the flag is tested first; a second release would otherwise bring
// it back.
void hideRatsnest() {
  if (placeEdit.ratsnestShown) PlaceRatsnestToggle(kDrawGhost);
}

// An edit that exists already is closed before UpInit opens it anew. The tool, menus and cursor
// are set up even when UpInit reports failure, and its result is what the caller gets.
int takeUp(int) {
  if (placeEdit.exists) UpClose();
  const int isReady = UpInit();
  // A tool that is neither absent nor a routing tool stays chosen.
  if (Ui->tool == kNoTool || isRoutingTool(Ui->tool)) {
    Ui->tool = Ui->kind == kLibraryWindow || prefs.allowCompEdits ? kPinTool : kComponentTool;
    Ui->followsPointer = true;
  }
  UMenuInvalidate();
  UMenuRefresh();
  USetCursor(kCursorArrow);
  return isReady;
}

int giveBack(int) {
  // Cleared before the command is routed: should that end in release, hideRatsnest then finds
  // nothing to take away.
  placeEdit.ratsnestShown = false;
  UiRouteCommand(IDM_LET_GO);
  UpClose();
  ViewGraphicsClose();
  return 1;
}

int release(int command) {
  UiToolEvent(command);
  hideRatsnest();
  return 1;
}

/// Another window is about to change the board.
int PlaceAltNotify(int) {
  PlTreeClose();
  PairClose();
  WinRedraw(0);
  return 1;
}

int toggleRatsnest(int command) {
  if (UiToolEvent(command)) return 1;
  if (Ui->kind == kLibraryWindow) return 0;
  // Read before IDM_LET_GO, because release hides the ratsnest and clears the way for showing it
  // again.
  const bool wasShown = placeEdit.ratsnestShown;
  UiRouteCommand(IDM_LET_GO);
  if (!wasShown) PlaceRatsnestToggle(kDrawGhost);
  return 1;
}

/// Routing and checks need connections: the window leaves its kind for them.
int inDesignKind(int command) {
  if (Ui->kind != kPlaceWindow) return 0;
  Ui->returnKind = Ui->kind;
  Ui->DRCEnabled = 1;
  UiGraphCommand(cmd::kPlaceMode);
  // Ui is read again because the mode command may have changed it. The command goes on only when
  // the window has really left the place kind.
  return Ui && Ui->kind != kPlaceWindow && UiGraphCommand(command);
}

// Each work function given as template argument yields its own plain function that fits the action
// table. The result of the work is dropped.
template <auto work>
int afterLetGo(int) {
  UiRouteCommand(IDM_LET_GO);
  work();
  return 1;
}

constexpr int kRoutingCommands[] = {
    cmd::kCleanUp,        cmd::kCheckSpacing,     cmd::kRouteWindow,
    cmd::kRouteComponent, cmd::kCheckWindow,      cmd::kRepeatPass,
    cmd::kRouteBoard,     cmd::kRouteResume,      cmd::kCheckWindowSpacing,
    cmd::kCheckRules,     cmd::kCheckConnections, cmd::kCheckWindowConnections,
    cmd::kPlaceTestPoints};

constexpr Action kActions[] = {
    {IDM_ALLOC, takeUp},
    {IDM_DEALLOC, giveBack},
    {IDM_LET_GO, release},
    {IDM_RELEASE, release},
    {IDM_ALT_NOTIFY, PlaceAltNotify},
    {cmd::kFirstLayer, toggleRatsnest},
    {cmd::kFanoutBoard, afterLetGo<UiFanoutBoard>},
    {cmd::kFanoutWindow, afterLetGo<UiFanoutArea>},
    {cmd::kFanoutComponent, afterLetGo<UiFanoutComponent>},
};

}  // namespace

int PlaceWindowCommand(int command) {
  // The table comes first, then the routing list, then the tool. In a library window a routing
  // command ends with 0 and does not reach the tool.
  for (const Action& action : kActions)
    if (action.command == command) return action.act(command);
  return isOneOf(kRoutingCommands, command) ? inDesignKind(command) : UiToolEvent(command);
}
