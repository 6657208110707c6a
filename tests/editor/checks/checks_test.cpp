// The checks, the clean-up, tuning and test points, through the commands of the design window.
#include "editor/checks/checks.h"

#include <random>

#include "editor/checks/segment_meeting.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/dialogs/settings_in_force.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "support/mapped_board.h"
#include "support/markers.h"
#include "support/windows.h"
#include "zibdb/edit_level.h"

namespace {

class Checks : public MappedBoard {
 protected:
  Checks() {
    board.obstacle({{0, 0}, place({kSide, 0}), place({kSide, kSide}), place({0, kSide})}, 0,
                   kObsBoardOutline, 0);
    drcRulesInForce &= ~kDrcSilkInHoles;
  }

  void command(int id) {
    if (!window) {
      SfPut(&strategy);
      DbCalcMinMax();
      UWindowCreate(kDesignWindow, 0, 1);
      window = activeWindow();
      command(cmd::kZoomAll);
    }
    platform::sendMessage(window, platform::WM_COMMAND, id);
    platform::script::settle();
  }

  void cleanUp() {
    platform::script::dialog("key Enter");
    command(cmd::kCleanUp);
  }

  template <class Change>
  static void changeNet(int connection, Change change) {
    DbNet net = *NetGetPtr(latestConn(connection).net);
    change(net);
    NetPut(latestConn(connection).net, &net);
  }

