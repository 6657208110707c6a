/*
 * Checks how footprints place pads, are found by name, and are deleted together with what depends
 * on them. Parts, drawing items and other footprints refer to a footprint by id, so after a
 * deletion those references must be renumbered, cleared or removed with their owner. Some tests
 * delete directly with SymDelete or SymRemoveUnused, others through an edit between AltPush and
 * AltPop.
 */
#include <gtest/gtest.h>

#include "support/board.h"
#include "support/child.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/scratch.h"

namespace {

TEST(Footprints, PadsTurnWithTheirComponent) {
  Board board;
  const int part = board.component("U1", {1000, 2000}).pad({100, 0});
  // Rotations count sixtieths of a degree, anticlockwise, so 5400 is a quarter turn. Fractions of
  // the turned offset are dropped towards zero: at 3600 (60 degrees) the offset 100, 0 becomes 50,
  // 86.6 and the pad lies at 1050, 2086.
  const struct {
    int rotation;
    Point pad;
  } cases[] = {
      {0, {1100, 2000}},     {5400, {1000, 2100}}, {10800, {900, 2000}}, {16200, {1000, 1900}},
      {-5400, {1000, 1900}}, {2700, {1070, 2070}}, {8100, {930, 2070}},  {3600, {1050, 2086}},
  };
  for (const auto& [rotation, expected] : cases) {
    DbComp component;
    CompGet(part, &component);
    component.rotation = int16_t(rotation);
    DbSymPad pad;
    // The turned component is not stored, so the pad has to be computed from the record passed in.
    SymGetPad(&component, 1, &pad);
    EXPECT_EQ((Point{pad.x, pad.y}), expected) << rotation;
  }
}

TEST(Footprints, AreFoundInAnyCaseOfLetters) {
  Board board;
  board.footprint("dip14");
  const int sot = board.footprint("SOT23");
  board.footprint("sot23");
  EXPECT_EQ(SymFind("Sot23"), sot);
  EXPECT_EQ(SymFind("SOT2"), 0);
  // The two footprints whose names differ only in case now have ids 1 and 2, and the lower one is
  // found.
  SymDelete(1);
  EXPECT_EQ(SymFind("sot23"), sot - 1);
}

TEST(Footprints, TakeTheirPartsAndDrawingWithThemWhenDeleted) {
  Board board;
  const int gone = board.footprint("A", {{0, 0}});
  const int stays = board.footprint("B", {{0, 0}});
  DbSym copy;
  SymGet(stays, &copy);
  // A reference from a surviving footprint to the deleted one must end as 0, or it would point at
  // whatever takes that id.
  copy.original = int16_t(gone);
  SymPut(stays, &copy);
  board.component("U1", {0, 0}, gone);
  board.component("U2", {0, 0}, stays);
  DbComp mark;  // a part without footprint
  DbDefault(kKindComponent, &mark, CompCreate());
  CompPut(3, &mark);
  board.obstacle({{0, 0}, {100, 0}}, gone);
  board.obstacle({{0, 0}, {200, 0}}, stays);
  board.text("of A", {0, 0}, gone);
  board.text("of B", {0, 0}, stays);

  EXPECT_EQ(SymDelete(gone), 1);

  ASSERT_EQ(activeDb->header.componentCount, 2);
  // Parts close up in order here: U2 goes from 2 to 1 and the part without footprint from 3 to 2.
  EXPECT_EQ(CompFind("U2"), 1);
  EXPECT_EQ(CompGetPtr(1)->footprint, 1);
  EXPECT_EQ(CompGetPtr(2)->footprint, 0);
  EXPECT_EQ(CompSymNext(0, 1), 1);
  ASSERT_EQ(activeDb->header.obstacleCount, 1);
  EXPECT_EQ(ObsGetPtr(ObsSymFirst(1))->corner[1].x, 200);
  ASSERT_EQ(activeDb->header.textCount, 1);
  EXPECT_EQ(TextSymFirst(1), 1);
  SymGet(1, &copy);
  EXPECT_EQ(copy.original, 0);
}

TEST(Footprints, AnEditMayExchangeTheFootprintOfAPartAndDeleteTheOldOne) {
  Board board;
  const int before = board.footprint("A", {{0, 0}});
  const int after = board.footprint("B", {{50, 0}});
  const int part = board.component("U1", {0, 0}, before);
  AltPush();
  DbComp component;
  AltGet(kKindComponent, part, &component);
  component.footprint = int16_t(after);
  AltPut(kKindComponent, part, 0, &component);
  // The part changes to B in the same edit that deletes A, so it must not be removed as a part of
  // A. B then moves to a lower id, and the part has to follow.
  board.markDeleted(kKindFootprint, before);
  AltPop(1);

  ASSERT_EQ(activeDb->header.componentCount, 1);
  EXPECT_EQ(SymFind("B"), CompGetPtr(part)->footprint);
  EXPECT_EQ(activeDb->header.footprintCount, 1);
}

TEST(Footprints, UnusedOnesGoButNeverThoseThatAreNeeded) {
  Board board;
  const auto make = [&](const char* name, int original, int flags) {
    const int id = board.footprint(name, {{0, 0}});
    DbSym footprint;
    SymGet(id, &footprint);
    footprint.original = int16_t(original);
    footprint.flags = uint8_t(flags);
    SymPut(id, &footprint);
    return id;
  };
  const int shared = make("shared", 0, 0);
  const int copy = make("copy", shared, 0);
  const int lost = make("lost", 0, 0);
  make("copy of lost", lost, 0);
  make("via", 0, kFootprintFreeVia);
  const int placed = make("placed", 0, 0);
  board.component("U1", {0, 0}, copy);
  board.component("U2", {0, 0}, placed);

  // Only "lost" and its copy go. The copy refers to "lost", but no part uses either, while
  // "shared" stays because the placed "copy" refers to it. One call must find both, as the second
  // call returns 0.
  EXPECT_EQ(SymRemoveUnused(), 2);

  EXPECT_EQ(activeDb->header.componentCount, 2);
  for (const char* name : {"shared", "copy", "via", "placed"}) EXPECT_NE(SymFind(name), 0) << name;
  EXPECT_EQ(SymRemoveUnused(), 0);
}

TEST(Footprints, RemovingUnusedOnesForgetsTheUndoThatNeedsThem) {
  Board board;
  const int part = board.component("U1", {0, 0}).pad({0, 0});
  AltPush();
  board.markDeleted(kKindComponent, part);
  AltPop(1);
  ASSERT_EQ(SymRemoveUnused(), 1);

  // Undoing the deletion would bring back a part whose footprint is gone. The edit is therefore
  // applied only if the undo opened one that has entries.
  const int opened = AltUndo(0);
  AltPop(opened && AltGetMax() > 0);

  EXPECT_EQ(activeDb->header.componentCount, 0);
}

TEST(Footprints, RefuseWhatCannotBeAFootprint) {
  Board board;
  const int id = board.footprint("A", {{0, 0}});
  const struct {
    const char* error;
    void (*spoil)(DbSym&);
  } cases[] = {
      {"5226.053", [](DbSym& s) { s.pad[1].padstack = 0; }},
      {"5226.053", [](DbSym& s) { s.pad[1].padstack = 1000; }},
      {"5226.054", [](DbSym& s) { s.pad[1].pinName = 0; }},
      {"5226.055", [](DbSym& s) { s.pad[1].flags = kPadEdited; }},
      {"5226.052", [](DbSym& s) { s.padCount = kMaxPads + 1; }},
  };
  for (const auto& [error, spoil] : cases) {
    EXPECT_NE(fatalError([&] {
                ScratchSym footprint;
                SymGet(id, footprint.get());
                spoil(*footprint);
                SymPut(id, footprint.get());
              }).find(error),
              std::string::npos)
        << error;
  }
}

TEST(Footprints, NeverStoredReadAsNumbered) {
  Board board;
  const int id = SymCreate();
  ScratchSym footprint;
  SymGet(id, footprint.get());
  EXPECT_STREQ(NameStr(footprint->name), "1");
  EXPECT_EQ(footprint->padCount, 0);
  // Even the last slot has a number as its pin name, though the footprint has no pads yet.
  EXPECT_STREQ(NameStr(footprint->pad[kMaxPads].pinName), "3201");
}

}  // namespace
