// Measures how fast the editor's design window answers: from a person's act until the picture
// stands. With file names it measures these boards, without any a made one of 16,000 connections.
//
// A step that changes part of the picture should take less than a frame of the screen (16 ms), one
// that changes all of it less than 100 ms.
#include "editor/views/views.h"

#include <algorithm>
#include <cstdio>
#include <functional>

#include "bench/support/editor_frame.h"
#include "bench/support/large_board.h"
#include "bench/support/timing.h"
#include "editor/pour/pour.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/windows.h"
#include "platform/script.h"
#include "zibdb.h"

using namespace platform;

namespace {

constexpr double kFrame = 16, kWhole = 100;  ///< milliseconds

bool allInTime = true;

/// The middle one of some tries; `before` brings the view where the step begins.
void step(const char* what, double limit, const std::function<void()>& before,
          const std::function<void()>& act) {
  constexpr int kTries = 7;
  double time[kTries];
  for (double& one : time) {
    before();
    script::settle();
    one = millisecondsOf([&] {
      act();
      script::settle();
    });
  }
  std::sort(std::begin(time), std::end(time));
  const double middle = time[kTries / 2];
  allInTime &= middle <= limit;
  std::printf("  %-28s %7.1f ms%s\n", what, middle, middle <= limit ? "" : "  TOO SLOW");
}

void measure(WindowId window) {
  const Rect client = clientRect(window);
  const platform::Point middle{client.width() / 2, client.height() / 2};
  const auto all = [] { WinGraph(cmd::kZoomAll); };
  const auto close = [&] {
    WinGraph(cmd::kZoomAll);
    script::moveMouse(window, middle);
    for (int i = 0; i < 3; ++i) WinGraph(cmd::kZoomIn);
  };
  const auto scroll = [&] { postMessage(window, WM_HSCROLL, kLineDown); };
  const auto nothing = [] {};

  std::printf(" %d by %d pixels\n", client.width(), client.height());
  step("zoom all", kWhole, nothing, all);
  step("paint all of it", kWhole, all, [&] { invalidate(window); });
  step("zoom in from there", kWhole, all, [] { WinGraph(cmd::kZoomIn); });
  step("zoom in again and again", kWhole, close, [] { WinGraph(cmd::kZoomIn); });
  step("zoom out", kWhole, close, [] { WinGraph(cmd::kZoomOut); });
  step("scroll a line, whole board", kFrame, all, scroll);
  step("scroll a line, closer", kFrame, close, scroll);
  step("scroll a page, closer", kWhole, close, [&] { postMessage(window, WM_HSCROLL, kPageDown); });
  all();
  script::settle();
  script::pressButton(window, {20, 20});
  int to = 100;
  step("drag a box on", kFrame, nothing, [&] { script::moveMouse(window, {to, to += 9}); });
  script::releaseButton(window, {to, to});
  step("move the mouse", kFrame, nothing, [&] { script::moveMouse(window, {to, to -= 9}); });

  WinGraph(cmd::kOnlineChecks);  // the route window paints all of itself at every step
  step("route window: scroll a line", kWhole, all, scroll);
  step("route window: display list", kFrame, close, [] { allInTime &= UrObjValidate(0) == 1; });
  WinGraph(cmd::kOnlineChecks);
}

/// The map is made anew after every edit.
void measureDensity() {
  UWindowCreate(kDensityWindow, 0, 0);
  WindowId const window = activeWindow();
  script::settle();
  step(
      "density map", kWhole, [] {}, [&] { invalidate(window); });
  step(
      "density map after an edit", kWhole, [&] { sendMessage(window, WM_COMMAND, IDM_ALT_NOTIFY); },
      [&] { invalidate(window); });
  destroyWindow(window);
}

int measureBoard() {
  const dbView& header = boardHeader();
  std::printf("%d components, %d connections, %d obstacles, %d texts;", header.componentCount,
              header.connectionCount, header.obstacleCount, header.textCount);
  UWindowCreate(kDesignWindow, 0, 1);
  WindowId const window = activeWindow();
  maximiseWindow(window);
  script::settle();
  measure(window);
  destroyWindow(window);
  measureDensity();
  return 0;
}

}  // namespace

int main(int count, char** argument) {
  openFrame();
  for (const bool shining : {true, false}) {
    prefs.translucent = shining;
    std::printf(shining ? "Layers shine through each other\n" : "The current layer is on top\n");
    for (int i = 1; i < count; ++i) {
      if (!DbLoadExtended(argument[i], 0)) return 1;
      GeoRefillAll();
      std::printf("%s: ", argument[i]);
      measureBoard();
    }
    if (count > 1) continue;
    makeLargeBoard();
    measureBoard();
  }
  return allInTime ? 0 : 2;
}