  TestFrame frame;
  platform::WindowId window = nullptr;
};

TEST_F(Checks, EveryFaultIsMarkedOnce) {
  changeNet(route({{10, 10}, {20, 10}}), [](DbNet& net) { net.minLength = 20 * kGrid; });
  route({{10, 20}, {15, 20, 2}, {20, 20}});
  route({{10, 25}, {15, 25, 2, kVia}, {20, 25}});
  route({{10, 32}, {30, 32}});
  const int area =
      board.obstacle({place({15, 30}), place({20, 30}), place({20, 35})}, 0, kObsCopperArea);
  ObsGetPtr(area)->net = int16_t(Board::net("OTHER"));
  command(cmd::kCheckRules);
  for (const int type : {kErrNetLength, kErrLayerChange, kErrCopperShort, kErrCopperUnconnected})
    EXPECT_EQ(markersOf(type), 1) << type;
  command(cmd::kCheckSpacing);
  EXPECT_EQ(markersOf(kErrTrackSpacing), 1);
  const size_t found = markers().size();
  command(cmd::kCheckRules);
  command(cmd::kCheckSpacing);
  EXPECT_EQ(markers().size(), found);
}

TEST_F(Checks, AMissingViaIsMarkedAlsoAfterTheNetWasRebuiltFromItsCopper) {
  route({{10, 20}, {15, 20, 2}, {20, 25}});
  TraceAllReconn();
  command(cmd::kCheckRules);
  EXPECT_EQ(markersOf(kErrLayerChange), 1);
}

TEST_F(Checks, AnArcIsMeasuredAlongItsCurve) {
  const int arc = route({{30, 20}, {20, 20}, {20, 30}});
  ConnGetPtr(arc)->corner[1].flags = kCornerArc | kCornerCounterClockwise;
  EXPECT_NEAR(NetRoutedLength(latestConn(arc).net, 0), 5 * std::numbers::pi * kGrid, 1);
  pad({25, 25}), pad({25, 20});  // on its chord and on a radius
  command(cmd::kCheckSpacing);
  EXPECT_TRUE(markers().empty());
  pad({27.5, 27.5});
  command(cmd::kCheckSpacing);
  EXPECT_EQ(markersOf(kErrTrackSpacing), 1);
}

TEST_F(Checks, JumpersAndPlanesHaveRulesOfTheirOwn) {
  while (boardHeader().layerCount < 4) LevCreate();
  for (const auto& [layer, flags] : {std::pair<int, int>{2, kLayerJumper | kLayerNoVerticalJumpers},
                                     {3, kLayerPlane},
                                     {4, kLayerDrill}}) {
    DbLev record = *LevGetPtr(layer);
    record.flags = int16_t(flags);
    record.trackToPad = kClearance;
    LevPut(layer, &record);
  }
  for (const int padstack : {kVia, kSmallPad})
    for (const int layer : {3, 4}) board.padstack(padstack, kShapeNone, 0, 0, layer);
  board.padstack(kBigPad, kShapeRound, 1000, 1000, 3);
  board.padstack(kBigPad, kShapeRound, 500, 500, 4);
  pad({80, 80}, kBigPad);
  route({{10, 10}, {15, 10, 2, kVia}, {20, 10, 1, kVia}, {25, 10}});
  const int upright = route({{40, 10}, {40, 15, 2, kVia}, {40, 20, 1, kVia}, {40, 25}});
  command(cmd::kCheckSpacing);
  EXPECT_EQ(markersOf(kErrJumperSegment), 1);
  EXPECT_EQ(markersOf(kErrPlaneClearance), 1);

  DbAttr plane;
  AttrGet(kAttrNetPlane, kKindNet, latestConn(upright).net, 3, &plane);
  plane.value = 1;
  AttrPut(&plane);
  command(cmd::kCheckRules);
  EXPECT_EQ(markersOf(kErrPlaneNotReached), 2);
}

TEST_F(Checks, UnroutingIsOneUndoThatACheckOfTheWindowLeavesAlone) {
  const int across = route({{40, 60}, {80, 60}}), above = route({{40, 70}, {80, 70}});
  for (const double x : {50, 70}) route({{x, 55}, {x, 65}}), route({{x, 67}, {x, 75}});
  route({{55, 50}, {55.5, 50}});
  command(cmd::kCheckConnections);
  EXPECT_FALSE(isRouted(across) || isRouted(above));
  command(cmd::kCheckWindowSpacing);
  EXPECT_EQ(markersOf(kErrPadSpacing), 4);  // each of two pads, on two layers
  EXPECT_EQ(Ui->kind, kDesignWindow);
  command(cmd::kUndo);
  EXPECT_TRUE(isRouted(across) && isRouted(above));
}

TEST_F(Checks, OnlineMarkersLastUntilTheNextCheckAndSpareOthers) {
  const int moving = route({{50, 60}, {70, 60}});
  route({{60, 62}, {60, 70}});
  addMarker({kErrNetLength, place({5, 5})}, kMarkerOnline);
  command(cmd::kOnlineChecks);
  Ui->tool = kRouteTool;
  ASSERT_EQ(Ui->kind, kRouteWindow);
  ASSERT_EQ(UrObjValidate(0), 1);
  const auto bendTo = [&](double y) {
    const EditLevel edit;
    ConnCpy(&curConn, &latestConn(moving));
    EXPECT_TRUE(insertCorner(curConn, 0, place({60, y})));
    AltPut(kKindConnection, moving, UrObjFindConn(moving), &curConn);
    drcAfterEdit(1, kOnlineRenew);
    return markers().size();
  };
  const size_t crossing = bendTo(65);
  EXPECT_GT(crossing, 1u);
  EXPECT_EQ(bendTo(65), crossing);
  EXPECT_EQ(bendTo(55), 1u);
}

TEST_F(Checks, APartThatIsDraggedOntoAnotherMarksBothUntilItLeaves) {
  for (const double x : {40, 70}) {
    const int footprint = CompGetPtr(pad({x, 60}, kBigPad).component)->footprint;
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
    ViewDcPrepare(1);
    return platform::Point{ViewPixelX(place({x, 60}).x), ViewPixelY(place({x, 60}).y)};
  };
  const auto markersAt = [&](double x) {
    platform::script::moveMouse(window, pixelOf(x));
    platform::script::settle();
    return markers().size();
  };
  markersAt(40);
  platform::script::click(window, pixelOf(40));
  platform::script::settle();
  command(cmd::kFollowPointer);
  EXPECT_EQ(markersAt(45), 0u);
  EXPECT_EQ(markersAt(63), 2u);
  EXPECT_EQ(markersAt(50), 0u);
  command(IDM_LET_GO);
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
  drcRulesInForce = kDrcSilkInHoles;
  command(cmd::kCheckRules);
  EXPECT_EQ(markersOf(kErrSilkOverPad), 2);
}

TEST_F(Checks, DoubledCopperCountsOnceOnEachLayer) {
  const auto add = [&](double from, double to, int layer) {
    const PadOf start = pad({from, 10});
    route(start, pad({to, 10}), {{from, 10, layer}, {to, 10}}, "N");
    return NetRoutedLength(Board::net("N"), 0) / kGrid;
  };
  add(10, 20, 1), add(40, 30, 1);
  EXPECT_EQ(add(15, 35, 1), 30);
  EXPECT_EQ(add(15, 35, 2), 50);
  EXPECT_EQ(NetCheck(Board::net("N")), 4);
}

TEST_F(Checks, TuningLengthensShortNetsAndLayerSixteenDoesNot) {
  const int shortest = route({{10, 20}, {60, 20}}), partner = route({{10, 60}, {100, 60}});
  const int hemmedIn = route({{10, 40}, {60, 40}});
  route({{5, 41}, {70, 41}});
  for (const int id : {shortest, partner}) changeNet(id, [](DbNet& net) { net.lengthGroup = 1; });
  changeNet(hemmedIn, [](DbNet& net) { net.minLength = 80 * kGrid; });
  const auto lengthOf = [](int id) { return NetRoutedLength(latestConn(id).net, 0) / kGrid; };
  command(cmd::kFirstLayer + 16);
  EXPECT_EQ(lengthOf(shortest), 50);
  command(cmd::kTuneLengths);
  EXPECT_NEAR(lengthOf(shortest), 90, 0.6);
  EXPECT_NEAR(lengthOf(hemmedIn), 80, 0.6);
  EXPECT_EQ(faults(), "");
  command(cmd::kUndo);
  EXPECT_EQ(lengthOf(shortest) + lengthOf(hemmedIn), 100);
}

TEST_F(Checks, TestPointsAreMissedPlacedAtTheirPitchAndTakenAway) {
  DbThru via = *ThruGetPtr(kVia);
  via.flags |= kPadstackTestPoint;
  ThruPut(kVia, &via);
  FrViaSetupDatabase();
  changeHeader([](dbView& header) { header.testPitch = 10 * kGrid, header.testPinsThrough = 0; });
  for (const double y : {20, 24})
    changeNet(route({{10, y}, {60, y}}), [](DbNet& net) { net.flags |= kNetTestPoint; });
  command(cmd::kCheckRules);
  EXPECT_EQ(markersOf(kErrNoTestPoint), 2);
  deleteMarkers();
  command(cmd::kPlaceTestPoints);
  EXPECT_EQ(FrViaGetCount(0, kTestPoint), 2);
  EXPECT_TRUE(markers().empty());
  tpClearAll();
  EXPECT_EQ(boardHeader().componentCount, 4);
  EXPECT_FALSE(tpNetCheck(1) || tpNetCheck(2));
}

TEST_F(Checks, CleanUpStraightensAndBevels) {
  const int askew = route({{10, 10}, {30, 15}}), square = route({{10, 30}, {20, 30}, {20, 35}});
  const int hairpin = route({{10, 50}, {20, 50}, {20, 55}, {23, 55}, {23, 50}, {40, 50}});
  const int locked = route({{50, 30}, {60, 30}, {60, 35}});
  lock(locked);
  cleanUp();
  EXPECT_EQ(places(askew).size(), 3u);
  EXPECT_EQ(places(square), places({{10, 30}, {15, 30}, {20, 35}}));
  EXPECT_EQ(places(hairpin), places({{10, 50}, {40, 50}}));
  EXPECT_EQ(places(locked), places({{50, 30}, {60, 30}, {60, 35}}));
  EXPECT_EQ(faults(), "");
}

TEST_F(Checks, CleanUpKeepsWhatATrackOnlyTouches) {
  const PadOf from = pad({10, 10}), to = pad({30, 30}), passed = pad({30, 10});
  const int id = route(from, to, {{10, 10}, {30, 10}, {30, 30}}, "N");
  route(from, passed, {{10, 10, 0}, {30, 10}}, "N");
  cleanUp();
  EXPECT_TRUE(std::ranges::any_of(segmentsOf(latestConn(id)), [&](const DbCrn& corner) {
    const Figure centreLine = Figure::line(placeOf(corner), placeOf((&corner)[1]));
    return gap(centreLine, *Figure::pad(passed.component, 1, 1)) == 0;
  }));
}

TEST_F(Checks, CleanUpOfRandomTracksEndsAndDoesNoHarm) {
  std::mt19937 random(3);
  for (int net = 0; net < 16; ++net) {
    const Step centre{15.0 + net % 4 * 30, 15.0 + net / 4 * 30};
    const PadOf hub = pad(centre, kBigPad);
    for (int branch = 0; branch < 3; ++branch) {
      Way way{centre};
      for (int i = 0; i < 6; ++i) {
        Step next = way.back();
        (i % 2 ? next.x : next.y) += int(random() % 9) - 4;
        next.via = i == 2 && branch > 0 ? kVia : 0;
        if (next.via) next.layer = 2;
        way.push_back(next);
      }
      const int id = route(hub, pad(way.back()), way, "N" + std::to_string(net));
      if (net % 5 == 0) lock(id);
      ConnGetPtr(id)->corner[1].flags |= kCornerLatched;
    }
  }
  ASSERT_EQ(faults().find("nets"), std::string::npos);
  prefs.dfmFlags = kUsualCleanUp | kCleanHeldCorners;
  cleanUp();
  EXPECT_EQ(faults().find("nets"), std::string::npos);
  EXPECT_EQ(faults().find("no via"), std::string::npos);
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    EXPECT_TRUE(isRouted(id));
    for (const DbCrn& corner : cornersOf(latestConn(id)))
      EXPECT_FALSE(corner.flags & kCornerLatched);
  }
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
