// The map, the search and the attempts, without a window.
#include <random>

#include "editor/router/driver/attempts.h"
#include "editor/router/driver/ranking.h"
#include "editor/router/install.h"
#include "editor/router/maze/costs.h"
#include "editor/router/maze/object_map.h"
#include "editor/router/maze/search.h"
#include "editor/router/routing_window.h"
#include "editor/router/shove/shove.h"
#include "editor/router/strategy.h"
#include "support/mapped_board.h"
#include "zibdb/corners.h"
#include "zibdb/edit_level.h"

namespace {

// Tests here draw pads and tracks with the helpers of the base class, map the board, and then look
// at cells or run attempts. The order matters: objects are looked up in the map, so whatever is
// drawn has to be there before map() runs.
class Router : public MappedBoard {
 protected:
  /// Every installation is an edit of its own, as in a run.
  void mapForRouting() {
    map();
    // Closes the edit level that map() leaves open, so that an installation during an attempt does
    // not end up nested inside it.
    AltPop(0);
  }

  struct Outcome {
    AttemptResult result = kTryAgain;
    // Counts the calls of oneAttempt(), the concluding one included: a connection that is routed
    // at once has 1, not 0.
    int steps = 0;
  };
  // Takes one connection from start to release and repeats oneAttempt() for as long as it answers
  // kTryAgain. The board must be mapped, since UrObjFindConn looks up the object that stands for
  // the connection. Whatever the result, releaseConnection() runs before the next connection can
  // be started.
  static Outcome attempt(int id) {
    MzGoal.connIndex = id;
    MzGoal.objIndex = UrObjFindConn(id);
    Outcome outcome;
    EXPECT_TRUE(startConn());
    for (; outcome.result == kTryAgain; ++outcome.steps) outcome.result = oneAttempt();
    releaseConnection();
    return outcome;
  }

