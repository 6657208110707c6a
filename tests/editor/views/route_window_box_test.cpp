/*
 * Tests the box that shows the router's map window: where it lies, how it is drawn, how it is
 * moved or resized with the mouse, and how much memory its map needs. The size in squares is kept
 * in the strategy record, the place in UrState, and moving is a mode entered with a key and held
 * in Mode.choice. Pictures are compared with freshly drawn ones to show that nothing is left
 * behind.
 */
#include <gtest/gtest.h>

#include "editor/router/router.h"
#include "messages/views.h"
#include "platform/keys.h"
#include "support/design_view.h"
#include "zibdb/color_rules.h"

using namespace platform;

namespace {

constexpr Colour kMagenta = rgb(255, 0, 255);

/// A map of 60 by 40 squares of 100 units: all of it is in view. They are so small that the inner
/// box leaves 10 of them on each side.
class RouteWindowBox : public DesignView {
 protected:
  RouteWindowBox() {
    prefs.userClass = 1;
    DbColorDefaults();
    // A colour of its own lets edgeDrawn tell the box from everything else by its pixels.
    board.color(kRuleRouteWindow, kEveryLayer, kMagenta);
    board.obstacle({{500, 2500}, {9500, 2500}});  // with a net, the grid would be doubled
    DbSf small = strategy();
    small.mapWidth = 60;
    small.mapHeight = 40;
    // The small map is stored before the window opens.
    SfPut(&small);
    open();
    Ui->gridX = Ui->gridY = 100;
  }

  static DbSf strategy() {
    DbSf record;
    SfGet(&record);
    return record;
  }

  /// How much of the map's lower edge is drawn, in percent.
  int edgeDrawn() {
    // Starts at the lower left corner and looks at 100 pixels to the right, one row above the
    // corner, so the count is already a percentage.
    const platform::Point corner = pixelOf(UrState.mapBox.xMin, UrState.mapBox.yMin);
    int drawn = 0;
    for (int x = 0; x < 100; ++x)
      drawn += surface().pixelAt(corner.x + x, corner.y - 1) == kMagenta;
    return drawn;
  }

  // The ASSERT leaves only this helper, not the test that called it. The grid is set again after
  // the key, so that places still fall on whole squares of 100.
  void beginMode() {
    script::pressKey(window, 'B');
    script::settle();
    ASSERT_EQ(Mode.choice, moveBoxDrag);
    Ui->gridX = Ui->gridY = 100;
  }

  void expectAsBefore() {
    EXPECT_EQ(Mode.choice, nullptr);
    EXPECT_EQ(Ui->kind, kDesignWindow);
    EXPECT_FALSE(Ui->DRCEnabled);
    EXPECT_TRUE(picture() == freshPicture());
  }
};

}  // namespace

TEST_F(RouteWindowBox, LiesAroundTheMiddleOfTheViewDottedUntilTheListIsMade) {
  const auto plain = picture();
  command(cmd::kOnlineChecks);
  // The box is 6000 by 4000 units, which is 60 by 40 squares. Its lower left lies at squares 20
  // and 4, both even, and the inner box begins 10 squares further in, at 3000.
  EXPECT_EQ((std::vector{UrState.mapBox.xMin, UrState.mapBox.yMin, UrState.mapBox.xMax,
                         UrState.mapBox.yMax}),
            (std::vector{2000, 400, 8000, 4400}))
      << "it begins at an even square";
  EXPECT_EQ(UrState.innerBox.xMin, 3000);
  EXPECT_GT(edgeDrawn(), 10);
  EXPECT_LT(edgeDrawn(), 90);

  UrObjValidate(0);
  EXPECT_EQ(edgeDrawn(), 100);

  EXPECT_EQ(MapWindowCenter(), 1) << "nothing has moved";
  // One line of scrolling shifts the box by 400 units, four squares, so it still begins at an even
  // one.
  sendMessage(window, WM_HSCROLL, kLineDown);
  script::settle();
  EXPECT_EQ(UrState.mapBox.xMin, 2400);
  EXPECT_TRUE(picture() == freshPicture());

  command(cmd::kZoomPrevious);
  // Given a second time, the command switches the box off again.
  command(cmd::kOnlineChecks);
  EXPECT_TRUE(picture() == plain) << "the line that it crossed is whole";
}

