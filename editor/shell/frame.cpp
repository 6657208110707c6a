/*
 * Opens the frame with its menu bar and client area, and carries out the few commands that bar
 * offers. createFrameWindow makes the frame first, because the library is started with it; the
 * menu bar and the area follow only when that start succeeds. From then on frameProcedure gets the
 * messages: WM_COMMAND goes to frameCommand, and what that declines gets the default treatment.
 * Both work on the two global windows, which WM_DESTROY sets to null.
 */
#include "editor/shell/frame.h"

#include "platform/menus.h"
#include "zibdb.h"

using namespace platform;

void* ApplicWindow = nullptr;
void* ClientWindow = nullptr;

namespace {

constexpr char kTitle[] = "Vantry";
constexpr int kWindowMenu = 30700;
constexpr int kFirstWindow = 30730;  ///< the ids of the list of windows

enum Command { kExit = 30116, kCascade = 30702, kTile = 30704, kHelpContents = 30802 };

/// The bar: each popup and the commands in it.
struct BarPopup {
  int id;
  std::vector<int> items;
};
const BarPopup kMenuBar[] = {
    {30100, {kExit}}, {kWindowMenu, {kCascade, kTile}}, {30800, {kHelpContents}}};

void buildMenuBar(WindowId frame) {
  const MenuId bar = createMenu();
  for (const BarPopup& popup : kMenuBar) {
    const MenuId menu = addPopup(bar, popup.id, LangStr(popup.id));
    for (const int item : popup.items) addItem(menu, item, LangStr(item));
  }
  setMenuBar(frame, bar);
}

bool frameCommand(int command) {
  switch (command) {
    case kExit:
      postMessage(ApplicWindow, WM_CLOSE);
      return true;
    case kCascade:
      cascadeChildFrames(ClientWindow);
      return true;
    case kTile:
      tileChildFrames(ClientWindow, false);
      return true;
    case kHelpContents:
      UHelp(kHelpFinder, 0);
      return true;
    default:
      return false;
  }
}

intptr_t frameProcedure(WindowId window, int message, intptr_t wParam, intptr_t lParam) {
  switch (message) {
    case WM_COMMAND:
      if (frameCommand(static_cast<int>(wParam))) return 1;
      break;
    case WM_SIZE:
      // The frame can be sized before the area exists, and a minimised frame has no useful
      // rectangle to give it.
      if (wParam != kSizeMinimised && ClientWindow) moveWindow(ClientWindow, clientRect(window));
      return 0;
    case WM_DESTROY:
      UDllReset();
      ApplicWindow = ClientWindow = nullptr;
      postQuit(0);
      return 0;
    default:
      break;
  }
  return defaultProcedure(window, message, wParam, lParam);
}

}  // namespace

bool createFrameWindow() {
  constexpr Colour kWorkspace = rgb(128, 128, 128);
  ApplicWindow = createFrame({.className = "ZibFrame",
                              .title = kTitle,
                              .background = kWorkspace,
                              .procedure = frameProcedure});
  // On failure the frame already exists, but it has no menu bar and ClientWindow stays null, so
  // the caller must not go on.
  if (DllInit(kLibraryVersion, nullptr, ApplicWindow, nullptr, kTitle) != 1) return false;
  buildMenuBar(ApplicWindow);
  ClientWindow =
      createClientArea(ApplicWindow, {.background = kWorkspace}, kWindowMenu, kFirstWindow);
  showWindow(ApplicWindow);
  showWindow(ClientWindow);
  return true;
}
