// The tools with which the person leads the router's own path.
#include "hand_session.h"

namespace {

class Steering : public Hand, public testing::WithParamInterface<int> {
 protected:
  /// A connection, and across its way a track that stays.
  Steering() : id(unrouted({10, 30}, {70, 30})) { lock(route({{30, 20}, {30, 40}})); }

  /// Picks it, and leaves the wave the time to spread.
  void pick() {
    start(cmd::kDefaultRouting, true);
    command(GetParam()), click({14, 30});
    ASSERT_TRUE(Mode.choice && Mode.busy);
    wait();
  }
  // Mode.busy does the search in turns and is empty once it has ended, so it is tested before each
  // turn. The limit of 1000 keeps an endless search from hanging the test.
  static void wait() {
    for (int idle = 0; idle < 1000 && Mode.busy; ++idle) Mode.busy();
  }

  const int id;
};

TEST_P(Steering, FindsTheWayRoundAWallToThePointer) {
  // Without layer 2 the path cannot pass under the track at x 30 and has to go round its end at y
  // 40.
  strategy.layerUse[2] = 0;
  pick();
  click({40, 44});
  const std::vector<Point> way = places(id);
  ASSERT_GT(way.size(), 2u);
  // The last place is the far pad, still joined by an unrouted link, so the path laid so far ends
  // one place before it.
  const Point end = way[way.size() - 2];
  EXPECT_NEAR(end.x, place({40, 44}).x, kGrid);
  EXPECT_NEAR(end.y, place({40, 44}).y, kGrid);
  EXPECT_FALSE(isRouted(id));
  EXPECT_EQ(faults(), "");
  command(cmd::kFinish), wait(), command(IDM_LET_GO);
  EXPECT_TRUE(isRouted(id));
  EXPECT_EQ(faults(), "");
  EXPECT_FALSE(Mode.choice || Mode.busy || holdsConnection());
  EXPECT_EQ(AltGetDepth(), 0);
}

TEST_P(Steering, ALayerKeyTakesThePathThereAndUndoTakesTheStepBack) {
  pick();
  const auto before = copper();
  command(cmd::kFirstLayer + 2), wait(), click({40, 30}), command(IDM_LET_GO);
  EXPECT_TRUE(std::ranges::count(layersOf(id), 2));
  EXPECT_EQ(faults(), "");
  command(cmd::kUndo);
  EXPECT_EQ(copper(), before);
}

/// The way from pad to pad would be shorter.
TEST_P(Steering, LeadsOnFromViasThatJoinAPour) {
  // Each pad has a stub to a via, and a link on layer 0 joins the two vias. The pour on layer 2
  // covers both of them.
  const int stubs = route(surfacePad({10, 46}, 1), surfacePad({70, 46}, 1),
                          {{10, 46}, {10, 52, 0, kVia}, {70, 52, 1, kVia}, {70, 46}}, "GND");
  const int pour = board.obstacle(
      {place({5, 42}), place({75, 42}), place({75, 56}), place({5, 56})}, 0, kObsCopperPour, 2);
  ObsGetPtr(pour)->net = ConnGetPtr(stubs)->net;
  prefs.connectThruPours = 0;  // the link is there to be routed
  start(cmd::kDefaultRouting, true);
  command(GetParam()), click({30, 52}), wait(), command(cmd::kFinish), wait(), command(IDM_LET_GO);
  EXPECT_TRUE(isRouted(stubs));
  // Each via must still be there exactly once, neither dropped for the shorter way nor doubled by
  // the new path.
  for (const double x : {10, 70})
    EXPECT_EQ(copper().count({rounded(x * kGrid), 52 * kGrid}), 1u) << x;
}

TEST_P(Steering, LeavesNothingWhenLetGoAfterAZoom) {
  pick();
  // Taken after the wave has settled, so the comparison covers just the pointer move, the zoom and
  // the letting go.
  const auto before = copper();
  point({20, 40}), zoomAndBack(), command(IDM_LET_GO);
  EXPECT_EQ(copper(), before);
  EXPECT_FALSE(Mode.choice || Mode.busy || holdsConnection());
  EXPECT_EQ(AltGetDepth(), 0);
}

INSTANTIATE_TEST_SUITE_P(Tools, Steering, testing::Values(kViaPathTool, kSteerTool));

}  // namespace
