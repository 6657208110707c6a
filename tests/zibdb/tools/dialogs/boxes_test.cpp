/*
 * Checks questions, messages and the polling for interruptions against a scripted platform that
 * answers boxes and records them. The fixture begins and ends the script around each test, so
 * answers and boxes do not leak into the next one. Answers are queued before the call that uses
 * them.
 */
#include <gtest/gtest.h>

#include "platform/dialogs.h"
#include "platform/script.h"
#include "platform/windows.h"
#include "zibdb.h"

namespace script = platform::script;
using platform::Answer;

namespace {

class Boxes : public testing::Test {
 protected:
  Boxes() { script::begin(); }
  ~Boxes() override { script::end(); }
};

}  // namespace

TEST_F(Boxes, AskAndTell) {
  script::answer(Answer::No);
  EXPECT_EQ(UAskYesNo("Delete it?"), 0);
  // The one queued answer is used up, so the box falls back to yes.
  EXPECT_EQ(UAskYesNo("Delete it?"), 1);
  script::answer(Answer::Cancel);
  EXPECT_EQ(UAskOkCancel("Go on?"), 0);
  UWarning("Careful", "Too late");
  ASSERT_EQ(script::boxes().size(), 4u);
  EXPECT_EQ(script::boxes()[0].caption, "AskAndTell");  // as the library was started
  EXPECT_EQ(script::boxes()[3].caption, "Careful");
}

TEST_F(Boxes, StaySilentInBatchMode) {
  ParseArgs("-b");
  UMessage("Nobody reads this");
  EXPECT_EQ(UAskYesNo("Delete it?"), 1);
  EXPECT_TRUE(script::boxes().empty());
}

TEST_F(Boxes, InterruptionsStayKnownUntilCleared) {
  EXPECT_EQ(AskInterrupt(), 0);
  platform::latchKeyPress(platform::VK_ESCAPE);
  // The first poll hands out the key code, 27 for Escape; later polls give 1 until the states are
  // cleared.
  EXPECT_EQ(AskInterrupt(), 27);
  EXPECT_EQ(AskInterrupt(), 1);
  UClearKeyStates();
  EXPECT_EQ(AskInterrupt(), 0);

  UStopRequest(1);
  EXPECT_EQ(AskInterrupt(), 27);
  UClearKeyStates();
  platform::latchKeyPress('O');
  // This poll passes over the letter O, and the next one, which looks at more keys, still finds
  // it.
  EXPECT_EQ(AskInterrupt(), 0);
  EXPECT_EQ(AskInterruptKeys(), 27);
}

TEST_F(Boxes, TheWaitingBoxInterruptsLongWork) {
  UMessageOpen("Routing", 1);
  UMessageSetText("Pass 1 of 3");
  script::settle();
  const platform::WindowId box = platform::focusWindow();
  ASSERT_EQ(platform::windowTitle(box), "Routing");
  EXPECT_EQ(platform::controlText(box, 10101), "Pass 1 of 3");
  platform::clickControl(box, 2);
  // A click in the waiting box counts as an interruption already known, hence 1 and not 27.
  EXPECT_EQ(AskInterrupt(), 1);
  UMessageClose();
  EXPECT_FALSE(platform::isWindow(box));
}
