#include "editor/shell/frame/message_loop.h"

#include <gtest/gtest.h>

#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/frame.h"
#include "platform/files.h"
#include "platform/script.h"
#include "support/child.h"
#include "zibdb.h"

using namespace platform;

namespace {

constexpr int kMark = WM_USER + 1;  ///< lParam: its letter

std::string order;
int steps = 0;

/// A window that does the steps of a busy mode and writes down what it gets.
intptr_t procedure(WindowId window, int message, intptr_t wParam, intptr_t lParam) {
  if (message == kMark) order += static_cast<char>(lParam);
  if (message == WM_COMMAND && wParam == IDM_IDLE) {
    Mode.busy();
    return 1;
  }
  return defaultProcedure(window, message, wParam, lParam);
}

void busyStep() {
  order += std::to_string(++steps);
  if (steps == 2) postMessage(activeWindow(), kMark, 0, 'x');
  if (steps < 5) return;
  Mode.busy = nullptr;
  postMessage(ApplicWindow, WM_COMMAND, cmd::kExit);
}

/// How often the frame was told that nothing waits, from the trace of its commands.
int countIdle() {
  constexpr char kTrace[] = "FrameCommand: id=30052\n";
  constexpr int kLinesEach = 2;
  std::string trace;
  readFile("debug.lis", trace);
  int lines = 0;
  for (size_t at = 0; (at = trace.find(kTrace, at)) != std::string::npos; ++at) ++lines;
  return lines / kLinesEach;
}

}  // namespace

TEST(MessageLoop, BusyStepsGiveWayToMessagesAndIdleComesOncePerEmptyQueue) {
  UDllReset();
  ASSERT_EQ(InitFrame(1), 1);
  createChildFrame(ClientWindow, {.procedure = procedure}, false);
  script::settle();

  for (const char mark : {'a', 'b', 'c'}) postMessage(activeWindow(), kMark, 0, mark);
  Mode.busy = busyStep;
  OutMode(kOutputFile);
  DebugMode = 1;
  EXPECT_EQ(runMessageLoop(), 0);
  DebugMode = 0;

  EXPECT_EQ(order, "abc12x345");
  EXPECT_EQ(countIdle(), 2);  // after the three marks, and after the one in between
}

TEST(MessageLoop, BusyModeWithoutAWindowIsFatal) {
  UDllReset();
  const ChildResult run = inChild([] {
    Flags['b' - 'a'] = 1;
    ASSERT_EQ(InitFrame(1), 1);
    for (void* window : childrenOf(ClientWindow)) destroyWindow(window);
    Mode.busy = [] {};
    postMessage(ApplicWindow, WM_USER);
    runMessageLoop();
  });
  EXPECT_EQ(run.status, 6);
  EXPECT_NE(run.log.find("Error code 0031.257"), std::string::npos);
}
