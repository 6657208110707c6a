/*
 * Drives the editor through its commands on whatever board is loaded, in named stations that the
 * tests look up in kStations. A station sends commands through give() or handle(), and letItWork()
 * runs each one until the editor is no longer busy. That function also resets
 * secondsWithoutAnswer, which the watchdog of the tests counts up, so the time limit applies to
 * single commands. openDamagedBoard() comes first and loads the board that the stations work on.
 */
#include "stations.h"

#include <sys/wait.h>

#include "editor/base/preferences.h"
#include "editor/sheets/window/grid.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/files/board_file.h"
#include "editor/shell/frame/windows.h"
#include "support/editor_run.h"
#include "support/programs.h"
#include "zibdb/corners.h"

namespace {

using namespace cmd;
namespace script = platform::script;
using Commands = std::initializer_list<int>;

/// Long work is watched for a while and then stopped.
void letItWork() {
  // Steps 0 to 39 feed idle commands to the work, unless a second of processor time passes first.
  // After that every turn asks it to stop, until the editor is no longer busy.
  constexpr int kStepsWatched = 40;
  script::settle();
  const std::clock_t longest = std::clock() + CLOCKS_PER_SEC;
  for (int step = 0; ::Mode.busy && activeWindow(); ++step) {
    if (step >= kStepsWatched || std::clock() > longest)
      send(kStopWork), send(IDM_LET_GO);
    else
      platform::sendMessage(activeWindow(), platform::WM_COMMAND, IDM_IDLE);
    script::settle();
  }
  // Both are cleared after the work has ended: the watchdog may have asked for a stop meanwhile,
  // and that request must not reach the next command.
  secondsWithoutAnswer = 0;
  UStopRequest(0);
  UClearKeyStates();
}

/// The dialog that a command opens is confirmed as it stands.
void give(Commands commands) {
  for (const int command : commands) {
    // The answer is prepared before the command is sent, and anew for each command, since the
    // dialog opens in the course of it.
    script::begin();
    script::dialog("click 31340");
    send(command);
    letItWork();
  }
}

// A place outside the view is moved to its edge so that the click still lands in the window: in
// one 640 pixels wide, x is kept within 1 and 638.
platform::Point pixelOf(Point place) {
  const platform::Rect view = platform::clientRect(activeWindow());
  ViewDcPrepare(1);
  return {std::clamp(ViewPixelX(place.x), 1, view.right - 2),
          std::clamp(ViewPixelY(place.y), 1, view.bottom - 2)};
}

/// Picks what lies there, gives the commands, and puts it down a little further.
void handle(int tool, Point place, Commands commands) {
  give({tool});
  platform::Point pixel = pixelOf(place);
  script::moveMouse(activeWindow(), pixel);
  script::click(activeWindow(), pixel);
  letItWork();
  for (const int command : commands) {
    // The steps add up: after three commands the pointer is 27 pixels right of and 15 below the
    // point where it picked the object.
    script::moveMouse(activeWindow(), pixel = {pixel.x + 9, pixel.y + 5});
    give({command});
  }
  script::click(activeWindow(), pixel);
  letItWork();
  // Drops whatever is still held, so that the next tool starts with nothing in hand.
  give({IDM_LET_GO});
}

// Damage can remove connections, so one that is missing, or has too few corners, gives the point
// 0, 0 instead. Numbers start at 1, corners at 0.
Point cornerOf(int connection, int corner) {
  if (connection > header().connectionCount) return {};
  const DbConn& record = *ConnGetPtr(connection);
  return corner < record.cornerCount ? placeOf(record.corner[corner]) : Point{};
}

Point cornerOfShape(int id) {
  return id > header().obstacleCount ? Point{} : placeOf(ObsGetPtr(id)->corner[0]);
}

// The click lands four pixels below the header: with two header rows of 16 pixels, at y = 36.
void clickFirstRow(void* sheet) {
  const EditGrid& grid = *gridOf(WinBlockOf(sheet));
  script::click(sheet, {4, grid.headerRows() * grid.rowHeight + 4});
  script::settle();
}

void workInSheet(int kind) {
  give({kind});
  void* const sheet = windowOfKind(kind);
  if (!sheet) return;
  const EditGrid& grid = *gridOf(WinBlockOf(sheet));
  // The texts are thrown away; asking for them makes the editor format every value, damaged ones
  // included.
  for (int row = 0; row < grid.rowCount(); ++row)
    for (int column = 0; column < grid.columnCount(); ++column) cellText(row, column);
  clickFirstRow(sheet);
  give({kProperties});
  // The command before may have closed the sheet already.
  if (platform::isWindow(sheet)) platform::destroyWindow(sheet);
  script::settle();
}

// ---------------------------------------------------------------- the stations

void look() {
  give({kZoomIn, kPanLeft, kZoomAll, kZoomOut, kOnlineChecks, kOnlineChecks, kPlaceMode, kPlaceMode,
        kDensityCoarse});
}

void sheets() {
  give({kNewQueryWindow});
  for (const int kind :
       {kErrorSheet, kStatisticsWindow, kTextSheet, kObstacleSheet, kNetSheet, kComponentSheet,
        kPackageSheet, kFootprintSheet, kPadstackSheet, kApertureSheet, kDrillSheet, kLayerSheet})
    workInSheet(kind);
}

void settings() {
  for (const int kind : {kColorSheet, kPlaceStrategySheet, kStrategyLayerSheet, kSpacingSheet,
                         kRouteStrategySheet, kSweepSheet, kPostProcessSheet})
    workInSheet(kind);
  give({kDesignWindow, kBackupSettings, kPlaceSettings, kRouteSettings, kFanoutSettings,
        kThermalSettings, kJumperSettings, kTestPointSettings, kRenameOrder, kDrillChartSettings,
        kSystemSettings});
}

// Undo comes last, when there are changes by the other commands to take back.
void checks() {
  give({kCheckDesign, kAutoConnectionsBoard, kAutoRefreshAll, kAutoCleanUp, kTuneLengths,
        kAutoTestPoints, kViaArray, kUndo});
}

// The board is unrouted in between, so that routing the window has connections to work on again.
void router() { give({kAutoFanoutBoard, kAutoRouteBoard, kAutoUnrouteBoard, kAutoRouteWindow}); }

void placer() { give({kAutoRename, kAutoUnrouteBoard, kAutoPlaceBoard, kAutoSpreadAll}); }

void output() {
  std::ranges::fill(reportSettings.report, 1);
  reportSettings.vias = reportSettings.testPoints = 1;
  reportSettings.view = 0;
  give({kReports, kRunPostProcess, kDrillTape, kBackAnnotate});
  give({kPostProcessSheet});
  // The previews follow a click on the first row, so the sheet has to stay open until they are
  // done.
  clickFirstRow(windowOfKind(kPostProcessSheet));
  give({kPlotPreview, kPlotPreview});
  platform::destroyWindow(windowOfKind(kPostProcessSheet));
}

void tools() {
  give({kZoomAll});
  handle(kObstacleTool, cornerOfShape(2), {kFollowPointer, kArc});
  DbText text = {};
  // Without a text, the tool is tried at 0, 0.
  if (header().textCount > 0) TextGet(1, &text);
  handle(kTextTool, {text.x, text.y}, {kFollowPointer, kRotate, kMirror});
  handle(kErrorTool, cornerOf(1, 0), {kNextError});
  // The first connection of the sound board starts at a pad of R1, so this place suits both the
  // pin and the component tool.
  handle(kPinTool, cornerOf(1, 0), {kProperties});
  handle(kComponentTool, cornerOf(1, 0), {kFollowPointer, kRotate, kOppositeSide});
  handle(kDimensionTool, cornerOfShape(1), {kRotate});
  handle(kBlockTool, cornerOfShape(1), {kBlockSelectAll, kFollowPointer, kRotate});
  give({kUndo});
}

void routingByHand() {
  give({kZoomAll, kOnlineChecks});
  // On the sound board connection 1 is routed and its corner 1 is the via, while 3 and 4 are still
  // unrouted. That gives the editing tools a track and the routing tools open connections.
  handle(kStartSegmentEditing, cornerOf(1, 1), {kWider});
  handle(kSegmentEditing, cornerOf(1, 1), {kBend});
  handle(kDefaultRouting, cornerOf(3, 0), {kAddVia, kFinish});
  handle(kManualShoveTool, cornerOf(4, 0), {kFirstLayer + 2, kFinish});
  give({kUndo, kOnlineChecks});
}

/// As the board and as the netlist of the merge program, and into the editor's own board.
void merge() {
  for (const auto& [board, netlist] :
       {std::pair{kDamagedFile, kSoundFile}, {kSoundFile, kDamagedFile}}) {
    // The watchdog counts the processor time of its own process, so the merge program gets a limit
    // from the shell. Exit code 2 sets a sanitizer report apart from an ordinary refusal.
    const std::string line =
        "ulimit -t 20; ASAN_OPTIONS=detect_leaks=0:exitcode=2 "
        "UBSAN_OPTIONS=exitcode=2:print_stacktrace=1 " +
        shellPathOf("ostrel") + " -B " + board + " merged.ECO " + netlist + " merged.ZIB";
    const int status = std::system(line.c_str());
    // Status 1 is accepted as a refusal. A higher one, or an end by a signal, ends this process
    // with a failure that the test reports.
    if (!WIFEXITED(status) || WEXITSTATUS(status) > EXIT_FAILURE) std::_Exit(EXIT_FAILURE);
  }
  script::files({here(kSoundFile)});
  send(kLoadOther);
  letItWork();
}

/// File > Save as, and the name of a library.
void library() {
  constexpr int kLibraryType = 3;
  script::files({here("saved.llb")}, kLibraryType);
  send(kSaveAs);
  letItWork();
}

// The tests look these names up without checking for a miss, so a case must spell them exactly.
// DAMAGE_STATION is searched for each name as a part of its text, so no name should contain
// another.
constexpr Station kAll[] = {{"look", look},     {"sheets", sheets},  {"settings", settings},
                            {"checks", checks}, {"router", router},  {"placer", placer},
                            {"output", output}, {"tools", tools},    {"hand", routingByHand},
                            {"merge", merge},   {"library", library}};

}  // namespace

const std::span<const Station> kStations = kAll;
// Atomic because the signal handler of the tests raises it while the editor is at work.
std::atomic<int> secondsWithoutAnswer;

void openDamagedBoard() {
  give({IDM_LET_GO});
  // Clears the mark of unsaved changes, so that opening the next board need not ask about the last
  // one.
  setBoardModified(false);
  script::files({here(kDamagedFile)});
  send(kOpen);
  letItWork();
}
