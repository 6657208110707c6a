// The batch without a screen, each run in a process of its own.
#include <gtest/gtest.h>

#include "editor/placer/placer.h"
#include "editor/shell/files/board_file.h"
#include "editor/shell/frame/message_loop.h"
#include "support/child.h"
#include "support/editor_run.h"
#include "support/parts.h"
#include "support/programs.h"

namespace {

/// "in.ZIB": a heap whose passes 2 and 5 are on.
void saveHeap(bool savesEachPass = false) {
  PartsBoard board(3000, 2000, 50);
  board.heap(9);
  changeHeader([&](dbView& header) { header.saveEachSweep = savesEachPass; });
  // Only the settings named here change; pass 2 keeps the phase that the strategy already holds,
  // while pass 5 is told to pack.
  DbPs strategy;
  PsGet(&strategy);
  strategy.state[2] = strategy.state[5] = kPlacePassOn;
  strategy.percent1[2] = strategy.percent2[2] = 30;
  strategy.phase[5] = kPhasePack;
  PsPut(&strategy);
  ASSERT_EQ(DbSave("in.ZIB", 0), 1);
}

// Runs in a child, so neither the board nor the settings of this process are touched. The child
// leaves through _Exit, which hands over the status without running exit handlers.
int statusOfBatch(const std::string& files) {
  const ChildResult run = inChild([&] {
    UDllReset();
    std::_Exit(EditorEntry(nullptr, nullptr, ("-p -k " + files).c_str(), 1));
  });
  return run.status;
}

// Gives an empty list when the file cannot be loaded. Two missing files would therefore compare
// equal, which is why a caller should also check the count.
std::vector<Point> placesIn(const char* file) {
  std::vector<Point> places;
  if (!DbLoad(file, kLoadAll)) return places;
  for (int id = 1; id <= boardHeader().componentCount; ++id) places.push_back(originOf(id));
  DbDestroy();
  return places;
}

}  // namespace

TEST(PlacingBatch, TwoProcessesPlaceAlike) {
  saveHeap();
  ASSERT_EQ(statusOfBatch("in.ZIB first.ZIB"), 0);
  ASSERT_EQ(statusOfBatch("in.ZIB second.ZIB"), 0);
  EXPECT_EQ(placesIn("first.ZIB").size(), 9u);
  EXPECT_EQ(placesIn("first.ZIB"), placesIn("second.ZIB"));
  EXPECT_NE(placesIn("first.ZIB"), placesIn("in.ZIB"));
  EXPECT_FALSE(std::filesystem::exists("PLACE2.ZIB"));
}

TEST(PlacingBatch, FailsWhenItCannotSaveAndLeavesTheInput) {
  saveHeap();
  const std::string before = contentOf("in.ZIB");
  EXPECT_EQ(statusOfBatch("in.ZIB no/such/folder/out.ZIB"), EXIT_FAILURE);
  EXPECT_EQ(contentOf("in.ZIB"), before);
}

TEST(PlacingBatch, WaitsForNobodyWhereThereIsADisplay) {
  saveHeap();
  ASSERT_EQ(DbLoadExtended("in.ZIB", 0), 1);
  linkFile(kNetlistLink, here("in.ZIB"));  // of another time than the board knows
  ASSERT_EQ(DbSave("in.ZIB", 0), 1);
  // If the program waited for an answer, timeout would end it after 300 seconds with a status
  // other than 0, and the test would fail instead of hanging.
  const std::string run = "QT_QPA_PLATFORM=minimal ASAN_OPTIONS=detect_leaks=0 timeout 300 ";
  EXPECT_EQ(std::system((run + shellPathOf("vantry") + " -p -k in.ZIB out.ZIB").c_str()), 0);
  EXPECT_TRUE(std::filesystem::exists("out.ZIB"));
}

TEST(PlacingBatch, LeavesABoardForEachPassFromWhichItCanGoOn) {
  saveHeap(true);
  ASSERT_EQ(statusOfBatch("in.ZIB out.ZIB"), 0);
  // Pass 1 is off and so leaves no file, while pass 5 is the last one and its file must match the
  // final result.
  EXPECT_FALSE(std::filesystem::exists("PLACE1.ZIB"));
  EXPECT_EQ(placesIn("PLACE5.ZIB"), placesIn("out.ZIB"));

  // Removed so that its return shows that the resumed run has done pass 5 itself. Starting from
  // the board of pass 2, it must reach the same places as the run without a break.
  std::filesystem::remove("PLACE5.ZIB");
  ASSERT_EQ(statusOfBatch("PLACE2.ZIB resumed.ZIB"), 0);
  EXPECT_EQ(placesIn("resumed.ZIB"), placesIn("out.ZIB"));
  EXPECT_TRUE(std::filesystem::exists("PLACE5.ZIB"));
}
