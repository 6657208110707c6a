// Finding copper by place, against looking at every item.
#include "zibdb/geometry/shapes/quad_tree.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <random>

#include "support/board.h"

namespace {

constexpr int kSide = 1000000;

// Swapping puts the lower end first, so y1 and y2 serve as the bounds in y and x alone needs its
// own pair. An upright segment gets a flag instead of a slope, which would divide by zero.
CopperItem* addSegment(QuadTree& tree, int owner, Point a, Point b) {
  if (b.y < a.y) std::swap(a, b);
  CopperItem* item = QuadNewItem(&tree);
  item->kind = kCopperSegment;
  item->owner = owner;
  item->width = 10;
  item->x1 = a.x, item->y1 = a.y, item->x2 = b.x, item->y2 = b.y;
  std::tie(item->xMin, item->xMax) = std::minmax(a.x, b.x);
  if (a.x == b.x) {
    item->flags = kCopperUpright;
  } else {
    item->slope = (double(b.y) - a.y) / (double(b.x) - a.x);
    item->intercept = a.y - item->slope * a.x;
    if (a.y == b.y) item->flags = kCopperLevel;
  }
  // The root comes back even for segments the tree leaves out, so this result does not tell
  // whether the item was stored.
  EXPECT_EQ(QuadAdd(&tree, item), tree.root);
  return item;
}

using Counts = std::map<int, int>;  ///< how often an owner was reported

class Searching : public ::testing::Test {
 protected:
  Searching() { QuadTreeInit(&tree, 1000, 0, 0, kSide, kSide); }

  // Counts reports per owner instead of collecting a set, so an item lying in several quads and
  // reported twice would show up. Returning 0 lets the search go on.
  Counts search(int xMin, int yMin, int xMax, int yMax) {
    Counts found;
    QuadSearch(&tree, tree.root, xMin, yMin, xMax, yMax, [&](CopperItem* item) {
      ++found[item->owner];
      return 0;
    });
    return found;
  }
  Counts scan(int xMin, int yMin, int xMax, int yMax) {
    Counts found;
    QuadScan(&tree, xMin, yMin, xMax, yMax, [&](CopperItem* item) {
      ++found[item->owner];
      return 0;
    });
    return found;
  }

