// Free vias and test points, and the footprints that they stand on.
#include <gtest/gtest.h>

#include <string>

#include "support/board.h"
#include "support/copper.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/scratch.h"

namespace {

// Reads the whole record first so that the pad shapes survive. The flags are replaced, not merged:
// the padstack ends with the test point flag alone or with none.
void makeTestPoint(int padstack, bool isTestPoint) {
  DbThru record;
  ThruGet(padstack, &record);
  record.flags = isTestPoint ? kPadstackTestPoint : 0;
  ThruPut(padstack, &record);
}

// The footprint number is looked up from the padstack, so the tests here run FrViaSetupDatabase
// before they call this.
int addFreeVia(Point at, int padstack = 1) {
  const int id = FrViaCreate();
  DbComp via;
  DbDefault(kKindComponent, &via, id);
  via.freeVia = kFreeVia;
  via.footprint = int16_t(FrViaPadstackFootprint(padstack));
  via.x = at.x;
  via.y = at.y;
  FrViaPut(id, &via);
  return id;
}

TEST(FreeVias, FollowTheirPadstack) {
  Board board;
  definePadstack(1, 500);
  const int other = board.footprint("OTHER", {{0, 0}});
  FrViaSetupDatabase();
  const int via = addFreeVia({1000, 2000});
  DbComp record;
  const struct {
    bool isTestPoint;
    int kind;
    std::string name, pin;
  } steps[] = {{true, kTestPoint, "~TP1", "TP"}, {false, kFreeVia, "~FV1", "FV"}};
  // Turns one padstack into a test point and back. The via that already stands on the board must
  // change kind, name and pin name both times, which happens at the next setup and not when the
  // padstack is written.
  for (const auto& step : steps) {
    makeTestPoint(1, step.isTestPoint);

    FrViaSetupDatabase();

    CompGet(via, &record);
    EXPECT_EQ(record.freeVia, step.kind);
    EXPECT_EQ(NameStr(record.name), step.name);
    EXPECT_EQ(FrViaPadstackKind(1), step.kind);
    EXPECT_EQ(NameStr(SymGetPadPtr(record.footprint, 1)->pinName), step.pin);
  }
  // Only OTHER and the footprint of padstack 1 exist, so the repeated setups reused the latter and
  // added none.
  EXPECT_EQ(activeDb->header.footprintCount, 2);

  SymDelete(other);  // footprints move up
  EXPECT_EQ(FrViaGetFootprint(via), CompGetPtr(via)->footprint);
}

TEST(FreeVias, OfTwoBoardsAreKeptApart) {
  Board first("first"), second("second");
  int vias[2];
  for (Board* board : {&first, &second}) {
    board->activate();
    definePadstack(1, 500);
    // The extra footprint and net shift the numbers of the second board by one. Net and footprint
    // are thus 2 there and 1 on the first board, and a number kept over from the other board would
    // show.
    if (board == &second) board->footprint("A"), board->net("N0");
    FrViaSetupDatabase();
    const int a = board->component("A", {0, 0}).pad({0, 0});
    vias[board == &second] = addFreeVia({1000, 0});
    board->connect({a, 1}, {2, 1});
    EXPECT_EQ(FrViaGetNetId(2), board == &second ? 2 : 1);
  }
  first.activate();
  EXPECT_EQ(FrViaGetNetId(vias[0]), 1);
  EXPECT_EQ(FrViaPadstackFootprint(1), 1);
  EXPECT_TRUE(FrViaIsUnrouted(vias[0]));
  second.activate();
  EXPECT_EQ(FrViaGetNetId(vias[1]), 2);
  EXPECT_EQ(FrViaPadstackFootprint(1), 2);
  EXPECT_EQ(FrViaGetCount(2, 3), 1);
  EXPECT_EQ(FrViaGetCount(1, 3), 0);
}

TEST(FreeVias, AreSetUpOnABoardWithOddFootprints) {
  Board board;
  definePadstack(1, 500);
  definePadstack(2, 500);
  for (const int padstack : {0, 2}) {  // no pad at all, and one that is no via padstack
    const int id = SymCreate();
    ScratchSym footprint;
    DbDefault(kKindFootprint, footprint.get(), id);
    footprint->flags = kFootprintFreeVia;
    footprint->padCount = padstack != 0;
    footprint->pad[1].padstack = int16_t(padstack);
    SymPut(id, footprint.get());
    DbComp via;
    DbDefault(kKindComponent, &via, CompCreate());
    via.freeVia = kFreeVia;
    via.footprint = int16_t(id);
    CompPut(activeDb->header.componentCount, &via);
  }
  FrViaSetupDatabase();
  // The odd footprints hold numbers 1 and 2. Setup must take neither for padstack 1, although both
  // carry the free via flag, and makes a third.
  EXPECT_EQ(FrViaPadstackFootprint(1), 3);
}

}  // namespace
