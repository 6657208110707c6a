#include "editor/shell/frame.h"

#include <gtest/gtest.h>

#include "editor/shell/commands.h"
#include "editor/shell/message_loop.h"
#include "platform/script.h"
#include "zibdb.h"

using namespace platform;

TEST(Frame, OpensOverTheLibraryAndExitEndsTheLoop) {
  UDllReset();  // the frame starts it itself
  ASSERT_EQ(InitFrame(1), 1);
  postMessage(ApplicWindow, WM_COMMAND, cmd::kExit);
  EXPECT_EQ(runMessageLoop(), 0);
  EXPECT_EQ(ApplicWindow, nullptr);
}
