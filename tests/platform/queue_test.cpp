// The order in which things happen.
#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <string>
#include <vector>

#include "platform/clock.h"
#include "platform/dialogs.h"
#include "platform/keys.h"
#include "platform/menus.h"
#include "platform/script.h"

using namespace platform;

namespace {

/// A frame that notes what it is told, and does more if the test asks for it.
struct Listener {
  WindowId window;
  std::vector<std::string> heard;
  // Runs after the message has been noted. Its result is dropped, and the default procedure
  // follows in any case, so a test can add to the handling but not replace it.
  WindowProc also;

  // The procedure keeps a pointer to this object, so a Listener must stay where it was made. What
  // showing the window causes is delivered and forgotten here, and each test begins with an empty
  // list.
  Listener() {
    window = createFrame({.place = {0, 0, 300, 200},
                          .procedure = [this](auto... message) { return hear(message...); }});
    showWindow(window);
    script::settle();
    heard.clear();
  }
  // Runs while heard and also still exist, so messages sent during the closing find them intact.
  ~Listener() { destroyWindow(window); }

  intptr_t hear(WindowId id, int message, intptr_t wParam, intptr_t lParam) {
    if (message == WM_COMMAND) heard.push_back("command " + std::to_string(wParam));
    if (message == WM_PAINT) heard.push_back("paint");
    if (message == WM_TIMER) heard.push_back("timer " + std::to_string(wParam));
    // Keeps x alone: a click at {10, 5} reads "press 10".
    if (message == WM_LBUTTONDOWN) heard.push_back("press " + std::to_string(lowWord(lParam)));
    if (message == WM_LBUTTONUP) heard.push_back("release");
    if (message == WM_KEYDOWN) heard.push_back("key " + std::to_string(wParam));
    if (also) also(id, message, wParam, lParam);
    return defaultProcedure(id, message, wParam, lParam);
  }
};

using Heard = std::vector<std::string>;

}  // namespace

TEST(Queue, DeliversInOrderAndPaintsLast) {
  Listener frame;
  // Two invalid areas give a single paint, and it comes after all commands although it was asked
  // for first.
  invalidate(frame.window);
  invalidate(frame.window, {0, 0, 5, 5});
  postMessage(frame.window, WM_COMMAND, 1);
  postMessage(frame.window, WM_COMMAND, 2);
  // A posted message joins the end of the queue, whereas a sent one is handled before sendMessage
  // returns. So 4 is heard within the handling of 2, and 3, posted during 1, comes after both.
  frame.also = [&](WindowId id, int message, intptr_t wParam, intptr_t) -> intptr_t {
    if (message == WM_COMMAND && wParam == 1) postMessage(id, WM_COMMAND, 3);
    if (message == WM_COMMAND && wParam == 2) sendMessage(id, WM_COMMAND, 4);
    return 0;
  };
  script::settle();
  EXPECT_EQ(frame.heard, (Heard{"command 1", "command 2", "command 4", "command 3", "paint"}));
  EXPECT_FALSE(messageWaiting());
}

TEST(Queue, CommandPostedInABusyStepRunsBeforeTheNextButOne) {
  Listener frame;
  // Stands for long work in steps that goes on while nothing waits. The command posted in step 2
  // is delivered by settle() at the end of that step, so the queue is empty again and the work
  // runs on to step 5.
  for (int tick = 1; tick <= 5 && !messageWaiting(); ++tick) {
    frame.heard.push_back("tick " + std::to_string(tick));
    if (tick == 2) postMessage(frame.window, WM_COMMAND, 7);
    script::settle();
  }
  EXPECT_EQ(frame.heard, (Heard{"tick 1", "tick 2", "command 7", "tick 3", "tick 4", "tick 5"}));
}

TEST(Queue, EscapeIsSeenDuringLongWorkAndClicksArriveAfterwards) {
  Listener frame;
  frame.also = [&](WindowId id, int message, intptr_t, intptr_t) -> intptr_t {
    if (message != WM_COMMAND) return 0;
    // A person acts while this works.
    script::click(id, {10, 5});
    script::pressKey(id, VK_ESCAPE);
    script::click(id, {20, 5});
    const int64_t end = milliseconds() + 60;
    while (milliseconds() < end) pollKeys();
    EXPECT_EQ(frame.heard, (Heard{"command 1"})) << "nothing may be delivered meanwhile";
    // Taking the press does not remove its message: "key 27" still arrives afterwards, in its
    // place between the two clicks.
    EXPECT_TRUE(takeKeyPress(VK_ESCAPE));
    EXPECT_FALSE(takeKeyPress(VK_ESCAPE)) << "a press is told once";
    return 0;
  };
  postMessage(frame.window, WM_COMMAND, 1);
  script::settle();
  EXPECT_EQ(frame.heard,
            (Heard{"command 1", "press 10", "release", "key 27", "press 20", "release"}));
}

