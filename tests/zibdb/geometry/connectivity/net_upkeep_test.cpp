/*
 * Checks that removing unused nets spares those still in use, and that neither copper nor pins get
 * lost when components are deleted or a net is traced. Each test builds its own board and reads
 * the result from the tables.
 */
#include <gtest/gtest.h>

#include "support/board.h"
#include "support/copper.h"
#include "zibdb/core/database/references.h"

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

  // Only FREE goes. A connection holds ROUTED and a copper area holds POURED, while DEFAULT stays
  // though nothing is on it.
  EXPECT_EQ(NetRemoveUnused(), 1);
  EXPECT_EQ(NetFind("FREE"), 0);
  EXPECT_NE(NetFind("DEFAULT"), 0);
  EXPECT_NE(NetFind("ROUTED"), 0);
  EXPECT_EQ(NetRemoveUnused(), 0);
}

TEST(AllNets, MakeObstaclesOfTracksWhoseComponentsAreGone) {
  Board board;
  const int u1 = board.component("U1", {0, 0}).pad({0, 0});
  const int u2 = board.component("U2", {60000, 0}).pad({0, 0});
  addRoute({u1, 1}, {u2, 1}, {{{0, 0}}, {{30000, 0}}, {{60000, 0}}});
  deleteRecords(kKindComponent, {u1, u2});
  DbRepair();
  EXPECT_EQ(activeDb->header.connectionCount, 0);
  // Both segments of the track, 0 to 30000 and 30000 to 60000, must survive as obstacles.
  EXPECT_EQ(copperOfObstacles().tracks.size(), 2u);
}

/// What is left of a track to a part that was deleted.
TEST(OnlyPins, StayInTheirNetsWhenTheseAreTraced) {
  for (const int connections : {1, 2}) {
    Board board;
    const int u1 = board.component("U1", {0, 0}).pad({0, 0});
    // Both ends are the same pin, and layer 1 makes it copper instead of a link. Whether one or
    // two such connections exist, one must remain to keep the pin in the net.
    for (int i = 0; i < connections; ++i)
      ConnGetPtr(board.connect({u1, 1}, {u1, 1}, "A"))->corner[0].layer = 1;
    TraceNetReconn(NetFind("A"));
    ASSERT_EQ(boardHeader().connectionCount, 1);
    EXPECT_EQ(ConnGetPtr(1)->fromComp, u1);
  }
}