  Board board;
  QuadTree tree;
};

TEST_F(Searching, FindsWhatALookAtAllItemsFindsEachOnce) {
  std::mt19937 random(7);
  // The seed is fixed and the generator's sequence is laid down by the standard, so a failure
  // comes back on the next run.
  const auto pick = [&](int count) { return int(random() % unsigned(count)); };
  for (int i = 1; i <= 3000; ++i) {
    const Point a{pick(kSide), pick(kSide)};
    // Every tenth segment may cross the whole area and so many quads; the others stay under 20000
    // in each direction.
    const int reach = i % 10 == 0 ? kSide : 20000;
    const Point b{std::min(kSide - 1, a.x + pick(reach)), std::min(kSide - 1, a.y + pick(reach))};
    if (a != b) addSegment(tree, i, a, b);
  }
  for (int i = 0; i < 300; ++i) {
    const int x = pick(kSide), y = pick(kSide), width = pick(200000), height = pick(200000);
    const Counts found = search(x, y, x + width, y + height);
    ASSERT_EQ(found, scan(x, y, x + width, y + height));
    for (const auto& [owner, times] : found) ASSERT_EQ(times, 1) << owner;
    // Thins the tree between searches. The owner may be gone already or may never have been added,
    // and the removal has to bear that.
    if (i % 3 == 0) QuadRemoveOwner(&tree, 1 + pick(3000), 1);
  }
}

TEST_F(Searching, GoesFromNearToFar) {
  std::mt19937 random(3);
  const auto pick = [&](int count) { return int(random() % unsigned(count)); };
  std::vector<Point> places;
  for (int i = 0; i < 500; ++i) {
    places.push_back({pick(kSide), pick(kSide)});
    CopperItem via{};
    via.kind = kCopperVia;
    via.owner = i;
    via.xMin = via.xMax = via.x1 = via.x2 = via.xc = places[i].x;
    via.y1 = via.y2 = via.yc = places[i].y;
    QuadAddCopy(&tree, &via);
  }
  for (int i = 0; i < 200; ++i) {
    const Point from{pick(kSide), pick(kSide)};
    const auto distance = [&](int place) {
      const double dx = double(places[place].x) - from.x, dy = double(places[place].y) - from.y;
      return dx * dx + dy * dy;
    };
    double best = 1e300;
    // A call without an item marks the end of a ring. Stopping is allowed just there, and only
    // once the best distance lies within the finished radius: before that, a later item could
    // still be nearer than the one found.
    QuadNearSearch(&tree, from.x, from.y, 0, [&](CopperItem* item, int, double squaredRadius) {
      if (item) best = std::min(best, distance(item->owner));
      return !item && best <= squaredRadius;
    });
    double nearest = 1e300;
    for (int place = 0; place < int(places.size()); ++place) {
      nearest = std::min(nearest, distance(place));
    }
    // Exact comparison of doubles holds here because both sides come from the same function on the
    // same whole numbers.
    ASSERT_EQ(best, nearest);
  }
}

TEST_F(Searching, ShowsTheEndsOfEachRing) {
  QuadTree small;
  QuadTreeInit(&small, 1, 0, 0, 100, 100);
  addSegment(small, 1, {10, 10}, {20, 10});
  std::vector<int> rings;
  // Items are noted as 100 plus their ring, so 101 is the segment met in ring 1, while -1, 2 and 0
  // come from calls without an item.
  QuadNearSearch(&small, 50, 50, 0, [&](CopperItem* item, int ring, double) {
    rings.push_back(item ? 100 + ring : ring);
    return 0;
  });
  EXPECT_EQ(rings, (std::vector{-1, 101, 2, 0}));
}

TEST_F(Searching, ShortensWhatReachesOutAndDropsWhatLiesOutside) {
  // The slope is 2001 / 2000 = 1.0005, so the line meets x = 0 at 100 + 1000.5 = 1100.5, which is
  // kept as 1100.
  const CopperItem* item = addSegment(tree, 1, {-1000, 100}, {1000, 2101});
  EXPECT_EQ(item->x1, 0);
  EXPECT_EQ(item->y1, 1100);
  EXPECT_EQ(item->xMin, 0);
  // The search below covers this place too, so the segment is missing because it was never stored,
  // not because it was out of reach.
  addSegment(tree, 2, {-1000, 100}, {-500, 200});
  addSegment(tree, 3, {500, 500}, {500, 500});  // without length
  EXPECT_EQ(search(-kSide, -kSide, kSide, kSide), (Counts{{1, 1}}));
}

TEST_F(Searching, SmallLeavesGrowInsteadOfBeingSplit) {
  QuadTree small;
  // The same nine segments and the same limit of 100 go into both trees: a side of 300 remains one
  // leaf with a full first block, a side of 400 is divided.
  QuadTreeInit(&small, 100, 0, 0, 300, 300);
  for (int i = 0; i < 9; ++i) addSegment(small, i, {i, 0}, {i, 9});
  EXPECT_EQ(small.root->child[0], nullptr);
  EXPECT_TRUE(small.root->chain[0]->full);

  QuadTree large;
  QuadTreeInit(&large, 100, 0, 0, 400, 400);
  for (int i = 0; i < 9; ++i) addSegment(large, i, {i, 0}, {i, 9});
  EXPECT_NE(large.root->child[0], nullptr);

  QuadTree tiny;  // its quads cannot be divided for ever
  QuadTreeInit(&tiny, 0, 0, 0, 4, 4);
  // Forty equal segments can never be separated by dividing, so the tree has to stop by itself and
  // still keep them all.
  for (int i = 0; i < 40; ++i) addSegment(tiny, i, {1, 1}, {2, 1});
  int found = 0;
  QuadVisit(&tiny, tiny.root, [&](CopperItem*) { return ++found, 0; });
  EXPECT_EQ(found, 40);
}

}  // namespace
