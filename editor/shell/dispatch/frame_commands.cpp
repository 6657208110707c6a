// The commands that the frame carries out itself. What it leaves alone goes to the options, then
// to the active window.
#include <algorithm>
#include <optional>
#include <string>

#include "editor/base/meanwhile.h"
#include "editor/base/preferences.h"
#include "editor/checks/checks.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/output/output.h"
#include "editor/placer/placer.h"
#include "editor/pour/pour.h"
#include "editor/reports/reports.h"
#include "editor/router/router.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/actions.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/graph_commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/files/board_commands.h"
#include "editor/shell/files/board_environment.h"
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
#include "messages/shell.h"
#include "zibdb.h"
#include "zibdb/running_sweep.h"

namespace {

using texts::board_save::kHeldIsInNoFile;

void route(int command) { UiRouteCommand(command); }

void openWindow(int kind) { UWindowCreate(kind, 0, 0); }

// ---------------------------------------------------------------- files

void fileCommand(int command) { FileDispatch(command); }

/// What goes into the file must know the preferences that concern the library. The autorouter's
/// questions answer themselves, but not those of a person who saves while it runs.
void saveCommand(int command) {
  std::optional<Meanwhile<uint8_t>> asks;
  if (isSweepRunning()) asks.emplace(Flags['b' - 'a'], 0);
  const bool isWhole = storeWhatRests();
  PrefApplyToHeader();
  FileDispatch(command);
  if (!isWhole && command != cmd::kClose) UStatusTextHold(LangStr(kHeldIsInNoFile));
}

void exitEditor() { platform::sendMessage(ApplicWindow, platform::WM_CLOSE); }

void takeNetlist() {
  if (!*pendingNetlist) ComErrInt(34178, 0);
  RevmarkCheck(pendingNetlist);
}

void print() {
  if (Ui && isGraphicKind(Ui->kind))
    UiPrintDialog();
  else
    EditCommand(cmd::kPrintKey);
}

// ---------------------------------------------------------------- derived data

void deletePourMarkers() {
  const dbView header = boardHeader();
  for (int marker = header.errorCount; marker >= 1; --marker) {
    DbError record;
    DbErrorGet(marker, &record);
    if (record.type == kErrPadNotPoured) DbErrorDelete(marker);
  }
}

void rebuildRouting() {
  UiRouteCommand(IDM_LET_GO);
  const bool routes = Ui && Ui->kind == kRouteWindow;
  if (routes) UrObjInvalidate();
  rebuildRouterTrees();
  deletePourMarkers();
  GeoFillsFreeAll();
  if (routes) UrState.mapValid = false;
}

/// Output is made of the board as it is stored: pours would make way for what the pointer carries.
template <auto write>
void output() {
  letGoEverywhere();
  write();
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

/// The post-process sheet begins a preview; any other window ends it, where the design is shown.
int leavePreview(int) {
  if (!isPreviewing() || (Ui && Ui->kind == kPostProcessSheet)) return 0;
  if (LibManUsesOwnDb()) platform::sendMessage(LibManWindow(), platform::WM_CLOSE);
  if (!LibManUsesOwnDb()) endPreview();  // else the person stays there
  return 1;
}

// ---------------------------------------------------------------- windows

void openDensity(int command) {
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
  if (LibManIsOpen()) return UBeep();
  openWindow(kDensityWindow);
}

void openDesign() {
  if (LibManUsesOwnDb() && activeWindow() != windowOfKind(kDesignWindow))
    return void(platform::sendMessage(LibManWindow(), platform::WM_CLOSE));  // and comes back
  if (Ui) Ui->toolFlags = 0;
  if (void* const graph = windowOfKind(kDensityWindow))
    platform::sendMessage(graph, platform::WM_CLOSE);  // which gives the view back
  openWindow(kDesignWindow);
}

void openComponents() {
  if (Ui) Ui->toolFlags = 0;
  openWindow(kComponentSheet);
}

int openAnotherQuery(int) {
  if (Ui && Ui->kind == kDensityWindow) return 0;
  UWindowCreate(kQueryWindow, 0, 1);
  return 1;
}

void arrangeWindows(int command) {
  UEndCommand();
  if (command == cmd::kCascade) platform::cascadeChildFrames(ClientWindow);
  if (command == cmd::kTile) platform::tileChildFrames(ClientWindow, false);
  if (command == cmd::kArrangeIcons) platform::arrangeIcons(ClientWindow);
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

void closeAll() {
  destroyAllWindows();
  platform::showWindow(ClientWindow);
  WinOpenDefaultSet(0);
  placeFirstWindow();
}

void placeBesideSchematic() {
  UEndCommand();
  FindSchematicWindow();
}

void flashFrame() {
  constexpr int kFlashes = 2;
  for (int i = 0; i < kFlashes; ++i) platform::flashWindow(ApplicWindow);
}

// ---------------------------------------------------------------- modes and help

int endHelpPick(int command) {
  if (!helpPickMode) return UiOptionsCommand(command);
  setHelpPick(0);
  return 1;
}

void beginHelpPick() {
  UEndCommand();
  setHelpPick(1);
}

/// Whoever has changed the board, the ratsnest shows what its pours and planes join now, and the
/// markers what is still too close.
void followCopper() {
  if (Mode.busy || !isBoardLoaded() || drawSettings.editsLibrary) return;
  const bool joinsChanged = GeoFollowBoard(), markersChanged = drcFollowBoard();
  if (joinsChanged || markersChanged) ViewRepaintAll();
}

/// A key, a pick or a track may have made another layer current. To redraw is to leave the global
/// one.
void followLayer() {
  if (Mode.busy || !isBoardLoaded() || !UiView || Ui->layer == 0) return;
  if (UiView->paintedLayer >= 0 && UiView->paintedLayer != Ui->layer) WinGraph(cmd::kRedraw);
}

void idle() {
  if (!isSweepRunning()) {
    followCopper();
    followLayer();
    if (!Mode.busy && isBoardLoaded()) QueryFollowBoard();
    UpdateMenuState();
  }
  if (!Mode.busy) showChangedPrompt();
}

void toggleComponentEdits(int command) {
  prefs.allowCompEdits = !prefs.allowCompEdits;
  UMenuSetState(command, prefs.allowCompEdits ? kMenuChecked : kMenuUnchecked);
}

int newFreeItem(int) {  // 0 when the window has no use for it
  if (Ui) Ui->toolFlags = 0;
  return UiRouteCommand(cmd::kNewItem);
}

/// What comes next depends on what is being worked with.
int nextItem(int) {
  if (!Ui || Ui->kind == kDensityWindow) return 0;
  route(Ui->tool == kComponentTool ? cmd::kPickNextComponent
        : Ui->tool == kErrorTool   ? cmd::kSelectNext
                                   : cmd::kNextConnection);
  return 1;
}

void openHelp() { UHelp(kHelpFinder, 0); }
int openDesignTree(int) { return showDesignTree(); }
void newColorRule() { ColorViewProc(cmd::kNewItem); }

/// The session is the person's own: only the editor ends.
void logOff() {
  if (DebugEnabled) exitEditor();
}

// ---------------------------------------------------------------- commands made of others

template <int sheet>
void openSheet() {
  UWindowCreate(sheet, 0, 0);
}

template <int sheet>
void selectIn() {
  openSheet<sheet>();
  UiRouteCommand(cmd::kSelectAll);
}

/// Free vias, test points or jumpers.
template <int what>
void selectAll() {
  openSheet<kComponentSheet>();
  if (Ui) Ui->toolFlags = what;
  UiRouteCommand(cmd::kSelectAll);
}

template <int tool, int then = 0>
void useTool() {
  UiRouteCommand(tool);
  if (then) UiRouteCommand(then);
}

constexpr Action kActions[] = {
#define FRAME(...) asAct<__VA_ARGS__>
#define AUTO(...) asAct<FrameMenuRelay>
#define ROW(name, number, keys, enabled, answer) {number, answer},
#include "editor/shell/command_table.h"
};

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
  const Act act = actOn(kActions, command);
  return act ? act(command) : UiOptionsCommand(command);
}
