/*
 * Checks how connections are stored, deleted, linked and measured on a board with two parts of two
 * pads. Records are read with ConnGet, changed and written back with ConnPutChecked, and the
 * outcome is read from the open database. Ids run without gaps from 1, so a deletion gives some
 * surviving connection a new id, and its attributes and net chain have to follow it.
 */
#include <gtest/gtest.h>

#include "support/board.h"
#include "support/child.h"
#include "zibdb/core/database/open_database.h"

namespace {

// Pads 1 and 2 lie at x 1100 and 1200 for U1 and at 5100 and 5200 for U2, with y 2000 throughout.
// The expected coordinates below depend on this.
class Connections : public testing::Test {
 protected:
  Connections() {
    u1 = board.component("U1", {1000, 2000}).pad({100, 0}).pad({200, 0});
    u2 = board.component("U2", {5000, 2000}).pad({100, 0}).pad({200, 0});
  }

  /// A track over these points on layer 1.
  int track(std::initializer_list<DbCrn> corners) {
    const int id = board.connect({u1, 1}, {u2, 1});
    DbConn record;
    ConnGet(id, &record);
    // The ends and the net from connect() stay, while its corners are replaced from index 0. The
    // list must fit into the record, as nothing here checks its length.
    record.cornerCount = 0;
    for (const DbCrn& corner : corners) record.corner[record.cornerCount++] = corner;
    ConnPutChecked(id, &record);
    return id;
  }

  Board board;
  int u1, u2;
};

DbCrn at(int x, int y, int width = 480) { return {x, y, width, 0, 1, 0, 0, 0}; }

TEST_F(Connections, TheLastOneTakesTheIdOfADeletedOne) {
  // Odd ids start at pin 1 and even ids at pin 2, so pin 2 at id 5 afterwards proves that
  // connection 10 moved there.
  for (int i = 0; i < 10; ++i) board.connect({u1, 1 + i % 2}, {u2, 1});
  for (const int id : {5, 10}) {
    const DbAttr attribute{50, kKindConnection, 0, 0, int16_t(id), 1, 0, 0, id, {}};
    AttrPut(&attribute);
  }

  ConnDelete(5);

  ASSERT_EQ(activeDb->header.connectionCount, 9);
  EXPECT_EQ(ConnGetPtr(5)->fromPin, 2);
  DbAttr found;
  EXPECT_TRUE(AttrGet(50, kKindConnection, 5, 1, &found));
  EXPECT_EQ(found.value, 10);
  // The new connection gets id 10 again and must not inherit the attribute that moved away from
  // it.
  EXPECT_FALSE(AttrGet(50, kKindConnection, board.connect({u1, 1}, {u2, 1}), 1, &found));
  EXPECT_EQ(ConnFind(u1, 2, 4), 5);
}

TEST_F(Connections, ManyAreDeletedAtOnce) {
  for (int i = 0; i < 10; ++i) board.connect({u1, 1}, {u2, 1}, ("N" + std::to_string(i)).c_str());
  // The first number is the count of ids that follow, here in no order and with 2 given twice.
  // Connections 2, 4, 9 and 10 go, and the lowest gap takes the last survivor: 8 (N7) becomes 2,
  // then 7 (N6) becomes 4.
  const int16_t list[] = {5, 10, 2, 9, 4, 2};

  ConnDeleteList(list);

  ASSERT_EQ(activeDb->header.connectionCount, 6);
  std::string nets;
  for (int id = 1; id <= 6; ++id) {
    const int net = ConnGetPtr(id)->net;
    nets += NameStr(NetGetPtr(net)->name);
    EXPECT_EQ(ConnNetFirst(net), id);
  }
  EXPECT_EQ(nets, "N0N7N2N6N4N5");
}

TEST_F(Connections, AreWalkedByNetAndByComponent) {
  for (const char* net : {"A", "B", "A", "B"}) board.connect({u1, 1}, {u2, 2}, net);
  const auto netOrder = [](int net) {
    std::vector<int> ids;
    for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) ids.push_back(id);
    return ids;
  };
  EXPECT_EQ(netOrder(1), (std::vector{3, 1}));
  DbConn record;
  ConnGet(1, &record);
  record.net = 2;
  ConnPutChecked(1, &record);
  EXPECT_EQ(netOrder(1), std::vector{3});
  EXPECT_EQ(netOrder(2), (std::vector{1, 4, 2}));  // the newest first
  // Putting a connection into another net sets it at the head of that chain, whatever its id.
  // Relinking brings the chain back to descending ids.
  ConnNetRelink();
  EXPECT_EQ(netOrder(2), (std::vector{4, 2, 1}));

  EXPECT_EQ(ConnCompFirst(u2), 4);
  EXPECT_EQ(ConnCompNext(u2, 4), 3);
  EXPECT_EQ(ConnCompNext(u2, 1), 0);
  // The search runs upwards from the id after the last argument, whereas the walk by component
  // runs downwards.
  EXPECT_EQ(ConnFind(u2, 2, 0), 1);
  EXPECT_EQ(ConnFind(u2, 2, 2), 3);
  EXPECT_EQ(ConnFind(u2, 1, 0), 0);
}

