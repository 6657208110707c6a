#include "editor/shell/menus/auto_menu.h"

#include "editor/base/meanwhile.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/reports/reports.h"
#include "editor/router/router.h"
#include "editor/router/router_commands.h"
#include "editor/router/router_state.h"
#include "editor/routing/hand.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/actions.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/outside.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/tools/tools.h"
#include "editor/views/views.h"
#include "messages/base.h"
#include "messages/shell.h"
#include "zibdb.h"
#include "zibdb/last_edit.h"

namespace {

using namespace texts::auto_menu;
using texts::shared::kNoComponentsSelected;

/// Some items work with the tools and the box of the design window. To a sheet, the commands that
/// they are made of would mean its selected rows.
bool bringDesignWindow() {
  if (!Ui || !isDesignKind(Ui->kind)) {
    UWindowCreate(kDesignWindow, 0, 0);
    // It would take up its resources later, and end what has been begun by then.
    if (Ui && isDesignKind(Ui->kind))
      platform::sendMessage(Ui->block->window, platform::WM_COMMAND, IDM_ALLOC);
  }
  return Ui && isDesignKind(Ui->kind);
}

template <auto act>
void inDesign() {
  if (bringDesignWindow()) act();
}

/// With nets selected in their sheet, what the item does to those; else 0.
int commandForSelectedNets(int item) {
  if (!Ui || Ui->kind != kNetSheet || Ui->selectedCount == 0) return 0;
  if (item == cmd::kAutoUnrouteNet) return cmd::kUnrouteRows;
  return item == cmd::kAutoMinimise ? cmd::kMinimiseConnections : 0;
}

// ---------------------------------------------------------------- passes

void selectStrategy(int entry) {
  changeHeader([&](dbView& header) { header.strategyEntry = static_cast<uint8_t>(entry); });
}

/// Every pass that was done is to be done again. Entry 0 also has the interactive one.
void forgetDonePasses() {
  for (int entry = 0; entry <= kLastSweep; ++entry) {
    selectStrategy(entry);
    DbSf strategy;
    SfGet(&strategy);
    for (int pass = entry == 0 ? 0 : 1; pass <= kLastPass; ++pass)
      strategy.passFlags[pass] &= ~kPassDone;
    SfPut(&strategy);
  }
  selectStrategy(0);
}

// ---------------------------------------------------------------- areas

/// The drag box, as if the person had drawn it.
void setDragBox(int xMin, int yMin, int xMax, int yMax) {
  if (!Ui) return;
  Ui->pressX = xMin;
  Ui->pressY = yMin;
  Ui->releaseX = xMax;
  Ui->releaseY = yMax;
  Ui->dragBoxShown = true;
}

void boxWholeBoard() {
  DbCalcMinMax();
  const dbView header = boardHeader();
  setDragBox(header.xMin, header.yMin, header.xMax, header.yMax);
}

void spreadEverything() {
  boxWholeBoard();
  UiRouteCommand(IDM_LET_GO);
  if (!Ui || (Ui->kind == kRouteWindow && !UrObjValidate(0))) return;
  {
    const Meanwhile<int> parts(Ui->toolFlags, 0);  // the tool may be for free vias
    UpPickArea();
  }
  if (AltGetDepth() == 0) return;
  if (Ui->kind != kPlaceWindow) AltAddCompConns(0);
  UpSpreadSelected();
  forgetDonePasses();
  sendToFrame(cmd::kZoomAll);
}

// ---------------------------------------------------------------- routing with its own tool

/// The commands of areas need the routing tool. Whichever was there before comes back.
class RoutingToolScope {
 public:
  RoutingToolScope() {
    if (!Ui || Ui->tool == kRouteTool) return;
    former_ = Ui->tool;
    sendToFrame(kRouteTool);
  }
  ~RoutingToolScope() {
    if (former_) sendToFrame(former_);
  }
  RoutingToolScope(const RoutingToolScope&) = delete;
  RoutingToolScope& operator=(const RoutingToolScope&) = delete;

