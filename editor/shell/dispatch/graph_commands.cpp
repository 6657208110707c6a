// What the graphic windows do with a command: first the running mode, then this table, then their
// own kind and the current tool.
#include "editor/shell/dispatch/graph_commands.h"

#include <string>
#include <utility>

#include "editor/base/no_change.h"
#include "editor/base/preferences.h"
#include "editor/checks/checks.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/placer/placer.h"
#include "editor/router/router.h"
#include "editor/routing/hand.h"
#include "editor/routing/routing.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/actions.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/shell/scopes.h"
#include "editor/tools/common/session.h"
#include "editor/tools/tools.h"
#include "editor/views/views.h"
#include "messages/shell.h"
#include "zibdb.h"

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

constexpr int kPlainTools[] = {kNoTool,        kDimensionTool, kMatrixTool,     kRouteTool,
                               kPlainPathTool, kViaPathTool,   kSteerTool,      kManualShoveTool,
                               kTextTool,      kObstacleTool,  kConnectionTool, kErrorTool,
                               kMeasureTool};
constexpr int kPickingTools[] = {kDatumTool, kDrillChartTool, kComponentTool,
                                 kPinTool,   kGateSwapTool,   kBlockTool};

// ---------------------------------------------------------------- commands made of others

constexpr int kKeep = -1;  ///< what is picked stays as it is

/// Done from left to right; 0 and kKeep leave a column out.
struct Shortcut {
  int command;
  int first;   ///< routed before all else, usually a tool
  int pick;    ///< 0 everything, 1 free vias, 2 test points, 4 jumpers
  int window;  ///< opened
  int then;    ///< routed last
};

constexpr Shortcut kShortcuts[] = {
    {cmd::kPickPins, kPinTool, kKeep, 0, 0},
    {cmd::kSelectByCriteria, kComponentTool, 0, 0, cmd::kSelectAll},
    {cmd::kSelectGroup, kComponentTool, 0, 0, cmd::kSelectAll},
    {cmd::kEditGroup, 0, 0, 0, cmd::kProperties},
    {cmd::kPickTexts, kTextTool, kKeep, 0, 0},
    {cmd::kNewText, kTextTool, kKeep, 0, cmd::kNewItem},
    {cmd::kPickObstacles, kObstacleTool, kKeep, 0, 0},
    {cmd::kNewObstacle, kObstacleTool, kKeep, 0, cmd::kNewItem},
    {cmd::kShowComponents, 0, 0, kComponentSheet, cmd::kSelectAll},
    {cmd::kShowErrors, kErrorTool, kKeep, kErrorSheet, 0},
    {cmd::kNewFreeVia, kComponentTool, 1, 0, cmd::kNewItem},
    {cmd::kPickFreeVias, kComponentTool, 1, 0, 0},
    {cmd::kNewTestPoint, kComponentTool, 2, 0, cmd::kNewItem},
    {cmd::kPickTestPoints, kComponentTool, 2, 0, 0},
    {cmd::kPickJumpers, kComponentTool, 4, 0, 0},
    {cmd::kNewJumper, kComponentTool, 4, 0, cmd::kNewItem},
    {cmd::kSelectNetRows, 0, kKeep, kNetSheet, cmd::kSelectAll},
    {cmd::kZoomInHere, 0, kKeep, 0, cmd::kZoomIn},
    {cmd::kPickComponents, kComponentTool, 0, 0, 0},
    {cmd::kMeasure, kMeasureTool, kKeep, 0, 0},
    {cmd::kNewMeasurement, kMeasureTool, kKeep, 0, 0},
    {cmd::kMarkBlock, kBlockTool, kKeep, 0, 0},
};

/// Vias, test points and jumpers are picked on the vias' grid, with the component tool's button up.
void pickOnly(int what) {
  const dbView header = boardHeader();
  Ui->toolFlags = what;
  Ui->gridX = Ui->gridY = header.viaGrid;
  ToolbarSetState(kComponentTool, kMenuUnchecked);
}

