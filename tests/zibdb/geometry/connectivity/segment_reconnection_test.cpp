// Rebuilding nets from their segments, by the rules of the net.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <random>

#include "support/board.h"
#include "support/copper.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/scratch.h"

namespace {

// Numbers of the padstacks defined by the fixture: pins use the first, vias the second.
constexpr int kThrough = 1, kVia = 2;
constexpr int kLoadType = 2, kSourceType = 1, kTerminatorType = 4;

class SegmentReconnection : public ::testing::Test {
 protected:
  SegmentReconnection() {
    definePadstack(kThrough, 1000);
    definePadstack(kVia, 500);
    activeDb->header.viaPadstackCount = kVia;
    net = board.net("N1");
  }

  // Components are expected to be numbered from 1 in the order of their making, so component n
  // stands at places[n - 1]. Type 0 leaves the package as the board set it.
  PadOf pin(Point at, int type = 0) {
    const std::string name = "U" + std::to_string(places.size() + 1);
    const int component = board.component(name.c_str(), at).pad({0, 0}, kThrough);
    if (type != 0) setPinType(component, type);
    places.push_back(at);
    return {component, 1};
  }

  static void setPinType(int component, int type) {
    DbComp record;
    CompGet(component, &record);
    record.package = int16_t(packageOf(type));
    CompPut(component, &record);
  }

  void setType(int reconnection) {
    DbNet record;
    NetGet(net, &record);
    record.reconnection = uint8_t(reconnection);
    NetPut(net, &record);
  }

  /// Connects all pins in the order of their making.
  void connectAll() {
    // Links each component to the next by number, a start that mostly does not fit the rule under
    // test.
    for (int i = 1; i < int(places.size()); ++i) board.connect({i, 1}, {i + 1, 1});
  }

  std::vector<std::pair<int, int>> links() const {
    std::vector<std::pair<int, int>> all;
    for (const int id : connectionsOf(net)) {
      const DbConn& c = *ConnGetPtr(id);
      // minmax returns references, here perhaps to temporaries made by the conversion to int. They
      // are copied into the vector within the same statement, while those still live.
      all.push_back(std::minmax<int>(c.fromComp, c.toComp));
    }
    std::sort(all.begin(), all.end());
    return all;
  }

