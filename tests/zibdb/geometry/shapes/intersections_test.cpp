/*
 * Checks where segments and lines meet and whether points lie in polygons. Random figures are
 * judged by independent means: the signs of 128-bit cross products, offsets from both lines, and
 * the angle that an outline turns around a point. Small tables then fix the result codes and
 * points for shared ends, overlaps and edges, which the random tests pass over.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <numbers>
#include <random>

#include "zibdb.h"
#include "zibdb/numbers.h"

namespace {

// Each array holds one segment as x and y of its start, then x and y of its end.
struct Segments {
  int p[4], q[4];
};

TEST(Intersections, OfSegmentsAgreeWithTheirOrientation) {
  std::mt19937 random(11);
  for (int round = 0; round < 200000; ++round) {
    // Every other round uses a tiny grid, where touching and parallel segments are common. The
    // others have differences up to 80000000, whose products overflow 32 bits.
    const int range = round % 2 ? 6 : 40000000;
    std::uniform_int_distribution<> dice(-range, range);
    Segments s;
    for (int& value : s.p) value = dice(random);
    for (int& value : s.q) value = dice(random);
    const auto side = [](const int* a, int x, int y) {
      const __int128 turn = __int128(a[2] - a[0]) * (y - a[1]) - __int128(a[3] - a[1]) * (x - a[0]);
      return turn > 0 ? 1 : turn < 0 ? -1 : 0;
    };
    const int a = side(s.p, s.q[0], s.q[1]), b = side(s.p, s.q[2], s.q[3]);
    const int c = side(s.q, s.p[0], s.p[1]), d = side(s.q, s.p[2], s.p[3]);
    int x = 0, y = 0;
    const int result =
        IntSegCross(&x, &y, s.p[0], s.p[1], s.p[2], s.p[3], s.q[0], s.q[1], s.q[2], s.q[3]);
    const int kind =
        IntSegSegClass(&x, &y, s.p[0], s.p[1], s.p[2], s.p[3], s.q[0], s.q[1], s.q[2], s.q[3]);
    const std::string where = testing::PrintToString(s.p) + testing::PrintToString(s.q);
    // Opposite signs on both segments mean a true crossing, and equal signs on either mean that
    // they stay apart. When a sign is 0 an end lies on the other line; such rounds are not judged
    // here but in the table of TellHowSegmentsMeet.
    if (a * b < 0 && c * d < 0) {
      ASSERT_EQ(result, 1) << where;
      // The crossing is rounded to whole units, so kind 5, which the table below gives for an end
      // on the other segment, is accepted too.
      ASSERT_TRUE(kind == 1 || kind == 5) << kind << where;
      ASSERT_LE(DistPointSeg(x, y, s.p[0], s.p[1], s.p[2], s.p[3]), 1) << where;
      ASSERT_LE(DistPointSeg(x, y, s.q[0], s.q[1], s.q[2], s.q[3]), 1) << where;
    } else if (a * b > 0 || c * d > 0) {
      ASSERT_EQ(result, 0) << where;
      ASSERT_EQ(kind, 0) << where;
    }
  }
}

// IntSegSeg extends both segments to endless lines, so the point found may lie beyond their ends.
TEST(Intersections, OfLinesLieOnBoth) {
  std::mt19937 random(5);
  for (int round = 0; round < 100000; ++round) {
    std::uniform_int_distribution<> dice(-10, 10);
    int v[8];
    for (int& value : v) value = dice(random) * 1000;
    int x, y;
    const int result = IntSegSeg(&x, &y, v[0], v[1], v[2], v[3], v[4], v[5], v[6], v[7]);
    const double ax = v[2] - v[0], ay = v[3] - v[1], bx = v[6] - v[4], by = v[7] - v[5];
    // The products stay below 2^53 and are exact in a double, so plain equality is right. A
    // segment of no length counts as parallel to everything.
    const bool parallel = ax * by == ay * bx;
    ASSERT_EQ(result == 1, !parallel) << testing::PrintToString(v);
    if (parallel) continue;
    const auto off = [&](double dx, double dy, int x0, int y0) {
      return std::abs(dx * (y - y0) - dy * (x - x0)) / std::hypot(dx, dy);
    };
    ASSERT_LE(off(ax, ay, v[0], v[1]), 1) << testing::PrintToString(v);
    ASSERT_LE(off(bx, by, v[4], v[5]), 1) << testing::PrintToString(v);
  }
}

// Overlapping segments give a cross of 2, with kind 2 if they cover each other and 3 if only in
// part. A shared end is kind 4, an end within the other segment kind 5.
TEST(Intersections, TellHowSegmentsMeet) {
  struct {
    Segments s;
    int cross, kind;
    Point at;
  } const cases[] = {
      {{{0, 0, 10, 0}, {10, 0, 20, 0}}, 1, 4, {10, 0}},
      {{{0, 0, 10, 10}, {4, 4, 20, 20}}, 2, 3, {10, 10}},
      {{{0, 0, 10, 10}, {10, 10, 0, 0}}, 2, 2, {0, 0}},
      {{{0, 0, 10, 0}, {5, 0, 5, 9}}, 1, 5, {5, 0}},
      {{{0, 0, 10, 4}, {0, 0, 3, 9}}, 1, 4, {0, 0}},
      {{{0, 0, 5, 0}, {0, 0, 0, 0}}, 0, 0, {-1, -1}},
  };
  for (const auto& c : cases) {
    const auto &p = c.s.p, &q = c.s.q;
    Point at{-1, -1};
    EXPECT_EQ(IntSegCross(&at.x, &at.y, p[0], p[1], p[2], p[3], q[0], q[1], q[2], q[3]), c.cross);
    // Reset so that the point checked below comes from the second call. For the segment of no
    // length it must stay (-1, -1), since nothing is written.
    at = {-1, -1};
    EXPECT_EQ(IntSegSegClass(&at.x, &at.y, p[0], p[1], p[2], p[3], q[0], q[1], q[2], q[3]), c.kind);
    EXPECT_EQ(at, c.at) << testing::PrintToString(p) << testing::PrintToString(q);
  }
}

TEST(Intersections, PointsOnLines) {
  EXPECT_EQ(IntIsOnSeg(9, 6, 0, 0, 6, 4), 0);
  EXPECT_EQ(IntIsOnLine(9, 6, 0, 0, 6, 4), 1);
  // The point is 100 off the segment but passes, because only its position along the segment
  // counts.
  EXPECT_EQ(IntIsInSeg(100, 5, 0, 0, 0, 10), 1);
  int x, y;
  // A segment of no length gives 0, yet the point written is its foot on the other line.
  EXPECT_EQ(IntSegSeg(&x, &y, 3, 5, 3, 5, 0, 0, 8, 0), 0);
  EXPECT_EQ((Point{x, y}), (Point{3, 0}));
  IntProjPoint(&x, &y, 100, 0, 0, 0, 10, 10);
  EXPECT_EQ((Point{x, y}), (Point{50, 50}));
}

std::unique_ptr<DbObs> polygon(const std::vector<Point>& corners) {
  auto shape = std::make_unique<DbObs>();
  for (const Point corner : corners) {
    shape->corner[shape->cornerCount].x = corner.x;
    shape->corner[shape->cornerCount++].y = corner.y;
  }
  // Closes the outline by repeating its first corner, so cornerCount is one more than the number
  // of corners given.
  shape->corner[shape->cornerCount++] = shape->corner[0];
  return shape;
}

// Corners at growing angles around the origin make a star that does not cross itself. Seen from a
// point inside, the outline turns by 2 pi in total, and from outside by 0, so a limit of 1
// separates the two.
TEST(PointInPolygon, CountsTheTurnsAroundThePoint) {
  std::mt19937 random(17);
  std::uniform_real_distribution<> reach(2000, 100000);
  std::uniform_int_distribution<> place(-100000, 100000), corners(3, 40);
  int inside = 0;
  for (int round = 0; round < 3000; ++round) {
    std::vector<Point> star;
    const int count = corners(random);
    for (int i = 0; i < count; ++i) {
      const double angle = 2 * std::numbers::pi * i / count, radius = reach(random);
      star.push_back({int(radius * std::cos(angle)), int(radius * std::sin(angle))});
    }
    const auto shape = polygon(star);
    const int px = place(random), py = place(random);
    double turns = 0;
    int nearest = kNoCoordinate;
    for (int i = 0; i < count; ++i) {
      const Point a = star[i], b = star[(i + 1) % count];
      nearest = std::min(nearest, DistPointSeg(px, py, a.x, a.y, b.x, b.y));
      // The remainder brings each step back to between -pi and pi, because atan2 jumps where the
      // outline passes to the left of the point.
      turns += std::remainder(std::atan2(b.y - py, b.x - px) - std::atan2(a.y - py, a.x - px),
                              2 * std::numbers::pi);
    }
    // Points on or right beside an edge may rightly get 2 instead, so they are left out.
    if (nearest < 2) continue;
    const int expected = std::abs(turns) > 1;
    inside += expected;
    ASSERT_EQ(IntPointPoly(px, py, shape.get()), expected) << round;
  }
  // Makes sure that the loop did not pass with hardly any points inside.
  EXPECT_GT(inside, 300);
}

// 2 means on the edge, 1 inside and 0 outside. The points at height 10 are level with the two
// corners at the foot of the notch, where a count of crossings could go wrong; (15, 30) lies in
// the mouth of the notch.
TEST(PointInPolygon, KnowsEdgesCornersAndNotches) {
  const auto u =
      polygon({{0, 0}, {30, 0}, {30, 30}, {20, 30}, {20, 10}, {10, 10}, {10, 30}, {0, 30}});
  struct {
    Point p;
    int place;
  } const cases[] = {{{0, 0}, 2},  {{15, 0}, 2},  {{15, 10}, 2}, {{15, 5}, 1},  {{15, 20}, 0},
                     {{5, 10}, 1}, {{25, 10}, 1}, {{-1, 10}, 0}, {{31, 30}, 0}, {{15, 30}, 0}};
  for (const auto& c : cases)
    EXPECT_EQ(IntPointPoly(c.p.x, c.p.y, u.get()), c.place) << c.p.x << "," << c.p.y;

  auto circle = polygon({{100, 0}, {0, 0}});
  // As a circle the first corner is on the rim and the second is the centre, so the radius is 100:
  // (60, 80) lies exactly on it and (60, 70) at about 92.
  circle->flags = kObsCircle;
  EXPECT_EQ(IntPointPoly(60, 80, circle.get()), 2);
  EXPECT_EQ(IntPointPoly(60, 70, circle.get()), 1);
  EXPECT_EQ(IntPointPoly(80, 80, circle.get()), 0);
}

}  // namespace
