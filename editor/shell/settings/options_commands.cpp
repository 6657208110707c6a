// Commands of the Options menu, and those that need a window with the board.
#include "editor/dialogs/property_dialogs.h"
#include "editor/placer/placer.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/actions.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/settings/options.h"
#include "editor/shell/settings/settings_dialogs.h"
#include "editor/shell/settings/units.h"
#include "editor/tools/tools.h"
#include "messages/base.h"
#include "zibdb.h"

namespace {

using namespace texts::shared;

int refuse() {
  UStatusBeep(LangStr(kNeedsBoardWindow));
  return 1;
}

/// Brings a window with the board to the front and hands it the command. Is one there already, the
/// frame does that.
int runInBoardWindow(int command) {
  if (Ui && Ui->kind == kLibraryWindow) return 1;
  WinRecord* window = nullptr;
  const int found = WinFindGraphic(&window);
  if (found == 0 || !isDesignKind(window->kind)) return refuse();
  if (found < 0) return 0;
  UWindowCreate(window->kind, 0, 0);
  UPostCommand(command);
  return 1;
}

int chooseRoutingPass(int) {
  if (RoutingPassDialog()) WinRedrawAll();
  return 1;
}

/// All but the first end what the current tool is doing.
constexpr Action kOptions[] = {
    {cmd::kPolarArray, runInBoardWindow},
    {cmd::kAutoplace, runInBoardWindow},
    {cmd::kRouteBoard, runInBoardWindow},
    {cmd::kRouteResume, runInBoardWindow},
    {cmd::kSystemSettings, just<SystemSettingsDialog>},
    {cmd::kDisplayUnits, just<DisplayUnitsDialog>},
    {cmd::kBackupSettings, just<BackupDialog>},
    {cmd::kRoutingCosts, chooseRoutingPass},
    {cmd::kPlaceOptionsDialog, just<PsOptionsDialog>},
    {cmd::kSheetPicker, just<SheetPicker>},
    {cmd::kWindowPicker, just<WindowPicker>},
    {cmd::kStrategyPicker, just<StrategyPicker>},
    {cmd::kThermalDistances, just<DistanceDialog>},
};

constexpr int kForBoardWindows[] = {cmd::kCheckPlacement,     cmd::kRenameComponents,
                                    cmd::kConvertToJumpers,   cmd::kCleanUp,
                                    cmd::kTuneLengths,        cmd::kCheckSpacing,
                                    cmd::kRouteWindow,        cmd::kRouteComponent,
                                    cmd::kCheckWindow,        cmd::kRepeatPass,
                                    cmd::kCheckWindowSpacing, cmd::kCheckRules,
                                    cmd::kCheckConnections,   cmd::kCheckWindowConnections,
                                    cmd::kPlaceTestPoints,    cmd::kViaArray,
                                    cmd::kStitchWithVias,     cmd::kFanoutBoard,
                                    cmd::kFanoutWindow,       cmd::kFanoutComponent,
                                    cmd::kDeleteAllJumpers,   cmd::kDeleteAllTestPoints};

int (*actionOf(int command))(int) {
  for (const Action& option : kOptions)
    if (option.command == command) return option.act;
  return isOneOf(kForBoardWindows, command) ? runInBoardWindow : nullptr;
}

}  // namespace

int UiOptionsCommand(int command) {
  int (*const act)(int) = actionOf(command);
  if (!act) return DebugEnabled ? DebugMenuCommand(command) : 0;
  if (command != cmd::kPolarArray) UiRouteCommand(IDM_LET_GO);
  return act(command);
}
