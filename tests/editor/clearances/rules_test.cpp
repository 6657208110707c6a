/*
 * Checks clearances, ripping, pad exits, blockers and free vias on small boards laid out in code.
 * Most tests add pads, tracks and obstacles through the fixture, then run a check against an index
 * of the whole board or against the routing window, which has to be mapped first. A new index is
 * built after changes, so that it holds what the test has just laid. Results are read back as
 * markers, as pairs of nets or as the corners that are left of a connection.
 */
#include <random>
#include <set>

#include "editor/checks/checks.h"
#include "editor/clearances/board_index.h"
#include "editor/clearances/clearances.h"
#include "editor/clearances/closest_points.h"
#include "editor/clearances/design_checks.h"
#include "editor/edits/free_vias/free_vias.h"
#include "editor/edits/net_membership.h"
#include "editor/edits/ripping.h"
#include "editor/router/routing_window.h"
#include "support/mapped_board.h"
#include "support/markers.h"
#include "zibdb/copper.h"
#include "zibdb/edit_level.h"

namespace {

using NetPairs = std::set<std::pair<int, int>>;

class Rules : public MappedBoard {
 protected:
  // Markers name a part by its lasting id and a connection by its number. A part is taken to
  // belong to the net of its first connection.
  static int netOf(int kind, int id) {
    return latestConn(kind == kKindComponent ? ConnCompFirst(CompFindUID(id)) : id).net;
  }

  static NetPairs markedPairs(const CheckScope& scope) {
    deleteMarkers();
    CheckAllObjects({.scope = scope, .mode = kCheckReport, .rules = spacingOnly()});
    NetPairs pairs;
    for (const DbError& marker : markers()) {
      const int a = netOf(marker.kind1, marker.object1), b = netOf(marker.kind2, marker.object2);
      // The smaller net comes first, so a fault reported from both sides is one pair. Markers
      // within one net are dropped.
      if (a != b) pairs.insert(std::minmax(a, b));
    }
    return pairs;
  }

  /// By the fixture's own measuring of all pairs.
  static NetPairs faultyPairs() {
    NetPairs pairs;
    const std::string text = faults();
    for (size_t at = text.find("nets "); at != text.npos; at = text.find("nets ", at + 1)) {
      std::pair<int, int> pair;
      // The pair is taken in the order of the text, so it matches markedPairs only if the text has
      // the lower net first.
      std::sscanf(text.c_str() + at, "nets %d and %d", &pair.first, &pair.second);
      pairs.insert(pair);
    }
    return pairs;
  }

  static bool passes(int id) {
    const IndexedBoard board;
    return CheckConnSpan({board}, id, &latestConn(id), 0, lastCorner(latestConn(id)));
  }