void run(const Shortcut& shortcut) {
  if (shortcut.first) UiRouteCommand(shortcut.first);
  if (shortcut.window) UWindowCreate(shortcut.window, 0, 0);
  if (!Ui) return;
  if (shortcut.pick == 0) resetPicking();
  if (shortcut.pick > 0) pickOnly(shortcut.pick);
  if (shortcut.then) UiRouteCommand(shortcut.then);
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
  DbLev layer;
  LevGet(Ui->layer, &layer);
  AltPush();
  AltPut(kKindLayer, Ui->layer, 0, &layer);
  const int accepted = UeLevel();
  if (accepted) UBroadcastCommand(IDM_ALT_NOTIFY);
  AltPop(accepted);
  return 1;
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

/// The layer's rules change as one step, so that one Undo brings it back. Who looks at other layers
/// has changed nothing that must be saved.
int toggleLayer(int) {
  const NoChange onlyLooking;
  const int layer = Ui->layer;
  const bool hide = UiView && UiView->drawn[layer];
  SetLevelVisibility(!hide);
  const dbView header = boardHeader();
  AltPush();
  for (int rule = 1; rule <= header.colorRuleCount; ++rule) {
    DbColor record;
    DbColorGet(rule, &record);
    if (record.layer != layer) continue;
    record.value = hide ? record.value | kColorHidden : record.value & ~kColorHidden;
    AltPut(kKindColorRule, rule, 0, &record);
  }
  AltPop(1);
  MzLevTableUpdate();
  WinRedraw(0);
  UMenuSetState(cmd::kUndo, kMenuEnabled);
  return 1;
}

constexpr int kToolsWithoutHighlight[] = {
    kNoTool,      kDatumTool, kDrillChartTool,  kMatrixTool,     kRouteTool,    kPlainPathTool,
    kViaPathTool, kSteerTool, kManualShoveTool, kConnectionTool, kGateSwapTool, kErrorTool};

/// What is being edited follows the pointer as a ghost, or rests and is highlighted.
int toggleFollowing(int) {
  if (isOneOf(kToolsWithoutHighlight, Ui->tool) || AltGetDepth() == 0) return 1;
  UiRouteCommand(IDM_RELEASE);
  Ui->dragInitialised = !Ui->dragInitialised;
  UiRouteCommand(IDM_EXPOSE);
  return 1;
}

constexpr Action kActions[] = {
    {IDM_MOUSE_MOVE, moveMouse},
    {IDM_MOUSE_DRAG, dragMouse},
    {IDM_MODE, switchMode},
    {IDM_INIT, setCommandStates},
    {IDM_GRID_CHANGED, followGrid},
    {IDM_ALT_NOTIFY, showEdit},
    {IDM_PROBE_NOTIFY, just<UiDoProbe>},
    {IDM_CONTEXT_MENU, openPopupMenu},
    {cmd::kPolarArray, just<UiPolarArray>},
    {cmd::kFanoutBoard, just<UiFanoutBoard>},
    {cmd::kFanoutWindow, just<UiFanoutArea>},
    {cmd::kFanoutComponent, just<UiFanoutComponent>},
    {cmd::kAutoplace, placeBatch},
    {cmd::kCheckPlacement, with<checkCommand>},
    {cmd::kCheckSpacing, with<checkCommand>},
    {cmd::kCheckRules, with<checkCommand>},
    {cmd::kCheckConnections, with<checkCommand>},
    {cmd::kCheckWindow, with<checkCommand>},
    {cmd::kCheckWindowSpacing, with<checkCommand>},
    {cmd::kCheckWindowConnections, with<checkCommand>},
    {cmd::kCleanUp, with<checkCommand>},
    {cmd::kPlaceTestPoints, with<checkCommand>},
    {cmd::kTuneLengths, with<checkCommand>},
    {cmd::kRenameComponents, renameSelected},
    {cmd::kFind, just<UiFindDialog>},
    {cmd::kProperties, editProperties},
    {cmd::kConvertToJumpers, with<LevObjCommand>},
    {cmd::kDeleteAllJumpers, with<LevObjCommand>},
    {cmd::kUndo, just<UiGraphUndo>},
    {cmd::kChooseCurrentLayer, just<UiLayerDialog>},
    {cmd::kChooseLayer, just<UiLayerDialog>},
    {cmd::kMinimiseConnections, editConnections},
    {cmd::kShowNet, editConnections},
    {cmd::kFollowPointer, toggleFollowing},
    {cmd::kOnlineChecks, just<toggleOnlineChecks>},
    {cmd::kPlaceMode, just<togglePlaceKind>},
    {cmd::kLayerVisibility, toggleLayer},
    {cmd::kQueueForPlacement, chooseComponents},
    {cmd::kWider, stepWidth},
    {cmd::kNarrower, stepWidth},
    {cmd::kDefaultRouting, routeInStyle},
    {cmd::kStartSegmentEditing, routeInStyle},
    {cmd::kViaArray, just<frViaMatrixCommand>},
    {cmd::kStitchWithVias, just<UcFrViaStitch>},
    {cmd::kDeleteAllTestPoints, [](int) { return frViaTouchAll(2), 1; }},
    {cmd::kSelectTexts, showSheetOfTool},
    {cmd::kSelectObstacles, showSheetOfTool},
};

/// Letting go without having dragged is a click for the tools that hold what they pick.
bool isClick(int command) {
  if (command != IDM_LET_GO || !Mode.choice || Ui->dragInitialised || (Ui->flags & kWinBoxDrag))
    return false;
  if (Ui->tool == kPinTool) return Ui->kind == kLibraryWindow || prefs.allowCompEdits;
  return Ui->tool == kComponentTool || Ui->tool == kObstacleTool || Ui->tool == kTextTool;
}

int actOn(int command) {
  if (isOneOf(kPickingTools, command)) {
    if (command == kDatumTool || command == kDrillChartTool) toolBeforeMark = Ui->tool;
    resetPicking();
    selectTool(command);
    return 1;
  }
  if (isOneOf(kPlainTools, command)) {
    selectTool(command);
    return 1;
  }
  for (const Action& action : kActions)
    if (action.command == command) return action.act(command);
  for (const Shortcut& shortcut : kShortcuts) {
    if (shortcut.command != command) continue;
    run(shortcut);
    return 1;
  }
  return UiWindowEvent(command);
}

}  // namespace

int routeInStyle(int command) {
  const bool segments = command == cmd::kSegmentEditing || command == cmd::kStartSegmentEditing;
  if (command != kManualShoveTool) prefs.autoVertex = 0;
  prefs.autoSeg = segments;
  prefs.autoRip = !segments;
  UiRouteCommand(command == kManualShoveTool ? int{kManualShoveTool} : int{kRouteTool});
  return 1;
}

int UiGraphCommand(int command) {
  if (!Ui) return 0;
  if (isClick(command)) Mode.choice(IDM_SELECT);
  if (Mode.choice && Mode.choice(command) == 1) return 1;
  if (!Ui) return 0;
  if (command == IDM_ALLOC) HighlightLastClear();
  const int result = actOn(command) != 0;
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
  const std::string text = " [" + units(Ui->relativeX) + ", " + units(Ui->relativeY) +
                           "]  Width = " + units(std::abs(Ui->snappedX - Ui->pressX)) +
                           ", Height = " + units(std::abs(Ui->snappedY - Ui->pressY));
  UStatusText(text.c_str());
}
