/*
 * Checks how obstacles are stored, chained to their owners, converted and looked up. An edit
 * copies the record into a ScratchObs with ObsGet, changes it there and hands it to ObsPut, which
 * closes areas and works out extents; the checks then read the stored record through ObsGetPtr.
 * The table functions take no board, so a Board must be alive while they run, and ids written as
 * plain numbers rely on its being new. An owner is a footprint if positive, a component if
 * negative.
 */
#include <gtest/gtest.h>

#include <vector>

#include "support/board.h"
#include "support/child.h"
#include "zibdb/scratch.h"

namespace {

using Box = std::array<int, 4>;

Box extents(int id) {
  const DbObs* obs = ObsGetPtr(id);
  return {obs->xMin, obs->yMin, obs->xMax, obs->yMax};
}

/// An obstacle over start, centre and end with the centre marked as one.
int arc(Board& board, Point start, Point centre, Point end, int direction) {
  const int id = board.obstacle({start, centre, end});
  ScratchObs obs;
  ObsGet(id, obs.get());
  obs->corner[1].flags = int16_t(direction);
  ObsPut(id, obs.get());
  return id;
}

std::vector<int> ofComponent(int component) {
  std::vector<int> ids;
  for (int id = ObsCompFirst(component); id != 0; id = ObsNext(id)) ids.push_back(id);
  return ids;
}

std::vector<Point> corners(const DbObs& obs) {
  std::vector<Point> points;
  for (int i = 0; i < obs.cornerCount; ++i) points.push_back({obs.corner[i].x, obs.corner[i].y});
  return points;
}

}  // namespace

// The box covers the points an arc passes, not its centre: in the fourth case it starts at 60 - 30
// = 30. From (0,10) clockwise to (10,0) is a quarter circle within 0 to 10, so the box runs from
// -30 to 40; the other way passes (-10,0) and (0,-10), which moves its start to -40. Equal start
// and end make a full circle.
TEST(Obstacles, SpreadAsFarAsTheirArcs) {
  constexpr int kWay1 = kCornerClockwise, kWay2 = kCornerCounterClockwise;
  const struct {
    Point start, centre, end;
    int direction;
    Box extents;  ///< with half of the least width, 30, on every side
  } cases[] = {
      {{0, 10}, {0, 0}, {10, 0}, kWay1, {-30, -30, 40, 40}},
      {{0, 10}, {0, 0}, {10, 0}, kWay2, {-40, -40, 40, 40}},
      {{80, 60}, {0, 0}, {60, 80}, kWay1, {-130, -130, 130, 130}},
      {{80, 60}, {0, 0}, {60, 80}, kWay2, {30, 30, 110, 110}},
      {{60, 80}, {0, 0}, {80, 60}, kWay2, {-130, -130, 130, 130}},
      {{-100, 0}, {0, 0}, {100, 0}, kWay1, {-130, -30, 130, 130}},
      {{100, 0}, {0, 0}, {100, 0}, kWay1, {-130, -130, 130, 130}},
  };
  Board board;
  for (const auto& c : cases) {
    const int id = arc(board, c.start, c.centre, c.end, c.direction);
    EXPECT_EQ(extents(id), c.extents) << c.start.x << "," << c.start.y << " way " << c.direction;
  }
}

TEST(Obstacles, AreClosedAndFilledAsTheirKindAsks) {
  Board board;
  // An area gets its first corner again as its last, so 3 corners become 4, while the default kind
  // below keeps its 3.
  const DbObs* area = ObsGetPtr(board.obstacle({{0, 0}, {100, 0}, {0, 100}}, 0, kObsCopperArea));
  EXPECT_EQ(corners(*area), (std::vector<Point>{{0, 0}, {100, 0}, {0, 100}, {0, 0}}));
  EXPECT_EQ(area->fill, 4);
  EXPECT_EQ(area->net, kNoNet);
  EXPECT_EQ(ObsGetPtr(board.obstacle({{0, 0}, {100, 0}, {0, 100}}))->cornerCount, 3);
}