TEST_F(RouteWindowBox, IsPickedUpAndPutDownElsewhere) {
  beginMode();
  script::click(window, pixelOf(5000, 2500));
  const platform::Point there = pixelOf(7000, 3000);
  script::moveMouse(window, there);
  script::settle();
  // The inner box is 60 - 2 * 10 = 40 squares wide, hence 4000 units.
  EXPECT_EQ(Ui->releaseX - Ui->pressX, 4000) << "the inner box follows the mouse";
  script::pressButton(window, there);
  // One pixel of movement between press and release still counts as putting the box down, not as
  // dragging a new one.
  script::moveMouse(window, {there.x + 1, there.y});  // a hand trembles
  script::releaseButton(window, {there.x + 1, there.y});
  script::settle();

  EXPECT_EQ((::Point{header().viewCentreX, header().viewCentreY}), (::Point{7000, 3000}));
  EXPECT_EQ(header().viewWidth, (60 - 32) * 100);
  expectAsBefore();
}

TEST_F(RouteWindowBox, TakesTheSizeOfADraggedBoxIfItCan) {
  const auto expectRefused = [](int message) {
    ASSERT_FALSE(script::boxes().empty());
    EXPECT_EQ(script::boxes().back().text, LangStr(message));
    EXPECT_EQ(strategy().mapWidth, 60);
  };
  // Entered only once: a refusal leaves the mode on, so the later drags still offer a new size.
  beginMode();
  // Only 300 units wide, three squares.
  drag(pixelOf(1000, 1000), pixelOf(1300, 3000));
  expectRefused(texts::route_window_box::kBoxTooSmall);

  ZoomTo(5000, 2500, 120000, 60000);
  script::settle();
  drag({100, 100}, {900, 400});
  expectRefused(texts::route_window_box::kMapTooLarge);

  command(cmd::kZoomPrevious);
  Ui->gridX = Ui->gridY = 100;
  drag(pixelOf(1000, 1000), pixelOf(4000, 3000));
  // The dragged 3000 by 2000 units are 30 by 20 squares, and 32 are added each way. The view is
  // centred on the middle of the dragged box.
  EXPECT_EQ(strategy().mapWidth, 30 + 32);
  EXPECT_EQ(strategy().mapHeight, 20 + 32);
  EXPECT_EQ((::Point{header().viewCentreX, header().viewCentreY}), (::Point{2500, 2000}));
  expectAsBefore();
}

TEST_F(RouteWindowBox, EscapeBringsTheWindowBackHoweverOftenItWasAskedFor) {
  beginMode();
  // Entering the mode while it is already on must not make its own window the one to return to; a
  // single Escape has to end it.
  beginMode();
  script::click(window, pixelOf(5000, 2500));
  script::pressKey(window, VK_ESCAPE);
  script::settle();
  expectAsBefore();
}

TEST_F(RouteWindowBox, ItsMemoryFollowsFromSquaresLayersAndVias) {
  const Board three("three kinds of via", 3);
  for (int layer = 1; layer <= header().layerCount; ++layer) {
    DbLev record;
    LevGet(layer, &record);
    record.flags = layer <= 2 ? kLayerRouting : kLayerUnused;
    LevPut(layer, &record);
  }
  DbSf square = strategy();
  square.mapWidth = square.mapHeight = 100;
  // For 100 * 100 squares this comes to 231 for each square, with two routing layers and three
  // kinds of via.
  EXPECT_EQ(MapCalcEstimatedMem(&square), 2'310'000);
}
