// The line along the bottom of the frame: prompts of the running mode, help on menus, messages,
// and a bar that shows how far long work has come.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <string>
#include <thread>
#include <utility>

#include "editor/base/activity.h"
#include "editor/base/preferences.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/menus/accelerators.h"
#include "messages/shell.h"
#include "platform/clock.h"
#include "platform/text.h"
#include "zibdb.h"

using namespace platform;

namespace {

using namespace texts::info_line;

constexpr Colour kGrey = rgb(0xC0, 0xC0, 0xC0);
constexpr Colour kShade = rgb(0x7F, 0x7F, 0x7F);
constexpr Colour kLight = rgb(255, 255, 255);
constexpr Colour kGreen = rgb(0, 0x7F, 0);
constexpr Colour kBarInk = kGrey ^ kGreen;  ///< inverts: a green bar with the text in grey
constexpr int kBevel = 2;
constexpr int kHoldTime = 1500;  ///< milliseconds
constexpr int kBarPause = 50;    ///< milliseconds, since short work would take longer to show

struct Progress {
  int total = 0;  ///< 0: there is no bar
  int position = 0;
  int paintedEdge = 0;
  int64_t paintedAt = -kBarPause;
};

struct InfoLine {
  WindowId window = nullptr;
  std::string text;
  int prompt = 0;         ///< message id
  bool isBehind = false;  ///< prompt or prefix have changed since a text was shown
  WindowId followed = nullptr;
  int menuItem = 0;      ///< its help covers the text
  std::string activity;  ///< so does this, while something takes long
  std::string painted;
  int64_t heldAt = -kHoldTime;
  bool isUnread = false;  ///< held since the editor was at rest last
  int64_t beepedAt = -kHoldTime;
  Progress progress;
};
InfoLine line;

void repaintNow() {
  if (!line.window) return;
  invalidate(line.window);
  updateWindow(line.window);
}

// ---------------------------------------------------------------- painting

Rect insideBevel(const Rect& client) {
  return {client.left + kBevel, client.top + kBevel, client.right - kBevel, client.bottom - kBevel};
}

int progressEdge(const Rect& client) {
  const int64_t done = int64_t{client.width()} * line.progress.position / line.progress.total;
  return std::min(client.left + kBevel + static_cast<int>(done), client.right - kBevel);
}

void paintProgress(Surface& surface, const Rect& client) {
  if (line.progress.total == 0) return;
  const Rect inside = insideBevel(client);
  surface.rop(Rop::Xor);
  surface.pen(PenStyle::None, 0, kBarInk);
  surface.brush(BrushKind::Solid, kBarInk);
  line.progress.paintedEdge = progressEdge(client);
  line.progress.paintedAt = milliseconds();
  surface.rectangle(inside.left, inside.top, line.progress.paintedEdge, inside.bottom);
  surface.rop(Rop::Copy);
}

void infoPaint(WindowId window) {
  const Paint paint(window);
  Surface& surface = surfaceOf(window);
  const Rect client = clientRect(window);
  surface.fill(client, kGrey);
  UDrawBevel(0, surface, kBevel, client);
  surface.textColour(rgb(0, 0, 0));
  surface.background(kGrey, false);
  const int indent = averageLetterWidth() + 3;
  surface.clip(insideBevel(client));
  line.painted = !line.activity.empty() ? line.activity
                 : line.menuItem        ? helpOn(line.menuItem)
                                        : line.text;
  surface.text(client.left + indent, client.top + kBevel, line.painted);
  paintProgress(surface, client);
  surface.unclip();
}

// ---------------------------------------------------------------- the window

intptr_t infoProcedure(WindowId window, int message, intptr_t wParam, intptr_t lParam) {
  constexpr int kLineHelp = 33905;
  switch (message) {
    case WM_PAINT:
      infoPaint(window);
      return 0;
    case WM_DESTROY:
      line.window = nullptr;
      infoHeight = 0;
      return 0;
    case WM_SETCURSOR:
      if (!helpPickMode) break;
      USetCursor(kCursorHelp);
      return 1;
    case WM_LBUTTONDOWN:
    case WM_RBUTTONDOWN:
      if (!helpPickMode) {
        invalidate(window);
        return 0;
      }
      if (message == WM_LBUTTONDOWN)
        helpOnPicked(kLineHelp);
      else
        setHelpPick(0);
      return 0;
    default:
      break;
  }
  return defaultProcedure(window, message, wParam, lParam);
}

// ---------------------------------------------------------------- texts

WinBlock* currentBlock() { return Ui ? Ui->block : nullptr; }

template <size_t size>
void copyInto(char (&to)[size], const std::string& text) {
  to[platform::fitting(text, size - 1).copy(to, size - 1)] = '\0';
}

bool isHeld() {
  const int64_t now = milliseconds();
  return now - line.heldAt < kHoldTime || (prefs.userClass > 0 && now - line.beepedAt < kHoldTime);
}

/// What a command has told is read when its work is done. Background work goes on for long, and
/// tells meanwhile how it stands.
bool isUnread() { return line.isUnread && !Mode.busy; }

/// For beginners a beep is not enough.
void showStatusBox(const char* text) {
  constexpr int kShown = 1800;  ///< milliseconds
  constexpr std::chrono::milliseconds kLook(10);
  if (!hasDisplay()) return;
  UMessageOpen("Vantry", 0);
  UMessageSetText(text);
  const int64_t end = milliseconds() + kShown;
  // Whoever works on has read it.
  while (milliseconds() < end && !AskInterrupt() && !pressWaiting())
    std::this_thread::sleep_for(kLook);
  UMessageClose();
}

}  // namespace