TEST(Obstacles, WithAThousandCornersCanBeClosed) {
  Board board;
  const int id = board.obstacle({{0, 0}, {1, 1}}, 0, kObsCopperArea);
  ScratchObs obs;
  ObsGet(id, obs.get());
  obs->cornerCount = kMaxCorners;
  // The points lie on a parabola, so the last differs from the first and storing the area has to
  // add a closing corner beyond kMaxCorners. Storing the closed outline again must not add
  // another.
  for (int i = 0; i < kMaxCorners; ++i) obs->corner[i] = {i, i * i, 0, 0, 0, 0, 0, 0};
  ObsPut(id, obs.get());
  ObsGet(id, obs.get());
  EXPECT_EQ(obs->cornerCount, kMaxCorners + 1);
  ObsPut(id, obs.get());
  EXPECT_EQ(ObsGetPtr(id)->cornerCount, kMaxCorners + 1);
}

TEST(Obstacles, OfAComponentComeNewestFirstThenThoseOfItsFootprint) {
  Board board;
  const int footprint = board.footprint("F");
  const int u1 = board.component("U1", {0, 0}, footprint);
  const int shared = board.obstacle({{0, 0}, {1, 1}}, footprint);
  const int older = board.obstacle({{0, 0}, {1, 1}}, -u1);
  const int newer = board.obstacle({{0, 0}, {1, 1}}, -u1);
  EXPECT_EQ(ofComponent(u1), (std::vector<int>{newer, older, shared}));
  DbObs* stored = ObsGetPtr(older);
  ScratchObs again;
  // Storing an obstacle again moves it to the head of its component's chain, so the older one now
  // comes first.
  ObsCpy(again.get(), stored);
  ObsPut(older, again.get());
  EXPECT_EQ(ofComponent(u1), (std::vector<int>{older, newer, shared}));
}

TEST(Obstacles, TheLastOneTakesTheIdOfADeletedOne) {
  Board board;
  for (int x = 1; x <= 5; ++x) board.obstacle({{0, 0}, {x, 0}});
  const int last = ObsGetPtr(5)->uid;
  // Obstacle 5 moves into the gap at 3 with its uid and still heads the board's chain. Whoever
  // kept the id 5 has to look it up again by uid.
  ObsDelete(3);
  EXPECT_EQ(ObsFindUID(last), 3);
  EXPECT_EQ(ObsBoardFirst(), 3);
  EXPECT_EQ(fatalError([] { ObsGetPtr(5); }), "Error code 5245.151 (5)");
}

TEST(Obstacles, GetNamesAndPourUidsOfTheirOwn) {
  Board board;
  const int first = board.obstacle({{0, 0}, {9, 0}, {0, 9}}, 0, kObsCopperPour);
  const int second = board.obstacle({{0, 0}, {9, 0}, {0, 9}}, 0, kObsCopperPour);
  ScratchObs obs;
  ObsGet(first, obs.get());
  ObsPut(second, obs.get());
  EXPECT_NE(ObsGetPtr(first)->uid, ObsGetPtr(second)->uid);

  const int third = ObsCreate();
  ObsPut(third, obs.get());
  EXPECT_STREQ(NameStr(ObsGetPtr(third)->name), "6");
}

TEST(Obstacles, BecomePolygonsThatFit) {
  Board board;
  ScratchObs obs;
  // Start and end are one point, so storing the arc sets kObsCircle, which the polygon must no
  // longer carry.
  ObsGet(arc(board, {100000, 0}, {0, 0}, {100000, 0}, kCornerClockwise), obs.get());
  EXPECT_TRUE(obs->flags & kObsCircle);
  ObsToPoly(obs.get());
  EXPECT_FALSE(obs->flags & kObsCircle);
  EXPECT_GT(obs->cornerCount, 20);
  for (const Point p : corners(*obs)) EXPECT_NEAR(std::hypot(p.x, p.y), 100000, 2);

  // No room for the long way round: it becomes its chord.
  obs->cornerCount = kMaxCorners + 1;
  // Corner 499 is raised above the centre at 500 and corner 501 lies to its right, so
  // counter-clockwise the arc takes three quarters of a turn. Just the centre is dropped, which
  // leaves kMaxCorners corners.
  for (int i = 0; i <= kMaxCorners; ++i) obs->corner[i] = {i * 1000, 0, 0, 0, 0, 0, 0, 0};
  obs->corner[499].y = 1000;
  obs->corner[500].x = 499000;
  obs->corner[500].flags = kCornerCounterClockwise;
  ObsToPoly(obs.get());
  EXPECT_EQ(obs->cornerCount, kMaxCorners);
}

