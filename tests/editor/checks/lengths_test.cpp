// How long nets are, their length rules, and tuning.
#include "checked_board.h"
#include "editor/edits/net_membership.h"
#include "editor/sheets/query/query.h"

namespace {

// Each call lays one straight track between two new pads and gives the net's whole length so far,
// in grid steps. The union counts: 10 to 20 and 30 to 40, with 15 to 35 across them on the same
// layer, make 30. The same track on layer 2 overlaps nothing there, so its 20 are added in full.
TEST_F(Checks, DoubledCopperCountsOnceOnEachLayer) {
  const auto add = [&](double from, double to, int layer) {
    const PadOf start = pad({from, 10});
    route(start, pad({to, 10}), {{from, 10, layer}, {to, 10}}, "N");
    return NetRoutedLength(Board::net("N"), 0) / kGrid;
  };
  add(10, 20, 1), add(40, 30, 1);
  EXPECT_EQ(add(15, 35, 1), 30);
  EXPECT_EQ(add(15, 35, 2), 50);
  // The four tracks share no pad, so overlapping copper does not join them.
  EXPECT_EQ(NetCheck(Board::net("N")), 4);
  EXPECT_EQ(add(12, 14, 1), 50) << "a short one within a longer one";
}

// The group of two has lengths 50 and 90, so the shorter one is brought up to 90. The hemmed-in
// net has a minimum of its own and a foreign track one grid step away, which leaves its meanders
// only the other side. A single undo must take back both.
TEST_F(Checks, TuningLengthensShortNetsAndLayerSixteenDoesNot) {
  const int shortest = route({{10, 20}, {60, 20}}), partner = route({{10, 60}, {100, 60}});
  const int hemmedIn = route({{10, 40}, {60, 40}});
  route({{5, 41}, {70, 41}});
  for (const int id : {shortest, partner}) changeNet(id, [](DbNet& net) { net.lengthGroup = 1; });
  changeNet(hemmedIn, [](DbNet& net) { net.minLength = 80 * kGrid; });
  command(cmd::kFirstLayer + 16);
  EXPECT_EQ(lengthOf(shortest), 50);
  command(cmd::kTuneLengths);
  EXPECT_NEAR(lengthOf(shortest), 90, 0.6);
  EXPECT_NEAR(lengthOf(hemmedIn), 80, 0.6);
  EXPECT_EQ(faults(), "");
  command(cmd::kUndo);
  EXPECT_EQ(lengthOf(shortest) + lengthOf(hemmedIn), 100);
}

// Both nets fall 30 short of their minimum, so only the lock and the two flags can keep their
// corners where they are.
TEST_F(Checks, TuningLeavesLockedTracksAndProtectedConnectionsAlone) {
  const int locked = route({{10, 20}, {60, 20}}), held = route({{10, 40}, {60, 40}});
  for (const int id : {locked, held}) changeNet(id, [](DbNet& net) { net.minLength = 80 * kGrid; });
  lock(locked);
  ConnGetPtr(held)->flags |= kConnNoShove | kConnNoRipUp;
  command(cmd::kTuneLengths);
  EXPECT_EQ(places(locked), places({{10, 20}, {60, 20}}));
  EXPECT_EQ(places(held), places({{10, 40}, {60, 40}}));
}

// Limits are inclusive, and zero or a negative number means no limit. In group 1 the longest net
// sets the measure: 599 shorter passes, 600 is marked. The net of group 2 has no partner and is
// never too short.
TEST_F(Checks, LengthsAreJudgedAtTheirLimits) {
  constexpr int kLength = 30 * kGrid, kTolerance = 600;
  const struct {
    int least, most, group, shorterBy;
    bool isMarked;
  } cases[] = {{kLength, kLength, 0, 0, false},
               {kLength + 1, 0, 0, 0, true},
               {0, kLength - 1, 0, 0, true},
               {-5, -5, 0, 0, false},
               {0, 0, 1, 0, false},
               {0, 0, 1, kTolerance - 1, false},
               {0, 0, 1, kTolerance, true},
               {0, 0, 2, 5 * kTolerance, false}};
  std::vector<int> expected, marked;
  double y = 0;
  for (const auto& c : cases) {
    y += 10;
    // The factor 1.0 forces a floating division, so a shortfall of less than a grid step is kept.
    changeNet(route({{10, y}, {40 - 1.0 * c.shorterBy / kGrid, y}}), [&](DbNet& net) {
      net.minLength = c.least, net.maxLength = c.most, net.lengthGroup = uint8_t(c.group);
      if (c.isMarked) expected.push_back(net.uid);
    });
  }
  command(cmd::kCheckRules);
  for (const DbError& marker : markers()) marked.push_back(marker.object1);
  EXPECT_EQ(marked, expected);
}

TEST_F(Checks, ALengthMarkerExplainsItself) {
  changeNet(route({{10, 10}, {40, 10}}), [](DbNet& net) { net.maxLength = 24 * kGrid; });
  command(cmd::kCheckRules);
  queryError(1);
  EXPECT_NE(queryText().find("Length: 500., longer than 400."), std::string::npos) << queryText();
  EXPECT_NE(queryText().find("Net \"N1\""), std::string::npos);
}

TEST_F(Checks, ATunedNetPassesTheCheckAndSurvivesTheCleanUp) {
  const int odd = route({{10, 20}, {60, 20}});
  const int shorter = route({{10, 60}, {60, 60}}), longer = route({{10, 90}, {80, 90}});
  // One unit beyond a whole grid step: a result rounded down to the grid would fail the check.
  changeNet(odd, [](DbNet& net) { net.minLength = 61 * kGrid + 1; });
  for (const int id : {shorter, longer}) changeNet(id, [](DbNet& net) { net.lengthGroup = 7; });
  command(cmd::kTuneLengths);
  EXPECT_EQ(verify(), "Verify Board Design: No errors found.");
  cleanUp();
  EXPECT_EQ(verify(), "Verify Board Design: No errors found.");
}

// Both tracks start at the hub and then run two grid steps apart. The 90 steps of extra length
// have to go to the free side, although the copper above is of the same net.
TEST_F(Checks, MeandersKeepOffTheRestOfTheirNet) {
  const PadOf hub = pad({10, 20});
  const int tuned = route(hub, pad({60, 20}), {{10, 20}, {60, 20}}, "N");
  route(hub, pad({60, 22}), {{10, 20}, {12, 22}, {60, 22}}, "N");
  changeNet(tuned, [](DbNet& net) { net.minLength = 140 * kGrid; });
  command(cmd::kTuneLengths);
  EXPECT_NEAR(lengthOf(tuned), 140, 0.01);
  // Corner pairs near the hub are let off, since the tracks meet there.
  for (const Point a : places(tuned))
    for (const Point b : places(tuned + 1))
      EXPECT_TRUE(std::min(a.x, b.x) <= 14 * kGrid || b.y - a.y >= kGrid);
}

// No track can reach this minimum, so tuning has to stop by itself, at the latest when the corners
// are used up.
TEST_F(Checks, TuningEndsWithoutAGridAndWhenTheCornersRunOut) {
  const int id = route({{5, 60}, {115, 60}});
  changeNet(id, [](DbNet& net) { net.minLength = INT_MAX; });
  openWindow();
  changeHeader([](dbView& header) { header.routingGrid = 0; });
  command(cmd::kTuneLengths);
  EXPECT_GT(lengthOf(id), 200);
  EXPECT_LE(latestConn(id).cornerCount, 1000);
  EXPECT_EQ(faults(), "");
}

}  // namespace
