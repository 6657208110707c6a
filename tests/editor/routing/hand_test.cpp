// Routing by hand, with mouse and menu in the design window.
#include <random>

#include "editor/routing/manual/corner_rules.h"
#include "hand_session.h"
#include "messages/routing.h"
#include "zibdb/last_edit.h"

namespace {

using Points = std::vector<Point>;

// Checks the geometry of corners by direct calls, then plays routing, dragging and sliding in the
// window on small boards. Most window tests lay the board, call start(), send clicks and commands,
// and compare corners, layers, copper or the picture with what was there before. In a way, the
// third number of a step is the layer of the segment that begins there: 1 if left out, 0 for a gap
// still to be routed. Connections are known by number, and IDM_LET_GO ends what is held, so steps
// that follow it start afresh.
TEST(CornerRules, ChooseTheLegThatComesFirst) {
  using enum RouteStyle;
  // The second point is where the track came from: level arrives along x, slanted on a diagonal. A
  // pad has no such direction.
  const PathStart pad{{0, 0}, {0, 0}, true}, oblong{{0, 0}, {0, 0}, true, true};
  const PathStart level{{0, 0}, {-5, 0}}, slanted{{0, 0}, {-5, -5}};
  // The way to (9000, 3000) splits into a diagonal over the shorter distance, 3000, and a level
  // rest of 6000. A plain pad takes the diagonal first, an oblong one the level part. After a
  // track the first leg turns by 45 degrees where it can: level goes on diagonally, slanted goes
  // on level. For (-30, 90) a diagonal would fold back on the level track, so 60 along y come
  // first. A target on the diagonal needs one corner, one at the start none.
  const struct {
    PathStart start;
    Point target;
    RouteStyle style;
    Points corners;
  } cases[] = {
      {pad, {9000, 3000}, Diagonal, {{3000, 3000}, {9000, 3000}}},
      {oblong, {9000, 3000}, Diagonal, {{6000, 0}, {9000, 3000}}},
      {pad, {9000, 3000}, Orthogonal, {{9000, 0}, {9000, 3000}}},
      {pad, {9000, 3000}, AnyAngle, {{9000, 3000}}},
      {pad, {-40, 40}, Diagonal, {{-40, 40}}},
      {pad, {0, 0}, Diagonal, {}},
      {level, {90, 30}, Diagonal, {{30, 30}, {90, 30}}},
      {level, {-30, 90}, Diagonal, {{0, 60}, {-30, 90}}},
      {slanted, {90, 30}, Diagonal, {{60, 0}, {90, 30}}},
  };
  for (const auto& c : cases)
    EXPECT_EQ(CornerRules().addPathCorners(c.start, c.target, c.style, false), c.corners);

  // One in three is nearer to level, two in three nearer to the diagonal, which then keeps the
  // smaller distance, 2.
  EXPECT_EQ(snapTo45({3, 1}, {0, 0}, true), (Point{3, 0}));
  EXPECT_EQ(snapTo45({3, 2}, {0, 0}, true), (Point{2, 2}));
  // The centre of an arc stands between its ends: from (0, 0) around (0, 20) to (20, 20), then
  // straight on. The second target lies farther along x, so two quarter circles of radius 10 turn
  // out and back to level. A slanted start gets no arcs.
  EXPECT_EQ(arcsTo(level, {20, 90}, true), (Points{{0, 20}, {20, 20}, {20, 90}}));
  EXPECT_EQ(arcsTo(level, {90, 20}, true),
            (Points{{0, 10}, {10, 10}, {20, 10}, {20, 20}, {90, 20}}));
  EXPECT_EQ(arcsTo(slanted, {90, 20}, true), Points{});
}

// A route that is let go before a second click must leave the picture as it was, even when a zoom
// has redrawn the window meanwhile.
TEST_F(Hand, AClickLaysTheFirstLegAndUndoTakesItBack) {
  const int id = unrouted({10, 10}, {70, 10});
  start(cmd::kDefaultRouting);
  const auto untouched = freshPictureOf(window);
  click({14, 10}), point({19, 13}), zoomAndBack();
  command(IDM_LET_GO);
  EXPECT_TRUE(pictureOf(window) == untouched);

  // From {10, 10} to {19, 13} is 9 by 3 grids, so the path bends at {13, 13}. The click lays only
  // the leg up to there; the rest stays a gap, hence layer 0.
  click({14, 10}), click({19, 13});
  EXPECT_EQ(places(id), places({{10, 10}, {13, 13}, {70, 10}}));
  EXPECT_EQ(ConnGetPtr(id)->corner[1].layer, 0);
  command(cmd::kUndo);
  EXPECT_EQ(places(id), places({{10, 10}, {70, 10}}));
  // Undo has left the connection held, so this click lays from {10, 10} again. Delete takes back
  // only the leg to {25, 15}.
  click({20, 10}), click({25, 15}), command(cmd::kDelete);
  EXPECT_EQ(places(id), places({{10, 10}, {20, 10}, {70, 10}}));
  command(cmd::kFinish);
  EXPECT_TRUE(isRouted(id));
  EXPECT_FALSE(Mode.choice);
}

// From x = 10.3 to {10, 30} the first leg is a jog of 0.3 grids, which ends at {10, 10.3}. Laying
// that alone would be of little use, so the click lays the straight leg after it too. The two
// offsets lie on either side of half a grid.
TEST_F(Hand, AClickFromOffTheGridLaysMoreThanTheJogOntoIt) {
  for (const double off : {0.3, 0.7}) {
    const int id = unrouted({10 + off, 10}, {70, 10});
    start(cmd::kDefaultRouting);
    click({14, 10}), click({10, 30});
    EXPECT_EQ(places(id), places({{10 + off, 10}, {10, 10 + off}, {10, 30}, {70, 10}}));
    EXPECT_EQ(layersOf(id), (std::vector{1, 1, 0}));
    // Let go before it is deleted, so that nothing held refers to the connection when the next
    // pass lays its own.
    command(IDM_LET_GO), ConnDelete(id);
  }
}

// The first click takes up the segment between {40, 10} and {40, 20}, which gives way to a gap and
// is routed from {40, 20}. The new leg to {36, 24} then has a gap on both sides, hence layers 0,
// 1, 0, 1. Undo returns to {40, 20} with the connection still held, so the next click lays from
// there.
TEST_F(Hand, ALegBetweenTwoGapsStaysAndUndoGoesBackToItsStart) {
  const int id = route({{10, 10}, {40, 10}, {40, 20, 0}, {10, 30}});
  start(cmd::kDefaultRouting);
  click({40, 18}), click({36, 24});
  EXPECT_EQ(layersOf(id), (std::vector{0, 1, 0, 1}));
  command(cmd::kUndo), click({50, 20});
  EXPECT_EQ(places(id), places({{10, 30}, {40, 20}, {50, 20}, {40, 10}, {10, 10}}));
}

/// Whichever of the connections was made first, and with a corner there or none.
TEST_F(Hand, AClickWhereALinkBeginsRoutesItAndLeavesTheTrackThere) {
  // The link to c begins at {40, 10}. The track to b passes there without a corner (through) or
  // with one (bent).
  const PadOf a = pad({10, 10}), b = pad({70, 10}), c = pad({40, 40});
  const Way through{{10, 10}, {70, 10}}, bent{{10, 10}, {40, 10}, {50, 20}, {60, 20}, {70, 10}};
  const Way half{{10, 10}, {40, 10, 0}, {40, 40}},
      halfWithVia{{10, 10}, {40, 10, 0, kVia}, {40, 40}};
  const auto lay = [&](const PadOf& end, const Way& way) { route(a, end, way, "N"); };
  // Kept as functions because each board is laid on the same pads after the connections of the one
  // before are deleted. The first has no track to b at all.
  const std::function<void()> boards[] = {
      [&] { lay(c, half); },
      [&] { lay(b, through), lay(c, half); },
      [&] { lay(b, bent), lay(c, half); },
      [&] { lay(c, half), lay(b, bent); },
      [&] { lay(b, through), lay(c, halfWithVia); },
  };
  start(cmd::kDefaultRouting);
  for (const auto& build : boards) {
    build();
    // Counted on each board rather than fixed, as the first board joins fewer pads. Laying and
    // leaving one leg must not change the count, or the track would have been torn off where the
    // link begins.
    const int joined = groupsByTouch(NetFind("N")).count;
    click({40, 10}), click({40, 20}), command(IDM_LET_GO);
    EXPECT_EQ(groupsByTouch(NetFind("N")).count, joined);
    click({40, 30}), command(cmd::kFinish), command(IDM_LET_GO);
    EXPECT_EQ(unroutedPieces(NetFind("N")), 0);
    while (boardHeader().connectionCount > 0) ConnDelete(1);
  }
}

/// Zoomed in so far that a tenth of a grid is near.
TEST_F(Hand, AClickTakesTheCopperOfTheCurrentLayerHoweverWideItIs) {
  // One line is made before the wide track and one after it, so the cases show that the nearer
  // line wins whatever the order of the connections.
  const int line = unrouted({30, 21}, {50, 21}), wide = route({{10, 20}, {70, 20}});
  const int below = route({{40, 10, 2}, {40, 30}}), last = unrouted({30, 19}, {50, 19});
  // Three grids wide, the track at y = 20 covers 18.5 to 21.5. So 21.3 is on its copper though 1.3
  // from its middle, and 21.6 is beside it. The line at y = 21 is 0.3 away from the first of
  // these, too far to be near at this zoom.
  ConnGetPtr(wide)->corner[0].width = 3 * kGrid;
  start(cmd::kDefaultRouting);
  zoomTo({40, 20}, 10);
  prefs.autoTool = 1;
  const struct {
    const char* what;
    Step at;
    int layer, taken, tool = kRouteTool;
  } cases[] = {{"far from its middle", {38, 21.3}, 1, wide},
               {"there, for a tool whose texts may lie on it", {38, 21.3}, 1, 0, kTextTool},
               {"over the middle of another layer's", {40, 20.5}, 1, wide},
               {"under it", {40, 20.5}, 2, below},
               {"beside it", {38, 21.6}, 1, 0},
               {"of another layer, far from its middle", {38, 20.5}, 2, 0},
               {"a line that is nearer than its middle", {38, 21.05}, 1, line},
               {"the same, of a later connection", {42, 18.95}, 1, last}};
  for (const auto& c : cases) {
    command(c.tool), click({44, 22.5});  // the first is for the chosen tool only
    WinSetLayer(c.layer), hold(c.at);
    // The goal names connection 0 when the click took nothing.
    EXPECT_EQ(MzGoal.connIndex, c.taken) << c.what;
    command(IDM_LET_GO);
  }
}

// The link rises by 10 grids over 60, so {16, 11} lies right on it. The layer key acts at the end
// of the leg laid so far, {30, 10}, and puts the via there. A click elsewhere lays one leg, but
// the one in the end pad lays both that are left and lets go of the connection.
TEST_F(Hand, ALayerKeyMakesAViaAndTheEndPadEndsTheRoute) {
  const int id =
      route(pad({10, 10}, kBigPad), pad({70, 20}, kBigPad), {{10, 10, 0}, {70, 20}}, "A");
  start(cmd::kDefaultRouting, true);
  click({16, 11}), click({30, 10}), command(cmd::kFirstLayer + 2), click({70, 20});
  ASSERT_TRUE(isRouted(id));
  EXPECT_EQ(ConnGetPtr(id)->corner[1].via, kVia);
  EXPECT_EQ(ConnGetPtr(id)->corner[1].layer, 2);
  EXPECT_EQ(faults(), "");
  EXPECT_FALSE(holdsConnection());
}

// From {10, 10} the usual way to {50, 30} bends at {30, 30} and would run level through the pad at
// {45, 30}; the other bends at {30, 10}. With right angles the usual bend at {90, 10} would lead
// through the pad at {90, 25}, so the route turns at {60, 30}.
TEST_F(Hand, AClickInTheEndPadTakesTheOtherBendWhereTheUsualOneIsBlocked) {
  const int id = route(pad({10, 10}), pad({50, 30}, kBigPad), {{10, 10, 0}, {50, 30}}, "A");
  const int square = route(pad({60, 10}), pad({90, 30}, kBigPad), {{60, 10, 0}, {90, 30}}, "B");
  pad({45, 30}, kBigPad), pad({90, 25}, kBigPad);  // their neighbours in a row of pins
  start(cmd::kDefaultRouting, true);
  click({14, 12}), click({50, 30});
  EXPECT_EQ(places(id), places({{10, 10}, {30, 10}, {50, 30}}));
  command(cmd::kAngles90), click({66, 14}), click({90, 30});
  EXPECT_EQ(places(square), places({{60, 10}, {60, 30}, {90, 30}}));
  EXPECT_TRUE(isRouted(id) && isRouted(square));
  EXPECT_EQ(faults(), "");
}

// From {20, 10} to {25, 30} the smaller distance, 5, is the radius. The arc turns around {20, 15}
// and ends at {25, 15}, and a straight leg follows. The centre is stored as a corner of its own,
// and that corner is the one isArc() knows.
TEST_F(Hand, CurvesAreQuarterCircles) {
  const int id = unrouted({10, 10}, {70, 10});
  start(cmd::kDefaultRouting);
  click({14, 10}), command(cmd::kCurves), click({20, 10}), click({25, 30});
  EXPECT_EQ(places(id), places({{10, 10}, {20, 10}, {20, 15}, {25, 15}, {25, 30}, {70, 10}}));
  EXPECT_TRUE(isArc(ConnGetPtr(id)->corner[2]));
}

TEST_F(Hand, AWallIsRefusedAndTheShovingToolPushesATrackAside) {
  // Set before start(), which stores the strategy. Without layer 2 the route cannot change sides
  // to get past the wall.
  strategy.layerUse[2] = 0;
  const int id = unrouted({10, 20}, {70, 20});
  // The other track crosses y = 20 at x = 30 and at x = 50 and closes one grid beyond it, so the
  // straight way is barred.
  const int other = route({{30, 10}, {30, 21}, {50, 21}, {50, 10}});
  start(cmd::kDefaultRouting, true);
  const auto before = copper();
  click({14, 20}), command(cmd::kFinish), command(IDM_LET_GO);
  EXPECT_FALSE(isRouted(id));
  EXPECT_EQ(copper(), before);

  command(kManualShoveTool), click({14, 20}), command(cmd::kFinish);
  EXPECT_TRUE(isRouted(id) && isRouted(other));
  EXPECT_EQ(faults(), "");
  // The pushed track and the new one come back in a single step.
  command(cmd::kUndo);
  EXPECT_EQ(copper(), before);
}

// The link leads from {40, 40} to the pad at {70, 10}, but the click is on the track at {40, 10}.
// As that track already reaches the pad, the net is whole, the route ends there and nothing stays
// unrouted. One undo brings back both the copper and the link's gap.
TEST_F(Hand, ARouteEndsOnATrackOfItsNet) {
  const PadOf a = pad({10, 10}), b = pad({70, 10}), c = pad({40, 40});
  route(a, b, {{10, 10}, {70, 10}}, "A");
  route(c, b, {{40, 40, 0}, {70, 10}}, "A");
  start(cmd::kDefaultRouting, true);
  const auto before = copper();
  click({43, 37}), click({40, 10});
  EXPECT_FALSE(Mode.choice);
  EXPECT_EQ(groupsByTouch(NetFind("A")).count, 1);
  EXPECT_EQ(unroutedPieces(NetFind("A")), 0);
  command(cmd::kUndo);
  EXPECT_EQ(copper(), before);
}

// While a corner is held, the board keeps its old copper, and a let-go needs to restore nothing.
// The second click is what writes the new place, as one undo step.
TEST_F(Hand, ADraggedCornerIsStoredOnlyWhenItIsDropped) {
  const int id = route({{10, 10}, {40, 40}, {70, 10}});
  start(cmd::kStartSegmentEditing);
  command(cmd::kAnyAngle);
  const auto before = copper();
  click({40, 40}), point({40, 30}), zoomAndBack();
  command(IDM_LET_GO);
  EXPECT_EQ(copper(), before);
  click({40, 40}), click({45, 30});
  EXPECT_EQ(places(id)[1], place({45, 30}));
  command(cmd::kUndo);
  EXPECT_EQ(copper(), before);
}

// The corner dropped at {45, 10} lies on the line from {10, 10} to {70, 10}, so the copper would
// stay as it is and no edit may be counted. At {45, 15} it bends the track, and the number of the
// last edit moves on.
TEST_F(Hand, ACornerThatBendsNothingCostsNoUndo) {
  route({{10, 10}, {70, 10, 2, kVia}, {70, 40}});
  start(cmd::kStartSegmentEditing);
  const unsigned edit = numberOfLastEdit();
  command(cmd::kAnyAngle), click({40, 10}), click({45, 10});
  EXPECT_EQ(numberOfLastEdit(), edit);
  click({40, 10}), click({45, 15});
  EXPECT_NE(numberOfLastEdit(), edit);
}

// The copper area on layer 2 lies under the whole drag. Where the moving track was wiped from the
// window, the area has to be drawn again.
TEST_F(Hand, AnUndoneDragLeavesNoHoleInWhatLiesBelow) {
  board.obstacle({{10000, 10000}, {80000, 10000}, {80000, 50000}, {10000, 50000}}, 0,
                 kObsCopperArea, 2);
  route({{10, 10}, {40, 40}, {70, 10}});
  start(cmd::kStartSegmentEditing);
  command(cmd::kAnyAngle);
  click({40, 40}), point({42, 35}), click({45, 30}), command(cmd::kUndo);
  // Read before the fresh picture is asked for, so that it shows what the drag and the undo
  // themselves left in the window.
  const auto shown = pictureOf(window);
  EXPECT_TRUE(shown == freshPictureOf(window));
}

// The key must not count as a click: no leg is laid, and the connection stays held for the next
// one. Since start() made the window follow the pointer, that is switched off first.
TEST_F(Hand, AnArrowKeyMovesThePointerAndLaysNothing) {
  unrouted({10, 10}, {70, 10});
  start(cmd::kDefaultRouting);
  const auto before = copper();
  click({14, 10}), point({20, 14});
  Ui->followsPointer = false;
  script::pressKey(window, platform::VK_RIGHT), script::settle();
  EXPECT_EQ(copper(), before);
  EXPECT_TRUE(holdsConnection());
}

// After the bend command a click puts a corner into the link and lays no track. The zoom uses
// clicks and a let-go of its own, and neither may use up the bend. The corners now run from {70,
// 10}.
TEST_F(Hand, ABendSurvivesAZoom) {
  const int id = unrouted({10, 10}, {70, 10});
  start(cmd::kDefaultRouting);
  click({14, 10}), command(cmd::kBend), zoomAndBack();
  click({40, 30});
  EXPECT_EQ(places(id), places({{70, 10}, {40, 30}, {10, 10}}));
  EXPECT_FALSE(hasTrack(*ConnGetPtr(id)));
}

// The box covers x from 5 to 40 and y from 9 to 15. The track at y = 10 is cut at x = 40, with a
// gap before and copper after it. The short track ends at y = 8, just outside, so it stays. The
// cut is on one layer and gets no via.
TEST_F(Hand, AnAreaIsUnroutedUpToItsEdge) {
  const int cut = route({{10, 10}, {90, 10}}), passing = route({{20, 2}, {20, 8}});
  const int outside = route({{10, 50}, {90, 50}});
  start(cmd::kDefaultRouting);
  box({5, 15}, {40, 9}), command(cmd::kUnrouteSegment);
  EXPECT_EQ(places(cut), places({{10, 10}, {40, 10}, {90, 10}}));
  EXPECT_EQ(ConnGetPtr(cut)->corner[0].layer, 0);
  EXPECT_EQ(ConnGetPtr(cut)->corner[1].layer, 1);
  EXPECT_FALSE(hasVia(*ConnGetPtr(cut)));
  EXPECT_TRUE(isRouted(passing) && isRouted(outside));
}

// Two steps add 120 in all. They ask one question between them, and one undo returns to the first
// width.
TEST_F(Hand, WidthStepsAskOnceAndAreOneUndo) {
  const int id = route({{10, 10}, {70, 10}});
  start(cmd::kDefaultRouting);
  click({30, 10}, script::kShift), command(cmd::kWider), command(cmd::kWider), command(IDM_LET_GO);
  EXPECT_EQ(script::boxes().size(), 1u);
  EXPECT_EQ(ConnGetPtr(id)->corner[0].width, kWidth + 120);
  command(cmd::kUndo);
  EXPECT_EQ(ConnGetPtr(id)->corner[0].width, kWidth);
  // Unrouting right after a step, with the track still held, must not be overruled by the width
  // change.
  click({30, 10}, script::kShift), command(cmd::kWider), command(cmd::kUnrouteTrack);
  EXPECT_FALSE(hasTrack(*ConnGetPtr(id)));
}

// The end pads have copper on layer 1 only, while layer 2 is chosen. The bent route has a corner
// at {30, 10} where it can change, so its last two segments go to layer 1. The straight one has no
// corner between its pads, so it runs on layer 1 throughout.
TEST_F(Hand, ARouteReachesASurfacePadOnItsLayer) {
  const int bent = route(pad({10, 10}), surfacePad({70, 20}, 1), {{10, 10, 0}, {70, 20}}, "A");
  const int straight = route(pad({10, 40}), surfacePad({70, 40}, 1), {{10, 40, 0}, {70, 40}}, "B");
  start(cmd::kDefaultRouting);
  click({16, 11}), command(cmd::kFirstLayer + 2), click({30, 10}), click({70, 20});
  EXPECT_EQ(layersOf(bent), (std::vector{2, 1, 1}));
  click({16, 40}), command(cmd::kFirstLayer + 2), command(cmd::kFinish);
  EXPECT_EQ(layersOf(straight), std::vector{1});
  EXPECT_EQ(faults(), "");
}

// The track to {30, 10} becomes a connection of its own, and the held one goes on from that place.
// The undo makes them one again.
TEST_F(Hand, ABranchLeavesTheTrackSoFarAndRoutingGoesOn) {
  unrouted({10, 10}, {70, 10});
  start(kManualShoveTool, true);
  click({14, 10}), click({30, 10}), command(cmd::kBranchHere);
  EXPECT_EQ(boardHeader().connectionCount, 2);
  ASSERT_TRUE(holdsConnection());
  EXPECT_EQ(placeOf(heldConn().corner[MzGoal.crn1Index]), place({30, 10}));
  command(cmd::kUndo);
  EXPECT_EQ(boardHeader().connectionCount, 1);
}

// At {10, 40} the pad at {20, 50} is about 14 grids away and the former goal at {70, 10} about 67,
// so the rest of the link turns to the nearer one. Undoing the leg must bring back the former goal
// as well.
TEST_F(Hand, TheRestLeadsToTheNearestPinUntilThatStepIsUndone) {
  const PadOf a = pad({10, 10}), b = pad({70, 10}), c = pad({20, 50});
  const int id = route(a, b, {{10, 10, 0}, {70, 10}}, "A");
  route(b, c, {{70, 10, 0}, {20, 50}}, "A");
  start(cmd::kDefaultRouting, true);
  click({14, 10}), click({10, 40});
  EXPECT_EQ(places(id), places({{10, 10}, {10, 40}, {20, 50}}));
  command(cmd::kUndo), point({20, 20});
  ASSERT_EQ(MzGoal.connIndex, id);
  EXPECT_EQ(places(id), places({{10, 10}, {70, 10}}));

  // Exchanging the ends and letting go after such a turn must still leave two connections that
  // hold the three pads together.
  click({10, 40}), command(cmd::kExchangeEnds), command(IDM_LET_GO);
  EXPECT_EQ(boardHeader().connectionCount, 2) << "the link to the former pin has gone again";
  EXPECT_EQ(groupsByCorners(NetFind("A"), true).count, 1);
}

// The locked walls stand 1.2 grids to either side of x = 10. The track fits between them; a via or
// a test point at {10, 40} is refused.
TEST_F(Hand, ARefusedViaOrTestPointLeavesTheRouteRunning) {
  const PadOf a = pad({10, 10}), b = pad({70, 10}), c = pad({20, 50});
  const int id = route(a, b, {{10, 10, 0}, {70, 10}}, "A");
  route(b, c, {{70, 10, 0}, {20, 50}}, "A");
  for (const double wall : {8.8, 11.2}) lock(route({{wall, 30}, {wall, 46}}));
  start(kManualShoveTool, true);
  click({14, 10}), click({10, 40});
  const int connections = boardHeader().connectionCount;
  for (const int refused : {cmd::kAddVia, cmd::kAddFreeVia, cmd::kAddTestPoint}) {
    command(refused);
    EXPECT_EQ(MzGoal.connIndex, id);
    EXPECT_EQ(boardHeader().connectionCount, connections) << "the net is tidied at the end only";
  }
  // A refusal adds no undo step, so this undo takes back just the leg to {10, 45}.
  click({10, 45}), command(cmd::kUndo);
  EXPECT_EQ(places(id), places({{10, 10}, {10, 40}, {20, 50}}));
}

// The track from a to b changes layers at {44, 10}. A route that meets it at {40, 10} is still on
// the layer 1 part and joins directly. The pad at {70, 10} has both layers, so a route on layer 1
// may end there although the track arrives on layer 2.
TEST_F(Hand, AJoinTakesNoViaThatItDoesNotNeed) {
  const PadOf a = pad({10, 10}, kBigPad), b = pad({70, 10}, kBigPad);
  route(a, b, {{10, 10}, {44, 10, 2, kVia}, {70, 10}}, "A");
  route(pad({40, 40}), a, {{40, 40, 0}, {10, 10}}, "A");
  route(pad({70, 40}), a, {{70, 40, 0}, {10, 10}}, "A");
  start(cmd::kDefaultRouting, true);
  click({37, 37}), click({40, 10});  // on the track, next to where it changes its layer
  click({65, 40}), command(cmd::kFirstLayer + 1), click({70, 10});  // in a pad of both layers
  EXPECT_EQ(unroutedPieces(NetFind("A")), 0);
  // Entries of two numbers are vias, and the one at {44, 10} was there from the start.
  for (const std::vector<int>& piece : copper())
    EXPECT_TRUE(piece.size() != 2 || (Point{piece[0], piece[1]}) == place({44, 10}));
}

// The way from {40, 50} to the own track at {40, 10} runs along x = 40, right over the other track
// between y = 20 and 30, so that has to move. Push and join together must be one undo step.
TEST_F(Hand, UndoTakesBackAShoveThatEndsOnTheOwnNet) {
  strategy.layerUse[2] = 0;
  const PadOf a = pad({10, 10}), b = pad({70, 10});
  route(pad({40, 50}), b, {{40, 50, 0}, {70, 10}}, "A");
  route(a, b, {{10, 10}, {70, 10}}, "A");
  const int other = route({{55, 20}, {40, 20}, {40, 30}, {50, 30}});
  const Points unpushed = places(other);
  start(kManualShoveTool, true);
  const auto before = copper();
  click({43, 46}), click({40, 10});
  ASSERT_EQ(unroutedPieces(NetFind("A")), 0);
  // Found through its net, so the check does not rely on the number it had before the join.
  EXPECT_NE(places(ConnNetFirst(NetFind("N2"))), unpushed);
  EXPECT_EQ(faults(), "");
  command(cmd::kUndo);
  EXPECT_EQ(copper(), before);
  EXPECT_EQ(boardHeader().connectionCount, 3);
  EXPECT_EQ(unroutedPieces(NetFind("A")), 1);
}

// On the way to {60, 20} the first track could be pushed, but the locked one at x = 50 bars the
// rest. The click must then change nothing, not even the track that would have given way.
TEST_F(Hand, ARefusedShoveLeavesBoardMapAndUndo) {
  strategy.layerUse[2] = 0;
  const int id = unrouted({10, 20}, {70, 20});
  route({{30, 10}, {30, 21}, {36, 21}, {36, 10}});  // gives way,
  lock(route({{50, 5}, {50, 40}}));                 // but this does not
  start(kManualShoveTool, true);
  const auto untouched = copper();
  click({14, 20}), click({20, 20});
  const auto before = copper();
  click({60, 20});
  EXPECT_EQ(copper(), before);

  // The plain tool is stopped by the first track at its old place, which shows that the map was
  // restored along with the board.
  command(cmd::kDefaultRouting), point({33, 20}),
      command(cmd::kFinish);  // it meets the first still
  EXPECT_EQ(copper(), before);
  // The refused click left no undo step, so one undo takes back the leg to {20, 20} and the board
  // is as at the start.
  command(IDM_LET_GO), command(cmd::kUndo);
  EXPECT_EQ(copper(), untouched);
  EXPECT_FALSE(hasTrack(*ConnGetPtr(id)));
}

// The place {50, 0} is on the board outline. With checks on, a click there takes up nothing. The
// same command switches the checks off again, and then the outline is taken.
TEST_F(Hand, AClickThatMissesTakesUpNoOutlineWhileChecksAreOn) {
  prefs.autoTool = 1;
  unrouted({10, 20}, {70, 20});
  start(cmd::kDefaultRouting, true);
  click({80, 40});  // the first is for the chosen tool only
  click({50, 0});
  EXPECT_FALSE(Mode.choice);
  command(cmd::kOnlineChecks), click({50, 0});
  EXPECT_TRUE(Mode.choice);
}

// Both tools share a block whose prompt must follow the chosen tool, or the path tool would still
// show the one for segments.
TEST_F(Hand, AutoPathPromptsForAConnectionAfterSegmentsWereEdited) {
  using namespace texts::route_tool;
  start(cmd::kStartSegmentEditing);
  EXPECT_EQ(Ui->block->prompt, kSegmentPrompt);
  command(kPlainPathTool);
  EXPECT_EQ(Ui->block->prompt, kRoutePrompt);
}

// The text tool has nothing to take at {20, 20}, so the click goes to the link and the routing
// tool comes with it. The via shows that later clicks and commands reach that tool.
TEST_F(Hand, AClickThatFallsThroughToATrackBringsItsTool) {
  prefs.autoTool = 1;
  const int id = unrouted({10, 20}, {70, 20});
  start(kTextTool);
  click({80, 40}), hold({20, 20}), click({20, 20}), click({30, 20}), command(cmd::kAddVia);
  EXPECT_EQ(Ui->tool, kRouteTool);
  EXPECT_TRUE(hasVia(*ConnGetPtr(id)));
}

// The second click takes up the component at {10, 20}, and AltGetDepth() reads 1 while it is held.
// Asking for the next connection must not start a route on top of that. Showing the net ends the
// hold and brings the depth back to 0.
TEST_F(Hand, NoRouteBeginsOverAComponentThatIsHeld) {
  prefs.autoTool = 1;
  route(pad({10, 20}, kBigPad), pad({70, 20}), {{10, 20, 0}, {70, 20}}, "A");
  start(cmd::kDefaultRouting, true);
  click({40, 50}), click({10, 20});
  ASSERT_EQ(AltGetDepth(), 1);
  command(cmd::kNextConnection);
  EXPECT_FALSE(holdsConnection());
  command(cmd::kShowNet);
  EXPECT_EQ(AltGetDepth(), 0);
}

// Pointing at {50, 20} crosses the track at x = 40 and already sets a marker. It belongs to the
// trial and goes with the let-go. When the clicks lay the same crossing, one marker stays, not a
// second from the trial.
TEST_F(Hand, AnAllowedErrorKeepsItsMarkerAndATriedOneDoesNot) {
  prefs.allowDrcErrors = 1;
  const int id = unrouted({10, 20}, {70, 20});
  route({{40, 10}, {40, 30}});
  start(cmd::kDefaultRouting, true);
  click({14, 20}), point({50, 20});
  EXPECT_EQ(boardHeader().errorCount, 1);
  command(IDM_LET_GO);
  EXPECT_EQ(boardHeader().errorCount, 0);
  click({14, 20}), click({50, 20}), click({70, 20});
  EXPECT_TRUE(isRouted(id));
  EXPECT_EQ(boardHeader().errorCount, 1);
}

// With the routing tool, too, a click on a via takes it up and the next one drops it. Both tracks
// follow, and exactly one via remains, at the new place.
TEST_F(Hand, AViaMovesWithItsTracks) {
  const int id = route({{10, 10}, {40, 10, 2, kVia}, {40, 40}});
  start(cmd::kDefaultRouting, true);
  click({40, 10}), click({30, 30});
  const auto corners = cornersOf(*ConnGetPtr(id));
  EXPECT_EQ(placeOf(*std::ranges::find(corners, kVia, &DbCrn::via)), place({30, 30}));
  EXPECT_EQ(std::ranges::count(corners, kVia, &DbCrn::via), 1);
  EXPECT_TRUE(isRouted(id));
  EXPECT_EQ(faults(), "");
}

// Three connections share the track to {40, 30} and its via. Moving it for one alone would tear
// the others off, so it moves for all or for none.
TEST_F(Hand, AViaIsDraggedForAllThatLeadThroughIt) {
  const PadOf from = pad({10, 30}), right = pad({70, 30}), above = pad({40, 55});
  route(from, right, {{10, 30}, {40, 30, 2, kVia}, {70, 30}}, "N");
  const int other = route(from, above, {{10, 30}, {40, 30, 2, kVia}, {40, 55}}, "N");
  const Step besideGrid{55.001, 45};
  const int rounded = route(from, pad(besideGrid), {{10, 30}, {40, 30, 2, kVia}, besideGrid}, "N");
  start(cmd::kStartSegmentEditing, true);
  const auto before = copper();
  // Tells whether the via has left {40, 30}, for every connection.
  const auto drag = [&] {
    click({40, 30}), click({40, 25});
    return copper().count({40 * kGrid, 30 * kGrid}) == 0;
  };
  EXPECT_TRUE(drag());
  // The via moves 5 grids along y, so the level track ends at {35, 30} and a diagonal leads to
  // {40, 25}. The third connection's end is a thousandth off the grid: its diagonal runs 15.001
  // grids to {55.001, 40.001}, and a straight piece reaches the pad.
  EXPECT_EQ(places(other), places({{10, 30}, {35, 30}, {40, 25}, {40, 55}}));
  EXPECT_EQ(places(rounded), places({{10, 30}, {35, 30}, {40, 25}, {55.001, 40.001}, besideGrid}));
  EXPECT_EQ(faults(), "");
  command(cmd::kUndo);
  EXPECT_EQ(copper(), before);

  // One locked connection holds the via for all three, and the status line says so.
  lock(other);
  EXPECT_FALSE(drag());
  EXPECT_TRUE(std::string(Ui->block->status).starts_with("A via stays")) << Ui->block->status;
  EXPECT_EQ(places(other), places({{10, 30}, {40, 30}, {40, 55}}));
}

// The first connection has a gap after the via, the other has track. The via must move in both,
// and neither may lose it.
TEST_F(Hand, AViaBesideAGapIsDraggedForAllThatLeadThroughIt) {
  const PadOf from = pad({10, 30});
  route(from, pad({70, 30}), {{10, 30}, {40, 30, 0, kVia}, {70, 30}}, "N");
  const int other = route(from, pad({40, 55}), {{10, 30}, {40, 30, 2, kVia}, {40, 55}}, "N");
  start(cmd::kDefaultRouting);
  click({40, 30}), click({30, 20});
  for (const int id : {1, other}) {
    const auto corners = cornersOf(*ConnGetPtr(id));
    const auto via = std::ranges::find(corners, kVia, &DbCrn::via);
    ASSERT_NE(via, corners.end()) << id;
    EXPECT_EQ(placeOf(*via), place({30, 20})) << id;
  }
}

// Dropped on {50, 40}, the first via makes the segment between the two vias shrink to nothing. The
// corner at {50, 40} must then be listed once. The {40, 30} in the result is just the bend between
// the level track and the diagonal.
TEST_F(Hand, AViaDroppedOnTheNextOneLeavesNoCornersTwice) {
  const PadOf from = pad({10, 30});
  route(from, pad({70, 30}), {{10, 30}, {40, 30, 2, kVia}, {70, 30}}, "N");
  const Way twoVias{{10, 30}, {40, 30, 2, kVia}, {50, 40, 1, kVia}, {50, 45}};
  const int other = route(from, pad({50, 45}), twoVias, "N");
  start(cmd::kStartSegmentEditing, true);
  click({40, 30}), click({50, 40});
  EXPECT_EQ(places(other), places({{10, 30}, {40, 30}, {50, 40}, {50, 45}}));
}

/// A segment is laid anew beside a via. Through that another connection leads elsewhere, and a
/// third shares the segment.
TEST_F(Hand, ATrackThatIsLaidAnewLeavesTheViasOfOthers) {
  // The layer is the one the segment from x = 30 to 50 is laid on anew; it was on layer 2.
  const struct {
    const char* what;
    bool isUnrouted;
    int tool, layer;
  } cases[] = {{"in its gap", true, cmd::kDefaultRouting, 1},
               {"in its gap, as it was", true, cmd::kDefaultRouting, 2},
               {"without a gap", false, cmd::kDefaultRouting, 1},
               {"as a slide changes its layer", false, cmd::kStartSegmentEditing, 1}};
  start(cmd::kDefaultRouting, true);
  double y = -5;
  for (const auto& c : cases) {
    // Rows are 14 grids apart, as each reaches 7 grids along y. The last, at y = 51, ends at 58,
    // within the board's 60.
    y += 14;
    const PadOf from = pad({10, y});
    const auto routeOn = [&](Way way) {
      // Each way begins with the same track and via. From x = 30 they go on along layer 2: id and
      // sharing together as far as x = 50, other straight off along y.
      way.insert(way.begin(), {{10, y}, {30, y, 2, kVia}});
      return route(from, pad(way.back()), way, c.what);
    };
    const int id = routeOn({{50, y, 2}, {57, y + 7}}), sharing = routeOn({{50, y, 2}, {50, y + 7}});
    const int other = routeOn({{30, y + 7}});
    const auto before = copper();
    command(cmd::kZoomAll), command(cmd::kDefaultRouting);
    if (c.isUnrouted) hold({40, y}), command(cmd::kUnrouteSegment);
    command(c.tool), click({36, y}), command(cmd::kFirstLayer + c.layer);
    command(cmd::kFinish), command(IDM_LET_GO);

    EXPECT_TRUE(isRouted(id) && isRouted(sharing)) << c.what;
    EXPECT_EQ(places(other), places({{10, y}, {30, y}, {30, y + 7}})) << c.what;
    const auto viasAt = [&](double x) { return copper().count({int(x * kGrid), int(y * kGrid)}); };
    // Vias count once per connection. On layer 2 all is as before: three at x = 30, none at 50. On
    // layer 1 the change of sides moves to x = 50 for id and sharing, which makes two there, while
    // the one at x = 30 stays for the other connection.
    EXPECT_EQ(copper() == before, c.layer == 2) << c.what;
    EXPECT_EQ(viasAt(30), c.layer == 1 ? 1u : 3u) << c.what;
    EXPECT_EQ(viasAt(50), c.layer == 1 ? 2u : 0u) << c.what;
    EXPECT_EQ(faults(), "") << c.what;
  }
}

// The pointer leaves {40, 40} and returns before the first picture, so that both pictures are
// taken with the drag drawn at the same place.
TEST_F(Hand, AnOddAngleOfADragStandsOutAndLeavesNoTrace) {
  route({{10, 10}, {40, 40}, {70, 10}});
  start(cmd::kStartSegmentEditing);
  command(cmd::kAnyAngle), click({40, 40}), point({40, 41}), point({40, 40});
  const auto straight = pictureOf(window);
  const auto bandPixels = [&] { return std::ranges::count(pictureOf(window), 0xFFFFFFu); };
  const auto thin = bandPixels();
  // At {30, 30} the leg to {70, 10} is no longer at 45 degrees. It is drawn more heavily, with
  // over half as many white pixels again.
  point({30, 30});
  EXPECT_GT(bandPixels(), thin * 3 / 2);
  point({40, 40});
  EXPECT_TRUE(pictureOf(window) == straight);
}

// The drag works from the connection as it was when picked up. If it went on after a command had
// changed the board, its next step could bring back the old corners. Here the track must stay
// unrouted.
TEST_F(Hand, ADragGivesWayToACommandThatChangesItsConnection) {
  const int id = route({{10, 10}, {40, 40}, {70, 10}});
  start(cmd::kStartSegmentEditing);
  command(cmd::kAnyAngle), click({40, 40}), point({40, 30}), command(cmd::kAddCornerAfter);
  point({50, 30}), command(cmd::kUnrouteTrack);
  EXPECT_FALSE(hasTrack(*ConnGetPtr(id)));
}

// At {40, 40} both legs would cross the locked track at y = 30. After the first and the second
// failed drop the corner is still held; the third ends the drag. None of them changes the copper.
TEST_F(Hand, ADropThatCannotShoveMayBeTriedTwiceMore) {
  strategy.layerUse[2] = 0;
  route({{10, 10}, {40, 20}, {70, 10}});
  lock(route({{20, 30}, {60, 30}}));
  start(kManualShoveTool, true);
  prefs.autoRip = 0;
  command(cmd::kAnyAngle), click({40, 20});
  const auto before = copper();
  for (const bool goesOn : {true, true, false}) {
    click({40, 40});
    EXPECT_EQ(holdsConnection(), goesOn);
    EXPECT_EQ(copper(), before);
  }
}

// The first slide is stored at y = 25. The second is only under way when undo comes, so undo drops
// that one and leaves the stored slide alone.
TEST_F(Hand, UndoDuringASlideEndsOnlyThat) {
  const int id = route({{10, 10}, {20, 20}, {60, 20}, {70, 10}});
  start(cmd::kStartSegmentEditing);
  click({40, 20}), point({41, 20}), click({40, 25});
  ASSERT_EQ(places(id)[1].y, 25 * kGrid);
  click({40, 25}), point({41, 25}), point({40, 28}), command(cmd::kUndo);
  EXPECT_EQ(places(id)[1].y, 25 * kGrid);
  EXPECT_FALSE(holdsConnection());
}

// The new corner splits the segment from {10, 40} to {40, 40}. The track beyond that joint is
// shared with the other connection and must stay put in both.
TEST_F(Hand, ANewCornerLeavesTheTracksBeyondTheNextJointAlone) {
  const PadOf end = pad({40, 10});
  const int id = route(pad({10, 40}), end, {{10, 40, 2}, {40, 40, 1, kVia}, {40, 10}}, "N");
  const int other = route(pad({70, 40}), end, {{70, 40}, {40, 40}, {40, 10}}, "N");
  start(cmd::kStartSegmentEditing);
  command(cmd::kAnyAngle), click({25, 40}), click({25, 30});
  EXPECT_EQ(places(id), places({{10, 40}, {25, 30}, {40, 40}, {40, 10}}));
  EXPECT_EQ(places(other), places({{70, 40}, {40, 40}, {40, 10}}));
}

/// Such a connection holds copper that leads to no other pad, as vias that stitch a pour do.
TEST_F(Hand, ATrackToALoneViaAndBackSurvivesANewCornerInWhatItShares) {
  // The spur runs out to the via at {40, 40} and back to the pad where it began, so it passes the
  // shared segment twice. The new corner must turn up in it twice, once each way, or one of its
  // passes would keep the old straight track.
  const PadOf from = pad({10, 10});
  route(from, pad({70, 40}), {{10, 10}, {40, 10}, {70, 40}}, "N");
  const int spur =
      route(from, from, {{10, 10}, {40, 10}, {40, 40, 1, kVia}, {40, 10}, {10, 10}}, "N");
  start(cmd::kStartSegmentEditing);
  const auto before = copper();
  command(cmd::kAnyAngle), click({25, 10}), click({25, 20});
  EXPECT_EQ(places(spur),
            places({{10, 10}, {25, 20}, {40, 10}, {40, 40}, {40, 10}, {25, 20}, {10, 10}}));
  command(cmd::kUndo);
  EXPECT_EQ(copper(), before);
}

// Sliding the level segment from y = 20 to 25 shortens it between its diagonals to x = 25 and 55;
// at y = 30 it ends at 30 and 50. The gap to {60, 50} begins at its right end and must start from
// the new corner each time.
TEST_F(Hand, ALinkFollowsTheSlidingCornerThatItLeaves) {
  const PadOf from = pad({10, 10});
  route(from, pad({70, 10}), {{10, 10}, {20, 20}, {60, 20}, {70, 10}}, "N");
  const int link = route(from, pad({60, 50}), {{10, 10}, {20, 20}, {60, 20, 0}, {60, 50}}, "N");
  start(cmd::kStartSegmentEditing);
  for (const Step grip : {Step{44, 20}, Step{36, 25}}) {
    click(grip), point({grip.x + 1, grip.y}), click({grip.x, grip.y + 5});
    const double y = grip.y + 5;
    EXPECT_EQ(places(link), places({{10, 10}, {y, y}, {80 - y, y}, {60, 50}}));
  }
}

// The branch meets the level segment at {40, 20}, where the first connection has no corner. As the
// segment slides by 5, the branch gets 5 shorter or longer and still ends on it, and its far
// corner goes to {55, 25} or {65, 15}.
TEST_F(Hand, ABranchStaysOnTheTrackThatSlides) {
  const PadOf from = pad({10, 10}), to = pad({70, 10}), above = pad({40, 50});
  route(from, to, {{10, 10}, {20, 20}, {60, 20}, {70, 10}}, "N");
  const int track = route(above, to, {{40, 50}, {40, 20}, {60, 20}, {70, 10}}, "N");
  const int link = route(above, to, {{40, 50, 0}, {40, 20}, {60, 20}, {70, 10}}, "N");
  start(cmd::kStartSegmentEditing);
  const auto slide = [&](double by) { click({30, 20}), point({31, 20}), click({30, 20 + by}); };
  for (const double by : {5, -5}) {
    slide(by);
    for (const int branch : {track, link})
      EXPECT_EQ(places(branch), places({{40, 50}, {40, 20 + by}, {60 - by, 20 + by}, {70, 10}}));
    command(cmd::kUndo);
    EXPECT_EQ(places(track), places({{40, 50}, {40, 20}, {60, 20}, {70, 10}}));
  }
  // Lengthened to y = 15, the branch would cross this track at {40, 17}. The slide is then refused
  // as a whole, even with online checks off.
  route({{35, 17}, {45, 17}});  // on the way that the track would take
  slide(-5);
  EXPECT_EQ(places(track), places({{40, 50}, {40, 20}, {60, 20}, {70, 10}}));
}

/// A pad that a pour will reach has such a stub, which all connections of the pad share.
TEST_F(Hand, ALooseEndSlidesForAllConnectionsThatShareIt) {
  // The stub runs along y, so only the sideways part of the move to {45, 33} counts. Its loose end
  // goes from {40, 30} to {45, 30}, and both connections must have it there, once each.
  const PadOf from = pad({40, 40});
  const int id = route(from, pad({70, 10}), {{40, 40}, {40, 30, 0}, {70, 10}}, "N");
  const int other = route(from, pad({10, 10}), {{40, 40}, {40, 30, 0}, {10, 10}}, "N");
  start(cmd::kStartSegmentEditing);
  click({40, 36}), point({41, 36}), click({45, 33});
  for (const int stub : {id, other})
    EXPECT_EQ(std::ranges::count(places(stub), place({45, 30})), 1) << stub;
}

/// The vias lead to a pour, say.
TEST_F(Hand, WhatASlideCrossesOfItsOwnConnectionStays) {
  // Between the vias at {30, 30} and {30, 20} there is a gap. The lower track slides short of the
  // upper one (25), onto it (30) and beyond it (35). In each case the via at {30, 30} has to
  // remain, once.
  const PadOf from = pad({10, 30}), to = pad({10, 20});
  route(from, to, {{10, 30}, {30, 30, 0, kVia}, {30, 20, 1, kVia}, {10, 20}}, "N");
  start(cmd::kStartSegmentEditing);
  for (const double y : {25, 30, 35}) {
    click({20, 20}), point({20, 24}), click({20, y});
    EXPECT_EQ(copper().count({30 * kGrid, 30 * kGrid}), 1u) << y;
    command(cmd::kUndo);
  }
}

// The pad has copper on layer 1 only, so the route needs its via to reach layer 2. A drop at x =
// 10 would put that via into the pad. The slide keeps the last place it could take, x = 14, which
// is why the pointer stops there first.
TEST_F(Hand, ASlidingViaStaysOutOfAPadThatNeedsIt) {
  const PadOf from = surfacePad({10, 10}, 1);
  const int id =
      route(from, pad({50, 40}), {{10, 10}, {20, 10, 2, kVia}, {20, 40, 2}, {50, 40}}, "N");
  start(cmd::kStartSegmentEditing);
  click({20, 25}), point({19, 25}), point({14, 25}), click({10, 25});
  EXPECT_EQ(places(id), places({{10, 10}, {14, 10}, {14, 40}, {50, 40}}));
}

// The track is on layer 1 and the pad on layer 2, so the via at {70, 10} is what joins them.
TEST_F(Hand, AViaInAPadStaysWhenItsTrackSlides) {
  const int id = route(pad({10, 10}), surfacePad({70, 10}, 2),
                       {{10, 10}, {20, 20}, {60, 20}, {70, 10, 0, kVia}}, "N");
  start(cmd::kStartSegmentEditing);
  click({40, 20}), point({41, 20}), click({40, 25});
  EXPECT_EQ(places(id), places({{10, 10}, {25, 25}, {55, 25}, {70, 10}}));
  // The via is on the last corner, which copper() does not record, so the corners are searched
  // here.
  EXPECT_TRUE(std::ranges::any_of(cornersOf(*ConnGetPtr(id)), [](const DbCrn& corner) {
    return corner.via && placeOf(corner) == place({70, 10});
  }));
}

/// As a fan-out leaves them, to join surface pads with copper on the other side.
TEST_F(Hand, ViasBetweenTracksOnOneLayerStayWhileTheyLeadToAPour) {
  // Pads on layer 1, a via near each and a gap between the vias.
  const auto fannedOut = [&](double y, const char* net) {
    return route(surfacePad({10, y}, 1), surfacePad({70, y}, 1),
                 {{10, y}, {20, y, 0, kVia}, {60, y, 1, kVia}, {70, y}}, net);
  };
  const auto viasOf = [](int id) {
    return std::ranges::count_if(cornersOf(*ConnGetPtr(id)), [](const DbCrn& c) { return c.via; });
  };
  const int poured = fannedOut(10, "GND"), bare = fannedOut(40, "N");
  // The pour covers only the row at y = 10 and gets that row's net. The row at y = 40 has no pour
  // to reach.
  const int pour = board.obstacle({place({5, 5}), place({75, 5}), place({75, 20}), place({5, 20})},
                                  0, kObsCopperPour, 2);
  ObsGetPtr(pour)->net = ConnGetPtr(poured)->net;
  prefs.connectThruPours = 0;  // the link is there to be routed
  start(cmd::kDefaultRouting, true);
  for (const double y : {10, 40}) click({30, y}), click({40, y}), command(cmd::kFinish);
  // With all copper on layer 1 and no pour, the two vias join nothing, so the row becomes one
  // segment. In the other row they lead to the pour and must last through routing, changes of
  // layer and a slide.
  EXPECT_EQ(layersOf(bare), std::vector{1});
  EXPECT_TRUE(isRouted(poured));
  EXPECT_EQ(viasOf(poured), 2) << "after routing";
  for (const int layer : {2, 1}) hold({40, 10}), command(cmd::kFirstLayer + layer);
  EXPECT_EQ(viasOf(poured), 2) << "after changes of layer";
  command(cmd::kStartSegmentEditing), click({40, 10}), point({41, 10}), click({40, 14});
  EXPECT_EQ(viasOf(poured), 2) << "after a slide";
}

// Each of the six links crosses the others, so careless routing would soon meet another net.
// Random clicks and commands then look for a sequence that lets it happen.
TEST_F(Hand, NoClickMakesAShort) {
  for (int i = 0; i < 6; ++i) unrouted({10, 8.0 + 8 * i}, {90, 48.0 - 8 * i});
  start(cmd::kDefaultRouting, true);
  constexpr int kCommands[] = {
      cmd::kFinish,       cmd::kUndo,           cmd::kDelete,         cmd::kAddVia,
      cmd::kExchangeEnds, cmd::kFirstLayer + 1, cmd::kFirstLayer + 2, cmd::kBend,
      cmd::kUnrouteTrack, cmd::kAngles90,       cmd::kAngles135,      cmd::kNextConnection,
      IDM_LET_GO,         kManualShoveTool,     cmd::kDefaultRouting, cmd::kReconnectFromHere};
  // A fixed seed gives the same steps in each run, so the step named in a failure can be reached
  // again.
  std::mt19937 dice(7);
  size_t most = 0;
  for (int step = 0; step < 300; ++step) {
    if (!holdsConnection())
      command(cmd::kNextConnection), command(cmd::kZoomAll);
    else if (dice() % 3 != 0)
      click({4.0 + dice() % 92, 4.0 + dice() % 52});
    else
      command(kCommands[dice() % std::size(kCommands)]);
    // Only a report that mentions nets counts here; other faults may occur along the way. Checked
    // after each step, it points to the one that caused the short.
    ASSERT_EQ(faults().find("nets"), std::string::npos) << "step " << step << ": " << faults();
    ASSERT_EQ(AltGetDepth(), 0);
    most = std::max(most, copper().size());
  }
  // Guards against a run in which hardly anything was laid and the checks above had nothing to
  // find.
  EXPECT_GT(most, 10u);
}

}  // namespace