int StatusInit() {
  constexpr int kAroundText = 6;
  if (DebugMode) OutStr("StatusInit");
  if (line.text.empty()) line.text = LangStr(kStarting);
  const int height = textHeight() + kAroundText;
  const Rect client = clientRect(ApplicWindow);
  const Rect place = {client.left, client.bottom - height, client.right, client.bottom};
  if (line.window) {
    moveWindow(line.window, place);
  } else {
    line.window = createChild(ApplicWindow, {.className = "ZibInfo",
                                             .title = "Info",
                                             .place = place,
                                             .style = kOwnArrow,
                                             .background = kGrey,
                                             .procedure = infoProcedure});
    if (!line.window) {
      if (DebugMode) OutStr("StatusInit: can't create info window");
      return 0;
    }
    showWindow(line.window);
  }
  infoHeight = height;
  if (DebugMode) OutStr("StatusInit: Done");
  return 1;
}

void UStatusText(const char* text) {
  if (isHeld()) return;
  if (*text) line.isBehind = false;
  std::string whole = text;
  if (WinBlock* const block = currentBlock()) {
    if (*block->promptPrefix) whole = std::string(block->promptPrefix) + "  " + text;
    copyInto(block->status, whole);
  }
  if (!*text || !line.window || whole == line.text) return;
  line.text = std::move(whole);
  repaintNow();
}

void UStatusRest(const char* text) {
  if (!isUnread()) UStatusText(text);
}

void UStatusAnnounce(const char* text) {
  line.isUnread = false;
  line.heldAt -= kHoldTime;  // at once, even after a beep
  line.beepedAt -= kHoldTime;
  UStatusText(text);
}

void UStatusTextHold(const char* text) {
  UStatusAnnounce(text);
  line.heldAt = milliseconds();
  line.isUnread = true;
}

void UStatusBeep(const char* text) {
  if (DebugMode) {
    OutStr("UStatusBeep");
    OutStr(text);
  }
  UStatusTextHold(text);
  if (!hasSwitch('b')) {
    if (prefs.userClass > 0)
      UBeep();
    else
      showStatusBox(text);
  }
  line.beepedAt = milliseconds();
}

