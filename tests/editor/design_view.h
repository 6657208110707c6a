// The design window of an editor, showing a small board. Its pixels are 1000 by 500, and zoomed to
// all of the board from (0, 0) to (10000, 5000) each of them is 12 units wide.
#pragma once

#include "editor/shell/modes.h"
#include "editor/shell/windows.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "editor/windows.h"

class DesignView : public testing::Test {
 protected:
  static constexpr int kWidth = 1000, kHeight = 500;

  DesignView() {
    prefs.translucent = 0;
    board.obstacle({{0, 0}, {10000, 0}, {10000, 5000}, {0, 5000}}, 0, kObsBoardOutline, 0);
    DbCalcMinMax();
    dbView header;
    DbGet(&header);
    header.routingGrid = 100;  // also the smallest view
    DbPut(&header);
  }

  /// Once the board has what it needs.
  void open() {
    UWindowCreate(kDesignWindow, 0, 1);
    window = activeWindow();
    const platform::Rect client = platform::clientRect(window);
    platform::Rect frame = platform::windowRect(window);
    frame.right += kWidth - client.width();
    frame.bottom += kHeight - client.height();
    platform::moveWindow(window, {0, 0, frame.width(), frame.height()});
    platform::script::settle();
    command(cmd::kZoomAll);
  }

  /// As a menu item.
  void command(int id) {
    platform::sendMessage(window, platform::WM_COMMAND, id);
    platform::script::settle();
  }

  platform::Surface& surface() { return platform::surfaceOf(window); }
  platform::Point pixelOf(int x, int y) {
    ViewDcPrepare(1);
    return {ViewPixelX(x), ViewPixelY(y)};
  }
  platform::Colour at(int x, int y) {
    const platform::Point pixel = pixelOf(x, y);
    return surface().pixelAt(pixel.x, pixel.y);
  }

  std::vector<platform::Colour> picture() {
    std::vector<platform::Colour> pixels;
    for (int y = 0; y < surface().height(); ++y)
      for (int x = 0; x < surface().width(); ++x) pixels.push_back(surface().pixelAt(x, y));
    return pixels;
  }

  /// All of it, from nothing.
  std::vector<platform::Colour> freshPicture() {
    surface().fill(surface().area(), platform::rgb(1, 2, 3));
    platform::invalidate(window);
    platform::script::settle();
    return picture();
  }

  Board board;
  TestFrame frame;
  platform::WindowId window = nullptr;
};
