// The state of every command while a graphic window is the active one.
#include "editor/base/preferences.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/graph_commands.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/menus/menus.h"
#include "zibdb.h"

namespace {

// Sets menu items and toolbar buttons to suit the active graphic window. initMenu first gives
// whole lists of commands a common state and then corrects single ones by the kind of window, the
// tool and the preferences, so later calls override earlier ones. The states go through
// UMenuSetState, which changes the menu bar and the toolbar together. Ui must point to the active
// window before initMenu is called.
constexpr int kButtons[] = {
    cmd::kOpen,
    cmd::kSave,
    cmd::kLibraryManager,
    cmd::kDelete,
    cmd::kFind,
    cmd::kProperties,
    cmd::kSheetsButton,
    cmd::kZoomIn,
    cmd::kZoomOut,
    cmd::kZoomAll,
    cmd::kQueryButton,
    kComponentTool,
    kPinTool,
    kConnectionTool,
    kTextTool,
    kObstacleTool,
    kErrorTool,
    cmd::kColors,
    cmd::kOnlineChecks,
    cmd::kPlaceMode,
    kPlainPathTool,
    kManualShoveTool,
    cmd::kSegmentEditing,
    kRouteTool,
    cmd::kAutoRefreshAll,
    cmd::kCheckDesign,
};
// Unchecking them all first removes the marks left by the window that was active before.
constexpr int kButtonsThatStayDown[] = {
    cmd::kOnlineChecks, cmd::kPlaceMode,      cmd::kComponentEdits, kPlainPathTool,
    kManualShoveTool,   cmd::kSegmentEditing, kRouteTool,           cmd::kColors,
    cmd::kQueryButton,  cmd::kLibraryManager, kComponentTool,       kPinTool,
    kTextTool,          kObstacleTool,
};

/// These need a board with connections.
constexpr int kBoardCommands[] = {
    cmd::kRouteBoard,       cmd::kRouteResume,
    cmd::kPlaceTestPoints,  cmd::kConvertToJumpers,
    cmd::kCheckSpacing,     cmd::kCheckRules,
    cmd::kCheckConnections, cmd::kCleanUp,
    cmd::kRouteWindow,      cmd::kRepeatPass,
    cmd::kRouteComponent,   cmd::kCheckWindowSpacing,
    cmd::kCheckWindow,      cmd::kCheckWindowConnections,
    cmd::kAutoplace,        cmd::kPolarArray,
    cmd::kCheckPlacement,   cmd::kRenameComponents,
    cmd::kTuneLengths,      cmd::kFanoutBoard,
    cmd::kFanoutWindow,     cmd::kFanoutComponent,
};
// Unlike kBoardCommands, these stay enabled in a density window.
constexpr int kBoardFileCommands[] = {cmd::kRetiredExport, cmd::kRunPostProcess, cmd::kLoadOther,
                                      cmd::kSaveStrategy};

template <size_t N>
void setAll(const int (&commands)[N], int state) {
  for (const int command : commands) UMenuSetState(command, state);
}

// Touches the mark only. In the menu bar, being enabled is a separate state, so a command may need
// both calls.
void check(int command, bool checked) {
  UMenuSetState(command, checked ? kMenuChecked : kMenuUnchecked);
}

void showCurrentTool() {
  if (Ui->tool == kNoTool) return;
  // With autoRip off, the routing tool leaves its own button up, and segment editing shows autoSeg
  // instead.
  if (Ui->tool == kRouteTool && !prefs.autoRip) return check(cmd::kSegmentEditing, prefs.autoSeg);
  // Either of the two lowest flags is enough: toolFlags of 1, 2 or 3 leave the component button
  // up.
  const bool picksVias = Ui->tool == kComponentTool && (Ui->toolFlags & 3);
  check(Ui->tool, !picksVias);
}

// Has to run after showCurrentTool, whose mark on the component tool it takes away again.
void showLibraryState() {
  check(cmd::kLibraryManager, true);
  UMenuSetState(kConnectionTool, kMenuGreyed);
  // The int{} conversions give both values one type, without which the list could not be deduced.
  for (const int command : {int{cmd::kComponentEdits}, int{kComponentTool}}) {
    check(command, false);
    UMenuSetState(command, kMenuGreyed);
  }
}

}  // namespace

void initMenu() {
  if (DebugMode) OutStr("initMenu: starting");
  const bool isLibrary = Ui->kind == kLibraryWindow;
  const bool hasBoard = !isLibrary && Ui->kind != kDensityWindow;
  setAll(kButtons, kMenuEnabled);
  setAll(kButtonsThatStayDown, kMenuUnchecked);

  if (Ui->kind != kDensityWindow) {
    UMenuEnable(cmd::kOnlineChecks, Ui->kind != kPlaceWindow && !isLibrary);
    check(cmd::kOnlineChecks, Ui->kind == kRouteWindow);
    check(cmd::kPlaceMode, Ui->kind == kPlaceWindow);
    showCurrentTool();
    if (isLibrary)
      showLibraryState();
    else
      check(cmd::kComponentEdits, prefs.allowCompEdits);
  }

  setAll(kBoardCommands, hasBoard ? kMenuEnabled : kMenuGreyed);
  setAll(kBoardFileCommands, isLibrary ? kMenuGreyed : kMenuEnabled);

  const dbView header = boardHeader();
  Ui->gridX = header.detailGridX;
  Ui->gridY = header.detailGridY;
  // Comes last, so that what the window sets in answer overrides the general states above.
  UiWindowEvent(IDM_INIT);
  if (DebugMode) OutStr("initMenu: completed");
}
