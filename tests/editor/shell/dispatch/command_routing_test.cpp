/*
 * Sends commands through UiRouteCommand and checks who takes them: the running mode first, then
 * the current window, and what is returned when neither does. The fixture makes a design window
 * current by pointing the globals Ui and UiView at its own members, so no window has to be shown.
 * The last two tests do without the fixture: one undoes an edit from two kinds of window, the
 * other checks when the routing grid has to be doubled or halved.
 */
#include "editor/shell/dispatch/command_routing.h"

#include <gtest/gtest.h>

#include <vector>

#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/files/board_environment.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "support/board.h"
#include "support/windows.h"
#include "zibdb.h"

namespace {

std::vector<int> offered;  ///< to the running mode
int used = 0;              ///< the command that the mode takes

// Logs the offer before deciding, so refused commands show up too. With used at -1 none of the
// commands sent here is taken.
int choose(int command) {
  offered.push_back(command);
  return command == used;
}

/// A design window that is current, without being shown.
struct DesignWindow : WinBlock {
  DesignWindow() {
    record.kind = kDesignWindow;
    record.graphic = true;
    Ui = &record;
    UiView = &view;
  }
};

class CommandRouting : public testing::Test {
 protected:
  CommandRouting() { UMenuInit(nullptr); }
  void TearDown() override { Mode = {}; }

  Board board;
  DesignWindow window;
};

}  // namespace

TEST_F(CommandRouting, TheRunningModeComesFirst) {
  Mode.choice = choose;
  used = kNoTool;  // a command that would change the tool
  window.record.tool = kTextTool;
  EXPECT_EQ(UiRouteCommand(kNoTool), 1);
  EXPECT_EQ(window.record.tool, kTextTool);

  used = -1;
  UiRouteCommand(kNoTool);
  EXPECT_EQ(window.record.tool, kNoTool);
}

TEST_F(CommandRouting, LettingGoWithoutADragIsAClickForToolsThatHold) {
  struct Case {
    int tool;
    bool dragged;
    std::vector<int> expected;
  };
  // Released without a drag, the obstacle tool gets a select before the letting go; after a drag,
  // or with the measure tool, the release stands alone.
  const Case cases[] = {
      {kObstacleTool, false, {IDM_SELECT, IDM_LET_GO}},
      {kObstacleTool, true, {IDM_LET_GO}},
      {kMeasureTool, false, {IDM_LET_GO}},
  };
  for (const Case& c : cases) {
    Mode.choice = choose;
    used = -1;
    offered.clear();
    window.record.tool = c.tool;
    window.record.followsPointer = c.dragged;
    EXPECT_EQ(UiRouteCommand(IDM_LET_GO), 1);
    EXPECT_EQ(offered, c.expected) << c.tool << c.dragged;
  }
}

TEST_F(CommandRouting, OnlySomeCommandsNeedNoTaker) {
  constexpr int kUnknown = 30999;
  EXPECT_EQ(UiRouteCommand(kUnknown), 0);
  window.record.kind = kNetSheet;
  EXPECT_EQ(UiRouteCommand(IDM_GRID_CHANGED), 1);
  EXPECT_EQ(UiRouteCommand(kUnknown), 0);
  Ui = nullptr;
  EXPECT_EQ(UiRouteCommand(IDM_GRID_CHANGED), 0);
}

TEST(Undo, BringsBackTheLastEditFromAnyKindOfWindow) {
  Board board;
  TestFrame frame;
  for (const int kind : {int{kDesignWindow}, int{kNetSheet}}) {
    SCOPED_TRACE(kind);
    UWindowCreate(kind, 0, 1);
    platform::script::settle();
    ASSERT_EQ(Ui->kind, kind);
    const int part = board.component("U1", {1000, 2000}).pad({0, 0});
    DbComp moved;
    CompGet(part, &moved);
    const int x = moved.x;
    moved.x += 500;
    AltPush();
    AltPut(kKindComponent, part, 0, &moved);
    // AltPush opens the edit, AltPut lays the moved part in it and AltPop(1) closes it, which
    // leaves the one edit that undo takes back.
    AltPop(1);
    EXPECT_EQ(UiRouteCommand(cmd::kUndo), 1);
    CompGet(part, &moved);
    EXPECT_EQ(moved.x, x);
    EXPECT_EQ(AltGetDepth(), 0);
  }
}

TEST(GridDoubling, IsNeededWhereTracksAreCloserThanTheGrid) {
  Board board;
  board.net("N1");
  DbNet net;
  NetGet(1, &net);
  net.minWidth = net.connWidth = 8;
  NetPut(1, &net);
  dbView header = boardHeader();
  for (int layer = 1; layer <= header.layerCount; ++layer) {
    DbLev record;
    LevGet(layer, &record);
    record.trackToTrack = 8;
    LevPut(layer, &record);
  }
  header.baseUnitInches = 0.001;
  struct Case {
    int grid;
    int doubled;
    int expected;
  };
  // Width 8 and spacing 8 ask for a track every 16. A grid of 10 is too fine and one of 20 is not.
  // If already doubled, 40 can go back to 20, but 20 would go back to 10 and stays. A result of 1
  // thus means that the state has to change.
  for (const Case& c : {Case{10, 0, 1}, Case{20, 0, 0}, Case{20, 1, 0}, Case{40, 1, 1}}) {
    header.routingGrid = c.grid;
    DbPut(&header);
    gridDoubled = c.doubled;
    EXPECT_EQ(UiVerifyGridDoubling(), c.expected) << c.grid << ' ' << c.doubled;
  }
  // The last case left a doubled grid of 40, so the toggle halves it to 20.
  toggleGridDoubling();
  DbGet(&header);
  EXPECT_EQ(header.routingGrid, 20);
  EXPECT_EQ(gridDoubled, 0);
}
