// Which colour a thing has on the screen, and which things are not there.
#include <gtest/gtest.h>

#include "platform/shapes.h"
#include "support/board.h"
#include "support/picture.h"

namespace {

constexpr uint32_t kBlack = 0, kWhite = 0xFFFFFF, kGreyed = 0x7F7F7F;
constexpr uint32_t kRed = platform::rgb(255, 0, 0), kGreen = platform::rgb(0, 255, 0),
                   kBlue = platform::rgb(0, 0, 255), kYellow = platform::rgb(255, 255, 0);
constexpr int kEveryLayer = 255;

// These numbers are the first argument of Board::color and go into the board as they are, so they
// must stay as the drawing code reads them.
enum Rule {
  kBackgroundRule = 0,
  kLayerRule = 1,
  kConnectionRule = 4,
  kObstacleRule = 5,
  kTextRule = 6,
  kHighlightRule = 7,
};

/// Red and green tracks of layers 1 and 2 that cross at (0, 0).
struct Crossing : testing::Test {
  Board board;
  BoardPicture picture{200, 200};

  // The view spans 20000 units on 200 pixels, about 100 units to a pixel, so a track of width 1000
  // is some ten pixels wide. The points probed at 3000 therefore lie well inside one track and
  // well away from the other.
  Crossing() {
    board.color(kLayerRule, 1, kRed);
    board.color(kLayerRule, 2, kGreen);
    board.track({{-5000, 0}, {5000, 0}}, 1, 1000);
    board.track({{0, -5000}, {0, 5000}}, 2, 1000);
    ZoomTo(0, 0, 20000, 20000);
  }
  // Paints, checks each track where it lies alone and the empty background, then returns the pixel
  // where both lie, which is what differs between the tests.
  uint32_t crossing() {
    picture.paint();
    EXPECT_EQ(picture.at(3000, 0), kRed);
    EXPECT_EQ(picture.at(0, 3000), kGreen);
    EXPECT_EQ(picture.at(3000, 3000), kBlack);
    return picture.at(0, 0);
  }
};

TEST_F(Crossing, ShowsTheCurrentLayerOnTop) {
  picture.window().layer = 1;
  EXPECT_EQ(crossing(), kRed);
  picture.window().layer = 2;
  EXPECT_EQ(crossing(), kGreen);
}

TEST_F(Crossing, MixesLayersThatShineThrough) {
  // Red 255,0,0 and green 0,255,0 mixed give 255,255,0, which is yellow.
  drawSettings.translucent = true;
  EXPECT_EQ(crossing(), kYellow);
  board.color(kBackgroundRule, 0, kWhite);
  picture.paint();
  EXPECT_EQ(picture.at(3000, 0), kRed) << "nothing shines through on white";
}

TEST_F(Crossing, LeavesHiddenLayersOut) {
  // The hidden flag is joined to the colour. The hidden track must not cut a hole in the other one
  // either, so the crossing is green.
  board.color(kLayerRule, 1, kColorHidden | kRed);
  picture.paint();
  EXPECT_EQ(picture.at(3000, 0), kBlack);
  EXPECT_EQ(picture.at(0, 0), kGreen);

  board.color(kConnectionRule, kEveryLayer, kBlue);
  picture.view().drawn[2] = false;
  // The view's drawn list was changed directly, so the tables are marked as not loaded before the
  // refresh works them out again.
  picture.view().colorsLoaded = false;
  ColorTablesRefresh();
  EXPECT_TRUE(picture.view().colors.connection[1].shown);
  EXPECT_FALSE(picture.view().colors.connection[2].shown) << "the view does not draw this layer";
}

TEST_F(Crossing, IsGreyButForWhatIsHighlighted) {
  picture.window().flags |= kWinGrey;
  // Connection 2 is the green track, the second one that the fixture lays. It keeps its layer
  // colour in the grey window because no highlight rule exists yet; the blue rule below then takes
  // precedence.
  ConnGetPtr(2)->flags |= kConnHighlighted;
  picture.paint();
  EXPECT_EQ(picture.at(3000, 0), kGreyed);
  EXPECT_EQ(picture.at(0, 3000), kGreen);
  picture.window().flags = 0;
  board.color(kHighlightRule, 2, kBlue);
  picture.paint();
  EXPECT_EQ(picture.at(3000, 0), kRed);
  EXPECT_EQ(picture.at(0, 3000), kBlue);
}

TEST(ViewColors, FullPaletteGivesTheNearestColour) {
  PaletteInit();
  // More colours than the palette takes. 0x0A30 is the one for i = 10, entered early and so found
  // exactly, while 0xFE00FF comes too late and gets its neighbour 0xFF00FF. The fixed yellow must
  // survive the crowd.
  for (uint32_t i = 0; i < 300; ++i) PaletteAddColor(i << 8 | 0x30);
  EXPECT_EQ(paletteRgb(PaletteAddColor(0x0A30)), 0x0A30u);
  EXPECT_EQ(paletteRgb(PaletteAddColor(0xFE00FF)), 0xFF00FFu);
  EXPECT_EQ(paletteRgb(PaletteColor(kPaletteYellow)), 0x40FFFFu);
}

TEST(ViewColors, TextRuleColoursTextObstaclesAndNothingShowsTheReservedKind) {
  Board board;
  BoardPicture picture(100, 100);
  board.color(kObstacleRule, kEveryLayer, kRed, kObsAnyKind);
  board.color(kTextRule, kEveryLayer, kGreen, kTextAnyType);
  picture.paint();
  // The index in brackets is the layer. A rule for any obstacle kind reaches kind 4 but not 6, and
  // kind 5 takes its colour from the text rule.
  ColorSet& colors = picture.view().colors;
  EXPECT_EQ(colors.obstacle(4)[1].color, kRed);
  EXPECT_EQ(colors.obstacle(5)[1].color, kGreen);
  EXPECT_EQ(colors.text(kTextValue)[1].color, kGreen);
  EXPECT_FALSE(colors.obstacle(6)[1].shown);
}

TEST(ViewColors, GhostsShowOnEveryBackground) {
  for (const uint32_t background : {kBlack, kWhite, kGreyed, 0xC0C0C0u, 0x800000u}) {
    Board board;
    board.color(kBackgroundRule, 0, background);
    // On the black background the layer has the very colour of what lies beneath, so a ghost drawn
    // plainly in its layer colour would not be seen.
    board.color(kLayerRule, 1, kBlack);
    const int track = board.track({{-5000, 0}, {5000, 0}});
    BoardPicture picture(100, 100);
    ZoomTo(0, 0, 20000, 20000);
    picture.surface().fill(picture.surface().area(), background);
    DrawOneConn(ConnGetPtr(track));
    EXPECT_NE(picture.at(0, 0), background);
    // Drawing the same ghost again has to restore the background exactly, since that is how it is
    // taken away.
    DrawOneConn(ConnGetPtr(track));
    EXPECT_EQ(picture.at(0, 0), background);
  }
}

TEST(ViewColors, UnknownRulesKindsAndShapesAreDrawnAsTheNearestKnown) {
  Board board;
  // Neither the unknown rule 99 nor the rules for kind 40 may have an effect: the obstacle of kind
  // 40 below comes out in the green of its layer, not in red.
  board.color(99, 1, kRed);
  board.color(kObstacleRule, 1, kRed, 40);
  board.color(kTextRule, 1, kRed, 40);
  board.color(kLayerRule, 1, kGreen);
  const int obstacle = board.obstacle({{-5000, 3000}, {5000, 3000}});
  ObsGetPtr(obstacle)->kind = 40;
  board.padstack(1, kShapeSquare, 1000, 1000);
  ThruGetLevPtr(1, 1)->shape = kShapeOblong;
  const int track = board.track({{-5000, 0}, {0, 0}, {5000, 0}});
  ConnGetPtr(track)->corner[1].via = 1;
  BoardPicture picture(200, 200);
  ZoomTo(0, 0, 20000, 20000);
  picture.paint();
  EXPECT_EQ(picture.at(0, 3000), kGreen);
  // The point is 800 above the centre of a via that reaches 1000, and so beyond the track but
  // inside the circle.
  EXPECT_EQ(picture.at(0, 800), kGreen) << "the via is round";
}

TEST(ViewColors, PadBelowShowsWhereItReachesBeyondTheCurrentOne) {
  Board board;
  board.color(kLayerRule, 1, kRed);
  board.color(kLayerRule, 2, kGreen);
  // With the other layers hidden, only layer 2 can be the one that shows below layer 1.
  for (int layer = 3; layer <= 26; ++layer) board.color(kLayerRule, layer, kColorHidden);
  board.padstack(1, kShapeRectangle, 1000, 1000, 1);
  // Sizes count from the centre: the upper pad ends at 1000 and the lower one at 2000 along x, so
  // the point at 1500 meets only the lower.
  board.padstack(1, kShapeRectangle, 2000, 500, 2);
  board.component("U1", {0, 0}).pad({0, 0});
  BoardPicture picture(200, 200);
  picture.window().layer = 1;
  ZoomTo(0, 0, 10000, 10000);
  picture.paint();
  EXPECT_EQ(picture.at(0, 0), kRed);
  EXPECT_EQ(picture.at(1500, 0), kGreen);

  // At 900 by 500 the lower pad lies wholly under the one of 1000 by 1000. The underlay still
  // names layer 2 until the refresh finds that nothing sticks out.
  board.padstack(1, kShapeRectangle, 900, 500, 2);
  EXPECT_EQ(picture.view().underlay[1], 2);
  ColorTablesRefresh();
  EXPECT_EQ(picture.view().underlay[1], 0) << "a padstack edit is noticed between paints";
}

}  // namespace
