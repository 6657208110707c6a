// The checks of the board, of the window and after an edit, and the verdict on them all.
#include "checked_board.h"
#include "editor/checks/segment_meeting.h"
#include "editor/edits/new_conflicts.h"
#include "editor/shell/settings/settings_section.h"

namespace {

// Places pads, tracks and copper on a small board, runs a check command and counts the markers by
// fault type. Markers stay on the board between commands, so a test either relies on a repeated
// check adding no duplicates or calls DbErrorInit before it counts again. Other tests change the
// rules, the preferences or the visible box by hand, or bend a track through curConn, before they
// run the check. The last test needs no board and calls the segment geometry directly.
TEST_F(Checks, EveryFaultIsMarkedOnce) {
  changeNet(route({{10, 10}, {20, 10}}), [](DbNet& net) { net.minLength = 20 * kGrid; });
  // The track goes on to layer 2 without a via and is the one layer fault. The next one makes the
  // same change with a via and must stay unmarked.
  route({{10, 20}, {15, 20, 2}, {20, 20}});
  route({{10, 25}, {15, 25, 2, kVia}, {20, 25}});
  route({{10, 32}, {30, 32}});
  // At y 32 this triangle covers x from 17 to 20, so the track above runs through it. With the net
  // OTHER it is both a short and copper that nothing of its own net reaches.
  const int area =
      board.obstacle({place({15, 30}), place({20, 30}), place({20, 35})}, 0, kObsCopperArea);
  ObsGetPtr(area)->net = int16_t(Board::net("OTHER"));
  command(cmd::kCheckRules);
  for (const int type : {kErrNetLength, kErrLayerChange, kErrCopperShort, kErrCopperUnconnected})
    EXPECT_EQ(markersOf(type), 1) << type;
  command(cmd::kCheckSpacing);
  EXPECT_EQ(markersOf(kErrTrackSpacing), 1);
  // The second round must find the same faults again without adding a marker for them.
  const size_t found = markers().size();
  command(cmd::kCheckRules);
  command(cmd::kCheckSpacing);
  EXPECT_EQ(markers().size(), found);
}

TEST_F(Checks, TwoTracksAreMarkedOnceWhereTheyMeet) {
  struct {
    Way one, other;
    int meetings = 1;
  } const pairs[] = {
      {{{10, 10}, {30, 10}}, {{10, 10}, {30, 10}}},                      // on each other
      {{{10, 10}, {20, 10}, {30, 10}}, {{12, 10}, {22, 10}, {32, 10}}},  // with corners between
      {{{10, 10}, {30, 10}}, {{20, 5}, {20, 30}}},                       // across
      {{{10, 10}, {30, 10}}, {{15, 10.1}, {40, 10.1}}},                  // side by side
      {{{10, 10}, {30, 10}}, {{20, 10, 2, kVia}, {20, 30, 2}}},          // at a via
      {{{10, 10, 1, kVia}, {10, 30}},
       {{10.2, 10, 2, kVia}, {30, 10, 2}},
       3},  // each via for itself
  };
  for (const auto& pair : pairs) {
    // The rows pile up on one board, so the pair is told apart by the sum of its ids. As ids rise,
    // the newest two have the largest sum: in the second row 3 + 4 = 7, while no other pair gets
    // beyond 2 + 4 = 6. The sum also makes it irrelevant which track the marker names first.
    const int sum = route(pair.one) + route(pair.other);
    command(cmd::kCheckSpacing);
    const auto isTheirs = [&](const DbError& marker) {
      return marker.kind1 == kKindConnection && marker.kind2 == kKindConnection &&
             marker.object1 + marker.object2 == sum;
    };
    EXPECT_EQ(std::ranges::count_if(markers(), isTheirs), pair.meetings) << &pair - pairs;
  }
}

TEST_F(Checks, AMissingViaIsMarkedAlsoAfterTheNetWasRebuiltFromItsCopper) {
  route({{10, 20}, {15, 20, 2}, {20, 25}});
  // The reconnection pass runs before the check, so the fault must still be found in the
  // connections as it leaves them.
  TraceAllReconn();
  command(cmd::kCheckRules);
  EXPECT_EQ(markersOf(kErrLayerChange), 1);
}

TEST_F(Checks, ALooseEndOnItsOwnNetLacksAVia) {
  const PadOf hub = pad({10, 20});
  route(hub, pad({40, 20}), {{10, 20}, {40, 20}}, "N");
  // Layer 0 leaves the first stretch open, so this track starts loose at (20, 20) on layer 2,
  // right over the hub's track on layer 1. That is the one place where a via is lacking; the next
  // start, at y 21, is a step beside that track.
  route(hub, pad({20, 30}), {{10, 20, 0}, {20, 20, 2}, {20, 30}}, "N");
  route(hub, pad({25, 30}), {{10, 20, 0}, {25, 21, 2}, {25, 30}}, "N");        // beside it
  route(hub, pad({30, 30}), {{10, 20, 0}, {30, 20, 2, kVia}, {30, 30}}, "N");  // with its via
  command(cmd::kCheckRules);
  ASSERT_EQ(markersOf(kErrLayerChange), 1);
  EXPECT_EQ(markers().back().x, 20 * kGrid);
}

TEST_F(Checks, AnArcIsMeasuredAlongItsCurve) {
  const int arc = route({{30, 20}, {20, 20}, {20, 30}});
  ConnGetPtr(arc)->corner[1].flags = kCornerArc | kCornerCounterClockwise;
  // A quarter circle of radius 10 is 10 * pi / 2 = 5 * pi, about 15.7 steps, where the two legs
  // through the corner would give 20.
  EXPECT_NEAR(NetRoutedLength(latestConn(arc).net, 0), 5 * std::numbers::pi * kGrid, 1);
  pad({25, 25}), pad({25, 20});  // on its chord and on a radius
  command(cmd::kCheckSpacing);
  EXPECT_TRUE(markers().empty());
  // This pad is 7.5 * sqrt(2), about 10.6 steps, from the centre at (20, 20), so it lies 0.6 steps
  // from the curve. The pad on the chord is about 7.1 steps from the centre and keeps well clear.
  pad({27.5, 27.5});
  command(cmd::kCheckSpacing);
  EXPECT_EQ(markersOf(kErrTrackSpacing), 1);
}

TEST_F(Checks, LooseTracksTouchOnlyThoseOfTheirNet) {
  const int across = board.obstacle({{20 * kGrid, 30 * kGrid}, {40 * kGrid, 30 * kGrid}});
  const int upright = board.obstacle({{30 * kGrid, 30 * kGrid}, {30 * kGrid, 50 * kGrid}});
  for (const int id : {across, upright}) ObsGetPtr(id)->flags = kObsLooseTrack;
  command(cmd::kCheckSpacing);
  EXPECT_EQ(markersOf(kErrObstacleSpacing), 0);
  // The two lines meet at (30, 30). Nothing but their nets changes between the two checks, so it
  // is the different nets that turn the contact into a fault.
  ObsGetPtr(across)->net = int16_t(Board::net("A"));
  ObsGetPtr(upright)->net = int16_t(Board::net("B"));
  command(cmd::kCheckSpacing);
  EXPECT_GT(markersOf(kErrObstacleSpacing), 0);
}

TEST_F(Checks, TheLinesOfADimensionTouchOnlyEachOther) {
  const int across = board.obstacle({{20 * kGrid, 30 * kGrid}, {40 * kGrid, 30 * kGrid}});
  const int upright = board.obstacle({{20 * kGrid, 20 * kGrid}, {20 * kGrid, 40 * kGrid}});
  for (const int id : {across, upright}) ObsGetPtr(id)->flags = kObsDimension;
  command(cmd::kCheckSpacing);
  EXPECT_EQ(markersOf(kErrObstacleSpacing), 0);
  // A plain line without the dimension flag crosses the horizontal one at (30, 30), which shows
  // that the exemption holds between dimension lines and not against other obstacles.
  board.obstacle({{30 * kGrid, 20 * kGrid}, {30 * kGrid, 40 * kGrid}});
  command(cmd::kCheckSpacing);
  EXPECT_GT(markersOf(kErrObstacleSpacing), 0);
}

TEST_F(Checks, JumpersAndPlanesHaveRulesOfTheirOwn) {
  while (boardHeader().layerCount < 4) LevCreate();
  for (const auto& [layer, flags] : {std::pair<int, int>{2, kLayerJumper | kLayerNoVerticalJumpers},
                                     {3, kLayerPlane},
                                     {4, kLayerDrill}}) {
    DbLev record = *LevGetPtr(layer);
    record.flags = int16_t(flags);
    record.trackToPad = record.padToPad = kClearance;
    LevPut(layer, &record);
  }
  // Vias and small pads get neither a shape on the plane nor a hole, which leaves the big
  // padstack, used by one pad and one loose via, as the one whose plane clearance can fail.
  for (const int padstack : {kVia, kSmallPad})
    for (const int layer : {3, 4}) board.padstack(padstack, kShapeNone, 0, 0, layer);
  board.padstack(kBigPad, kShapeRound, 1000, 1000, 3);
  board.padstack(kBigPad, kShapeRound, 500, 500, 4);
  pad({80, 80}, kBigPad);
  DbObs& looseVia = *ObsGetPtr(board.obstacle({{80 * kGrid, 60 * kGrid}}));
  looseVia.flags = kObsLooseTrack, looseVia.corner[0].via = kBigPad;
  route({{10, 10}, {15, 10, 2, kVia}, {20, 10, 1, kVia}, {25, 10}});
  // Its stretch on the jumper layer runs from y 15 to y 20 and breaks the ban on vertical jumpers.
  // The track before it makes the same layer changes with a horizontal stretch and is allowed.
  const int upright = route({{40, 10}, {40, 15, 2, kVia}, {40, 20, 1, kVia}, {40, 25}});
  command(cmd::kCheckSpacing);
  EXPECT_EQ(markersOf(kErrJumperSegment), 1);
  EXPECT_EQ(markersOf(kErrPlaneClearance), 0);
  LevGetPtr(3)->padToPad = kClearance / 2;  // the film keeps that around every hole
  command(cmd::kCheckSpacing);
  EXPECT_EQ(markersOf(kErrPlaneClearance), 2);

  DbAttr plane;
  AttrGet(kAttrNetPlane, kKindNet, latestConn(upright).net, 3, &plane);
  // With this value the net belongs to the plane on layer 3. Both its end pins use the small
  // padstack, which has no shape there, hence two pins that do not reach it.
  plane.value = 1;
  AttrPut(&plane);
  command(cmd::kCheckRules);
  EXPECT_EQ(markersOf(kErrPlaneNotReached), 2);

  // On the plane's own net the loose via needs no distance from it, so one of the two clearance
  // faults goes and the pad's remains.
  looseVia.net = latestConn(upright).net;  // it joins the plane now
  DbErrorInit();
  command(cmd::kCheckSpacing);
  EXPECT_EQ(markersOf(kErrPlaneClearance), 1);
}

TEST_F(Checks, ASlotIsMeasuredToTheEdgeThatThePlaneHasAroundIt) {
  const int plane = LevCreate(), drill = LevCreate();
  LevGetPtr(plane)->flags = kLayerPlane, LevGetPtr(drill)->flags = kLayerDrill;
  // The two distances differ so that the rows show which one counts: a margin of 300 passes and
  // one of 299 fails, so the limit is trackToPad and not the 200 of padToPad.
  LevGetPtr(plane)->trackToPad = 300, LevGetPtr(plane)->padToPad = 200;
  const int padstack = ThruCreate();
  pad({50, 50}, padstack);
  const struct {
    Point room, slot;  // half sizes
    int quarterTurns, faults;
  } rows[] = {{{1000, 600}, {700, 300}, 0, 0}, {{1000, 599}, {700, 300}, 0, 1},
              {{900, 900}, {300, 700}, 0, 1},  {{1000, 600}, {300, 700}, 0, 1},
              {{1000, 600}, {300, 700}, 1, 0}, {{0, 0}, {300, 700}, 0, 1}};
  for (const auto& [room, slot, quarterTurns, faults] : rows) {
    board.padstack(padstack, room.x ? kShapeOblong : kShapeNone, room.x, room.y, plane);
    board.padstack(padstack, kShapeOblong, slot.x, slot.y, drill);
    // The turn applies to the slot alone. Unturned, a slot of 300 by 700 sticks out of a room of
    // 1000 by 600; after a quarter turn it is 700 by 300 and leaves 300 on each side.
    ThruGetPtr(padstack)->level[drill].angle = int16_t(quarterTurns * kQuarterTurn);
    DbErrorInit();
    command(cmd::kCheckSpacing);
    EXPECT_EQ(markersOf(kErrPlaneClearance), faults) << room.x << ' ' << room.y << ' ' << slot.x;
  }
}

TEST_F(Checks, APinJoinsItsLayersOnlyByAPlatedHoleThatLeavesItsPad) {
  const int drill = LevCreate();
  LevGetPtr(drill)->flags = kLayerDrill;
  const PadOf hub = pad({50, 50}, kBigPad);
  // This is the half width of the pad on layer 1. A hole one unit smaller still leaves copper to
  // join the layers, while a hole of the full size takes the pad away, which is reported as
  // unconnected copper and not as a layer change.
  const int size = ThruGetPtr(kBigPad)->level[1].left;
  // The small padstack gets a real hole, as one row puts it into the hub's pad as a via, to join
  // the layers that the hub without a hole does not.
  board.padstack(kSmallPad, kShapeRound, 100, 100, drill);
  route(hub, pad({20, 50}), {{50, 50}, {20, 50}}, "N");
  const int second = route(hub, pad({80, 50}), {{50, 50, 2}, {80, 50}}, "N");
  const struct {
    int hole, flags, layer, viaInPad, changes, unconnected;
  } rows[] = {{500, 0, 2, 0, 0, 0},
              {500, kPadstackNonPlated, 1, 0, 0, 0},
              {500, kPadstackNonPlated, 2, 0, 1, 0},
              {0, 0, 1, 0, 0, 0},
              {0, 0, 2, 0, 1, 0},
              {0, 0, 2, kSmallPad, 0, 0},
              {size - 1, 0, 2, 0, 0, 0},
              {size, 0, 2, 0, 0, 1}};
  for (const auto& [hole, flags, layer, viaInPad, changes, unconnected] : rows) {
    board.padstack(kBigPad, hole ? kShapeRound : kShapeNone, hole, hole, drill);
    // The first track stays as it is, so layer 1 here needs no joining at the hub, and layer 2
    // needs a plated hole or a via in the pad.
    ConnGetPtr(second)->corner[0].layer = uint8_t(layer);
    ConnGetPtr(second)->corner[0].via = uint8_t(viaInPad);
    ThruGetPtr(kBigPad)->flags = int16_t(flags);
    DbErrorInit();
    command(cmd::kCheckRules);
    EXPECT_EQ(markersOf(kErrLayerChange), changes) << hole << " " << flags << " " << layer;
    EXPECT_EQ(markersOf(kErrCopperUnconnected), unconnected) << hole;
  }
}

TEST_F(Checks, UnroutingIsOneUndoThatACheckOfTheWindowLeavesAlone) {
  const int across = route({{40, 60}, {80, 60}}), above = route({{40, 70}, {80, 70}});
  // These short tracks cross the two long ones at x 50 and 70, which gives the connection check a
  // reason to unroute both.
  for (const double x : {50, 70}) route({{x, 55}, {x, 65}}), route({{x, 67}, {x, 75}});
  // The end pads of this track are half a step apart. They come too close on both layers, yet
  // count as one fault.
  route({{55, 50}, {55.5, 50}});
  command(cmd::kCheckConnections);
  EXPECT_FALSE(isRouted(across) || isRouted(above));
  command(cmd::kCheckWindowSpacing);
  EXPECT_EQ(markersOf(kErrPadSpacing), 1);  // of two pads that meet on two layers
  EXPECT_EQ(Ui->kind, kDesignWindow);
  // One undo must bring back both tracks although a window check ran in between. If that check had
  // stored an undo step of its own, this command would take back that one instead.
  command(cmd::kUndo);
  EXPECT_TRUE(isRouted(across) && isRouted(above));
}

TEST_F(Checks, OnlineMarkersLastUntilTheNextCheckAndSpareOthers) {
  const int moving = route({{50, 60}, {70, 60}});
  route({{60, 62}, {60, 70}});
  // This marker carries the online flag but does not concern the track being edited, so it must
  // outlive the edits below and be the one left at the end.
  addMarker({kErrNetLength, place({5, 5})}, kMarkerOnline);
  command(cmd::kOnlineChecks);
  Ui->tool = kRouteTool;
  ASSERT_EQ(Ui->kind, kRouteWindow);
  ASSERT_EQ(UrObjValidate(0), 1);
  const auto bendTo = [&](double y) {
    // The level lasts for one call, so each bend starts again from the straight stored track. If
    // the bend to y 65 stayed, the later one to y 55 would still touch the other track and the
    // count would not fall to 1.
    const EditLevel edit;
    ConnCpy(&curConn, &latestConn(moving));
    EXPECT_TRUE(insertCorner(curConn, 0, place({60, y})));
    AltPut(kKindConnection, moving, UrObjFindConn(moving), &curConn);
    drcAfterEdit(1, false);
    return markers().size();
  };
  const size_t crossing = bendTo(65);
  EXPECT_GT(crossing, 1u);
  // The same bend again replaces its markers instead of adding to them.
  EXPECT_EQ(bendTo(65), crossing);
  EXPECT_EQ(bendTo(55), 1u);
}

TEST_F(Checks, APartThatIsDraggedOntoAnotherMarksBothUntilItLeaves) {
  for (const double x : {40, 70}) {
    const int footprint = CompGetPtr(pad({x, 60}, kBigPad).component)->footprint;
    // Each outline reaches 5 steps to either side of its part. Dragged to x 63 the first covers 58
    // to 68 and overlaps the other's 65 to 75, which marks both parts; at 45 or 50 it ends at 50
    // or 55 and is clear.
    board.obstacle({place({-5, -5}), place({5, -5}), place({5, 5}), place({-5, 5})}, footprint,
                   kObsPlacementOutline);
  }
  CompRecalc();
  changeHeader([](dbView& header) { header.placementGridX = header.placementGridY = kGrid; });
  prefs.allowDrcErrors = 1;
  platform::moveWindow(ApplicWindow, {0, 0, 1100, 900});
  command(cmd::kOnlineChecks);
  command(kComponentTool);
  const auto pixelOf = [](double x) {
    // The view is prepared before each conversion, as the pixels depend on its current state.
    ViewDcPrepare(1);
    return platform::Point{ViewPixelX(place({x, 60}).x), ViewPixelY(place({x, 60}).y)};
  };
  const auto markersAt = [&](double x) {
    platform::script::moveMouse(window, pixelOf(x));
    platform::script::settle();
    return markers().size();
  };
  // The pointer is first brought over the part, then the click picks it up, and later moves drag
  // it.
  markersAt(40);
  platform::script::click(window, pixelOf(40));
  platform::script::settle();
  EXPECT_EQ(markersAt(45), 0u);
  EXPECT_EQ(markersAt(63), 2u);
  EXPECT_EQ(markersAt(50), 0u);
  const auto putDownAt = [&](double x) {
    markersAt(x);
    platform::script::click(window, pixelOf(x));
    platform::script::settle();
    command(IDM_LET_GO), drcFollowBoard();
    return markers().size();
  };
  EXPECT_EQ(putDownAt(63), 2u) << "they stay for as long as the parts overlap";
  markersAt(63), platform::script::click(window, pixelOf(63));
  EXPECT_EQ(putDownAt(50), 0u);
}

TEST_F(Checks, OfTheWindowLeaveWhatEditsHaveMarkedElsewhere) {
  openWindow();
  AltPush();
  for (const double at : {20, 90}) {
    const int id = route({{at, at}, {at + 10, at}});
    // This track stands 2 steps above the middle of the first one. The bend to 5 steps, put in
    // below, runs into it, so each of the two places gets marked when the edits are stored.
    route({{at + 5, at + 2}, {at + 5, at + 10}});
    ConnCpy(&curConn, &latestConn(id));
    ASSERT_TRUE(insertCorner(curConn, 0, place({at + 5, at + 5})));
    AltPut(kKindConnection, id, 0, &curConn);
  }
  storeAndMark([] { AltPopKeepingUndo(1); });
  const size_t marked = markers().size();
  ASSERT_GE(marked, 2u);
  prefs.checkWindowOnly = 1;
  UrState.mapPinned = true;
  // The box ends at 60, so the place at 20 is checked again and the one at 90 is not. An equal
  // count at the end means that the first was found anew without duplicates and the second was
  // left alone.
  UrState.mapBox = {0, 0, place({60, 60}).x, place({60, 60}).y};
  verify();
  EXPECT_EQ(markers().size(), marked);
}

TEST_F(Checks, SilkscreenOnAPadGetsOneMarker) {
  while (boardHeader().layerCount < 4) LevCreate();
  int layer = 0;
  for (const char* name : {"TOP", "BOTTOM", "SSTOP", "SSBOT"}) {
    DbLev record = *LevGetPtr(++layer);
    record.name = NameCreate(name);
    record.flags = layer <= 2 ? kLayerRouting : kLayerDocument;
    LevPut(layer, &record);
  }
  pad({20, 20}, kBigPad), pad({30, 20}, kBigPad);
  board.obstacle({place({10, 20}), place({40, 20})}, 0, kObsTrack, 3);
  board.obstacle({place({10, 22}), place({40, 22})}, 0, kObsTrack, 3);
  board.obstacle({place({15, 15}), place({25, 15}), place({25, 25}), place({15, 25})}, 0,
                 kObsCopperArea, 4);
  // Assigning instead of adding a flag turns the other rules off, so the count below is not mixed
  // with theirs.
  drcRulesInForce = kDrcSilkInHoles;
  command(cmd::kCheckRules);
  // The line at y 20 runs over both pads and the area covers the first as well. That makes at
  // least three overlaps, but each pad gets a single marker.
  EXPECT_EQ(markersOf(kErrSilkOverPad), 2);

  DbErrorInit();
  UrState.mapPinned = true;
  const Point low = place({27, 10}), high = place({50, 21});
  UrState.mapBox = {low.x, low.y, high.x, high.y};
  command(cmd::kCheckWindow);
  ASSERT_EQ(markersOf(kErrSilkOverPad), 1);  // the line's: the area lies on the other pad
  EXPECT_GE(markers()[0].x, low.x);
}

TEST_F(Checks, TheMenusCheckFindsEverySortOfFaultWithTheSettingsAsShipped) {
  changeNet(route({{10, 10}, {20, 10}}), [](DbNet& net) { net.minLength = 20 * kGrid; });
  route({{10, 20}, {15, 20, 2}, {20, 20}});
  // The rules come from the settings section instead of the values the fixture works with, so a
  // default that dropped either of these checks would fail here.
  prefs.drcRules = SettingsSection("PREFERENCES").number("DRC_RULES");
  platform::script::dialog("key Enter");
  chooseFromMenu(cmd::kCheckDesign);
  EXPECT_EQ(markersOf(kErrNetLength), 1);
  EXPECT_EQ(markersOf(kErrLayerChange), 1);
}

TEST_F(Checks, CopperFarOffTheBoardIsMarked) {
  route({{10, 10}, {20, 10}});
  route({{kSide + 30, 10}, {kSide + 40, 10}});
  EXPECT_NE(verify(), "Verify Board Design: No errors found.");
  ASSERT_EQ(markersOf(kErrTrackSpacing), 1);
  // The marker sits at the start of the outer track, which shows that the track inside the outline
  // is not the one reported.
  EXPECT_EQ(std::ranges::count(markers(), (kSide + 30) * kGrid, &DbError::x), 1);
}

TEST_F(Checks, TheVerdictTellsOfOpenConnectionsAndOfChecksThatCouldNotRun) {
  route({{10, 10}, {20, 10}});
  EXPECT_EQ(verify(), "Verify Board Design: No errors found.");
  drcRulesInForce |= kDrcSilkInHoles;
  const auto rename = [](const char* layer, const char* name) {
    const int id = LevFind(layer);
    DbLev renamed = *LevGetPtr(id);
    renamed.name = NameCreate(name);
    LevPut(id, &renamed);
  };
  rename("SSTOP", "LEGEND");
  // With the rule on and one of the two silkscreen layers no longer found by its name, the check
  // cannot be finished, and the verdict must not claim that there are no errors.
  EXPECT_EQ(verify(), "Board Design Check: Check not complete.");
  // Connection 1 is the 10-step track from above, so a limit of one step makes it the single
  // error.
  changeNet(1, [](DbNet& net) { net.maxLength = kGrid; });
  EXPECT_EQ(verify(), "Verify Board Design: One error found. Check not complete.");
  rename("SSBOT", "LEGEND2");
  EXPECT_EQ(verify(), "Verify Board Design: One error found.") << "there is no silkscreen at all";
  drcRulesInForce &= ~kDrcSilkInHoles;
  unrouted({10, 30}, {20, 30});
  // Layer 0 leaves the second half open, so this connection counts as not routed, together with
  // the unrouted one before it.
  route({{10, 40}, {15, 40, 0}, {20, 40}});
  EXPECT_EQ(verify(), "Verify Board Design: One error found.\n\n2 connections are not routed yet.");
}

TEST_F(Checks, TheVerdictCountsThePadsThatAPourDoesNotReach) {
  const PadOf free = pad({20, 20}, kBigPad), walledIn = pad({60, 60}, kBigPad);
  route(free, walledIn, {{20, 20, 0}, {60, 60}}, "GND");
  // The track goes round the second pad and leaves an opening of about 1.1 steps between (57.5,
  // 58.5) and (58, 57.5), which the pour does not get through.
  route({{58, 57.5}, {62.5, 57.5}, {62.5, 62.5}, {57.5, 62.5}, {57.5, 58.5}});
  DbObs& pour = *ObsGetPtr(board.obstacle(
      {place({5, 5}), place({100, 5}), place({100, 100}), place({5, 100})}, 0, kObsCopperPour));
  pour.net = int16_t(Board::net("GND"));
  pour.width = kWidth, pour.clearance = kClearance;
  // The first value is repeated to show that a second run gives the same verdict, and the last
  // hides the pour, which must not change what counts as connected.
  for (const int isHidden : {0, 0, 1}) {
    prefs.disableCopperPour = isHidden;
    const std::string verdict = verify();
    EXPECT_EQ(markers().size(), 1u);
    EXPECT_EQ(verdict,
              "Verify Board Design: One error found.\n\nOne connection is not routed yet.");
  }
}

TEST_F(Checks, SteeringShowsTheFaultsOfATrialAndTakesThemBack) {
  const int steered = route({{50, 60}, {70, 60}});
  route({{60, 62}, {60, 70}});
  command(cmd::kOnlineChecks);
  ASSERT_EQ(UrObjValidate(0), 1);
  ConnCpy(&curConn, &latestConn(steered));
  ASSERT_TRUE(insertCorner(curConn, 0, place({60, 65})));
  EXPECT_FALSE(checkConnShowErrors(steered, UrObjFindConn(steered), &curConn, 1));
  const size_t found = markers().size();
  EXPECT_GT(found, 0u);
  // The same trial again must replace its markers, not double them.
  checkConnShowErrors(steered, UrObjFindConn(steered), &curConn, 1);
  EXPECT_EQ(markers().size(), found);
  // The bend exists in curConn alone, so the stored track still has its two places.
  EXPECT_EQ(places(steered).size(), 2u);
  EXPECT_EQ(deleteConnMarkers(steered), 0);
  EXPECT_TRUE(markers().empty());
  // The call that had markers to remove returned 0; with none left it returns 1.
  EXPECT_EQ(deleteConnMarkers(steered), 1);
}

TEST(Segments, MeetInOneOfFourWays) {
  const struct {
    Point b1, b2;
    SegMeeting how;
    Point at;
  } cases[] = {{{0, 100}, {100, 0}, kSegsCross, {50, 50}},
               {{100, 100}, {200, 200}, kSegsEndToEnd, {100, 100}},
               {{50, 50}, {200, 200}, kSegsOverlap, {50, 50}},
               {{52, 50}, {90, 10}, kSegsCross, {52, 50}},
               {{60, 50}, {90, 10}, kSegsApart, {}}};
  for (const auto& c : cases) {
    Point at;
    EXPECT_EQ(segIntersect({0, 0}, {100, 100}, c.b1, c.b2, &at), c.how);
    EXPECT_EQ(at, c.at);
  }
}

}  // namespace
