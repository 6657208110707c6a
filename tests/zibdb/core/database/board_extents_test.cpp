/*
 * Checks the smallest rectangle that holds a board's contents, which DbCalcMinMax writes to the
 * header. Drawings that belong to a footprint count at each place where a component puts them,
 * turned as it is. What lies on the edit stack is left out there and has its own calculation.
 */
#include <gtest/gtest.h>

#include <array>

#include "support/board.h"

namespace {

using Rectangle = std::array<int, 4>;
constexpr Rectangle kEmpty{kNoCoordinate, kNoCoordinate, -kNoCoordinate, -kNoCoordinate};

Rectangle boardExtents() {
  const dbView h = boardHeader();
  return {h.xMin, h.yMin, h.xMax, h.yMax};
}

TEST(BoardExtents, ReachAsFarAsEveryPlacementOfADrawing) {
  Board board;
  DbCalcMinMax();
  EXPECT_EQ(boardExtents(), kEmpty);

  const int shape = board.footprint("SHAPE");
  const int turnedPart = board.component("U1", {0, 0}, shape);
  board.component("U2", {5000, 7000}, shape);
  board.component("U3", {-3000, 100}, shape);
  DbComp component;
  CompGet(turnedPart, &component);
  component.rotation = kQuarterTurn;
  CompPut(turnedPart, &component);
  board.obstacle({{0, 0}, {900, 0}}, shape);
  DbCalcMinMax();
  // U2 at 5000 plus the 900 long line gives 5900, and U3 gives -3000. The turned U1 reaches along
  // y, within the 7000 of U2.
  EXPECT_EQ(boardExtents(), (Rectangle{-3000, 0, 5900, 7000}));

  const int hidden = board.obstacle({{-9000, 0}, {9000, 0}}, -turnedPart);
  // The flag hides the line from DbCalcMinMax but not from DbCalcAllMinMax, which sees it turned,
  // from -9000 to 9000 in y.
  ObsGetPtr(hidden)->flags |= kObsNotInExtents;
  DbCalcMinMax();
  EXPECT_EQ(boardExtents(), (Rectangle{-3000, 0, 5900, 7000}));
  EXPECT_EQ(DbCalcAllMinMax(), 1);
  EXPECT_EQ(boardExtents(), (Rectangle{-3000, -9000, 5900, 9000}));
}

TEST(BoardExtents, LeaveOutWhatIsBeingMoved) {
  Board board;
  board.component("U1", {0, 0});
  const int moving = board.component("U2", {5000, 7000});
  AltPush();
  DbComp component;
  AltGet(kKindComponent, moving, &component);
  component.xMin = component.xMax = 9000;
  AltPut(kKindComponent, moving, 0, &component);
  DbCalcMinMax();
  EXPECT_EQ(boardExtents(), (Rectangle{0, 0, 0, 0}));
  Rectangle edited;
  DbCalcAltMinMax(edited.data());
  // The edited copy counts with its stored extents: xMax is 9000 although the part stands at 5000.
  EXPECT_EQ(edited, (Rectangle{0, 0, 9000, 7000}));
  AltPop(0);
}

}  // namespace
