// The shapes of tracks, vias, pads, obstacles and texts on the screen.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "platform/files.h"
#include "support/board.h"
#include "support/picture.h"
#include "zibdb/scratch.h"

namespace {

constexpr uint32_t kBlack = 0, kWhite = 0xFFFFFF;
constexpr int kEveryLayer = 255;

/// Everything is white on black; 100 base units a pixel, (0, 0) in the middle.
struct Drawing : testing::Test {
  Board board;
  BoardPicture picture{400, 400};

  Drawing() {
    // Colours are set before the first painting, so that the view starts out with everything
    // visible.
    board.color(1, kEveryLayer, kWhite);
    for (int layer = 0; layer <= 26; ++layer) board.color(1, layer, kWhite);
    ZoomTo(0, 0, 40000, 40000);
    picture.paint();
  }

  // Takes base units, unlike the loops over the surface, which count pixels from 0 to 399.
  bool isDrawn(int x, int y) { return picture.at(x, y) != kBlack; }
  int countDrawn() {
    int count = 0;
    for (int y = 0; y < 400; ++y)
      for (int x = 0; x < 400; ++x) count += picture.surface().pixelAt(x, y) != kBlack;
    return count;
  }
  void clear() { picture.surface().fill(picture.surface().area(), kBlack); }

