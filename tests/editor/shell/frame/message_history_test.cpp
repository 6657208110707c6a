/*
 * A child process adds more messages to the history than it lists and dumps them, and the parent
 * checks the child's log line by line.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "editor/shell/commands.h"
#include "editor/shell/settings/options.h"
#include "platform/messages.h"
#include "support/child.h"

TEST(MessageHistory, ListsTheLastMessagesOldestFirst) {
  const ChildResult result = inChild([] {
    for (int i = 0; i < 101; ++i) MsgHistoryAdd(nullptr, platform::WM_KEYDOWN, i, 0);
    MsgHistoryAdd(nullptr, platform::WM_MOUSEMOVE, 0, 0);
    MsgHistoryAdd(nullptr, platform::WM_COMMAND, IDM_IDLE, 0x10);
    MsgHistoryDump();
  });
  std::istringstream log(result.log);
  std::vector<std::string> lines;
  for (std::string line; std::getline(log, line);) lines.push_back(line);
  // Of the 103 messages added, 101 are listed: key presses 1 to 100, then the command, whose name
  // takes one more line. Press 0 and the mouse move are missing.
  ASSERT_EQ(lines.size(), 102u);
  EXPECT_NE(lines[0].find("Window: Unknown         WM_KEYDOWN        (256) wP=1, lP=00000000"),
            std::string::npos);
  EXPECT_NE(lines[100].find("WM_COMMAND        (273) wP=30052, lP=00000010"), std::string::npos);
  EXPECT_NE(lines[101].find("\tcommand is: IDM_IDLE"), std::string::npos);
}