  // Snapshot of a layer, row by row. Two snapshots can be compared with each other as long as the
  // map keeps its size in between.
  static std::vector<uint8_t> cellsOf(int layer) {
    std::vector<uint8_t> cells;
    for (int y = 0; y < UrState.cellsY; ++y)
      for (int x = 0; x < UrState.cellsX; ++x) cells.push_back(MazeCellGet({x, y}, layer));
    return cells;
  }
};

// With an odd grid of 1501 half a step is 750.5, which no integer coordinate can hold, so pointOf
// has to round. Both ways back must still give the same cell. The box starts at -20 steps so that
// negative coordinates, where truncating division rounds the other way, are covered too.
TEST(Cells, HoldTheirOwnPointsOnAnOddGrid) {
  UrState.grid = 1501;
  UrState.mapBox.xMin = UrState.mapBox.yMin = -20 * 1501;
  for (int i = 0; i <= 1000; ++i) {
    const Cell cell{i, 1000 - i};
    ASSERT_EQ(cellOf(pointOf(cell)), cell);
    ASSERT_EQ(nearestCell(pointOf(cell)), cell);
    ASSERT_TRUE(isOnHalfGrid(pointOf(cell)));
  }
}

TEST(Cells, SegmentsAreClippedAlsoFromFarAway) {
  // The first segment is the line x = y, which enters the box at 12 and leaves it at y = 50. Its
  // extent of 4,000,000 makes products of two differences overflow 32 bits. The second starts left
  // of the box and climbs 170 over 30: at x = 12 it is already at y = 98, above the upper edge of
  // 50, so it misses although its bounding box overlaps.
  Cell a{-2'000'000, -2'000'000}, b{2'000'000, 2'000'000}, c{0, 30}, d{30, 200};
  ASSERT_TRUE(mzClipSeg(a, b, {{12, 12}, {100, 50}}));
  EXPECT_EQ(a, (Cell{12, 12}));
  EXPECT_EQ(b, (Cell{50, 50}));
  EXPECT_FALSE(mzClipSeg(c, d, {{12, 12}, {100, 50}}));
}

// Pads off the grid may lie between cell centres, so rounding could leave a cell free that in
// truth touches copper. Each cell within four of the pad's centre must either keep a gap to the
// copper or carry a code other than zero.
TEST_F(Router, NoFreeCellLiesOnAPadOffTheGrid) {
  const std::pair<Step, int> pads[] = {{{30.27, 30.31}, kBigPad}, {{40.24, 30.26}, kSmallPad}};
  for (const auto& [at, padstack] : pads) pad(at, padstack);
  map();
  // Pads get the ids 1 and 2 in the order in which they were placed, hence the index id - 1 into
  // the list.
  for (int id = 1; id <= 2; ++id) {
    const Figure copper = *Figure::pad(id, 1, 1);
    const Cell centre = nearestCell(place(pads[id - 1].first));
    EXPECT_NE(MazeCellGet(centre, 1), kCellFree) << "even one that covers no cell is seen";
    for (int y = centre.y - 4; y <= centre.y + 4; ++y)
      for (int x = centre.x - 4; x <= centre.x + 4; ++x)
        EXPECT_TRUE(gap(Figure::disc(pointOf({x, y})), copper) > 0 || MazeCellGet({x, y}, 1));
  }
}

// Seven tracks of different nets bend at the same point, so one block of the map has to list seven
// objects at once.
TEST_F(Router, ASquareLosesNoneOfManyNets) {
  std::vector<int> ids;
  for (int i = 0; i < 7; ++i)
    ids.push_back(route({{20.0 + 2 * i, 20}, {50, 50}, {80.0 + 2 * i, 50}}));
  map();
  // Takes the second connection out of the map again. The comparison below is of whole lists, so
  // the six others must remain, in the order in which they were entered.
  mapConnection(ConnGetPtr(ids[1]), UrObjFindConn(ids[1]), 1);
  ObjList there;
  ObjMapGetBlock(place({50, 50}), 1, there);
  ObjList expected;
  for (const int id : ids)
    if (id != ids[1]) expected.push_back(int16_t(UrObjFindConn(id)));
  EXPECT_EQ(there, expected);
}

// On a layer that runs vertically the horizontal part of the track lies across the way and may be
// ripped, while the vertical part counts as plain copper. Two cells make one grid step: {61, 60}
// is the point (30.5, 30) on the first part, {80, 91} is (40, 45.5) on the second.
TEST_F(Router, OnlyTracksAcrossTheirLayersWayMayBeCrossed) {
  strategy.layerDirection[1] = 20;  // vertical
  route({{20, 30}, {40, 30}, {40, 60}});
  map();
  MazeReset(0, 1);
  EXPECT_EQ(MazeCellGet({61, 60}, 1), kCellRippable);
  EXPECT_EQ(MazeCellGet({80, 91}, 1) & kCellCodeMask, kCellCopper);
  // While a hop is being routed, the same horizontal part turns into copper, so a ripped track
  // cannot rip further ones in its turn.
  MzGoal.inHop = 1;
  MazeReset(0, 0);
  EXPECT_EQ(MazeCellGet({61, 60}, 1) & kCellCodeMask, kCellCopper) << "a hop makes no hops";
}

// A search leaves its marks in the cells, and the reset has to bring back exactly what was there
// before. The first round works on the map itself, the other two go through the shadow; the second
// of these shows that the shadow can be used again after its own reset.
TEST_F(Router, ResetsAndTheShadowForgetNoCell) {
  const int id = unrouted({20, 20}, {90, 70});
  route({{50, 10}, {50, 100}});
  mapForRouting();
  MzGoal.connIndex = id;
  MzGoal.objIndex = UrObjFindConn(id);
  ASSERT_TRUE(startConn());
  MazeReset(0, 0);
  const std::vector<uint8_t> before = cellsOf(1);
  for (const bool throughShadow : {false, true, true}) {
    if (throughShadow) MazeSwap(1);
    WaveReset();
    ASSERT_TRUE(seedExits() && mzExpand(kToTheEnd));
    // Without a wave that changed some cells, the comparison after the reset would prove nothing.
    ASSERT_NE(cellsOf(1), before);
    if (throughShadow) {
      // The shadow is reset while it is still swapped in; after MazeSwap(0) the next reset works
      // on the ordinary map.
      MazeReset(1, 1);
      MazeSwap(0);
    }
    MazeReset(0, 0);
    EXPECT_EQ(cellsOf(1), before);
  }
}

// With layer 2 shut, the two tracks at y = 50 and 51 leave no lane between them, and the third has
// to push them apart.
TEST_F(Router, AThirdTrackFindsRoomBetweenTwo) {
  strategy.layerUse[2] = 0;
  route({{20, 45}, {30, 45}, {30, 50}, {70, 50}, {70, 45}, {80, 45}});
  route({{20, 56}, {30, 56}, {30, 51}, {70, 51}, {70, 56}, {80, 56}});
  const int third = unrouted({25, 50}, {75, 51});
  mapForRouting();
  EXPECT_EQ(attempt(third).result, kRouted);
  EXPECT_EQ(faults(), "");
  // The middle between the tracks is 50500, so corners may lie from y = 49 to y = 52. A way round
  // the outside, past the tracks' ends at 45 or 56, would fail here.
  for (const Point corner : places(third)) EXPECT_LE(std::abs(corner.y - 50500), 1500);
}

// The locked square from 46 to 54 surrounds the pad on the one layer in use, so no path exists and
// nothing may be ripped to make one. The attempts must end after two steps with the wall's corners
// unchanged.
TEST_F(Router, GivesUpOnAWalledInPadAndLeavesTheCopper) {
  const int walled = unrouted({50, 50}, {90, 90});
  strategy.layerUse[2] = 0;
  const int wall = route({{46, 46}, {54, 46}, {54, 54}, {46, 54}, {46, 46}, {40, 46}});
  lock(wall);
  const std::vector<Point> before = places(wall);
  mapForRouting();
  const Outcome outcome = attempt(walled);
  EXPECT_EQ(outcome.result, kAttemptsUsedUp);
  EXPECT_EQ(outcome.steps, 2);
  EXPECT_FALSE(isRouted(walled));
  EXPECT_EQ(places(wall), before);
}

// The net may use layer 1 only, while the pad in the middle has its copper on layer 2. The first
// connection therefore cannot end at that pad and runs on to the right one at (70, 50), which its
// places show afterwards.
TEST_F(Router, PassesAPadOnAClosedLayerByOnItsWayToTheRestOfTheNet) {
  definePadstack(kBigPad, 1200, 2);
  const PadOf left = pad({30, 50}), below = pad({50, 50}, kBigPad), right = pad({70, 50});
  const int first = route(left, below, {{30, 50, 0}, {50, 50}}, "N");
  const int second = route(below, right, {{50, 50, 0}, {70, 50}}, "N");
  NetGetPtr(ConnGetPtr(first)->net)->routeLayers = 1;
  mapForRouting();
  EXPECT_EQ(attempt(first).result, kRouted);
  EXPECT_EQ(places(first), places({{30, 50}, {70, 50}}));
  MzGoal.connIndex = second;
  MzGoal.objIndex = UrObjFindConn(second);
  // Since the first connection now joins left and right directly, the second finds no further part
  // of the net to reach, and its start is refused.
  EXPECT_FALSE(startConn()) << "nothing else hangs on that pad";
}

// A hole without plating does not join the layers, so the second track has to meet the first on
// layer 2, although the strategy gives that layer a cost of 80. The layer of a corner is that of
// the segment leaving it, so corner 0 shows the layer at the hub.
TEST_F(Router, ReachesAPinThatIsNotPlatedOnTheLayerOfItsOtherTracks) {
  const int drill = LevCreate();
  LevGetPtr(drill)->flags = kLayerDrill;
  board.padstack(kBigPad, kShapeRound, 500, 500, drill);
  ThruGetPtr(kBigPad)->flags |= kPadstackNonPlated;
  strategy.layerCost[2] = 80;
  const PadOf hub = pad({50, 50}, kBigPad);
  route(hub, pad({20, 50}), {{50, 50, 2}, {20, 50}}, "N");
  const int second = route(hub, pad({80, 50}), {{50, 50, 0}, {80, 50}}, "N");
  mapForRouting();
  EXPECT_EQ(attempt(second).result, kRouted);
  EXPECT_EQ(ConnGetPtr(second)->corner[0].layer, 2);
}

// Pads 300 wide stand 1300 apart, which leaves 1000 between neighbours. The part is turned by half
// a quarter, 45 degrees, and stands off the grid, so the way out of its middle pin, number 3 of 5,
// follows neither the grid nor an axis.
TEST_F(Router, LeavesAFinePitchPartThatStandsAtAnAngle) {
  board.padstack(kBigPad, kShapeRectangle, 2000, 300, 1);
  PlacedPart part = board.component("U1", place({50.13, 50.29}));
  for (int pin = 0; pin < 5; ++pin) part.pad({0, 1300 * pin}, kBigPad);
  DbComp record = *CompGetPtr(part);
  record.rotation = kQuarterTurn / 2;
  CompPut(part, &record);
  const int id = board.connect({part, 3}, pad({80, 55}));
  ConnGetPtr(id)->corner[0].width = kWidth;
  mapForRouting();
  EXPECT_EQ(attempt(id).result, kRouted);
  // Checks the connection from its first to its last corner, including the piece that leaves the
  // pad at an angle.
  EXPECT_TRUE(CheckConnSpan({routingWindow}, id, ConnGetPtr(id), 0, lastCorner(*ConnGetPtr(id))));
}

// Sixty of the 144 spots, 4 steps apart, are joined in pairs. As the spots are distinct after
// shuffling, no pad is used twice.
TEST_F(Router, TheMapKeepsUpWithACrowdedBoard) {
  std::mt19937 random(7);
  std::vector<Step> spots;
  for (int i = 0; i < 144; ++i) spots.push_back({30.0 + 4 * (i % 12), 30.0 + 4 * (i / 12)});
  std::ranges::shuffle(spots, random);
  constexpr int kConnections = 30;
  for (int i = 0; i < kConnections; ++i) unrouted(spots[2 * i], spots[2 * i + 1]);
  strategy.layerDirection[1] = 70, strategy.layerDirection[2] = 30;
  mapForRouting();
  for (int id = 1; id <= kConnections; ++id) EXPECT_EQ(attempt(id).result, kRouted) << id;
  EXPECT_EQ(faults(), "");

  ObjList there;
  for (int id = 1; id <= kConnections; ++id) {
    for (const DbCrn& corner : segmentsOf(*ConnGetPtr(id))) {
      ObjMapGetBlock(placeOf(corner), corner.layer, there);
      // A count of 0 would mean that an installation or a push forgot to enter the track, a count
      // of 2 that it left an old entry behind.
      EXPECT_EQ(std::ranges::count(there, UrObjFindConn(id)), 1);
    }
  }
}

// Runs 500 random edits on one map, then rebuilds the map from the board and compares. An open
// connection is attempted, a complete one loses a segment, so the board keeps changing to the end.
TEST_F(Router, TheMapHoldsWhatAFreshOneWouldAfterInstallsRipsAndDiscards) {
  std::mt19937 random(11);
  std::vector<Step> spots;
  for (int i = 0; i < 100; ++i) spots.push_back({40.3 + 3 * (i % 10), 40.0 + 3 * (i / 10)});
  std::ranges::shuffle(spots, random);
  constexpr int kConnections = 24;
  for (int i = 0; i < kConnections; ++i) unrouted(spots[2 * i], spots[2 * i + 1]);
  strategy.layerDirection[1] = 70, strategy.layerDirection[2] = 30;
  strategy.searchLimit[0] = 70, strategy.iterate[0] = 4;
  mapForRouting();
  for (int step = 0; step < 500; ++step) {
    const int id = 1 + int(random() % kConnections);
    if (!isRouted(id)) {
      attempt(id);
      continue;
    }
    MzGoal.objIndex = 0;
    EditLevel level;
    DbConn ripped;
    ConnGet(id, &ripped);
    // lastCorner is the index of the final corner, so the remainder picks a corner that starts a
    // segment. Layer 0 turns that segment into a gap.
    ripped.corner[random() % lastCorner(ripped)].layer = 0;
    replaceConnection(UrObjFindConn(id), &ripped);
    // About half the rips are kept and the rest undone, since taking a change back must restore
    // the map just as entering it does.
    random() % 2 ? level.keep() : MapAltUndo();
  }
  EXPECT_EQ(faults(), "");

  const auto forCells = [](auto visit) {
    for (const int layer : {1, 2})
      for (int y = 0; y < UrState.cellsY; ++y)
        for (int x = 0; x < UrState.cellsX; ++x) visit(Cell{x, y}, layer);
  };
  const auto contents = [&] {
    std::vector<std::pair<bool, ObjList>> all;
    forCells([&](Cell cell, int layer) {
      auto& [isCopper, entries] = all.emplace_back();
      isCopper = MazeCellGet(cell, layer) & kCellCopperMask;
      ObjMapGetBlock(pointOf(cell), layer, entries);
      // The order inside a block depends on the history of the edits, and std::ranges::includes
      // below needs sorted ranges.
      std::ranges::sort(entries);
    });
    return all;
  };
  const auto kept = contents();
  // The old contents have to be read before this point, as MapAll() builds the map anew. Both
  // lists are filled in the same order of cells, so equal indexes mean equal cells.
  ASSERT_EQ(MapAll(), 1);
  const auto fresh = contents();
  int lostCells = 0, lostEntries = 0;
  for (size_t i = 0; i < fresh.size(); ++i) {
    lostCells += fresh[i].first && !kept[i].first;
    // Only losses count. If the fresh map lists {3, 7}, a kept {3, 5, 7} passes, while {3, 5} adds
    // one lost entry.
    lostEntries += !std::ranges::includes(kept[i].second, fresh[i].second);
  }
  EXPECT_EQ(lostCells, 0);
  EXPECT_EQ(lostEntries, 0);
}

// The connection has a gap at either end and a locked piece in the middle, so it takes two
// attempts to complete it.
TEST_F(Router, ALockedPieceBetweenTwoGapsStays) {
  const int id = route({{20, 50, 0}, {40, 70}, {60, 70, 0}, {80, 50}});
  for (const int corner : {1, 2}) ConnGetPtr(id)->corner[corner].flags |= kCornerLocked;
  mapForRouting();
  for (int gap = 0; gap < 2; ++gap) EXPECT_EQ(attempt(id).result, kRouted);
  EXPECT_TRUE(isRouted(id));
  const std::vector<Point> corners = places(id);
  // Looks for the two locked corners as direct neighbours anywhere in the list, because the new
  // tracks may add corners before and after them.
  EXPECT_FALSE(std::ranges::search(corners, places({{40, 70}, {60, 70}})).empty());
}

// Pads stand 4 steps apart in a row at x = 50. The thin connection faces the gap between those at
// 42 and 46, the wide one that between 54 and 58. The wide track is expected to find another way,
// while each corner of the thin one stays at y = 44, straight through its gap.
TEST_F(Router, AWideTrackIsNotLedBetweenPadsThatOnlyAThinOnePasses) {
  strategy.layerUse[2] = 0;
  strategy.iterate[0] = 4;
  for (int y = 30; y <= 70; y += 4) pad({50, double(y)}, kBigPad);
  const int thin = unrouted({40, 44}, {60, 44}), wide = unrouted({40, 56}, {60, 56});
  // The width is set on the net and on the connection alike, so that the two do not disagree.
  NetGetPtr(ConnGetPtr(wide)->net)->connWidth = ConnGetPtr(wide)->corner[0].width = 2 * kWidth;
  mapForRouting();
  EXPECT_EQ(attempt(wide).result, kRouted);
  EXPECT_EQ(attempt(thin).result, kRouted);
  for (const Point corner : places(thin)) EXPECT_EQ(corner.y, 44 * kGrid);
}

// Two pads close to each other shut the space between them for a track, but cells elsewhere around
// them must not be shut along with it.
TEST_F(Router, OnlyTheGapBetweenTwoNarrowPadsIsClosed) {
  board.padstack(kBigPad, kShapeRectangle, 6000, 400, 1);
  pad({50, 52}, kBigPad);
  pad({47.5, 50.5});
  unrouted({20, 20}, {30, 20});
  map();
  const Figure wide = *Figure::pad(1, 1, 1), small = *Figure::pad(2, 1, 1);
  int closed = 0;
  for (int y = 90; y <= 110; ++y) {
    for (int x = 80; x <= 120; ++x) {
      const Figure cell = Figure::disc(pointOf({x, y}));
      const double toWide = gap(cell, wide), toSmall = gap(cell, small);
      if (MazeCellGet({x, y}, 1) == kCellFree || toWide == 0 || toSmall < kGrid / 2) continue;
      // A track between the pads needs its width and a clearance on either side. A closed cell
      // where the two distances add up to that much would have had room.
      EXPECT_LT(toWide + toSmall, 2 * kClearance + kWidth) << x << ", " << y;
      ++closed;
    }
  }
  // Guards against a loop that passes because it found no closed cell at all.
  EXPECT_GT(closed, 0);
}

// Cells marked kCellFailed near pin 2 must touch its copper. The pad measures 1200 by 2600 around
// (54.1, 50.1) and the cells looked at cover x from 50 to 58, so a mark that strays beside the pad
// would be found.
TEST_F(Router, AClosedSideIsGuardedOnlyWhereThePadLies) {
  board.padstack(kBigPad, kShapeRectangle, 1200, 2600, 1);
  PlacedPart part = board.component("U1", place({50.1, 50.1}));
  for (int pin = 0; pin < 8; ++pin) part.pad({4000 * pin, 0}, kBigPad);
  const int id = route({part, 2}, pad({30, 30}), {{54.1, 50.1, 0}, {30, 30}}, "N");
  mapForRouting();
  MzGoal.connIndex = id;
  MzGoal.objIndex = UrObjFindConn(id);
  ASSERT_TRUE(startConn());
  const Figure copper = *Figure::pad(part, 2, 1);
  int guards = 0;
  for (int y = 90; y <= 110; ++y) {
    for (int x = 100; x <= 116; ++x) {
      if ((MazeCellGet({x, y}, 1) & kCellCodeMask) != kCellFailed) continue;
      EXPECT_EQ(gap(Figure::disc(pointOf({x, y})), copper), 0) << x << ", " << y;
      ++guards;
    }
  }
  EXPECT_GT(guards, 0);
}

// A locked track passes 950 to the left of the pad, whose centre is off the grid. The attempt must
// not end with the first way out that does not fit.
TEST_F(Router, APadIsLeftOnAnotherLayerWhereItsFirstWayOutIsTooTight) {
  definePadstack(kBigPad, kWidth / 4);
  const int id =
      route(pad({50.05, 50.35}, kBigPad), pad({80, 50}), {{50.05, 50.35, 0}, {80, 50}}, "N");
  lock(route({{49.1, 44}, {49.1, 54}}));
  mapForRouting();
  EXPECT_EQ(attempt(id).result, kRouted);
  EXPECT_EQ(faults(), "");
}

// Pin 1 is at the left end of the row, so its left side is open, while locked tracks at y = 47 and
// 53 and the short ones at 47.8 and 52.2 narrow the room above and below. The result has to be the
// straight line with its two corners.
TEST_F(Router, TheLastPinOfARowIsLeftSideways) {
  strategy.layerUse[2] = 0;
  board.padstack(kBigPad, kShapeRectangle, 300, 2000, 1);
  PlacedPart part = board.component("U1", place({50, 50}));
  for (int pin = 0; pin < 8; ++pin) part.pad({2000 * pin, 0}, kBigPad);
  for (const double y : {47, 53}) lock(route({{40, y}, {70, y}}));
  const int id = route({part, 1}, pad({30, 50}), {{50, 50, 0}, {30, 50}}, "N");
  for (const double y : {47.8, 52.2}) lock(route({{48, y}, {49, y}}));
  mapForRouting();
  EXPECT_EQ(attempt(id).result, kRouted);
  EXPECT_EQ(places(id), places({{50, 50}, {30, 50}}));
}

// The path turns at y = 50.5, half a step before a locked track, and is three times the usual
// width. The locked track cannot give way, so the shove has to move the turning leg itself.
TEST_F(Router, APathMayTurnInFrontOfCopperThatLiesAcrossItsWay) {
  lock(route({{30, 51}, {70, 51}}));
  const int id = unrouted({40, 30}, {60, 30});
  ConnGetPtr(id)->corner[0].width = 3 * kWidth;
  map();
  propose(id, {{40, 30}, {40, 50.5}, {60, 50.5}, {60, 30}});
  for (DbCrn& corner : std::span(curConn.corner, 4)) corner.width = 3 * kWidth;
  ASSERT_TRUE(ShovePath(&curConn));
  EXPECT_TRUE(CheckAlt(trialCheck(false), 1));
}

// The wall is not locked but reaches almost across the board, so paths are found that then cannot
// be installed. When the attempts are used up, neither the wall nor the connection may show a
// trace of them.
TEST_F(Router, PathsThatNeverFitUseUpTheAttemptsAndLeaveTheCopper) {
  strategy.layerUse[2] = 0;
  const int wall = route({{49, 1}, {49, 119}});
  const int id = unrouted({30, 50}, {70, 50});
  const std::vector<Point> before = places(wall);
  mapForRouting();
  const Outcome outcome = attempt(id);
  EXPECT_EQ(outcome.result, kAttemptsUsedUp);
  EXPECT_LE(outcome.steps, 2 * MzGoal.iterateLimit + 2) << "each path once more, with rip-up";
  EXPECT_TRUE(passGivesSecondChance());
  EXPECT_FALSE(installNearest());
  EXPECT_EQ(places(wall), before);
  EXPECT_FALSE(hasTrack(latestConn(id)));
}

// The connections end outside the window on both sides. One net demands a spacing of 9 grid steps
// on both layers, which must not keep its track from reaching the edge.
TEST_F(Router, LeadsTracksToTheWindowsEdgeWhateverRoomTheyNeed) {
  const int thin = unrouted({-20, 30}, {140, 30}), mains = unrouted({-20, 60}, {140, 60});
  for (const int layer : {1, 2}) {
    DbAttr rule;
    AttrGet(kAttrNetSpacing, kKindNet, latestConn(mains).net, layer, &rule);
    rule.value = 9 * kGrid;
    AttrPut(&rule);
  }
  mapForRouting();
  for (const int id : {thin, mains}) EXPECT_EQ(attempt(id).result, kRouted) << id;
}

// Fills in the hop list by hand: entry 1 names corner 1, and so the segment that runs along the
// edge from y = 30 to 70. Once that is ripped, HopAttempt has to report failure.
TEST_F(Router, ATrackRippedAlongTheWindowsEdgeIsNotGivenUpSilently) {
  constexpr int kEdge = kSide - 6;  // of the inner box
  const int id = route({{100, 30}, {kEdge, 30}, {kEdge, 70}, {100, 70}});
  map();
  MzGoal.hopCount = MzGoal.hopCrn[1] = 1;
  MzGoal.hopObj[1] = int16_t(UrObjFindConn(id));
  ASSERT_TRUE(hopRip(1));
  EXPECT_FALSE(HopAttempt(1, false));
}

// The proposed path has a gap from (40, 30) to (60, 40). InstallPath must refuse it and leave the
// complete track in place.
TEST_F(Router, ACompleteConnectionIsNotReplacedByOneWithAGap) {
  const int id = route({{20, 30}, {60, 30}, {60, 50}});
  mapForRouting();
  MzGoal.connIndex = id;
  MzGoal.objIndex = UrObjFindConn(id);
  ASSERT_TRUE(startConn() && seedExits());
  propose(id, {{20, 30}, {40, 30, 0}, {60, 40}, {60, 50}});
  EXPECT_FALSE(InstallPath());
  EXPECT_TRUE(isRouted(id));
}

// On a single layer the two connections cross at (60, 60), so one of them has to stay open. Sweep
// 3 must leave the level track alone; sweep 4 may open it. The order of the sweeps matters,
// because the fourth destroys what the third is checked against.
TEST_F(Router, OnlyALateSweepOpensOneConnectionToCompleteAnother) {
  strategy.layerUse[2] = 0;
  const int level = route({{6, 60}, {114, 60}}), upright = unrouted({60, 6}, {60, 114});
  mapForRouting();
  for (const int sweep : {3, 4}) {
    MzGoal.routeMode = kModeSweep;
    changeHeader([sweep](dbView& header) { header.strategyEntry = uint8_t(sweep); });
    EXPECT_EQ(attempt(upright).result == kRouted, sweep == 4);
    EXPECT_EQ(isRouted(upright), sweep == 4);
    EXPECT_EQ(isRouted(level), sweep == 3);
  }
  EXPECT_EQ(faults(), "");
}

// The heavier net comes first although its connection is the longer one, 75 by 50 against 70 by
// 40. The routed connection and the one marked as running through a plane must not appear in the
// list.
TEST_F(Router, RanksWeightyThenShortAndSkipsWhatIsDone) {
  const int far = unrouted({20, 20}, {90, 60}), weighty = unrouted({20, 30}, {95, 80});
  route({{20, 90}, {40, 90}});
  ConnGetPtr(unrouted({20, 70}, {30, 70}))->flags |= kConnThroughPlane;
  NetGetPtr(ConnGetPtr(weighty)->net)->weight = 90;
  map();
  RankRoutes();
  // The ranking is a chain through the objects: each sub holds the index of the next one, and 0
  // ends it.
  std::vector<int> order;
  for (int entry = MzGoal.nextObjIndex; entry != 0; entry = UrObj(entry).sub)
    order.push_back(UrObj(entry).id);
  EXPECT_EQ(order, (std::vector{weighty, far}));
}

// The board reaches one window step from the middle in each direction, which makes three by three
// windows. The middle one is already the current window, so eight remain: first the rest of its
// row, then the row above and the row below, each from its middle.
TEST_F(Router, WindowsCoverTheBoardRowByRowFromTheMiddle) {
  constexpr int kStep = (kSide - 12) * kGrid;
  changeHeader([](dbView& header) {
    header.xMin = header.yMin = -kStep;
    header.xMax = header.yMax = kStep;
    header.firstWindowX = header.firstWindowY = header.currentWindowX = header.currentWindowY = 0;
  });
  strategy.overlapX = strategy.overlapY = 0;
  strategy.startDirection[0] = strategy.currentDirection[0] = kSweepLeft;
  strategy.startDirection[1] = strategy.currentDirection[1] = kSweepUp;
  // Since map() does not run here, UrState gets its strategy and grid by hand.
  UrState.strategy = strategy;
  UrState.grid = kGrid;
  std::vector<Point> visited;
  while (nextWindow())
    visited.push_back({boardHeader().currentWindowX / kStep, boardHeader().currentWindowY / kStep});
  EXPECT_EQ(visited, (std::vector<Point>{
                         {-1, 0}, {1, 0}, {0, 1}, {-1, 1}, {1, 1}, {0, -1}, {-1, -1}, {1, -1}}));

  unrouted({0, 0}, {10, 10});
  // The board now stretches 1000 steps to the left and down, with a single connection near the
  // origin. Windows far away from it must be passed over.
  changeHeader([](dbView& header) { header.xMin = header.yMin = -1000 * kStep; });
  while (nextWindow())
    ASSERT_LE(std::abs(boardHeader().currentWindowX), 2 * kStep) << "no connection is near";

  // An overlap as large as the window would leave a step of nothing. The bound of 1000 ends the
  // test if the windows stop advancing.
  UrState.strategy.overlapX = UrState.strategy.overlapY = kSide;
  int windows = 0;
  while (nextWindow()) ASSERT_LT(++windows, 1000) << "windows that overlap wholly still move on";
}

}  // namespace