  // Corner 1 is the centre of the arc and carries its direction; the arc runs from corner 0 to
  // corner 2.
  DbObs* makeArc(int obstacle, int direction) {
    DbObs* record = ObsGetPtr(obstacle);
    record->flags |= kObsArcs;
    record->corner[1].flags = int16_t(direction);
    return record;
  }
};

// ---------------------------------------------------------------- connections

TEST_F(Drawing, TracksHaveTheirWidth) {
  board.track({{-10000, 0}, {10000, 0}}, 1, 2000);
  picture.paint();
  // A width of 2000 reaches 1000 to each side, so 900 lies inside and 1200 outside.
  for (const int y : {-900, 0, 900}) EXPECT_TRUE(isDrawn(0, y)) << y;
  for (const int y : {-1200, 1200}) EXPECT_FALSE(isDrawn(0, y)) << y;
  // The limit is now above the track's 2000, so it shrinks to a thin line.
  drawSettings.minTrueWidth = 3000;
  picture.paint();
  EXPECT_TRUE(isDrawn(0, 0));
  EXPECT_FALSE(isDrawn(0, 300)) << "too narrow to be drawn wide";
}

TEST_F(Drawing, WideTrackBesideTheViewReachesIntoIt) {
  // The middle of the track lies 500 beyond the view's edge at 20000, but its side reaches in to
  // 19500. Leaving tracks out by their middle line alone would lose it.
  board.track({{20500, -30000}, {20500, 30000}}, 1, 2000);
  picture.paint();
  EXPECT_TRUE(isDrawn(19900, 0));
}

TEST_F(Drawing, ArcsOfTracksTakeTheShorterWayWhateverTheirCornerSays) {
  const double diagonal = 10000 / std::sqrt(2.0);
  // With or without a direction the arc passes (7071, 7071). The longer way round would cross the
  // opposite point, and straight lines through the centre would cross (3000, 0).
  for (const int direction : {0, int{kCornerCounterClockwise}, int{kCornerClockwise}}) {
    const int id = board.track({{10000, 0}, {0, 0}, {0, 10000}}, 1, 300);
    ConnGetPtr(id)->corner[1].flags = int16_t(kCornerArc | direction);
    clear();
    DrawConnPart(ConnGetPtr(id), 0, 0, 99, 0);
    EXPECT_TRUE(isDrawn(int(diagonal), int(diagonal))) << direction;
    EXPECT_FALSE(isDrawn(int(-diagonal), int(-diagonal))) << direction;
    EXPECT_FALSE(isDrawn(3000, 0)) << direction;
  }
}

TEST_F(Drawing, ArcSmallerThanAPixelIsNoCircle) {
  // Start and end are one base unit apart on a radius of 10000. Taken for a full circle, this
  // would draw some 600 pixels, far above the limit of 40.
  const int id = board.track({{10000, 10}, {0, 10}, {10000, 11}}, 1, 100);
  ConnGetPtr(id)->corner[1].flags = kCornerArc;
  const int obstacle = board.obstacle({{10000, 10}, {0, 10}, {10000, 11}, {12000, 11}});
  makeArc(obstacle, kCornerCounterClockwise);
  picture.paint();
  EXPECT_LT(countDrawn(), 40);
}

TEST_F(Drawing, MissingTrackBetweenTwoPadsOnOnePointIsMarked) {
  // Both corners coincide and the width is 0, so there would be nothing to see without a special
  // mark. Erasing has to cover the same pixels.
  const int id = board.track({{0, 0}, {0, 0}}, 0, 0);
  picture.paint();
  const int drawn = countDrawn();
  EXPECT_GT(drawn, 20);
  DrawConnPart(ConnGetPtr(id), 1, 0, 1, 0);
  EXPECT_EQ(countDrawn(), 0) << "erased as a whole";
}

TEST_F(Drawing, GhostMovesWithoutATrace) {
  const int first = board.track({{-9000, -9000}, {0, 0}, {9000, -9000}}, 1, 3000);
  const int second = board.track({{-9000, 9000}, {9000, 9000}}, 2, 3000);
  clear();
  // Each call has to remove the ghost before it, and showing the same track twice in a row must
  // not upset that.
  for (const int shown : {first, second, second, first}) DrawConnGhost(1, ConnGetPtr(shown));
  EXPECT_TRUE(isDrawn(0, 0));
  EXPECT_FALSE(isDrawn(0, 9000));
  DrawConnGhost(0, ConnGetPtr(first));
  EXPECT_EQ(countDrawn(), 0);
  DrawConnGhost(1, ConnGetPtr(first));
  // Without a track the ghost is only forgotten and its pixels remain, whereas the call with the
  // track above erased them.
  DrawConnGhost(0, nullptr);
  EXPECT_TRUE(isDrawn(0, 0)) << "forgotten, not erased";
}

// ---------------------------------------------------------------- pads and vias

TEST_F(Drawing, PadsAndViasHaveTheirShape) {
  const struct {
    PadShape shape;
    int halfWidth, halfHeight, angle;
    bool corner, beyond;  ///< drawn at (0.9, 0.9) of its reach, and at (1.2, 0)
  } cases[] = {{kShapeRound, 4000, 4000, 0, false, false},
               {kShapeSquare, 4000, 4000, 0, true, false},
               {kShapeSquare, 4000, 4000, kQuarterTurn / 2, false, true},
               {kShapeRectangle, 4000, 4000, kQuarterTurn, true, false},
               {kShapeOval, 4000, 4000, 0, false, false}};
  const int part = board.component("U1", {0, 0}).pad({0, 0});
  for (const auto& test : cases) {
    board.padstack(1, test.shape, test.halfWidth, test.halfHeight);
    // The rotation is set in a local record that is passed to the drawing, so the component on the
    // board keeps its own.
    DbComp component;
    CompGet(part, &component);
    component.rotation = int16_t(test.angle);
    clear();
    DrawCompPads(part, &component, kDrawNormal, 1);
    EXPECT_TRUE(isDrawn(0, 0));
    EXPECT_EQ(isDrawn(3600, 3600), test.corner) << test.shape << " " << test.angle;
    EXPECT_EQ(isDrawn(4800, 0), test.beyond) << test.shape << " " << test.angle;
    // Erasing uses the same record; with another rotation, parts of the pad would be left over.
    DrawCompPads(part, &component, kDrawErase, 1);
    EXPECT_EQ(countDrawn(), 0);
  }
}

TEST_F(Drawing, OblongPadHasRoundEndsAlongItsLongerSide) {
  board.padstack(1, kShapeOblong, 6000, 2000);
  const int part = board.component("U1", {0, 0}).pad({0, 0});
  for (const int angle : {0, kQuarterTurn, 900}) {
    DbComp component;
    CompGet(part, &component);
    component.rotation = int16_t(angle);
    clear();
    DrawCompPads(part, &component, kDrawNormal, 1);
    // The test points are turned along with the pad, so one set of expectations serves all angles.
    const auto isDrawnAt = [&](int x, int y) {
      const Point p = turned({x, y}, angle);
      return isDrawn(p.x, p.y);
    };
    // The round ends have a radius of 2000 around x = 4000. At 5700 the point is 1700 away and
    // inside; (5700, 1700) is 2404 away and outside, where a rectangle would still be filled.
    EXPECT_TRUE(isDrawnAt(5700, 0)) << angle;
    EXPECT_TRUE(isDrawnAt(3000, 1700)) << angle;
    EXPECT_FALSE(isDrawnAt(5700, 1700)) << angle;
    EXPECT_FALSE(isDrawnAt(0, 2400)) << angle;
  }
}

TEST_F(Drawing, ThermalHasFourArcsAroundItsHole) {
  changeHeader([&](dbView& header) {
    header.thermalGapA = 6000;
    header.thermalGapB = 1000;
    header.thermalSpoke = 2000;
  });
  board.padstack(1, kShapeThermal, 3000, 3000);
  // The pad's half width, the gap and half of the 1000 for the ring's own thickness: 9500 is the
  // middle of the ring.
  const int ring = 3000 + 6000 + 500;
  const int part = board.component("U1", {0, 0}).pad({0, 0});
  const int via = board.track({{0, 0}, {0, 0}}, 1, 100);
  ConnGetPtr(via)->corner[0].via = 1;
  // Pads and vias are drawn by different functions, and both have to give the same figure.
  const std::function<void()> draw[] = {
      [&] { DrawCompPads(part, CompGetPtr(part), kDrawNormal, 1); },
      [&] { ViewDrawVia(1, kDrawNormal, 0, 0, 1, 0); }};
  for (const auto& drawOne : draw) {
    clear();
    drawOne();
    for (const Point side : {Point{1, 0}, {-1, 0}, {0, 1}, {0, -1}})
      EXPECT_TRUE(isDrawn(side.x * ring, side.y * ring)) << side.x << side.y;
    // The ring is open on the diagonals, so points at the same distance of 9500, about 6717 in x
    // and y, stay black.
    const int diagonal = int(ring / std::sqrt(2.0));
    for (const Point side : {Point{1, 1}, {-1, 1}, {1, -1}, {-1, -1}})
      EXPECT_FALSE(isDrawn(side.x * diagonal, side.y * diagonal)) << side.x << side.y;
    EXPECT_FALSE(isDrawn(0, 0));
  }
}

TEST_F(Drawing, PinNamesAppearOnTheCurrentLayerWhenARuleShowsThem) {
  FontInit((platform::installationFolder() + "/Vantry.fnt").c_str());
  board.padstack(1, kShapeRectangle, 9000, 9000);
  const int part = board.component("U1", {0, 0}).pad({0, 0});
  clear();
  DrawCompPads(part, CompGetPtr(part), kDrawNormal, 1);
  const int plain = countDrawn();
  board.color(6, kEveryLayer, kWhite, kTextPinName);
  // The view keeps its colours once loaded. Marking them as not loaded makes the refresh take up
  // the colour just added for pin names.
  picture.view().colorsLoaded = false;
  ColorTablesRefresh();
  clear();
  DrawCompPads(part, CompGetPtr(part), kDrawNormal, 1);
  // Fewer pixels than before means that letters have turned parts of the white pad black.
  EXPECT_LT(countDrawn(), plain) << "written over the pad";
}

TEST_F(Drawing, PlacementWindowShowsAClusterAsACircle) {
  board.padstack(1, kShapeRectangle, 1000, 1000);
  const int part = board.component("U1", {0, 0}).pad({0, 0});
  DbComp component;
  CompGet(part, &component);
  // The component heads its own cluster. Its pad would cover (900, -900), so the black there shows
  // that the circle replaced the pad.
  component.cluster = int16_t(part);
  component.clusterRadius = 10000;
  picture.window().kind = kPlaceWindow;
  board.color(6, 0, kColorHidden, kTextReference);
  picture.paint();
  clear();
  DrawCompPads(part, &component, kDrawNormal, 1);
  EXPECT_TRUE(isDrawn(-10000, 0));
  EXPECT_FALSE(isDrawn(900, -900));
}

// ---------------------------------------------------------------- obstacles and texts

TEST_F(Drawing, ObstaclesAreFilledHatchedOrOpen) {
  const struct {
    int kind, fill;
    // A block of 8 by 8 pixels in the middle tells the fillings apart: 64 is solid, 0 is open, and
    // 8 is one pixel in eight, as thin hatching leaves.
    int inside;  ///< of 64 pixels
  } cases[] = {{kObsCopperArea, 0, 64},  {kObsCopperArea, 1, 0},
               {kObsCopperArea, 4, 64},  {19, 0, 64},
               {kObsBoardOutline, 0, 0}, {kObsCopperPour, 0, 8}};
  for (const auto& test : cases) {
    const int id =
        board.obstacle({{-9000, -9000}, {9000, -9000}, {9000, 9000}, {-9000, 9000}}, 0, test.kind);
    ObsGetPtr(id)->fill = uint8_t(test.fill);
    clear();
    DrawObsOutline(ObsGetPtr(id), kDrawNormal);
    int inside = 0;
    for (int x = 0; x < 8; ++x)
      for (int y = 0; y < 8; ++y) inside += isDrawn(x * 100, y * 100);
    EXPECT_EQ(inside, test.inside) << "kind " << test.kind << ", fill " << test.fill;
    // Whatever the filling, the outline itself is drawn.
    EXPECT_TRUE(isDrawn(-9000, 0));
  }
}

TEST_F(Drawing, AreaOfTwoCornersIsALine) {
  // Two corners enclose no area to hatch, yet the object must not vanish.
  const int pour = board.obstacle({{-9000, 0}, {9000, 0}}, 0, kObsCopperPour);
  clear();
  DrawObsOutline(ObsGetPtr(pour), kDrawNormal);
  EXPECT_TRUE(isDrawn(0, 0));
}

TEST_F(Drawing, QuarterArcOfAHugeObstaclePassesThroughItsMiddle) {
  // The view shows 400 pixels around the arc's middle at (7071067, 7071067). On a circle this
  // large, a curve made of few straight pieces would miss the middle by many pixels, while the
  // test allows one to each side.
  const int radius = 10'000'000;  // 100,000 pixels
  const int middle = int(radius / std::sqrt(2.0));
  const int id = board.obstacle({{radius, 0}, {0, 0}, {0, radius}}, 0, kObsTrack);
  makeArc(id, kCornerCounterClockwise);
  ZoomTo(middle, middle, 40000, 40000);
  clear();
  DrawObsOutline(ObsGetPtr(id), kDrawNormal);
  bool found = false;
  for (int d = -1; d <= 1; ++d) found |= isDrawn(middle + d * 100, middle);
  EXPECT_TRUE(found);
}

TEST_F(Drawing, KeepOutTellsItsHeight) {
  FontInit((platform::installationFolder() + "/Vantry.fnt").c_str());
  const int id = board.obstacle({{-15000, -9000}, {15000, -9000}, {15000, 9000}, {-15000, 9000}}, 0,
                                kObsComponentKeepOut);
  ObsGetPtr(id)->width = 0;
  clear();
  DrawObsOutline(ObsGetPtr(id), kDrawNormal);
  const int flat = countDrawn();
  // For a keep-out the width field holds its height, and more digits make the label longer.
  ObsGetPtr(id)->width = 2'000'000'000;
  clear();
  DrawObsOutline(ObsGetPtr(id), kDrawNormal);
  EXPECT_GT(countDrawn(), flat) << "a longer label";
  EXPECT_FALSE(isDrawn(-12000, 6000));
  // Depth is shown by repeated outlines. Their number has to be limited, or a height of two
  // billion would keep the drawing busy for ever.
  drawSettings.depthEffects = true;
  clear();
  DrawObsOutline(ObsGetPtr(id), kDrawNormal);
  EXPECT_GT(countDrawn(), 10 * flat) << "a hundred outlines at most";
}

TEST_F(Drawing, ComponentHeightIsABevelledBox) {
  drawSettings.depthEffects = true;
  const int id = board.obstacle({{-15000, -9000}, {15000, -9000}, {15000, 9000}, {-15000, 9000}}, 0,
                                kObsPlacementOutline);
  ObsGetPtr(id)->width = 24000;
  clear();
  DrawObsOutline(ObsGetPtr(id), kDrawNormal);
  // Points are picked by the bevel: (10000, 5000) is far enough inside to be on the grey face,
  // while y = 8000 and y = -8000 lie within 1000 of the edge, on the light and the dark side.
  EXPECT_EQ(picture.at(10000, 5000), 0xC0C0C0u) << "the face";
  EXPECT_EQ(picture.at(0, 8000), kWhite) << "light from above";
  EXPECT_EQ(picture.at(0, -8000), 0x7F7F7Fu) << "shadow below";
}

TEST_F(Drawing, TextsStandWhereTheirComponentPutsThem) {
  FontInit((platform::installationFolder() + "/Vantry.fnt").c_str());
  const int part = board.component("U1", {5000, 5000});
  DbText text;
  // The negative number ties the text to the component, so its own (0, 0) stands for the
  // component's place at (5000, 5000).
  TextGet(board.text("H", {0, 0}, -part), &text);
  text.height = 8000;
  clear();
  DrawTextObj(&text, kDrawNormal, 1);
  EXPECT_GT(countDrawn(), 0);
  for (int y = 0; y < 400; ++y)
    for (int x = 0; x < 249; ++x) ASSERT_EQ(picture.surface().pixelAt(x, y), kBlack);

  clear();
  text.type = 6;
  DrawTextObj(&text, kDrawNormal, 1);
  EXPECT_EQ(countDrawn(), 0) << "only the library window shows these";
}

TEST_F(Drawing, MarkersOfHiddenLayersShowOnlyWhenTheyMust) {
  // The hidden bit is added to a visible colour, so the marker stays away because of the bit and
  // not for being black.
  board.color(9, 1, kColorHidden | kWhite);
  picture.paint();
  DbError marker{};
  marker.layer = 1;
  DrawError(&marker, kDrawNormal);
  EXPECT_EQ(countDrawn(), 0);
  // The same marker on the same hidden layer now appears, so this flag overrides the hiding.
  marker.flags = 4;
  DrawError(&marker, kDrawNormal);
  EXPECT_GT(countDrawn(), 0);
}

}  // namespace