void UStatusPrompt(int messageId) {
  line.isBehind |= messageId != line.prompt;
  line.prompt = messageId;
  if (WinBlock* const block = currentBlock()) block->prompt = messageId;
  if (DebugMode) {
    OutFormat("UStatusPrompt: %d", messageId);
    OutStr("UStatusPrompt: Ready to fetch lang string");
  }
  if (!isHeld() && !isUnread()) line.text = LangStr(messageId);  // sheets made anew prompt at once
  if (DebugMode) OutStr(LangStr(messageId));
}

void UStatusSetPrefix(const char* text) {
  WinBlock* const block = currentBlock();
  if (!block) return void(ComErrExpect(33979));
  line.isBehind |= std::string(text) != block->promptPrefix;
  copyInto(block->promptPrefix, text);
}

void showChangedPrompt() {
  if (std::exchange(line.isUnread, false)) line.heldAt = milliseconds();
  if (!line.isBehind || isHeld()) return;
  line.isBehind = false;
  if (Ui && Ui->graphic) UiUpdateStatus();
}

StatusKept::StatusKept() : text_(line.text), wasBehind_(line.isBehind) {}

StatusKept::~StatusKept() {
  line.isBehind |= wasBehind_;
  if (isHeld() || line.text == text_) return;
  line.text = text_;
  if (WinBlock* const block = currentBlock()) copyInto(block->status, text_);
  if (line.window) invalidate(line.window);
}

void UStatusFollowWindow(void* window) {
  if (window && window == line.followed) return;
  line.followed = window;
  line.prompt = kReady;
  line.text.clear();
  WindowId const active = window ? nullptr : activeWindow();
  if (!window && (!active || isMinimised(active))) {
    line.text = LangStr(kNoWindow);
  } else if (const WinBlock* block = WinBlockOf(window ? window : active)) {
    line.prompt = block->prompt;
    if (window) line.text = block->status;
  } else if (active) {
    ComErrInt(33986, 0);
  }
  line.menuItem = 0;
  repaintNow();
}

// ---------------------------------------------------------------- help on menus

host::Activity::Activity(const char* text) {
  line.activity = text;
  if (line.activity != line.painted) repaintNow();
}

/// The end waits for the next paint: hundreds of short activities in a row show as one.
host::Activity::~Activity() {
  line.activity.clear();
  if (line.window) invalidate(line.window);
}

void UStatusMenuHelp(int command) {
  const int item = prefs.userClass > 1 ? 0 : command;
  if (item == line.menuItem) return;
  line.menuItem = item;
  if (line.window) invalidate(line.window);
}

void UStatusClearMenuHelp() { UStatusMenuHelp(0); }

// ---------------------------------------------------------------- progress

void UStatusSetRange(int total) {
  if (line.progress.total) ComErrInt(33972, total);
  if (total <= 0) ComErrInt(33973, total);
  line.progress = {total, 0};
}

void UStatusSetPos(int position) {
  if (!line.progress.total) ComErrInt(33975, position);
  if (position < 0 || position > line.progress.total) ComErrInt(33976, position);
  if (!line.window) return;
  line.progress.position = position;
  const bool isDue =
      position == line.progress.total || milliseconds() - line.progress.paintedAt >= kBarPause;
  if (isDue && progressEdge(clientRect(line.window)) != line.progress.paintedEdge) repaintNow();
}

void UStatusEndRange() {
  if (!line.progress.total) ComErrInt(33974, 0);
  line.progress = {};
  repaintNow();
}

// ---------------------------------------------------------------- frames that look raised

void UDrawBevel(int raised, Surface& surface, int width, const Rect& around) {
  const Colour upper = raised ? kLight : kShade;
  const Colour lower = raised ? kShade : kLight;
  for (int inset = 0; inset < width; ++inset) {
    const int left = around.left + inset, right = around.right - 1 - inset;
    const int top = around.top + inset, bottom = around.bottom - 1 - inset;
    surface.pen(PenStyle::Solid, 1, upper);
    surface.moveTo(left, bottom);
    surface.lineTo(left, top);
    surface.lineTo(right, top);
    surface.pen(PenStyle::Solid, 1, lower);
    surface.lineTo(right, bottom);
    surface.lineTo(left, bottom);
  }
}
