/*
 * Opens windows of several kinds inside one frame and checks how commands, activation and sizes
 * reach them as a set. A TestWindow keeps the commands it was sent, and the tests read these
 * lists, the active window or the rectangles afterwards. Ui names the current window, so a test
 * sets it, or checks where it points after a call.
 */
#include <gtest/gtest.h>

#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/windows.h"
#include "support/windows.h"

using namespace platform;

namespace {

using Commands = std::vector<int>;

class WindowSet : public testing::Test {
 protected:
  Board board;
  TestFrame frame;
};

int given = 0;
int rememberCommand(int command) {
  given = command;
  return 1;
}

}  // namespace

TEST_F(WindowSet, NewsPassesByTheWindowThatMadeIt) {
  TestWindow icon(kDesignWindow, true), design(kDesignWindow), sheet(kNetSheet);
  // Packs the three counts into one number: hundreds for the icon, tens for the design, ones for
  // the sheet. So 11 means that design and sheet got one command each and the minimised window
  // none.
  const auto broadcast = [&](const WinBlock& from, int command) {
    Ui = const_cast<WinRecord*>(&from.record);
    icon.commands = design.commands = sheet.commands = {};
    UBroadcastCommand(command);
    return icon.commands.size() * 100 + design.commands.size() * 10 + sheet.commands.size();
  };
  EXPECT_EQ(broadcast(design, IDM_SYNC), 11u);
  EXPECT_EQ(broadcast(design, IDM_ALT_NOTIFY), 1u);
  EXPECT_EQ(broadcast(design, IDM_PROBE_NOTIFY), 1u);
  EXPECT_EQ(broadcast(sheet, IDM_ALT_NOTIFY), 10u);
  EXPECT_EQ(broadcast(sheet, IDM_PROBE_NOTIFY), 11u) << "a sheet shows what it has probed itself";
}

TEST_F(WindowSet, FindsGraphicWindowsAndTheActiveOneFirst) {
  WinRecord* found = nullptr;
  EXPECT_EQ(WinFindGraphic(&found), 0);
  EXPECT_EQ(WinEnsureCurrent(0), 0);
  TestWindow design(kDesignWindow), density(kDensityWindow), sheet(kNetSheet);
  EXPECT_EQ(WinFindGraphic(&found), 2);
  EXPECT_EQ(WinEnsureCurrent(1), 0) << "the active sheet is current now";
  activateChildFrame(design.window);
  // -1 says that the active window is itself a graphic one; with the sheet in front the result was
  // 2.
  EXPECT_EQ(WinFindGraphic(&found), -1);
  EXPECT_EQ(found, &design.record);
  EXPECT_EQ(Ui, &design.record);
}

TEST_F(WindowSet, AnOpenWindowComesToTheFrontInsteadOfASecondOne) {
  TestWindow design(kDesignWindow, true), sheet(kNetSheet);
  design.record.kind = kRouteWindow;  // as it is while edits are checked
  EXPECT_EQ(UWindowCreate(kDesignWindow, 0, 0), 1);
  EXPECT_EQ(activeWindow(), design.window);
  EXPECT_FALSE(isMinimised(design.window));
}

TEST_F(WindowSet, AModeAlwaysLearnsOfItsEnd) {
  Mode = {rememberCommand, [] {}};
  UEndCommand();
  EXPECT_EQ(given, IDM_LET_GO) << "without a window it is told directly";
  EXPECT_EQ(Mode.choice, nullptr);
  EXPECT_EQ(Mode.busy, nullptr);

  TestWindow design(kDesignWindow);
  design.commands.clear();
  Mode.choice = rememberCommand;
  // With a window open, the end is sent there as a command.
  UEndCommand();
  EXPECT_EQ(design.commands, Commands{IDM_LET_GO});
}

TEST_F(WindowSet, WindowThatFillsTheFrameGoesOnFillingIt) {
  TestWindow design(kDesignWindow), sheet(kNetSheet);
  // The design covers the client area exactly before the frame changes. The sheet does not, so its
  // width has to stay.
  moveWindow(design.window, clientRect(ClientWindow));
  const Rect sheetBefore = windowRect(sheet.window);
  moveWindow(ApplicWindow, {0, 0, 900, 700});
  script::settle();
  const Rect area = clientRect(ClientWindow), filled = windowRect(design.window);
  EXPECT_EQ(filled.width(), area.width());
  EXPECT_EQ(filled.height(), area.height());
  EXPECT_EQ(windowRect(sheet.window).width(), sheetBefore.width());
}