  Board board;
  int net;
  std::vector<Point> places;  ///< of component 1, 2 and so on
};

using Links = std::vector<std::pair<int, int>>;

TEST_F(SegmentReconnection, AHorizontalNetJoinsPinsInRows) {
  for (const Point at : {Point{0, 0}, {0, 20}, {100, 0}, {100, 20}}) pin(at);
  connectAll();
  setType(kReconnectHorizontal);
  ReconnNet(net);
  // By x / 8 + y, a step of 100 along a row costs 12 and one of 20 between rows costs 20, so both
  // rows are joined along their length. The standard rule below charges 100 for the row and takes
  // it only once.
  EXPECT_EQ(links(), (Links{{1, 2}, {1, 3}, {2, 4}}));
  setType(kReconnectStandard);
  ReconnNet(net);
  EXPECT_EQ(links(), (Links{{1, 2}, {1, 3}, {3, 4}}));
}

TEST_F(SegmentReconnection, LinksAreTheShortestByTheMeasureOfTheNet) {
  // The divisions are integer divisions and part of the measure, so the tree computed here rounds
  // as these expressions do.
  const struct {
    int type;
    std::function<int(int, int)> length;
  } kTypes[] = {
      {kReconnectStandard, [](int x, int y) { return x + y; }},
      {kReconnectHorizontal, [](int x, int y) { return x / 8 + y; }},
      {kReconnectVertical, [](int x, int y) { return x + y / 8; }},
      {kReconnectMinimum, [](int x, int y) { return x > y ? x + y / 8 : x / 8 + y; }},
      {kReconnectMaximum, [](int x, int y) { return (x + y) / 4; }},
  };
  // The fixed seed gives the same pins on every run.
  std::mt19937 random(1);
  for (int i = 0; i < 10; ++i) pin({int(random() % 90000), int(random() % 90000)});
  connectAll();
  for (const auto& [type, length] : kTypes) {
    const auto between = [&](int a, int b) {
      const Point p = places[a], q = places[b];
      return length(std::abs(p.x - q.x), std::abs(p.y - q.y));
    };
    int shortest = 0;
    std::vector<int> nearest(places.size(), INT_MAX);
    // Grows the shortest tree pin by pin. nearest holds the distance of each pin to the tree, or
    // -1 once it is inside; when no pin is left outside, next stays -1 and the loop ends.
    for (int newest = 0; newest >= 0;) {
      nearest[newest] = -1;  // it is in the tree
      int next = -1;
      for (int i = 0; i < int(places.size()); ++i) {
        nearest[i] = std::min(nearest[i], nearest[i] < 0 ? -1 : between(newest, i));
        if (nearest[i] >= 0 && (next < 0 || nearest[i] < nearest[next])) next = i;
      }
      newest = next;
      if (next >= 0) shortest += nearest[next];
    }
    setType(type);
    ReconnNet(net);
    int sum = 0;
    for (const auto& [a, b] : links()) sum += between(a - 1, b - 1);
    EXPECT_EQ(links().size(), places.size() - 1) << type;
    // Only the total length is compared, because pins at equal distances can allow several
    // shortest trees.
    EXPECT_EQ(sum, shortest) << type;
  }
}

TEST_F(SegmentReconnection, AHighSpeedNetRunsFromItsSourceOverTheLoadsToTheTerminator) {
  pin({50000, 0}, kTerminatorType);
  pin({10000, 0}, kLoadType);
  pin({0, 0}, kSourceType);
  pin({-15000, 0}, kLoadType);
  pin({20000, 0}, kLoadType);
  connectAll();
  setType(kReconnectEcl);
  ReconnNet(net);
  // From the source, pin 3, the row takes the nearest load each time: 2, then 5, then 4 far on the
  // left. Pin 1 at 50000 is nearer to 5 than 4 is, but a terminator has to come last.
  EXPECT_EQ(links(), (Links{{1, 4}, {2, 3}, {2, 5}, {4, 5}}));
}

TEST_F(SegmentReconnection, ARowGoesOnWhereRoutedPinsEnd) {
  const PadOf source = pin({0, 0}, kSourceType), near = pin({10000, 0}, kLoadType);
  const PadOf far = pin({20000, 0}, kLoadType), last = pin({12000, 5000}, kLoadType);
  addRoute(near, far, {{{10000, 0}}, {{20000, 0}}});
  board.connect(source, last);
  board.connect(last, near);
  setType(kReconnectEcl);
  ReconnNet(net);
  // The fourth pin is nearer to the second than to the third, yet the row passes through the
  // routed pair first and goes on from its far end.
  EXPECT_EQ(links(), (Links{{1, 2}, {2, 3}, {3, 4}}));
}

TEST_F(SegmentReconnection, TracksThatEndOnAPadAreLedToItsCentre) {
  const PadOf a = pin({0, 0}), b = pin({20000, 0});
  activeDb->header.flags |= kPendingNetSegments;  // ends stay where they are
  // The track begins at 700, 300, on the pad but off its centre. The repair has to add a second
  // track to the centre, so that two tracks make one complete connection.
  addRoute(a, b, {{{700, 300}}, {{20000, 0}}});
  DbRepair();
  EXPECT_EQ(links().size(), 1u);
  EXPECT_EQ(unroutedPieces(net), 0);
  EXPECT_EQ(copperOf(net).tracks.size(), 2u);
}

TEST_F(SegmentReconnection, RoutesWithAGapBetweenTheSamePinsAreOne) {
  const PadOf a = pin({0, 0}), b = pin({50000, 0});
  addRoute(a, b, {{{0, 0}}, {{10000, 0}, 0}, {{50000, 0}}});
  // The two routes run in opposite directions and have copper at opposite ends: 0 to 10000, and
  // 50000 to 30000. Together they make one connection with a single gap from 10000 to 30000.
  addRoute(b, a, {{{50000, 0}}, {{30000, 0}, 0}, {{0, 0}}});
  ReconnNet(net);
  EXPECT_EQ(links().size(), 1u);
  EXPECT_EQ(unroutedPieces(net), 1);
  EXPECT_EQ(copperOf(net).tracks.size(), 2u);
}

TEST_F(SegmentReconnection, AnOpenEditIsNotDisturbed) {
  const PadOf a = pin({0, 0}), b = pin({100, 0}), c = pin({50, 0});
  board.connect(a, b);
  board.connect(b, c);
  // While an edit level is open, neither call may change the links. Once it is closed, the same
  // call replaces the link of length 100 by two of 50 over the pin in the middle.
  AltPush();
  ReconnNet(net);
  SegReconn(net);
  AltPop(0);
  EXPECT_EQ(links(), (Links{{1, 2}, {2, 3}}));
  ReconnNet(net);
  EXPECT_EQ(links(), (Links{{1, 3}, {2, 3}}));
}

// ------------------------------------------------------------------ copper that the caller took
// out

class TakenCopper : public SegmentReconnection {
 protected:
  void take(int id) {
    // The copper has to be handed over before the record it is read from is deleted.
    ReconnAddSeg(ConnGetPtr(id));
    ConnDelete(id);
  }
  /// Copper of no net.
  static void addFree(const std::vector<Bend>& bends) {
    ScratchConn free;
    DbDefault(kKindConnection, free.get(), 1);
    // Net 0 marks the copper as belonging to no net, so its net must be found by what it touches.
    free->net = 0;
    for (const Bend& bend : bends) {
      DbCrn& corner = free->corner[free->cornerCount++] = {};
      corner.x = bend.at.x;
      corner.y = bend.at.y;
      corner.width = bend.width;
      corner.layer = uint8_t(bend.layer);
    }
    ReconnAddSeg(free.get());
  }
};

TEST_F(TakenCopper, GoesToTheNetWhoseCopperItTouches) {
  const PadOf a = pin({0, 0}), b = pin({50000, 0});
  take(addRoute(a, b, {{{0, 0}}, {{10000, 0}, 0}, {{50000, 0}}}));
  addFree({{{30000, 0}}, {{10000, 0}}});
  addFree({{{50000, 0}}, {{30000, 0}}});
  // This track meets the others at 10000, 0 but on layer 2 and without a via, so it must not join
  // the net. That leaves the three tracks that lead from a to b.
  addFree({{{10000, 0}, 2}, {{10000, 9000}}});
  // The free copper is dealt with first; the net is rebuilt afterwards with what it gained.
  SegReconn(0);
  SegReconn(net);
  EXPECT_EQ(unroutedPieces(net), 0);
  EXPECT_EQ(copperOf(net).tracks.size(), 3u);
}

TEST_F(TakenCopper, ComesBackWhenNothingIsMadeOfIt) {
  const PadOf a = pin({0, 0});
  take(addRoute(a, a, {{{0, 0}}, {{5000, 0}}, {{5000, 5000}, 2, kVia, 300}, {{0, 0}}}));
  SegReconn(0);
  SegReconn(net);
  // A net with a single pin has nothing to join, so no connection may come of the loop.
  EXPECT_TRUE(links().empty());
  ScratchConn piece;
  std::vector<int> corners;
  while (ReconnGetSeg(net, piece.get())) corners.push_back(piece->cornerCount);
  // The pieces come one at a time until ReconnGetSeg has no more, and their order and numbers of
  // corners are fixed, including a last piece without corners.
  EXPECT_EQ(corners, (std::vector<int>{1, 2, 3, 0}));
}

}  // namespace
