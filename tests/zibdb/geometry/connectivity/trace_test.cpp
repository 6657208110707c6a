// Tracing the copper of a net into connections.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>

#include "support/board.h"
#include "support/copper.h"
#include "zibdb/corners.h"
#include "zibdb/edit_level.h"
#include "zibdb/scratch.h"

namespace {

// Lays pins and copper on net N1 of a small board, has the connections of the net worked out anew,
// and checks what comes out. Pins are placed first, then ways by addRoute or bare links by
// board.connect, and then the net is traced. Single connections are read through between() and
// placesOf(); copper images and groups of joined pins serve where the split into connections does
// not matter. In a bend, layer 0 means a link without copper, and layer and width hold for the
// piece that leaves the corner.
constexpr int kVia = 1, kTopVia = 2, kBottomVia = 3, kPad = 4, kTopPad = 5;

class Tracing : public ::testing::Test {
 protected:
  // The board is a member and so exists before this body defines padstacks on it. A third argument
  // confines the padstack to that one layer.
  Tracing() {
    definePadstack(kVia, 500);
    definePadstack(kTopVia, 500, 1);
    definePadstack(kBottomVia, 500, 2);
    definePadstack(kPad, 1000);
    definePadstack(kTopPad, 1000, 1);
  }

  // The only pad sits at the origin of the component, so `at` is also the point where a route to
  // this pin has to end.
  PadOf pin(const char* name, Point at, int padstack = kPad) {
    return {board.component(name, at).pad({0, 0}, padstack), 1};
  }

  int trace() {
    TraceNetReconn(net());
    return net();
  }
  int net() { return board.net("N1"); }

  /// The connection between two pins, from `from` on; null when there is none or more than one.
  const DbConn* between(PadOf from, PadOf to) {
    // Only components are compared, not pad numbers. That is enough even for two pads of one
    // component, since then both ends must name it.
    const DbConn* found = nullptr;
    for (const int id : connectionsOf(net())) {
      ConnGet(id, connection.get());
      // Turns the scratch record only, so that callers can read the corners from `from` on
      // whichever way the connection is stored.
      if (connection->fromComp != from.component) ConnReverse(connection.get());
      if (connection->fromComp != from.component || connection->toComp != to.component) continue;
      // A second match gives null, so a test that expects a connection here also proves that it
      // has no double.
      if (found) return nullptr;
      // The match moves to `copy` because the next round overwrites `connection`. The result
      // therefore holds only until between() is called again.
      found = ConnCpy(copy.get(), connection.get());
    }
    return found;
  }