TEST(Queue, DialogsKeepDeliveringToEveryWindow) {
  script::begin();
  Listener frame;
  const DialogSpec question{.title = "Question", .place = {0, 0, 100, 50}, .controls = {}};
  postMessage(frame.window, WM_COMMAND, 2);
  postMessage(frame.window, WM_COMMAND, 3);
  startTimer(frame.window, 9, 1);
  bool hasEnded = false;
  // Returns once endDialog has been called. Until then the dialog's own loop delivers what waits
  // for the frame, including the commands posted before it opened.
  runDialog(frame.window, question, [&](WindowId dialog, int message, intptr_t, intptr_t) {
    if (message == WM_INITDIALOG) {
      postMessage(frame.window, WM_COMMAND, 4);
      invalidate(frame.window);
      // The click must not reach the frame: a "press 10" among the first four entries would fail
      // the comparison below.
      script::click(frame.window, {10, 10});  // a dialog stands before it
    }
    if (message == WM_CLOSE) {
      hasEnded = true;
      endDialog(dialog, 1);
    }
    return intptr_t(0);
  });
  stopTimer(frame.window, 9);
  EXPECT_TRUE(hasEnded);
  ASSERT_GE(frame.heard.size(), 4u);
  // The timer fires every millisecond, and how often depends on the machine, so what follows the
  // first four entries is cut off. The check before it matters, because resize() would fill a
  // shorter list with empty strings.
  frame.heard.resize(4);
  EXPECT_EQ(frame.heard, (Heard{"command 2", "command 3", "command 4", "paint"}));
}

TEST(Queue, ACommandWaitsForTheDialogBeforeItsWindow) {
  script::begin();
  Listener frame;
  // Posted first, yet held back until the dialog has gone, while the plain message posted after it
  // is delivered during the dialog.
  postCommand(frame.window, 1);
  postMessage(frame.window, WM_COMMAND, 2);
  const DialogSpec question{.title = "Question", .place = {0, 0, 100, 50}, .controls = {}};
  runDialog(frame.window, question, [&](WindowId dialog, int message, intptr_t, intptr_t) {
    if (message == WM_CLOSE) {
      EXPECT_EQ(std::ranges::count(frame.heard, "command 1"), 0);
      endDialog(dialog, 1);
    }
    return intptr_t(0);
  });
  EXPECT_EQ(std::ranges::count(frame.heard, "command 2"), 1);
  script::settle();
  EXPECT_EQ(std::ranges::count(frame.heard, "command 1"), 1);
}

TEST(Queue, MessagesToAClosedWindowVanish) {
  Listener frame;
  Listener other;
  postMessage(other.window, WM_COMMAND, 1);
  postMessage(frame.window, WM_COMMAND, 2);
  // The message waiting for this window goes with it, and sending to it afterwards gives 0. The
  // destructor of other will name the same window a second time.
  destroyWindow(other.window);
  EXPECT_EQ(sendMessage(other.window, WM_COMMAND, 3), 0);
  script::settle();
  EXPECT_EQ(frame.heard, (Heard{"command 2"}));
  EXPECT_EQ(other.heard, Heard{});
}

TEST(Queue, QuittingEndsTheLoopAfterWhatWaits) {
  Listener frame;
  postMessage(frame.window, WM_COMMAND, 1);
  postQuit(5);
  Message message;
  // The command is fetched but not dispatched. The second call meets the request to quit and
  // returns false, with the exit code in wParam.
  EXPECT_TRUE(getMessage(message));
  EXPECT_FALSE(getMessage(message));
  EXPECT_EQ(message.wParam, 5);
}

TEST(Queue, TimersRepeatUntilStopped) {
  Listener frame;
  startTimer(frame.window, 3, 5);
  // getMessage waits until something comes, so this loop sleeps between the ticks and needs no
  // clock.
  Message message;
  while (frame.heard.size() < 3 && getMessage(message)) dispatchMessage(message);
  EXPECT_EQ(frame.heard, (Heard{"timer 3", "timer 3", "timer 3"}));
  stopTimer(frame.window, 3);
  // Six periods of the 5 ms timer, long enough for a tick that was not stopped to show.
  const int64_t end = milliseconds() + 30;
  while (milliseconds() < end) script::settle();
  EXPECT_EQ(frame.heard.size(), 3u);
}

TEST(Queue, TellsWhenAHandleCanBeRead) {
  Listener frame;
  int ends[2];
  ASSERT_EQ(pipe(ends), 0);
  postWhenReadable(ends[0], frame.window, WM_COMMAND);
  script::settle();
  EXPECT_EQ(frame.heard, Heard{});
  // Two bytes and a handler that reads one at a time: after the first command the pipe can still
  // be read, so a second one follows, and then it is empty.
  ASSERT_EQ(write(ends[1], "ab", 2), 2);
  frame.also = [&](WindowId, int message, intptr_t, intptr_t) -> intptr_t {
    char c;
    return message == WM_COMMAND ? read(ends[0], &c, 1) : 0;
  };
  script::settle();
  EXPECT_EQ(frame.heard, (Heard{"command 0", "command 0"}));
  postWhenReadable(-1, frame.window, 0);
  close(ends[0]);
  close(ends[1]);
}

TEST(Queue, OnlyTheLastOfManyMouseMovesWaits) {
  Listener frame;
  grabMouse(frame.window);  // moves outside of the window come too, left of and above it
  std::vector<Point> moves;
  frame.also = [&](WindowId, int message, intptr_t, intptr_t lParam) -> intptr_t {
    if (message == WM_MOUSEMOVE) moves.push_back(unpackedPoint(lParam));
    return 0;
  };
  for (int x = 1; x <= 50; ++x) script::moveMouse(frame.window, {x, 5});
  script::moveMouse(frame.window, {-7, -3});
  script::settle();
  // The negative values also show that the sign survives the packing into lParam.
  EXPECT_EQ(moves, (std::vector<Point>{{-7, -3}}));
}
