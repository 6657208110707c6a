/*
 * Runs the common main function of the batch tools with different command lines and checks that it
 * does the work once and reports success or failure; EcoMain passes on to a function that each
 * test sets for itself.
 */
#include <gtest/gtest.h>

#include <functional>

#include "platform/script.h"
#include "support/child.h"
#include "zibdb.h"

namespace {

std::function<void()> work = [] {};

}  // namespace

/// Stands in for the program whose frame this is.
void EcoMain() { work(); }

TEST(BatchTool, TellsWhenItIsDoneUnlessSwitchedOff) {
  struct Case {
    const char* commandLine;
    size_t boxes;
  };
  // The work runs in all three cases; -b and -k take away only the closing box.
  for (const Case& c : {Case{"a.zib b.zib", 1}, Case{"-b a.zib", 0}, Case{"-k a.zib", 0}}) {
    platform::script::begin();
    int runs = 0;
    work = [&] { ++runs; };
    EXPECT_EQ(ToolWinMain(nullptr, nullptr, c.commandLine, 0), 0);
    EXPECT_EQ(runs, 1);
    ASSERT_EQ(platform::script::boxes().size(), c.boxes) << c.commandLine;
    if (c.boxes) {
      EXPECT_EQ(platform::script::boxes()[0].text, "Processing completed");
      EXPECT_EQ(platform::script::boxes()[0].caption, "Revmark");
    }
  }
}

TEST(BatchTool, ShowsWhyItFailed) {
  // The code is split at the thousands, 5200021 into 5200.021, with the second number in brackets.
  work = [] { ComErrInt(5200021, 92); };
  testing::internal::CaptureStderr();
  EXPECT_EQ(fatalError([] { ToolWinMain(nullptr, nullptr, "a.zib", 0); }),
            "Error code 5200.021 (92)");
  EXPECT_NE(testing::internal::GetCapturedStderr().find("Error code 5200.021 (92)"),
            std::string::npos);
}
