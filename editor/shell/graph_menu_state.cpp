// The state of every command while a graphic window is the active one.
#include "editor/shell/graph_commands.h"
#include "editor/shell/menus.h"
#include "editor/shell/preferences.h"
#include "editor/shell/view_kinds.h"
#include "zibdb.h"

namespace {

// Enabled in every kind of graphic window first; initMenu greys the exceptions afterwards.
constexpr int kButtons[] = {
    cmd::kOpen,
    cmd::kSave,
    cmd::kLibraryManager,
    cmd::kDelete,
    cmd::kFind,
    cmd::kProperties,
    30438,
    cmd::kZoomIn,
    cmd::kZoomOut,
    cmd::kZoomAll,
    30436,
    kComponentTool,
    kPinTool,
    kConnectionTool,
    kTextTool,
    kObstacleTool,
    kErrorTool,
    cmd::kColors,
    cmd::kOnlineChecks,
    cmd::kPlaceMode,
    kShoveTool,
    kManualShoveTool,
    cmd::kSegmentEditing,
    kRouteTool,
    29604,
    29684,
};
// Released before the current state is shown, so a button of the former window or tool does not
// stay down.
constexpr int kButtonsThatStayDown[] = {
    cmd::kOnlineChecks,
    cmd::kPlaceMode,
    cmd::kComponentEdits,
    kShoveTool,
    kManualShoveTool,
    cmd::kSegmentEditing,
    kRouteTool,
    cmd::kColors,
    30436,
    cmd::kLibraryManager,
    kComponentTool,
    kPinTool,
    kTextTool,
    kObstacleTool,
};

/// These need a board with connections.
constexpr int kBoardCommands[] = {
    cmd::kRouteBoard,
    cmd::kRouteResume,
    30298,
    30238,
    30246,
    30286,
    30288,
    30244,
    30270,
    30276,
    30272,
    30284,
    30274,
    30294,
    cmd::kAutoplace,
    cmd::kPolarArray,
    30178,
    30184,
    30656,
    30958,
    30962,
    30964,
};
// Unlike the board commands, these stay enabled in the density window and are greyed only in the
// library window.
constexpr int kBoardFileCommands[] = {30142, 30344, cmd::kLoadOther, cmd::kSaveStrategy};

template <size_t N>
void setAll(const int (&commands)[N], int state) {
  for (const int command : commands) UMenuSetState(command, state);
}

void check(int command, bool checked) {
  UMenuSetState(command, checked ? kMenuChecked : kMenuUnchecked);
}

void showCurrentTool() {
  if (Ui->tool == kNoTool) return;
  // Without automatic rip-up the routing tool is not checked itself; the segment editing button
  // shows the preference instead.
  if (Ui->tool == kRouteTool && !prefs.autoRip) return check(cmd::kSegmentEditing, prefs.autoSeg);
  // Either of the two lowest bits keeps the component button up: flags of 2 leave it unchecked,
  // flags of 4 let it be checked.
  const bool picksVias = Ui->tool == kComponentTool && (Ui->toolFlags & 3);
  check(Ui->tool, !picksVias);
}

void showLibraryState() {
  check(cmd::kLibraryManager, true);
  UMenuSetState(kConnectionTool, kMenuGreyed);
  // The `int{}` brings constants of different types to one, as the list in braces needs. Each
  // button is released before it is greyed.
  for (const int command : {int{cmd::kComponentEdits}, int{kComponentTool}}) {
    check(command, false);
    UMenuSetState(command, kMenuGreyed);
  }
}

}  // namespace

// Goes from the general to the particular: everything is enabled and released, then the window's
// kind and tool set their own states. Moving the two general steps further down would wipe those
// out.
void initMenu() {
  if (DebugMode) OutStr("initMenu: starting");
  const bool isLibrary = Ui->kind == kLibraryWindow;
  const bool hasBoard = !isLibrary && Ui->kind != kDensityWindow;
  setAll(kButtons, kMenuEnabled);
  setAll(kButtonsThatStayDown, kMenuUnchecked);

  if (Ui->kind != kDensityWindow) {
    // The button can be pressed only where it is a choice, not in the place or library window. It
    // shows as down in the route window alone.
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

  dbView header;
  DbGet(&header);
  // The window takes over the board's detail grid each time, replacing its former values;
  // gridOfTool reads them for the measuring and block tools.
  Ui->gridX = header.detailGridX;
  Ui->gridY = header.detailGridY;
  UiWindowEvent(IDM_INIT);
  if (DebugMode) OutStr("initMenu: completed");
}
