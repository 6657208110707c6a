/*
 * Checks DbScale, which multiplies a board's measures and moves it, and DbShift, which finds a
 * place and a resolution that suit the board by itself. Positions on the board are scaled and then
 * moved, while positions relative to an owner are just scaled. Both functions change the header
 * along with the records, so the tests read it anew after each call.
 */
#include <gtest/gtest.h>

#include "support/board.h"

TEST(BoardScale, MovesWhatLiesOnTheBoardAndScalesWhatBelongsToSomething) {
  Board board;
  const int u1 = board.component("U1", {10000, 20000}).pad({100, 0});
  const int u2 = board.component("U2", {50000, 20000}).pad({100, 0});
  const int route = board.connect({u1, 1}, {u2, 1});
  const int own = board.text("own", {40, 50}, -u1), free = board.text("free", {40, 50});
  DbAttr width = {};
  width.key = kAttrNetWidth;
  width.majorKind = kKindNet;
  width.majorId = 1;
  width.minorKind = kKindLayer;
  width.minorId = 1;
  width.value = 333;
  AttrPut(&width);
  const double unit = header().baseUnitInches;

  ASSERT_EQ(DbScale(2.0, 1000, 3000), 1);

  EXPECT_EQ(CompGetPtr(u1)->x, 21000);
  // The pad lay at 10100, 20000: twice that plus the offset gives 21200, 43000.
  EXPECT_EQ(Board::corner(route, 0), (Point{21200, 43000}));
  EXPECT_EQ(ConnGetPtr(route)->corner[0].width, 960);
  DbText text;
  TextGet(own, &text);
  // A text with an owner is placed relative to it, so 40 becomes 80. The free one also takes the
  // offset: 2 * 40 + 1000 = 1080.
  EXPECT_EQ(text.x, 80);
  TextGet(free, &text);
  EXPECT_EQ(text.x, 1080);
  AttrGet(kAttrNetWidth, kKindNet, 1, 1, &width);
  EXPECT_EQ(width.value, 666);
  // Twice as many units of half the size, so the board keeps its real dimensions.
  EXPECT_DOUBLE_EQ(header().baseUnitInches, unit / 2);
  EXPECT_EQ(header().resolution, 120);
  EXPECT_TRUE(header().marks & kMarkScaledUp);
  EXPECT_EQ(header().pendingScale, 2);
}

TEST(BoardScale, KeepsEndsOnPadsThatAreTurnedByAnyAngle) {
  Board board;
  const int u1 = board.component("U1", {10000, 20000}).pad({4567, 1234});
  const int u2 = board.component("U2", {50000, 20000}).pad({100, 0});
  DbComp component;
  CompGet(u1, &component);
  component.rotation = 2700;
  CompPut(u1, &component);
  const int route = board.connect({u1, 1}, {u2, 1});

  DbScale(2.0, 0, 0);

  DbSymPad pad;
  SymGetPadIdx(u1, 1, &pad);
  // A turned offset need not fall on whole units, so doubling a rounded corner could miss the pad.
  // The end is compared with the pad's position as computed after scaling.
  EXPECT_EQ(Board::corner(route, 0), (Point{pad.x, pad.y}));
}

TEST(BoardShift, BringsTheCornerAboveTheOriginAndTheDatumOntoTheGrids) {
  Board board;
  board.obstacle({{-100, 0}, {5000, 0}, {5000, 4000}}, 0, kObsBoardOutline);
  ASSERT_EQ(header().xMin, -100);

  DbShift();

  // The edge moved by 126000, from -100, and lies 100 short of the datum.
  EXPECT_EQ(header().xMin, 125900);
  EXPECT_EQ(header().datumX, 126000);
  EXPECT_EQ(header().datumY, 126000);
}

TEST(BoardShift, MakesCoarserWhatIsTooLargeAndFinerWhatHasAnOddGrid) {
  Board large("large");
  large.obstacle({{0, 0}, {100000000, 0}, {100000000, 4000}}, 0, kObsBoardOutline);
  DbShift();
  // 100000000 exceeds the limit of 0x3FFFFFF (67108863). At half the resolution it is 50000000,
  // which leaves room for the shift.
  EXPECT_EQ(header().resolution, 30);
  EXPECT_LE(header().xMax, 0x3FFFFFF);

  Board odd("odd");
  dbView h = header();
  h.routingGrid = 1501;
  DbPut(&h);
  odd.obstacle({{0, 0}, {5000, 0}, {5000, 4000}}, 0, kObsBoardOutline);
  DbShift();
  // The odd 1501 becomes even by doubling the units.
  EXPECT_EQ(header().routingGrid, 3002);
}

TEST(BoardShift, MovesABoardOnlyOnceWhateverItsGrids) {
  for (const Point corner : {Point{400000, 1270000}, {-400000, 1270000}, {2000000, 300000}}) {
    Board board;
    board.obstacle({corner, moved(corner, {5000, 0}), moved(corner, {5000, 4000})}, 0,
                   kObsBoardOutline);
    dbView h = header();
    h.placementGridX = h.placementGridY = 399000;
    h.datumX = -2756000, h.datumY = 1426000;
    DbPut(&h);

    DbShift();
    const Point datum = {header().datumX, header().datumY};
    DbShift();

    // A second shift must find the board already in place, or it would wander each time it is
    // called.
    EXPECT_EQ((Point{header().datumX, header().datumY}), datum) << corner.x;
  }
}