TEST(Obstacles, LoseSpareCorners) {
  Board board;
  ScratchObs obs;
  // (50,0) lies on a straight edge and (100,0) comes twice, so both spares go, but the closing
  // corner has to stay although it equals the first.
  ObsGet(board.obstacle({{0, 0}, {50, 0}, {100, 0}, {100, 0}, {100, 100}, {0, 100}}, 0, 5),
         obs.get());
  ObsReduce(obs.get());
  EXPECT_EQ(corners(*obs), (std::vector<Point>{{0, 0}, {100, 0}, {100, 100}, {0, 100}, {0, 0}}));
}

TEST(Obstacles, BendAroundADraggedCorner) {
  Board board;
  const int id = board.obstacle({{100, 0}, {0, 100}, {-100, 0}});
  ScratchObs obs;
  ObsGet(id, obs.get());
  // The dragged middle corner gives way to the centre of the circle through all three points, here
  // (0,0) with radius 100. The arc is its upper half, hence y from 0 - 30 to 100 + 30.
  ArcObsAdd(obs.get(), 0);
  EXPECT_EQ((Point{obs->corner[1].x, obs->corner[1].y}), (Point{0, 0}));
  ObsPut(id, obs.get());
  EXPECT_TRUE(ObsGetPtr(id)->flags & kObsArcs);
  EXPECT_EQ(extents(id), (Box{-130, -30, 130, 130}));
}

TEST(Obstacles, OfAFootprintStandWhereTheComponentIs) {
  Board board;
  const int footprint = board.footprint("F");
  const int u1 = board.component("U1", {1000, 2000}, footprint);
  const int other = board.component("U2", {0, 0});
  const int id = board.obstacle({{0, 0}, {10, 0}}, footprint);
  DbComp component;
  CompGet(u1, &component);
  component.rotation = kQuarterTurn;
  CompPut(u1, &component);
  ScratchObs placed;
  ObsGetAbs(id, u1, placed.get());
  // The quarter turn takes (10,0) to (0,10), and adding the component's place gives (1000,2010).
  EXPECT_EQ(corners(*placed), (std::vector<Point>{{1000, 2000}, {1000, 2010}}));
  EXPECT_EQ(fatalError([&] { ObsGetAbs(id, other, placed.get()); }).substr(0, 19),
            "Error code 0021.587");
}

TEST(Obstacles, AreFoundAgainByWhatTheyAre) {
  Board board;
  const int u1 = board.component("U1", {0, 0});
  const int shared = board.obstacle({{0, 0}, {10, 0}}, CompGetPtr(u1)->footprint);
  const int own = board.obstacle({{0, 0}, {10, 0}}, -u1);
  const DbObs* obs = ObsGetPtr(own);
  // Both obstacles have the same corners but different owners. With 0 as the last argument the
  // owner counts, with 1 it does not, and the obstacle does not find itself.
  EXPECT_EQ(ObsFindSame(1, own, obs, 0), 0);
  EXPECT_EQ(ObsFindSame(1, own, obs, 1), shared);
}

TEST(Obstacles, AreSecondOutlinesOnAllLayersButThoseOfDrawings) {
  constexpr int kDrawing = 3;
  for (const auto& [layer, isSecond] : {std::pair{0, true}, {1, false}, {kDrawing, false}}) {
    Board board;
    LevGetPtr(kDrawing)->flags = kLayerDocument;
    for (const int each : {0, kDrawing, layer})  // the board, a slot, and one more
      board.obstacle({{0, 0}, {100, 0}, {100, 100}}, 0, kObsBoardOutline, each);
    EXPECT_EQ(ObsCheckBoardOutline(), isSecond ? 3 : 0) << layer;
  }
}

TEST(Obstacles, HaveKindsThatReadBack) {
  for (const int kind : {0, 1, 3, 4, 5, 7, 8, 9, 10, 11, 13, 14, 17, 18, 20, 21}) {
    EXPECT_EQ(ObsKindFromNameString(LangStr(ObsKindName(kind))), kind);
  }
  EXPECT_EQ(ObsKindFromNameString("no such kind"), kObsAnyKind);
}
