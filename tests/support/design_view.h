// The design window of an editor, showing a small board. Its pixels are 1000 by 500, and zoomed to
// all of the board from (0, 0) to (10000, 5000) each of them is 12 units wide.
#pragma once

#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "support/windows.h"

class DesignView : public testing::Test {
 protected:
  static constexpr int kWidth = 1000, kHeight = 500;

  DesignView() {
    prefs.translucent = 0;
    board.obstacle({{0, 0}, {10000, 0}, {10000, 5000}, {0, 5000}}, 0, kObsBoardOutline, 0);
    DbCalcMinMax();
    changeHeader([&](dbView& header) {
      header.routingGrid = 100;                             // also the smallest view
      header.placementGridX = header.placementGridY = 100;  // of a new window's tool
    });
  }

  /// Once the board has what it needs.
  void open() {
    platform::moveWindow(ApplicWindow, {0, 0, kWidth + 100, kHeight + 200});  // or clicks miss
    UWindowCreate(kDesignWindow, 0, 1);
    window = activeWindow();
    const platform::Rect client = platform::clientRect(window);
    platform::Rect frame = platform::windowRect(window);
    frame.right += kWidth - client.width();
    frame.bottom += kHeight - client.height();
    platform::moveWindow(window, {0, 0, frame.width(), frame.height()});
    platform::script::settle();
    Ui->tool = kNoTool;
    command(cmd::kZoomAll);
  }

  /// As a menu item.
  void command(int id) {
    platform::sendMessage(window, platform::WM_COMMAND, id);
    platform::script::settle();
  }

  void drag(platform::Point from, platform::Point to) {
    platform::script::pressButton(window, from);
    platform::script::moveMouse(window, to);
    platform::script::releaseButton(window, to);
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

  std::vector<platform::Colour> picture() { return pictureOf(window); }
  std::vector<platform::Colour> freshPicture() { return freshPictureOf(window); }

  Board board;
  TestFrame frame;
  platform::WindowId window = nullptr;
};
