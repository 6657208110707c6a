// What the graphic windows do with a command: first the running mode, then this table, then their
// own kind and the current tool.
#include "editor/shell/dispatch/graph_commands.h"

#include <string>
#include <utility>

#include "editor/base/preferences.h"
#include "editor/checks/checks.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/placer/placer.h"
#include "editor/routing/hand.h"
#include "editor/routing/routing.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/actions.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/shell/scopes.h"
#include "editor/tools/common/session.h"
#include "editor/tools/tools.h"
#include "editor/views/views.h"
#include "messages/shell.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/message_format.h"

namespace {

using namespace texts::dispatch;

enum GridPair { kPlacementGrid, kDetailGrid };

void takeGrid(GridPair pair) {
  const dbView header = boardHeader();
  Ui->gridX = pair == kPlacementGrid ? header.placementGridX : header.detailGridX;
  Ui->gridY = pair == kPlacementGrid ? header.placementGridY : header.detailGridY;
}

void resetPicking() {
  Ui->toolFlags = 0;
  takeGrid(kPlacementGrid);
}

// ---------------------------------------------------------------- choosing a tool

void selectPickingTool(int tool) {
  resetPicking();
  selectTool(tool);
}

/// Once the datum or the drill chart has its place, the former tool comes back.
void placeMark(int tool) {
  toolBeforeMark = Ui->tool;
  selectPickingTool(tool);
}

/// Vias, test points and jumpers are picked on the vias' grid, with the component tool's button up.
void pickOnly(int what) {
  const dbView header = boardHeader();
  Ui->toolFlags = what;
  Ui->gridX = Ui->gridY = header.viaGrid;
  ToolbarSetState(kComponentTool, kMenuUnchecked);
}

/// The commands of `then` are for what has become current.
void goOn(int then) {
  if (then && Ui) UiRouteCommand(then);
}

template <int tool, int then = 0>
void useTool() {
  UiRouteCommand(tool);
  goOn(then);
}

constexpr int kEverything = 0;

/// With the component tool: everything, kFreeVia, kTestPoint or kJumper.
template <int what, int then = 0>
void pick() {
  UiRouteCommand(kComponentTool);
  if (!Ui) return;
  if (what == kEverything)
    resetPicking();
  else
    pickOnly(what);
  goOn(then);
}

// ---------------------------------------------------------------- opening a sheet

void listComponents() {
  UWindowCreate(kComponentSheet, 0, 0);
  if (!Ui) return;
  resetPicking();
  goOn(cmd::kSelectAll);
}

void listErrors() {
  UiRouteCommand(kErrorTool);
  UWindowCreate(kErrorSheet, 0, 0);
}

void selectNets() {
  UWindowCreate(kNetSheet, 0, 0);
  goOn(cmd::kSelectAll);
}

// ---------------------------------------------------------------- single commands

int moveMouse(int command) {
  UiUpdateStatus();
  return UiWindowEvent(command);
}

int dragMouse(int command) {
  UiShowDragSize();
  return UiWindowEvent(command);
}

int switchMode(int) {
  return UiGraphCommand(Ui->kind == kPlaceWindow ? cmd::kPlaceMode : cmd::kOnlineChecks);
}

int setCommandStates(int) {
  OutStr("*** uigraph::initMenu");
  initMenu();
  return 1;
}

int followGrid(int command) {
  if (!UiToolEvent(command) && !UiWindowEvent(command)) takeGrid(kDetailGrid);
  return 1;
}

int showEdit(int command) {
  HighlightForgetEdited();
  if (!UiWindowEvent(command)) ComErrInt(56019, Ui->kind);
  return 1;
}

int openPopupMenu(int command) { return UiToolEvent(command) || UiWindowEvent(command); }

int placeBatch(int) {
  UStatusSetPrefix(LangStr(kPlacing));
  UiUpdateStatus();
  UiRouteCommand(IDM_LET_GO);
  USetCursor(kCursorBusy);
  // It shows no tracks, so a person who gets nothing but an answer keeps the window that they had.
  if (Ui->kind != kPlaceWindow && hasPlacePassWaiting()) UiGraphCommand(cmd::kPlaceMode);
  UpStartBatch();
  return 1;
}

void editGroup() {
  resetPicking();
  UiRouteCommand(cmd::kProperties);
}

void zoomInHere() { UiRouteCommand(cmd::kZoomIn); }
void deleteTestPoints() { frViaTouchAll(kTestPoint); }

int renameSelected(int) {
  UiRouteCommand(IDM_LET_GO);
  {
    WaitCursor wait;
    UpRenameSelected();
  }
  WinRedrawAll();
  return 1;
}

/// With nothing picked, the properties are those of the current layer.
int editProperties(int command) {
  if (AltGetDepth() > 0 || Ui->kind == kLibraryWindow || Ui->layer == 0 ||
      Ui->tool == kDimensionTool)
    return UiWindowEvent(command);
  AltPush();
  putInEdit(kKindLayer, Ui->layer, LevGetPtr(Ui->layer), 0);
  return editLoadedLayers(), 1;
}

/// Not for windows without connections.
int editConnections(int command) {
  if (Ui->kind == kLibraryWindow || Ui->kind == kDensityWindow) return 0;
  if (command == cmd::kMinimiseConnections)  // a tool may have its own way
    return UiWindowEvent(command) || (AltGetDepth() == 0 && tools::minimiseConnections());
  const int tool = std::exchange(Ui->tool, kRouteTool);
  WinRecord* const window = Ui;
  const int result = UiWindowEvent(command);
  if (Ui == window && Ui->tool == kRouteTool) Ui->tool = tool;
  return result;
}

int stepWidth(int command) {
  UrWidthStep(widthStepOf(command));
  return 1;
}

int chooseComponents(int) {
  UiRouteCommand(kComponentTool);
  resetPicking();
  SelectCriteriaDialog();
  return 1;
}

int showSheetOfTool(int command) {
  const bool texts = command == cmd::kSelectTexts;
  const int tool = texts ? kTextTool : kObstacleTool;
  const int sheet = texts ? kTextSheet : kObstacleSheet;
  if (Ui->tool != tool) UiRouteCommand(tool);
  if (Ui->kind != sheet) UWindowCreate(sheet, 0, 0);
  if (Ui && Ui->kind == sheet) UiRouteCommand(command);
  return 1;
}

constexpr int kToolsWithoutHighlight[] = {
    kNoTool,      kDatumTool, kDrillChartTool,  kMatrixTool,     kRouteTool,    kPlainPathTool,
    kViaPathTool, kSteerTool, kManualShoveTool, kConnectionTool, kGateSwapTool, kErrorTool};

/// What is being edited follows the pointer as a ghost, or rests and is highlighted.
int toggleFollowing(int) {
  if (isOneOf(kToolsWithoutHighlight, Ui->tool) || AltGetDepth() == 0) return 1;
  UiRouteCommand(IDM_RELEASE);
  Ui->followsPointer = !Ui->followsPointer;
  UiRouteCommand(IDM_EXPOSE);
  return 1;
}

/// Letting go is a click for the tools that hold what they pick, unless that follows the pointer.
bool isClickToLetGo() {
  if (!Mode.choice || Ui->followsPointer || (Ui->flags & kWinBoxDrag)) return false;
  if (Ui->tool == kPinTool) return Ui->kind == kLibraryWindow || prefs.allowCompEdits;
  return Ui->tool == kComponentTool || Ui->tool == kObstacleTool || Ui->tool == kTextTool;
}

/// Modes that store something else when they are let go answer IDM_SYNC themselves.
int storeResting(int) {
  if (!isClickToLetGo() || AltGetDepth() == 0 || editChangesNothing()) return 1;
  Mode.choice(IDM_SELECT);
  return Mode.lacksRoom = AltGetDepth() > 0, 1;
}

constexpr Action kActions[] = {
#define BOARD(...) __VA_OPT__(asAct<__VA_ARGS__>)
#define ROW(name, number, keys, enabled, answer) {number, answer},
#include "editor/shell/command_table.h"
};

}  // namespace

