/*
 * Compares the integer distance routines with plain geometry in doubles over many random figures.
 * The reference is built in layers: a point to a segment, from that two segments, and from those a
 * segment to the four sides of a rectangle. Dice supplies the coordinates, and fixed cases then
 * pin down rounding, zero lengths and the order of arguments.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <string>

#include "zibdb.h"

namespace {

struct P {
  double x, y;
};

double apart(P a, P b) { return std::hypot(a.x - b.x, a.y - b.y); }

// Projects p on the line and clamps the share to the segment, so a point past an end is measured
// to that end. A segment of no length takes share 0 and is measured to a.
double fromSegment(P p, P a, P b) {
  const double length = (b.x - a.x) * (b.x - a.x) + (b.y - a.y) * (b.y - a.y);
  const double share =
      length == 0 ? 0 : ((p.x - a.x) * (b.x - a.x) + (p.y - a.y) * (b.y - a.y)) / length;
  const double t = std::clamp(share, 0.0, 1.0);
  return apart(p, {a.x + t * (b.x - a.x), a.y + t * (b.y - a.y)});
}

double side(P a, P b, P p) { return (b.x - a.x) * (p.y - a.y) - (b.y - a.y) * (p.x - a.x); }

double betweenSegments(P a, P b, P c, P d) {
  // Only a true crossing counts here. Segments that merely touch or overlap have an end lying on
  // the other one, so the minimum below gives about 0 for them anyway.
  const bool cross = side(a, b, c) * side(a, b, d) < 0 && side(c, d, a) * side(c, d, b) < 0;
  if (cross) return 0;
  return std::min(
      {fromSegment(a, c, d), fromSegment(b, c, d), fromSegment(c, a, b), fromSegment(d, a, b)});
}

/// Points of which many lie straight or at 45 degrees from each other.
class Dice {
 public:
  explicit Dice(int range) : range_(range) {}
  int coordinate() {
    // One draw in three falls on a coarse grid: for 5000 the step is 625. The range must be at
    // least 8, or the step would be 0 and divide by zero.
    const int step = std::uniform_int_distribution<>(0, 2)(random_) == 0 ? range_ / 8 : 1;
    return std::uniform_int_distribution<>(-range_ / step, range_ / step)(random_) * step;
  }

 private:
  int range_;
  std::mt19937 random_{7};
};

class Distances : public testing::TestWithParam<int> {};

TEST_P(Distances, AgreeWithPlainGeometry) {
  Dice dice(GetParam());
  for (int round = 0; round < 100000; ++round) {
    const int v[8] = {dice.coordinate(), dice.coordinate(), dice.coordinate(), dice.coordinate(),
                      dice.coordinate(), dice.coordinate(), dice.coordinate(), dice.coordinate()};
    const P a{double(v[0]), double(v[1])}, b{double(v[2]), double(v[3])};
    const P c{double(v[4]), double(v[5])}, d{double(v[6]), double(v[7])};
    std::string where;
    for (const int value : v) where += std::to_string(value) + " ";

    ASSERT_NEAR(DistPointSeg(v[0], v[1], v[4], v[5], v[6], v[7]), fromSegment(a, c, d), 2) << where;
    ASSERT_NEAR(DistSegSeg(v[0], v[1], v[2], v[3], v[4], v[5], v[6], v[7]),
                betweenSegments(a, b, c, d), 2)
        << where;

    // DistSegRect gets two opposite corners in whatever order they were drawn, so only this
    // reference sorts them.
    const auto [left, right] = std::minmax(c.x, d.x);
    const auto [low, high] = std::minmax(c.y, d.y);
    const auto inRect = [&](P p) {
      return left <= p.x && p.x <= right && low <= p.y && p.y <= high;
    };
    const P corner[5] = {{left, low}, {right, low}, {right, high}, {left, high}, {left, low}};
    // A segment that passes right through has both ends outside; it gets its 0 from crossing a
    // side.
    double toRect = inRect(a) || inRect(b) ? 0 : 1e18;
    for (int i = 0; i < 4; ++i) {
      toRect = std::min(toRect, betweenSegments(a, b, corner[i], corner[i + 1]));
    }
    ASSERT_NEAR(DistSegRect(v[0], v[1], v[2], v[3], v[4], v[5], v[6], v[7]), toRect, 2) << where;
  }
}

// The small range makes touching and equal points common. In the large one differences reach
// 120000000, whose squares need 64 bits.
INSTANTIATE_TEST_SUITE_P(Ranges, Distances, testing::Values(10, 5000, 60000000));

TEST(Distances, AreExactWhereTheyCanBe) {
  EXPECT_EQ(DistPointPoint(0, 0, 3, 4), 5);
  EXPECT_EQ(DistPointPoint(0, 0, 1, 1), 1);
  EXPECT_EQ(DistPointPoint(0, 0, 0, -7), 7);
  EXPECT_EQ(DistPointPoint(0, 0, 1, 2), 2);
  EXPECT_EQ(DistPointSeg(3, 4, 0, 0, 0, 0), 5);
  EXPECT_EQ(DistPointRect(10, 5, 0, 0, 10, 10), 0);
}

// If the first rectangle holds the second, the result is the smallest margin between their edges,
// here 30 at the bottom. Swapped, the same two give 0.
TEST(Distances, TellAHeldRectangleByTheOrder) {
  EXPECT_EQ(DistRectRect(0, 0, 100, 100, 40, 30, 60, 60), 30);
  EXPECT_EQ(DistRectRect(40, 30, 60, 60, 0, 0, 100, 100), 0);
  EXPECT_EQ(DistRectRect(0, 0, 10, 10, 13, 14, 20, 20), 5);
}

}  // namespace
