/*
 * Puts copper areas, loose copper and tracks on a small board, paints them and reads the pixels
 * back by board coordinates. The fixture gives obstacles blue and connections red, so a pixel's
 * colour tells which rule painted it. Fills are judged by the share of blue in a small square and
 * hatches by the number of lines along a horizontal cut. Tests that alter a record through its
 * pointer after open() have to ask for a fresh picture before they look again.
 */
#include <gtest/gtest.h>

#include <ctime>

#include "editor/views/hatching.h"
#include "support/design_view.h"
#include "zibdb/color_rules.h"
#include "zibdb/scratch.h"

using namespace platform;

namespace {

constexpr Colour kBlue = rgb(0, 0, 255), kRed = rgb(255, 0, 0), kBlack = 0;
constexpr int kNoKeptFill = 0;  ///< the uid of an area that the view hatches by itself

class AreaDrawing : public DesignView {
 protected:
  AreaDrawing() {
    DbColorDefaults();
    board.color(kRuleObstacle, 1, kBlue, kObsAnyKind);
    board.color(kRuleConnection, 1, kRed);
  }

  /// From (2000, 1000) to (8000, 4000).
  DbObs& rectangle(int kind, int fill = kFillDefault) {
    // Gives out the stored record itself, so a test can change its fill later without putting it
    // back.
    DbObs& record = *ObsGetPtr(
        board.obstacle({{2000, 1000}, {8000, 1000}, {8000, 4000}, {2000, 4000}}, 0, kind, 1));
    record.fill = uint8_t(fill);
    record.fillPitch = 600;
    record.width = 24;
    return record;
  }

  /// The same, with half a circle for its right edge.
  void rounded(int kind) {
    // The third point only holds a place for the arc. It becomes the centre (8000, 2500) between
    // the corners at y = 1000 and y = 4000, which makes the radius 1500 and lets the area reach x
    // = 9500.
    const int id = board.obstacle(
        {{2000, 1000}, {8000, 1000}, {8001, 2500}, {8000, 4000}, {2000, 4000}}, 0, kind, 1);
    ScratchObs record;
    ObsGet(id, record.get());
    record->corner[2].x = 8000;
    record->corner[2].flags = kCornerCounterClockwise;
    record->width = 24;
    ObsPut(id, record.get());
    // The flag is not set by hand here. It has to be on the stored record, or the tests would look
    // at an area without an arc.
    ASSERT_TRUE(ObsGetPtr(id)->flags & kObsArcs);
  }

  /// Of the 32 by 32 pixels around a point, in percent.
  int blueAround(int x, int y) {
    // The remainder of i runs across and the quotient down, from 16 pixels before the middle. The
    // percentage is cut off: one pixel in eight is 128 of 1024, or 12.5, and gives 12.
    const platform::Point middle = pixelOf(x, y);
    int blue = 0;
    for (int i = 0; i < 1024; ++i)
      blue += surface().pixelAt(middle.x - 16 + i % 32, middle.y - 16 + i / 32) == kBlue;
    return blue * 100 / 1024;
  }

  int linesAcross(int y) {
    int lines = 0;
    for (int x = 2100; x < 7900; x += 12) lines += at(x, y) == kBlue && at(x - 12, y) != kBlue;
    return lines;
  }
};

}  // namespace

TEST_F(AreaDrawing, FastPourIsAHatchedOutlineAndNoPourOnlyTheOutline) {
  rounded(kObsCopperPour);
  prefs.fastPour = 1;
  open();
  ZoomTo(5000, 2500, 12000, 6000);
  freshPicture();
  EXPECT_EQ(at(5000, 1000), kBlue);
  EXPECT_EQ(blueAround(5000, 2500), 12) << "every eighth pixel";
  // This point is 1000 from the arc's centre and so inside its radius of 1500. The next one is
  // about 2050 away.
  EXPECT_EQ(blueAround(9000, 2500), 12) << "within the arc";
  EXPECT_EQ(blueAround(9500, 3900), 0) << "beside it";

  // Fast pour is still on, so this setting has to win over it.
  prefs.disableCopperPour = 1;
  freshPicture();
  EXPECT_EQ(at(5000, 1000), kBlue);
  EXPECT_EQ(blueAround(5000, 2500), 0);
}

TEST_F(AreaDrawing, SolidAreaIsFilledToItsArcs) {
  rounded(kObsCopperArea);
  open();
  EXPECT_EQ(blueAround(9000, 2500), 100);
  EXPECT_EQ(blueAround(9500, 3900), 0);
}

TEST_F(AreaDrawing, HatchesRunAtTheirAngleAndDistance) {
  DbObs& area = rectangle(kObsCopperArea, kFillHatched);
  area.uid = kNoKeptFill;
  open();
  EXPECT_EQ(at(5000, 1588), kBlue);
  // 312 units from the line at 1588, about half the pitch of 600.
  EXPECT_EQ(at(5000, 1900), kBlack);

  area.fill = kFillCrossHatched;
  freshPicture();
  EXPECT_EQ(at(5000, 1588), kBlue);
  // This cut runs between two horizontal hatches, so it meets the upright ones alone: 6000 / 600 =
  // 10.
  EXPECT_NEAR(linesAcross(1900), 10, 1);

  area.fill = kFillHatched;
  area.fillAngle = 90;
  freshPicture();
  EXPECT_NEAR(linesAcross(2500), 10, 1);
  EXPECT_EQ(linesAcross(2500), linesAcross(2800)) << "they stand upright";

  area.fillAngle = 45;
  freshPicture();
  // At 45 degrees the lines cut the horizontal every 600 * 1.414 = 849 units, and 5800 / 849 is
  // nearly 7.
  EXPECT_NEAR(linesAcross(2500), 7, 1);
  for (int x = 3000; x < 7000; x += 12)
    ASSERT_TRUE(at(x, 2000) != kBlue || blueAround(x + 600, 2600) > 0) << "they rise to the right";
}

