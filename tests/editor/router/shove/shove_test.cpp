/*
 * Checks how tracks, vias, parts and jumpers make room for a new path, and what has to stay where
 * it is. A test draws a board and maps it, then either proposes a whole path and has ShovePath fit
 * it in, or calls MzPush for a single spot. The changes land in the open edit level, where
 * latestConn, places and AltGetMax read them back. The proposal in curConn and the goal in MzGoal
 * are shared state, so a proposal has to come before the push or shove that uses it. In most cases
 * faults() then confirms that the board still keeps its clearances.
 */
#include "editor/router/shove/shove.h"

#include <random>

#include "editor/router/routing_window.h"
#include "editor/router/shove/push.h"
#include "editor/router/tidy/tidy.h"
#include "platform/keys.h"
#include "support/mapped_board.h"

namespace {

class Shoving : public MappedBoard {
 protected:
  // Adjustments to the proposal have to be made between propose() and ShovePath(), so tests that
  // need arcs, locks or other flags make the two calls themselves.
  bool shove(int id, const Way& way) {
    propose(id, way);
    return ShovePath(&curConn);
  }
  /// Pushes for a track of the goal at one point.
  bool push(int goal, Step at, int dir) {
    // A path of no length at the spot makes the connection the goal, whose object the sweep below
    // then names.
    propose(goal, {at, at});
    Shove state;
    const Point p = place(at);
    // The sweep has equal ends, p.y twice, and so covers a single point. MzPush answers 0 on
    // success, which is turned into true here.
    return MzPush(state, {{1}, p.x, p.y, p.y, kWidth / 2, dir, kTrackClass, MzGoal.objIndex}) == 0;
  }
  static bool isOnGrid(int id) {
    return std::ranges::all_of(places(id), [](Point p) { return isOnStep(p); });
  }
};

// Runs the same layout twice, upright and with x and y exchanged and moved by 50, so that both
// directions are covered. For instance (30.5, 14) becomes (64, 80.5).
TEST_F(Shoving, AThirdTrackPassesBetweenTwoNeighbours) {
  for (const bool level : {false, true}) {
    const auto at = [&](double x, double y) { return level ? Step{y + 50, x + 50} : Step{x, y}; };
    route({at(20, 10), at(20, 20), at(30, 20), at(30, 40), at(20, 40), at(20, 50)});
    route({at(41, 10), at(41, 20), at(31, 20), at(31, 40), at(41, 40), at(41, 50)});
    unrouted(at(28, 14), at(33, 46));
  }
  map();
  EXPECT_TRUE(shove(3, {{28, 14}, {30.5, 14}, {30.5, 46}, {33, 46}}));
  EXPECT_TRUE(shove(6, {{64, 78}, {64, 80.5}, {96, 80.5}, {96, 83}}));
  EXPECT_EQ(faults(), "");
  // The path was proposed at 30.5, midway between the tracks at 30 and 31. Passing isOnGrid means
  // that it, too, has ended on a whole step.
  for (int id = 1; id <= 6; ++id) EXPECT_TRUE(isRouted(id) && isOnGrid(id)) << id;
}

// One case: how many tracks lie side by side, the level set in MzGoal, and whether the push is
// expected to succeed.
struct Pack {
  int shoveLevel, tracks;
  bool moves;
};
// GoogleTest finds this function through the namespace of Pack and uses it to name the case in its
// messages.
void PrintTo(const Pack& pack, std::ostream* out) {
  *out << pack.tracks << " tracks at level " << pack.shoveLevel;
}
class PackedTracks : public Shoving, public testing::WithParamInterface<Pack> {};
// Each level is tried on both sides of its limit: at 100 five tracks still move and six do not.
INSTANTIATE_TEST_SUITE_P(Levels, PackedTracks,
                         testing::Values(Pack{100, 5, true}, Pack{100, 6, false},
                                         Pack{200, 11, true}, Pack{200, 12, false},
                                         Pack{300, 23, true}, Pack{300, 24, false}));

TEST_P(PackedTracks, MoveAsDeepAsTheLevelAllows) {
  const int goal = unrouted({10, 10}, {10, 110});
  // Tracks one step apart have no slack between them, so moving the first means moving the whole
  // pack.
  for (int k = 0; k < GetParam().tracks; ++k) route({{20.0 + k, 8}, {20.0 + k, 112}});
  map();
  MzGoal.shoveLevel = GetParam().shoveLevel;
  EXPECT_EQ(push(goal, {20, 60}, +1), GetParam().moves);
  // A push works entirely or not at all: when it fails, no track may be left in the edit level,
  // not even those that had already made room.
  EXPECT_EQ(AltGetMax(), GetParam().moves ? GetParam().tracks : 0);
  EXPECT_EQ(faults(), "");
}

TEST_F(Shoving, DiagonalsViasAndOpenEndsGiveWay) {
  const int goal = unrouted({10, 10}, {10, 110});
  const int diagonal = route({{30, 10}, {50, 30}});
  const int withVia = route({{40, 40}, {40, 50, 2, kVia}, {60, 50}});
  const int open = route({{60, 70}, {40, 70, 0}, {20, 90}});
  map();
  EXPECT_TRUE(push(goal, {40, 21}, +1));
  // The diagonal passes through (40, 20), right beside the pushed spot at (40, 21). It gets a
  // notch by way of (41, 20) and rejoins its old line at (41, 21).
  EXPECT_EQ(places(diagonal), places({{30, 10}, {40, 20}, {41, 20}, {41, 21}, {50, 30}}));
  EXPECT_TRUE(push(goal, {39, 50}, +1));
  EXPECT_EQ(placeOf(*std::ranges::find(cornersOf(latestConn(withVia)), kVia, &DbCrn::via)),
            place({41, 50}));
  EXPECT_TRUE(push(goal, {39.5, 70}, +1));
  // The track ends at (40, 70), where a gap begins. Its open end is pushed back to 41, and the gap
  // to (20, 90) simply becomes longer.
  EXPECT_EQ(places(open), places({{60, 70}, {41, 70}, {20, 90}}));
  EXPECT_EQ(faults(), "");
}

/// The via has no pad on the third layer, but its hole leads through.
TEST_F(Shoving, AViaKeepsItsHoleOffTracksOfLayersWithoutItsPad) {
  constexpr int kInner = 3, kDrill = 4;
  for (const auto& [layer, flag] : {std::pair{kInner, kLayerRouting}, {kDrill, kLayerDrill}}) {
    DbLev record = *LevGetPtr(layer);
    record.flags = flag, LevPut(layer, &record);
  }
  strategy.layerUse[kInner] = 1;
  strategy.layerCost[kInner] = strategy.layerDirection[kInner] = 50;
  DbThru via = *ThruGetPtr(kVia);
  // Empties the via's pad on the inner layer, so that the hole is what remains there to keep clear
  // of the locked track.
  via.level[kInner] = {}, ThruPut(kVia, &via);

  const int goal = unrouted({10, 10}, {10, 110});
  const int withVia = route({{40, 40}, {40, 50, 2, kVia}, {60, 50}});
  const int inner = route({{42, 20, kInner}, {42, 80}});
  lock(inner);
  map();
  // To give way, the via would have to move from 40 towards the inner track at x = 42, which is
  // locked. The push therefore fails and the via stays at 40.
  EXPECT_FALSE(push(goal, {39, 50}, +1)) << "the via stands on the track";
  EXPECT_EQ(placeOf(*std::ranges::find(cornersOf(latestConn(withVia)), kVia, &DbCrn::via)),
            place({40, 50}));
}

// Two connections of one net share a via at the same place. If it moved with one of them alone,
// the other would lose its contact, so a lock on either has to hold both. The three cases lie 30
// steps apart on one board and do not disturb each other.
TEST_F(Shoving, AViaOfTwoConnectionsMovesWithBothOrNotAtAll) {
  const struct {
    double y;
    int locked;  ///< which of the two; -1: neither
  } cases[] = {{20, -1}, {50, 0}, {80, 1}};
  const int goal = unrouted({10, 10}, {10, 110});
  std::vector<std::array<int, 2>> pairs;
  for (const auto& [y, locked] : cases) {
    const std::string net = "S" + std::to_string(pairs.size());
    const Way below = {{40, y - 9}, {40, y, 2, kVia}, {60, y}};
    const Way above = {{40, y + 9}, {40, y, 2, kVia}, {55, y + 15}};
    pairs.push_back({route(pad(below[0]), pad(below[2]), below, net),
                     route(pad(above[0]), pad(above[2]), above, net)});
    if (locked >= 0) lock(pairs.back()[locked]);
  }
  map();
  for (size_t i = 0; i < pairs.size(); ++i) {
    const auto& [y, locked] = cases[i];
    EXPECT_EQ(push(goal, {39, y}, +1), locked < 0) << i;
    for (const int id : pairs[i]) {
      const auto via = std::ranges::find(cornersOf(latestConn(id)), kVia, &DbCrn::via);
      EXPECT_EQ(placeOf(*via), place({locked < 0 ? 41.0 : 40.0, y})) << i;
    }
  }
}

// A pad two steps to the right stops the track from moving over a little. It goes round instead,
// changing from x = 30 to 34 between y = 38 and 42, and returns to its old line beyond the pad.
TEST_F(Shoving, ATrackJumpsThePadThatStopsIt) {
  const int goal = unrouted({10, 10}, {10, 110});
  const int track = route({{30, 20}, {30, 60}});
  pad({32, 40}, kBigPad);
  map();
  EXPECT_TRUE(push(goal, {30, 40}, +1));
  EXPECT_EQ(places(track), places({{30, 20}, {30, 38}, {34, 38}, {34, 42}, {30, 42}, {30, 60}}));
}

TEST_F(Shoving, LockedCopperStaysAndItsLaneIsClosed) {
  lock(route({{30, 20}, {30, 40}}));
  lock(route({{31, 20}, {31, 40}}));
  const int goal = unrouted({28, 14}, {33, 46});
  map();
  EXPECT_FALSE(shove(goal, {{28, 14}, {30.5, 14}, {30.5, 46}, {33, 46}}));
  EXPECT_EQ(AltGetMax(), 0);
  // Marking the lane as too tight is what lets a later search look for another way instead of
  // proposing the same one.
  EXPECT_EQ(MazeCellGet(cellOf(place({30.5, 30})), 1) & kCellCodeMask, kCellTooTight);
  EXPECT_EQ(shoveRetryRecords().size(), 1u);
  EXPECT_TRUE(shoveGuardedPaths().empty());
}

// The middle between 28.3 and 32.3 is 30.3, while the path is proposed at 30.5. The result lies
// off the grid, so the test asks for clearances and not for isOnGrid.
TEST_F(Shoving, ATrackFindsTheMiddleBetweenTwoPadsOffTheGrid) {
  pad({28.3, 30}, kBigPad);
  pad({32.3, 30}, kBigPad);
  const int goal = unrouted({28, 14}, {33, 46});
  map();
  ASSERT_TRUE(shove(goal, {{28, 14}, {30.5, 14}, {30.5, 46}, {33, 46}}));
  EXPECT_EQ(faults(), "");
}

// The via is proposed at (30.5, 30.5), half a step from a track on layer 1 at x = 31 and from one
// on layer 2 at y = 31. It has to end on whole steps, with the pad at the lower left limiting how
// far it can retreat.
TEST_F(Shoving, AViaPushesOnBothLayersAndEndsOnTheViaGrid) {
  changeHeader([](dbView& header) { header.viaGrid = kGrid; });
  route({{31, 10}, {31, 50}});
  route({{10, 31, 2}, {50, 31}});
  pad({28.2, 28.9}, kBigPad);
  const int goal = unrouted({29, 14}, {46, 29});
  map();
  ASSERT_TRUE(shove(goal, {{29, 14}, {30.5, 14}, {30.5, 30.5, 2, kVia}, {46, 30.5, 2}, {46, 29}}));
  EXPECT_EQ(faults(), "");
  EXPECT_TRUE(isRouted(goal) && isOnGrid(goal));
}

// The proposed track runs on layer 1 and ends in a gap behind the via, so the via alone conflicts
// with the track on layer 2. Being locked, it must not be drawn to the via grid; the other track
// has to move.
TEST_F(Shoving, ALockedViaIsClearedWhereItStandsAlsoOffTheViaGrid) {
  changeHeader([](dbView& header) { header.viaGrid = kGrid; });
  route({{31, 10, 2}, {31, 50}});
  const int goal = unrouted({20, 30.3}, {30.3, 70});
  map();
  propose(goal, {{20, 30.3}, {30.3, 30.3, 0, kVia}, {30.3, 70}});
  curConn.corner[1].flags = kCornerLocked;
  ASSERT_TRUE(ShovePath(&curConn));
  EXPECT_EQ(placeOf(*std::ranges::find(cornersOf(latestConn(goal)), kVia, &DbCrn::via)),
            place({30.3, 30.3}));
  EXPECT_EQ(faults(), "");
}

// Corner 1 is the centre of a half circle of radius 10 from (20, 20) to (20, 40), which bulges to
// (30, 30). The track at x = 30 touches it there and has to bend. The one at x = 24 stays about 8
// or less from the centre, inside the curve, and must keep its two corners.
TEST_F(Shoving, AnArcMakesRoomAlongItsCurveButIsNeverPushed) {
  const int grazing = route({{30, 10}, {30, 50}}), onRadius = route({{24, 23}, {24, 32}});
  const int goal = unrouted({20, 20}, {20, 40}), other = unrouted({60, 20}, {60, 40});
  map();
  propose(goal, {{20, 20}, {20, 30}, {20, 40}});
  curConn.corner[1].flags = kCornerArc | kCornerCounterClockwise;
  ASSERT_TRUE(ShovePath(&curConn));
  EXPECT_TRUE(CheckConnSpan({routingWindow}, goal, &latestConn(goal), 0, 2));
  EXPECT_GT(places(grazing).size(), 2u);
  EXPECT_EQ(places(onRadius).size(), 2u);
  EXPECT_FALSE(push(other, {29.5, 30}, +1));
}

// The key is latched before the shove, which must then fail without changing anything. Once the
// key states are cleared, the same shove succeeds. The second round shows that an interruption
// leaves nothing behind, and the Trial of each round puts the track back.
TEST_F(Shoving, EscapeStopsItAndSoDoesTheNext) {
  route({{40, 20}, {30.5, 20}, {30.5, 40}, {40, 40}});
  const int goal = unrouted({30, 10}, {30, 50});
  map();
  for (int run = 0; run < 2; ++run) {
    const Trial trial;
    platform::latchKeyPress(platform::VK_ESCAPE);
    AskInterrupt();
    EXPECT_FALSE(shove(goal, {{30, 10}, {30, 50}}));
    EXPECT_EQ(AltGetMax(), 0);
    UClearKeyStates();
    EXPECT_TRUE(shove(goal, {{30, 10}, {30, 50}}));
  }
}

// The victim lies between two locked tracks, so it cannot be pushed, and ripping is switched on.
// Flags of the connection or its net must nevertheless protect it.
TEST_F(Shoving, WhatMustNotBeRippedUpStays) {
  lock(route({{29, 20}, {29, 40}}));
  lock(route({{31, 20}, {31, 40}}));
  const int victim = route({{20, 12}, {20, 17}, {30, 17}, {30, 43}, {20, 43}, {20, 48}});
  const int goal = unrouted({34, 14}, {34, 46});
  map();
  MzGoal.ripFail = 1;
  // The Trial discards what the shove did, so each flag is tried on the same board.
  const auto isSpared = [&] {
    const Trial trial;
    return !shove(goal, {{34, 14}, {30.5, 14}, {30.5, 46}, {34, 46}}) && isRouted(victim);
  };
  for (const int flag : {kConnNoRipUp, kConnNoShove}) {
    ConnGetPtr(victim)->flags = int16_t(flag);
    EXPECT_TRUE(isSpared()) << flag;
  }
  // Clears the connection's own flags, so that the next check rests on the flag of the net alone.
  ConnGetPtr(victim)->flags = 0;
  NetGetPtr(latestConn(victim).net)->flags |= kNetPlaneLayers;
  EXPECT_TRUE(isSpared());
  EXPECT_EQ(MzGoal.hopCount, 0);
  EXPECT_TRUE(shoveRetryRecords().empty());
}

// Same layout as in the test before, but nothing protects the victim: it is ripped to let the goal
// through and recorded as a hop.
TEST_F(Shoving, WhatCannotBePushedIsRippedAndRoutedAgain) {
  lock(route({{29, 20}, {29, 40}}));
  lock(route({{31, 20}, {31, 40}}));
  const int victim = route({{20, 12}, {20, 17}, {30, 17}, {30, 43}, {20, 43}, {20, 48}});
  const int goal = unrouted({34, 14}, {34, 46});
  map();
  MzGoal.ripFail = 1;
  ASSERT_TRUE(shove(goal, {{34, 14}, {30.5, 14}, {30.5, 46}, {34, 46}}));
  ASSERT_EQ(MzGoal.hopCount, 1);
  EXPECT_FALSE(isRouted(victim));
  // The hop is routed with the shadow swapped in, and the swap is undone afterwards. HopAttempt
  // has to hand the goal back, which the check of connIndex confirms.
  MazeSwap(1);
  EXPECT_TRUE(HopAttempt(1, 0));
  MazeSwap(0);
  EXPECT_TRUE(isRouted(victim));
  EXPECT_EQ(MzGoal.connIndex, goal);
  EXPECT_EQ(faults(), "");
}

// Entries count from 1 and corners from 0, hence entry - 1. The second rip has to build on the
// result of the first; starting from the mapped track instead would bring the first segment back.
TEST_F(Shoving, TwoHopsOverOneConnectionRipBothSegments) {
  const int victim = route({{20, 20}, {30, 20}, {30, 30}, {40, 30}});
  map();
  MzGoal.hopCount = 2;
  for (const int entry : {1, 2}) {
    MzGoal.hopObj[entry] = int16_t(UrObjFindConn(victim));
    MzGoal.hopCrn[entry] = int16_t(entry - 1);
    ASSERT_TRUE(hopRip(entry));
  }
  EXPECT_EQ(std::ranges::count(segmentsOf(latestConn(victim)), 0, &DbCrn::layer), 2);
}

// The flag in the board header is not enough: the first push fails, and the second succeeds once
// the state allows parts to be pushed as well. The part moves by one step of its placement grid,
// and the end of its track follows from 30 to 31.
TEST_F(Shoving, AComponentMovesOnlyWhereTheBoardAllowsIt) {
  changeHeader([](dbView& header) {
    header.flags |= kBoardPushParts;
    header.placementGridX = kGrid;
  });
  lock(route({{29, 20}, {29, 40}}));
  const PadOf inTheWay = pad({30, 30});
  const int dragged = route(inTheWay, pad({50, 30}), {{30, 30}, {50, 30}}, "D");
  const int goal = unrouted({30, 14}, {30, 46});
  map();
  routerSwitches.rtFlags = kRtNoJumps;
  propose(goal, {{30, 14}, {30, 46}});
  Shove state;
  const Sweep sweep{{1},        30 * kGrid, 30 * kGrid,  30 * kGrid,
                    kWidth / 2, +1,         kTrackClass, MzGoal.objIndex};
  EXPECT_NE(MzPush(state, sweep), 0);
  state.compPushEnabled = true;
  MzPush(state, sweep);
  EXPECT_EQ(places(dragged), places({{31, 30}, {50, 30}}));
  EXPECT_TRUE(isFree({1}, place({30, 14}), place({30, 46}), kWidth / 2, MzGoal.objIndex));
}

// The proposed wire on the jumper layer has a bend and runs 2 up and 12 across. Afterwards there
// must be one straight segment, 10 steps long, the length that the rule for layer 2 allows.
TEST_F(Shoving, AJumperBecomesStraightAndOfAnAllowedLength) {
  DbLev layer = *LevGetPtr(2);
  layer.flags = kLayerJumper;
  LevPut(2, &layer);
  const DbAttr length{kAttrJumperLength, kKindLayer, 0, 0, 2, 1, 0, 0, 10 * kGrid, {}};
  AttrPut(&length);
  const int goal = unrouted({20, 20}, {50, 40});
  map();
  ASSERT_TRUE(shove(
      goal, {{20, 20}, {30, 20, 2, kVia}, {30, 22, 2}, {42, 22, 1, kVia}, {42, 40}, {50, 40}}));
  const auto corners = cornersOf(latestConn(goal));
  ASSERT_EQ(std::ranges::count(corners, 2, &DbCrn::layer), 1);
  const auto wire = std::ranges::find(corners, 2, &DbCrn::layer);
  EXPECT_EQ(wayBetween(placeOf(wire[0]), placeOf(wire[1])), place({10, 0}));
  EXPECT_EQ(faults(), "");
}

// Only the lower end of the wire is pushed, yet both ends must move from x = 30 to 31, or the wire
// would no longer be upright.
TEST_F(Shoving, AJumperIsPushedAsAWhole) {
  DbLev layer = *LevGetPtr(2);
  layer.flags = kLayerJumper;
  LevPut(2, &layer);
  const int goal = unrouted({10, 10}, {10, 110});
  const int id = route({{40, 20}, {30, 20, 2, kVia}, {30, 30, 1, kVia}, {40, 30}});
  map();
  EXPECT_TRUE(push(goal, {29, 20}, +1));
  EXPECT_EQ(places(id), places({{40, 20}, {31, 20}, {31, 30}, {40, 30}}));
  EXPECT_EQ(faults(), "");
}

class CrowdedBoard : public Shoving, public testing::WithParamInterface<int> {};
INSTANTIATE_TEST_SUITE_P(Seeds, CrowdedBoard, testing::Values(6, 14, 18, 40));

/// Whatever the wave finds: a shove that succeeds, and the tidying after it, leave a legal board.
TEST_P(CrowdedBoard, StaysLegal) {
  constexpr int kConnections = 45;
  strategy.flags = kStrategyDiagonals | kStrategyChamfers;
  strategy.hopCost[0] = 100;
  strategy.layerDirection[1] = 80;
  strategy.layerDirection[2] = 20;
  std::vector<Step> spots;
  // Integer division splits k into column and row: k = 13 gives (24, 24), and k = 143 the far
  // corner at (64, 64).
  for (int k = 0; k < 144; ++k) spots.push_back({20.0 + k % 12 * 4, 20.0 + k / 12 * 4});
  std::mt19937 random(GetParam());
  // Shuffles by hand, since the standard fixes the numbers mt19937 delivers but not how
  // std::shuffle uses them. That way a seed stands for the same board everywhere.
  for (size_t k = spots.size() - 1; k > 0; --k) std::swap(spots[k], spots[random() % k]);
  for (int k = 0; k < kConnections; ++k) unrouted(spots[2 * k], spots[2 * k + 1]);
  map();

  int routed = 0;
  for (int id = 1; id <= kConnections; ++id) {
    // The two zero corners are placeholders that serve to make id the goal; PathFind writes the
    // real path into curConn.
    propose(id, {{0, 0}, {0, 0}});
    MzGoal.ripBack = MzGoal.viaSeeding = 1;
    MazeReset(1, 1);
    ViaReset();
    ASSERT_TRUE(PrepConn(&curConn));
    // A path that cannot be shoved in is followed by another search, up to ten times. MazeReset in
    // the loop header clears the marks of the last wave first.
    for (int attempt = 0; attempt < 10 && !isRouted(id); ++attempt, MazeReset(0, 0)) {
      WaveReset();
      if (!seedExits() || !mzExpand(kToTheEnd) || !PathFind(&curConn)) break;
      // Each path is tried in an edit of its own, which is dropped at the end of the loop body
      // unless keep() was called, so a failed shove leaves nothing for the next one.
      Trial trial;
      if (pathAttachEnds(&curConn) && ShovePath(&curConn)) trial.keep();
    }
    routed += isRouted(id);
    // Checking before and after StraightenAlt tells which of the two steps broke a clearance, and
    // stopping at once names the connection.
    ASSERT_EQ(faults(), "") << "after shoving " << id;
    StraightenAlt();
    ASSERT_EQ(faults(), "") << "after straightening " << id;
    // Keeps the changes for this connection and opens a fresh level for the next.
    AltPop(1);
    AltPush();
  }
  // In integers 45 * 9 / 10 is 40, so up to five connections may stay open; without this bound a
  // router that does nothing would pass as legal.
  EXPECT_GE(routed, kConnections * 9 / 10);
}

}  // namespace
