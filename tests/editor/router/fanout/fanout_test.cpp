/*
 * Runs the fan-out search and the memory routing on small boards built in memory, and checks the
 * resulting corners, layers and vias. A fan-out test places a part, routes a connection from one
 * of its pads, adjusts the shared settings and then asks for a path by connection number. Those
 * numbers count from 1 in the order in which the connections were added. Most tests store the path
 * found, so later searches and the final fault check see it.
 */
#include "editor/router/fanout.h"

#include "editor/base/settings_in_force.h"
#include "editor/router/router.h"
#include "support/mapped_board.h"

namespace {

class FanningOut : public MappedBoard {
 protected:
  static constexpr int kSurfacePad = 4;

  explicit FanningOut(int viaTypes = 1) : MappedBoard(viaTypes) {
    definePadstack(kSurfacePad, 1, 1);
    board.padstack(kSurfacePad, kShapeRectangle, 800, 400, 1);
    settings.inside = settings.outside = true;
    settings.distance = 12 * kGrid;
  }

  /// The via that the connection gets; nothing when it gets none.
  std::optional<Point> fanOut(int id) {
    // Stored on every call, so a test may change the settings between two calls.
    storeFanoutSettings(settings);
    mzInit(0);
    MzQTreeInit();
    DbConn route;
    ConnGet(id, &route);
    // The result is kept rather than returned at once, because the tree has to be closed on
    // failure too.
    const bool done = FanoutFindPath(id, &route);
    MzQTreeClose();
    if (!done) return std::nullopt;
    ConnPutChecked(id, &route);
    return placeOf(*std::ranges::find(cornersOf(route), kVia, &DbCrn::via));
  }

