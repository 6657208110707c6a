// The picture follows what a person does: no key has to paint it anew.
#include "editor/views/graphic_view.h"
#include "platform/keys.h"
#include "support/person.h"
#include "zibdb/copper.h"

using namespace person;

namespace {

class PictureFollows : public AtTheDemo {
 protected:
  static std::vector<uint32_t> pixels() {
    eraseCrosshair();
    const platform::Surface& surface = platform::surfaceOf(activeWindow());
    std::vector<uint32_t> all;
    for (int y = 0; y < surface.height(); ++y)
      for (int x = 0; x < surface.width(); ++x) all.push_back(surface.pixelAt(x, y));
    return all;
  }

  /// Once the editor has nothing left to do, painting it anew changes nothing.
  static void expectTruePicture(const char* after) {
    send(IDM_IDLE), rest();
    const std::vector<uint32_t> seen = pixels();
    choose(cmd::kRedraw);
    EXPECT_TRUE(seen == pixels()) << after;
  }
};

}  // namespace

TEST_F(PictureFollows, ALayerThatAKeyMakesCurrent) {
  for (const int key : {'2', '2', '1', '2', '1', '1'}) {
    press(key);
    expectTruePicture("a layer's key");
  }
}

TEST_F(PictureFollows, ALayerThatIsHiddenAndShownByUndo) {
  choose(cmd::kRedraw);
  const std::vector<uint32_t> before = pixels();
  choose(cmd::kLayerVisibility);
  EXPECT_FALSE(pixels() == before);
  choose(cmd::kUndo);
  EXPECT_TRUE(pixels() == before);
  expectTruePicture("Undo");
}

TEST_F(PictureFollows, APlotThatFillsThePoursAnew) {
  const DbComp& part = *CompGetPtr(CompFind("R2"));
  DbSymPad pad;
  SymGetPadIdx(CompFind("R2"), 1, &pad);
  const Point from = inMils({pad.x, pad.y});
  choose(kComponentTool), click(from), click({from.x + 100, from.y + 100}), rest();
  ASSERT_NE(inMils({part.x, part.y}), from) << "it was not moved";
  choose(cmd::kRunPostProcess);
  expectTruePicture("a run of the post process");
}

TEST_F(PictureFollows, ASwapThatFindsNoRoom) {
  const auto padOf = [](const char* part) {
    return inMils(PlacedPad(latestComp(CompFind(part)), 1).at);
  };
  choose(kComponentTool), click(padOf("C1")), click({1080, 800}), rest();
  choose(cmd::kOnlineChecks);
  choose(kComponentTool), click(padOf("C1"));
  choose(cmd::kSwap), click(padOf("C3")), rest();
  EXPECT_TRUE(std::string(Ui->block->status).ends_with("There is no room here."));
  expectTruePicture("a swap that found no room");
}

TEST_F(PictureFollows, EscapeAfterADraggedBox) {
  for (const int tool : {kTextTool, kObstacleTool, kComponentTool, kPinTool, kErrorTool}) {
    choose(tool);
    const platform::Rect view = platform::clientRect(activeWindow());
    script::moveMouse(activeWindow(), {20, 20});
    script::pressButton(activeWindow(), {20, 20});
    script::moveMouse(activeWindow(), {view.right / 5, view.bottom / 5});
    script::releaseButton(activeWindow(), {view.right / 5, view.bottom / 5}), rest();
    press(platform::VK_ESCAPE);
    EXPECT_FALSE(Ui->dragBoxShown) << tool;
  }
}

TEST_F(PictureFollows, TheViewStaysWhenACommandForTheWholeBoardIsUndone) {
  choose(cmd::kAutoRefreshAll);
  choose(cmd::kZoomIn), choose(cmd::kZoomIn);
  const int width = boardHeader().viewWidth, centre = boardHeader().viewCentreX;
  choose(cmd::kUndo);
  EXPECT_EQ(boardHeader().viewWidth, width);
  EXPECT_EQ(boardHeader().viewCentreX, centre);
}

TEST_F(PictureFollows, TracksStayInSightWhenNoPlacementWaits) {
  choose(cmd::kAutoPlaceBoard);
  if (Ui->kind == kPlaceWindow) choose(cmd::kPlaceMode);
  const int kind = Ui->kind;
  choose(cmd::kAutoPlaceBoard);
  EXPECT_EQ(Ui->kind, kind) << "a window that hides the tracks, and nothing was placed";
}
