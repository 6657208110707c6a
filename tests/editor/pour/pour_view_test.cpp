// Pours and planes as the design window shows them.
#include "poured_board.h"
#include "support/design_view.h"
#include "support/markers.h"
#include "zibdb/color_rules.h"
#include "zibdb/marker_types.h"

using platform::script::boxes;

namespace {

// Fixture with a board that holds one solid blue pour of 8000 by 4000 units. The pour comes from a
// member initializer, which runs before the constructor's body, so that body can already change
// it. Tests open the window themselves, after they have added what it has to show.
class PoursInView : public DesignView {
 protected:
  static constexpr platform::Colour kBlue = platform::rgb(0, 0, 255);

  PoursInView() {
    prefs.userClass = 1;
    DbColorDefaults();
    board.color(kRuleObstacle, 1, kBlue, kObsAnyKind);
    // A point counts as inside the gap when it lies less than 600 units from foreign copper; the
    // sample points of the tests below are chosen by this number.
    change(pour,
           [](DbObs& zone) { zone.fill = kFillSolid, zone.width = 120, zone.clearance = 600; });
  }
  /// The queue has run empty.
  static void idle() {
    // The idle message is sent and not posted, so its work is over before settle() lets the rest
    // of the window's events run.
    platform::sendMessage(ApplicWindow, platform::WM_COMMAND, IDM_IDLE);
    platform::script::settle();
  }

