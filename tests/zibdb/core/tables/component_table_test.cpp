/*
 * Checks that components keep their extents right and that everything referring to them follows
 * when they are deleted or sorted. Objects refer to a component by its number, and numbers close
 * up after a deletion, so clusters, connections, outlines, texts and attributes have to be
 * renumbered together. Outlines and texts name their component by a negative owner. Changes go
 * directly through CompPut and CompDelete, or through an edit that AltPush opens and AltPop(1)
 * commits, in which case the connections are renumbered only at the commit.
 */
#include <gtest/gtest.h>

#include "support/board.h"
#include "zibdb/core/database/open_database.h"

namespace {

/// A rectangle that reaches 10 to the left, 20 down, 30 to the right and 40 up.
void storeRectangle(int padstack) {
  DbThru record;
  ThruGet(padstack, &record);
  record.level[1] = {10, 20, 30, 40, 0, kShapeRectangle, 0, 0};
  // The record is a copy, so it has to be put back to take effect.
  ThruPut(padstack, &record);
}

std::array<int, 4> extentsOf(int component) {
  const DbComp& c = *CompGetPtr(component);
  return {c.xMin, c.yMin, c.xMax, c.yMax};
}

void turn(int id, int rotation) {
  DbComp component;
  CompGet(id, &component);
  component.rotation = int16_t(rotation);
  // Storing the component also works out its extents and reduces its rotation, which is what the
  // tests read afterwards.
  CompPut(id, &component);
}

TEST(Components, ReachAsFarAsTheirTurnedPads) {
  Board board;
  storeRectangle(1);
  const int part = board.component("U1", {1000, 2000}).pad({100, 0});
  // 5400 is a quarter turn. Unturned, the pad sits at 1100, 2000 and reaches from 1090 to 1130 and
  // from 1980 to 2040. After a quarter turn it sits at 1000, 2100, and its reach turns too: 40 to
  // the left, 10 down, 20 to the right and 30 up, hence 960, 2090, 1020, 2130.
  const struct {
    int rotation;
    std::array<int, 4> extents;
  } cases[] = {
      {0, {1090, 1980, 1130, 2040}},    {5400, {960, 2090, 1020, 2130}},
      {10800, {870, 1960, 910, 2020}},  {16200, {980, 1870, 1040, 1910}},
      {-5400, {980, 1870, 1040, 1910}},
  };
  for (const auto& [rotation, extents] : cases) {
    turn(part, rotation);
    EXPECT_EQ(extentsOf(part), extents) << rotation;
  }
}

TEST(Components, ReachAsFarAsTheirOwnDrawing) {
  Board board;
  const int part = board.component("U1", {1000, 2000}).pad({100, 0});
  EXPECT_EQ(extentsOf(part), (std::array{1000, 2000, 1000, 2000}));  // no copper, no drawing

  board.obstacle({{0, 0}, {300, 0}}, -part, kObsPlacementOutline);
  // The outline lies relative to the component, so the quarter turn makes its 300 units point
  // upwards. Storing the component again brings the new outline into its extents.
  turn(part, kQuarterTurn);
  const auto [xMin, yMin, xMax, yMax] = extentsOf(part);
  EXPECT_LE(yMin, 2000);
  EXPECT_GE(yMax, 2300);
  EXPECT_LT(xMax - xMin, 300);
}

TEST(Components, KeepTheRestOfAFullTurn) {
  Board board;
  const int part = board.component("U1", {0, 0});
  // The remainder keeps its sign: 21700 - 21600 = 100, while -5400 is not turned into 16200.
  const int cases[][2] = {{21600, 0}, {-5400, -5400}, {21700, 100}};
  for (const auto& [given, stored] : cases) {
    turn(part, given);
    EXPECT_EQ(CompGetPtr(part)->rotation, stored);
  }
}

// A row of nine components with one pad each, where connection i joins Ui to the next one. Outline
// i is 100 * i long and text i reads "Ti", so both still tell whose they were after renumbering.
class NineParts : public testing::Test {
 protected:
  NineParts() {
    for (int i = 1; i <= 9; ++i) {
      part[i] = board.component(("U" + std::to_string(i)).c_str(), {1000 * i, 0}).pad({0, 0});
      outline[i] = board.obstacle({{0, 0}, {100 * i, 0}}, -part[i]);
      label[i] = board.text(("T" + std::to_string(i)).c_str(), {0, 0}, -part[i]);
    }
    for (int i = 1; i <= 8; ++i) board.connect({part[i], 1}, {part[i + 1], 1});
  }

  // A cluster bears the number of one of its members, its head, so that number has to change along
  // with the head's.
  static void join(std::initializer_list<int> parts, int cluster) {
    for (const int id : parts) {
      DbComp component;
      CompGet(id, &component);
      component.cluster = int16_t(cluster);
      CompPut(id, &component);
    }
  }

