// A frame with its menus, and windows in it that write down the commands they get.
#pragma once

#include <memory>
#include <vector>

#include "editor/base/preferences.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/frame_window.h"
#include "editor/shell/menus/menus.h"
#include "platform/script.h"
#include "support/board.h"

// Helpers for testing window code without the editor's own windows: a frame with menus and a
// client area, child windows inside it, and pictures of what was painted. A TestFrame must exist
// before a TestWindow, because it creates the ClientWindow that children are placed in. Commands
// sent to a TestWindow are appended to its list for the test to compare. Pixels are read row by
// row from y 0, so two pictures of equal size can be compared as vectors.
inline std::vector<platform::Colour> pictureOf(platform::WindowId window) {
  const platform::Surface& surface = platform::surfaceOf(window);
  std::vector<platform::Colour> pixels;
  for (int y = 0; y < surface.height(); ++y)
    for (int x = 0; x < surface.width(); ++x) pixels.push_back(surface.pixelAt(x, y));
  return pixels;
}

/// All of it, painted from nothing.
inline std::vector<platform::Colour> freshPictureOf(platform::WindowId window) {
  platform::Surface& surface = platform::surfaceOf(window);
  // An odd colour goes in first, so a pixel that painting leaves out shows as rgb(1, 2, 3) and not
  // as a remnant of the last picture.
  surface.fill(surface.area(), platform::rgb(1, 2, 3));
  platform::invalidate(window);
  platform::script::settle();
  return pictureOf(window);
}

class TestWindow : public WinBlock {
 public:
  explicit TestWindow(int kind, bool minimised = false) {
    record.kind = kind;
    record.graphic = isGraphicKind(kind);
    // The procedure captures this, so the object has to stay at its address while its window
    // lives.
    const auto procedure = [this](platform::WindowId id, int message, intptr_t wParam,
                                  intptr_t lParam) -> intptr_t {
      if (message == platform::WM_MEASUREITEM || message == platform::WM_DRAWITEM)
        return OwnerDrawMenu(id, message, wParam, lParam);
      if (message != platform::WM_COMMAND)
        return platform::defaultProcedure(id, message, wParam, lParam);
      commands.push_back(static_cast<int>(wParam));
      // IDM_INIT is recorded before init runs, so it appears in the list of commands too.
      if (wParam == IDM_INIT && init) init();
      return 1;
    };
    window = platform::createChildFrame(ClientWindow, {.procedure = procedure}, minimised);
    // Converted to the base type first, so that the slot holds the address of the WinBlock part.
    platform::setWindowData(window, 0, static_cast<WinBlock*>(this));
  }
  ~TestWindow() { platform::destroyWindow(window); }

  std::vector<int> commands;
  void (*init)() = nullptr;  ///< sets the states of its commands
};

/// Without the editor's own windows.
class TestFrame {
 public:
  TestFrame() {
    platform::script::begin();
    // The frame comes first, as the menus and the client area are both given ApplicWindow.
    ApplicWindow = platform::createFrame({.procedure = FrameWndProc});
    UMenuInit(ApplicWindow);
    ClientWindow = platform::createClientArea(ApplicWindow, {.procedure = ClientWndProc},
                                              cmd::kWindowPopup, cmd::kFirstWindowInMenu);
    platform::showWindow(ApplicWindow);
    platform::showWindow(ClientWindow);
  }
  TestFrame(const TestFrame&) = delete;
  TestFrame& operator=(const TestFrame&) = delete;
};
