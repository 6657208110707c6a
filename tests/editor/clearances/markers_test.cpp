// Which markers the rules leave: each kind of fault once, and a sound neighbour that gets none.
#include "support/markers.h"

#include "editor/checks/checks.h"
#include "editor/clearances/board_index.h"
#include "editor/clearances/design_checks.h"
#include "editor/router/routing_window.h"
#include "platform/files.h"
#include "support/mapped_board.h"
#include "zibdb/copper.h"

namespace {

// Tests lay out a small board, run a single check over it and compare the markers that it leaves.
class Marking : public MappedBoard {
 protected:
  Marking() : MappedBoard(kBigPad) {}

  /// The markers of that check of the whole board.
  static std::vector<DbError> after(void (*run)(const Check&), int rules = drcRulesInForce) {
    // The index is built anew for every run, after the test's latest changes. Old markers are
    // deleted first, so the result belongs to this run alone.
    const IndexedBoard board;
    deleteMarkers();
    run({.scope = board, .mode = kCheckReport, .rules = rules});
    return markers();
  }
  static Point placeOfMarker(const DbError& marker) { return {marker.x, marker.y}; }

  // The minor number depends on the key: a padstack for the via list, a layer for widths.
  static void setRule(int key, int connection, int minorId, int value) {
    const int net = latestConn(connection).net;
    DbAttr rule;
    AttrGet(key, kKindNet, net, minorId, &rule);
    rule.value = value;
    AttrPut(&rule);
  }

