// Test points: which nets lack them, placing them and taking them away.
#include "checked_board.h"
#include "editor/sheets/sheets.h"
#include "zibdb/scratch.h"

namespace {

// Two padstacks tell the cases apart: one carries the test point flag, the other is for the pads
// at the ends of the nets, which therefore do not serve as test points themselves.
class TestPoints : public Checks {
 protected:
  static constexpr int kProbe = 2, kPlainPad = 3;  ///< padstacks

  TestPoints() : Checks(2) {
    definePadstack(kProbe, 600);
    definePadstack(kPlainPad, kWidth / 2);
    DbThru probe = *ThruGetPtr(kProbe);
    probe.flags |= kPadstackTestPoint;
    ThruPut(kProbe, &probe);
    FrViaSetupDatabase();
    changeHeader([](dbView& header) { header.testPitch = 10 * kGrid, header.testPinsThrough = 0; });
  }

  /// Of a net that needs a test point.
  int probed(const Way& way) {
    // The counter gives every call a net of its own, N1, N2 and so on, and tests look the nets up
    // by these names.
    const PadOf from = pad(way.front(), kPlainPad);
    const int id = route(from, pad(way.back(), kPlainPad), way, "N" + std::to_string(++nets));
    changeNet(id, [](DbNet& net) { net.flags |= kNetTestPoint; });
    return id;
  }

  void deleteAll() {
    // The click is scripted before the command, because the dialog runs while the command does.
    platform::script::dialog("click 63162");
    chooseFromMenu(cmd::kTestPointSettings);
  }

  static int count() { return FrViaGetCount(0, kTestPoint); }

