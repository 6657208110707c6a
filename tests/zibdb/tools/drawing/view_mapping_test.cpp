// Where the board lies in a view, and that what scrolls looks like what is drawn anew.
#include <gtest/gtest.h>

#include "support/board.h"
#include "support/picture.h"

namespace {

// Changes a copy of the header and puts it back whole, so that its other fields keep their values.
void setExtents(int xMin, int yMin, int xMax, int yMax) {
  dbView header = boardHeader();
  header.xMin = xMin;
  header.yMin = yMin;
  header.xMax = xMax;
  header.yMax = yMax;
  DbPut(&header);
}

TEST(ViewMapping, FitsTheWholeBoardAndComesBack) {
  Board board;
  setExtents(0, 0, 10000, 5000);
  BoardPicture picture(1000, 500);
  // Four zeros ask for the whole board. The extents of 10000 by 5000 get a fifth more, 12000 by
  // 6000, which on 1000 pixels makes 12 units to a pixel.
  ZoomTo(0, 0, 0, 0);
  EXPECT_EQ(int{header().viewWidth}, 12000);
  EXPECT_EQ(int{header().viewHeight}, 6000);
  EXPECT_EQ(picture.view().scaleX, 12);
  // The left edge is 5000 - 6000 = -1000, and 1000 / 12 gives column 83. The bottom is -500, and
  // 500 / 12 gives 41 rows up from 500, which is 459.
  EXPECT_EQ((Point{ViewPixelX(0), ViewPixelY(0)}), (Point{83, 459}));
  // The way back gives the edge of a pixel and not the point that went in: -1000 + 83 * 12 = -4
  // and -500 + 41 * 12 = -8.
  EXPECT_EQ((Point{ViewBoardX(83), ViewBoardY(459)}), (Point{-4, -8}));

  ZoomTo(5000, 2500, 6000, 3000);
  EXPECT_EQ(picture.view().scaleX, 6);
  int x, y, width, height;
  // This only tells the earlier centre and size; the view changes with the ZoomTo that follows.
  ZoomPrevious(&x, &y, &width, &height);
  ZoomTo(x, y, width, height);
  EXPECT_EQ(picture.view().scaleX, 12);
}

TEST(ViewMapping, ViewsHaveALeastAndALargestSize) {
  Board board;
  setExtents(0, 0, 10000, 5000);
  BoardPicture picture(100, 100);
  const int smallest = header().routingGrid;
  ZoomTo(50, 50, 1, 1);
  EXPECT_EQ(int{header().viewWidth}, smallest);
  // The last width tried is 1000 * 2^20 = 1048576000; doubling it once more passes the limit and
  // still fits an int. Nothing is compared here, the large sizes just have to be survived.
  for (int width = 1000; width > 0 && width <= 0x3FFFFFFF; width *= 2) ZoomTo(50, 50, width, width);
  ZoomTo(50, 50, 0x7FFFFFFE, 0x7FFFFFFE);
  EXPECT_EQ(int{header().viewWidth}, 12000) << "too far away: the whole board";

  // Extents without a coordinate leave nothing to fit, so the view falls back to a size that
  // depends on the resolution alone.
  setExtents(kNoCoordinate, kNoCoordinate, -kNoCoordinate, -kNoCoordinate);
  ZoomTo(0, 0, 0, 0);
  EXPECT_EQ(int{header().viewWidth}, 5000 * header().resolution);
  EXPECT_EQ(int{header().viewHeight}, 5000 * header().resolution);
}

TEST(ViewMapping, WhatLiesJustOutsideIsNotInTheFirstColumn) {
  Board board;
  BoardPicture picture(100, 100);
  ZoomTo(0, 0, 100000, 100000);
  const int left = picture.view().originX, bottom = picture.view().originY;
  EXPECT_EQ(ViewPixelX(left), 0);
  // A pixel is 1000 units wide here, and -1 / 1000 in C++ is 0. The mapping has to round down
  // instead, or whatever lies up to a pixel outside would be drawn in column 0.
  EXPECT_EQ(ViewPixelX(left - 1), -1);
  EXPECT_EQ(ViewPixelY(bottom - 1), ViewPixelY(bottom) + 1);
}

TEST(ViewMapping, LookingDoesNotChangeTheBoard) {
  Board board;
  board.track({{0, 0}, {5000, 5000}});
  dbView before = header();
  // Laying the track may have marked the board as modified, so the mark is cleared before looking
  // begins. Zooming keeps its view in this same header and must still leave the mark at 0.
  before.modified = 0;
  DbPut(&before);
  BoardPicture picture(100, 100);
  ZoomTo(100, 100, 5000, 5000);
  picture.paint();
  EXPECT_EQ(header().modified, 0);
}

/// A window that paints the active board with its marks.
struct BoardWindow {
  platform::WindowId id;
  std::unique_ptr<BoardPicture> picture;
  std::vector<platform::Rect> painted;

