/*
 * Tests turning a component to the other side of the board, with its footprint, padstacks, lines
 * and texts. MirrorComp with 0 changes the tables at once, while with 1 it works on the open edit,
 * and the tables follow when that is stored. The layers have to be paired first where a test
 * checks on which layer something ends up.
 */
#include <gtest/gtest.h>

#include "support/board.h"
#include "zibdb/edit_level.h"
#include "zibdb/scratch.h"

namespace {

// Sets the pair in both directions, as turning back looks up the partner of the other layer.
void pairLayers(int a, int b) {
  for (const auto& [from, to] : {std::pair{a, b}, std::pair{b, a}}) {
    DbLev layer;
    LevGet(from, &layer);
    layer.pairedLayer = uint8_t(to);
    LevPut(from, &layer);
  }
}

/// A component on a copy of its own, as boards have them after loading.
int ownFootprint(Board& board, int component) {
  DbComp record;
  CompGet(component, &record);
  DbSym copy;
  SymGet(record.footprint, &copy);
  copy.original = record.footprint;
  copy.uid = 0;
  // The new footprint is only a place to store in: the next line overwrites it with the copy.
  // MirrorComp turns a footprint under its own number, so the component needs one that no other
  // part uses.
  record.footprint = int16_t(board.footprint("COPY"));
  SymPut(record.footprint, &copy);
  CompPut(component, &record);
  return record.footprint;
}

}  // namespace

TEST(Mirror, TurnsAComponentOverAndBack) {
  Board board;
  pairLayers(1, 2);
  DbThru smd = {};
  smd.level[1] = {200, 400, 300, 400, 0, kShapeRectangle, 0, 900};
  const int padstack = ThruCreate();
  ThruPut(padstack, &smd);
  const int u1 = board.component("U1", {10000, 20000}).pad({100, 50}, padstack);
  const int footprint = ownFootprint(board, u1);
  const int line = board.obstacle({{10, 0}, {40, 0}}, -u1);
  const int text = board.text("R", {30, 0}, -u1);
  DbComp component;
  CompGet(u1, &component);
  component.rotation = 5400;
  CompPut(u1, &component);

  MirrorComp(u1, 0);

  // Angles count 21600 to the full turn and change their sign: 21600 - 5400 = 16200. The pad's 900
  // likewise becomes 20700 below.
  EXPECT_EQ(CompGetPtr(u1)->rotation, 16200);
  EXPECT_TRUE(CompGetPtr(u1)->flags & kCompBottom);
  DbSym sym;
  SymGet(footprint, &sym);
  EXPECT_EQ(sym.pad[1].x, -100);
  // The pad of layer 1 is now on layer 2, with left and right exchanged. It is found through the
  // turned pad, which may have a padstack other than the one it was made with.
  const DbThruLev level = ThruGetPtr(sym.pad[1].padstack)->level[2];
  EXPECT_EQ(level.left, 300);
  EXPECT_EQ(level.right, 200);
  EXPECT_EQ(level.angle, 20700);
  EXPECT_EQ(ObsGetPtr(line)->layer, 2);
  EXPECT_EQ(ObsGetPtr(line)->corner[1].x, -40);
  DbText mirrored;
  TextGet(text, &mirrored);
  EXPECT_EQ(mirrored.x, -30);
  EXPECT_TRUE(mirrored.flags & kTextMirrored);

  MirrorComp(u1, 0);

  SymGet(footprint, &sym);
  EXPECT_EQ(sym.pad[1].x, 100);
  EXPECT_EQ(sym.pad[1].padstack, padstack) << "the padstack that it came from";
  EXPECT_EQ(CompGetPtr(u1)->rotation, 5400);
  EXPECT_EQ(ObsGetPtr(line)->layer, 1);
}

// One that was turned over has the name, and the padstack has got larger pads since.
TEST(Mirror, PadstacksHaveNamesOfTheirOwn) {
  Board board;
  pairLayers(1, 2);
  const int padstack = ThruCreate();
  std::set<std::string> names;
  for (const int size : {200, 300, 400}) {
    board.padstack(padstack, kShapeRound, size, size, 1);
    // The same padstack is given a new size in each round, and insert fails on a name that was
    // there before. So a turned padstack must not take the name of one made from an earlier size.
    EXPECT_TRUE(names.insert(NameStr(ThruGetPtr(MirrorThru(padstack))->name)).second);
  }
}

TEST(Mirror, IsPartOfTheOpenEdit) {
  Board board;
  const int u1 = board.component("U1", {10000, 20000}).pad({100, 50});
  ownFootprint(board, u1);
  const int stored = board.obstacle({{10, 0}, {40, 0}}, -u1);
  const int edited = board.obstacle({{10, 0}, {40, 0}, {40, 9}}, -u1);

  AltPush();
  DbObs obstacle;
  ObsGet(edited, &obstacle);
  obstacle.corner[1].x = 60;
  AltPut(kKindObstacle, edited, 0, &obstacle);
  // One line is only in the table, the other has its corner at 60 in the open edit. Both must
  // turn, the second from its edited state: it ends at -60, not -40.
  MirrorComp(u1, 1);
  EXPECT_FALSE(CompGetPtr(u1)->flags & kCompBottom);
  AltPop(1);

  EXPECT_TRUE(CompGetPtr(u1)->flags & kCompBottom);
  EXPECT_EQ(ObsGetPtr(stored)->corner[1].x, -40);
  EXPECT_EQ(ObsGetPtr(edited)->corner[1].x, -60);
}

TEST(Mirror, AComponentOfTheOpenEditChangesSides) {
  Board board;
  DbComp part = *CompGetPtr(board.component("U1", {0, 0}).pad({100, 0}));
  const ScratchSym copy;
  SymGet(part.footprint, copy.get());
  copy->original = part.footprint;
  part.footprint = int16_t(SymCreate());
  SymPut(part.footprint, copy.get());
  EditLevel step;
  // Component 2 exists only in this level until keep(), so MirrorComp has to find it there and not
  // in the table.
  step.put(kKindComponent, 2, &part, kAltCreated);
  MirrorComp(2, 1);
  step.keep();
  EXPECT_TRUE(CompGetPtr(2)->flags & kCompBottom);
}
