// File > Load settings with a whole board, and what the person is told of it.
#include "platform/keys.h"
#include "platform/own_files.h"
#include "platform/reader.h"
#include "support/person.h"
#include "support/stored_board.h"
#include "zibdb/copper.h"

using namespace person;

namespace {

// Both answers are queued before the command, because the dialogs ask for them while choose()
// runs. `copies` answers the question of the merge, and Cancel gives the whole merge up.
void merge(const char* file, platform::Answer copies = platform::Answer::No) {
  script::answer(copies), script::files({here(file)});
  choose(cmd::kLoadOther);
}

// A connection counts as open when a corner of one of its segments is on layer 0, the mark for a
// stretch without copper. The multiset holds a net once for each open connection, so a second gap
// in the same net shows up in a comparison.
std::multiset<std::string> netsOfOpenConnections() {
  std::multiset<std::string> nets;
  for (int id = 1; id <= boardHeader().connectionCount; ++id)
    if (std::ranges::any_of(segmentsOf(*ConnGetPtr(id)),
                            [](const DbCrn& corner) { return corner.layer == 0; }))
      nets.insert(NameStr(NetGetPtr(ConnGetPtr(id)->net)->name));
  return nets;
}

// Draws a box of 40 by 40 mils around pad 1 of the part on layer 1: a pad at (500, 300) gets one
// from (480, 280) to (520, 320). That is near enough to make spacing errors.
void drawCopperOver(const char* part) {
  const Point at = inMils(PlacedPad(latestComp(CompFind(part)), 1).at);
  choose(kObstacleTool), choose(cmd::kFirstLayer + 1);
  drawBox({at.x - 20, at.y - 20}, {at.x + 20, at.y + 20}), press(platform::VK_ESCAPE);
}

}  // namespace

TEST_F(AtTheDemo, LoadsNothingWhenTheQuestionIsClosed) {
  std::filesystem::copy_file("b.ZIB", "copy.ZIB");
  const StoredBoard before;
  drawBox({500, 2600}, {700, 2700}), press(platform::VK_ESCAPE);
  const StoredBoard drawn;
  // Shows that the comparison notices the drawn box. Without this, the empty differences below
  // would prove nothing.
  ASSERT_NE(drawn.changesSince(before), "");
  merge("copy.ZIB", platform::Answer::Cancel);
  EXPECT_EQ(StoredBoard().changesSince(drawn), "");
  // One undo must take back the box itself, so the cancelled merge may not have left an undo step
  // of its own.
  choose(cmd::kUndo);
  EXPECT_EQ(StoredBoard().changesSince(before), "");
}

/// In the copy CLOCK is routed in part, and the router has moved that track.
TEST_F(AtTheDemo, KeepsWhatWasRoutedSinceTheCopy) {
  std::filesystem::copy_file("b.ZIB", "copy.ZIB");
  choose(cmd::kAutoRouteBoard);
  const std::multiset<std::string> open = netsOfOpenConnections();
  // The router must have finished CLOCK here, or a merge that brought back the half-routed track
  // of the copy would go unnoticed.
  ASSERT_FALSE(open.contains("CLOCK"));
  merge("copy.ZIB");
  EXPECT_EQ(netsOfOpenConnections(), open);
}

TEST_F(AtTheDemo, ShowsTheReportWhereTheFolderTakesNone) {
  std::filesystem::copy_file("b.ZIB", "copy.ZIB");
  // A folder of this name keeps a file "merge.txt" from being written beside the board, so the
  // report has to go to the personal folder.
  std::filesystem::create_directory("merge.txt");
  merge("copy.ZIB");
  const std::string report = platform::personalFolder() + "/merge.txt";
  EXPECT_NE(platform::readerText(report).find("Complete"), std::string::npos);
}

TEST_F(AtTheDemo, IsRoutedByTheSuitesStrategyInItsOwnColors) {
  constexpr uint32_t kOwn = 0x123456;
  DbColor rule;
  DbColorGet(1, &rule);
  // The rule gets a recognizable value before the strategy is loaded, so a load that also brought
  // colors would show either here or in the number of rules.
  rule.value = kOwn;
  DbColorPut(1, &rule);
  const int rules = boardHeader().colorRuleCount;
  script::files({platform::installationFolder() + "/standard.sf"});
  choose(cmd::kLoadOther);
  EXPECT_TRUE(std::string(StratFilename).ends_with("standard.sf"));
  EXPECT_EQ(boardHeader().colorRuleCount, rules);
  DbColorGet(1, &rule);
  EXPECT_EQ(rule.value, kOwn);
}

