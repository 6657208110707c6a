// The commands that place what is picked, at random, on real boards.
#include "support/random_work.h"

namespace {

using namespace cmd;

class PlacingByCommand : public RandomWork {
 protected:
  /// In the middle of the board, over its tracks; its first cell gives the size of the others.
  static void drawMatrix() {
    namespace script = platform::script;
    const platform::Rect view = platform::clientRect(activeWindow());
    const auto at = [&](int x, int y) {
      return platform::Point{view.right * x / 32, view.bottom * y / 32};
    };
    send(kZoomAll), send(kStartMatrixTool), script::settle();
    script::pressButton(activeWindow(), at(10, 10));
    script::moveMouse(activeWindow(), at(22, 22));
    script::releaseButton(activeWindow(), at(22, 22));
    script::settle();
    script::click(activeWindow(), at(12, 20));
    script::settle();
    ASSERT_EQ(ObsGetPtr(boardHeader().obstacleCount)->kind, kObsGrid);
  }
};

TEST_P(PlacingByCommand, MovesPartsToWhereTheyFit) {
  drawMatrix();
  work({.tools = {kComponentTool},
        .commands = {kPlaceSelection, kPack, kMakeRoom, kSwap, kPlaceInMatrix},
        .keepsSpacings = true});
  EXPECT_GT(undone, 0);
}

TEST_P(PlacingByCommand, MovesThemInBatches) {
  work({.tools = {kComponentTool},
        .commands = {kAutoPlaceBoard, kPlaceMode, kPlaceMode, kOppositeSide, kLock, kMakeCluster},
        .keepsSpacings = true,
        .tidying = {kAutoPlaceBoard}});
}

INSTANTIATE_TEST_SUITE_P(AtRandom, PlacingByCommand, everyWorkplace(), nameOfWorkplace);

}  // namespace
