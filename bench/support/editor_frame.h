// The editor's frame with its menus, for benches that give it commands. No box waits for anybody.
#pragma once

#include "editor/base/preferences.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/frame_window.h"
#include "editor/shell/menus/menus.h"
#include "platform/script.h"

inline void openFrame() {
  platform::script::begin();
  prefs.userClass = 1;
  ApplicWindow = platform::createFrame({.procedure = FrameWndProc});
  UMenuInit(ApplicWindow);
  platform::moveWindow(ApplicWindow, {0, 0, 1640, 1080});
  ClientWindow = platform::createClientArea(ApplicWindow, {.procedure = ClientWndProc}, 0, 0);
  platform::showWindow(ApplicWindow);
  platform::showWindow(ClientWindow);
}