TEST_F(Connections, EndOnTheirPads) {
  const int route = track({at(1101, 2000), at(3000, 3000), at(5099, 1999)});
  EXPECT_EQ(board.corner(route, 0), (Point{1100, 2000}));
  EXPECT_EQ(board.corner(route, 2), (Point{5100, 2000}));

  // Beside a freely turned part only what shows in display units counts.
  DbComp component;
  CompGet(u1, &component);
  component.rotation = 2700;
  CompPut(u1, &component);  // pad 1 at 1070, 2070
  // The first end is 29 off the pad in y and stays, the second is 31 off and is pulled onto it.
  EXPECT_EQ(board.corner(track({at(1079, 2041), at(5100, 2000)}), 0), (Point{1079, 2041}));
  EXPECT_EQ(board.corner(track({at(1079, 2039), at(5100, 2000)}), 0), (Point{1070, 2070}));
}

TEST_F(Connections, WithoutCornersRunStraightFromPadToPad) {
  const int route = track({at(7, 7)});
  const DbConn& record = *ConnGetPtr(route);
  ASSERT_EQ(record.cornerCount, 2);
  EXPECT_EQ(board.corner(route, 0), (Point{1100, 2000}));
  EXPECT_EQ(board.corner(route, 1), (Point{5100, 2000}));
  EXPECT_EQ(record.corner[0].width, 480);
  EXPECT_EQ(record.corner[0].layer, 0);
}

TEST_F(Connections, BetweenNetNodesAreDeleted) {
  const int id = board.connect({u1, 1}, {u2, 1});
  DbConn record;
  ConnGet(id, &record);
  record.fromComp = record.toComp = 0;
  EXPECT_EQ(ConnPutChecked(id, &record), 0);
  EXPECT_EQ(activeDb->header.connectionCount, 0);
  EXPECT_EQ(ConnNetFirst(1), 0);
}

TEST_F(Connections, ReachAsFarAsTheirCopper) {
  DbThru via;
  ThruGet(1, &via);
  via.level[1] = {50, 50, 50, 50, 0, kShapeRound, 0, 0};
  ThruPut(1, &via);
  DbCrn middle = at(3000, 3000, 10);
  const int thin = track({at(1100, 2000, 10), middle, at(5100, 2000)});
  EXPECT_EQ(ConnGetPtr(thin)->yMax, 3005);
  middle.via = 1;
  const int withVia = track({at(1100, 2000, 10), middle, at(5100, 2000)});
  EXPECT_EQ(ConnGetPtr(withVia)->yMax, 3050);

  // The radius is 2000, so the clockwise arc peaks at y 4000, and half the width of 10 makes it
  // 4005.
  DbCrn centre = at(3100, 2000, 10);
  centre.flags = kCornerArc | kCornerClockwise;
  const int arc = track({at(1100, 2000, 10), centre, at(5100, 2000)});
  EXPECT_EQ(ConnGetPtr(arc)->yMax, 4005);
  EXPECT_TRUE(ConnGetPtr(arc)->flags & kConnArc);
}

TEST_F(Connections, AnArcThatIsNoneLosesItsCentre) {
  // The ends are 1900 and 2100 away from this centre, so no circle around it passes through both.
  DbCrn centre = at(3000, 2000);
  centre.flags = kCornerArc | kCornerClockwise;
  const int id = track({at(1100, 2000), centre, at(5100, 2000)});
  DbConn record;
  ConnGet(id, &record);
  ConnPutChecked(id, &record);
  ASSERT_EQ(ConnGetPtr(id)->cornerCount, 2);
  EXPECT_EQ(board.corner(id, 1), (Point{5100, 2000}));
}

TEST_F(Connections, RefuseWhatWouldCorruptTheBoard) {
  const int id = board.connect({u1, 1}, {u2, 1});
  const struct {
    const char* error;
    void (*spoil)(DbConn&);
  } cases[] = {
      {"5239.021", [](DbConn& c) { c.cornerCount = kMaxCorners + 1; }},
      {"5239.023", [](DbConn& c) { c.corner[0].layer = 27; }},
      {"5239.025", [](DbConn& c) { c.corner[0].via = 2; }},
      {"5239.051", [](DbConn& c) { c.net = 2; }},
      {"5239.057", [](DbConn& c) { c.toComp = 3; }},
  };
  // The same errors must come with extentsTrusted set or cleared, so the flag may not skip these
  // checks.
  for (const int trusted : {0, 1}) {
    for (const auto& [error, spoil] : cases) {
      EXPECT_NE(fatalError([&] {
                  DbConn record;
                  ConnGet(id, &record);
                  spoil(record);
                  activeDb->extentsTrusted = trusted;
                  ConnPutChecked(id, &record);
                }).find(error),
                std::string::npos)
          << error;
    }
  }
}

}  // namespace
