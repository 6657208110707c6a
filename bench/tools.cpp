// Measures how fast the editing tools answer on a board of 16,000 connections, in processor time.
// A pick and a step of a drag should take less than a frame (16 ms), a whole block less than 1 s,
// and a click that shoves less than 100 ms.
#include <cstdio>
#include <ctime>

#include "bench/support/large_board.h"
#include "editor/base/preferences.h"
#include "editor/routing/hand.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/frame_window.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/views/views.h"
#include "platform/script.h"
#include "zibdb.h"

using namespace platform;

namespace {

template <class Act>
void step(const char* what, Act act) {
  const std::clock_t start = std::clock();
  act();
  script::settle();
  std::printf("  %-28s %7.1f ms  (%d records held)\n", what,
              1000.0 * double(std::clock() - start) / CLOCKS_PER_SEC, AltGetMax());
}

void pointAt(int x, int y, int command) {
  Ui->mouseX = Ui->snappedX = x;
  Ui->mouseY = Ui->snappedY = y;
  WinGraph(command);
}

/// With online checks, in a view of two inches around a connection in the middle of the board.
void routeByHand(const char* name, int tool) {
  constexpr int kView = 120000, kStep = 4500;
  const DbConn& connection = *ConnGetPtr(boardHeader().connectionCount / 2 + tool % 16);
  const DbCrn start = connection.corner[0], next = connection.corner[1];
  step(name, [&] { ZoomToKeepCursor(start.x, start.y, kView, kView), WinGraph(tool); });
  step("  pick", [&] { pointAt((2 * start.x + next.x) / 3, (2 * start.y + next.y) / 3, IDM_SELECT); });
  for (int i = 1; i <= 3 && holdsConnection(); ++i) {
    step("  move", [&] { pointAt(start.x + i * kStep, start.y + 2 * i * kStep, IDM_MOUSE_MOVE); });
    step("  click", [] { WinGraph(IDM_SELECT); });
  }
  WinGraph(IDM_LET_GO);
}

}  // namespace

int main() {
  if (!DllInit(kLibraryVersion, nullptr, nullptr, nullptr, "bench")) return 1;
  char font[kPathSize];
  if (SwFindFile("Vantry.fnt", font)) FontInit(font);
  script::begin();
  prefs.userClass = 1;
  makeLargeBoard();
  ApplicWindow = createFrame({.procedure = FrameWndProc});
  UMenuInit(ApplicWindow);
  moveWindow(ApplicWindow, {0, 0, 1640, 1080});
  ClientWindow = createClientArea(ApplicWindow, {.procedure = ClientWndProc}, 0, 0);
  showWindow(ApplicWindow);
  showWindow(ClientWindow);
  UWindowCreate(kDesignWindow, 0, 1);
  script::settle();
  step("component tool", [] { WinGraph(cmd::kZoomAll), WinGraph(kComponentTool); });

  DbSymPad pad;
  SymGetPadIdx(boardHeader().componentCount / 2, 1, &pad);
  constexpr int kStep = 6000;
  Ui->dragInitialised = true;
  step("pick", [&] { pointAt(pad.x, pad.y, IDM_SELECT); });
  step("drag a step", [&] { pointAt(pad.x + kStep, pad.y, IDM_MOUSE_MOVE); });
  step("put down", [] { WinGraph(IDM_SELECT); });

  WinGraph(kBlockTool);
  step("block: select all", [] { WinGraph(cmd::kBlockSelectAll), WinGraph(cmd::kFollowPointer); });
  step("block: drag a step", [&] { pointAt(pad.x, pad.y + kStep, IDM_MOUSE_MOVE); });
  step("block: put down", [] { WinGraph(IDM_SELECT); });
  step("block: undo", [] { WinGraph(cmd::kUndo); });

  step("online checks", [] { WinGraph(cmd::kOnlineChecks); });
  routeByHand("routing tool", kRouteTool);
  routeByHand("shoving tool", kManualShoveTool);
}
