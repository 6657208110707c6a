/*
 * Checks what a net derives from its attributes, what it hands to its connections, and what
 * follows it when it is deleted or sorted. NetPut works out flags and limits as it stores, so the
 * tests compare what comes back with what was given. Deleting and sorting change net ids, so nets
 * are looked up again by name afterwards.
 */
#include <gtest/gtest.h>

#include "support/board.h"
#include "zibdb/core/database/open_database.h"

namespace {

void give(int key, int net, int minor, int value) {
  const DbAttr attribute{uint8_t(key),   kKindNet, 0, 0,     int16_t(net),
                         int16_t(minor), 0,        0, value, {}};
  AttrPut(&attribute);
}

TEST(Nets, TakeTheirWidthsAndFlagsFromTheirAttributes) {
  Board board;
  const int id = board.net("GND");
  give(kAttrNetWidth, id, 2, 300);
  give(kAttrNetWidth, id, 3, 900);
  give(kAttrNetPlane, id, 4, 1);
  DbNet net;
  NetGet(id, &net);
  net.reconnection = kReconnectEcl;
  // The via list flag has no attribute behind it and is dropped, while the no-shove flag is kept
  // as given. The missing flags come from the attributes and from the reconnection type.
  net.flags = kNetViaList | kNetNoShove;
  NetPut(id, &net);

  NetGet(id, &net);
  EXPECT_EQ(net.flags, kNetNoReconnection | kNetLayerWidths | kNetPlaneLayers | kNetNoShove);
  EXPECT_EQ(net.minWidth, 300);
  EXPECT_EQ(net.maxWidth, 900);
}

TEST(Nets, KeepTheConnectionWidthBetweenTheOthers) {
  Board board;
  const int id = board.net("GND");
  // The maximum is applied first and the minimum last, so the minimum wins if they contradict: 600
  // is cut to 500, then raised to 520.
  const int cases[][4] = {// minimum, given, maximum, stored
                          {520, 600, 500, 520},
                          {100, 600, 500, 500},
                          {100, 50, 500, 100},
                          {100, 200, 500, 200}};
  for (const auto& [minimum, given, maximum, stored] : cases) {
    DbNet net;
    NetGet(id, &net);
    net.minWidth = minimum;
    net.connWidth = given;
    net.maxWidth = maximum;
    NetPut(id, &net);
    // Read without another NetGet, because NetPut also corrects the caller's record.
    EXPECT_EQ(net.connWidth, stored);
  }
}

TEST(Nets, GiveTheirFlagsToTheirConnections) {
  Board board;
  const int u1 = board.component("U1", {0, 0}).pad({0, 0});
  const int u2 = board.component("U2", {500, 0}).pad({0, 0});
  const int route = board.connect({u1, 1}, {u2, 1}, "CLK");
  DbNet net;
  NetGet(1, &net);
  net.flags |= kNetNoRipUp | kNetHighlighted;
  NetPut(1, &net);
  // The connection existed before the net was changed, so NetPut must pass the flags on to those
  // already there.
  EXPECT_EQ(ConnGetPtr(route)->flags, kConnNoRipUp | kConnHighlighted);
}

TEST(Nets, GoWithTheirConnectionsAndLeaveTheirObstacles) {
  Board board;
  for (int i = 1; i <= 5; ++i) {
    // Net i joins parts 2i - 1 and 2i by two connections, one in each direction. The obstacle id i
    // and the width 1000 + i tell later which net an item came from.
    const std::string number = std::to_string(i);
    const int a = board.component(("A" + number).c_str(), {0, 0}).pad({0, 0});
    const int b = board.component(("B" + number).c_str(), {900, 0}).pad({0, 0});
    const int net = board.net(("N" + number).c_str());
    board.connect({a, 1}, {b, 1}, ("N" + number).c_str());
    board.connect({b, 1}, {a, 1}, ("N" + number).c_str());
    DbObs area;
    ObsGet(board.obstacle({{0, 0}, {100, 0}, {0, 100}}, 0, kObsCopperArea), &area);
    area.net = int16_t(net);
    ObsPut(i, &area);
    give(kAttrNetWidth, net, 1, 1000 + i);
  }

  NetDelete(3);

  ASSERT_EQ(activeDb->header.netCount, 4);
  ASSERT_EQ(activeDb->header.connectionCount, 8);
  for (const char* name : {"N1", "N2", "N4", "N5"}) {
    const int net = NetFind(name);
    const int number = name[1] - '0';
    int length = 0;
    for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id), ++length) {
      EXPECT_EQ(ConnGetPtr(id)->net, net);
      // Recovers the net's number from either part: parts 5 and 6 both give 3.
      EXPECT_EQ((ConnGetPtr(id)->fromComp + 1) / 2, number);
    }
    EXPECT_EQ(length, 2) << name;
    EXPECT_EQ(ObsGetPtr(number)->net, net);
    DbAttr width;
    EXPECT_TRUE(AttrGet(kAttrNetWidth, kKindNet, net, 1, &width));
    EXPECT_EQ(width.value, 1000 + number);
  }
  // The obstacle outlives its net and keeps its id, but no longer belongs to any net.
  EXPECT_EQ(ObsGetPtr(3)->net, kNoNet);
  DbAttr inherited;
  // The new net reuses id 5, where a width attribute was stored before, and must not find it.
  EXPECT_FALSE(AttrGet(kAttrNetWidth, kKindNet, board.net("new"), 1, &inherited));
}

TEST(Nets, AnEditMayMoveAConnectionAwayFromANetThatItDeletes) {
  Board board;
  const int u1 = board.component("U1", {0, 0}).pad({0, 0});
  const int u2 = board.component("U2", {500, 0}).pad({0, 0});
  const int moved = board.connect({u1, 1}, {u2, 1}, "OLD");
  board.connect({u1, 1}, {u2, 1}, "OLD");
  const int other = board.net("OTHER");
  AltPush();
  DbConn connection;
  AltGet(kKindConnection, moved, &connection);
  connection.net = int16_t(other);
  AltPut(kKindConnection, moved, 0, &connection);
  // One connection leaves OLD in this same edit and must survive, while the other is still in OLD
  // and goes with it.
  board.markDeleted(kKindNet, NetFind("OLD"));
  AltPop(1);

  ASSERT_EQ(activeDb->header.netCount, 1);
  ASSERT_EQ(activeDb->header.connectionCount, 1);
  EXPECT_EQ(ConnNetFirst(NetFind("OTHER")), 1);
  // The chain of OTHER must not lead on to the connection that was deleted.
  EXPECT_EQ(ConnNetNext(1), 0);
}

TEST(Nets, SortByName) {
  Board board;
  for (const char* name : {"N10", "N2", "N1"}) board.net(name);
  // Digits compare as numbers, so N2 comes before N10.
  EXPECT_EQ(NetSort(1), 3);
  EXPECT_EQ(NetFind("N1"), 1);
  EXPECT_EQ(NetFind("N2"), 2);
  EXPECT_EQ(NetFind("N10"), 3);
}

}  // namespace
