// What a via joins stays joined, what none joins stays apart, and one via stays one.
#include <gtest/gtest.h>

#include "support/copper.h"
#include "zibdb/corners.h"
#include "zibdb/edit_level.h"
#include "zibdb/scratch.h"

namespace {

// Lays routes whose pins, vias and tracks sit on chosen layers, then traces, repairs, moves or
// converts them and counts what is still joined. The padstacks are defined before any pin, and
// pins are numbered in the order they are made. Everything lies on net 1, so the checks can ask
// for unrouted pieces, vias and connections by that number.
class ViasAndLayers : public testing::Test {
 protected:
  ViasAndLayers() {
    definePadstack(kVia, 900);
    // The numbers come from ThruCreate and have to follow kVia in the order of the enum: through,
    // top, bottom.
    for (const int layer : {kAllLayers, 1, 2}) definePadstack(ThruCreate(), 1200, layer);
    FrViaSetupDatabase();
  }

  enum Padstack { kVia = 1, kThrough, kTop, kBottom };

  PadOf pin(Point at, int padstack = kThrough) {
    const std::string name = "U" + std::to_string(header().componentCount + 1);
    return {board.component(name.c_str(), at).pad({0, 0}, padstack), 1};
  }

  static void traceAndRepair() {
    // The second round works on the result of the first, which must not change any more.
    for (int i = 0; i < 2; ++i) {
      TraceNetReconn(1);
      ConnRepair();
    }
  }

  Board board;
};

TEST_F(ViasAndLayers, PadsBackToBackStayJoinedByTheirVia) {
  // One pad is on layer 1 and the other on layer 2, so only the via at their common point joins
  // them.
  addRoute(pin({0, 0}, kTop), pin({0, 0}, kBottom), {{{0, 0}, 2, kVia}, {{0, 0}, 0}});
  traceAndRepair();
  EXPECT_EQ(unroutedPieces(1), 0);
  EXPECT_EQ(copperOf(1).vias.size(), 1u);
}

TEST_F(ViasAndLayers, DeadEndsOnTwoLayersAtOnePointStayApart) {
  // Layer 1 ends and layer 2 begins at (30000, 0), with no via between them. One piece must stay
  // unrouted.
  addRoute(pin({0, 0}), pin({60000, 30000}),
           {{{0, 0}, 1}, {{30000, 0}, 0}, {{30000, 0}, 2}, {{60000, 30000}, 0}});
  traceAndRepair();
  EXPECT_EQ(unroutedPieces(1), 1);
}

TEST_F(ViasAndLayers, AViaOnASharedTrunkBecomesOneFreeVia) {
  const PadOf root = pin({0, 0});
  // Both routes run alike through the via up to (60000, 0) and part only there.
  for (const int y : {90000, -90000}) {
    addRoute(root, pin({60000, y}),
             {{{0, 0}}, {{30000, 0}, 2, kVia}, {{60000, 0}, 2}, {{60000, y}}});
  }
  FrViaConvertAllConnToFree(kFreeVia, 0);
  EXPECT_EQ(FrViaGetCount(1, 0), 1);
  EXPECT_EQ(groupsByCorners(1, false).count, 1);
}

TEST_F(ViasAndLayers, AViaInAPadMovesWithIt) {
  const PadOf from = pin({0, 0}, kTop);
  const int id = addRoute(from, pin({60000, 60000}), {{{0, 0}, 2, kVia}, {{60000, 60000}}});
  DbComp part = *CompGetPtr(from.component);
  // The pad moves away from the corner, and the repair has to bring the corner along with its via
  // rather than leave the via behind or add one.
  part.x -= 3000, part.y += 9000;
  CompPut(from.component, &part);
  ConnRepair();
  EXPECT_EQ(std::ranges::count(cornersOf(*ConnGetPtr(id)), kVia, &DbCrn::via), 1);
  EXPECT_EQ(ConnGetPtr(id)->corner[0].via, kVia);
}

TEST_F(ViasAndLayers, AWindowAddsNoRatsnestToPinsThatMeetOutsideIt) {
  const PadOf pins[] = {pin({0, 0}), pin({0, 90000}), pin({9000, 90000}), pin({9000, 0})};
  // Pins are made in list order, so pin i is component i + 1.
  const auto at = [&](int i) { return Point{CompGetPtr(i + 1)->x, CompGetPtr(i + 1)->y}; };
  for (int i = 0; i < 3; ++i) addRoute(pins[i], pins[i + 1], {{at(i)}, {at(i + 1)}});
  // Holds the first and the last pin, 9000 apart, which are joined only by way of y = 90000. A
  // fourth connection would be a needless link.
  TraceNetReconnWin(1, -1000, -1000, 10000, 1000);
  EXPECT_EQ(unroutedPieces(1), 0);
  EXPECT_EQ(header().connectionCount, 3);
}

TEST_F(ViasAndLayers, TeardropsOfAnUndoneConversionAreDrawn) {
  addRoute(pin({0, 0}), pin({60000, 0}), {{{0, 0}}, {{30000, 0}, 2, kVia}, {{60000, 0}}});
  FrViaConvertAllConnToFree(kFreeVia, 0);
  for (int i = 0; i < 2; ++i) {  // the second brings back a free via that no table has
    ASSERT_EQ(AltUndo(0), 1);
    // The records are taken from the edit that the undo has opened, before AltPop closes it.
    for (const AltView& entry : editEntries(kKindConnection)) {
      const auto* connection = static_cast<const DbConn*>(AltLoadPtr(entry.index)->record);
      DbTearDrop(connection, 0, 0);
      DbTearDrop(connection, connection->cornerCount - 1, 1);
    }
    AltPop(1);
  }
  EXPECT_EQ(FrViaGetCount(1, 0), 1);
}

}  // namespace
