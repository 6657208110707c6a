/*
 * Runs the editor's frame inside the test process and, for batch runs, in child processes whose
 * exit status carries what EditorEntry returned.
 */
#include "editor/shell/frame/frame.h"

#include <gtest/gtest.h>

#include "editor/shell/frame/message_loop.h"
#include "support/child.h"
#include "support/editor_run.h"

using namespace platform;

TEST(Frame, OpensOverTheLibraryAndExitEndsTheLoop) {
  UDllReset();  // the frame starts it itself
  ASSERT_EQ(InitFrame(1), 1);
  // The exit command is queued before the loop starts, so runMessageLoop finds it waiting and
  // returns instead of blocking.
  postMessage(ApplicWindow, WM_COMMAND, cmd::kExit);
  EXPECT_EQ(runMessageLoop(), 0);
  EXPECT_EQ(ApplicWindow, nullptr);
}

TEST(Frame, BatchRunSavesTheBoardElsewhereAndEnds) {
  saveBoard("in.zib");
  const std::string before = contentOf("in.zib");
  const ChildResult run = inChild([] {
    UDllReset();
    const std::string strategy = installationFolder() + "/standard.sf";
    // _Exit hands the result over as the child's status and keeps the child from returning into
    // the test runner.
    std::_Exit(EditorEntry(nullptr, nullptr, ("-b -k in.zib out.zib " + strategy).c_str(), 1));
  });
  EXPECT_EQ(run.status, 0);
  EXPECT_EQ(contentOf("in.zib"), before);
  EXPECT_EQ(DbLoadExtended("out.zib", 0), 1);
}

TEST(Frame, BatchRunTellsThatItFailed) {
  saveBoard("in.zib");
  for (const char* commandLine : {"-b -k missing.zib out.zib", "-b -k in.zib no/such/folder/out"}) {
    SCOPED_TRACE(commandLine);
    const ChildResult run = inChild([&] {
      UDllReset();
      std::_Exit(EditorEntry(nullptr, nullptr, commandLine, 1));
    });
    EXPECT_GT(run.status, 0);
  }
}