  int nets = 0;
};

// The tracks are 4 apart and the pitch is 10, so the two points must also be shifted along the
// tracks, by at least the root of 100 - 16, about 9.2. One undo removes both and restores the
// corners.
TEST_F(TestPoints, AreMissedAndPlacedAtTheirPitchInOneEdit) {
  for (const double y : {20, 24}) probed({{10, y}, {60, y}});
  EXPECT_EQ(verify(), "Verify Board Design: 2 errors found.");
  EXPECT_EQ(markersOf(kErrNoTestPoint), 2);
  command(cmd::kPlaceTestPoints);
  EXPECT_EQ(count(), 2);
  EXPECT_EQ(verify(), "Verify Board Design: No errors found.");
  command(cmd::kUndo);
  EXPECT_EQ(count(), 0);
  EXPECT_EQ(places(1), places({{10, 20}, {60, 20}}));
}

// The first net has a corner and a via and must use the via, the second has just a corner, the
// third nothing but a segment. The fourth is one grid step long, finds no place and keeps the one
// marker.
TEST_F(TestPoints, TakeAViaFirstThenACornerThenAPlaceOnASegment) {
  changeHeader([](dbView& header) { header.testConvertVias = 1; });
  probed({{10, 20}, {20, 20}, {25, 25, 2, kVia}, {40, 25}});
  probed({{10, 50}, {20, 50}, {25, 55}});
  probed({{10, 80}, {40, 80}});
  probed({{10, 100}, {11, 100}});
  command(cmd::kPlaceTestPoints);
  std::vector<Point> spots;
  for (int id = 1; id <= boardHeader().componentCount; ++id)
    if (FrViaIsFreeVia(id, kTestPoint)) spots.push_back({CompGetPtr(id)->x, CompGetPtr(id)->y});
  // Component numbers need not follow the order of the nets, but y does.
  std::ranges::sort(spots, {}, &Point::y);
  ASSERT_EQ(spots.size(), 3u);
  EXPECT_EQ(spots[0], place({25, 25}));
  EXPECT_EQ(spots[1], place({20, 50}));
  EXPECT_EQ(spots[2].y, 80 * kGrid);
  EXPECT_EQ(markersOf(kErrNoTestPoint), 1);
}

TEST_F(TestPoints, ThatFindNoPlaceAreMarkedUntilUndo) {
  probed({{10, 20}, {11, 20}});  // too short
  // The first two runs place nothing, yet undo has to remove the marker they leave. In the third a
  // point and a marker come from the same run and go together.
  for (const int placed : {0, 0, 1}) {
    if (placed != 0) probed({{10, 50}, {40, 50}});
    command(cmd::kPlaceTestPoints);
    EXPECT_EQ(count(), placed);
    EXPECT_EQ(markersOf(kErrNoTestPoint), 1);
    command(cmd::kUndo);
    EXPECT_EQ(count(), 0);
    EXPECT_EQ(markersOf(kErrNoTestPoint), 0);
  }
}

TEST_F(TestPoints, ThatALaterRunPlacesAreNoLongerMissed) {
  probed({{10, 20}, {11, 20}});  // too short
  const int id = probed({{10, 50}, {40, 50}});
  const ScratchConn track;
  ConnGet(id, track.get());
  // Layer 0 makes the track unrouted, so there is no copper to put a point on. The record is read
  // once and written again with another layer.
  const auto setLayer = [&](int layer) {
    track->corner[0].layer = uint8_t(layer);
    ConnPut(id, track.get());
  };
  setLayer(0);
  command(cmd::kPlaceTestPoints);
  EXPECT_EQ(markersOf(kErrNoTestPoint), 2);
  setLayer(1);
  command(cmd::kPlaceTestPoints);
  EXPECT_EQ(markersOf(kErrNoTestPoint), 1);
  // Undo brings back the marker that the second run had removed, not just the board without the
  // point.
  command(cmd::kUndo);
  EXPECT_EQ(markersOf(kErrNoTestPoint), 2);
}

// The tracks at 80 and 80.5 leave no room for a point between each other, so just the first net
// gets one. The two later runs place nothing, and still a single undo reaches the point of the
// first.
TEST_F(TestPoints, AreTakenBackAlsoWhenALaterRunFindsNothingToPlace) {
  probed({{10, 50}, {40, 50}});
  for (const double y : {80.0, 80.5}) probed({{10, y}, {40, y}});  // too near to each other
  command(cmd::kPlaceTestPoints);
  verify();
  command(cmd::kPlaceTestPoints);
  EXPECT_EQ(count(), 1);
  deleteMarkers();
  command(cmd::kPlaceTestPoints);
  EXPECT_GT(markersOf(kErrNoTestPoint), 0);
  command(cmd::kUndo);
  EXPECT_EQ(count(), 0);
}

// On N1 the existing via becomes the test point, on N2 a new one is added. Deleting must treat
// them differently: N1 changes layer there and gets its plain via back, while the one on N2 goes
// altogether.
TEST_F(TestPoints, AreDeletedInOneEditAndLeaveTheViasThatAreNeeded) {
  changeHeader([](dbView& header) { header.testConvertVias = 1; });
  probed({{10, 20}, {25, 20, 2, kVia}, {40, 20}});
  probed({{10, 50}, {40, 50}});
  command(cmd::kPlaceTestPoints);
  // This answer is used up by the first call, which must leave both points alone.
  platform::script::answer(platform::Answer::No);
  deleteAll();
  ASSERT_EQ(count(), 2);

  deleteAll();
  EXPECT_EQ(platform::script::boxes().back().text, "Test points have been deleted.");
  EXPECT_EQ(count(), 0);
  const std::vector<ViaPlace> vias = copperOf(Board::net("N1")).vias;
  ASSERT_EQ(vias.size(), 1u);
  EXPECT_EQ(vias[0].padstack, kVia);
  EXPECT_TRUE(copperOf(Board::net("N2")).vias.empty());
  EXPECT_EQ(faults(), "");

  command(cmd::kUndo);
  EXPECT_EQ(count(), 2);
  EXPECT_EQ(verify(), "Verify Board Design: No errors found.");
}

// Points 9 apart break a pitch of 10, and both are marked. The third lies between the pads of U1
// without touching them. With a pitch of exactly 9 and points allowed under parts, the same board
// has no faults.
TEST_F(TestPoints, AreMarkedWhenTooNearOrUnderAPart) {
  probed({{10, 20}, {25, 20, 1, kProbe}, {40, 20}});
  probed({{10, 29}, {25, 29, 1, kProbe}, {40, 29}});
  probed({{50, 60}, {70, 60, 1, kProbe}, {90, 60}});
  board.component("U1", place({70, 60}))
      .pad(place({-5, -5}), kPlainPad)
      .pad(place({5, 5}), kPlainPad);
  CompRecalc();
  chooseFromMenu(cmd::kQueryButton);
  SendProbe(kKindNet, 1, 0, 0);
  EXPECT_TRUE(markers().empty()) << "a question changes the board";
  command(cmd::kCheckRules);
  EXPECT_EQ(markersOf(kErrTestPointPitch), 2);
  EXPECT_EQ(markersOf(kErrTestPointCovered), 1);
  changeHeader([](dbView& header) { header.testPitch = 9 * kGrid, header.testUnderParts = 1; });
  deleteMarkers();
  command(cmd::kCheckRules);
  EXPECT_TRUE(markers().empty());
}

}  // namespace
