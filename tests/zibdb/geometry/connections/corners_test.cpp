/*
 * Checks how the corners of a connection are inserted, deleted, reversed and reduced, and how a
 * stored connection is repaired after its components move. The first tests work on connections
 * built in memory by route, which no board knows. The Repair fixture instead stores one track
 * between two components; its tests move a component, or change the track, and then compare the
 * places of the corners that repair leaves. Corner places are compared in order, so a reversed or
 * doubled corner counts as a difference.
 */
#include <gtest/gtest.h>

#include <initializer_list>
#include <memory>
#include <string>
#include <vector>

#include "support/board.h"
#include "support/child.h"
#include "zibdb.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/scratch.h"

namespace {

// The defaults give a corner without a via whose track is 10 wide on layer 1. Passing layer 0
// makes the stretch that starts here a link instead of copper.
DbCrn at(int x, int y, int layer = 1, int via = 0, int width = 10, int flags = 0) {
  return {x, y, width, uint8_t(via), uint8_t(layer), int16_t(flags), 0, 0};
}

// Corners are appended through cornerCount, which therefore has to start at 0; make_unique without
// arguments value-initialises the connection.
std::unique_ptr<DbConn> route(std::initializer_list<DbCrn> corners) {
  auto connection = std::make_unique<DbConn>();
  for (const DbCrn& corner : corners) connection->corner[connection->cornerCount++] = corner;
  return connection;
}

std::vector<Point> places(const DbConn& connection) {
  std::vector<Point> all;
  for (int i = 0; i < connection.cornerCount; ++i) {
    all.push_back({connection.corner[i].x, connection.corner[i].y});
  }
  return all;
}

using Way = std::vector<Point>;

TEST(Corners, AreInsertedAndDeleted) {
  const auto c = route({at(0, 0), at(1, 0), at(2, 0, 1, 0, 7, kCornerLocked), at(3, 0), at(4, 0)});
  // Three copies of corner 2 go in at its own index, so 2 to 5 hold the same place and the width
  // 7. None of the four is locked afterwards, not even the one that was.
  ConnCrnAdd(c.get(), 2, 3);
  EXPECT_EQ(places(*c), (Way{{0, 0}, {1, 0}, {2, 0}, {2, 0}, {2, 0}, {2, 0}, {3, 0}, {4, 0}}));
  for (int i = 2; i <= 5; ++i) {
    EXPECT_EQ(c->corner[i].flags, 0);
    EXPECT_EQ(c->corner[i].width, 7);
  }
  // Index 8 is the current count, so this appends behind the last corner.
  ConnCrnAdd(c.get(), 8, 1);
  EXPECT_EQ(c->cornerCount, 9);
  // With 9 corners present, 991 more would make 1000, which has to end in a fatal error.
  EXPECT_NE(fatalError([&] { ConnCrnAdd(c.get(), 0, 991); }), "");

  const auto narrow =
      route({at(0, 0, 1, 0, 10), at(1, 0, 1, 0, 8), at(2, 0, 1, 0, 12), at(3, 0, 1, 0, 20)});
  // The three segments of widths 10, 8 and 12 become one, which takes the smallest, 8. The 20 of
  // the last corner does not count, since no segment starts there.
  ConnCrnDelete(narrow.get(), 1, 2);
  EXPECT_EQ(narrow->corner[0].width, 8);
  EXPECT_EQ(narrow->cornerCount, 2);
}

TEST(Corners, TurnRoundWithTheirSegments) {
  // Layer and width belong to the segment that starts at a corner, while a via belongs to the
  // corner itself. Reversed, the first segment is the old second one with layer 2 and width 6, and
  // via 3 stays in the middle. The arc must change its direction to keep its shape.
  const auto c = route(
      {at(0, 0, 1, 0, 5), at(10, 0, 2, 3, 6, kCornerArc | kCornerClockwise), at(20, 0, 4, 0, 7)});
  c->fromComp = 8, c->fromPin = 9;
  const DbConn before = *c;
  ConnReverse(c.get());
  EXPECT_EQ(places(*c), (Way{{20, 0}, {10, 0}, {0, 0}}));
  EXPECT_EQ(c->corner[0].layer, 2);
  EXPECT_EQ(c->corner[0].width, 6);
  EXPECT_EQ(c->corner[1].layer, 1);
  EXPECT_EQ(c->corner[1].via, 3);
  EXPECT_EQ(c->corner[1].flags, kCornerArc | kCornerCounterClockwise);
  EXPECT_EQ(c->toComp, 8);
  ConnReverse(c.get());
  EXPECT_EQ(ConnCmp(c.get(), &before), 1);
  EXPECT_EQ(c->corner[1].flags, before.corner[1].flags);
}

TEST(Reduction, KeepsTheRouteAndDropsWhatItDoesNotNeed) {
  Board board;
  // Each case gives the corners, the mode of reduction and the places that must be left. In the
  // small loop the track goes from 9, 0 up to 9, 9 and back, so both the tip and the second visit
  // to 9, 0 disappear.
  struct {
    const char* what;
    int mode;
    std::initializer_list<DbCrn> corners;
    Way left;
  } const cases[] = {
      {"a straight run", 1, {at(0, 0), at(5, 0), at(9, 0)}, {{0, 0}, {9, 0}}},
      {"a diagonal run", 1, {at(0, 0), at(5, -5), at(9, -9)}, {{0, 0}, {9, -9}}},
      {"a change of width", 1, {at(0, 0), at(5, 0, 1, 0, 20), at(9, 0)}, {{0, 0}, {5, 0}, {9, 0}}},
      {"a locked corner",
       1,
       {at(0, 0), at(5, 0, 1, 0, 10, kCornerLocked), at(9, 0)},
       {{0, 0}, {5, 0}, {9, 0}}},
      {"a way back", 0, {at(0, 0), at(9, 0), at(4, 0)}, {{0, 0}, {4, 0}}},
      {"a small loop",
       1,
       {at(0, 0), at(9, 0), at(9, 9), at(9, 0), at(9, -7)},
       {{0, 0}, {9, 0}, {9, -7}}},
      {"a double corner",
       0,
       {at(0, 0), at(7, 3), at(7, 3, 1), at(20, 0)},
       {{0, 0}, {7, 3}, {20, 0}}},
      {"a via at a double corner",
       0,
       {at(0, 0), at(7, 3, 1, 1), at(7, 3, 2), at(20, 0)},
       {{0, 0}, {7, 3}, {20, 0}}},
  };
  for (const auto& c : cases) {
    const auto connection = route(c.corners);
    // The result is 1 even where no corner goes, as with the change of width, so it does not tell
    // whether anything was dropped.
    EXPECT_EQ(ConnReduce2(connection.get(), c.mode), 1);
    EXPECT_EQ(places(*connection), c.left) << c.what;
  }
}

/// U1 and U2 joined by a track on layer 1 that leaves U1 at 45 degrees.
class Repair : public testing::Test {
 protected:
  void SetUp() override {
    DbThru round;
    ThruGet(1, &round);
    // Only layers 1 and 2 are given a round pad here, which matters to the test that puts a track
    // on layer 3.
    for (const int layer : {1, 2}) round.level[layer] = {500, 500, 500, 500, 0, kShapeRound, 0, 0};
    ThruPut(1, &round);
    u1 = board.component("U1", {0, 0}).pad({0, 0});
    u2 = board.component("U2", {6000, 30000}).pad({0, 0});
    id = board.connect({u1, 1}, {u2, 1});
    ScratchConn connection;
    ConnGet(id, connection.get());
    connection->cornerCount = 3;
    connection->corner[0] = at(0, 0);
    connection->corner[1] = at(6000, 6000);
    connection->corner[2] = at(6000, 30000);
    ConnPutChecked(id, connection.get());
    // Whatever flags the set-up left in the header are cleared, so that each test starts with
    // none.
    activeDb->header.flags = 0;
  }