  Board board;
  // Entry 0 is never set; numbers begin at 1.
  int part[10], outline[10], label[10];
};

TEST_F(NineParts, FollowWhenOneIsDeleted) {
  join({8, 9}, 9);

  CompDelete(7);

  ASSERT_EQ(activeDb->header.componentCount, 8);
  EXPECT_EQ(CompFind("U8"), 7);
  EXPECT_EQ(CompFind("U9"), 8);
  // The head was component 9 and is now 8, so the cluster number has moved with it.
  EXPECT_EQ(CompGetPtr(7)->cluster, 8);
  EXPECT_EQ(CompGetPtr(8)->cluster, 8);
  // Connections 6 (U6 to U7) and 7 (U7 to U8) have come loose.
  EXPECT_EQ(ConnGetPtr(6)->fromComp, 6);
  EXPECT_EQ(ConnGetPtr(6)->toComp, 0);
  EXPECT_EQ(ConnGetPtr(6)->toPin, 0);
  EXPECT_EQ(ConnGetPtr(7)->fromComp, 0);
  EXPECT_EQ(ConnGetPtr(7)->toComp, 7);
  EXPECT_EQ(ConnGetPtr(8)->fromComp, 7);
  // The newest connection comes first, and connection 7 is still listed although its other end is
  // loose.
  EXPECT_EQ(ConnCompFirst(7), 8);
  EXPECT_EQ(ConnCompNext(7, 8), 7);
  EXPECT_EQ(ConnFind(8, 1, 0), 8);
  EXPECT_TRUE(NetGetPtr(1)->flags & kNetLooseEnds);
  EXPECT_TRUE(activeDb->header.flags & kPendingReconnect);
  // Its drawing has gone, that of the others has followed.
  EXPECT_EQ(activeDb->header.obstacleCount, 8);
  EXPECT_EQ(activeDb->header.textCount, 8);
  for (int id = 1; id <= 8; ++id) {
    // From 7 on, component id is the former id + 1.
    const int number = id < 7 ? id : id + 1;
    EXPECT_EQ(ObsGetPtr(ObsCompFirst(id))->corner[1].x, 100 * number);
    DbText text;
    TextGet(TextCompFirst(id), &text);
    EXPECT_EQ(text.text, "T" + std::to_string(number));
  }
}

TEST_F(NineParts, KeepTheirClusterWhenItsHeadIsDeleted) {
  join({2, 5, 8, 9}, 8);
  CompDelete(8);
  // U9 has moved up to number 8. The lowest remaining member, 2, becomes the head for all three.
  for (const int id : {2, 5, 8}) EXPECT_EQ(CompGetPtr(id)->cluster, 2) << id;
  join({2, 5, 8}, 8);
  // This time the last component goes and no other number changes, yet the cluster still needs a
  // new head.
  CompDelete(8);
  for (const int id : {2, 5}) EXPECT_EQ(CompGetPtr(id)->cluster, 2) << id;
}

TEST_F(NineParts, LeaveNothingBehindWhenTheLastOneIsDeleted) {
  for (const int id : {8, 9}) {
    const DbAttr attribute{kAttrTestPin, kKindComponent, 0, 0, int16_t(id), 1, 0, 0, id, {}};
    AttrPut(&attribute);
  }
  // Deleting the last component moves no other, but its connection end, outline, text and
  // attribute must still go.
  CompDelete(9);
  EXPECT_EQ(ConnGetPtr(8)->toComp, 0);
  EXPECT_EQ(ConnGetPtr(8)->fromComp, 8);
  EXPECT_EQ(activeDb->header.obstacleCount, 8);
  EXPECT_EQ(activeDb->header.textCount, 8);
  DbAttr found;
  EXPECT_TRUE(AttrGet(kAttrTestPin, kKindComponent, 8, 1, &found));
  // Component 8 becomes 7 and takes its attribute along, so the next component created as 8 must
  // start with none.
  CompDelete(7);
  EXPECT_TRUE(AttrGet(kAttrTestPin, kKindComponent, 7, 1, &found));
  EXPECT_EQ(board.component("new", {0, 0}), 8);
  EXPECT_FALSE(AttrGet(kAttrTestPin, kKindComponent, 8, 1, &found));
  EXPECT_EQ(ObsCompFirst(8), 0);
}

TEST_F(NineParts, KeepTheirClusterWhenAnEditMovesThemAndDeletesItsHead) {
  join({2, 5, 8, 9}, 8);
  AltPush();
  for (const int id : {2, 9}) {
    DbComp component;
    AltGet(kKindComponent, id, &component);
    component.x += 500;
    // The edit now holds copies of 2 and 9 that still name cluster 8; committing them must not
    // bring the deleted head back.
    AltPut(kKindComponent, id, 0, &component);
  }
  board.markDeleted(kKindComponent, 8);
  AltPop(1);
  EXPECT_EQ(CompGetPtr(2)->x, 2500);
  for (const int id : {2, 5, 8}) EXPECT_EQ(CompGetPtr(id)->cluster, 2) << id;
}

TEST_F(NineParts, ComeLooseThoughTheEditHoldsTheirConnections) {
  AltPush();
  DbConn connection;
  AltGet(kKindConnection, 7, &connection);
  // Stored unchanged, so the edit holds a copy that still starts at component 7 and has to come
  // loose at the commit.
  AltPut(kKindConnection, 7, 0, &connection);
  AltGet(kKindConnection, 6, &connection);
  connection.toComp = int16_t(part[9]);
  AltPut(kKindConnection, 6, 0, &connection);
  board.markDeleted(kKindComponent, 7);
  AltPop(1);
  EXPECT_EQ(ConnGetPtr(7)->fromComp, 0);
  EXPECT_EQ(ConnGetPtr(7)->toComp, CompFind("U8"));
  // This end was moved to U9 before the deletion, so it follows U9 to its new number instead of
  // coming loose.
  EXPECT_EQ(ConnGetPtr(6)->toComp, CompFind("U9"));
  EXPECT_TRUE(activeDb->header.flags & kPendingReconnect);
}

TEST_F(NineParts, KeepTheirConnectionsUntilTheEditIsCommitted) {
  AltPush();
  board.markDeleted(kKindComponent, 3);
  board.markDeleted(kKindComponent, 7);
  // Until the commit the connection still names the component marked as deleted.
  EXPECT_EQ(ConnGetPtr(7)->fromComp, 7);
  AltPop(1);

  EXPECT_EQ(activeDb->header.componentCount, 7);
  EXPECT_EQ(ConnGetPtr(7)->fromComp, 0);
  EXPECT_EQ(ConnGetPtr(8)->fromComp, CompFind("U8"));
  EXPECT_EQ(ConnGetPtr(8)->toComp, CompFind("U9"));

  // The undo opens an edit of its own, which AltPop has to commit before both components are back.
  ASSERT_EQ(AltUndo(0), 1);
  AltPop(1);
  ASSERT_EQ(activeDb->header.componentCount, 9);
  EXPECT_NE(CompFind("U3"), 0);
  EXPECT_NE(CompFind("U7"), 0);
}

TEST_F(NineParts, MayBeDeletedInAnyOrderWithinAnEdit) {
  AltPush();
  CompDelete(3);  // U3
  // U7 has already moved to 6 after the first deletion, while the connections keep the old numbers
  // until the commit: the 9 below is still U9.
  CompDelete(6);  // U7
  EXPECT_EQ(ConnGetPtr(8)->toComp, 9);
  AltPop(1);
  EXPECT_EQ(ConnGetPtr(8)->fromComp, CompFind("U8"));
  EXPECT_EQ(ConnGetPtr(8)->toComp, CompFind("U9"));
  EXPECT_EQ(ConnGetPtr(7)->fromComp, 0);
  EXPECT_EQ(ConnGetPtr(2)->toComp, 0);
}

TEST(Components, SortByNameWithAllThatRefersToThem) {
  Board board;
  // Created as 1, 2 and 3 in reverse order. Sorting swaps 1 and 3, and U10 comes after U2 because
  // digits count as numbers.
  for (const char* name : {"U10", "U2", "U1"}) board.component(name, {0, 0}).pad({0, 0});
  const int route = board.connect({1, 1}, {2, 1});
  const int outline = board.obstacle({{0, 0}, {100, 0}}, -1);
  const DbAttr attribute{kAttrTestPin, kKindComponent, 0, 0, 1, 1, 0, 0, 5, {}};
  AttrPut(&attribute);

  EXPECT_EQ(CompSort(1), 3);

  EXPECT_EQ(CompFind("U1"), 1);
  EXPECT_EQ(CompFind("U2"), 2);
  EXPECT_EQ(CompFind("U10"), 3);
  EXPECT_EQ(ConnGetPtr(route)->fromComp, 3);
  EXPECT_EQ(ConnGetPtr(route)->toComp, 2);
  // The sign marks the owner as a component, so -1 becomes -3.
  EXPECT_EQ(ObsGetPtr(outline)->owner, -3);
  DbAttr found;
  EXPECT_TRUE(AttrGet(kAttrTestPin, kKindComponent, 3, 1, &found));
  EXPECT_EQ(CompSort(3), 3);
}

}  // namespace