 private:
  int former_ = 0;
};

/// A track in hand would be taken for the only one that is meant.
void clearAllRoutes() {
  endRouteEdit();
  const RoutingToolScope tool;
  forgetDonePasses();
  boxWholeBoard();
  sendToFrame(cmd::kDelete);
  sendToFrame(cmd::kRedraw);
}

void clearVisibleRoutes() {
  endRouteEdit();
  const RoutingToolScope tool;
  WinAreaToVisible();
  sendToFrame(cmd::kUnrouteSegment);
  sendToFrame(cmd::kRedraw);
}

void clearPickedRoutes() {
  if (!holdsConnection() && !Ui->dragBoxShown) return UMessage(LangStr(kNoNetChosen));
  const RoutingToolScope tool;
  sendToFrame(cmd::kUnrouteNet);
  sendToFrame(cmd::kRedraw);
}

template <CompRouteStep step>
void routePicked() {
  compRouteStep = step;
  sendToFrame(cmd::kRouteComponent);
}

// ---------------------------------------------------------------- the rest

void reconnectNets() {
  UpReconnNets();
  if (Ui && Ui->kind == kRouteWindow) UrObjInvalidate();
  MzQTreeClose();
  sendToFrame(cmd::kRebuildRouting);
  UBroadcastCommand(cmd::kSelectRelatedRows);
  WinRedrawAll();
}

void refreshCopper() {
  sendToFrame(cmd::kRebuildRouting);
  WinRedrawAll();
}

void showStatistics() {
  UWindowCreate(kStatisticsWindow, 0, 0);
  sendToFrame(cmd::kRecalculate);
}

template <int command>
void tellAll() {
  UBroadcastCommand(command);
}

void withPickedComponents(int command) {
  if (AltGetDepth() > 0 && AltGetFirst(kKindComponent))
    sendToFrame(command);
  else
    UMessage(LangStr(kNoComponentsSelected));
}
void placePicked() { withPickedComponents(cmd::kPlaceSelection); }
void placePickedInMatrix() { withPickedComponents(cmd::kPlaceInMatrix); }

/// One Undo brings back the tracks that it unroutes, and the markers.
void checkConnections(int command, int inArea) {
  const auto check = [=] { sendToFrame(command); };
  ErrorSelectArea(inArea) ? joinLastEdit(check) : check();
}

void checkBoard() { checkConnections(cmd::kCheckConnections, 0); }

void checkVisibleArea() {
  WinAreaToVisible();
  checkConnections(cmd::kCheckWindowConnections, 1);
  sendToFrame(cmd::kRedraw);
}

void spreadSelected() {
  UpSpreadSelected();
  sendToFrame(cmd::kRedraw);
}

void startExternalRouter(int item) {
  if (!runKest(item)) UStatusBeep(LangStr(kNoExternalRouter));
}

/// With nothing at work the request would wait, and stop the next painting.
void stopWork() {
  if (Mode.busy) UStopRequest(1);
}

constexpr Action kActions[] = {
#define AUTO(...) asAct<__VA_ARGS__>
#define ROW(name, number, keys, enabled, answer) {number, answer},
#include "editor/shell/command_table.h"
};

}  // namespace

void WinAreaToVisible() {
  if (!Ui || Ui->dragBoxShown) return;
  if (Ui->kind == kRouteWindow) {
    UrObjValidate(0);
    setDragBox(UrState.mapBox.xMin, UrState.mapBox.yMin, UrState.mapBox.xMax, UrState.mapBox.yMax);
    return;
  }
  const dbView header = boardHeader();
  setDragBox(header.viewLeft, header.viewBottom, header.viewRight, header.viewTop);
}

void FrameMenuRelay(int item) {
  if (const int command = commandForSelectedNets(item)) return sendToFrame(command);
  if (const Act act = actOn(kActions, item)) act(item);
}