/// The board's own footprints are the library.
TEST_F(AtTheDemo, KeepsItsFreeViasInALibrary) {
  constexpr int kLibrary = 3;
  const auto freeVias = [] { return FrViaGetCount(0, kFreeVia); };
  script::dialog(kOk), choose(cmd::kNewFreeVia), click({500, 2600}), press(platform::VK_ESCAPE);
  ASSERT_EQ(freeVias(), 1);
  choose(cmd::kSave);
  script::files({here("my.llb")}, kLibrary), choose(cmd::kSaveAs);
  script::files({here("my.llb")}), choose(cmd::kOpen);
  // Both files hold the one via that was saved above. Had the merge added it again, the count
  // after the next via would be 3 instead of 2.
  merge("b.ZIB", platform::Answer::Yes);
  script::dialog(kOk), choose(cmd::kNewFreeVia), click({700, 2600}), press(platform::VK_ESCAPE);
  ASSERT_EQ(freeVias(), 2);
  choose(cmd::kSave);
  // Opening another file first makes sure that the vias counted are those read back from "my.llb",
  // not those still in memory.
  for (const char* file : {"b.ZIB", "my.llb"}) script::files({here(file)}), choose(cmd::kOpen);
  EXPECT_EQ(freeVias(), 2);
}

TEST_F(AtTheDemo, TellsOnlyOfConflictsThatAMergeBrings) {
  choose(cmd::kZoomAll), drawCopperOver("R2");
  // The check marks the conflicts at R2 and the save stores them, so the board and its copy both
  // hold these marks before anything is merged.
  choose(cmd::kCheckSpacing), choose(cmd::kSave);
  const int marked = boardHeader().errorCount;
  ASSERT_GT(marked, 0);
  std::filesystem::copy_file("b.ZIB", "copy.ZIB");
  // From here on "more.ZIB" is the open board. The copper over C5 goes there, and "b.ZIB" keeps
  // just the conflicts at R2.
  script::files({here("more.ZIB")}), choose(cmd::kSaveAs);
  drawCopperOver("C5"), choose(cmd::kSave);
  script::files({here("b.ZIB")}), choose(cmd::kOpen);

  // The fresh start of the script forgets earlier boxes, so lastBox() cannot show an old message
  // with "marked" in it.
  script::begin(), merge("copy.ZIB");
  EXPECT_EQ(boardHeader().errorCount, marked);
  EXPECT_EQ(lastBox().find("marked"), std::string::npos) << lastBox();

  merge("more.ZIB");
  // The message must give the increase, not the total: with 2 marks before and 5 after the merge,
  // it has to end with "marked: 3".
  const int news = boardHeader().errorCount - marked;
  EXPECT_GT(news, 0);
  EXPECT_TRUE(lastBox().ends_with("marked: " + std::to_string(news))) << lastBox();
}

/// Both give TOP a new spacing. Here C5 is moved, and in the copy the datum.
TEST_F(AtTheDemo, TellsOfOtherRulesAndMovesNoPartWithTheDatum) {
  const auto setSpacing = [](int length) { LevGetPtr(LevFind("TOP"))->trackToTrack = length; };
  // The place of C5 is measured from R2. A shift of the whole board leaves the difference as it
  // is, while a move of C5 alone changes it.
  const auto c5 = [] {
    const DbComp &part = latestComp(CompFind("C5")), &other = latestComp(CompFind("R2"));
    return Point{part.x - other.x, part.y - other.y};
  };
  // "own.ZIB" keeps the state before the datum moves. The two boards then part: "copy.ZIB" gets
  // the new datum and spacing 700, the own one the moved C5 and spacing 800.
  std::filesystem::copy_file("b.ZIB", "own.ZIB");
  choose(cmd::kZoomAll), choose(kDatumTool), click({700, 500}), press(platform::VK_ESCAPE);
  setSpacing(700), script::files({here("copy.ZIB")}), choose(cmd::kSaveAs);
  script::files({here("own.ZIB")}), choose(cmd::kOpen);
  DbComp part = *CompGetPtr(CompFind("C5"));
  part.y += 6000, CompPut(CompFind("C5"), &part), setSpacing(800);
  const Point moved = c5();
  merge("copy.ZIB");
  EXPECT_EQ(c5(), moved);
  // The spacing of TOP is the one rule in which the two files disagree, hence the 1.
  EXPECT_NE(lastBox().find("rules of the file: 1"), std::string::npos) << lastBox();
}
