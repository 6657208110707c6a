// The commands of a graphic window. It serves those of the view itself; all others go to its kind.
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/actions.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/files/board_environment.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/settings/options.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "zibdb.h"

namespace {

void trace(int command) {
  if (!DebugMode) return;
  char text[256];
  if (LangTest(command, sizeof text - 1, text) == 1)
    OutFormat("WinGraph: doCommand %u (%s)", static_cast<unsigned>(command), text);
  else
    OutFormat("WinGraph: doCommand %u", static_cast<unsigned>(command));
}

int stepBusyMode(int) {
  if (!Mode.busy) ComErrInt(34235, 0);
  Mode.busy();
  return 1;
}

int flash(int) {
  for (int i = 0; i < 2; ++i) platform::flashWindow(Ui->block->window);
  return 1;
}

/// By way of the queue, as from the scroll bar itself.
int scrollPage(int command) {
  using namespace platform;
  const bool vertical = command == cmd::kPanUp || command == cmd::kPanDown;
  const bool back = command == cmd::kPanUp || command == cmd::kPanLeft;
  postMessage(Ui->block->window, vertical ? WM_VSCROLL : WM_HSCROLL, back ? kPageUp : kPageDown);
  return 1;
}

int zoom(int command) {
  const CrosshairPause crosshair;
  ZoomCommand(command);
  return 1;
}

int moveRouteBox(int command) {
  if (!isDesignKind(Ui->kind)) return 0;
  UEndCommand();  // it may be this very mode, which has a kind of its own to go back to
  if (!Ui) return 1;
  Ui->returnKind = Ui->kind;
  if (Ui->kind != kRouteWindow || !isRoutingTool(Ui->tool)) UiCheckMap();
  return Ui ? zoom(command) : 1;
}

int clearView(int command) {
  const CrosshairPause crosshair;
  RepaintCommand(command);
  if (Ui) UiRouteCommand(IDM_RELEASE);
  return 1;
}

/// The running mode may have a use for it first.
int repaint(int command) {
  if (UiRouteCommand(command) || !Ui) return 1;
  {
    const CrosshairPause crosshair;
    RepaintCommand(command);
  }
  if (Ui) WinGraph(IDM_MOUSE_MOVE);
  return 1;
}

int toggleGrey(int command) { return Ui->kind == kDensityWindow ? 1 : repaint(command); }

constexpr Action kActions[] = {
#define VIEW(...) asAct<__VA_ARGS__>
#define ROW(name, number, keys, enabled, answer) {number, answer},
#include "editor/shell/command_table.h"
};

bool isLayerCommand(int command) {
  return command > cmd::kFirstLayer && command <= cmd::kFirstLayer + boardHeader().layerCount;
}

int showLayer(int command) {
  UiRouteCommand(IDM_RELEASE);
  if (!Ui) return 1;
  RepaintCommand(command);
  UiUpdateStatus();
  if (Ui) WinGraph(IDM_MOUSE_MOVE);
  return 1;
}

}  // namespace

int WinGraph(int command) {
  if (!Ui) return 0;
  trace(command);
  UserActive = 1;
  if (RecorderActive) RecorderMenu(command);
  if (const Act act = actOn(kActions, command)) return act(command);
  if (!UiRouteCommand(command)) return Ui && isLayerCommand(command) ? showLayer(command) : 0;
  // What is held may have gone on to it.
  if (Ui && isLayerCommand(command) && Ui->layer == command - cmd::kFirstLayer)
    LayerShow(Ui->layer);
  return 1;
}
