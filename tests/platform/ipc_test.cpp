/*
 * Checks that programs on one desktop tell each other of the files they have written. One process
 * listens and the messages it is to hear come from children, because a sender does not hear
 * itself; nextProgramMessage() then takes what is waiting, one at a time, until it returns
 * nothing. They meet in a folder inside the runtime folder, which the fixture moves into the
 * working folder.
 */
#include "platform/ipc.h"

#include <gtest/gtest.h>
#include <poll.h>

#include <filesystem>

#include "platform/files.h"
#include "support/child.h"
#include "zibdb.h"

namespace fs = std::filesystem;

namespace {

class Programs : public testing::Test {
 protected:
  Programs() { setenv("XDG_RUNTIME_DIR", platform::workingFolder().c_str(), 1); }
};

TEST_F(Programs, HearOfEachOthersFiles) {
  ASSERT_TRUE(platform::listenToPrograms());
  EXPECT_FALSE(platform::nextProgramMessage());

  inChild([] { BroadcastAtom(kBoardWritten, "/home/u/my board.zib"); });
  inChild([] { platform::tellPrograms({"other", -3, "two\nlines"}); });
  BroadcastAtom(kNetlistWritten, "not for the sender");

  pollfd waiting = {platform::programMessageHandle(), POLLIN, 0};
  EXPECT_EQ(poll(&waiting, 1, 0), 1);
  const auto file = platform::nextProgramMessage();
  ASSERT_TRUE(file);
  EXPECT_EQ(file->name, "quorbent");
  EXPECT_EQ(file->number, 2);
  EXPECT_EQ(file->text, "/home/u/my board.zib");
  const auto other = platform::nextProgramMessage();
  ASSERT_TRUE(other);
  EXPECT_EQ(other->number, -3);
  EXPECT_EQ(other->text, "two\nlines");
  EXPECT_FALSE(platform::nextProgramMessage());
}

TEST_F(Programs, OnAnotherDesktopHearNothing) {
  setenv("DISPLAY", ":1", 1);
  ASSERT_TRUE(platform::listenToPrograms());
  // The screen after the dot does not count, so :1.0 is the desktop :1, while :10 only begins like
  // it.
  for (const auto& [display, hears] : {std::pair{":1.0", true}, {":10", false}, {"", false}}) {
    inChild([&] {
      setenv("DISPLAY", display, 1);
      platform::tellPrograms({"any", 1, ""});
    });
    EXPECT_EQ(platform::nextProgramMessage().has_value(), hears) << display;
  }
}

TEST_F(Programs, ThatEndedAreForgotten) {
  inChild([] { platform::listenToPrograms(); });  // ends without tidying up
  EXPECT_FALSE(fs::is_empty("vantry"));
  // Nobody is reached, and the vain attempt clears away what the ended listener left.
  EXPECT_EQ(platform::tellPrograms({"any", 1, ""}), 0);
  EXPECT_TRUE(fs::is_empty("vantry"));
}

TEST_F(Programs, DoNotMeetWhereOthersCanEnter) {
  fs::create_directory("vantry");
  // Others may read and enter with this mode, so listening has to be refused there.
  fs::permissions("vantry", fs::perms(0755));
  EXPECT_FALSE(platform::listenToPrograms());
}

}  // namespace
