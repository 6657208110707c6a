// The commands that the frame carries out itself. What it leaves alone goes to the options, then
// to the active window.
#include <algorithm>
#include <string>

#include "editor/base/preferences.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/output/output.h"
#include "editor/placer/placer.h"
#include "editor/pour/pour.h"
#include "editor/reports/reports.h"
#include "editor/router/router.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/actions.h"
#include "editor/shell/dispatch/graph_commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/files/board_commands.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/frame_window.h"
#include "editor/shell/frame/outside.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/library/library_manager.h"
#include "editor/shell/menus/auto_menu.h"
#include "editor/shell/menus/menus.h"
#include "editor/shell/settings/options.h"
#include "editor/tools/tools.h"
#include "editor/views/views.h"
#include "zibdb.h"

namespace {

int route(int command) {
  UiRouteCommand(command);
  return 1;
}

int openWindow(int kind) {
  UWindowCreate(kind, 0, 0);
  return 1;
}

// ---------------------------------------------------------------- files

int fileCommand(int command) {
  FileDispatch(command);
  return 1;
}

/// What goes into the file must know the preferences that concern the library.
int fileCommandWithPreferences(int command) {
  PrefApplyToHeader();
  return fileCommand(command);
}

int exitEditor(int) {
  platform::sendMessage(ApplicWindow, platform::WM_CLOSE);
  return 1;
}

int takeNetlist(int) {
  if (!*pendingNetlist) ComErrInt(34178, 0);
  RevmarkCheck(pendingNetlist);
  return 1;
}

int print(int) {
  if (Ui && isGraphicKind(Ui->kind))
    UiPrintDialog();
  else
    EditCommand(cmd::kPrintKey);
  return 1;
}

// ---------------------------------------------------------------- derived data

void deletePourMarkers() {
  constexpr int kPourError = 26;
  const dbView header = boardHeader();
  for (int marker = header.errorCount; marker >= 1; --marker) {
    DbError record;
    DbErrorGet(marker, &record);
    if (record.type == kPourError) DbErrorDelete(marker);
  }
}

int rebuildRouting(int) {
  UiRouteCommand(IDM_LET_GO);
  const bool routes = Ui && Ui->kind == kRouteWindow;
  if (routes) UrObjInvalidate();
  rebuildRouterTrees();
  deletePourMarkers();
  GeoFillsFreeAll();
  if (routes) UrState.mapValid = false;
  return 1;
}

/// Output is made of the board as it is stored: pours would make way for what the pointer carries.
template <auto write>
int output(int) {
  letGoEverywhere();
  write();
  return 1;
}

void postProcess() {
  rebuildRouterTrees();
  PPRunStart();
  PPProcessRow(0);
  PPRunFinish(0);
}

void plot() {
  PPRowsReload();
  DoPlots(0);
}

/// The post-process sheet begins a preview; any other window ends it.
int leavePreview(int) {
  if (!isPreviewing() || (Ui && Ui->kind == kPostProcessSheet)) return 0;
  endPreview();
  return 1;
}

// ---------------------------------------------------------------- windows

int openDensity(int command) {
  struct Detail {
    int command;
    const char* name;
  };
  constexpr Detail kDetails[] = {{cmd::kDensityFine, "FINE"},
                                 {cmd::kDensityMedium, "MEDIUM"},
                                 {cmd::kDensityCoarse, "COARSE"}};
  for (const Detail& detail : kDetails)
    if (detail.command == command)
      USetProfileString("VANTRY_GLOBALS", "DEFAULT_DENSITY_MAP", detail.name);
  if (command != kDensityWindow && Ui && Ui->kind == kDensityWindow) return route(command);
  if (LibManIsOpen()) {
    UBeep();
    return 1;
  }
  return openWindow(kDensityWindow);
}

int openDesign(int) {
  if (LibManIsOpen()) {
    void* const child = activeWindow();
    platform::sendMessage(child, platform::WM_CLOSE);
    if (child && activeWindow() == child) return 1;
  }
  if (Ui) Ui->toolFlags = 0;
  return openWindow(kDesignWindow);
}

int openComponents(int) {
  if (Ui) Ui->toolFlags = 0;
  return openWindow(kComponentSheet);
}

int openAnotherQuery(int) {
  if (Ui && Ui->kind == kDensityWindow) return 0;
  UWindowCreate(kQueryWindow, 0, 1);
  return 1;
}

int arrangeWindows(int command) {
  UEndCommand();
  if (command == cmd::kCascade) platform::cascadeChildFrames(ClientWindow);
  if (command == cmd::kTile) platform::tileChildFrames(ClientWindow, false);
  if (command == cmd::kArrangeIcons) platform::arrangeIcons(ClientWindow);
  return 1;
}

void destroyAllWindows() {
  const auto first = [] {
    const std::vector<void*> children = platform::childrenOf(ClientWindow);
    const auto child = std::find_if(children.begin(), children.end(),
                                    [](void* window) { return !platform::ownerOf(window); });
    return child == children.end() ? nullptr : *child;
  };
  while (void* const child = first()) platform::destroyWindow(child);
}

int closeAll(int) {
  destroyAllWindows();
  platform::showWindow(ClientWindow);
  WinOpenDefaultSet(0);
  prefs.activateOnLineDrc = prefs.instantaneousReconnMode = 0;
  placeFirstWindow();
  return 1;
}

int placeBesideSchematic(int) {
  UEndCommand();
  FindSchematicWindow();
  return 1;
}

int flashFrame(int) {
  constexpr int kFlashes = 2;
  for (int i = 0; i < kFlashes; ++i) platform::flashWindow(ApplicWindow);
  return 1;
}

// ---------------------------------------------------------------- modes and help

int endHelpPick(int command) {
  if (!helpPickMode) return UiOptionsCommand(command);
  setHelpPick(0);
  return 1;
}

int beginHelpPick(int) {
  UEndCommand();
  setHelpPick(1);
  return 1;
}

/// Whoever has changed the board, the ratsnest shows what its pours and planes join now.
void followCopper() {
  if (Mode.busy || !isBoardLoaded() || drawSettings.editsLibrary) return;
  if (GeoFollowBoard()) ViewRepaintAll();
}

/// A key, a pick or a track may have made another layer current.
void followLayer() {
  if (Mode.busy || !isBoardLoaded() || !UiView) return;
  if (UiView->paintedLayer >= 0 && UiView->paintedLayer != Ui->layer) WinGraph(cmd::kRedraw);
}

int idle(int) {
  if (boardHeader().strategyEntry == 0) {
    followCopper();
    followLayer();
    UpdateMenuState();
  }
  if (!Mode.busy) showChangedPrompt();
  return 1;
}

int toggleComponentEdits(int command) {
  prefs.allowCompEdits = !prefs.allowCompEdits;
  UMenuSetState(command, prefs.allowCompEdits ? kMenuChecked : kMenuUnchecked);
  return 1;
}

int newFreeItem(int) {
  if (Ui) Ui->toolFlags = 0;
  return UiRouteCommand(cmd::kNewItem);
}

/// What comes next depends on what is being worked with.
int nextItem(int) {
  if (!Ui || Ui->kind == kDensityWindow) return 0;
  if (Ui->tool == kComponentTool) return route(cmd::kPickNextComponent);
  return route(Ui->tool == kErrorTool ? int{cmd::kSelectNext} : cmd::kNextConnection);
}

/// The session is the person's own: only the editor ends.
int logOff(int command) { return DebugEnabled ? exitEditor(command) : 1; }

constexpr Action kActions[] = {
    {IDM_LET_GO, endHelpPick},
    {IDM_ALIVE, flashFrame},
    {IDM_IDLE, idle},
    {1, just<UBeep>},
    {cmd::kRetiredImport, just<UBeep>},
    {cmd::kRetiredExport, just<UBeep>},
    {cmd::kBackup, fileCommandWithPreferences},
    {cmd::kSaveAs, fileCommandWithPreferences},
    {cmd::kSaveStrategy, fileCommandWithPreferences},
    {cmd::kSave, fileCommandWithPreferences},
    {cmd::kClose, fileCommandWithPreferences},
    {cmd::kOpen, fileCommand},
    {cmd::kLoadOther, fileCommand},
    {cmd::kNew, fileCommand},
    {cmd::kExit, exitEditor},
    {cmd::kPrint, print},
    {cmd::kRebuildRouting, rebuildRouting},
    {cmd::kNetlistArrived, takeNetlist},
    {cmd::kDensityFine, openDensity},
    {cmd::kDensityMedium, openDensity},
    {cmd::kDensityCoarse, openDensity},
    {kDensityWindow, openDensity},
    {cmd::kDesignTree, [](int) { return showDesignTree(); }},
    {cmd::kReports, output<RptGenerate>},
    {cmd::kRunPostProcess, output<postProcess>},
    {cmd::kDrillTape, output<DrillTapeRun>},
    {cmd::kPlot, output<plot>},
    {cmd::kPlotPreview, leavePreview},
    {cmd::kDesignNotes, just<editDesignNotes>},
    {kRouteTool, routeInStyle},
    {cmd::kSegmentEditing, routeInStyle},
    {kManualShoveTool, routeInStyle},
    {cmd::kSheetsButton, with<ToolbarDropMenu>},
    {cmd::kOutputButton, with<ToolbarDropMenu>},
    {cmd::kComponentEdits, toggleComponentEdits},
    {cmd::kNewColorRule, [](int) { return ColorViewProc(cmd::kNewItem), 1; }},
    {cmd::kRouteSettings, just<UiRouteOptions>},
    {cmd::kFanoutSettings, just<UiFanoutOptions>},
    {cmd::kTestPointSettings, just<UiTestPointOptions>},
    {cmd::kRenameOrder, just<RenameDirDialog>},
    {cmd::kGerberSettings, just<PPGerberPrefDialog>},
    {cmd::kPreferences, just<PrefDialog>},
    {cmd::kViaArraySettings, just<UiFrViaArrayDialog>},
    {cmd::kJumperSettings, just<UiJumperSetup>},
    {cmd::kCascade, arrangeWindows},
    {cmd::kTile, arrangeWindows},
    {cmd::kArrangeIcons, arrangeWindows},
    {cmd::kCloseAll, closeAll},
    {cmd::kNewQueryWindow, openAnotherQuery},
    {cmd::kBesideSchematic, placeBesideSchematic},
    {cmd::kHelpCursor, beginHelpPick},
    {cmd::kHelpContents, [](int) { return UHelp(kHelpFinder, 0), 1; }},
    {cmd::kUsersGuide, with<openDocument>},
    {cmd::kRouterGuide, with<openDocument>},
    {cmd::kHomePage, with<openDocument>},
    {cmd::kSupport, with<openDocument>},
    {cmd::kTutorial, just<startTutorial>},
    {cmd::kAllManuals, just<showManuals>},
    {kDesignWindow, openDesign},
    {kComponentSheet, openComponents},
    {cmd::kExitAtOnce, logOff},
    {cmd::kNewFree, newFreeItem},
    {cmd::kNewComponent, newFreeItem},
    {cmd::kCopyPicked, newFreeItem},
    {cmd::kSelectNext, nextItem},
    {cmd::kDrillChartSettings, with<DrillChartTool>},
    {cmd::kMeasureOnGrid, with<MeasureTool>},
    {cmd::kDimensionOnGrid, with<DimensionTool>},
    {cmd::kDimensionAtOutlines, with<DimensionTool>},
    {cmd::kDimensionAtPads, with<DimensionTool>},
    {cmd::kDimensionGridless, with<DimensionTool>},
    {cmd::kDimensionRelative, with<DimensionTool>},
    {cmd::kDimensionAbsolute, with<DimensionTool>},
    {cmd::kBlockTakesLocked, with<BlockTool>},
    {cmd::kBlockKeepsTracks, with<BlockTool>},
    {cmd::kBlockTakesInvisible, with<BlockTool>},
};

/// Commands that only lead to others: a window, then something for it.
struct Shortcut {
  int command;
  enum Way { Frame, Window, Route } way;
  int target;
  int then = 0;   ///< routed last
  int pick = -1;  ///< what the component tool picks in it; -1 leaves that
};

constexpr Shortcut kShortcuts[] = {
    {cmd::kLibraryManager, Shortcut::Frame, kLibraryWindow},
    {cmd::kQueryButton, Shortcut::Window, kQueryWindow},
    {cmd::kColors, Shortcut::Window, kColorSheet},
    {cmd::kGlobalSpacing, Shortcut::Frame, kSpacingSheet},
    {cmd::kPlaceStrategy, Shortcut::Frame, kPlaceStrategySheet},
    {cmd::kPlaceSettings, Shortcut::Frame, cmd::kPlaceOptionsDialog},
    {cmd::kRouteLayers, Shortcut::Frame, kStrategyLayerSheet},
    {cmd::kRouteStrategy, Shortcut::Frame, kRouteStrategySheet},
    {cmd::kRouteSweeps, Shortcut::Frame, kSweepSheet},
    {cmd::kThermalSettings, Shortcut::Frame, cmd::kThermalDistances},
    {cmd::kShowPostProcess, Shortcut::Window, kPostProcessSheet},
    {cmd::kPostProcessSettings, Shortcut::Window, kPostProcessSheet},
    {cmd::kSelectPackages, Shortcut::Window, kPackageSheet, cmd::kSelectAll},
    {cmd::kSelectFootprints, Shortcut::Window, kFootprintSheet, cmd::kSelectAll},
    {cmd::kSelectPadstacks, Shortcut::Window, kPadstackSheet, cmd::kSelectAll},
    {cmd::kSelectApertures, Shortcut::Window, kApertureSheet, cmd::kSelectAll},
    {cmd::kSelectNets, Shortcut::Window, kNetSheet, cmd::kSelectAll},
    {cmd::kSelectFreeVias, Shortcut::Window, kComponentSheet, cmd::kSelectAll, 1},
    {cmd::kSelectTestPoints, Shortcut::Window, kComponentSheet, cmd::kSelectAll, 2},
    {cmd::kSelectJumpers, Shortcut::Window, kComponentSheet, cmd::kSelectAll, 4},
    {cmd::kPickDimensions, Shortcut::Route, kDimensionTool},
    {cmd::kShowDrills, Shortcut::Window, kDrillSheet},
    {cmd::kPickConnections, Shortcut::Route, kConnectionTool},
    {cmd::kStartConnectionTool, Shortcut::Route, kConnectionTool},
    {cmd::kShowPadstacks, Shortcut::Frame, kPadstackSheet},
    {cmd::kShowLayers, Shortcut::Window, kLayerSheet},
    {cmd::kDrillSymbol, Shortcut::Route, cmd::kDrillSymbol},
    {cmd::kNewDimension, Shortcut::Route, kDimensionTool, cmd::kNewItem},
    {cmd::kStartMatrixTool, Shortcut::Route, kMatrixTool},
    {cmd::kPickErrors, Shortcut::Route, kErrorTool},
};

int take(const Shortcut& shortcut) {
  switch (shortcut.way) {
    case Shortcut::Frame:
      sendToFrame(shortcut.target);
      return 1;
    case Shortcut::Route:
      UiRouteCommand(shortcut.target);
      break;
    case Shortcut::Window:
      UWindowCreate(shortcut.target, 0, 0);
      break;
  }
  if (shortcut.pick >= 0 && Ui) Ui->toolFlags = shortcut.pick;
  if (shortcut.then) UiRouteCommand(shortcut.then);
  return 1;
}

/// Sheets and the library window; the others have an action of their own.
bool isWindowKind(int command) {
  return command == kStatisticsWindow || command == kLibraryWindow ||
         (command >= kLayerSheet && command <= kDrillSheet && command % 2 == 0);
}

void trace(int command) {
  char text[256];
  if (LangTest(command, 255, text) == 1)
    OutFormat("FrameCommand: id=%u \"%s\"", static_cast<unsigned>(command), text);
  else
    OutFormat("FrameCommand: id=%u", static_cast<unsigned>(command));
  OutFormat("FrameCommand: id=%u", static_cast<unsigned>(command));
  OutFormat("RecorderIsActive: %d", RecorderActive);
}

}  // namespace

int FrameCommand(int command) {
  command &= 0xFFFF;
  if (DebugMode) trace(command);
  if (RecorderActive) RecorderMenu(command);
  for (const Action& action : kActions)
    if (action.command == command) return action.act(command);
  for (const Shortcut& shortcut : kShortcuts)
    if (shortcut.command == command) return take(shortcut);
  if (isWindowKind(command)) return openWindow(command);
  if (isAutoMenuCommand(command)) {
    FrameMenuRelay(command);
    return 1;
  }
  return UiOptionsCommand(command);
}