  int line(Step from, Step to, int width, int layer = 1) {
    const int id = board.obstacle({place(from), place(to)}, 0, kObsTrack, layer);
    ObsGetPtr(id)->width = width;
    return id;
  }
  // The first corner is repeated at the end to close the outline.
  int square(double from, double to) {
    return board.obstacle({place({from, from}), place({to, from}), place({to, to}),
                           place({from, to}), place({from, from})},
                          0, kObsCopperArea);
  }
};

// Without a list both vias pass. Once the list holds kVia, the other padstack at (30, 10) is
// refused. Test points are judged apart: flagged as one, the same via passes again, since the list
// has no test point in it.
TEST_F(Marking, ANetWithAListOfViasGetsNoOther) {
  const int id = route({{10, 10}, {20, 10, 2, kVia}, {30, 10, 1, kBigPad}, {40, 10}});
  const auto passes = [&] {
    const IndexedBoard board;
    return CheckConnSpan({board}, id, &latestConn(id), 0, 3);
  };
  EXPECT_TRUE(passes());
  setRule(kAttrNetVia, id, kVia, 1);
  EXPECT_FALSE(passes());
  const std::vector<DbError> found = after(CheckAllNetRules);
  ASSERT_EQ(found.size(), 1u);
  EXPECT_EQ(found[0].type, kErrViaNotAllowed);
  EXPECT_EQ(placeOfMarker(found[0]), place({30, 10}));

  ThruGetPtr(kBigPad)->flags |= kPadstackTestPoint;
  EXPECT_TRUE(passes()) << "the list names no test point, so it allows all";
}

// The layer mask allows layer 1 alone, so the stretch from 20 to 30 on layer 2 is marked. Two
// stretches are too narrow, but the last one is on layer 0, unrouted, and its width does not
// count. A width rule for layer 1 clears the other.
TEST_F(Marking, WidthsAndLayersOfANetCountOnlyWithTheNetRules) {
  const int id = route({{10, 10}, {20, 10, 2, kVia}, {30, 10, 0}, {40, 10}});
  NetGetPtr(latestConn(id).net)->routeLayers = 0b01;
  ConnGetPtr(id)->corner[0].width = ConnGetPtr(id)->corner[2].width = kWidth - 1;
  after(CheckAllNetRules);
  EXPECT_EQ(markersOf(kErrLayerNotAllowed), 1);
  EXPECT_EQ(markersOf(kErrTrackWidth), 1);
  setRule(kAttrNetWidth, id, 1, kWidth - 1);
  after(CheckAllNetRules);
  EXPECT_EQ(markersOf(kErrTrackWidth), 0);
  EXPECT_TRUE(after(CheckAllNetRules, ~kDrcNetRules).empty());
}

// The pin yields one marker for each net. Any spacing marker besides would raise the count above
// two.
TEST_F(Marking, APinOfTwoNetsIsMarkedForEachAndIsNoShort) {
  const PadOf hub = pad({20, 20});
  route(hub, pad({40, 20}), {{20, 20}, {40, 20}}, "A");
  route(pad({20, 40}), hub, {{20, 40}, {20, 20}}, "B");
  const std::vector<DbError> found = after(CheckAllObjects);
  EXPECT_EQ(found.size(), 2u);
  EXPECT_EQ(markersOf(kErrPinOfTwoNets), 2);
}

// A via grid of zero turns the check off. With a grid of one step, -5 lies on it, which also
// covers negative coordinates, and 5.5 does not.
TEST_F(Marking, OnlyViasOffTheViaGridAreMarked) {
  route({{-10, 10}, {-5, 10, 2, kVia}, {5.5, 10, 1, kVia}, {10, 10}});
  EXPECT_TRUE(after(CheckOffGridVias).empty());
  changeHeader([](dbView& header) { header.viaGrid = kGrid; });
  const std::vector<DbError> found = after(CheckOffGridVias);
  ASSERT_EQ(found.size(), 1u);
  EXPECT_EQ(placeOfMarker(found[0]), place({5.5, 10}));
}

// Pin 1 is left straight along an axis, pin 4 at 45 degrees from (32, 20) to (42, 30).
TEST_F(Marking, ARectangularPadIsNotLeftDiagonally) {
  board.padstack(kBigPad, kShapeRectangle, 300, 900);
  PlacedPart part = board.component("U1", place({20, 20}));
  for (int i = 0; i < 4; ++i) part.pad({i * 4 * kGrid, 0}, kBigPad);
  route({part, 1}, pad({10, 20}), {{20, 20}, {10, 20}}, "A");
  route({part, 4}, pad({42, 30}), {{32, 20}, {42, 30}}, "B");
  const std::vector<DbError> found = after(CheckPadExits);
  ASSERT_EQ(found.size(), 1u);
  EXPECT_EQ(found[0].type, kErrPadExit);
  EXPECT_EQ(placeOfMarker(found[0]), place({32, 20}));
}

// Centres 2600 apart with two half widths of 1000 leave exactly 600, the clearance, and pass. At
// 7.401 the gap is 599. The line on layer 2 overlaps both and must not matter.
TEST_F(Marking, ObstaclesKeepTheirDistanceFromEdgeToEdge) {
  constexpr int kWide = 2000;
  line({10, 10}, {20, 10}, kWide);
  line({10, 12.6}, {20, 12.6}, kWide);
  line({10, 11}, {20, 11}, kWide, 2);
  EXPECT_TRUE(after(CheckAllObjects).empty());

  line({10, 7.401}, {20, 7.401}, kWide);
  const std::vector<DbError> found = after(CheckAllObjects);
  ASSERT_EQ(found.size(), 2u) << "each reports the other";
  EXPECT_EQ(found[0].type, kErrObstacleSpacing);
  EXPECT_EQ(found[0].actual, kClearance - 1);
  EXPECT_EQ(found[0].required, kClearance);
}

// Neither the line nor the text touches the outline, so measuring to the edges of the area would
// miss them. Area and line report each other, which makes two markers.
TEST_F(Marking, WhatLiesWhollyInACopperAreaIsMarked) {
  FontInit((platform::installationFolder() + "/Vantry.fnt").c_str());
  square(10, 90);
  line({20, 20}, {25, 20}, kWidth);
  DbText text;
  const int id = board.text("I", place({50, 50}));
  TextGet(id, &text);
  text.layer = 1;
  TextPut(id, &text);
  after(CheckAllObjects);
  EXPECT_EQ(markersOf(kErrObstacleSpacing), 2);
  EXPECT_EQ(markersOf(kErrTextSpacing), 1);
}

TEST_F(Marking, TheCopperOfOnePinMayOverlapButNotThatOfTwo) {
  const int part = board.component("U1", place({20, 20})).pad({-9000, 0}).pad({9000, 0});
  // A negative net number on a part's own copper names the pin it belongs to.
  const auto addCopper = [&](int pin) {
    ObsGetPtr(board.obstacle({{0, 0}, {1000, 0}}, -part, kObsTrack))->net = int16_t(-pin);
  };
  addCopper(1);
  addCopper(1);
  EXPECT_TRUE(after(CheckAllObjects).empty());
  addCopper(2);
  after(CheckAllObjects);
  // The piece of pin 2 overlaps both pieces of pin 1: two pairs, each reported from both sides.
  EXPECT_EQ(markersOf(kErrObstacleSpacing), 4);
}

/// What steering shows when it takes up a connection.
TEST_F(Marking, AHeldConnectionShowsItsOwnErrorsOnly) {
  // Two crossings exist, at (30, 20) and (70, 20). The second does not involve the held track and
  // must stay unmarked.
  const int held = route({{20, 20}, {40, 20}}), sound = route({{20, 60}, {40, 60}});
  route({{30, 15}, {30, 25}});
  route({{60, 20}, {80, 20}});
  route({{70, 15}, {70, 25}});
  map();
  const auto isClean = [](int id) {
    return checkConnShowErrors(id, UrObjFindConn(id), ConnGetPtr(id), 0);
  };
  EXPECT_TRUE(isClean(sound));
  EXPECT_FALSE(isClean(held));
  ASSERT_EQ(markers().size(), 1u);
  EXPECT_EQ(placeOfMarker(markers()[0]), place({30, 20}));
  EXPECT_EQ(markers()[0].flags, kMarkerOfCheck | kMarkerOnline);
  EXPECT_EQ(AltGetMax(), 0);
}

// A marker right on the edge of the inner box counts as inside, one unit further left as outside.
// With 0 the call removes just markers that came from a check; with 1 it also removes the length
// marker, which lacks that flag. The outside one survives both.
TEST_F(Marking, AWindowClearsOnlyTheChecksMarkersInsideIt) {
  map();
  const Point edge{UrState.innerBox.xMin, 50 * kGrid};
  addMarker({kErrTrackSpacing, edge}, kMarkerOfCheck);
  addMarker({kErrViaSpacing, moved(edge, {-1, 0})}, kMarkerOfCheck);
  addMarker({kErrNetLength, edge});
  CheckClearErrors(routingWindow, 0);
  EXPECT_EQ(markers().size(), 2u);
  EXPECT_EQ(markersOf(kErrTrackSpacing), 0);
  CheckClearErrors(routingWindow, 1);
  EXPECT_EQ(markers().size(), 1u);
  EXPECT_EQ(markersOf(kErrViaSpacing), 1);
}

}  // namespace
