/*
 * Checks what padstacks hold on their layers and how the hole changes that. The helper put stores
 * one layer, and at asks ThruGetLev for the copper found there, which may be larger than what was
 * stored because it has to surround the hole. The layers must have their kinds first, so
 * makeDrillLayer runs before the padstacks are filled wherever the hole matters. Padstack 1 exists
 * on a new board and is treated as a via.
 */
#include <gtest/gtest.h>

#include <array>

#include "support/board.h"
#include "support/child.h"

namespace {

constexpr int kHole = 26;  ///< the built-in "DRILL" layer

using Sides = std::array<int, 4>;

void makeDrillLayer() {
  for (const int layer : {1, 2}) {
    DbLev record;
    LevGet(layer, &record);
    record.flags = kLayerRouting;
    LevPut(layer, &record);
  }
  DbLev record;
  LevGet(kHole, &record);
  record.flags = kLayerDrill;
  LevPut(kHole, &record);
}

// The sides are distances from the pad's point in the order left, bottom, right, top. The other
// layers of the padstack stay as they were, since the whole record is read first.
void put(int id, int layer, int shape, const Sides& sides) {
  DbThru record;
  ThruGet(id, &record);
  record.level[layer] = {sides[0], sides[1], sides[2], sides[3], 0, uint8_t(shape), 0, 0};
  ThruPut(id, &record);
}

struct Shape {
  int shape;
  Sides sides;
  friend bool operator==(const Shape&, const Shape&) = default;
};

Shape at(int id, int layer) {
  DbThruLev level;
  ThruGetLev(id, layer, &level);
  return {level.shape, {level.left, level.bottom, level.right, level.top}};
}

std::array<int, 2> span(int id) {
  std::array<int, 2> layers;
  ThruGetLevSpan(id, &layers[0], &layers[1]);
  return layers;
}

}  // namespace

TEST(Padstacks, OfViasAreRoundOrSquareAroundAHole) {
  Board board;
  makeDrillLayer();
  const int pad = ThruCreate();
  for (const int id : {1, pad}) put(id, 1, kShapeRectangle, {10, 20, 10, 20});
  // A via cannot stay a rectangle: it becomes a square with the longer side, 20. The other
  // padstack keeps 10 by 20.
  EXPECT_EQ(at(1, 1), (Shape{kShapeSquare, {20, 20, 20, 20}}));
  EXPECT_EQ(at(pad, 1), (Shape{kShapeRectangle, {10, 20, 10, 20}}));
}

TEST(Padstacks, ReachRoundTheirHoleOnEveryLayer) {
  Board board;
  makeDrillLayer();
  const int pad = ThruCreate();
  put(pad, 1, kShapeOval, {10, 60, 10, 60});
  put(pad, kHole, kShapeRound, {40, 40, 40, 40});
  // Each side is the larger of pad and hole, so 10 grows to 40 and 60 stays. Layer 2 gets the
  // hole's own shape on reading but still counts as not defined.
  EXPECT_EQ(at(pad, 1), (Shape{kShapeOval, {40, 60, 40, 60}}));
  EXPECT_EQ(at(pad, 2), (Shape{kShapeRound, {40, 40, 40, 40}}));
  EXPECT_EQ(ThruIsDefined(pad, 2), 0);
}

TEST(Padstacks, HaveCopperOfTheirHoleOnALayerThatIsOpenedLater) {
  constexpr int kInner = 5;
  Board board;
  makeDrillLayer();
  DbLev inner;
  LevGet(kInner, &inner);
  inner.flags = kLayerUnused, LevPut(kInner, &inner);
  const int pad = ThruCreate();
  const Sides hole = {40, 40, 40, 40}, ring = {60, 60, 60, 60};
  for (const int id : {1, pad}) {
    for (const int outer : {1, 2}) put(id, outer, kShapeRound, ring);
    put(id, kHole, kShapeRound, hole);
  }
  EXPECT_EQ(at(1, kInner), Shape{});
  inner.flags = kLayerRouting, LevPut(kInner, &inner);
  // Nothing was stored for the inner layer, so its copper comes from the hole. For the via this
  // needs copper on both outer layers, as the check after clearing layer 2 shows.
  for (const int id : {1, pad}) EXPECT_EQ(at(id, kInner), (Shape{kShapeRound, hole})) << id;
  put(1, 2, kShapeNone, {});
  EXPECT_EQ(at(1, kInner), Shape{}) << "a blind via may end above it";
}

