// What follows from the place of a component: its pads' boxes, its cluster, outline and name.
#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <numbers>
#include <set>
#include <string>

#include "support/board.h"
#include "support/copper.h"
#include "zibdb/core/database/open_database.h"

namespace {

void shapePad(int padstack, DbThruLev shape) {
  DbThru record;
  ThruGet(padstack, &record);
  record.level[1] = shape;
  ThruPut(padstack, &record);
}

// Goes through CompPut, so what is derived from the place is renewed as well. The callback must
// take the record by reference, or its change is lost.
template <class Change>
void change(int component, Change change) {
  DbComp record;
  CompGet(component, &record);
  change(record);
  CompPut(component, &record);
}

TEST(ComponentPads, LieInTheirBoxesHoweverTheyAreTurned) {
  Board board;
  const int u1 = board.component("U1", {5000, -3000}).pad({700, 300});
  const DbThruLev shapes[] = {
      {50, 20, 50, 20, 0, kShapeRectangle, 0, 0},
      {10, 400, 900, 20, 0, kShapeRectangle, 0, 0},  // its centre is far from the pad's point
      {50, 20, 50, 20, 0, kShapeOblong, 0, 21000},
      {90, 90, 90, 90, 0, kShapeSquare, 0, -300},
  };
  for (const DbThruLev& shape : shapes) {
    shapePad(1, shape);
    // With 21600 to a full turn these are steps of 7.5 degrees, so the first two shapes, which
    // have no angle of their own, also meet the quarter turns.
    for (int rotation = 0; rotation < kFullTurn; rotation += 450) {
      change(u1, [&](DbComp& record) { record.rotation = int16_t(rotation); });
      DbSymPad pad;
      PadRect box;
      CompPadLoc(u1, 1, 1, &pad, &box);

      const int angle = rotation + shape.angle;
      // A pad turned by whole quarters has a box with angle 0, as its sides are parallel to the
      // axes again. At other angles the box keeps the angle of the pad, give or take full turns.
      EXPECT_EQ(box.angle == 0, angle % kQuarterTurn == 0);
      EXPECT_EQ((box.angle - angle) % kFullTurn, box.angle == 0 ? -angle % kFullTurn : 0);
      const double turn = angle * std::numbers::pi / (kFullTurn / 2);
      double reach = 0;
      // The four corners of the pad are turned around its point. They may lie outside the box by
      // less than one unit, which leaves room for rounding.
      for (const int dx : {-shape.left, shape.right}) {
        for (const int dy : {-shape.bottom, shape.top}) {
          const double x = pad.x + dx * std::cos(turn) - dy * std::sin(turn);
          const double y = pad.y + dx * std::sin(turn) + dy * std::cos(turn);
          const double outside = std::max({box.xMin - x, x - box.xMax, box.yMin - y, y - box.yMax});
          EXPECT_LT(outside, 1) << "turned by " << angle;
          reach = std::max(reach, x);
        }
      }
      EXPECT_LE(box.xMax, reach + 1);  // and the box is not larger than it must be
      DbComp placed;
      CompGet(u1, &placed);
      // The component has a single pad, so its own box must equal that pad's box.
      EXPECT_EQ((Point{placed.xMin, placed.yMax}), (Point{box.xMin, box.yMax}));
    }
  }
}

TEST(ComponentPads, AreFoundAtTheirPoint) {
  Board board;
  definePadstack(1, 50, 1);
  const int footprint = board.footprint("F", {{100, 0}, {200, 0}});
  board.component("U1", {0, 0}, footprint);
  const int u2 = board.component("U2", {100, 0}, footprint);
  // Both are input and output: a search goes on after the pad they name, and 0 starts it from the
  // beginning.
  int component = 0, pin = 0;
  EXPECT_TRUE(CompPadAtPoint(200, 0, 1, &component, &pin));
  EXPECT_EQ(pin, 2);
  // Pin 2 of U1 and pin 1 of U2 share the point, 0 + 200 and 100 + 100. Layer 0 accepts a pad on
  // any layer, and the next call finds no third one.
  EXPECT_TRUE(CompPadAtPoint(200, 0, 0, &component, &pin));
  EXPECT_EQ(component, u2);
  EXPECT_EQ(pin, 1);
  EXPECT_FALSE(CompPadAtPoint(200, 0, 0, &component, &pin));
  component = 0;
  EXPECT_FALSE(CompPadAtPoint(200, 0, 2, &component, &pin));
}

TEST(Components, AreOffTheBoardWithOneCorner) {
  Board board;
  definePadstack(1, 100);
  board.obstacle({{0, 0}, {10000, 0}, {10000, 10000}, {0, 10000}}, 0, kObsBoardOutline);
  const int u1 = board.component("U1", {100, 100}).pad({0, 0});
  DbComp record;
  CompGet(u1, &record);
  EXPECT_FALSE(CompIsOffBoard(&record));  // the edge is part of the board
  // The pad reaches 100 to each side, so at 100 the box starts on the edge and at 99 it starts at
  // -1. The check renews the box in the record it is given, without CompPut.
  record.x = 99;
  EXPECT_TRUE(CompIsOffBoard(&record));
  EXPECT_EQ(record.xMin, -1);
  // Without a footprint the box shrinks to the component's point, which lies on the board.
  record.footprint = 0;
  EXPECT_FALSE(CompIsOffBoard(&record));
  EXPECT_EQ(record.xMin, 99);
}

TEST(Components, AreOnTheBoardWithinAnyOfItsOutlines) {
  Board board;
  definePadstack(1, 100);
  const auto outline = [&](int left, int right) {
    board.obstacle({{left, left}, {right, left}, {right, right}, {left, right}}, 0,
                   kObsBoardOutline);
  };
  // The slot is stored first, so the search must not stop at the first outline. At 4000 the pad
  // crosses the slot's edge but lies within the board around it; at 10000 it reaches 10100,
  // outside both.
  outline(4000, 5000), outline(0, 10000);  // a slot, and the board around it
  outline(20000, 30000);                   // another board of the panel
  DbComp record;
  CompGet(board.component("U1", {0, 0}).pad({0, 0}), &record);
  for (const auto& [place, isOff] :
       {std::pair{2000, false}, {4000, false}, {10000, true}, {15000, true}, {25000, false}}) {
    record.x = record.y = place;
    EXPECT_EQ(CompIsOffBoard(&record), isOff) << place;
  }
}

TEST(Clusters, AreHeadedByTheirHeaviestMember) {
  Board board;
  definePadstack(1, 500);
  const int small = board.component("U1", {0, 0}).pad({0, 0});
  const int large = board.component("U2", {5000, 0}).pad({0, 0}).pad({1000, 0});
  const int alone = board.component("U3", {9000, 0}).pad({0, 0});
  for (const int member : {small, large}) {
    // Both start in the cluster of U3, which is not a member itself, so CompRecalc has to choose a
    // new head and clear the old radius.
    change(member, [&](DbComp& record) { record.cluster = int16_t(alone); });
  }
  change(alone, [](DbComp& record) { record.clusterRadius = 77; });

  CompRecalc();

  // The single pad takes 1000 by 1000 and the pair 2000 by 1000, with 1 added to each. The head's
  // radius is that of a circle with the area of both, 977 here.
  const int area = 1000 * 1000 + 1 + 2000 * 1000 + 1;
  EXPECT_EQ(CompGetPtr(small)->cluster, large);
  EXPECT_EQ(CompGetPtr(large)->cluster, large);
  EXPECT_EQ(CompGetPtr(large)->clusterRadius, int(std::sqrt(area / std::numbers::pi)));
  EXPECT_EQ(CompGetPtr(alone)->clusterRadius, 0);

  // A key component heads its cluster even when another member is heavier, and the former head
  // loses its radius.
  change(small, [](DbComp& record) { record.flags |= kCompKey; });
  CompRecalc();
  EXPECT_EQ(CompGetPtr(large)->cluster, small);
  EXPECT_EQ(CompGetPtr(large)->clusterRadius, 0);
}

TEST(Components, GetAnOutlineAndTheirNameInIt) {
  Board board;
  LevGetPtr(1)->flags = kLayerRouting;
  definePadstack(1, 100, 1);
  const int u1 = board.component("U1", {5000, 3000}).pad({0, 0}).pad({1800, 600});
  // The turn must not show in the results: outline and name are kept in the coordinates of the
  // unturned component at the origin.
  change(u1, [](DbComp& record) { record.rotation = kQuarterTurn; });
  const int margin = activeDb->header.resolution;

  // The outlines come first, as the names are fitted into them. The second round must find both in
  // place and add nothing.
  CompCreateOutlines();
  CompCreateNames();
  CompCreateOutlines();
  CompCreateNames();

  ASSERT_EQ(activeDb->header.obstacleCount, 1);
  DbObs outline;
  ObsGet(1, &outline);
  EXPECT_EQ(outline.kind, kObsPlacementOutline);
  EXPECT_EQ(outline.layer, 1);
  // The pads at (0,0) and (1800,600) reach 100 further, which gives -100 to 1900 and -100 to 700,
  // and the margin is added all round.
  EXPECT_EQ((Point{outline.xMin, outline.yMin}), (Point{-100 - margin, -100 - margin}));
  EXPECT_EQ((Point{outline.xMax, outline.yMax}), (Point{1900 + margin, 700 + margin}));
  ASSERT_EQ(activeDb->header.textCount, 1);
  DbText name;
  TextGet(1, &name);
  // The name is half as high as the outline and centred on its middle, (900,300).
  const int height = (800 + 2 * margin) / 2;
  EXPECT_EQ(name.type, kTextReference);
  EXPECT_EQ(name.owner, -u1);
  EXPECT_EQ(name.height, height);
  EXPECT_EQ(name.rotation, 0);
  EXPECT_EQ((Point{name.x, name.y}), (Point{900 - height / 2, 300 - height / 2}));
}

TEST(Components, GetNoNameAcrossTheirOnlyPad) {
  Board board;
  // The pad fills nearly the whole outline, so no place is left for a name that would not lie on
  // it.
  definePadstack(1, 500);
  board.component("H1", {5000, 3000}).pad({0, 0});
  CompCreateOutlines();
  CompCreateNames();
  EXPECT_EQ(activeDb->header.textCount, 0);
}

TEST(Components, TakeTheTextsOfTheirFootprint) {
  Board board;
  const int footprint = board.footprint("F");
  const int u1 = board.component("U1", {0, 0}, footprint);
  board.text("one", {10, 0}, footprint);
  board.text("two", {20, 0}, footprint);
  CompCopyTextsToAlt(u1);
  // The two texts of the footprint stay and the component gets two copies, which are what
  // CompDeleteTexts removes again.
  EXPECT_EQ(activeDb->header.textCount, 4);
  const int copy = TextCompFirst(u1);
  ASSERT_NE(copy, 0);
  EXPECT_NE(TextNext(copy), 0);
  CompDeleteTexts(u1);
  EXPECT_EQ(TextCompFirst(u1), 0);
  EXPECT_EQ(activeDb->header.textCount, 2);
}

TEST(Components, AnswerWhatTheEditorOffers) {
  Board board;
  definePadstack(1, 100);
  const int u1 = board.component("U1", {0, 0}).pad({0, 0});
  EXPECT_FALSE(CompAnyNextEligible(-1));
  change(u1, [](DbComp& record) { record.flags |= kCompNotPlaced; });
  EXPECT_TRUE(CompAnyNextEligible(-1));
  // The flag is added to kCompNotPlaced, so a locked component is passed over even while it waits
  // to be placed.
  change(u1, [](DbComp& record) { record.flags |= kCompLocked; });
  EXPECT_FALSE(CompAnyNextEligible(-1));

  EXPECT_FALSE(CompAnyInAlt(0));
  AltPush();
  DbComp record;
  CompGet(u1, &record);
  // Class 0 stands for plain components, and 3 takes both free vias and test points. Each AltPut
  // replaces the record of the round before, or its classes would still be reported.
  for (const auto& [flags, classes] : std::map<int, std::set<int>>{
           {0, {0}}, {kFreeVia, {1, 3}}, {kTestPoint, {2, 3}}, {kJumper, {4}}}) {
    record.freeVia = int16_t(flags);
    AltPut(kKindComponent, u1, 0, &record);
    for (int c = 0; c <= 4; ++c) EXPECT_EQ(CompAnyInAlt(c), classes.contains(c)) << flags << c;
  }
  AltPop(0);
}

// Provides a board with a square outline of one inch and makes parts that wait to be placed. The
// member board is constructed before the body of the constructor runs, so the padstack and the
// outline go into an open database.
class Spreading : public testing::Test {
 protected:
  static constexpr int kInch = 60000;  // of the default header

