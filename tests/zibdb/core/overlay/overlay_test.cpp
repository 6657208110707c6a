/*
 * Tests pending edits that lie in levels over a board's tables, and the undo made from them.
 * AltPush opens a level, AltPut fills it, and AltPop stores it when given 1 or drops it when given
 * 0. AltUndo returns 1 when it has opened a level with the records to put back, which the caller
 * has to end with AltPop. It returns 0 when it has exchanged the whole board for the one kept by
 * an AltPushUndoFile bracket, and -1 when that file is gone. A second undo redoes what the first
 * took back.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <string>
#include <vector>

#include "platform/files.h"
#include "support/board.h"
#include "support/child.h"
#include "zibdb.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/edit_level.h"
#include "zibdb/last_edit.h"
#include "zibdb/marker_types.h"
#include "zibdb/scratch.h"

namespace {

// Reads through the open levels, whereas CompGetPtr shows what the tables hold. The result of
// AltGet is not looked at, so the id has to exist.
DbComp component(int id) {
  DbComp record;
  AltGet(kKindComponent, id, &record);
  return record;
}

// Starts from the record as the open levels show it, so that a second move keeps the other fields
// of the first. It needs an open level, since AltPut without one is a fatal error.
void moveTo(int id, int x) {
  DbComp record = component(id);
  record.x = x;
  AltPut(kKindComponent, id, 0, &record);
}

// The index is that of the entry in the level, from 1, as AltPut returns it, and not the id of the
// record. Flags are only added. The DbSym just lends its room: components, connections, texts and
// markers pass through it too.
void flag(int index, int flags) {
  AltView view;
  Scratch<DbSym> record;
  AltLoad(index, &view, record.get());
  view.flags |= int16_t(flags);
  AltStore(&view, record.get());
}

// Takes the last edit back, or redoes it when called again. AltUndo may open a level without
// entries when there is nothing left to undo; that one is dropped and not stored. A failing ASSERT
// leaves only this helper, and the test goes on.
void undo() {
  ASSERT_EQ(AltUndo(0), 1);
  AltPop(AltGetMax() > 0);
}

TEST(Overlay, DiscardingALevelLeavesTheOneAround) {
  Board board;
  const int id = board.component("U1", {100, 0});
  AltPush();
  moveTo(id, 200);
  flag(1, 0x40);
  AltPush();
  moveTo(id, 300);
  moveTo(id, 400);
  flag(1, kAltDeleted);
  DbComp outer;
  // The shadow is what the level around holds. Both moves went into one entry of the inner level,
  // so 200 lies below the 400, not the 300 in between.
  EXPECT_EQ(AltGetShadow(kKindComponent, id, &outer), 1);
  EXPECT_EQ(outer.x, 200);
  AltPop(0);
  AltView view;
  GetAltView(1, &view);
  // Entry 1 of the outer level has its own flags: the deletion was marked on the inner level's
  // copy and went with it.
  EXPECT_EQ(view.flags, 0x40);
  EXPECT_EQ(view.depth, 1);
  EXPECT_EQ(component(id).x, 200);
  AltPop(1);
  EXPECT_EQ(CompGetPtr(id)->x, 200);
}

TEST(Overlay, UndoTakesNestedLevelsBackAtOnceAndRedoesThem) {
  Board board;
  const int id = board.component("U1", {100, 0});
  AltPush();
  moveTo(id, 200);
  AltPush();
  moveTo(id, 300);
  // The inner level goes into the outer one, and only the second call reaches the tables. So there
  // is a single edit from 100 to 300, and no undo stops at 200.
  AltPop(1);
  AltPop(1);
  for (const int x : {100, 300, 100}) {
    undo();
    EXPECT_EQ(CompGetPtr(id)->x, x);
  }
}

TEST(Overlay, OnlyAnEmptyLevelEndsTheUndo) {
  Board board;
  const int id = board.component("U1", {100, 0});
  AltPush();
  moveTo(id, 200);
  AltPop(1);

  AltPush();  // a trial
  moveTo(id, 999);
  // A dropped level with entries leaves the earlier edit undoable: the undo goes from 200 to 100.
  AltPop(0);
  undo();
  EXPECT_EQ(CompGetPtr(id)->x, 100);

  // A level that is dropped empty ends the undo. Otherwise the next call would redo the move and x
  // would be 200 again.
  AltPush();
  AltPop(0);
  undo();
  EXPECT_EQ(CompGetPtr(id)->x, 100);
}

TEST(EditLevels, WithoutAChangeCostNoUndo) {
  Board board;
  const int id = board.component("U1", {100, 0});
  AltPush();
  moveTo(id, 200);
  AltPop(1);
  {
    EditLevel edit;
    // The two moves cancel out, so the kept level changes nothing. If it counted as an edit, the
    // undo below would stop at 200 and not get to 100.
    moveTo(id, 300), moveTo(id, 200);
    edit.keep();
  }
  undo();
  EXPECT_EQ(CompGetPtr(id)->x, 100);
}

TEST(Overlay, WhatComesBackHasItsNameThoughAnotherHasItToo) {
  Board board;
  for (const int x : {0, 5000}) {
    ObsGetPtr(board.obstacle({{x, 0}, {x, 1000}}))->name = NameCreate("TWIN");
    DbText text;
    TextGet(board.text("Twin", {x, 0}), &text);
    text.name = NameCreate("TWIN");
    // The new text is the last of its table, so the count is its id.
    TextPut(boardHeader().textCount, &text);
  }
  AltPush();
  // The second obstacle and the second text keep the name in use while the first ones are gone.
  // The undo must give it back to those all the same, and not take it for a clash.
  board.markDeleted(kKindObstacle, 1);
  board.markDeleted(kKindText, 1);
  AltPop(1);
  undo();
  ASSERT_EQ(boardHeader().obstacleCount, 2);
  DbText text;
  for (const int id : {1, 2}) {
    EXPECT_STREQ(NameStr(ObsGetPtr(id)->name), "TWIN");
    TextGet(id, &text);
    EXPECT_STREQ(NameStr(text.name), "TWIN");
  }
}

TEST(Overlay, BelongsToItsDatabase) {
  Board board("board");
  const int id = board.component("U1", {100, 0});
  AltPush();
  moveTo(id, 200);
  AltPop(1);
  {
    Board library("library");
    const int other = library.component("X", {5, 0});
    AltPush();
    moveTo(other, 6);
    AltPop(1);
    // The library is still open here and was edited last. The calls below have to find the board's
    // edit, not the library's.
    board.activate();
    // Shifts the records that the last edit holds: the old x of 100 becomes 1100, which is what
    // the undo then puts back.
    altShiftKind([](void* record, int dx, int, double) { static_cast<DbComp*>(record)->x += dx; },
                 kKindComponent, 1000, 0, 1);
    EXPECT_EQ(AltGetLast(kKindComponent), id);
  }
  board.activate();
  undo();
  EXPECT_EQ(CompGetPtr(id)->x, 1100);
}

/// Saving may move the whole board, the origin with it.
int placeOf(const char* name) { return CompGetPtr(CompFind(name))->x - activeDb->header.datumX; }

// U1 goes from -6000 to 600000 before the save. As the save may shift coordinates, the record held
// for the undo has to shift with them, and the test compares places relative to the datum.
TEST(Overlay, OutlivesALibrarysEditAndASave) {
  Board board("board");
  const int id = board.component("U1", {-6000, 0}).pad({0, 0});
  const int before = placeOf("U1");
  AltPush();
  moveTo(id, 600000);
  AltPop(1);
  {
    Board library("library");
    const int other = library.component("X", {5, 0});
    AltPush();
    moveTo(other, 6);
    AltPop(1);
  }
  board.activate();
  ASSERT_EQ(DbSave((platform::privateFolder() + "/board.zib").c_str(), 0), 1);
  undo();
  EXPECT_EQ(placeOf("U1"), before);
}

TEST(UndoFile, PutsTheWholeBoardBackAndForth) {
  Board board("board");
  board.component("U1", {6000, 6000}).pad({0, 0});
  const int id = GetActiveDatabase();
  AltPushUndoFile(0);
  board.component("U2", {60000, 6000}).pad({0, 0});
  AltPush();  // edits within the bracket belong to it
  moveTo(1, 12000);
  AltPop(1);
  EXPECT_EQ(AltPopUndoFile(), 0);
  // Undo, redo and undo again: one component, then two, then one. The database that comes from the
  // file must keep the id and the name of the one it replaces, or callers that hold the id would
  // lose their board.
  for (const int count : {1, 2, 1}) {
    EXPECT_EQ(AltUndo(0), 0);
    AltPop(1);
    EXPECT_EQ(activeDb->header.componentCount, count);
    EXPECT_EQ(activeDb->header.modified, 1);
    EXPECT_EQ(GetActiveDatabase(), id);
    EXPECT_EQ(FindDatabaseName("board"), id);
  }

  AltPush();  // a trial leaves the file
  moveTo(1, 5);
  AltPop(0);
  // AltUndo has exchanged the board by itself, so the count is 2 without an AltPop.
  EXPECT_EQ(AltUndo(0), 0);
  EXPECT_EQ(activeDb->header.componentCount, 2);

  AltPush();  // an edit is what the next undo is about
  moveTo(1, 5);
  AltPop(1);
  EXPECT_EQ(AltUndo(0), 1);
  AltPop(1);
  EXPECT_EQ(activeDb->header.componentCount, 2);
}

TEST(Overlay, DeletesAndCreatesInOneEdit) {
  Board board;
  const int u1 = board.component("U1", {0, 0}).pad({0, 0}).pad({100, 0});
  const int u2 = board.component("U2", {5000, 0}).pad({0, 0}).pad({100, 0});
  board.connect({u1, 1}, {u2, 1}, "A");
  board.connect({u1, 2}, {u2, 2}, "B");
  ScratchConn created;
  ConnGet(2, created.get());
  created->fromPin = 1;
  // Storing an edit may renumber connections, so the test compares sorted pairs of pins and not
  // ids. The loop relies on ids that run from 1 without a gap.
  const auto pins = [] {
    std::vector<std::pair<int, int>> all;
    for (int id = 1; KindIdValid(kKindConnection, id); ++id) {
      all.emplace_back(ConnGetPtr(id)->fromPin, ConnGetPtr(id)->toPin);
    }
    std::sort(all.begin(), all.end());
    return all;
  };
  const auto before = pins();

  AltPush();
  Board::markDeleted(kKindConnection, 1);
  // Connection 1 goes and a copy of connection 2 comes, with fromPin 1. The pairs (1,1) and (2,2)
  // thus become (1,2) and (2,2), and undo and redo switch between the two sets.
  flag(AltPut(kKindConnection, 3, 0, created.get()), kAltCreated);
  AltPop(1);
  const auto after = pins();
  EXPECT_EQ(after, (std::vector<std::pair<int, int>>{{1, 2}, {2, 2}}));
  undo();
  EXPECT_EQ(pins(), before);
  undo();
  EXPECT_EQ(pins(), after);
}

TEST(Overlay, NewRecordsFindEachOtherPastDeletions) {
  Board board;
  for (const char* name : {"U1", "U2", "U3"}) board.component(name, {0, 0}).pad({0, 0});
  const int net = board.net("N");
  AltPush();
  Board::markDeleted(kKindComponent, 1);
  // The ids stand only for the order and for references within the level. Three components less
  // one leave two, so 5 is stored as 3 and 7 as 4, although 7 was put first.
  for (const int id : {7, 5}) {  // as the caller likes, above the count
    DbComp record = component(2);
    record.name = NameCreate(id == 7 ? "SEVEN" : "FIVE");
    record.uid = 0;
    record.x = id * 1000;
    flag(AltPut(kKindComponent, id, 0, &record), kAltCreated);
  }
  ScratchConn connection;
  DbDefault(kKindConnection, connection.get(), 1);
  // The connection names component 7 by its id in the level, and storing has to turn that into 4.
  // U2 may get another id through the deletion too, so the checks go by name.
  connection->fromComp = 7, connection->toComp = 2, connection->fromPin = connection->toPin = 1;
  connection->net = int16_t(net);
  connection->cornerCount = 2;
  connection->corner[0].x = 7000;
  flag(AltPut(kKindConnection, 1, 0, connection.get()), kAltCreated);
  DbText text;
  DbDefault(kKindText, &text, 1);
  // A negative owner is a component: -5 is the new component 5, which is stored as 3.
  text.owner = -5;
  flag(AltPut(kKindText, 1, 0, &text), kAltCreated);
  AltPop(1);

  const auto nameOf = [](int id) { return std::string(NameStr(CompGetPtr(id)->name)); };
  ASSERT_EQ(KindIdValid(kKindComponent, 4), 1);
  EXPECT_EQ(nameOf(3), "FIVE");
  EXPECT_EQ(nameOf(4), "SEVEN");
  EXPECT_EQ(nameOf(ConnGetPtr(1)->fromComp), "SEVEN");
  EXPECT_EQ(nameOf(ConnGetPtr(1)->toComp), "U2");
  EXPECT_EQ(TextCompFirst(3), 1);
}

TEST(Overlay, UndoBringsBackWhatADeletionTookAlong) {
  Board board;
  const int u1 = board.component("U1", {0, 0}).pad({0, 0});
  const int u2 = board.component("U2", {5000, 0}).pad({0, 0});
  board.connect({u1, 1}, {u2, 1}, "A");
  board.net("B");
  DbAttr rule{};
  // The rule ties net 1 to layer 1. It is not put into the level below, nor is the copper pour, so
  // the undo has to bring back by itself what deleting the net does to them.
  rule.key = kAttrNetPlane, rule.majorKind = kKindNet, rule.minorKind = kKindLayer;
  rule.majorId = rule.minorId = 1, rule.value = 1;
  AttrPut(&rule);
  const int pour = board.obstacle({{0, 0}, {9, 0}, {9, 9}}, 0, kObsCopperPour);
  ScratchObs area;
  ObsGet(pour, area.get());
  area->net = 1;
  ObsPut(pour, area.get());

  AltPush();
  Board::markDeleted(kKindNet, 1);
  AltPop(1);
  EXPECT_EQ(ObsGetPtr(pour)->net, kNoNet);
  undo();
  // Looked up by name, since the net need not come back under its old number.
  const int net = NetFind("A");
  EXPECT_EQ(ObsGetPtr(pour)->net, net);
  EXPECT_EQ(AttrGet(kAttrNetPlane, kKindNet, net, 1, &rule), 1);
  EXPECT_NE(ConnNetFirst(net), 0);
}

TEST(Overlay, IsForgottenWhenOthersDeleteWhatItNeeds) {
  Board board;
  const int u1 = board.component("U1", {0, 0}).pad({0, 0});
  const int u2 = board.component("U2", {5000, 0}).pad({0, 0});
  const int u3 = board.component("U3", {9000, 0}).pad({0, 0});
  board.connect({u1, 1}, {u2, 1}, "A");
  board.connect({u2, 1}, {u3, 1}, "A");
  AltPush();
  ScratchConn connection;
  ConnGet(1, connection.get());
  // The record is put unchanged, just to make the edit depend on connection 1.
  AltPut(kKindConnection, 1, 0, connection.get());
  moveTo(u1, 50);
  AltPop(1);
  ConnDelete(2);
  undo();
  EXPECT_EQ(CompGetPtr(u1)->x, 0) << "another connection is of no matter";
  // The edit holds this connection, so it cannot be redone without it. The undo finds nothing, and
  // x stays 0 where a redo would have given 50.
  ConnDelete(1);
  undo();
  EXPECT_EQ(CompGetPtr(u1)->x, 0);
}

TEST(Overlay, IsForgottenWithTheFootprintsItNeeds) {
  Board board;
  const int u1 = board.component("U1", {0, 0}).pad({0, 0});
  AltPush();
  Board::markDeleted(kKindComponent, u1);
  AltPop(1);
  // The deleted component was the last user of its footprint. With the footprint removed the
  // component cannot come back, so the edit is forgotten and the board stays empty.
  EXPECT_EQ(SymRemoveUnused(), 1);
  undo();
  EXPECT_EQ(KindIdValid(kKindComponent, 1), 0);
}

TEST(Overlay, KeepsPinsInTheirNetsWhenTracksWereTracedSince) {
  Board board;
  for (const int x : {0, 60000, 120000}) {
    board.component(("U" + std::to_string(x)).c_str(), {x, 0}).pad({0, 0});
  }
  for (const int to : {2, 3}) board.connect({1, 1}, {to, 1}, "A");
  AltPush();
  moveTo(1, 300000);
  ScratchConn connection;
  // The ends of both connections follow the part to 300000, so the edit holds connections 1 and 2
  // as they ran from part 1.
  for (const int id : {1, 2}) {
    ConnGet(id, connection.get());
    connection->corner[0].x = 300000;
    AltPut(kKindConnection, id, 0, connection.get());
  }
  AltPop(1);
  TraceNetReconn(1);  // joins the last part to its new neighbour
  undo();
  // The connections were changed after the edit, so putting the old records back as they are could
  // leave a pin without one. Which pins are joined is left open; each of the three must have some
  // connection.
  for (const int component : {1, 2, 3}) EXPECT_NE(ConnFind(component, 1, 0), 0) << component;
}

TEST(Overlay, PutsThatTheirTableDropsDoNoHarm) {
  Board board;
  const int u1 = board.component("U1", {0, 0}).pad({0, 0});
  const int u2 = board.component("U2", {5000, 0}).pad({0, 0});
  board.connect({u1, 1}, {u2, 1}, "A");
  board.connect({u2, 1}, {u1, 1}, "B");
  AltPush();
  ScratchConn loose;
  ConnGet(1, loose.get());
  // A connection without ends is not kept by its table. Connection 2, which starts at u2, moves up
  // to id 1.
  loose->fromComp = loose->toComp = loose->fromPin = loose->toPin = 0;
  AltPut(kKindConnection, 1, 0, loose.get());
  DbError marker{};
  marker.type = 1, marker.kind1 = kKindConnection, marker.object1 = 1;
  // Two equal markers are put, of which the table keeps one. The undo must remove just that one,
  // and the redo must end with the same counts.
  for (const int id : {1, 2}) flag(AltPut(kKindError, id, 0, &marker), kAltCreated);
  AltPop(1);
  EXPECT_EQ(KindIdValid(kKindConnection, 2), 0);
  EXPECT_EQ(ConnGetPtr(1)->fromComp, u2);
  EXPECT_EQ(KindIdValid(kKindError, 1), 1);
  EXPECT_EQ(KindIdValid(kKindError, 2), 0);
  undo();
  EXPECT_EQ(KindIdValid(kKindConnection, 2), 1);
  EXPECT_EQ(KindIdValid(kKindError, 1), 0);
  undo();
  EXPECT_EQ(KindIdValid(kKindConnection, 2), 0);
  EXPECT_EQ(KindIdValid(kKindError, 1), 1);
}

TEST(Overlay, TakesStepsThatTheTablesHaveAlready) {
  Board board;
  const int u1 = board.component("U1", {0, 0}).pad({0, 0});
  const int u2 = board.component("U2", {5000, 0}).pad({0, 0});
  board.connect({u1, 1}, {u2, 1}, "A");
  AltPush();
  ScratchConn earlier;
  ConnGet(1, earlier.get());
  flag(AltPut(kKindConnection, 1, 0, earlier.get()), kAltCreated);
  earlier->corner[0].width = 77;
  flag(AltPut(kKindConnection, 2, 0, earlier.get()), kAltDeleted);
  // Ends the level without storing it, but takes its entries as the last edit, as though the
  // tables had been changed already. The width of 77 therefore does not show up.
  AltPopNoWithUndo();
  EXPECT_EQ(ConnGetPtr(1)->corner[0].width, 480);
  undo();
  EXPECT_EQ(ConnGetPtr(1)->corner[0].width, 480) << "unrouted: the net's width";
  EXPECT_EQ(KindIdValid(kKindConnection, 2), 0);
}

TEST(Overlay, RevertsTheLastEditBeforeTheNext) {
  Board board;
  const int id = board.component("U1", {100, 0});
  AltPush();
  moveTo(id, 200);
  AltPop(1);
  // The next AltPush takes the last edit back first, so the new level starts from 100 and not from
  // 200. This holds for one push only: the one after it sees 300.
  AltSetRevert();
  AltPush();
  EXPECT_EQ(component(id).x, 100);
  moveTo(id, 300);
  AltPop(1);
  AltPush();
  EXPECT_EQ(component(id).x, 300) << "once only";
  AltPop(0);
}

TEST(EditLevels, EndWithTheirScope) {
  Board board;
  for (const char* name : {"U1", "U2"}) board.component(name, {100, 0});
  const auto shift = [](EditLevel& level, int by) {
    for (const AltView& entry : editEntries(kKindComponent)) {
      auto record = level.read<DbComp>(entry);
      record.x += by;
      level.write(entry, record);
    }
  };
  EditLevel edit;
  // Puts the records unchanged, so that shift has entries to go through.
  for (const int id : {1, 2}) edit.put(kKindComponent, id, CompGetPtr(id));
  {
    EditLevel trial;
    shift(trial, 1000);
  }
  // The trial ended with its scope and without keep(), so its 1000 is gone: 100 + 1 gives 101, not
  // 1101.
  shift(edit, 1);
  edit.keep();
  for (const int id : {1, 2}) EXPECT_EQ(CompGetPtr(id)->x, 101);
}

TEST(Overlay, RefusesWrongCalls) {
  Board board;
  const int id = board.component("U1", {100, 0});
  EXPECT_NE(fatalError([&] { moveTo(id, 1); }), "");
  EXPECT_NE(fatalError([&] { AltGetPtr(kKindNet, 1); }), "");
  // AltUndo opens a level of its own and must not be called while another is open.
  EXPECT_NE(fatalError([&] { AltPush(), AltUndo(0); }), "");
  AltPop(1);
  EXPECT_EQ(AltGetDepth(), 0);
}

}  // namespace

TEST(UndoFile, WithoutItNothingChangesUntilTheNextEdit) {
  Board board;
  board.component("U1", {6000, 6000}).pad({0, 0});
  for (const bool wasUndone : {false, true}) {
    AltPushUndoFile(0);
    AltPush(), moveTo(1, 12000), AltPop(1);
    AltPush(), moveTo(1, 18000), AltPop(1);
    AltPopUndoFile();
    // The second round undoes first, so that it is the redo which finds its file missing.
    EXPECT_EQ(wasUndone ? AltUndo(0) : 0, 0);
    const int x = CompGetPtr(1)->x;
    std::filesystem::remove_all(platform::privateFolder() + "/undo" +
                                std::to_string(GetActiveDatabase()));
    // A failed undo must leave everything as it was, so a second try gives the same. Without the
    // file it must not fall back to the last edit inside the bracket, which would give 12000.
    for (int i = 0; i < 2; ++i) {
      EXPECT_EQ(AltUndo(0), -1);
      EXPECT_EQ(AltGetDepth(), 0);
      EXPECT_EQ(CompGetPtr(1)->x, x) << "a part of the work was taken back";
      EXPECT_EQ(hasLastEdit(), !wasUndone);
    }
    AltPush(), moveTo(1, 6000), AltPop(1);
    undo();
    EXPECT_EQ(CompGetPtr(1)->x, x);
  }
}

TEST(UndoFile, LeavesTheLastEditToBeUndoneWhenNothingHasChanged) {
  Board board;
  board.component("U1", {6000, 6000}).pad({0, 0});
  AltPushUndoFile(0);
  board.component("U2", {60000, 6000}).pad({0, 0});
  AltPopUndoFile();
  // A bracket whose only level is dropped changes nothing. It must hide neither the undo of an
  // earlier bracket nor that of a plain edit.
  const auto doNothing = [] { AltPushUndoFile(0), AltPush(), AltPop(0), AltPopUndoFile(); };
  doNothing();
  EXPECT_EQ(AltUndo(0), 0);
  EXPECT_EQ(activeDb->header.componentCount, 1);

  AltPush(), moveTo(1, 12000), AltPop(1);
  doNothing();
  EXPECT_EQ(AltUndo(0), 1);
  AltPop(1);
  EXPECT_EQ(CompGetPtr(1)->x, 6000);
}

/// The last edit has moved one of two texts that a sort exchanges.
void editText(Board& board) {
  DbText text;
  // Made in the order B, A, so that TextSort exchanges their ids.
  for (const char* name : {"B", "A"}) {
    TextGet(board.text(name, {0, 0}), &text);
    text.name = NameCreate(name);
    TextPut(header().textCount, &text);
  }
  TextGet(1, &text), text.x = 500;
  AltPush(), AltPut(kKindText, 1, 0, &text), AltPop(1);
}

// After the sort B has id 2, but the edit was made when it had id 1. The old x must get to B by
// way of its new id; otherwise B would stay at 500, or its record would overwrite A.
void expectToUndoTheEditOfTheText() {
  ASSERT_EQ(AltUndo(0), 1);
  AltPop(1);
  DbText first, second;
  TextGet(1, &first), TextGet(2, &second);
  EXPECT_STREQ(first.text, "A");
  EXPECT_STREQ(second.text, "B");
  EXPECT_EQ(first.x, second.x);
}

TEST(UndoFile, LeavesTheLastEditItsTextAlsoWhenTheirTableIsSorted) {
  Board board;
  editText(board);
  AltPushUndoFile(0);
  ASSERT_EQ(TextSort(1), 2) << "as when their sheet opens during a run";
  AltPopUndoFile();
  expectToUndoTheEditOfTheText();
}

TEST(UndoFile, LeavesTheLastEditWhenAllTracksHaveGoneAgain) {
  Board board;
  const int u1 = board.component("U1", {6000, 6000}).pad({0, 0});
  const int u2 = board.component("U2", {60000, 6000}).pad({0, 0});
  const int route = board.connect({u1, 1}, {u2, 1});
  editText(board);
  const unsigned edit = numberOfLastEdit();
  const auto lead = [&](uint8_t layer) {
    const ScratchConn connection;
    ConnGet(route, connection.get());
    connection->corner[0].layer = layer;
    AltPush(), AltPut(kKindConnection, route, 0, connection.get()), AltPop(1);
  };
  AltPushUndoFile(0);
  lead(1);
  ASSERT_EQ(TextSort(1), 2);
  // Takes the layer back to 0, so the bracket ends with the tracks as they were. Its two edits are
  // then forgotten, and the number of the last edit is again the one from before.
  lead(0);
  AltPopUndoFile();
  EXPECT_EQ(numberOfLastEdit(), edit);
  expectToUndoTheEditOfTheText();
}

TEST(UndoFile, BringsMarkersBackWhenNothingElseHasChanged) {
  Board board;
  const auto mark = [](int id, int x) {
    DbError marker{};
    marker.x = x, marker.type = kErrPlacement;
    DbErrorPut(id, &marker);
  };
  for (const int x : {10, 20}) mark(DbErrorCreate(), x);
  AltPush();
  DbError moved;
  DbErrorGet(2, &moved), moved.x = 30;
  AltPut(kKindError, 2, 0, &moved);
  AltPop(1);

  AltPushUndoFile(0);
  // Marker 2 moves up to id 1, while the last edit still knows it as 2. So the bracket has to
  // count as a change, and its undo brings back both markers, the second at the edited 30 and not
  // at 20.
  DbErrorDelete(1);
  AltPopUndoFile();
  EXPECT_EQ(AltUndo(0), 0) << "the edit knows its marker by an id that is gone";
  ASSERT_EQ(activeDb->header.errorCount, 2);
  DbErrorGet(2, &moved);
  EXPECT_EQ(moved.x, 30);
}

TEST(UndoFile, OutlivesTheRepairsOfTheBoardThatItReplaces) {
  Board board;
  const int u1 = board.component("U1", {6000, 6000}).pad({0, 0});
  const int u2 = board.component("U2", {60000, 6000}).pad({0, 0});
  const int route = board.connect({u1, 1}, {u2, 1});
  AltPushUndoFile(0);
  ScratchConn connection;
  ConnGet(route, connection.get());
  ConnCrnAdd(connection.get(), 0, 1);
  connection->corner[1].x = 30000;
  connection->corner[0].layer = connection->corner[1].layer = 1;
  connection->corner[1].via = 1;
  ConnPutChecked(route, connection.get());
  activeDb->header.flags |= kPendingReconnect;  // makes a free via, which is an edit
  AltPopUndoFile();

  // The free via is an edit made after the bracket's own changes. The undo must still return 0 and
  // bring back the route with two corners.
  EXPECT_EQ(AltUndo(0), 0);
  EXPECT_EQ(ConnGetPtr(route)->cornerCount, 2);
  EXPECT_EQ(AltUndo(0), 0);
  // The redo brings U1, U2 and the free via, which is counted as a component.
  EXPECT_EQ(activeDb->header.componentCount, 3);
}