  // The procedure holds this, so the object must stay where it is. Messages can arrive while the
  // frame is created and shown, before there is a picture, which is why the procedure tests for
  // it.
  BoardWindow() {
    id = platform::createFrame(
        {.place = {0, 0, 400, 300},
         .procedure = [this](platform::WindowId w, int message, intptr_t a, intptr_t b) {
           if (message == platform::WM_PAINT && picture) paint();
           return platform::defaultProcedure(w, message, a, b);
         }});
    platform::showWindow(id);
    picture = std::make_unique<BoardPicture>(id);
    settle();
  }
  ~BoardWindow() { platform::destroyWindow(id); }

  void paint() {
    const platform::Paint paint(id);
    // The area that needs paint is noted for each turn, so that a test can tell a strip from a
    // full repaint.
    painted.push_back(paint.area());
    picture->paint();
    DrawGridDots();
    const dbView h = header();
    DrawTargetMark(h.datumX, h.datumY, kDrawNormal, kMarkOrigin);
    DrawCentreMark();
    ViewDcPrepare(0);
  }
  void settle() {
    for (int i = 0; i < 3; ++i) platform::updateWindow(id);
  }
  std::vector<uint32_t> pixels() {
    const platform::Surface& surface = platform::surfaceOf(id);
    std::vector<uint32_t> all;
    for (int y = 0; y < surface.height(); ++y)
      for (int x = 0; x < surface.width(); ++x) all.push_back(surface.pixelAt(x, y));
    return all;
  }
};

TEST(ViewMapping, ScrollingPaintsTheStripAndLooksLikeAFreshPicture) {
  Board board;
  dbView grids = header();
  grids.visibleGridX = grids.visibleGridY = 3000;
  // The origin mark lies near the middle of the view and off the grid, so it has to move along
  // with every scroll.
  grids.datumX = 40123;
  grids.datumY = 30456;
  DbPut(&grids);
  for (int i = 0; i < 40; ++i) {
    board.track({{i * 2111, 0}, {i * 1777 + 503, 41111}, {80000 - i * 997, 60000}}, 1 + i % 3,
                137 * i);
    board.obstacle({{i * 2000, i * 1500}, {i * 2300, i * 1500}, {i * 2300, i * 1800}}, 0,
                   i % 2 ? kObsCopperArea : kObsCopperPour);
  }
  setExtents(0, 0, 80000, 60000);
  BoardWindow window;
  Ui->flags |= kWinCentreMark;
  ZoomTo(40000, 30000, 60000, 45000);
  window.settle();

  int x = 40000, y = 30000;
  // The steps add up. They go sideways, slantwise, by less than a pixel (40 units, where a pixel
  // has 150 or more), straight down, and by amounts that are no round number of pixels.
  for (const Point step : {Point{1000, 0}, {-3333, 777}, {40, 40}, {0, -9000}, {5001, 5003}}) {
    window.painted.clear();
    // The centre mark belongs to the window and not to the board, so it must not travel with the
    // scrolled pixels. Switching it at each step tries scrolling both with and without it.
    Ui->flags ^= kWinCentreMark;
    x += step.x;
    y += step.y;
    ZoomTo(x, y, 60000, 45000);
    window.settle();
    const auto scrolled = window.pixels();
    // The whole window is painted anew at the same place, as the measure for what scrolling left.
    platform::invalidate(window.id);
    window.settle();
    EXPECT_TRUE(scrolled == window.pixels()) << "after a step of " << step.x << ", " << step.y;
  }
  // On before the loop and switched five times, the centre mark is now off, so nothing but the
  // uncovered strip needs paint. At 150 units to a pixel that is at most 1000 / 150 + 1 = 7
  // columns.
  window.painted.clear();
  ZoomTo(x + 1000, y, 60000, 45000);
  window.settle();
  ASSERT_EQ(window.painted.size(), 1u);
  EXPECT_LE(window.painted[0].width(), 1000 / UiView->scaleX + 1);
}

}  // namespace
