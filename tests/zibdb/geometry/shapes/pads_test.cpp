// Distances to pads, and teardrops at them.
#include <gtest/gtest.h>

#include <string>

#include "support/board.h"
#include "zibdb.h"
#include "zibdb/exact_distances.h"
#include "zibdb/scratch.h"

namespace {

/// Gives the first padstack this shape on layer 1.
void shapePad(DbThruLev shape) {
  DbThru padstack;
  ThruGet(1, &padstack);
  padstack.level[1] = shape;
  ThruPut(1, &padstack);
}

// The angle is in sixtieths of a degree: 5400 is a quarter turn.
void turn(int component, int angle) {
  DbComp record;
  CompGet(component, &record);
  record.rotation = int16_t(angle);
  CompPut(component, &record);
}

// Two cases traced: the oblong pad has round ends of radius 300 centred 200 out, so (500, 300) is
// 424 from that centre and 124 from the edge. The square turned by an eighth reaches 707 along the
// axis, which leaves 1000 to 1707. The oval is 500 long, so (1000, 1000) is 914 away, but the
// segment gets 434, measured from the 566 that a rectangle of that size would reach. A pad without
// a shape gives one huge distance.
TEST(Pads, AreMeasuredByTheirShape) {
  Board board;
  const int u1 = board.component("U1", {0, 0}).pad({0, 0});
  struct {
    DbThruLev shape;
    int rotation;
    Point p;
    int toPoint, toSegment;  ///< the segment runs upright through the point
  } const cases[] = {
      {{500, 500, 500, 500, 0, kShapeRound, 0, 0}, 0, {0, 700}, 200, 0},
      {{500, 500, 500, 500, 0, kShapeRound, 0, 0}, 0, {0, 300}, 0, 0},
      {{500, 500, 500, 500, 0, kShapeRound, 0, 0}, 700, {700, 0}, 200, 200},
      {{500, 300, 500, 300, 0, kShapeRectangle, 0, 0}, 0, {800, 700}, 500, 300},
      {{500, 300, 500, 300, 0, kShapeRectangle, 0, 0}, 5400, {800, 0}, 500, 500},
      {{500, 300, 500, 300, 0, kShapeOblong, 0, 0}, 0, {500, 300}, 124, 0},
      {{500, 500, 500, 500, 0, kShapeSquare, 0, 0}, 2700, {1707, 0}, 1000, 1000},
      {{500, 300, 500, 300, 0, kShapeOval, 0, 0}, 2700, {1000, 1000}, 914, 434},
      {{0, 0, 0, 0, 0, kShapeNone, 0, 0}, 2700, {800, 0}, 134217727, 134217727},
  };
  for (const auto& c : cases) {
    shapePad(c.shape);
    turn(u1, c.rotation);
    const std::string what =
        "shape " + std::to_string(c.shape.shape) + " turned " + std::to_string(c.rotation);
    EXPECT_NEAR(DistPntPad(u1, 1, 1, c.p.x, c.p.y), c.toPoint, 2) << what;
    EXPECT_NEAR(DistSegPad(u1, 1, 1, c.p.x, -9000, c.p.x, 9000), c.toSegment, 2) << what;
  }
}

// A rectangle around the pad does not give 0 but the room between pad and edge: 2000 - 500. From
// outside, the distance is the usual gap, 800 - 500.
TEST(Pads, AreMeasuredFromTheEdgesOfARectangle) {
  Board board;
  const int u1 = board.component("U1", {0, 0}).pad({0, 0});
  shapePad({500, 500, 500, 500, 0, kShapeSquare, 0, 0});
  EXPECT_EQ(DistRectPad(u1, 1, 1, -2000, -2000, 2000, 2000), 1500) << "held whole";
  EXPECT_EQ(DistRectPad(u1, 1, 1, 800, -2000, 2000, 2000), 300);
}

TEST(TearDrops, FitTheirPads) {
  Board board;
  const int u1 = board.component("U1", {0, 0}).pad({0, 0});
  const int u2 = board.component("U2", {9000, 0}).pad({0, 0});
  const int id = board.connect({u1, 1}, {u2, 1});
  ScratchConn track;
  // The cases change only this copy of the track, while the pad's shape goes through the stored
  // padstack, so shapePad must run before each DbTearDrop.
  ConnGet(id, track.get());
  const DbThruLev round{100, 100, 100, 100, 0, kShapeRound, 0, 0};
  const DbThruLev square{100, 100, 100, 100, 0, kShapeSquare, 0, 0};
  // The round pad reaches 100 and the drop's tip lies at 160. A track of width 60 needs to run to
  // 220, so 219 is just too short, and a width of 80 gets no drop however long the track. A square
  // pad takes a drop along the axis but not along its diagonal.
  struct {
    DbThruLev shape;
    int width;
    Point end;
    bool fits;
  } const cases[] = {
      {round, 60, {220, 0}, true},  {round, 60, {219, 0}, false},    {round, 80, {900, 0}, false},
      {square, 60, {900, 0}, true}, {square, 60, {900, 900}, false}, {round, 60, {0, 900}, true},
  };
  for (const auto& c : cases) {
    shapePad(c.shape);
    track->corner[0].layer = 1;
    track->corner[0].width = c.width;
    track->corner[1].x = c.end.x, track->corner[1].y = c.end.y;
    const DbObs* drop = DbTearDrop(track.get(), 0, 0);
    ASSERT_EQ(drop != nullptr, c.fits) << c.width << " to " << c.end.x << "," << c.end.y;
    if (!drop) continue;
    // The last case runs upward, so the same numbers are expected with x and y swapped.
    const bool up = c.end.x == 0;
    const Point tip{drop->corner[1].x, drop->corner[1].y};
    EXPECT_EQ(tip, (up ? Point{0, 160} : Point{160, 0}));
    EXPECT_EQ(up ? drop->corner[0].y : drop->corner[0].x, 40);
    EXPECT_EQ(drop->width, 60);
  }
  // The track left by the last case has a drop when the final argument is 0, but none when it is
  // 1.
  EXPECT_EQ(DbTearDrop(track.get(), 0, 1), nullptr);
}

/// A long pad between others has no room for more than its own width.
TEST(TearDrops, AreNoWiderThanTheirTurnedPads) {
  Board board;
  const int u1 = board.component("U1", {0, 0}).pad({0, 0});
  const int u2 = board.component("U2", {9000, 0}).pad({0, 0});
  const int id = board.connect({u1, 1}, {u2, 1});
  shapePad({500, 100, 500, 100, 0, kShapeRectangle, 0, 0});
  // The pad is 1000 long and 200 wide. At 45 degrees a track of 60 fits both along it and straight
  // across it, while 68 is too wide. A track at 60 degrees on a pad turned by 30 leaves it askew
  // and gets no drop.
  const struct {
    int degrees, width;
    Point end;
    bool fits;
  } cases[] = {
      {45, 60, {4000, 4000}, true}, {45, 68, {4000, 4000}, false}, {45, 60, {-4000, 4000}, true},
      {30, 60, {6928, 4000}, true}, {30, 60, {4000, 6928}, false}, {30, 68, {6928, 4000}, false},
  };
  for (const auto& c : cases) {
    turn(u1, c.degrees * 60);
    // Works on the stored connection itself, so each case overwrites the corners of the one
    // before.
    DbConn& track = *ConnGetPtr(id);
    track.corner[0].layer = 1, track.corner[0].width = c.width;
    track.corner[1].x = c.end.x, track.corner[1].y = c.end.y;
    const DbObs* drop = DbTearDrop(&track, 0, 0);
    ASSERT_EQ(drop != nullptr, c.fits) << c.width << " to " << c.end.x << "," << c.end.y;
    if (!drop) continue;
    const Figure pad = *Figure::pad(u1, 1, 1);
    // Corner 1 is the point out on the track, so 0 and 2 are the ends at the pad. A disc of width
    // 0 is a bare point, and a gap of 0 means that it lies on the pad and does not stick out
    // toward a neighbour.
    for (const int wing : {0, 2}) {
      const Point tip{drop->corner[wing].x, drop->corner[wing].y};
      EXPECT_EQ(gap(pad, Figure::disc(tip, 0)), 0) << "beside the pad at " << c.degrees;
    }
  }
}

}  // namespace
