/*
 * Checks that NetRemoveUnused removes a net without pads or copper, spares DEFAULT although
 * nothing is on it, and returns the number removed, so a second call gives 0.
 */
#include <gtest/gtest.h>

#include "support/board.h"

TEST(UnusedNets, GoUnlessSomethingIsOnThem) {
  Board board;
  const int u1 = board.component("U1", {0, 0}).pad({0, 0}).pad({6000, 0});
  board.net("FREE");
  board.net("DEFAULT");
  board.connect({u1, 1}, {u1, 2}, "ROUTED");
  const int area = board.obstacle({{0, 0}, {100, 0}, {100, 100}}, 0, kObsCopperArea);
  DbObs* obstacle = ObsGetPtr(area);
  obstacle->net = int16_t(board.net("POURED"));
  ObsPut(area, obstacle);

  EXPECT_EQ(NetRemoveUnused(), 1);
  EXPECT_EQ(NetFind("FREE"), 0);
  EXPECT_NE(NetFind("DEFAULT"), 0);
  EXPECT_NE(NetFind("ROUTED"), 0);
  EXPECT_EQ(NetRemoveUnused(), 0);
}
