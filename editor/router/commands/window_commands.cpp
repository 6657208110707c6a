// The router's commands arrive in a design window of any kind. It is lent to the router as a route
// window without a tool, and given back when the run ends.
#include <utility>

#include "editor/base/lookups.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/router/commands/run.h"
#include "editor/router/router.h"
#include "editor/router/router_commands.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/files/board_environment.h"
#include "editor/views/views.h"
#include "messages/router.h"
#include "platform/messages.h"
#include "zibdb.h"
#include "zibdb/layer_table.h"

namespace {

using namespace texts::router;

struct Loan {
  bool isOpen = false;
  int tool = 0;
};
Loan loan;

bool borrowWindow() {
  const CursorState marked = *Ui;
  const bool hasBox = Ui->dragBoxShown;
  UEndCommand();
  UiRouteCommand(IDM_LET_GO);
  if (!Ui) return false;
  loan = {true, std::exchange(Ui->tool, 0)};
  Ui->returnKind = Ui->kind;
  UiCheckMap();
  // A window that is waiting to be rebuilt would take the router up anew in the middle of the run.
  platform::sendMessage(Ui->block->window, platform::WM_COMMAND, IDM_ALLOC);
  static_cast<CursorState&>(*Ui) = marked;
  Ui->dragBoxShown = hasBox;
  if (Ui->kind == kRouteWindow) return true;
  giveWindowBack();
  return false;
}

/// Those that can carry tracks and that some strategy entry uses.
std::vector<int> layersToRoute() {
  const int current = boardHeader().strategyEntry;
  std::vector<int> layers;
  for (int entry = 0; entry <= kLastSweep; ++entry) {
    changeHeader([&](dbView& header) { header.strategyEntry = uint8_t(entry); });
    DbSf strategy;
    SfGet(&strategy);
    for (int layer = 1; layer <= strategy.layerCount; ++layer)
      if (strategy.layerUse[layer] && carriesTracks(layer) &&
          std::ranges::find(layers, layer) == layers.end())
        layers.push_back(layer);
  }
  changeHeader([&](dbView& header) { header.strategyEntry = uint8_t(current); });
  return layers;
}

bool hasViaBetween(const std::vector<int>& layers) {
  const dbView& header = boardHeader();
  for (int via = 1; via <= std::min(header.viaPadstackCount, header.padstackCount); ++via)
    if (std::ranges::count_if(layers, [&](int layer) { return ThruIsDefined(via, layer); }) > 1)
      return true;
  return false;
}

/// On such a grid a window would hold hardly more than one pad, and a run would not end.
bool isGridTooFine(const std::vector<int>& layers) {
  constexpr int kMostStepsInClearance = 32;
  const int grid = boardHeader().routingGrid / (gridDoubled ? 2 : 1);
  return grid < 2 || std::ranges::any_of(layers, [&](int layer) {
           return LevGetPtr(layer)->trackToTrack / kMostStepsInClearance > grid;
         });
}

/// Why the board cannot be routed, as a text of the message file; 0 when it can.
int whyNotRoutable() {
  const std::vector<int> layers = layersToRoute();
  if (isGridTooFine(layers)) return kTextNoMap;
  if (layers.empty()) return kTextNoLayer;
  if (!hasOutlineAnywhere()) return kTextNoOutline;
  return layers.size() > 1 && !hasViaBetween(layers) ? kTextNoVia : 0;
}

/// Why there is nothing for a batch to do; 0 when it can begin.
int whyNoBatch() {
  if (!hasSweepSwitchedOn()) return kTextNoSweepOn;
  return unroutedCount() > 0 ? whyNotRoutable() : 0;
}

void routeBoard(int command) {
  UEndCommand();
  if (const int reason = whyNoBatch()) return refuseBatch(reason);
  UClearKeyStates();
  keepBoardForUndo();
  const bool isFannedOut = UiFanoutSweeps();
  if (isFannedOut && borrowWindow()) return void(autoCommand(command));
  offerUndoOfRun();
  if (isFannedOut || hasSwitch('b')) endBatchEarly(isFannedOut ? kTextNoMap : kTextStopped);
}

void routeArea(int command) {
  const bool unroutes = command == cmd::kRouteComponent && compRouteStep == kUnrouteComponent;
  if (const int reason = unroutes ? 0 : whyNotRoutable()) return UMessage(LangStr(reason));
  if (!borrowWindow()) return;
  UClearKeyStates();
  if (UrObjValidate(0)) routeAreaCommand(command);
  if (!Mode.choice) giveWindowBack();
}

constexpr int kDisturbNoRun[] = {
    cmd::kPanUp,       cmd::kPanDown,      cmd::kPanLeft,     cmd::kPanRight,
    cmd::kPanOrWindow, cmd::kPanToCursor,  cmd::kZoomIn,      cmd::kZoomInHere,
    cmd::kZoomOut,     cmd::kZoomPrevious, cmd::kZoomAll,     cmd::kZoomWindow,
    cmd::kRedraw,      cmd::kRedrawClear,  cmd::kDrawAll,     cmd::kDrawGrid,
    cmd::kGreyView,    cmd::kAfterPaint,   cmd::kSave,        cmd::kBackup,
    cmd::kStopWork,    cmd::kShowMapCells, cmd::kShowMapVias, cmd::kShowMapObjects};

bool disturbsRun(int command) {
  const bool isInternal = command >= IDM_PROBE_REQUEST && command <= IDM_DEACTIVATE;
  const bool showsLayer = command >= cmd::kFirstLayer && command <= cmd::kFirstLayer + kMaxLayers;
  return !isInternal && !showsLayer && std::ranges::count(kDisturbNoRun, command) == 0;
}

}  // namespace

void stopRunFor(int command) {
  if (Mode.choice == routeChoice && disturbsRun(command)) UEndCommand();
}

void giveWindowBack() {
  if (!std::exchange(loan.isOpen, false) || !Ui) return;
  UiRestoreEnvironment();
  if (loan.tool != 0 && Ui) UiGraphCommand(loan.tool);
}

int routerWindowCommand(int command) {
  switch (command) {
    case cmd::kRouteBoard:
    case cmd::kRouteResume:
      routeBoard(command);
      return 1;
    case cmd::kRouteWindow:
    case cmd::kRouteComponent:
    case cmd::kRepeatPass:
      routeArea(command);
      return 1;
    default:
      return MapPaintCommand(command);
  }
}
