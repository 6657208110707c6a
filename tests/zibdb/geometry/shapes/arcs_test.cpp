/*
 * Compares sines, vector angles and arc routines with trigonometry in doubles, or with distances
 * worked out by hand. The library counts angles in sixtieths of a degree, 21600 to the turn, while
 * the helpers that build test arcs take degrees. Those helpers round to whole coordinates, so most
 * comparisons on arcs leave room for a unit or more. Routines that break an arc into pieces fill a
 * DbObs, whose corners are then measured against the true circle.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <numbers>
#include <random>

#include "support/board.h"
#include "zibdb.h"

namespace {

// Each coordinate is rounded by up to half a unit, so the point can lie about 0.7 off the circle.
Point onCircle(Point centre, int radius, double degrees) {
  const double angle = degrees * std::numbers::pi / 180;
  return {centre.x + int(std::lround(radius * std::cos(angle))),
          centre.y + int(std::lround(radius * std::sin(angle)))};
}

// Equal angles, or 0 and 360, give the same start and end point, which is how the tests ask for a
// full circle.
GeoArc arcOf(Point centre, int radius, double from, double to,
             int flags = kCornerCounterClockwise) {
  const Point start = onCircle(centre, radius, from), end = onCircle(centre, radius, to);
  return {start.x, start.y, centre.x, centre.y, end.x, end.y, 0, int16_t(flags), 0};
}

TEST(Angles, AreExactAtEighthsOfATurn) {
  EXPECT_EQ(DbSin(2700), 0.70710678);
  EXPECT_EQ(DbCos(-5400), 0);
  EXPECT_EQ(DbSin(21600), 0);
  EXPECT_EQ(DbCos(21600), 1);
  // Half a degree must give the mean of its two whole degrees. A straight line across one degree
  // strays from the sine by at most about 3.8e-5, which fits the 5e-5 allowed below.
  EXPECT_EQ(DbSin(30), (DbSin(0) + DbSin(60)) / 2);
  // 7 shares no factor with 60, so the steps visit every sixtieth within a degree, not just the
  // whole degrees.
  for (int angle = -21600; angle <= 21600; angle += 7) {
    const double radians = angle * std::numbers::pi / 10800;
    ASSERT_NEAR(DbSin(angle), std::sin(radians), 5e-5) << angle;
    ASSERT_NEAR(dDbCos(angle), std::cos(radians), 5e-5) << angle;
  }
}

TEST(Angles, OfVectors) {
  EXPECT_EQ(DbCalcAngle(0, 0), 0);
  EXPECT_EQ(DbCalcAngle(-5, 5), 8100);
  EXPECT_EQ(DbCalcAngle(3, -3), 18900);
  EXPECT_EQ(DbCalcAngle(0, -3), 16200);
  EXPECT_EQ(DbCalcAngle(1000, 577), 1799);
}

TEST(Angles, TurnPoints) {
  struct {
    int angle, x, y;
  } const cases[] = {{5400, 0, 10}, {-5400, 0, -10}, {10800, -10, 0}, {2700, 7, 7}};
  for (const auto& expected : cases) {
    int x = 10, y = 0;
    ArcRotate(&x, &y, expected.angle);
    EXPECT_EQ((Point{x, y}), (Point{expected.x, expected.y})) << expected.angle;
  }
  // An eighth of a turn takes (1, 0) to 0.707 on both axes. This variant returns 0 for that, so it
  // drops the fraction where rounding would give 1.
  int x = 1, y = 0;
  ArcRotateDbl(&x, &y, 2700);
  EXPECT_EQ((Point{x, y}), (Point{0, 0}));
}

TEST(Arcs, ExtentsHoldTheWholeBulge) {
  Board board;
  std::mt19937 random(3);
  std::uniform_real_distribution<> degrees(0, 360), sweeps(1, 179);
  // Fixed arcs for the edge cases: 45 to 135 has its top between its ends, at y = 300 while both
  // ends lie at 7; 0 to 90 ends right on two extremes; 0 to 360 starts and ends in one point and
  // must still fill the whole box.
  std::vector<std::pair<double, double>> arcs{{30, 120}, {45, 135}, {0, 90}, {0, 360}, {90, 270}};
  for (int i = 0; i < 500; ++i) {
    const double from = degrees(random);
    arcs.emplace_back(from, from + sweeps(random));
  }
  for (const auto& [from, to] : arcs) {
    const GeoArc arc = arcOf({500, -700}, 1000, from, to);
    double box[4] = {1e9, 1e9, -1e9, -1e9};
    for (int i = 0; i <= 1000; ++i) {
      const double angle = (from + (to - from) * i / 1000) * std::numbers::pi / 180;
      const double x = 500 + 1000 * std::cos(angle), y = -700 + 1000 * std::sin(angle);
      box[0] = std::min(box[0], x), box[1] = std::min(box[1], y);
      box[2] = std::max(box[2], x), box[3] = std::max(box[3], y);
    }
    int xMin, yMin, xMax, yMax;
    EXPECT_EQ(DistArcExtent(&arc, &xMin, &yMin, &xMax, &yMax), xMax);
    EXPECT_NEAR(xMin, box[0], 1.5) << from << " to " << to;
    EXPECT_NEAR(yMin, box[1], 1.5) << from << " to " << to;
    EXPECT_NEAR(xMax, box[2], 1.5) << from << " to " << to;
    EXPECT_NEAR(yMax, box[3], 1.5) << from << " to " << to;
  }
}

TEST(Arcs, FallIntoStraightPiecesAlongThem) {
  Board board;
  const auto pieces = std::make_unique<DbObs>();
  for (const int radius : {0, 1, 700, 60000, 30000000}) {
    for (const auto& [from, to] : {std::pair{10.0, 100.0}, {0.0, 180.0}, {20.0, 20.0}}) {
      const GeoArc arc = arcOf({-3000, 4000}, radius, from, to);
      DecomposeArc(&arc, pieces.get());
      ASSERT_GE(pieces->cornerCount, 2);
      ASSERT_LE(pieces->cornerCount, kMaxCorners + 1);
      for (int i = 0; i < pieces->cornerCount; ++i) {
        const DbCrn& corner = pieces->corner[i];
        // The allowance grows with the radius, since chords stray further from a larger circle: 7
        // units at 60000 and 3001 at 30000000.
        EXPECT_NEAR(DistPointPoint(corner.x, corner.y, -3000, 4000), radius, 1 + radius * 1e-4);
      }
      const DbCrn& last = pieces->corner[pieces->cornerCount - 1];
      // With equal ends the last corner may lie anywhere on the circle, hence the whole diameter
      // as a limit. Other arcs must end on their own end point.
      EXPECT_LE(DistPointPoint(last.x, last.y, arc.x2, arc.y2), from == to ? 2 * radius : 1);
    }
  }
}

// The centre of a half turn lies on the line between its ends, so the three points fit either side
// and only the direction flag decides. A point opposite the bulge is nearest to the ends, about
// 84853 away.
TEST(Arcs, ThatAreHalfATurnKeepTheirSide) {
  Board board;
  const GeoArc below = arcOf({0, 0}, 60000, 0, 180, kCornerClockwise);
  const GeoArc above = arcOf({0, 0}, 60000, 0, 180, kCornerCounterClockwise);
  EXPECT_LT(DistPointArc(0, -60000, &below), 500);
  EXPECT_GT(DistPointArc(0, 60000, &below), 60000);
  EXPECT_LT(DistPointArc(0, 60000, &above), 500);
}

TEST(Arcs, AreReplacedWithinATolerance) {
  const auto pieces = std::make_unique<DbObs>();
  const GeoArc quarter = arcOf({0, 0}, 1000, 0, 90), circle = arcOf({0, 0}, 1000, 30, 30);
  // One chord across a quarter of radius 1000 strays 293, well within 1000, so a single piece will
  // do. The full circle still gets four pieces, so that it does not collapse.
  ArcToSeg(1000, &quarter, pieces.get());
  EXPECT_EQ(pieces->cornerCount, 2);
  ArcToSeg(1000, &circle, pieces.get());
  EXPECT_EQ(pieces->cornerCount, 5);
  for (const int16_t flags : {kCornerClockwise, kCornerCounterClockwise}) {
    const GeoArc arc = arcOf({0, 0}, 100000, 10, 250, flags);
    ArcToSeg(50, &arc, pieces.get());
    // From 10 to 250 degrees is 240 degrees counterclockwise with its middle at 130, but 120
    // degrees clockwise with its middle at 310. The pieces must pass that middle within the
    // tolerance of 50 plus some rounding.
    const Point middle = onCircle({0, 0}, 100000, flags == kCornerClockwise ? 310 : 130);
    int nearest = kNoCoordinate;
    for (int i = 0; i + 1 < pieces->cornerCount; ++i) {
      const DbCrn &a = pieces->corner[i], &b = pieces->corner[i + 1];
      nearest = std::min(nearest, DistPointSeg(middle.x, middle.y, a.x, a.y, b.x, b.y));
    }
    EXPECT_LE(nearest, 60);
  }
}

TEST(Arcs, DistancesToThem) {
  Board board;
  const GeoArc circle = arcOf({0, 0}, 1000, 0, 0), half = arcOf({0, 0}, 60000, 10, 170);
  // A full circle counts as filled: this point is 500 from the centre, inside the radius of 1000,
  // and has no distance.
  EXPECT_EQ(DistPointArc(300, 400, &circle), 0);
  EXPECT_EQ(DistPointArc(3000, 4000, &circle), 4000);
  EXPECT_EQ(DistSegArc(0, 30000, 0, 90000, &half), 0);
  // Inside the bulge the ends of the segment come nearest, at 50010 from the centre. Beyond the
  // arc the distance comes back negative, as the next check shows.
  EXPECT_EQ(DistSegArc(-1000, 50000, 1000, 50000, &half), 60000 - 50010);
  EXPECT_EQ(DistSegArc(-1000, 70000, 1000, 70000, &half), -10000);
  EXPECT_EQ(DistRectArc(half.x1 - 5, half.y1 - 5, half.x1 + 5, half.y1 + 5, &half), 0);
  const GeoArc far = arcOf({200000, 0}, 60000, 100, 260);
  const GeoArc right = arcOf({0, 0}, 60000, -80, 80);
  EXPECT_EQ(DistArcArc(&right, &far), 80000);
  constexpr int kEdge = 1 << 29;  // of the largest board
  // Coordinates differ by 2^30 here and the squares of two such differences add up to 2^61, so
  // 32-bit arithmetic would overflow.
  const GeoArc wide{kEdge, kEdge, -kEdge, -kEdge, kEdge, -kEdge, 0, kCornerClockwise, 0};
  const GeoArc back{-kEdge, -kEdge, kEdge, kEdge, -kEdge, kEdge, 0, kCornerClockwise, 0};
  EXPECT_EQ(DistArcArc(&wide, &back), 0);
}

TEST(Arcs, MeetEachOther) {
  Board board;
  const GeoArc a = arcOf({0, 0}, 5000, 0, 120), b = arcOf({6000, 0}, 5000, 60, 180);
  int x1, y1, x2, y2;
  // The circles meet at (3000, 4000) and (3000, -4000), but only the first lies within both spans.
  // The count is 1, yet both points are written.
  EXPECT_EQ(IntArcArc(&a, &b, &x1, &y1, &x2, &y2), 1);
  EXPECT_EQ((Point{x1, y1}), (Point{3000, 4000}));
  EXPECT_EQ((Point{x2, y2}), (Point{3000, -4000}));
  const GeoArc below = arcOf({6000, 0}, 5000, 190, 300);
  EXPECT_EQ(IntArcArc(&a, &below, &x1, &y1, &x2, &y2), 0);
}

}  // namespace