  FanoutSettings settings{};
};

TEST_F(FanningOut, ATwoPadPartGoesAwayFromItsOtherPadAndNoFurtherThanAllowed) {
  const int part =
      board.component("R1", place({30, 30})).pad({0, 0}, kSurfacePad).pad({3000, 0}, kSurfacePad);
  const int id = route({part, 1}, pad({60, 60}), {{30, 30, 0}, {60, 60}}, "N");
  // A failed search returns before anything is stored, so the second call starts from the same
  // connection.
  settings.distance = kGrid;
  EXPECT_EQ(fanOut(id), std::nullopt);
  settings.distance = 12 * kGrid;
  EXPECT_EQ(fanOut(id), place({27, 30}));
  EXPECT_EQ(ConnGetPtr(id)->corner[0].layer, 1);
  EXPECT_EQ(ConnGetPtr(id)->corner[1].layer, 0);
}

TEST_F(FanningOut, AllPadsOfARowGetViasOnTheSideThatIsAskedFor) {
  PlacedPart part = board.component("U1", place({30, 30}));
  // Two columns of six: k = 7 gives {20000, 2000}, the second pad of the right column. Only the
  // left column is connected, so its outer side is x below 30.
  for (int k = 0; k < 12; ++k) part.pad({k / 6 * 20000, k % 6 * 2000}, kSurfacePad);
  for (int k = 0; k < 6; ++k) {
    route({part, k + 1}, pad({80, 20.0 + 5 * k}), {{30, 30.0 + 2 * k, 0}, {80, 20.0 + 5 * k}},
          "N" + std::to_string(k));
  }
  settings.inside = false;
  for (int id = 1; id <= 6; ++id) {
    const std::optional<Point> via = fanOut(id);
    ASSERT_TRUE(via) << id;
    EXPECT_LT(via->x, 30 * kGrid);
  }
  EXPECT_EQ(faults(), "");
}

TEST_F(FanningOut, TheCloseRowOfAPartAtAnAngleGetsViasOnBothSides) {
  board.padstack(kSurfacePad, kShapeRectangle, 1500, 250, 1);
  PlacedPart part = board.component("U1", place({40, 40}));
  for (int k = 0; k < 16; ++k) part.pad({k / 8 * 30000, k % 8 * 1200}, kSurfacePad);
  DbComp record = *CompGetPtr(part);
  record.rotation = kQuarterTurn / 2;
  CompPut(part, &record);
  for (int k = 0; k < 8; ++k) {
    // The pads are computed from the turned record. At 45 degrees they fall between grid points,
    // hence the division in double.
    const Point at = PlacedPad(record, k + 1).at;
    const Step start{at.x / double(kGrid), at.y / double(kGrid), 0}, end{100, 20.0 + 5 * k};
    route({part, k + 1}, pad(end), {start, end}, "N" + std::to_string(k));
  }
  for (int id = 1; id <= 8; ++id) EXPECT_TRUE(fanOut(id)) << id;
  EXPECT_EQ(faults(), "");
}

class FanningOutWithThreeVias : public FanningOut {
 protected:
  FanningOutWithThreeVias() : FanningOut(kBigPad) {}
};

TEST_F(FanningOutWithThreeVias, TheViaIsThePreferredOneOrOneOfTheNetsList) {
  const int part =
      board.component("R1", place({30, 30})).pad({0, 0}, kSurfacePad).pad({3000, 0}, kSurfacePad);
  const int id = route({part, 1}, pad({60, 60}), {{30, 30, 0}, {60, 60}}, "N");
  // The route found is never stored, so each call starts from the same connection and only the
  // settings or the net's list differ.
  const auto viaType = [&] {
    storeFanoutSettings(settings);
    const IndexedBoard board;
    DbConn route;
    ConnGet(id, &route);
    return FanoutFindPath(id, &route) ? route.corner[lastCorner(route) - 1].via : 0;
  };
  settings.via = kBigPad;
  EXPECT_EQ(viaType(), kBigPad);

  DbAttr listed;
  AttrGet(kAttrNetVia, kKindNet, Board::net("N"), kSmallPad, &listed);
  listed.value = 1;
  AttrPut(&listed);
  EXPECT_EQ(viaType(), kSmallPad);
  settings.onlyThatVia = true;
  EXPECT_EQ(viaType(), kBigPad);
  settings.distance = 2 * kGrid;
  EXPECT_EQ(viaType(), 0) << "a smaller one would fit";
}

TEST_F(FanningOut, ANearViaOfTheNetIsShared) {
  const int part =
      board.component("R1", place({30, 30})).pad({0, 0}, kSurfacePad).pad({3000, 0}, kSurfacePad);
  const PadOf far = pad({60, 60});
  const int id = route({part, 1}, far, {{30, 30, 0}, {60, 60}}, "N");
  // The same part gets its own via at {27, 30} in the first test, so {26, 31} can only come from
  // this neighbour.
  route(pad({26, 40}), far, {{26, 40}, {26, 31, 0, kVia}, {60, 60}}, "N");
  settings.signal.shareVias = true;
  EXPECT_EQ(fanOut(id), place({26, 31}));
}

using MemoryColumn = MappedBoard;

TEST_F(MemoryColumn, RunsStraightOrRoundOnePadButNotRoundTwo) {
  for (const double x : {20, 40, 60}) unrouted({x, 20}, {x, 50});
  // Blocks connection 2 once, halfway between y 20 and 50; the next two pads block connection 3
  // twice.
  pad({40, 35}, kBigPad);
  pad({60, 30}, kBigPad);
  pad({60, 40}, kBigPad);
  map();
  for (const auto& [id, corners] : {std::pair{1, 2}, {2, 6}}) {
    propose(id, {{0, 0}, {0, 0}});
    ASSERT_TRUE(MemClassify(0, ConnGetPtr(id)));
    ASSERT_TRUE(memArrayPath(1, &curConn));
    EXPECT_EQ(curConn.cornerCount, corners);
    // Puts the path on the board, where the fault check below can judge it.
    replaceConnection(MzGoal.objIndex, &curConn);
  }
  EXPECT_EQ(faults(), "");
  EXPECT_FALSE(MemClassify(1, ConnGetPtr(2))) << "the pad is a third component's";
  EXPECT_FALSE(MemClassify(0, ConnGetPtr(3)));
}

}  // namespace
