/*
 * Drives the editor's start and its command line from outside. One test opens the frame in this
 * process and posts the exit command. The batch tests run the whole entry point in a child whose
 * exit status is the entry point's result, then judge it by that status and by the board files
 * left behind.
 */
#include "editor/shell/frame.h"

#include <gtest/gtest.h>

#include "editor/shell/commands.h"
#include "editor/shell/message_loop.h"
#include "platform/files.h"
#include "platform/script.h"
#include "support/board.h"
#include "support/child.h"
#include "zibdb.h"

using namespace platform;

extern "C" int EditorEntry(void* instance, void* previous, const char* commandLine, int showState);

TEST(Frame, OpensOverTheLibraryAndExitEndsTheLoop) {
  UDllReset();  // the frame starts it itself
  ASSERT_EQ(InitFrame(1), 1);
  // The message waits in the queue until runMessageLoop takes it out, so the command must be
  // posted before the loop starts.
  postMessage(ApplicWindow, WM_COMMAND, cmd::kExit);
  EXPECT_EQ(runMessageLoop(), 0);
  EXPECT_EQ(ApplicWindow, nullptr);
}

TEST(Frame, BatchRunSavesTheBoardElsewhereAndEnds) {
  {
    Board board;
    board.component("U1", {1000, 2000}).pad({100, 0});
    ASSERT_EQ(DbSave("in.zib", 0), 1);
  }
  std::string before, after;
  ASSERT_TRUE(readFile("in.zib", before));
  const ChildResult run = inChild([] {
    UDllReset();
    std::_Exit(EditorEntry(nullptr, nullptr, "-b -k in.zib out.zib", 1));
  });
  EXPECT_EQ(run.status, 0);
  ASSERT_TRUE(readFile("in.zib", after));
  EXPECT_EQ(before, after);
  EXPECT_EQ(DbLoadExtended("out.zib", 0), 1);
}

TEST(Frame, BatchRunTellsThatItFailed) {
  {
    Board board;
    ASSERT_EQ(DbSave("in.zib", 0), 1);
  }
  for (const char* commandLine : {"-b -k missing.zib out.zib", "-b -k in.zib no/such/folder/out"}) {
    SCOPED_TRACE(commandLine);
    const ChildResult run = inChild([&] {
      UDllReset();
      std::_Exit(EditorEntry(nullptr, nullptr, commandLine, 1));
    });
    EXPECT_GT(run.status, 0);
  }
}