TEST_F(AreaDrawing, AnAreaOfTheBoardShowsTheHatchesOfItsComputedFill) {
  rectangle(kObsCopperArea, kFillHatched).fillAngle = 90;
  open();
  EXPECT_EQ(at(2000, 1900), kBlue) << "the outline";
  EXPECT_NEAR(linesAcross(2500), 10, 1);
  EXPECT_EQ(linesAcross(2500), linesAcross(2800)) << "they stand upright";
}

TEST_F(AreaDrawing, HatchesGoThroughCornersAndAroundTheCutOutsOfTheEdit) {
  // The left and right corners both lie at y = 2500, where a hatch has to run from one to the
  // other. The hole covers x = 4000 to 6000 of it.
  DbObs& diamond = *ObsGetPtr(
      board.obstacle({{5000, 500}, {8000, 2500}, {5000, 4500}, {2000, 2500}}, 0, kObsCopperArea));
  diamond.fill = kFillHatched;
  diamond.width = 0;
  diamond.fillPitch = 1000;
  const int hole =
      board.obstacle({{4000, 2000}, {6000, 2000}, {6000, 3000}, {4000, 3000}}, 0, kObsPourFill);
  open();
  AltPush();
  // The cut-out is put into the edit too, as the hatches must leave out what is in hand there.
  AltPut(kKindObstacle, hole, 0, ObsGetPtr(hole));
  AltSetFlag(kAltLoaded);
  // Clears what open() painted, so that what is seen comes from the one call below.
  surface().fill(surface().area(), kBlack);

  DrawObsHatch(&diamond, kDrawNormal);

  for (const int x : {3000, 7000}) EXPECT_EQ(at(x, 2500), kBlue) << x;
  for (const int x : {1500, 5000, 8500}) EXPECT_EQ(at(x, 2500), kBlack) << x;
  AltPop(0);
}

TEST_F(AreaDrawing, OnlyTheHatchesInViewCostTime) {
  // The area is 60 million units wide, which at a pitch of 5 means at least 12 million lines in
  // each of the two directions.
  constexpr int kHuge = 30'000'000;
  open();
  DbObs& area = *ObsGetPtr(board.obstacle(
      {{-kHuge, -kHuge}, {kHuge, -kHuge}, {kHuge, kHuge}, {-kHuge, kHuge}}, 0, kObsCopperArea));
  area.uid = kNoKeptFill;
  area.fill = kFillCrossHatched;
  area.width = 0;
  area.fillPitch = 5;
  area.fillAngle = 30;
  ZoomTo(5000, 2500, 1000, 500);
  const std::clock_t start = std::clock();
  script::settle();
  EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC);
  EXPECT_GT(blueAround(5000, 2500), 20);

  // Scrolling paints just the strip that comes into view, and its hatches must meet those already
  // there as in a picture painted whole.
  sendMessage(window, WM_HSCROLL, kLineDown);
  sendMessage(window, WM_VSCROLL, kLineUp);
  script::settle();
  EXPECT_TRUE(picture() == freshPicture());
}

TEST_F(AreaDrawing, LooseCopperOfANetLooksLikeItsTracks) {
  Board::net("GND");
  // The two tracks differ in name and height alone, and GND is the one that was made a net.
  for (const auto& [name, y] : {std::pair{"GND", 1000}, {"NO NET", 2000}}) {
    DbObs& loose = *ObsGetPtr(board.obstacle({{1000, y}, {9000, y}}));
    loose.name = NameCreate(name);
    loose.flags |= kObsLooseTrack;
    loose.corner[0].layer = 1;
    loose.corner[0].width = 100;
  }
  board.padstack(1, kShapeRound, 300, 300);
  board.color(kRuleVia, 1, kRed);
  DbObs& via = *ObsGetPtr(board.obstacle({{5000, 3000}}));
  via.flags |= kObsLooseTrack;
  via.corner[0].via = 1;
  prefs.hollowPads = 0;
  open();
  EXPECT_EQ(at(5000, 1000), kRed);
  EXPECT_EQ(at(5000, 2000), kBlue);
  EXPECT_EQ(at(5100, 3100), kRed) << "a via that hangs on no connection";
}

TEST_F(AreaDrawing, TheArcOfATrackGoesTheShorterWayAsOnTheFilm) {
  open();
  DbConn& track = *ConnGetPtr(board.track({{6000, 2000}, {4000, 2000}, {4000, 4000}}, 1, 100));
  // The corner at (4000, 2000) becomes the centre. Clockwise from (6000, 2000) to (4000, 4000) is
  // three quarters of the circle, yet the quarter through (5414, 3414) is to be drawn and the
  // opposite point left black.
  track.corner[1].flags = kCornerArc | kCornerClockwise;  // which is the longer one
  DrawConnPart(&track, 0, 0, 2, 0);
  EXPECT_EQ(at(5414, 3414), kRed);
  EXPECT_EQ(at(2586, 586), kBlack);
}
