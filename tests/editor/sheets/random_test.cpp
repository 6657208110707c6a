// A person who works in all sheets and in the query window without a plan.
#include <random>

#include "sheet_session.h"
#include "zibdb/config.h"

namespace script = platform::script;
using RandomSheets = SheetSession;

TEST_F(RandomSheets, LeaveNoEditOpenAndABoardThatLoads) {
  constexpr int kSheets[] = {kStatisticsWindow, kLayerSheet,        kPadstackSheet, kFootprintSheet,
                             kPackageSheet,     kComponentSheet,    kNetSheet,      kObstacleSheet,
                             kTextSheet,        kSpacingSheet,      kErrorSheet,    kApertureSheet,
                             kDrillSheet,       kStrategyLayerSheet};
  // Delete stands twice, so two of the eight draws, a quarter, fall on it.
  constexpr int kCommands[] = {cmd::kProperties,     cmd::kNewItem,  cmd::kDelete,
                               cmd::kDelete,         cmd::kUndo,     cmd::kSelectRelatedRows,
                               cmd::kAddRelatedRows, cmd::kProbeNext};
  char demo[kPathSize];
  ASSERT_TRUE(SwFindFile("demo.ZIB", demo) && DbLoadExtended(demo, 0));
  package("P", 3);
  open();
  choose(cmd::kCheckDesign);
  choose(kQueryWindow);
  // The fixed seed repeats the same draws on the next run, so a failing step can be reached again;
  // the trace gives its number, command and kind.
  std::mt19937 random(3);
  // Yields 0 to count - 1. A count of zero would divide by zero, which is why the click loop tests
  // rowCount first.
  const auto below = [&](size_t count) { return static_cast<int>(random() % count); };
  for (int step = 0; step < 50; ++step) {
    const int kind = kSheets[below(std::size(kSheets))],
              id = kCommands[below(std::size(kCommands))];
    SCOPED_TRACE(filledText("step %d: %d in %d", {step, id, kind}));
    choose(kind);
    if (!windowOfKind(kind)) continue;  // refused: no layer is left for it
    openSheet(kind);
    // One to three clicks, as below(3) gives 0 to 2 and the loop still runs at 0. Ctrl is held
    // when clicks is odd: from 2 the keys go plain, Ctrl, plain.
    for (int clicks = below(3); clicks >= 0 && grid().rowCount() > 0; --clicks) {
      EditScrollToRow(below(grid().rowCount()));
      click(Ui->topRow + below(4), below(2) * below(grid().columnCount()),
            clicks % 2 * script::kCtrl);
    }
    script::begin();
    script::dialog("click 31340");
    if (below(3) == 0)
      QueryCommand(queryWindow(), id);
    else
      choose(id);
    script::settle();
    ASSERT_EQ(AltGetDepth(), 0);
    // One round in three ends with the sheet gone, so that a later one opens it afresh.
    if (below(3) == 0) platform::destroyWindow(sheet);
  }
  ASSERT_TRUE(DbSave("after.ZIB", 0));
  EXPECT_TRUE(DbLoadExtended("after.ZIB", 0));
}
