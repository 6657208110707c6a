// Measures what an edit costs that changes copper while online checks are on, in processor time: on
// a made board of 16,000 connections, and on those whose files are given. Besides what the edit
// takes by itself, looking for what it puts too close together should take less than 100 ms.
#include <cstdio>
#include <functional>
#include <vector>

#include "bench/support/editor_frame.h"
#include "bench/support/large_board.h"
#include "bench/support/row_edit.h"
#include "editor/sheets/sheet.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/views.h"
#include "platform/script.h"
#include "zibdb.h"

using namespace platform;

namespace {

// Times an action until the editor has settled, so repainting and checks that follow it are
// included. The flush shows each line before the next step starts.
template <class Act>
void step(const char* what, Act act) {
  const double time = 1000 * secondsUntilSettled(act);
  std::printf("  %-36s %7.1f ms\n", what, time);
  std::fflush(stdout);
}

// Takes a place on the board and clicks on its pixel. The view has to be prepared first, as the
// conversion depends on it. Both Point types are written with their namespace, because the using
// directive makes the bare name ambiguous.
void click(::Point at) {
  ViewDcPrepare(1);
  const platform::Point pixel{ViewPixelX(at.x), ViewPixelY(at.y)};
  script::moveMouse(activeWindow(), pixel), script::settle();
  script::click(activeWindow(), pixel);
}

// Opens a sheet, selects the rows, and times `change` on their records and then the undoing. The
// undo also gives the next edit the same board, and closing the sheet makes the earlier window
// available again.
template <class Record, class Change>
void inSheet(const char* what, int sheet, int kind, std::vector<Row> rows, Change change) {
  sendToFrame(sheet);
  script::settle();
  selectRows(rows, -1);
  step(what, [&] { editRows<Record>(kind, change); });
  step("  Undo", [] { sendMessage(activeWindow(), WM_COMMAND, cmd::kUndo); });
  destroyWindow(activeWindow());
  script::settle();
}

void enlarge(DbThru& padstack) {
  for (DbThruLev& pad : padstack.level) {
    pad.flags &= ~kPadSelected;
    // 60 more on each side, so a pad 1800 across becomes 1920. Levels without a pad stay empty.
    if (pad.shape != kShapeNone) pad.left += 60, pad.right += 60, pad.top += 60, pad.bottom += 60;
  }
}

// Measures the active board in two ways: by clicks in the design window, with online checks on,
// then by edits in sheets, each undone. It closes its windows at the end, so that it can run again
// for the next board.
void measure() {
  std::printf("%d parts, %d connections\n", boardHeader().componentCount,
              boardHeader().connectionCount);
  UWindowCreate(kDesignWindow, 0, 1);
  script::settle();
  WinGraph(cmd::kZoomAll), WinGraph(kComponentTool);
  WinGraph(cmd::kOnlineChecks);
  // Turning the checks on makes this a route window. If that did not happen, the times would leave
  // out what is to be measured, so it stops.
  if (Ui->kind != kRouteWindow) return void(std::puts("online checks did not start"));
  WinGraph(kComponentTool);
  script::settle();
  for (const int part : {boardHeader().componentCount / 2, boardHeader().componentCount / 3}) {
    DbSymPad pad;
    SymGetPadIdx(part, 1, &pad);
    const ::Point at{pad.x, pad.y};
    // Close enough for the click to hit this part's first pad.
    ZoomToKeepCursor(at.x, at.y, 120000, 120000);
    WinGraph(kComponentTool);
    Ui->followsPointer = true;
    step("pick a part", [&] { click(at); });
    // Compared after the second click: a time means little if the part was not really put down one
    // grid step further.
    const int before = CompGetPtr(part)->x;
    step("put it down beside", [&] { click({at.x + boardHeader().placementGridX, at.y}); });
    if (CompGetPtr(part)->x == before) std::puts("    it has not moved");
    // An edit level still open means the part is still held; it is let go before the next one is
    // picked.
    if (AltGetDepth() > 0) WinGraph(IDM_LET_GO), WinGraph(IDM_LET_GO);
  }
  inSheet<DbComp>("move a part in its sheet", kComponentSheet, kKindComponent,
                  {{boardHeader().componentCount / 2, kWholeRecord}},
                  [](DbComp& part) { part.x += 300; });
  inSheet<DbComp>("move all parts", kComponentSheet, kKindComponent, rowsOfAll(kKindComponent),
                  [](DbComp& part) { part.x += 300; });
  inSheet<DbThru>("a larger pad", kPadstackSheet, kKindPadstack, {{CompGetPinPadstack(1, 1), 1}},
                  enlarge);
  inSheet<DbThru>("a larger via", kPadstackSheet, kKindPadstack, {{1, 1}}, enlarge);
  inSheet<DbObs>("all outlines", kObstacleSheet, kKindObstacle, rowsOfAll(kKindObstacle),
                 [](DbObs& drawn) { drawn.width += 6; });
  // A board without texts has no rows to select.
  if (boardHeader().textCount > 0)
    inSheet<DbText>("all texts", kTextSheet, kKindText, rowsOfAll(kKindText),
                    [](DbText& text) { text.x += 6; });
  while (activeWindow() && Ui) destroyWindow(activeWindow()), script::settle();
}

}  // namespace

// Given boards are measured one after another, and the first that cannot be read ends the run with
// 1. The made board is used only when none are given.
int main(int count, char** argument) {
  openFrame();
  for (int i = 1; i < count; ++i) {
    if (!DbLoadExtended(argument[i], 0)) return 1;
    measure();
  }
  if (count > 1) return 0;
  makeLargeBoard();
  measure();
}
