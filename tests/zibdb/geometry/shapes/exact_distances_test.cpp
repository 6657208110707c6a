/*
 * Checks distances and overlaps of Figure, whose core is a line or an arc with a width around it,
 * or a rectangle. Random cores are compared with dense samples of their points, pads with the
 * older distance routine and with worked numbers. The last tests cover arcs above half a turn and
 * circles turned into chords.
 */
#include "zibdb/exact_distances.h"

#include <gtest/gtest.h>

#include <random>

#include "support/board.h"
#include "zibdb/scratch.h"

namespace {

using Spots = std::vector<Figure::Spot>;

/// Points along a core, at most 10 apart for those made below.
Spots samplesOf(const Figure& figure) {
  // The longest core is a full circle of radius 999, about 6277 around, so 640 steps are at most
  // 9.8 apart.
  constexpr int kSteps = 640;
  const auto& [a, b, c, d] = figure.spot;
  const double start = std::atan2(a.y - c.y, a.x - c.x), radius = std::hypot(a.x - c.x, a.y - c.y);
  double sweep = std::atan2(b.y - c.y, b.x - c.x) - start;
  // Equal ends give a full turn. The samples run counterclockwise whatever direction the arc was
  // given, so Figure::arc must have put its ends in that order.
  if (sweep <= 0) sweep += 2 * std::numbers::pi;
  Spots spots;
  for (double i = 0; i <= kSteps; ++i) {
    const double angle = start + sweep * i / kSteps;
    spots.push_back(
        figure.core == Figure::kArc
            ? Figure::Spot{c.x + radius * std::cos(angle), c.y + radius * std::sin(angle)}
            : Figure::Spot{a.x + (b.x - a.x) * i / kSteps, a.y + (b.y - a.y) * i / kSteps});
  }
  return spots;
}

TEST(ExactDistances, OfLinesAndArcsAreThoseOfTheirNearestPoints) {
  std::mt19937 random(1);
  const auto point = [&] { return Point{int(random() % 2000), int(random() % 2000)}; };
  const auto figure = [&](bool isArc) {
    if (!isArc) return Figure::line(point(), point());
    const Point c = point(), way{int(random() % 900) + 100, 0};
    const Point a = moved(c, turned(way, int(random() % kFullTurn)));
    const Point b = moved(c, turned(way, int(random() % kFullTurn)));
    return Figure::arc(GeoArc{a.x, a.y, c.x, c.y, b.x, b.y, 0, int16_t(random() % 3 * 0x10), 0});
  };
  for (int i = 0; i < 120; ++i) {
    // Of four rounds one pairs two lines, one an arc with a line, and two pair arcs.
    const Figure a = figure(i % 4 != 0), b = figure(i % 2);
    const Spots others = samplesOf(b);
    double least = HUGE_VAL;
    for (const auto [x, y] : samplesOf(a)) {
      for (const Figure::Spot *q = others.data(), *end = q + others.size(); q != end; ++q) {
        const double squared = (x - q->x) * (x - q->x) + (y - q->y) * (y - q->y);
        if (squared < least) least = squared;
      }
    }
    // Samples can only overstate the distance. Where two cores cross at right angles, both nearest
    // samples can be 5 away, which makes about 7.
    EXPECT_NEAR(gap(a, b), std::sqrt(least), 9) << i;
  }
}

// Shapes 100 wide touch when their centres are 100 apart. Where a round side takes part that is no
// overlap, but two blocks with a shared edge do overlap. At 99 all of them overlap, and at 101 the
// blocks no longer do.
TEST(ExactDistances, OnlyStraightSidesJoinWithoutAnOverlap) {
  const Figure disc = Figure::disc({0, 0}, 100), track = Figure::line({0, 0}, {0, 500}, 100),
               block = Figure::rectangle({-50, -50}, {50, 50});
  const auto discAt = [](int x) { return Figure::disc({x, 0}, 100); };
  const auto blockAt = [](int x) { return Figure::rectangle({x - 50, -50}, {x + 50, 50}); };
  for (const int x : {100, -100}) {
    for (const Figure& one : {disc, track}) {
      EXPECT_FALSE(overlap(one, discAt(x)) || overlap(one, blockAt(x)));
      EXPECT_TRUE(overlap(one, discAt(x * 99 / 100)) && overlap(one, blockAt(x * 99 / 100)));
    }
    EXPECT_TRUE(!overlap(block, discAt(x)) && overlap(block, blockAt(x)));
    EXPECT_FALSE(overlap(block, blockAt(x * 101 / 100)));
  }
}

TEST(ExactDistances, ATurnedPadLiesWhereItIsDrawn) {
  Board board;
  const int id = ThruCreate();
  const int part = board.component("U1", {0, 0}).pad({0, 0}, id);
  DbThru padstack;
  ThruGet(id, &padstack);
  // The pad reaches 2000 to one side and 100 to the others, turned by an eighth, so it runs out
  // along the diagonal.
  for (DbThruLev& level : padstack.level)
    level = {100, 100, 2000, 100, 0, kShapeRectangle, 0, kQuarterTurn / 2};
  ThruPut(id, &padstack);
  const Figure pad = *Figure::pad(part, 1, 1);

  EXPECT_EQ(gap(pad, Figure::disc({1300, 1300})), 0);
  EXPECT_EQ(DistPntPad(part, 1, 1, 1300, 1300), 0);
  // (1000, 0) lies 707 from the diagonal. Less 100 for the pad that is 607, and less the disc's
  // radius of 100 it is 507.
  EXPECT_NEAR(gap(pad, Figure::disc({1000, 0}, 200)), 507, 1);
  EXPECT_NEAR(DistPntPad(part, 1, 1, 1000, 0), 607, 2);
  EXPECT_EQ(gap(pad, Figure::rectangle({600, -3000}, {3000, 700})), 0) << "a corner only";
  EXPECT_EQ(gap(pad, Figure::rectangle({-5000, -5000}, {5000, 5000})), 0) << "held whole";
}

TEST(Arcs, AboveHalfATurnFollowTheirDirection) {
  Board board;
  // Clockwise from (9000, 0) to (0, 9000) goes the long way, through the bottom and the left. The
  // same points the other way round would be a mere quarter.
  const GeoArc threeQuarters{9000, 0, 0, 0, 0, 9000, 0, kCornerClockwise, 0};
  EXPECT_TRUE(ArcInSpan(-5, -5, &threeQuarters));
  EXPECT_FALSE(ArcInSpan(5, 5, &threeQuarters));
  Extents box;
  DistArcExtent(&threeQuarters, &box.xMin, &box.yMin, &box.xMax, &box.yMax);
  EXPECT_EQ(box.xMin, -9000);
  EXPECT_EQ(Figure::arc(threeQuarters).extents().yMin, -9000);
}

TEST(Arcs, AsChordsStayWithinATenthOfAMil) {
  Board board;
  const int inch = rounded(1 / boardHeader().baseUnitInches);
  const ScratchObs circle;
  ObsGet(board.obstacle({{inch, 0}, {0, 0}, {inch, 0}}), circle.get());
  // The first and last corners coincide, so the flag on the middle one makes it the centre of a
  // full circle with a radius of one inch.
  circle->corner[1].flags = kCornerCounterClockwise;
  ObsToPoly(circle.get());
  for (int i = 1; i < circle->cornerCount; ++i) {
    const DbCrn &a = circle->corner[i - 1], &b = circle->corner[i];
    // The middle of a chord is its nearest point to the centre. To stay within a ten-thousandth of
    // the radius, the circle needs more than 220 chords.
    EXPECT_GE(DistPointSeg(0, 0, a.x, a.y, b.x, b.y), inch - inch / 10000);
  }
}

}  // namespace
