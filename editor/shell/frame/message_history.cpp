// The last messages that the editor's windows received, for the log of a fault, and a small box
// that shows commands as they arrive.
#include <algorithm>
#include <array>
#include <cstdint>

#include "editor/shell/dispatch/actions.h"
#include "editor/shell/settings/options.h"
#include "platform/dialogs.h"
#include "zibdb.h"

namespace {

// ---------------------------------------------------------------- names

struct Named {
  int number;
  const char* name;
};
#define NAMED(constant) \
  { constant, #constant }

using namespace platform;

constexpr Named kMessages[] = {
    NAMED(WM_DESTROY),
    NAMED(WM_SIZE),
    NAMED(WM_ACTIVATE),
    NAMED(WM_SETFOCUS),
    NAMED(WM_KILLFOCUS),
    NAMED(WM_PAINT),
    NAMED(WM_CLOSE),
    NAMED(WM_QUERYENDSESSION),
    NAMED(WM_QUIT),
    NAMED(WM_ENDSESSION),
    NAMED(WM_FONTCHANGE),
    NAMED(WM_SETCURSOR),
    NAMED(WM_DRAWITEM),
    NAMED(WM_MEASUREITEM),
    NAMED(WM_CONTEXTMENU),
    NAMED(WM_NCHITTEST),
    NAMED(WM_WINDOWPOSCHANGED),
    NAMED(WM_NCMOUSEMOVE),
    NAMED(WM_NCLBUTTONDOWN),
    NAMED(WM_KEYDOWN),
    NAMED(WM_KEYUP),
    NAMED(WM_CHAR),
    NAMED(WM_SYSKEYDOWN),
    NAMED(WM_SYSKEYUP),
    NAMED(WM_INITDIALOG),
    NAMED(WM_COMMAND),
    NAMED(WM_SYSCOMMAND),
    NAMED(WM_TIMER),
    NAMED(WM_HSCROLL),
    NAMED(WM_VSCROLL),
    NAMED(WM_INITMENU),
    NAMED(WM_MENUSELECT),
    NAMED(WM_ENTERIDLE),
    NAMED(WM_MOUSEMOVE),
    NAMED(WM_LBUTTONDOWN),
    NAMED(WM_LBUTTONUP),
    NAMED(WM_LBUTTONDBLCLK),
    NAMED(WM_RBUTTONDOWN),
    NAMED(WM_RBUTTONUP),
    NAMED(WM_RBUTTONDBLCLK),
    NAMED(WM_MBUTTONDOWN),
    NAMED(WM_MBUTTONUP),
    NAMED(WM_MBUTTONDBLCLK),
    NAMED(WM_MOUSEWHEEL),
    NAMED(WM_CAPTURECHANGED),
    NAMED(WM_MDIACTIVATE),
    NAMED(WM_MOUSELEAVE),
    NAMED(WM_USER),
};

constexpr Named kCommands[] = {
#define EVENT(name, number, ...) {number, #name},
#include "editor/shell/command_table.h"
};
#undef NAMED

template <size_t N>
const char* nameIn(const Named (&names)[N], int number, const char* otherwise) {
  for (const Named& known : names)
    if (known.number == number) return known.name;
  return otherwise;
}

const char* messageName(int message) {
  return nameIn(kMessages, message, message > WM_USER ? "User defined message" : "Unknown message");
}

// ---------------------------------------------------------------- the last messages

struct Received {
  void* window;
  int message;
  intptr_t wParam, lParam;
};
std::array<Received, 101> ring;
size_t received = 0;

/// What comes all the time or tells nothing of what a person did.
bool isNoise(int message) {
  constexpr int kNoise[] = {WM_ACTIVATE,  WM_SETFOCUS,    WM_KILLFOCUS, WM_SETCURSOR,
                            WM_NCHITTEST, WM_NCMOUSEMOVE, WM_ENTERIDLE, WM_MOUSEMOVE};
  return isOneOf(kNoise, message);
}

void log(const Received& one) {
  constexpr int kWord = 0xFFFF;
  const std::string window = className(one.window);
  const int parameter = static_cast<int>(one.wParam & kWord);
  char line[200];
  std::snprintf(line, sizeof line, "Window: %-15s %-18s(%d) wP=%d, lP=%08lx",
                window.empty() ? "Unknown" : window.c_str(), messageName(one.message), one.message,
                parameter, static_cast<long>(one.lParam));
  LogStr(line);
  char text[256];
  if (one.message != WM_COMMAND || LangTest(parameter, sizeof text - 1, text)) return;
  const std::string command = nameIn(kCommands, parameter, "Unknown command");
  LogStr(("\tcommand is: " + command).c_str());
}

}  // namespace

void MsgHistoryAdd(void* window, int message, intptr_t wParam, intptr_t lParam) {
  if (!isNoise(message)) ring[received++ % ring.size()] = {window, message, wParam, lParam};
}

void MsgHistoryDump() {
  for (size_t i = received - std::min(received, ring.size()); i < received; ++i)
    log(ring[i % ring.size()]);
  received = 0;
}

void UTraceMessage(const char* text, int message, intptr_t wParam, intptr_t lParam) {
  if (!DebugMode) return;
  char number[20];
  std::snprintf(number, sizeof number, "Msg #0x%04x", message);
  constexpr int kNamed[] = {WM_KEYDOWN, WM_KEYUP, WM_CHAR, WM_COMMAND, WM_MDIACTIVATE};
  OutFormat("%s %s wParam=%d, lParam=%08lx", text,
            isOneOf(kNamed, message) ? messageName(message) : number, static_cast<int>(wParam),
            static_cast<long>(lParam));
}

// ---------------------------------------------------------------- the debug box

namespace {

constexpr int kDebugBox = 10000;
void* debugBox = nullptr;

intptr_t debugBoxProcedure(void* box, int message, intptr_t wParam, intptr_t) {
  if (message == WM_COMMAND) {
    const std::string text = "WM_COMMAND: " + std::to_string(controlOf(wParam));
    UMessage(text.c_str());
  }
  if (message == WM_CLOSE) destroyWindow(box);
  if (message == WM_DESTROY) debugBox = nullptr;
  return 0;
}

}  // namespace

void DebugBoxShow(int id) {
  if (id != kDebugBox || debugBox) return;
  const DialogSpec spec = {
      .title = "Debug",
      .place = {0, 0, 100, 30},
      .font = DialogFont::Small,
      .centred = true,
      .controls = {{ControlKind::Button, kPushButton | kTabStop, {30, 8, 70, 22}, 1, "Command"}}};
  debugBox = openDialog(UMessageOwner(nullptr), spec, debugBoxProcedure);
}

int DebugBoxMessage(const Message& message) {
  if (!debugBox || message.window != debugBox) return 0;
  dispatchMessage(message);
  return 1;
}
