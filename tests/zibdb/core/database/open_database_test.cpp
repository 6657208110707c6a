/*
 * Checks the set of open databases: which one is active, how they are found by name, and what is
 * left after closing, deleting and loading. The newest is the active one, and deleting it hands
 * over to the one made before. Closing has to give back memory and leave a state in which a new
 * board can be filled, which the tests check by heap use and by record counts.
 */
#include "zibdb/core/database/open_database.h"

#include <gtest/gtest.h>

#include <string>

#include "support/board.h"
#include "support/child.h"
#include "zibdb/scratch.h"

namespace {

std::string activeName() {
  char name[513];
  GetActiveDatabaseName(name);
  return name;
}

TEST(OpenDatabases, TheNewestTakesOver) {
  for (const char* name : {"a", "b", "c"}) CreateDatabase(name);
  EXPECT_EQ(activeName(), "c");
  DeleteActiveDatabase();
  EXPECT_EQ(activeName(), "b");
  // Names are compared without regard to case, so this deletes a, which is not active, and b stays
  // on top.
  DeleteDatabaseName("A");
  EXPECT_EQ(activeName(), "b");
  EXPECT_EQ(FindDatabaseName("a"), 0);

  CreateDatabase("B");
  const int newer = GetActiveDatabase();
  // Two databases now share a name, and the search finds the newer. Once that is deleted the older
  // b is found again.
  EXPECT_EQ(FindDatabaseName("b"), newer);
  DeleteActiveDatabase();
  EXPECT_NE(FindDatabaseName("b"), newer);
  DeleteActiveDatabase();
  DeleteActiveDatabase();  // nothing is left, and nothing happens
  DbClose();
  EXPECT_EQ(fatalError([] { GetActiveDatabase(); }), "Error code 5200.303 (197)");
}

TEST(OpenDatabases, LeaveNoMemoryBehind) {
  int64_t used = 0;
  for (int round = 1; round <= 300; ++round) {
    {
      Board board;
      const int u1 = board.component("U1", {1000, 2000}).pad({100, 0});
      const int u2 = board.component("A-LONG-NAME", {5000, 2000}).pad({100, 0});
      // An id has no room for the eleven letters of the long name, so these rounds also cover
      // stored names.
      board.connect({u1, 1}, {u2, 1});
    }
    // Measured after the second round, so that what is set up once and kept does not count as a
    // loss.
    if (round == 2) used = HeapUsed();
  }
  EXPECT_EQ(HeapUsed(), used);
}

TEST(OpenDatabases, CanBeReplacedAllDay) {
  {
    Board board;
    board.component("A-LONG-NAME", {1000, 2000}).pad({100, 0});
    ASSERT_TRUE(DbSave("board.zib", 0));
  }
  int64_t used = 0;
  for (int round = 1; round <= 300; ++round) {
    DbClose();
    ASSERT_TRUE(DbLoadExtended("board.zib", 0)) << round;
    if (round == 2) used = HeapUsed();
  }
  EXPECT_EQ(HeapUsed(), used);
}

TEST(OpenDatabases, ClosedOnesAreForgottenWhenTheNextIsLoaded) {
  Board library("library");
  CreateDatabase("only created");
  CreateDatabase("first");
  DbInit();
  DbClose();
  CreateDatabase("second");
  DbInit();
  // first was initialised and closed, so it goes. One that was created but never initialised has
  // not been closed, and must survive.
  deleteClosedDatabases();
  EXPECT_EQ(FindDatabaseName("first"), 0);
  EXPECT_NE(FindDatabaseName("library"), 0);
  EXPECT_NE(FindDatabaseName("only created"), 0);
  EXPECT_EQ(activeName(), "second");
}

/// Puts one more record of every kind that has ids.
void addOneOfEach() {
  // One buffer with room for a footprint serves the kinds in the loop; DbDefault fills it anew
  // before each KindPut.
  Scratch<DbSym> record;
  for (const int kind : {kKindPadstack, kKindFootprint, kKindComponent, kKindNet, kKindText,
                         kKindColorRule, kKindReport}) {
    const int id = KindCreate(kind);
    ASSERT_TRUE(KindIdValid(kind, id)) << kind;
    DbDefault(kind, record.get(), id);
    EXPECT_TRUE(KindPut(kind, id, record.get())) << kind;
  }
  DbError marker{};
  marker.type = 1;
  DbErrorPut(DbErrorCreate(), &marker);
  DbDcode dcode{};
  dcode.number = 10;
  dcode.kind = 1;
  DbDcodePut(DbDcodeCreate(), &dcode);
  NoteAdd("a note");
  DbAttr attribute{};
  attribute.key = 9;
  attribute.majorKind = kDesign;
  attribute.value = 5;
  AttrPut(&attribute);
  const DbPinMap pin{-7, NameCreate("A1"), NameCreate("B"), 0};
  PinMapPut(&pin);
  // The length is that of the DbUnknown head alone, so this record has no content.
  constexpr DbUnknown kUnknown{40, sizeof(DbUnknown), 1, 0};
  UnknownKeep(&kUnknown);
}

TEST(OpenDatabases, StartEmptyAgainAfterClosing) {
  Board board;
  dbView empty, filled, again;
  DbGet(&empty);
  const int u1 = board.component("U1", {1000, 2000}).pad({100, 0});
  const int u2 = board.component("U2", {5000, 2000}).pad({100, 0});
  board.connect({u1, 1}, {u2, 1});
  board.obstacle({{0, 0}, {100, 0}});
  addOneOfEach();
  DbGet(&filled);
  EXPECT_EQ(filled.modified, 1);
  // U1, U2 and the one from addOneOfEach.
  EXPECT_EQ(filled.componentCount, 3);

  // Leaves an edit level open, which closing has to drop: the depth is 0 afterwards.
  AltPush();
  DbClose();
  // Closing a second time must do no harm.
  DbClose();
  DbInit();
  EXPECT_EQ(AltGetDepth(), 0);
  DbGet(&again);
  for (auto count :
       {&dbView::layerCount, &dbView::padstackCount, &dbView::footprintCount, &dbView::packageCount,
        &dbView::componentCount, &dbView::netCount, &dbView::connectionCount,
        &dbView::obstacleCount, &dbView::textCount, &dbView::noteCount, &dbView::colorRuleCount,
        &dbView::reportCount, &dbView::errorCount, &dbView::dcodeCount}) {
    // Compared with a new board and not with 0, because a new board may have records of its own,
    // such as its layers.
    EXPECT_EQ(again.*count, empty.*count);
  }
  EXPECT_EQ(again.modified, 0);
  DbAttr attribute;
  EXPECT_FALSE(AttrGet(9, kDesign, 0, 0, &attribute));
  UnknownCursor cursor;
  EXPECT_EQ(UnknownFirst(&cursor, &attribute, sizeof attribute), 0);
  // Filling it again shows that the emptied tables still take records.
  addOneOfEach();
}

}  // namespace
