// How long work learns that it shall stop, and the box that is open meanwhile.
//
// What was pressed stays known until the next UClearKeyStates: every part of a long operation
// that asks gets to hear of it.
#include <chrono>
#include <thread>

#include "messages/library.h"
#include "platform/dialogs.h"
#include "platform/keys.h"
#include "zibdb/base.h"
#include "zibdb/tools.h"
#include "zibdb/tools/libraries/library_state.h"

namespace {

using namespace texts::interrupt;

constexpr int kEscapeNow = 27;

constexpr int kEndKey = platform::VK_F1;
constexpr int kStepKey = platform::VK_F1 + 1;
constexpr int kRunKey = platform::VK_F1 + 2;
constexpr int kFlashKey = platform::VK_F1 + 8;

struct Interruption {
  int latch = 0;
  int requested = 0;
  std::chrono::steady_clock::time_point lastLook = {};
};
Interruption interruption;

/// While debugging, the program stops at certain points until F2, or with F3 never again.
struct DebugSteps {
  bool waiting = false;
  bool skipped = false;
};
DebugSteps steps;

// ---------------------------------------------------------------- the waiting box

constexpr int kCancelButton = 2;
constexpr int kWaitingText = 10101;

platform::WindowId waitingBox = nullptr;

platform::DialogSpec busyBox() {
  using platform::ControlKind;
  return {.title = LangStr(kBusyTitle),
          .place = {74, 84, 74 + 216, 84 + 52},
          .font = platform::DialogFont::Small,
          .controls = {{ControlKind::Button,
                        platform::kPushButton | platform::kTabStop,
                        {88, 34, 88 + 40, 34 + 16},
                        kCancelButton,
                        LangStr(texts::dialog_kit::kCancelButton)},
                       {ControlKind::Static,
                        platform::kCentredText,
                        {8, 6, 8 + 200, 6 + 20},
                        kWaitingText,
                        LangStr(kWorking)}}};
}

platform::DialogSpec statusBox() {
  return {.title = LangStr(kStatusTitle),
          .place = {73, 73, 73 + 220, 73 + 46},
          .font = platform::DialogFont::Small,
          .controls = {{platform::ControlKind::Static,
                        platform::kCentredText,
                        {0, 10, 220, 10 + 23},
                        kWaitingText,
                        LangStr(kWorkingStatus)}}};
}

intptr_t waitingBoxProcedure(platform::WindowId box, int message, intptr_t wParam,
                             intptr_t lParam) {
  if (message == platform::WM_COMMAND && platform::controlOf(wParam) == kCancelButton) {
    interruption.latch = 1;
    return 0;
  }
  if (message == platform::WM_CLOSE) {
    UMessageClose();
    return 0;
  }
  return platform::defaultProcedure(box, message, wParam, lParam);
}

/// Long work handles no messages: what was clicked in its box must be looked for.
void noticeCancel() {
  platform::Message message;
  while (waitingBox &&
         platform::takeMessage(message, waitingBox, platform::WM_COMMAND, platform::WM_COMMAND))
    platform::dispatchMessage(message);
}

// ---------------------------------------------------------------- polling

/// Whether the person works with this program and not with another one.
bool hasFocus() {
  if (!library.ownerWindow) return true;
  for (void* window = platform::focusWindow(); window; window = platform::parentOf(window))
    if (window == library.ownerWindow) return true;
  return false;
}

bool escapePressed() {
  const bool pressed = platform::takeKeyPress(platform::VK_ESCAPE);
  if (!pressed && !interruption.requested) return false;
  if (DebugMode) OutStr("AskInterrupt: Found ESC to be down");
  interruption = {.latch = 1, .requested = 0};
  return true;
}

void flashOwner() {
  constexpr int kTimes = 10;
  for (int i = 0; i < kTimes; ++i) platform::flashWindow(library.ownerWindow);
}

void obeyDebugKeys() {
  if (platform::takeKeyPress(kEndKey)) UFatalError(32814, "Terminated by user");
  if (platform::takeKeyPress(kStepKey)) steps.waiting = false;
  if (platform::takeKeyPress(kRunKey)) steps = {.waiting = false, .skipped = true};
}

}  // namespace

int AskInterrupt() {
  platform::pollKeys();
  noticeCancel();
  if (!hasFocus()) return interruption.latch;
  if (escapePressed()) return kEscapeNow;
  if (platform::takeKeyPress(kFlashKey)) {
    flashOwner();
  } else if (DebugEnabled && steps.waiting) {
    obeyDebugKeys();
  }
  return interruption.latch;
}

int interruptedLately() {
  using Clock = std::chrono::steady_clock;
  constexpr std::chrono::milliseconds kPause(10);
  const Clock::time_point now = Clock::now();
  if (now - interruption.lastLook < kPause && !interruption.requested) return interruption.latch;
  const int answer = AskInterrupt();
  interruption.lastLook = now;
  return answer;
}

int AskInterruptKeys() {
  platform::pollKeys();
  noticeCancel();
  if (!hasFocus()) return interruption.latch;
  if (escapePressed()) return kEscapeNow;
  if (platform::takeKeyPress(kFlashKey)) flashOwner();
  if (!platform::takeKeyPress('I') && !platform::takeKeyPress('O')) return interruption.latch;
  interruption.latch = 1;
  return kEscapeNow;
}

void UClearKeyStates() {
  platform::pollKeys();
  for (const int key :
       {int{platform::VK_ESCAPE}, kEndKey, kStepKey, kRunKey, kFlashKey, int{'I'}, int{'O'}})
    platform::takeKeyPress(key);
  interruption.latch = 0;
  interruption.lastLook = {};
}

void UStopRequest(int requested) { interruption.requested = requested; }

void UFlashWait(const char* text) {
  constexpr std::chrono::milliseconds kPause(50);
  if (!DebugEnabled || !library.ownerWindow) return;
  platform::setWindowTitle(library.ownerWindow, text);
  steps.waiting = !steps.skipped;
  while (steps.waiting) {
    AskInterrupt();
    platform::flashWindow(library.ownerWindow);
    if (!platform::hasDisplay()) steps.waiting = false;  // nobody could press a key
    std::this_thread::sleep_for(kPause);
  }
}

void UMessageOpen(const char* text, int withCancel) {
  if (platform::isWindow(waitingBox)) return;
  waitingBox = platform::openDialog(library.ownerWindow, withCancel ? busyBox() : statusBox(),
                                    waitingBoxProcedure);
  platform::setWindowTitle(waitingBox, text);
}

void UMessageSetText(const char* text) {
  if (waitingBox) platform::setControlText(waitingBox, kWaitingText, text);
}

void UMessageClose() {
  if (waitingBox) platform::destroyWindow(waitingBox);
  waitingBox = nullptr;
}
