// The design window's three kinds: plain, with online checks (route), and with instantaneous
// reconnection (place).
#include "editor/router/router.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/graph_commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/files/board_environment.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/scopes.h"
#include "editor/views/views.h"
#include "zibdb.h"
#include "zibdb/running_sweep.h"

namespace {

/// A kind that cannot have what it needs leaves the window in the design kind.
void becomeKind(int kind) {
  UiWindowEvent(IDM_DEALLOC);
  Ui->kind = kind;
  if (UiWindowEvent(IDM_ALLOC) || kind == kDesignWindow) return;
  Ui->kind = kDesignWindow;
  Ui->DRCEnabled = 0;
  UiWindowEvent(IDM_ALLOC);
}

void giveBackFatMap() {
  if (!fatMap) return;
  DbSf strategy;
  SfGet(&strategy);
  strategy.mapWidth = fatMapSaved[0];
  strategy.mapHeight = fatMapSaved[1];
  SfPut(&strategy);
  fatMap = 0;
}

/// Density and library windows stay what they are. A running mode ends first: it may have borrowed
/// another kind for the window.
bool readyToSwitch() {
  if (!isDesignKind(Ui->kind)) return false;
  UEndCommand();
  return Ui != nullptr;
}

/// These change what the routing map holds; the others only need it to be there.
bool worksOnMap(int tool) {
  return tool == kNoTool || isRoutingTool(tool) || tool == kComponentTool || tool == kBlockTool;
}

}  // namespace

void drcDecision(int kind) {
  if (kind != kRouteWindow || !Ui) return;
  if (isSweepRunning()) return;
  KindSwitch mapping;
  if (Ui->kind == kRouteWindow) WaveReset();
  if (UiVerifyGridDoubling()) toggleGridDoubling();
  bool needsMap = Ui->kind != kRouteWindow;
  if (worksOnMap(Ui->tool)) {
    giveBackFatMap();
    needsMap |= !UrState.mapValid;
  }
  if (needsMap) becomeKind(kRouteWindow);
  MapWindowCenter();
}

void toggleOnlineChecks() {
  if (!readyToSwitch()) return;
  if (Ui->kind == kPlaceWindow) {
    togglePlaceKind();
    Ui->DRCEnabled = !Ui->DRCEnabled;
  }
  {
    KindSwitch mapping;
    if (Ui->DRCEnabled) {
      becomeKind(kDesignWindow);
      Ui->DRCEnabled = 0;
      WinRedraw(0);  // without the box of the map, and with what lay under it
    } else {
      drcDecision(kRouteWindow);
      Ui->DRCEnabled = Ui->kind == kRouteWindow;
      DrawRouteWindowBox(Ui->DRCEnabled);
    }
  }
  UiRouteCommand(IDM_LET_GO);
}

void togglePlaceKind() {
  if (!readyToSwitch()) return;
  if (Ui->kind != kPlaceWindow)
    becomeKind(kPlaceWindow);
  else if (Ui->DRCEnabled)
    drcDecision(kRouteWindow);
  else
    becomeKind(kDesignWindow);
  WinRedraw(0);  // the place kind draws no tracks
  UiRouteCommand(IDM_LET_GO);
}
