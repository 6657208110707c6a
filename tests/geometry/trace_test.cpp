// Tracing the copper of a net into connections.
#include <gtest/gtest.h>

#include "support/board.h"
#include "support/copper.h"

namespace {

constexpr int kThrough = 1, kVia = 2;

class Tracing : public ::testing::Test {
 protected:
  Tracing() {
    definePadstack(kThrough, 1000);
    definePadstack(kVia, 500);
  }

  PadOf pin(const char* name, Point at) {
    const int component = board.component(name, at).pad({0, 0}, kThrough);
    return {component, 1};
  }
  int trace() {
    const int net = board.net("N1");
    TraceNetReconn(net);
    return net;
  }

  Board board;
};

TEST_F(Tracing, UnroutedPinsAreJoinedToTheirNearestNeighbours) {
  // The distances are 60000 from A to B, 30000 from B to C and about 67082 from A to C. Three
  // connections close a ring, so one is spare and two are left after tracing.
  const PadOf a = pin("A", {0, 0}), b = pin("B", {60000, 0}), c = pin("C", {60000, 30000});
  board.connect(a, b);
  board.connect(b, c);
  board.connect(a, c);
  const int net = trace();
  EXPECT_EQ(connectionsOf(net).size(), 2u);
}

TEST_F(Tracing, ATrackThatCrossesOthersJoinsThem) {
  const PadOf a = pin("A", {100000, -5000}), b = pin("B", {100000, 5000});
  const PadOf c = pin("C", {50000, -60000}), d = pin("D", {250000, 20000});
  const PadOf e = pin("E", {0, 0}), f = pin("F", {300000, 0});
  // A-B meets E-F at x = 100000. C-D climbs 2 for every 5 and meets E-F at x = 200000; at x =
  // 100000 it is still at y = -40000, clear of A-B. So E-F alone holds the three tracks in one
  // group.
  addRoute(a, b, {{{100000, -5000}}, {{100000, 5000}}});
  addRoute(c, d, {{{50000, -60000}}, {{250000, 20000}}});
  addRoute(e, f, {{{0, 0}}, {{300000, 0}}});
  const int net = trace();
  EXPECT_EQ(groupsByCorners(net, false).count, 1);
  EXPECT_EQ(unroutedPieces(net), 0);
}

}  // namespace