int routeInStyle(int command) {
  if (!Ui || !Ui->graphic) return 0;
  const bool segments = command == cmd::kSegmentEditing || command == cmd::kStartSegmentEditing;
  if (command != kManualShoveTool) prefs.autoVertex = 0;
  prefs.autoSeg = segments;
  prefs.autoRip = !segments;
  UiRouteCommand(command == kManualShoveTool ? int{kManualShoveTool} : int{kRouteTool});
  return 1;
}

int UiGraphCommand(int command) {
  if (!Ui) return 0;
  if (command == IDM_LET_GO && Mode.choice && !Mode.busy)
    UClearKeyStates();  // this Escape does not interrupt what it begins
  if (command == IDM_LET_GO && isClickToLetGo()) Mode.choice(IDM_SELECT);
  if (Mode.choice && Mode.choice(command) == 1) return 1;
  if (!Ui) return 0;
  if (command == IDM_ALLOC) HighlightLastClear();
  const Act act = actOn(kActions, command);
  const int result = (act ? act(command) : UiWindowEvent(command)) != 0;
  return command == IDM_LET_GO ? 1 : result;
}

int UiWindowEvent(int command) {
  switch (Ui->kind) {
    case kRouteWindow:
      return UrRouteWinCommand(command);
    case kDesignWindow:
      return UrDesignWinCommand(command);
    case kDensityWindow:
      return DensityCommand(command);
    case kPlaceWindow:
    case kLibraryWindow:
      return PlaceWindowCommand(command);
    default:
      return UiToolEvent(command);
  }
}

void UiShowDragSize() {
  const auto units = [](int value) { return std::string(UiUnitsFromBase(value)); };
  UStatusText(messageText(texts::dispatch::kDragSize, units(Ui->relativeX), units(Ui->relativeY),
                          units(std::abs(Ui->snappedX - Ui->pressX)),
                          units(std::abs(Ui->snappedY - Ui->pressY)))
                  .c_str());
}