TEST(Padstacks, HaveCopperAllRoundASlot) {
  Board board;
  makeDrillLayer();
  const int pad = ThruCreate();
  const Sides upright = {15, 75, 15, 75}, lying = {75, 15, 75, 15};
  // The sides are again the larger of pad and slot, and the shape follows them. A round pad of 40
  // around a slot of 15 by 75 becomes 40 by 75 and thus oblong, and a square one becomes a
  // rectangle. The round pad of 90 covers the slot and stays as it is.
  const struct {
    Shape stored, found;
  } cases[] = {{{}, {kShapeOblong, upright}},
               {{kShapeRound, {40, 40, 40, 40}}, {kShapeOblong, {40, 75, 40, 75}}},
               {{kShapeSquare, {40, 40, 40, 40}}, {kShapeRectangle, {40, 75, 40, 75}}},
               {{kShapeOval, lying}, {kShapeOval, {75, 75, 75, 75}}},
               {{kShapeRound, {90, 90, 90, 90}}, {kShapeRound, {90, 90, 90, 90}}}};
  put(pad, kHole, kShapeOblong, upright);
  for (const auto& [stored, found] : cases) {
    put(pad, 1, stored.shape, stored.sides);
    EXPECT_EQ(at(pad, 1), found) << stored.shape;
  }
  // The same pad, stored as one that was turned.
  put(pad, 1, kShapeOval, {10, 20, 10, 20});
  // Seen from a pad turned by a quarter the upright slot lies down, 75 by 15. With the pad's 10 by
  // 20 that makes 75 by 20.
  ThruGetLevPtr(pad, 1)->angle = kQuarterTurn;
  EXPECT_EQ(at(pad, 1), (Shape{kShapeOval, {75, 20, 75, 20}}));
}

TEST(Padstacks, RefuseShapesThatCannotBe) {
  Board board;
  EXPECT_EQ(fatalError([] {
              put(1, 1, kShapeRound, {10, 10, 10, 12});
            }),
            "Error code 5225.042 (12)");
  EXPECT_EQ(fatalError([] {
              put(1, 1, kShapeOval, {10, -5, 10, 12});
            }),
            "Error code 5225.045 (-5)");
  EXPECT_EQ(fatalError([] { ThruDelete(1); }), "Error code 5225.047 (1)");
}

TEST(Padstacks, TurnInQuarters) {
  Board board;
  const int pad = ThruCreate();
  put(pad, 1, kShapeRectangle, {1, 2, 3, 4});
  Sides turned;
  EXPECT_EQ(ThruGetRadius(pad, 1, kQuarterTurn, turned.data()), 4);
  // Turning counter-clockwise, the top side 4 becomes the left one and the left side 1 the bottom
  // one. The value returned is the largest side.
  EXPECT_EQ(turned, (Sides{4, 1, 2, 3}));
  ThruGetRadius(pad, 1, -kQuarterTurn, turned.data());
  EXPECT_EQ(turned, (Sides{2, 3, 4, 1}));
  // This is an eighth of a turn, where no side maps onto another, so the largest stands for all
  // four.
  ThruGetRadius(pad, 1, 2700, turned.data());
  EXPECT_EQ(turned, (Sides{4, 4, 4, 4}));
}

TEST(Padstacks, KnowTheirCopperLayersAlsoAfterTheLayersChanged) {
  Board board;
  makeDrillLayer();
  const int pad = ThruCreate();
  put(pad, 2, kShapeRound, {9, 9, 9, 9});
  put(pad, 3, kShapeRound, {9, 9, 9, 9});
  EXPECT_EQ(span(pad), (std::array{2, 2}));
  DbLev record;
  LevGet(3, &record);
  record.flags = kLayerPlane;
  LevPut(3, &record);
  EXPECT_EQ(span(pad), (std::array{2, 3}));
  // Layer 3 moves down to number 2 and the pad's copper has to move with it.
  LevDelete(2);
  EXPECT_EQ(span(pad), (std::array{2, 2}));
}

TEST(Padstacks, InUseStayTheOthersCanGo) {
  Board board;
  const int unused = ThruCreate();
  const int used = ThruCreate();
  const int part = board.component("U1", {0, 0}).pad({0, 0}, used);
  EXPECT_EQ(fatalError([&] { ThruDelete(used); }).substr(0, 19), "Error code 5225.111");
  // The used padstack moves into the id of the removed one, and the pin must follow. Padstack 1 is
  // not removed although no pin uses it.
  EXPECT_EQ(ThruRemoveUnused(), 1);
  EXPECT_EQ(CompGetPinPadstack(part, 1), unused);
}

TEST(Padstacks, AreFoundInAnyCaseWhenNoneHasTheExactName) {
  Board board;
  DbThru record;
  // The upper-case one is created first, so a search that ignored case from the start would return
  // it for "round62" too.
  const int upper = ThruCreate(), exact = ThruCreate();
  for (const auto& [id, name] : {std::pair{upper, "ROUND62"}, {exact, "round62"}}) {
    ThruGet(id, &record);
    record.name = NameCreate(name);
    ThruPut(id, &record);
  }
  EXPECT_EQ(ThruFind("round62"), exact);
  EXPECT_EQ(ThruFind("Round62"), upper);
}
