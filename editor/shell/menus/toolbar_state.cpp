// The buttons of the toolbar while a graphic window is the active one.
#include "editor/base/preferences.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/graph_commands.h"
#include "editor/shell/menus/menus.h"
#include "editor/views/toolbar_parts.h"
#include "zibdb.h"

namespace {

// Brings the toolbar in line with the active graphic window. initMenu() first enables and unchecks
// all toolbar commands, then checks or greys those that the window's kind, its tool and the
// preferences call for, so the reset has to stay in front. Afterwards it copies the detail grid
// from the board header into the window and sends IDM_INIT. Ui is read without a test, so a window
// must be current.
void check(int command, bool checked) {
  UMenuSetState(command, checked ? kMenuChecked : kMenuUnchecked);
}

void showCurrentTool() {
  if (Ui->tool == kNoTool) return;
  if (Ui->tool == kRouteTool && !prefs.autoRip) return check(cmd::kSegmentEditing, prefs.autoSeg);
  const bool picksVias = Ui->tool == kComponentTool && (Ui->toolFlags & 3);
  check(Ui->tool, !picksVias);
}

void showLibraryState() {
  check(cmd::kLibraryManager, true);
  UMenuSetState(kConnectionTool, kMenuGreyed);
  for (const int command : {int{cmd::kComponentEdits}, int{kComponentTool}}) {
    check(command, false);
    UMenuSetState(command, kMenuGreyed);
  }
}

}  // namespace

void initMenu() {
  if (DebugMode) OutStr("initMenu: starting");
  const bool isLibrary = Ui->kind == kLibraryWindow;
  for (const int command : toolbarCommands()) {
    UMenuSetState(command, kMenuEnabled);
    UMenuSetState(command, kMenuUnchecked);
  }

  if (Ui->kind != kDensityWindow) {
    UMenuEnable(cmd::kOnlineChecks, Ui->kind != kPlaceWindow && !isLibrary);
    check(cmd::kOnlineChecks, Ui->kind == kRouteWindow);
    check(cmd::kPlaceMode, Ui->kind == kPlaceWindow);
    showCurrentTool();
    // Has to follow showCurrentTool(), which may have checked the component tool that
    // showLibraryState() unchecks and greys.
    if (isLibrary)
      showLibraryState();
    else
      check(cmd::kComponentEdits, prefs.allowCompEdits);
  }

  const dbView header = boardHeader();
  Ui->gridX = header.detailGridX;
  Ui->gridY = header.detailGridY;
  UiWindowEvent(IDM_INIT);
  if (DebugMode) OutStr("initMenu: completed");
}
