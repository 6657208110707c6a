/*
 * Checks how zooming, panning and scrolling change the part of the board in view, by its centre
 * and size in the board header and by the units per pixel. The fixture opens the view in its
 * constructor, so objects that a test adds come later and need a fresh paint. Zooming by key acts
 * at once, while the menu command sets Mode.choice and waits for a click or a box. Input is sent
 * to the window, and script::settle() lets it take effect before the scale is read.
 */
#include <gtest/gtest.h>

#include "support/design_view.h"

using namespace platform;

namespace {

class ViewZoom : public DesignView {
 protected:
  ViewZoom() { open(); }
  // Gives board units per pixel, so a smaller number means closer. ViewDcPrepare comes first to
  // bring UiView up to date with the header.
  int scale() {
    ViewDcPrepare(1);
    return UiView->scaleX;
  }
  static dbView header() {
    const dbView header = boardHeader();
    return header;
  }
};

// Plays an edit that lies under the zoom. It answers nothing but IDM_LET_GO, upon which it removes
// itself and drops its AltPush level, so a depth of 0 proves that the message arrived.
int editMode(int command) {
  if (command != IDM_LET_GO) return 0;
  Mode.choice = nullptr;
  AltPop(0);
  return 1;
}

}  // namespace

TEST_F(ViewZoom, ShowsTheWholeBoardThenGoesInAndBack) {
  EXPECT_EQ(int{header().viewWidth}, 12000);
  EXPECT_EQ(int{header().viewHeight}, 6000);
  EXPECT_EQ(scale(), 12);
  EXPECT_EQ(pixelOf(0, 0), (platform::Point{83, 459}));

  script::pressKey(window, 'I');
  script::settle();
  EXPECT_EQ(scale(), 6) << "a key zooms at once";
  EXPECT_EQ(Mode.choice, nullptr);

  command(cmd::kZoomPrevious);
  EXPECT_EQ(scale(), 12);
}

TEST_F(ViewZoom, FromTheMenuWaitsForAClickOrABox) {
  command(cmd::kZoomIn);
  EXPECT_EQ(scale(), 12);
  const auto asksForBox = [] {
    return std::string(Ui->block->status).find("Drag a box") != std::string::npos;
  };
  EXPECT_TRUE(asksForBox());
  script::click(window, {300, 200});
  script::settle();
  EXPECT_EQ(scale(), 6);

  script::pressButton(window, {100, 100});
  script::moveMouse(window, {350, 225});
  script::releaseButton(window, {350, 225});
  script::settle();
  // The box is 1500 units wide, and 1500 / 1000 is cut down to 1.
  EXPECT_EQ(scale(), 1) << "250 pixels of 6 units over 1000 pixels";
  EXPECT_EQ(Mode.choice, nullptr) << "a box ends the mode";
  EXPECT_FALSE(asksForBox());
}

TEST_F(ViewZoom, AClickWithShiftZoomsAsAnyOther) {
  Ui->followsPointer = true;
  command(kComponentTool);
  for (const int mode : {cmd::kZoomIn, cmd::kZoomOut}) {
    const int before = scale();
    command(mode), script::click(window, {300, 200}, script::Button::Left, script::kShift);
    script::settle();
    // The rounds undo each other: 12 goes to 6, then 6 back to 12.
    EXPECT_EQ(scale(), mode == cmd::kZoomIn ? before / 2 : before * 2);
    command(IDM_LET_GO);
    EXPECT_FALSE(Mode.choice);
    EXPECT_TRUE(Ui->followsPointer) << "the next part would stay where it is";
  }
}

TEST_F(ViewZoom, LyingOverAnEditEndsWithIt) {
  TestWindow sheet(kNetSheet);
  // Destroying the window has to come last, because the other rounds activate it again.
  const std::function<void()> ends[] = {UEndCommand, [&] { activateChildFrame(sheet.window); },
                                        [&] { destroyWindow(window); }};
  for (const auto& end : ends) {
    activateChildFrame(window);
    Mode.choice = editMode;
    AltPush();
    Ui->inCommand = true;
    ZoomCommand(cmd::kZoomIn);
    Ui->inCommand = false;
    // Makes sure that the zoom has really taken the edit's place. Otherwise the checks below would
    // say nothing about a mode lying over another.
    ASSERT_NE(Mode.choice, editMode);

    end();

    EXPECT_EQ(Mode.choice, nullptr);
    EXPECT_EQ(AltGetDepth(), 0) << "the edit has heard of it";
  }
}

TEST_F(ViewZoom, NeverLeavesTheRangeOfCoordinates) {
  // Doubling 12000 eighteen times already passes the range of a 32-bit int, so forty steps run
  // well into the limit.
  for (int i = 0; i < 40; ++i) {
    script::pressKey(window, 'O');
    script::settle();
    ASSERT_GT(int{header().viewWidth}, 0);
    ASSERT_LE(std::abs(int{header().viewCentreX}), 0x3FFFFFFF);
  }
}

TEST_F(ViewZoom, ScrollBarsMoveOverTheBoard) {
  sendMessage(window, WM_HSCROLL, kThumbReleased, 25);
  sendMessage(window, WM_VSCROLL, kThumbReleased, 100);
  EXPECT_EQ(int{header().viewCentreX}, 2500);
  EXPECT_EQ(int{header().viewCentreY}, 0) << "the bar's lower end is the board's";
  const int before = header().viewCentreX;
  sendMessage(window, WM_HSCROLL, kLineDown);
  // A line is a twentieth of the view, 600 units. 2500 + 600 = 3100 is then cut to whole pixels of
  // 12 units, which gives 3096.
  EXPECT_EQ(int{header().viewCentreX}, (before + 12000 / 20) / 12 * 12);
}

TEST_F(ViewZoom, PageStepsLeaveATenthInView) {
  // Nine tenths of the view: 5400 of 6000 in height, 10800 of 12000 in width.
  const struct {
    int command, x, y;
  } steps[] = {{cmd::kPanUp, 0, 5400},
               {cmd::kPanDown, 0, -5400},
               {cmd::kPanRight, 10800, 0},
               {cmd::kPanLeft, -10800, 0}};
  for (const auto& step : steps) {
    const dbView before = header();
    command(step.command);
    EXPECT_EQ(header().viewCentreX - before.viewCentreX, step.x) << step.command;
    EXPECT_EQ(header().viewCentreY - before.viewCentreY, step.y) << step.command;
  }
}

TEST_F(ViewZoom, ScrolledPictureLooksLikeAFreshOne) {
  board.track({{500, 500}, {9000, 4000}}, 1, 300);
  board.track({{500, 4000}, {9000, 700}}, 2, 100);
  board.obstacle({{3000, 1000}, {7000, 1000}, {7000, 3000}, {3000, 3000}}, 0, kObsCopperArea, 1);
  board.text("TEXT", {4000, 2000});
  for (const int translucent : {0, 1}) {
    prefs.translucent = translucent;
    script::pressKey(window, 'I');
    script::settle();
    freshPicture();
    for (const auto& [bar, code] :
         {std::pair{WM_HSCROLL, kLineDown}, {WM_VSCROLL, kLineUp}, {WM_HSCROLL, kPageUp}}) {
      sendMessage(window, bar, code);
      script::settle();
      // Kept before freshPicture paints the whole view anew and hides any fault of the scrolling.
      const auto scrolled = picture();
      EXPECT_TRUE(scrolled == freshPicture()) << "translucent " << translucent << ", code " << code;
    }
  }
}