  int freeVia(const char* name, Step at) {
    // The footprints are set up once, at the first free via. Until then viaFootprint is 0, so a
    // test that needs it must add a free via before.
    if (!viaFootprint) FrViaSetupDatabase(), viaFootprint = FrViaPadstackFootprint(kVia);
    const int id = board.component(name, place(at), viaFootprint);
    DbComp record = *CompGetPtr(id);
    record.freeVia = kFreeVia;
    CompPut(id, &record);
    return id;
  }
  int viaFootprint = 0;
};

TEST_F(Rules, BoardModeWindowModeAndAllPairsAgree) {
  board.padstack(kBigPad, kShapeRectangle, 1500, 700);
  std::mt19937 random(7);
  const auto number = [&](double from, double span) {
    // From the start up to just below start plus span, in 1000 steps: (-9, 18) gives -9 to 8.982.
    return from + random() % 1000 * span / 1000;
  };
  for (int i = 0; i < 70; ++i) {
    const Step from{number(25, 70), number(25, 70)};
    // Every second route changes to layer 2 with a via at its bend; the others stay on layer 1.
    const Step bend{from.x + number(-9, 18), from.y + number(-9, 18), 1 + i % 2, i % 2};
    const Step to{bend.x + number(-6, 12), bend.y + number(-6, 12)};
    const PadOf start = pad(from, kBigPad);
    DbComp turned = *CompGetPtr(start.component);
    turned.rotation = int16_t(i % 3 * 1800);
    CompPut(start.component, &turned);
    route(start, pad(to), {from, bend, to}, "N" + std::to_string(i));
  }
  const NetPairs expected = faultyPairs();
  // Guards against a board so sparse that empty sets would agree.
  ASSERT_GT(expected.size(), 20u);
  map();
  EXPECT_EQ(markedPairs(routingWindow), expected);
  EXPECT_EQ(markedPairs(IndexedBoard()), expected);
  EXPECT_EQ(markedPairs(routingWindow), expected) << "an index leaves the window as it was";
}

// The tracks are exactly the clearance apart. When one net asks for a unit more, the pair fails
// from either side, also for the net without a rule.
TEST_F(Rules, OneUnitDecidesAndANetMayAskForMore) {
  const int first = route({{10, 10}, {20, 10}});
  const int second = route({{12, 11}, {18, 11}});
  EXPECT_TRUE(passes(first));
  DbAttr rule;
  AttrGet(kAttrNetSpacing, kKindNet, latestConn(second).net, 1, &rule);
  rule.value = kClearance + 1;
  AttrPut(&rule);
  EXPECT_FALSE(passes(first));
  EXPECT_FALSE(passes(second));
}

// The obstacle spans 15 to 30 by 15 to 35. Two tracks lie wholly inside, one on each layer; the
// third enters on layer 1 and has its via inside. A keep-out for vias stops that one alone. A
// track along the outline spares what is inside but is crossed by the third, and a pour gives way
// to all.
TEST_F(Rules, EachKindOfObstacleStopsWhatItShould) {
  const int onTop = route({{20, 20}, {22, 20}}), below = route({{20, 24, 2}, {22, 24}});
  const int withVia = route({{5, 28}, {21, 28, 2, kVia}, {40, 28}});
  const int area = board.obstacle({{0, 0}, {1, 0}, {1, 1}}, 0, kObsCopperArea);
  const struct {
    int kind, layer;
    bool onTop, below, withVia;
  } cases[] = {{kObsCopperArea, 1, false, true, false},
               {kObsRouteKeepOut, 0, false, false, false},
               {kObsViaKeepOut, 0, true, true, false},
               {kObsTrack, 0, true, true, false},
               {kObsCopperPour, 1, true, true, true}};
  for (const auto& expected : cases) {
    // Each round deletes the same number, which works because the new obstacle takes the one just
    // freed.
    ObsDelete(area);
    board.obstacle({place({15, 15}), place({30, 15}), place({30, 35}), place({15, 35})}, 0,
                   expected.kind, expected.layer);
    EXPECT_EQ(passes(onTop), expected.onTop) << expected.kind;
    EXPECT_EQ(passes(below), expected.below) << expected.kind;
    EXPECT_EQ(passes(withVia), expected.withVia) << expected.kind;
  }
}

// One track crosses three others. Ripping that one clears all faults at the least cost, and of its
// three spans only the middle one, from 15 to 45, goes to layer 0.
TEST_F(Rules, TheWorstConnectionLosesOnlyItsFailingSpan) {
  const int worst = route({{10, 20}, {15, 25}, {45, 25}, {50, 20}});
  std::vector<int> others;
  for (const double x : {20, 25, 30}) others.push_back(route({{x, 15}, {x, 35}}));
  const IndexedBoard index;
  CheckConns({index}, 1);
  EXPECT_EQ(faults(), "");
  EXPECT_TRUE(std::ranges::all_of(others, isRouted));
  const DbConn& left = latestConn(worst);
  ASSERT_EQ(left.cornerCount, 4);
  EXPECT_EQ((std::array<int, 3>{left.corner[0].layer, left.corner[1].layer, left.corner[2].layer}),
            (std::array{1, 0, 1}));
  MzGatherList found;
  // The index must have followed the ripping: the first span is still found in it.
  MzQTreeGatherRect(place({12, 22}), place({13, 23}), 1, found);
  EXPECT_EQ(found.size(), 1u);
}

// The crossing tracks are locked, so the first connection has to give way. It is cut at x = 6,
// where the window begins, and the part outside keeps its layer. At x = 70 both are locked, and
// the fault stays.
TEST_F(Rules, AWindowRipsNothingOutsideItNorWhatIsLocked) {
  const int leaving = route({{0, 25}, {45, 25}}), locked = route({{60, 25}, {80, 25}});
  lock(locked);
  for (const double x : {20, 25, 70}) lock(route({{x, 15}, {x, 35}}));
  map();
  CheckConns({routingWindow}, 1);
  EXPECT_EQ(places(leaving), places({{0, 25}, {6, 25}, {45, 25}}));
  EXPECT_EQ(latestConn(leaving).corner[0].layer, 1);
  EXPECT_EQ(latestConn(leaving).corner[1].layer, 0);
  EXPECT_TRUE(isRouted(locked));
}

// The pads are alike; the number of pins makes the difference. Four pins may be left in all
// directions, but in a row of 20 the neighbours close the sides, even the open one of the last
// pin.
TEST_F(Rules, PadsAllowExitsByTheirShapeAndNeighbours) {
  board.padstack(kBigPad, kShapeRectangle, 300, 900);
  PlacedPart small = board.component("U1", {0, 0}), large = board.component("U2", {0, 9000});
  for (int i = 0; i < 4; ++i) small.pad({i * 2000, 0}, kBigPad);
  for (int i = 0; i < 20; ++i) large.pad({i * 2000, 0}, kBigPad);
  int byNeighbours = 0;
  EXPECT_EQ(padExitDirs(small, 1, 1, &byNeighbours), kUp | kDown | kLeft | kRight);
  EXPECT_EQ(padExitDirs(large, 20, 1, &byNeighbours), kUp | kDown);
  EXPECT_TRUE(byNeighbours);
  EXPECT_EQ(padNeighbourDirs(large, 20, 1), kLeft);
  EXPECT_EQ(padNeighbourDirs(large, 5, 1), kLeft | kRight);
}

// The track is nearer to the start, but the pad is listed first. Once the track may not be shoved,
// the result is 0 and the list holds that track alone.
TEST_F(Rules, BlockersArePadsFirstOrOneFixedObject) {
  const int own = route({{10, 50}, {20, 50}}), other = route({{30, 20}, {30, 40}});
  const PadOf inTheWay = pad({40, 30});
  map();
  ObjList list;
  const auto gather = [&] {
    return GatherBlockers(place({25, 30}), place({45, 30}), kTrackClass, 1, kWidth / 2,
                          UrObjFindConn(own), list);
  };
  EXPECT_EQ(gather(), 1);
  EXPECT_EQ(list,
            (ObjList{int16_t(UrObjFindPad(inTheWay.component, 1)), int16_t(UrObjFindConn(other))}));
  ConnGetPtr(other)->flags |= kConnNoShove;
  EXPECT_EQ(gather(), 0);
  EXPECT_EQ(list, ObjList{int16_t(UrObjFindConn(other))});
  // The path runs along the connection's own track, which is no obstacle to itself.
  EXPECT_TRUE(GatherIsEmpty(place({10, 50}), place({25, 50}), kTrackClass, 1, kWidth / 2,
                            UrObjFindConn(own)));
}

TEST_F(Rules, StackedFreeViasBecomeOne) {
  const PadOf left = pad({10, 10}), right = pad({30, 10});
  const PadOf a{freeVia("~FV1", {20, 10}), 1}, b{freeVia("~FV2", {20, 10}), 1};
  route(left, a, {{10, 10}, {20, 10}}, "N");
  // An unrouted connection of no length joins the two vias. Merging them removes one part and this
  // connection, and the net remains in one piece.
  route(a, b, {{20, 10, 0}, {20, 10}}, "N");
  route(b, right, {{20, 10}, {30, 10}}, "N");
  EXPECT_EQ(MzFrViaUpdate(), 1);
  EXPECT_EQ(boardHeader().componentCount, 3);
  EXPECT_EQ(boardHeader().connectionCount, 2);
  EXPECT_EQ(NetCheck(Board::net("N")), 1);
  EXPECT_EQ(MzFrViaUpdate(), 0);
}

TEST_F(Rules, AMatrixIsStaggeredOrARingAndAvoidsPads) {
  // Far outside the matrix; it is added to have the footprint set up.
  freeVia("~FV1", {100, 100});
  FreeViaMatrix settings{
      .xPitch = 4000, .yPitch = 4000, .footprint = viaFootprint, .net = Board::net("N")};
  const auto placed = [&] {
    // Each run has an edit level of its own, so that the vias of one do not block the next.
    const EditLevel trial;
    return MzFrViaMatrix({0, 0}, {40000, 40000}, 0, settings);
  };
  EXPECT_EQ(placed(), 105);
  settings.peripheryOnly = true;
  // Along 40000 at a pitch of 4000 there are 11 places; four sides less the corners counted twice
  // make 40. The pad at (4, 0) then takes one.
  EXPECT_EQ(placed(), 40);
  pad({4, 0});
  EXPECT_EQ(placed(), 39);
}

// The overlap in the third case has many closest points, and the end of the first segment is
// chosen. The fourth has a segment of no length, the fifth two ends 5 apart.
TEST(ClosestPoints, AreOnePointWhereSegmentsMeet) {
  const struct {
    Point a1, a2, b1, b2, onFirst, onSecond;
  } cases[] = {{{0, 5}, {10, 5}, {3, 0}, {3, 9}, {3, 5}, {3, 5}},
               {{0, 0}, {10, 10}, {0, 4}, {9, 4}, {4, 4}, {4, 4}},
               {{0, 0}, {10, 0}, {5, 0}, {20, 0}, {10, 0}, {10, 0}},
               {{4, 6}, {4, 6}, {0, 0}, {10, 0}, {4, 6}, {4, 0}},
               {{0, 0}, {10, 0}, {13, 4}, {20, 9}, {10, 0}, {13, 4}}};
  for (const auto& c : cases) {
    const ClosestPoints found = closestSegSeg(c.a1, c.a2, c.b1, c.b2);
    EXPECT_EQ(found.onFirst, c.onFirst);
    EXPECT_EQ(found.onSecond, c.onSecond);
  }
}

}  // namespace
