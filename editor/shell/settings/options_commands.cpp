// Commands of the Options menu, and those that need a window with the board.
#include "editor/placer/placer.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/actions.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/settings/options.h"
#include "editor/shell/settings/settings_dialogs.h"
#include "editor/shell/settings/unit_dialogs.h"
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

void chooseRoutingPass() {
  if (RoutingPassDialog()) WinRedrawAll();
}

constexpr Action kActions[] = {
#define OPTIONS(...) asAct<__VA_ARGS__>
#define DESIGN(...) runInBoardWindow
#define ROW(name, number, keys, enabled, answer) {number, answer},
#include "editor/shell/command_table.h"
};

}  // namespace

int UiOptionsCommand(int command) {
  const Act act = actOn(kActions, command);
  if (!act) return DebugEnabled ? DebugMenuCommand(command) : 0;
  if (command != cmd::kPolarArray) UiRouteCommand(IDM_LET_GO);  // it may be for what is held
  return act(command);
}