  Board board{"trace", 3};
  ScratchConn connection, copy;
};

std::vector<Point> placesOf(const DbConn* connection) {
  std::vector<Point> places;
  // A null connection yields an empty list, so a missing connection fails the comparison instead
  // of crashing the test.
  for (int i = 0; connection && i < connection->cornerCount; ++i) {
    places.push_back({connection->corner[i].x, connection->corner[i].y});
  }
  return places;
}

// ------------------------------------------------------------------------------------ the ways

TEST_F(Tracing, ThreePinsTakeTheTwoShortestLinks) {
  // The links measure 60000 for A-B, 30000 for B-C and about 67082 for A-C, so A-C is the one to
  // go.
  const PadOf a = pin("A", {0, 0}), b = pin("B", {60000, 0}), c = pin("C", {60000, 30000});
  board.connect(a, b);
  board.connect(b, c);
  board.connect(a, c);
  trace();
  EXPECT_EQ(connectionsOf(net()).size(), 2u);
  EXPECT_TRUE(between(a, b));
  EXPECT_TRUE(between(b, c));
}

TEST_F(Tracing, ARouteKeepsItsWidthsLayersAndViaAndItsRecord) {
  const PadOf a = pin("A", {0, 0}), b = pin("B", {30000, 20000});
  const int id =
      addRoute(a, b, {{{0, 0}, 1, 0, 600}, {{30000, 0}, 2, kVia, 700}, {{30000, 20000}}});
  // The record is copied before the trace. The comparison below covers the bytes up to the third
  // corner, so even a changed flag or end would show.
  ConnGet(id, connection.get());
  trace();
  ASSERT_EQ(connectionsOf(net()), std::vector{id});
  EXPECT_EQ(std::memcmp(ConnGetPtr(id), connection.get(), connectionSize(3)), 0);
}

// The track E-F runs along y = 0 and meets A-B at x = 100000 and C-D at x = 200000. A-B and C-D do
// not touch each other, since C-D is at y = -40000 where x is 100000. One group therefore needs
// both crossings to be found on the same track.
TEST_F(Tracing, ATrackThatCrossesOthersJoinsThem) {
  const PadOf a = pin("A", {100000, -5000}), b = pin("B", {100000, 5000});
  const PadOf c = pin("C", {50000, -60000}), d = pin("D", {250000, 20000});
  const PadOf e = pin("E", {0, 0}), f = pin("F", {300000, 0});
  addRoute(a, b, {{{100000, -5000}}, {{100000, 5000}}});
  addRoute(c, d, {{{50000, -60000}}, {{250000, 20000}}});
  addRoute(e, f, {{{0, 0}}, {{300000, 0}}});
  trace();
  EXPECT_EQ(groupsByCorners(net(), false).count, 1);
  EXPECT_EQ(unroutedPieces(net()), 0);
}

TEST_F(Tracing, AStubSurvivesWhateverTheOrderOfTheRecords) {
  // The first way runs down from B past y = 30000 to (15000, 0) and goes on to A as a bare link.
  // The second leaves A, changes layer at (15000, 30000) and ends at B. The piece from there down
  // to (15000, 0) is the stub, which leads to no pin.
  const std::vector<std::vector<Bend>> routes = {
      {{{15000, 60000}}, {{15000, 0}, 0}, {{0, 30000}}},
      {{{0, 30000}}, {{15000, 30000}, 2, kVia}, {{15000, 60000}}},
  };
  for (const bool isSwapped : {false, true}) {
    // Each round gets a fresh board, which needs the padstacks again before pins are placed.
    Board own("order", 3);
    definePadstack(kVia, 500);
    definePadstack(kPad, 1000);
    const PadOf a = pin("A", {0, 30000}), b = pin("B", {15000, 60000});
    // Exactly one of the two conditional calls runs, so the same two routes are stored in either
    // order.
    if (isSwapped) addRoute(a, b, routes[1]);
    addRoute(b, a, routes[0]);
    if (!isSwapped) addRoute(a, b, routes[1]);
    const int id = own.net("N1");
    const CopperImage before = copperOf(id);
    TraceNetReconn(id);
    EXPECT_TRUE(holdsAll(copperOf(id), before));
  }
}

TEST_F(Tracing, ConnectionsMeetingAtAJunctionShareTheWayThere) {
  // The track to C starts at (10000, 0) in the middle of A-B, and only a bare link leads there
  // from A. After the trace both connections pass that junction, so A-B gains a corner it did not
  // have.
  const PadOf a = pin("A", {0, 0}), b = pin("B", {40000, 0}), c = pin("C", {10000, 30000});
  addRoute(a, b, {{{0, 0}}, {{40000, 0}}});
  addRoute(a, c, {{{0, 0}, 0}, {{10000, 0}}, {{10000, 30000}}});
  trace();
  EXPECT_EQ(connectionsOf(net()).size(), 2u);
  EXPECT_EQ(placesOf(between(a, b)), (std::vector<Point>{{0, 0}, {10000, 0}, {40000, 0}}));
  EXPECT_EQ(placesOf(between(a, c)), (std::vector<Point>{{0, 0}, {10000, 0}, {10000, 30000}}));
}

TEST_F(Tracing, CopperThatNoPadReachesHangsOnTheNearestByALinkOfItsWidth) {
  // Copper lies from 0 to 20000 and from 30000 to 40000. The second piece touches no pad; it is
  // 10000 from the copper of A and 20000 from B, so it hangs on the side of A.
  const PadOf a = pin("A", {0, 0}), b = pin("B", {60000, 0});
  addRoute(a, b,
           {{{0, 0}, 1, 0, 800}, {{20000, 0}, 0}, {{30000, 0}}, {{40000, 0}, 0}, {{60000, 0}}});
  trace();
  const DbConn* route = between(a, b);
  // Has to be an assertion that ends the test, because the corners are read through the pointer
  // next. A null route gives an empty list and stops here.
  ASSERT_EQ(placesOf(route),
            (std::vector<Point>{{0, 0}, {20000, 0}, {30000, 0}, {40000, 0}, {60000, 0}}));
  EXPECT_EQ(route->corner[1].layer, 0);
  // The link takes over the 800 of the track that it continues.
  EXPECT_EQ(route->corner[1].width, 800);
  EXPECT_EQ(route->corner[2].layer, 1);
}

TEST_F(Tracing, ALinkBeginsAtTheViaThatAPadLeadsTo) {
  // The pad of A lies 30000 from B and the via 35000, yet the link has to start at the via. The
  // pad is on layer 1 only, and the via is where its track ends.
  const PadOf a = pin("A", {0, 0}, kTopPad), b = pin("B", {-30000, 0});
  addRoute(a, b, {{{0, 0}}, {{5000, 0}, 0, kVia}, {{-30000, 0}}});
  trace();
  EXPECT_EQ(placesOf(between(a, b)), (std::vector<Point>{{0, 0}, {5000, 0}, {-30000, 0}}));
}

TEST_F(Tracing, ViasStayWhereverTheyAre) {
  const PadOf a = pin("A", {0, 0}), b = pin("B", {30000, 0});
  struct Case {
    const char* what;
    std::vector<Bend> route;
  };
  // The cases differ in what touches the via: a pad, a track on one layer, nothing but bare links,
  // or a second via at the same point on the other layer.
  const Case cases[] = {
      {"in a pad", {{{0, 0}, 0, kVia}, {{30000, 0}}}},
      {"in the pad of a pin without others", {{{0, 0}, 0, kVia}, {{0, 0}}}},
      {"on a track", {{{0, 0}}, {{10000, 0}, 1, kVia}, {{30000, 0}}}},
      {"alone", {{{0, 0}, 0}, {{10000, 5000}, 0, kVia}, {{30000, 0}}}},
      {"two at one point",
       {{{0, 0}, 1}, {{9000, 0}, 1, kTopVia}, {{9000, 0}, 2, kBottomVia}, {{30000, 0}}}},
  };
  for (const Case& c : cases) {
    while (ConnNetFirst(net()) != 0) ConnDelete(ConnNetFirst(net()));
    // A route that comes back to the origin begins and ends at A, and B then has no connection in
    // the net.
    const bool isAlone = c.route.back().at == Point{0, 0};
    addRoute(a, isAlone ? a : b, c.route);
    const CopperImage before = copperOf(net());
    // Traced three times, since a via could outlast the first pass and be lost when its own result
    // is traced again.
    for (int i = 0; i < 3; ++i) trace();
    EXPECT_TRUE(holdsAll(copperOf(net()), before)) << c.what;
  }
}

TEST_F(Tracing, AViaThatConnectsNothingStandsOnItsOwn) {
  const PadOf a = pin("A", {0, 0}), b = pin("B", {30000, 0});
  // The first via has layer 1 on both sides and so joins nothing. The second ends the copper at
  // 20000, where the bare link to B begins.
  addRoute(a, b, {{{0, 0}}, {{10000, 0}, 1, kVia}, {{20000, 0}, 0, kVia}, {{30000, 0}}});
  // Later passes find the free via already there and must neither add another nor split the
  // connections further.
  for (int i = 0; i < 3; ++i) {
    trace();
    const int freeVia = CompFind("~FV1");
    ASSERT_NE(freeVia, 0);
    EXPECT_EQ(CompFind("~FV2"), 0) << "the second one is the end of a track";
    EXPECT_EQ(connectionsOf(net()).size(), 2u);
    EXPECT_TRUE(between(a, {freeVia, 1}));
    EXPECT_TRUE(between(b, {freeVia, 1}));
  }
}

TEST_F(Tracing, NoHoleIsDrilledTwiceAndNoPadsAreTiedTwice) {
  const PadOf a = pin("A", {0, 0}), b = pin("B", {30000, 0}), onB = pin("C", {30000, 0});
  addRoute(a, b, {{{0, 0}}, {{10000, 0}, 1, kVia}, {{30000, 0}}});
  trace();
  // The free via is a component made by the trace, so it can be looked up only now.
  const PadOf freeVia{CompFind("~FV1"), 1};
  // Both new routes put a via where the free via already stands, one in passing and one at its
  // end.
  addRoute(a, b, {{{0, 0}}, {{10000, 0}, 1, kVia}, {{30000, 0}}});
  addRoute(a, freeVia, {{{0, 0}, 0}, {{10000, 0}, 0, kVia}});
  // B and C lie on the same point, and two connections of no length tie them together. One of
  // these may remain, beside the two that meet at the free via.
  for (int i = 0; i < 2; ++i) addRoute(b, onB, {{{30000, 0}, 1}, {{30000, 0}}});
  trace();
  EXPECT_EQ(CompFind("~FV2"), 0);
  EXPECT_EQ(connectionsOf(net()).size(), 3u);
  for (const int id : connectionsOf(net())) EXPECT_FALSE(hasVia(*ConnGetPtr(id)));
}

TEST_F(Tracing, ArcsKeepTheirBulgeInEitherDirection) {
  const PadOf a = pin("A", {0, 0}), b = pin("B", {20000, 0});
  // Both rounds lay the same three corners, and only the direction of the arc at the middle one
  // tells the two connections apart.
  for (const int direction : {kCornerClockwise, kCornerCounterClockwise}) {
    const int id = addRoute(a, b, {{{0, 0}}, {{10000, 0}}, {{20000, 0}}});
    ConnGet(id, connection.get());
    connection->corner[1].flags = int16_t(kCornerArc | direction);
    ConnPutChecked(id, connection.get());
  }
  const PadOf c = pin("C", {20000, 9000});
  // The track from C ends at B, where both arcs end as well, so three connections meet there.
  addRoute(c, b, {{{20000, 9000}}, {{20000, 0}}});
  trace();
  int directions = 0;
  for (const int id : connectionsOf(net())) {
    ConnGet(id, connection.get());
    // Brings the connections of A into the direction in which they were laid, so that a stored
    // reversal does not count as a change of the bulge.
    if (connection->fromComp != a.component) ConnReverse(connection.get());
    if (connection->corner[1].flags & kCornerArc) directions |= connection->corner[1].flags;
  }
  // The flags were gathered with "or", so each bit of kCornerArcCentre must have turned up in at
  // least one arc.
  EXPECT_EQ(directions & kCornerArcCentre, kCornerArcCentre);
}

// --------------------------------------------------------------------------------- the junctions

struct Meeting {
  const char* what;
  TrackPiece first, second;
  bool joined;
};

// GoogleTest finds this by the namespace of Meeting and shows the name of the case in place of the
// raw bytes.
void PrintTo(const Meeting& meeting, std::ostream* out) { *out << meeting.what; }

class Junctions : public Tracing, public ::testing::WithParamInterface<Meeting> {};

TEST_P(Junctions, JoinWhatMeets) {
  const Meeting& m = GetParam();
  // Both ends of both tracks get a pin. Asking whether A and C are joined then tells whether the
  // tracks are, because A is on the first and C on the second.
  const PadOf a = pin("A", m.first.a), b = pin("B", m.first.b);
  const PadOf c = pin("C", m.second.a), d = pin("D", m.second.b);
  addRoute(a, b, {{m.first.a, m.first.layer}, {m.first.b}});
  addRoute(c, d, {{m.second.a, m.second.layer}, {m.second.b}});
  trace();
  EXPECT_EQ(groupsByCorners(net(), false).joined(a, c), m.joined);
}

// Several cases miss whole coordinates. The tracks "off the grid" cross near (9001.5, 5556.2), and
// the "oblique" one is at y = 3500.5 where the other begins at 3500. The track "beside an end"
// starts 30 before the end of the first and is expected to stay apart.
INSTANTIATE_TEST_SUITE_P(
    All, Junctions,
    ::testing::Values(
        Meeting{"across", {{0, 0}, {20000, 0}, 1}, {{10000, -9000}, {10000, 9000}, 1}, true},
        Meeting{
            "on two layers", {{0, 0}, {20000, 0}, 1}, {{10000, -9000}, {10000, 9000}, 2}, false},
        Meeting{"off the grid", {{0, 0}, {20000, 12345}, 1}, {{100, 9871}, {19777, 333}, 1}, true},
        Meeting{"in the middle", {{0, 0}, {20000, 0}, 1}, {{10000, 0}, {10000, 9000}, 1}, true},
        Meeting{"oblique", {{0, 0}, {20000, 7001}, 1}, {{10000, 3500}, {10000, 9000}, 1}, true},
        Meeting{"beside an end", {{0, 0}, {20000, 0}, 1}, {{19970, 0}, {19970, 9000}, 1}, false},
        Meeting{"end to end in a row", {{0, 0}, {20000, 0}, 1}, {{20000, 0}, {40000, 0}, 1}, true},
        Meeting{"one in the other", {{0, 0}, {20000, 0}, 1}, {{5000, 0}, {9000, 0}, 1}, true}),
    [](const auto& info) {
      // Test names may hold only letters, digits and underscores, so the blanks are replaced.
      std::string name = info.param.what;
      std::replace(name.begin(), name.end(), ' ', '_');
      return name;
    });

TEST_F(Tracing, OfTwoTracksOnEachOtherTheWiderStays) {
  const PadOf a = pin("A", {0, 0}), b = pin("B", {20000, 0});
  addRoute(a, b, {{{0, 0}, 1, 0, 300}, {{20000, 0}}});
  addRoute(b, a, {{{20000, 0}, 1, 0, 900}, {{0, 0}}});
  trace();
  // This also fails if both tracks have survived, as between() gives null for two matches.
  ASSERT_TRUE(between(a, b));
  EXPECT_EQ(between(a, b)->corner[0].width, 900);
}

TEST_F(Tracing, OfTwoViasWhoseHolesOverlapTheOneOnTheGridStays) {
  const int grid = boardHeader().routingGrid;
  // The holes are 77 apart, far less than the 500 of the padstack, so they overlap.
  const Point onGrid{10 * grid, 0}, beside{10 * grid + 77, 0};
  const PadOf a = pin("A", {0, 0}), b = pin("B", {0, 20 * grid}), c = pin("C", {20 * grid, 0});
  addRoute(a, b, {{{0, 0}, 1}, {onGrid, 2, kVia}, {{onGrid.x, 20 * grid}, 2}, {{0, 20 * grid}}});
  addRoute(a, c, {{{0, 0}, 0}, {{beside.x, -9000}, 1}, {beside, 2, kVia}, {{20 * grid, 0}}});
  trace();
  const CopperImage copper = copperOf(net());
  for (const ViaPlace& via : copper.vias) EXPECT_EQ(via.at, onGrid);
  // With the via beside the grid gone, its tracks still end there. Short pieces on layers 1 and 2
  // must lead from that point to the via that stays.
  EXPECT_TRUE(holdsAll(copper, {{{onGrid, beside, 1, 0}, {onGrid, beside, 2, 0}}, {}}));
}

// ----------------------------------------------------------------------- what cannot be expressed

TEST_F(Tracing, ANetThatLostItsPinsLeavesItsCopperAsObstacles) {
  const PadOf a = pin("A", {0, 0}), b = pin("B", {30000, 20000});
  addRoute(a, b, {{{0, 0}}, {{30000, 0}, 2, kVia}, {{30000, 20000}}});
  DbRepair();  // moves the board to its place
  const CopperImage before = copperOf(net());
  // With both pins gone the route has no end left to hold on to, and the repair has to keep its
  // copper in another form.
  CompDelete(b.component);
  CompDelete(a.component);
  DbRepair();
  EXPECT_TRUE(connectionsOf(net()).empty());
  EXPECT_TRUE(holdsAll(copperOfObstacles(), before));
}

TEST_F(Tracing, CopperWithoutPinsStaysInItsConnectionsWhenThereIsNoRoomForObstacles) {
  const PadOf a = pin("A", {0, 0}), b = pin("B", {30000, 20000});
  const int id = addRoute(a, b, {{{0, 0}}, {{30000, 0}, 2, kVia}, {{30000, 20000}}});
  CompDelete(b.component);
  CompDelete(a.component);
  // Leaves at most two free places in the table, while the route consists of two tracks and a via.
  for (int i = 0; i < kMaxObstacles - 2; ++i) ObsCreate();
  trace();
  EXPECT_EQ(connectionsOf(net()), std::vector{id});
}

TEST_F(Tracing, ARouteWithMoreBendsThanARecordHoldsStaysAsItWas) {
  const PadOf a = pin("A", {0, 0}), b = pin("B", {900000, 0}), c = pin("C", {450000, 90000});
  std::vector<Bend> left{{{0, 0}}}, right{{{900000, 0}}};
  // The height alternates between 0 and 1000, so no three corners in a row lie on a line and none
  // can be dropped as needless.
  for (int i = 1; i < 800; ++i) {
    left.push_back({{i * 500, i % 2 * 1000}});
    right.push_back({{900000 - i * 500, i % 2 * 1000}});
  }
  // Two long ways to a point between the pins, and no pin there.
  left.push_back({{450000, 0}, 0});
  // Each way has 801 corners up to this point. Joined from A to B they would make 1601, as the
  // meeting point counts once.
  right.push_back({{450000, 0}, 0});
  left.push_back({{450000, 90000}});
  right.push_back({{450000, 90000}});
  addRoute(a, c, left);
  addRoute(b, c, right);
  const std::vector<int> ids = connectionsOf(net());
  trace();
  EXPECT_EQ(connectionsOf(net()), ids);
  // One start, 799 bends, the meeting point and the end at C make 802.
  EXPECT_EQ(ConnGetPtr(ids[0])->cornerCount, 802);
}

// ------------------------------------------------------------------------------- in part, in edits

TEST_F(Tracing, AWindowTakesOnlyConnectionsWithACornerInside) {
  const PadOf a = pin("A", {0, 0}), b = pin("B", {60000, 0}), c = pin("C", {30000, 0});
  board.connect(a, b);
  board.connect(a, c);
  board.connect(b, c);
  // The pins lie at y = 0, so no corner falls into this window, although it spans the x of C.
  TraceNetReconnWin(net(), 1000, 1000, 50000, 50000);
  EXPECT_EQ(connectionsOf(net()).size(), 3u);
  // Only A is inside, which takes in A-B and A-C. B and C are joined by a connection that is not
  // taken, so one of the two is enough.
  TraceNetReconnWin(net(), -1000, 0, 0, 0);
  EXPECT_EQ(connectionsOf(net()).size(), 2u) << "B and C meet outside";
  TraceNetReconnWin(net(), -1000, 0, 60000, 0);
  EXPECT_EQ(connectionsOf(net()).size(), 2u);
  EXPECT_FALSE(between(a, b));
}

TEST_F(Tracing, AWindowIsTracedInTheTablesWhileAnEditHoldsTheNet) {
  const PadOf a = pin("A", {0, 0}), b = pin("B", {30000, 0});
  const int id = addRoute(a, b, {{{0, 0}}, {{10000, 0}, 1, kVia}, {{30000, 0}}});
  board.connect(a, b);
  {
    // This level is never kept, so what is checked after the block is what the trace did to the
    // tables themselves.
    EditLevel edit;
    ConnGet(id, connection.get());
    edit.put(kKindConnection, id, connection.get());
    TraceNetReconnWin(net(), 0, 0, 30000, 0);
  }
  // The bare link is gone as needless, but the via on the track has not become a component. That
  // happens only in the trace after the edit.
  EXPECT_EQ(connectionsOf(net()).size(), 1u);
  EXPECT_EQ(CompFind("~FV1"), 0);
  trace();
  EXPECT_NE(CompFind("~FV1"), 0);
}

TEST_F(Tracing, AnEditIsTracedWithinTheEditAndCanBeDiscarded) {
  const PadOf a = pin("A", {0, 0}), b = pin("B", {60000, 0}), c = pin("C", {30000, 0});
  for (const auto& [from, to] : {std::pair(a, b), std::pair(a, c), std::pair(b, c)}) {
    board.connect(from, to);
  }
  // The discarded round comes first and leaves the three links in place for the round that is
  // kept.
  for (const bool keeps : {false, true}) {
    EditLevel edit;
    for (const int id : connectionsOf(net())) {
      ConnGet(id, connection.get());
      edit.put(kKindConnection, id, connection.get());
    }
    EXPECT_EQ(ReconnAltNet(net()), 1);
    // While the level is open the tables still show the old links; the result is in the edit
    // alone.
    EXPECT_EQ(connectionsOf(net()).size(), 3u);
    if (keeps) edit.keep();
  }
  EXPECT_EQ(connectionsOf(net()).size(), 2u);
  EXPECT_TRUE(between(a, c));
  EXPECT_TRUE(between(b, c));
}

TEST_F(Tracing, SavedConnectionsAreTracedToTheNewPins) {
  const PadOf a = pin("A", {0, 0}), b = pin("B", {60000, 0}), c = pin("C", {30000, 0});
  const int whole = addRoute(a, b, {{{0, 0}}, {{60000, 0}}});
  const int open = board.connect(a, c);
  // The saved copy has to be taken before the record is deleted.
  for (const int id : {open, whole}) {
    saveConnCopy(ConnGetPtr(id));
    ConnDelete(id);
  }
  ReconnRestoreSaved();
  ReconnFreeSaved();
  // Freeing twice must do no harm, and the restore further down must then find nothing to bring
  // back.
  ReconnFreeSaved();
  EXPECT_EQ(connectionsOf(net()).size(), 2u);
  EXPECT_EQ(unroutedPieces(net()), 0);
  // C lies on the track from A to B, so the one saved track comes back as two connections that
  // meet at C.
  EXPECT_TRUE(between(a, c));
  EXPECT_TRUE(between(c, b));
  ReconnRestoreSaved();
  EXPECT_EQ(connectionsOf(net()).size(), 2u);
}

TEST_F(Tracing, PinsJoinedThroughAPlaneStayMarked) {
  const PadOf a = pin("A", {0, 0}), b = pin("B", {60000, 0}), c = pin("C", {60000, 9000});
  ConnGetPtr(board.connect(a, b))->flags |= kConnThroughPlane;
  ConnGetPtr(board.connect(a, c))->flags |= kConnThroughPlane;
  trace();
  ASSERT_TRUE(between(b, c));
  // B and C had no link of their own. The new one, 9000 long, must take the mark from the two
  // links it stands in for.
  EXPECT_TRUE(between(b, c)->flags & kConnThroughPlane);

  // Here the link from A to D is not marked, so the mark on the new link B-D has to come from the
  // callback.
  RegisterSubnetRestorationCallback([](DbConn* made) { made->flags |= kConnThroughPlane; });
  const PadOf d = pin("D", {90000, 0});
  board.connect(a, d);
  trace();
  // Taken back before the next assertion, which could leave the test early with the callback still
  // registered.
  RegisterSubnetRestorationCallback(nullptr);
  ASSERT_TRUE(between(b, d));
  EXPECT_TRUE(between(b, d)->flags & kConnThroughPlane);
}

/// By each road from copper to connections.
class JumperTracing : public Tracing, public testing::WithParamInterface<void (*)(int)> {};

TEST_P(JumperTracing, TheWireStaysAndJoinsItsPinsAlsoWhenItWasLost) {
  const PadOf a = pin("A", {0, 3000}), b = pin("B", {60000, 3000});
  // One component with two pads, 60000 apart. The freeVia field set below is what makes it a
  // jumper.
  const int jumper = board.component("W1", {0, 0}).pad({0, 0}, kPad).pad({60000, 0}, kPad);
  DbComp record = *CompGetPtr(jumper);
  record.freeVia = kJumper;
  CompPut(jumper, &record);
  addRoute(a, {jumper, 1}, {{{0, 3000}}, {{0, 0}}});
  addRoute(b, {jumper, 2}, {{{60000, 3000}}, {{60000, 0}}});
  const int wire = board.connect({jumper, 1}, {jumper, 2});
  for (const bool isLost : {false, true}) {
    if (isLost) {
      ConnDelete(wire);
      // A-B is exactly as long as the wire, so length alone cannot decide that the wire comes back
      // and this link goes.
      board.connect(a, b);  // as it was led by others
    }
    GetParam()(net());
    EXPECT_EQ(connectionsOf(net()).size(), 3u);
    const DbConn* link = between({jumper, 1}, {jumper, 2});
    ASSERT_TRUE(link);
    EXPECT_EQ(placesOf(link).size(), 2u);
    EXPECT_FALSE(between(a, b));
  }
}

INSTANTIATE_TEST_SUITE_P(All, JumperTracing, testing::Values(TraceNetReconn, ReconnNet));

TEST_F(Tracing, WritesWhatItDoesWhenAsked) {
  const PadOf a = pin("A", {0, 0}), b = pin("B", {60000, 0}), c = pin("C", {0, 600});
  board.connect(a, b);
  board.connect(b, c);
  ReconnSetTrace(1, 1);
  testing::internal::CaptureStderr();
  trace();
  const std::string lines = testing::internal::GetCapturedStderr();
  // Switched off before the checks, so that a failure does not leave the output on for later
  // tests.
  ReconnSetTrace(1, 0);
  EXPECT_EQ(lines.find("Original: "), 0u);
  // Components 1 and 3 are A and C. No link was given between them, so this one, 600 long, is a
  // result of the trace.
  EXPECT_NE(lines.find("From 1(1) To 3(1) Net(1)\n"
                       "(0,0) [0,0] w(480) l(0) via(0) flags(0)\n"
                       "(0,600) [0,10] w(0) l(0) via(0) flags(0)\n"),
            lines.npos)
      << lines;
}

}  // namespace
