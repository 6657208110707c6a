/*
 * Sorts out messages and commands that text windows treat alike; an empty or false answer from
 * onHelpOrMenu, postPan or frameTakes leaves the matter to the caller.
 */
#include "editor/sheets/window/text_window.h"

#include "editor/base/preferences.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/library/library_manager.h"
#include "editor/shell/menus/menus.h"
#include "messages/base.h"
#include "zibdb.h"

using namespace platform;

std::optional<intptr_t> onHelpOrMenu(WindowId window, int message, intptr_t wParam,
                                     intptr_t lParam) {
  if (message == WM_DRAWITEM || message == WM_MEASUREITEM)
    return OwnerDrawMenu(window, message, wParam, lParam);
  if (message == WM_NCMOUSEMOVE) UStatusFollowWindow(nullptr);
  if (!helpPickMode) return {};
  // A press on a part of the window's frame ends the help mode, yet the function goes on to return
  // nothing, so the caller still handles the press itself.
  if (message == WM_NCLBUTTONDOWN && UHelpObjectKind(static_cast<int>(wParam))) setHelpPick(0);
  if (message == WM_LBUTTONDOWN) return helpOnPicked(WinBlockOf(window)->record.kind), 0;
  if (message != WM_SETCURSOR && message != WM_MOUSEMOVE) return {};
  USetCursor(kCursorHelp);
  return 0;
}

bool isLetGoButton(int message) {
  const bool isRight = message == WM_RBUTTONDOWN || message == WM_RBUTTONDBLCLK;
  // Without microsoftStyle the right button lets go, with it the other one. Any message that is
  // not a right press counts as the other button, so ask only about these two.
  return isRight == !prefs.microsoftStyle;
}

bool postPan(WindowId window, int command) {
  const bool vertical = command == cmd::kPanUp || command == cmd::kPanDown;
  if (!vertical && command != cmd::kPanLeft && command != cmd::kPanRight) return false;
  const bool back = command == cmd::kPanUp || command == cmd::kPanLeft;
  // Left goes out as kPageUp too: both bars share the codes, and the message tells the direction.
  postMessage(window, vertical ? WM_VSCROLL : WM_HSCROLL, back ? kPageUp : kPageDown);
  return true;
}

bool frameTakes(int command) {
  if (LibManIsOpen() && LibManFrameFilter(ApplicWindow, WM_COMMAND, command, 0)) return true;
  return FrameCommand(command);
}

void beepUnusedKey() { UStatusBeep(LangStr(texts::shared::kNoUseHere)); }