  const int pour =
      board.obstacle({{1000, 500}, {9000, 500}, {9000, 4500}, {1000, 4500}}, 0, kObsCopperPour, 1);
};

TEST_F(PoursInView, ANewTrackGetsItsGapAtTheNextRefresh) {
  open();
  // The track is made while the window is open, so the fill does not know it yet. The point (5000,
  // 2900) is 400 units from its centre line, within the clearance of 600, and still stays blue
  // until the refresh command.
  const int track = board.track({{3000, 2500}, {7000, 2500}});
  freshPicture();
  EXPECT_EQ(at(5000, 2900), kBlue);
  platform::sendMessage(ApplicWindow, platform::WM_COMMAND, cmd::kAutoRefreshCopper);
  freshPicture();
  EXPECT_EQ(at(5000, 2900), 0u);
  // This point is 300 units off the track's end in both directions, about 424 away and so within
  // the gap. The next one is 650 off in both, about 919 away, where the pour has to be closed.
  EXPECT_EQ(at(7300, 2800), 0u) << "arcs go the shorter way";
  EXPECT_EQ(at(7650, 3150), kBlue);
  ConnDelete(track);
  platform::sendMessage(ApplicWindow, platform::WM_COMMAND, cmd::kAutoRefreshCopper);
  freshPicture();
  EXPECT_EQ(at(5000, 2900), kBlue);
}

TEST_F(PoursInView, NothingIsFilledForFastPoursOrGhosts) {
  open();
  // Whether drawing has made a fill is read from the result of freeing it: 1 for a fill, 0 for
  // none. All fills are freed first, so one left by an earlier call cannot be counted.
  const auto fills = [&](int mode) {
    GeoFillsFreeAll();
    ViewDrawObs(ObsGetPtr(pour), mode, 1);
    return GeoFillFree(ObsGetPtr(pour)->uid);
  };
  EXPECT_EQ(fills(kDrawNormal), 1);
  EXPECT_EQ(fills(kDrawGhost), 0);
  drawSettings.fastPours = true;
  EXPECT_EQ(fills(kDrawNormal), 0);
}

TEST_F(PoursInView, AFillIsHighlightedAndErasedAsAWhole) {
  constexpr platform::Colour kWhite = platform::rgb(255, 255, 255);
  board.color(kRuleHighlight, 1, kWhite);
  open();
  // The three modes are drawn over each other without a fresh picture between them. Each therefore
  // has to replace the colour that the one before has left, and the last shows that an erased pour
  // can be drawn again.
  for (const auto& [mode, color] : {std::pair{kDrawHighlight, kWhite},
                                    {kDrawErase, platform::Colour{}},
                                    {kDrawNormal, kBlue}}) {
    ViewDrawObs(ObsGetPtr(pour), mode, 1);
    EXPECT_EQ(at(5000, 2500), color) << mode;
  }
}

TEST_F(PoursInView, TouchingStrokesLookSolidAtEveryZoom) {
  open();
  for (const int width : {8, 14, 18, 22, 30, 46}) {
    // change() also frees the fills, so each width is filled anew and not shown from the fill of
    // the width before.
    change(pour, [&](DbObs& zone) {
      zone.fill = kFillHatched, zone.fillPitch = zone.fillAngle = 0, zone.width = width;
    });
    freshPicture();
    // One column is sampled every 12 units from 600 to 4392, well inside the edges at 500 and
    // 4500, so a seam between two neighbouring strokes would show. The assertion ends the test at
    // the first one.
    for (int y = 600; y < 4400; y += 12) ASSERT_EQ(at(5000, y), kBlue) << width << " " << y;
  }
}

TEST_F(PoursInView, EscapeInAFillOffersTheFastDisplayOnce) {
  open();
  // The fill is freed so that drawing has to compute it and can be stopped. The answer must be
  // queued before the draw, since the question comes up inside it, and the request is taken back
  // so that later draws run to their end.
  const auto giveUp = [&](platform::Answer answer) {
    GeoFillsFreeAll();
    platform::script::answer(answer);
    UStopRequest(1);
    ViewDrawObs(ObsGetPtr(pour), kDrawNormal, 1);
    UStopRequest(0);
  };
  giveUp(platform::Answer::Yes);
  ASSERT_EQ(boxes().size(), 1u);
  EXPECT_EQ(boxes()[0].text, "Do you want to switch to Fast Fill Copper Pour?");
  EXPECT_EQ(prefs.fastPour, 1);

  freshPicture();  // after the fast display it may be offered again
  prefs.fastPour = 0;
  freshPicture();
  // Two stops in a row add one box: the first asks and is told No, the second asks nothing. With
  // the box answered Yes above, that makes two.
  giveUp(platform::Answer::No);
  giveUp(platform::Answer::No);
  EXPECT_EQ(boxes().size(), 2u);
  EXPECT_EQ(prefs.fastPour, 0);
  freshPicture();
  EXPECT_EQ(at(5000, 2500), kBlue);
}

TEST_F(PoursInView, TheRatsnestFollowsAMoveAndItsUndo) {
  constexpr platform::Colour kYellow = platform::rgb(255, 255, 0);
  board.color(kRuleConnection, 0, kYellow);
  board.padstack(1, kShapeRound, 200, 200);
  changeHeader([](dbView& header) {
    header.thermalSpoke = 120;
    header.placementGridX = header.placementGridY = 100;
  });
  prefs.autoPan = 0;
  const int a = board.component("U1", {3000, 2500}).pad({0, 0});
  board.connect({a, 1}, {board.component("U2", {7000, 2500}).pad({0, 0}), 1}, "GND");
  // With the pour on GND, two GND pads inside it are joined by copper and need no connection line.
  // U1 at x 3000 and U2 at x 7000 both lie between its edges at 1000 and 9000.
  change(pour, [](DbObs& zone) { zone.net = int16_t(Board::net("GND")); });
  open();
  Ui->followsPointer = true;
  command(kComponentTool);
  idle();
  const auto showsLine = [&] { return std::ranges::count(picture(), kYellow) > 100; };
  EXPECT_FALSE(showsLine());

  // The first click takes up U2, the second puts it down at x 9800, beyond the pour's edge at
  // 9000. There the pour no longer reaches it, so the line has to appear.
  for (const Point p : {Point{7000, 2500}, {9800, 2500}}) {
    platform::script::moveMouse(window, pixelOf(p.x, p.y));
    platform::script::settle();
    platform::script::click(window, pixelOf(p.x, p.y));
    platform::script::settle();
  }
  idle();
  EXPECT_TRUE(showsLine());
  command(cmd::kUndo);
  idle();
  EXPECT_FALSE(showsLine());
}

TEST_F(PoursInView, UndoFillsAgainWhatWasFilledAfterTheEdit) {
  board.padstack(1, kShapeRound, 200, 200);
  changeHeader([](dbView& header) {
    header.thermalSpoke = 120;
    header.placementGridX = header.placementGridY = 100;
  });
  prefs.autoPan = 0;
  const int a = board.component("U1", {3000, 2500}).pad({0, 0});
  board.connect({a, 1}, {board.component("U2", {8000, 2500}).pad({0, 0}), 1}, "GND");
  // A closed square, 800 units from U1 on each side. Its clearance of 600 parts the pour around
  // it, so the pour outside cannot reach the pad and one marker is expected.
  board.track({{2200, 1700}, {3800, 1700}, {3800, 3300}, {2200, 3300}, {2200, 1700}});
  change(pour, [](DbObs& zone) { zone.net = int16_t(Board::net("GND")); });
  open();
  Ui->followsPointer = true;
  command(kComponentTool);
  idle();
  ASSERT_EQ(markersOf(kErrPadNotPoured), 1) << "a track runs around U1";
  // Carries U1 from the middle of the square to x 5500, well beyond its right side at 3800.
  for (const Point p : {Point{3000, 2500}, {5500, 2500}}) {
    platform::script::moveMouse(window, pixelOf(p.x, p.y));
    platform::script::settle();
    platform::script::click(window, pixelOf(p.x, p.y));
    platform::script::settle();
  }
  platform::sendMessage(ApplicWindow, platform::WM_COMMAND, cmd::kAutoRefreshCopper);
  platform::script::settle();
  ASSERT_EQ(markersOf(kErrPadNotPoured), 0) << "it has left";
  // The first Undo puts U1 back into the square: the marker returns, and the pour closes at (5500,
  // 3000), 500 units from where U1 had stood. The second takes back the first, so marker and blue
  // are gone again.
  for (const int marked : {1, 0}) {
    command(cmd::kUndo);
    EXPECT_EQ(markersOf(kErrPadNotPoured), marked);
    EXPECT_EQ(at(5500, 3000) == kBlue, marked == 1) << "the pour has closed there";
  }
}

TEST_F(PoursInView, APlaneShowsThermalsWhileItIsTheCurrentLayer) {
  constexpr platform::Colour kRed = platform::rgb(255, 0, 0);
  ObsDelete(pour);
  prefs.hollowPads = 0;
  board.color(kRuleLayer, 3, kRed);
  board.padstack(1, kShapeRound, 300, 300);
  board.padstack(1, kShapeRound, 600, 600, 3);
  // Pins 1 and 3 are joined as GND, the net of the plane, while pin 2 at x 7000 has no connection
  // and is foreign to it.
  const int a = board.component("U1", {3000, 2500}).pad({0, 0}).pad({4000, 0}).pad({2000, 0});
  board.connect({a, 1}, {a, 3}, "GND");
  DbLev layer = *LevGetPtr(3);
  layer.flags = kLayerPlane;
  LevPut(3, &layer);
  setAttribute(kAttrNetPlane, kKindNet, Board::net("GND"), 3, 1);
  changeHeader(
      [](dbView& header) { header.thermalGapA = header.thermalGapB = header.thermalSpoke = 100; });
  GeoFillsFreeAll();
  open();
  EXPECT_FALSE(UiView->thermals);

  command(cmd::kFirstLayer + 3);
  freshPicture();
  EXPECT_TRUE(UiView->thermals);
  // This point and (7000, 2400) lie equally far from the centres of pins 1 and 2, which share one
  // padstack. Only the net can make the difference in colour.
  EXPECT_NE(at(3000, 2400), kRed) << "a ring";
  EXPECT_EQ(at(3450, 2500), kRed);
  EXPECT_EQ(at(7000, 2400), kRed) << "the foreign pad is cleared";

  platform::destroyWindow(window);
  EXPECT_FALSE(GeoThermPin(a, 1, 3)) << "they have gone with the view";
}

}  // namespace
