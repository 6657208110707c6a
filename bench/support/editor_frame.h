// The editor with its frame and menus, for benches that give it commands. No box waits for anybody.
#pragma once

#include "bench/support/timing.h"
#include "editor/base/preferences.h"
#include "editor/shell/files/board_environment.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/frame_window.h"
#include "editor/shell/menus/menus.h"
#include "platform/script.h"
#include "zibdb.h"

/// Begins the library too: boards are made or loaded afterwards.
inline void openFrame() {
  platform::script::begin();
  DllInit(kLibraryVersion, nullptr, nullptr, nullptr, "bench");
  loadStrokeFont();
  prefs.userClass = 1;
  ApplicWindow = platform::createFrame({.procedure = FrameWndProc});
  UMenuInit(ApplicWindow);
  platform::moveWindow(ApplicWindow, {0, 0, 1640, 1080});
  ClientWindow = platform::createClientArea(ApplicWindow, {.procedure = ClientWndProc}, 0, 0);
  platform::showWindow(ApplicWindow);
  platform::showWindow(ClientWindow);
  platform::script::settle();
}

/// What a person waits for: the command, and all that it makes the editor do and paint.
template <class Act>
double secondsUntilSettled(Act act) {
  return secondsOf([&] {
    act();
    platform::script::settle();
  });
}
