/*
 * Opens the density window over a board with one crowded corner and judges it by the colours of
 * single points and by whole pictures. The fixture draws the tracks; openDensity then sets the
 * design view and switches to the map. The tests change the map by command and check what it
 * leaves behind.
 */
#include <gtest/gtest.h>

#include "editor/shell/dispatch/command_routing.h"
#include "platform/keys.h"
#include "support/design_view.h"

using namespace platform;

namespace {

constexpr Colour kBlack = 0, kRed = rgb(255, 0, 0);

/// Many tracks lie at the lower left of the board; the rest of it is free.
class DensityWindow : public DesignView {
 protected:
  static constexpr platform::Point kCrowded{2000, 1500}, kFree{8000, 4000};

  DensityWindow() {
    DbColorDefaults();
    // A hundred tracks, 10 apart from y 1000 to 1990, surround kCrowded at 2000, 1500 and stay far
    // from kFree.
    for (int y = 1000; y < 2000; y += 10) board.track({{1000, y}, {3000, y}}, 1, 200);
  }
  void openDensity() {
    open();
    ZoomTo(5000, 2500, 6000, 3000);
    script::settle();
    dbView unchanged = header();
    // Cleared after the zoom and before the window opens, so a mark found later comes from work
    // done in the map.
    unchanged.modified = 0;
    DbPut(&unchanged);
    UWindowCreate(kDensityWindow, 0, 0);
    window = activeWindow();
    script::settle();
  }
  Colour at(platform::Point point) { return DesignView::at(point.x, point.y); }
};

}  // namespace

TEST_F(DensityWindow, ShowsWhereTheBoardIsCrowdedAndLeavesItAsItWas) {
  prefs.translucent = 1;
  board.obstacle({{500, 500}, {3500, 500}, {3500, 4500}, {500, 4500}}, 0, kObsCopperArea, 1);
  openDensity();
  ASSERT_EQ(Ui->kind, kDensityWindow);
  EXPECT_EQ(at(kCrowded), kRed) << "whatever lies under the map";
  EXPECT_EQ(at(kFree), kBlack);
  constexpr int kFirstBar = 10300;
  EXPECT_NE(at({kFirstBar, kCrowded.y}), kBlack);
  EXPECT_EQ(at({kFirstBar, kFree.y}), kBlack);

  command(cmd::kDensityFine);
  const auto fine = picture();
  command(cmd::kDensityCoarse);
  EXPECT_FALSE(picture() == fine);
  command(cmd::kDensityFine);
  EXPECT_TRUE(picture() == fine) << "nothing stays of the larger squares";

  // Narrows the view from 6000 to 1000, without which the width check after closing would prove
  // nothing.
  ZoomTo(kCrowded.x, kCrowded.y, 1000, 500);
  script::settle();
  EXPECT_EQ(at(kCrowded), kRed);

  const int modified = header().modified;
  sendMessage(window, WM_CLOSE);
  script::settle();
  EXPECT_EQ(modified, 0);
  EXPECT_EQ(header().viewWidth, 6000) << "the design window's zoom is back";
  UWindowCreate(kDensityWindow, 0, 0), script::settle();
  FrameCommand(kDesignWindow), script::settle();
  EXPECT_EQ(header().viewWidth, 6000) << "by way of the menu, too";
}

TEST_F(DensityWindow, EscapeLeavesTheMapOutUntilTheNextDrawing) {
  openDensity();
  const auto whole = freshPicture();
  UBroadcastCommand(IDM_ALT_NOTIFY);
  UiRouteCommand(IDM_ALT_NOTIFY);
  surface().fill(surface().area(), kBlack);
  // The pending key stops only the next drawing: the first command leaves the surface black, and
  // the same command again draws the map.
  latchKeyPress(VK_ESCAPE);
  command(cmd::kDensityMedium);
  EXPECT_EQ(at(kCrowded), kBlack);
  command(cmd::kDensityMedium);
  EXPECT_EQ(at(kCrowded), kRed);
  EXPECT_TRUE(freshPicture() == whole);
}