  // Only the component record is written here. Bringing the corners of the connection to the new
  // place is left to the repair.
  void place(int component, Point origin, int rotation = 0) {
    DbComp record;
    CompGet(component, &record);
    record.x = origin.x, record.y = origin.y, record.rotation = int16_t(rotation);
    CompPut(component, &record);
  }

  Way repaired() {
    ConnRepair();
    return places(*ConnGetPtr(id));
  }

  Board board;
  int u1, u2, id;
};

TEST_F(Repair, LeavesAConnectionThatIsRight) {
  activeDb->header.modified = 0;
  const Way before = places(*ConnGetPtr(id));
  EXPECT_EQ(repaired(), before);
}

TEST_F(Repair, KeepsTheFirstSegmentAt45Degrees) {
  place(u1, {-1000, 500});
  // The upright second segment stays at x 6000 and the knee slides along it. From x -1000 that is
  // 7000 to the right, so y becomes 500 + 7000 = 7500. The next move starts from this result: 3000
  // to the left gives 3500.
  EXPECT_EQ(repaired(), (Way{{-1000, 500}, {6000, 7500}, {6000, 30000}}));
  place(u1, {9000, 500});
  EXPECT_EQ(repaired(), (Way{{9000, 500}, {6000, 3500}, {6000, 30000}}));
}

TEST_F(Repair, KeepsDeadEnds) {
  ScratchConn connection;
  ConnGet(id, connection.get());
  ConnCrnAdd(connection.get(), 1, 2);  // from the knee out to the right and back
  // Corners 1 to 3 are all on the knee at this point; moving the middle one makes a level spur to
  // 9000 and back.
  connection->corner[2].x = 9000;
  ConnPutChecked(id, connection.get());
  place(u1, {-1000, 0});
  // The first segment now meets the level line of the spur, so it is x that gives way: 6000 up at
  // 45 degrees from -1000 ends at 5000.
  EXPECT_EQ(repaired(), (Way{{-1000, 0}, {5000, 6000}, {9000, 6000}, {6000, 6000}, {6000, 30000}}));
}

TEST_F(Repair, LetsGoOfADistantPad) {
  place(u1, {-200000, 0});
  // The old corners all stay, and a link on layer 0 bridges the distance from the pad to the old
  // start.
  EXPECT_EQ(repaired(), (Way{{-200000, 0}, {0, 0}, {6000, 6000}, {6000, 30000}}));
  EXPECT_EQ(ConnGetPtr(id)->corner[0].layer, 0);
  EXPECT_EQ(ConnGetPtr(id)->corner[1].layer, 1);
}

TEST_F(Repair, MovesTheWholeRouteWithBothEnds) {
  place(u1, {300000, 0});
  place(u2, {306000, 30000});
  // Both pads moved by 300000, 0, so the knee moves by the same amount.
  EXPECT_EQ(repaired(), (Way{{300000, 0}, {306000, 6000}, {306000, 30000}}));
}

TEST_F(Repair, ATrackOnALayerThatItsPadsLackStaysApartFromThem) {
  ScratchConn connection;
  ConnGet(id, connection.get());
  connection->cornerCount = 4;
  // Two corners share the place of each pad, yet they may not be merged: that would join the
  // copper on layer 3 to pads without that layer.
  connection->corner[0] = at(0, 0, 0), connection->corner[1] = at(0, 0, 3);
  connection->corner[2] = at(6000, 30000, 0), connection->corner[3] = at(6000, 30000, 0);
  ConnReduce2(connection.get(), 0);
  EXPECT_EQ(connection->cornerCount, 4);
}

/// Nothing but links hold it on the pad.
TEST_F(Repair, LeavesCopperThatTouchesNoPadWhereItIs) {
  ScratchConn connection;
  ConnGet(id, connection.get());
  connection->toComp = connection->fromComp, connection->toPin = connection->fromPin;
  connection->cornerCount = 4;
  connection->corner[0] = at(0, 0, 0), connection->corner[1] = at(9000, 9000);
  connection->corner[2] = at(9000, 30000, 0), connection->corner[3] = at(0, 0, 0);
  ConnPutChecked(id, connection.get());
  place(u1, {-1000, 500});
  EXPECT_EQ(repaired(), (Way{{-1000, 500}, {9000, 9000}, {9000, 30000}, {-1000, 500}}));
}

TEST_F(Repair, TurnsTheRouteOfATurnedComponent) {
  AltPush();
  for (const int component : {u1, u2}) {
    DbComp record;
    CompGet(component, &record);
    // A quarter turn takes x, y to -y, x, so U2 goes from 6000, 30000 to -30000, 6000. The knee
    // must follow in the same way, from 6000, 6000 to -6000, 6000.
    if (component == u2) record.x = -30000, record.y = 6000;
    AltView view;
    GetAltView(AltPut(kKindComponent, component, 0, &record), &view);
    view.turn = kQuarterTurn;
    view.flags |= kAltTurned;
    AltStore(&view, &record);
  }
  ScratchConn connection;
  ConnGet(id, connection.get());
  ConnOneRepair(connection.get());
  EXPECT_EQ(places(*connection), (Way{{0, 0}, {-6000, 6000}, {-30000, 6000}}));
  AltPop(0);
}

}  // namespace
