// A view that was rebuilt takes up what it needs some time later. Who is faster loses nothing.
#include "platform/keys.h"
#include "support/person.h"

using namespace person;

namespace {

constexpr int kTextString = 51829;

class WaitingView : public AtTheDemo {
 protected:
  void SetUp() override {
    AtTheDemo::SetUp();
    choose(cmd::kPlaceMode);
  }
};

}  // namespace

TEST_F(WaitingView, ADialogKeepsWhatItWorksOn) {
  choose(kTextTool);
  const int texts = boardHeader().textCount;
  script::dialog("set " + std::to_string(kTextString) + " Fast, " + kOk);
  script::pressKey(activeWindow(), platform::VK_INSERT);
  send(cmd::kRenameComponents), rest();  // while the key waits
  click({500, 500}), press(platform::VK_ESCAPE);
  EXPECT_EQ(boardHeader().textCount, texts + 1);
}

TEST_F(WaitingView, APartThatIsPickedStaysInTheHand) {
  choose(kComponentTool);
  DbSymPad pad;
  SymGetPadIdx(CompFind("D1"), 1, &pad);
  const Point at = inMils({pad.x, pad.y});
  pointAt(at);
  script::click(activeWindow(), pixelOf(at));
  send(cmd::kRenameComponents), rest();
  EXPECT_GT(AltGetDepth(), 0);
}
