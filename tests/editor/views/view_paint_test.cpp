/*
 * Reads colours back from a painted view to check what a paint, a command, an edit or a print
 * leaves at a given board position. A test fills the board first and then calls open(), since what
 * is on the board by then is what the view shows. Some tests swap drawHooks.drawObstacle for a
 * function that acts in the middle of a paint. That hook is shared state, so DrawObsFill has to be
 * put back before a complete picture is expected.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "platform/keys.h"
#include "support/design_view.h"

using namespace platform;

namespace {

constexpr Colour kRed = rgb(255, 0, 0), kGreen = rgb(0, 255, 0), kYellow = rgb(255, 255, 0);
constexpr Colour kBlue = rgb(0, 0, 255), kBlack = 0;
constexpr int kConnectionColor = 4, kObstacleColor = 5, kTextColor = 6;

class ViewPaint : public DesignView {
 protected:
  ViewPaint() {
    DbColorDefaults();
    board.color(kConnectionColor, 1, kRed);
    board.color(kConnectionColor, 2, kGreen);
    board.color(kObstacleColor, 1, kBlue, kObsAnyKind);
  }
  // The tracks cross at (5000, 2500), so that point tells which layer lies on top. (5000, 4000)
  // lies on layer 2 alone and (2000, 2500) on layer 1 alone.
  int crossing() {
    board.track({{1000, 2500}, {9000, 2500}}, 1, 400);
    return board.track({{5000, 500}, {5000, 4500}}, 2, 400);
  }
};

/// Presses Escape when the first obstacle is drawn.
void escapeWhileDrawing(const DbObs* obstacle, int mode) {
  // The function takes the place of DrawObsFill, so it has to pass the obstacle on or nothing
  // would be drawn for it.
  latchKeyPress(VK_ESCAPE);
  DrawObsFill(obstacle, mode);
}

}  // namespace

TEST_F(ViewPaint, CurrentLayerCoversTheOthersOrAllShineThrough) {
  crossing();
  open();
  EXPECT_EQ(Ui->layer, 1);
  EXPECT_EQ(at(5000, 2500), kRed);
  EXPECT_EQ(at(5000, 4000), kGreen);

  command(cmd::kFirstLayer + 2);
  EXPECT_EQ(Ui->layer, 2);
  EXPECT_EQ(at(5000, 2500), kGreen);
  freshPicture();
  EXPECT_EQ(at(5000, 2500), kGreen);
  EXPECT_EQ(Ui->previousLayer, 1) << "a paint changes no layer";

  // Where the layers shine through, red (255, 0, 0) and green (0, 255, 0) add up to yellow (255,
  // 255, 0).
  prefs.translucent = 1;
  freshPicture();
  EXPECT_EQ(at(5000, 2500), kYellow);
}

TEST_F(ViewPaint, ClearedViewShowsWhatIsAskedFor) {
  crossing();
  open();
  command(cmd::kRedrawClear);
  EXPECT_EQ(at(5000, 4000), kBlack);
  command(cmd::kFirstLayer + 2);
  EXPECT_EQ(at(5000, 4000), kGreen);
  EXPECT_EQ(at(2000, 2500), kBlack) << "only that layer";
  // WinGraph is called directly here because its result is what matters: 0 for a layer command
  // that finds no layer.
  EXPECT_EQ(WinGraph(cmd::kFirstLayer + 29), 0) << "no such layer";
  command(cmd::kRedraw);
  EXPECT_EQ(at(2000, 2500), kRed);
}

TEST_F(ViewPaint, EscapeLeavesTheRestOutAndTheNextPaintIsComplete) {
  crossing();
  board.obstacle({{1000, 1000}, {2000, 1000}}, 0, kObsTrack, 2);
  open();
  const auto complete = freshPicture();
  drawHooks.drawObstacle = escapeWhileDrawing;
  freshPicture();
  // With the hook still in place, the last paint would be cut short as well and could not equal
  // the complete one.
  drawHooks.drawObstacle = DrawObsFill;
  EXPECT_EQ(at(5000, 4000), kBlack);
  EXPECT_EQ(at(2000, 2500), kBlack) << "not even the layer on top";
  EXPECT_TRUE(freshPicture() == complete);
}

TEST_F(ViewPaint, KeysAndClicksDuringAPaintWaitForTheirTurn) {
  crossing();
  open();
  // Static, because a lambda without captures can still reach it.
  static int clicks;
  clicks = 0;
  Mode.choice = [](int command) { return clicks += command == IDM_SELECT, 0; };
  // The hook puts DrawObsFill back before anything else, so the click and the key are sent once
  // and not again for the next obstacle.
  drawHooks.drawObstacle = [](const DbObs*, int) {
    drawHooks.drawObstacle = DrawObsFill;
    script::click(Ui->block->window, {500, 250});
    script::pressKey(Ui->block->window, 'I');
  };
  const auto zoomed = freshPicture();
  Mode = {};
  EXPECT_EQ(clicks, 1);
  EXPECT_EQ(header().viewWidth, 6000);
  EXPECT_TRUE(zoomed == freshPicture()) << "the paint that the key cut short was made up for";
}

TEST_F(ViewPaint, ConnectionsLookForEscapeAtEveryHundredth) {
  // Track i lies at y = 100 + 10 * i. With a look at the keys at every hundredth, track 97 is
  // drawn before Escape is noticed and track 240 only if nobody pressed it.
  for (int i = 0; i < 250; ++i) board.track({{100, 100 + 10 * i}, {9000, 100 + 10 * i}}, 1, 5);
  open();
  for (const int last : {99, 250}) {
    // PaintAllConns draws over what is there, so red left from the first round would pass for a
    // track of the second.
    surface().fill(surface().area(), kBlack);
    UiView->interrupted = false;
    if (last == 99) latchKeyPress(VK_ESCAPE);
    PaintAllConns();
    EXPECT_EQ(UiView->interrupted, last == 99);
    EXPECT_EQ(at(5000, 100 + 10 * 97), kRed);
    EXPECT_EQ(at(5000, 100 + 10 * 240) == kRed, last == 250);
    UClearKeyStates();
  }
}

TEST_F(ViewPaint, EditedObjectsAreRedrawnAlone) {
  const int line = board.obstacle({{1000, 1000}, {9000, 1000}}, 0, kObsTrack, 1);
  open();
  ASSERT_EQ(at(5000, 1000), kBlue);
  AltPush();
  Board::markDeleted(kKindObstacle, line);
  PaintAlt();
  EXPECT_EQ(at(5000, 1000), kBlack);
  PaintOriginal();
  EXPECT_EQ(at(5000, 1000), kBlue);
  freshPicture();
  EXPECT_EQ(at(5000, 1000), kBlack) << "a paint leaves out what the edit holds";
  // Popping with 0 gives the edit up, and the obstacle marked as deleted is back in the next
  // paint.
  AltPop(0);
  freshPicture();
  EXPECT_EQ(at(5000, 1000), kBlue);
}

TEST_F(ViewPaint, MarksOfComponentsStayUnderTheLayerOnTop) {
  board.component("U1", {5000, 2500}).pad({2000, 0});
  open();
  Ui->flags |= kWinCompMarks;
  freshPicture();
  // 14 pixels at 12 units each are 168 units to the right of the component's centre. The pad is
  // 2000 units away, so the colour found here comes from the mark.
  const auto armOfMark = [&] { return at(5000 + 14 * 12, 2500); };
  EXPECT_NE(armOfMark(), kBlack);
  command(cmd::kFirstLayer + 2);
  EXPECT_NE(armOfMark(), kBlack);
}

TEST_F(ViewPaint, PrintLeavesTheViewAsItWas) {
  crossing();
  open();
  const auto before = picture();
  const std::string file = "view_print.pdf";
  // A file left by an earlier run would satisfy the size check even if nothing was printed.
  std::filesystem::remove(file);
  ScreenPrint(1, file.c_str());
  EXPECT_GT(std::filesystem::file_size(file), 500u);
  std::filesystem::remove(file);
  EXPECT_EQ(printSurface, nullptr);
  // Paints that the print may have left waiting are carried out before the pictures are compared.
  script::settle();
  EXPECT_TRUE(picture() == before);
}

TEST_F(ViewPaint, APrintBeginsWithThePours) {
  static std::vector<int> kinds;
  board.obstacle({{1000, 1000}, {9000, 1000}}, 0, kObsTrack, 1);
  board.obstacle({{500, 500}, {9500, 500}, {9500, 4500}, {500, 500}}, 0, kObsCopperPour, 1);
  open();
  // Notes the kinds in the order of drawing and draws nothing. The pour was added after the track,
  // so its first place comes from the print and not from the order on the board.
  drawHooks.drawObstacle = [](const DbObs* obstacle, int) { kinds.push_back(obstacle->kind); };
  ScreenPrint(1, "page.pdf");
  drawHooks.drawObstacle = DrawObsFill;
  EXPECT_EQ(kinds, (std::vector<int>{kObsCopperPour, kObsTrack, kObsBoardOutline}))
      << "ink covers what lies below";
}

TEST_F(ViewPaint, WindowThatRefusesToOpenIsGone) {
  open();
  auto* block = new WinBlock;
  block->record.kind = kDensityWindow;
  block->record.graphic = true;
  GraphicsCreateWindow(block, 1);
  // The number is kept apart, so the checks below need nothing from the block once the window is
  // gone.
  WindowId const refusing = block->window;
  block->record.kind = 0;  // nobody knows it
  restoreWindow(refusing);
  activateChildFrame(refusing);
  script::settle();
  EXPECT_FALSE(isWindow(refusing));
  ASSERT_FALSE(script::boxes().empty());
}

TEST_F(ViewPaint, LeavesTheBoardActiveUnderTheLibraryBrowser) {
  board.component("U1", {1000, 1000}).pad({100, 0});
  open();
  static int home;
  static std::vector<int> active;
  home = GetActiveDatabase();
  active.clear();
  script::dialog("choose 1001 1, click 1, click 1");
  RunLibraryBrowser("", "Select Footprint", [](int, int, int) {
    active.push_back(GetActiveDatabase());
    invalidate(currentGraphicWindow);  // painted before the second choice
    // Gives 0 for the first choice and 1 for the second, which matches the two clicks of the
    // script.
    return int(active.size() == 2);
  });
  EXPECT_EQ(active, (std::vector<int>{home, home}));
}
