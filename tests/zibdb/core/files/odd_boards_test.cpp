// Boards at the edge of what a file may hold: each is refused, or saved so that it opens again.
#include <gtest/gtest.h>

#include <filesystem>

#include "support/board.h"
#include "zibdb/edit_level.h"
#include "zibdb/scratch.h"

namespace {

namespace fs = std::filesystem;

// A failed save leaves just this helper, so the load is skipped but the calling test goes on.
void expectSavedAndOpened() {
  ASSERT_EQ(DbSave("board.zib", 0), 1);
  EXPECT_EQ(DbLoadExtended("board.zib", 0), 1);
}

TEST(OddBoards, AnEndAtAPinThatIsGoneIsCutLoose) {
  for (const bool editIsOpen : {false, true}) {
    Board board;
    const int u1 = board.component("U1", {0, 0}).pad({0, 0}).pad({6000, 0});
    board.connect({u1, 2}, {board.component("U2", {60000, 0}).pad({0, 0}), 1});
    const ScratchSym footprint;
    SymGet(1, footprint.get());
    // The connection made above still ends at pin 2 of U1, which the footprint no longer has after
    // this.
    footprint->padCount = 1;
    SymPut(1, footprint.get());
    if (editIsOpen) AltPush();
    expectSavedAndOpened();
  }
}

TEST(OddBoards, ShrinkingKeepsGridsAndUnitPossible) {
  // One unit is 1/60,000 inch in the first pass and 900 inches in the second.
  for (const double unit : {1.0 / 60000, 900.0}) {
    Board board;
    changeHeader([&](dbView& header) {
      header.baseUnitInches = unit;
      header.resolution = 960;
      // A grid of 1 is the smallest whole one: dividing it any further would give 0.
      header.placementGridX = header.detailGridX = 1;
    });
    board.obstacle({{-250'000'000, 0}, {250'000'000, 0}});
    DbCalcMinMax();
    expectSavedAndOpened();
  }
}

TEST(OddBoards, TheLongestNamesAreMergedAgainAndAgain) {
  Board board;
  board.component(std::string(255, 'A').c_str(), {0, 0}).pad({0, 0});
  ASSERT_EQ(DbSave("board.zib", 0), 1);
  // Twelve merges add one part each to the one on the board, which makes 13. Each copy needs a new
  // name although the old one is 255 characters long already.
  for (int i = 0; i < 12; ++i) ASSERT_EQ(DbLoadExtended("board.zib", 5), 1);
  EXPECT_EQ(header().componentCount, 13);
}

TEST(OddBoards, AFullFootprintTableHasNoRoomForFreeVias) {
  Board board;
  for (int i = 0; i < kMaxFootprints; ++i) board.footprint(("F" + std::to_string(i)).c_str());
  expectSavedAndOpened();
}

TEST(OddBoards, OneThatIsReadOnlyIsSavedUnderAnotherNameOnly) {
  Board board("board.zib");
  ParseArgs("-b");
  ASSERT_EQ(DbSave("board.zib", 0), 1);
  // The mark is set on the open board after a first save has worked, so the refusal below comes
  // from the mark and not from the file.
  changeHeader([](dbView& header) { header.flags |= kBoardReadOnly; });
  EXPECT_EQ(DbSave("board.zib", 0), 0);
  ASSERT_EQ(DbSave("other.zib", 0), 1);
  dbView saved{};
  ASSERT_EQ(DbLoadHeader("other.zib", &saved), 1);
  EXPECT_FALSE(saved.flags & kBoardReadOnly);
}

TEST(Backups, AreAsPrivateAsTheirBoard) {
  Board board;
  ASSERT_EQ(DbSave("board.zib", 0), 1);
  // Set explicitly, so that the backup cannot match by having the default permissions.
  fs::permissions("board.zib", fs::perms::owner_read | fs::perms::owner_write);
  ASSERT_EQ(DbLoadExtended("board.zib", 0), 1);
  ASSERT_EQ(DbBackup(), 1);
  EXPECT_EQ(fs::status("BACKUP1.ZIB").permissions(), fs::status("board.zib").permissions());
}

}  // namespace