  Spreading() {
    definePadstack(1, 600);
    board.obstacle({{0, 0}, {kInch, 0}, {kInch, kInch}, {0, kInch}}, 0, kObsBoardOutline);
  }

  int newPart(const std::string& name, int original) {
    const int id = board.component(name.c_str(), {0, 0}).pad({0, 0});
    // The component has a footprint of its own, so parts count as alike by the original their
    // footprints name.
    copyOf(CompGetPtr(id)->footprint, original);
    change(id, [](DbComp& record) { record.flags |= kCompNotPlaced; });
    return id;
  }
  static void copyOf(int footprint, int original) {
    DbSym head;
    // Only the header is read and written, which leaves the pads of the footprint alone.
    SymGetHeader(footprint, &head);
    head.original = int16_t(original);
    SymPutHeader(footprint, &head);
  }

  Board board;
};

TEST_F(Spreading, LaysOutThousandsOfNewComponents) {
  constexpr int kKinds = 100, kParts = 3000;
  // These must be the first footprints of the board: their ids then run from 1 to 100, which 1 + i
  // % kKinds relies on below.
  for (int i = 0; i < kKinds; ++i) board.footprint(("F" + std::to_string(i)).c_str());
  const int placed = board.component("A", {1200, 1200}).pad({0, 0});
  for (int i = 0; i < kParts; ++i) newPart("R" + std::to_string(i), 1 + i % kKinds);

  CompAutoSpread();

  // This component is not marked as waiting, so spreading must leave it where it is.
  EXPECT_EQ((Point{CompGetPtr(placed)->x, CompGetPtr(placed)->y}), (Point{1200, 1200}));
  std::set<std::pair<int, int>> places;
  std::map<int, std::set<int>> rows;
  for (int id = 1; id <= activeDb->header.componentCount; ++id) {
    const DbComp& part = *CompGetPtr(id);
    if (id == placed) continue;
    EXPECT_FALSE(part.flags & kCompNotPlaced);
    EXPECT_LT(part.xMax, 0);
    EXPECT_TRUE(places.emplace(part.x, part.y).second) << "two at one place";
    DbSym head;
    SymGetHeader(part.footprint, &head);
    // Each kind has 3000 / 100 = 30 parts, and as they stand in one row, a single y is found for
    // each original.
    rows[head.original].insert(part.y);
  }
  EXPECT_EQ(int(places.size()), kParts);
  for (const auto& [original, heights] : rows) EXPECT_EQ(heights.size(), 1u);
}

TEST_F(Spreading, PutsTheEditBesideTheBoard) {
  const int part = newPart("R1", 0);
  const int via = newPart("V1", 0);
  // The flag has to be stored before the loop below, which copies the records into the edit.
  change(via, [](DbComp& record) { record.freeVia = kFreeVia; });
  AltPush();
  for (const int id : {part, via}) AltPut(kKindComponent, id, 0, CompGetPtr(id));
  CompAutoSpreadAlt();
  AltPop(1);
  EXPECT_LE(CompGetPtr(part)->xMax, 0);
  EXPECT_TRUE(CompGetPtr(part)->flags & kCompChosen);
  // A free via is left where it was, although it is part of the same edit.
  EXPECT_EQ(CompGetPtr(via)->x, 0);
}

TEST_F(Spreading, KeepsAlikePartsApartOnAnyGrid) {
  const int original = board.footprint("F");
  for (const int grid : {0, 600, 20000}) {
    dbView header = boardHeader();
    header.placementGridX = header.placementGridY = grid;
    activeDb->header = header;
    const int first = newPart("R1", original), second = newPart("R2", original);
    CompAutoSpread();
    // The first part stands nearer to the board and the second to its left, so the gap runs from
    // the second's right side to the first's left side.
    const int gap = CompGetPtr(first)->xMin - CompGetPtr(second)->xMax;
    EXPECT_GT(gap, 0);
    // The gap aimed at is a tenth of an inch, 6000 units. Snapping to the grid may change it by up
    // to one step, but even with 20000 the parts must not touch.
    EXPECT_LE(std::abs(gap - kInch / 10), grid);
    EXPECT_EQ(CompGetPtr(first)->y, CompGetPtr(second)->y);
    // Both parts go before the next grid is tried, so each round spreads just two new ones.
    CompDelete(second);
    CompDelete(first);
  }
}

}  // namespace
