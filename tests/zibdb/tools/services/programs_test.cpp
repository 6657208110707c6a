/*
 * Runs calls that reach outside the library against a scripted platform: starting a program,
 * swapping the cursor and posting a command. The tests then look at what came back, which message
 * box was shown or what the window procedure received.
 */
#include <gtest/gtest.h>

#include "platform/messages.h"
#include "platform/script.h"
#include "platform/windows.h"
#include "support/child.h"
#include "zibdb.h"

namespace {

TEST(OtherPrograms, AreMissedAloud) {
  platform::script::begin();
  EXPECT_EQ(IpcSpawn("No Such Tool", "x"), 0);
  ASSERT_EQ(platform::script::boxes().size(), 1u);
  EXPECT_EQ(platform::script::boxes()[0].text, "The program No Such Tool cannot be found.");
}

TEST(Cursors, ComeBackByTheirNumber) {
  const int before = USetCursor(5);
  // The old cursor goes back in, so the 5 set above must be what comes out.
  EXPECT_EQ(USetCursor(before), 5);
  EXPECT_EQ(fatalError([] { USetCursor(9); }), "Error code 0031.833 (9)");
}

TEST(Commands, ReachTheOwnerWindow) {
  // No window has been given to DllInit here yet, so the command has no owner to go to.
  EXPECT_EQ(fatalError([] { UPostCommand(30052); }), "Error code 0031.857");

  int command = 0;
  platform::WindowSpec spec;
  spec.procedure = [&](auto window, int message, intptr_t wParam, intptr_t lParam) {
    if (message == platform::WM_COMMAND) command = int(wParam);
    return platform::defaultProcedure(window, message, wParam, lParam);
  };
  const platform::WindowId window = platform::createFrame(spec);
  DllInit(kLibraryVersion, nullptr, window, nullptr, "");
  UPostCommand(30052);
  EXPECT_EQ(command, 0) << "it waits for its turn";
  platform::script::settle();
  EXPECT_EQ(command, 30052);
  platform::destroyWindow(window);
}

}  // namespace
