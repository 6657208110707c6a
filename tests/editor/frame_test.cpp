#include "editor/shell/frame.h"

#include <gtest/gtest.h>

#include "platform/script.h"
#include "zibdb.h"

using namespace platform;

TEST(Frame, OpensOverTheLibraryAndExitEndsTheLoop) {
  UDllReset();  // the frame starts it itself
  ASSERT_TRUE(createFrameWindow());
  EXPECT_EQ(windowTitle(ApplicWindow), "Vantry");
  EXPECT_EQ(clientRect(ClientWindow), clientRect(ApplicWindow));
  constexpr int kExit = 30116;
  postMessage(ApplicWindow, WM_COMMAND, kExit);
  Message message;
  while (getMessage(message)) dispatchMessage(message);
  EXPECT_EQ(message.wParam, 0);
  EXPECT_EQ(ApplicWindow, nullptr);
}
