#include "editor/sheets/sheet.h"
#include "platform/keys.h"
#include "support/person.h"
#include "support/stored_board.h"
#include "zibdb/copper.h"

using namespace person;

namespace {

class Reconnection : public AtTheDemo {};

TEST_F(Reconnection, WithoutAResultLeavesTheLastEditToBeUndone) {
  const StoredBoard before;
  choose(kComponentTool);
  click(inMils(PlacedPad(*CompGetPtr(CompFind("J3")), 1).at));
  choose(cmd::kDelete);
  ASSERT_EQ(CompFind("J3"), 0);
  const StoredBoard without;
  choose(cmd::kAutoRefreshAll);
  EXPECT_EQ(StoredBoard().changesSince(without), "");
  choose(cmd::kUndo);
  EXPECT_EQ(StoredBoard().changesSince(before), "");
}

// The last layer is a copy of BOTTOM, and carries tracks.
TEST_F(Reconnection, GoesOnWithTheSameLayerWhenAnotherIsDeleted) {
  const auto changeLayers = [](const char* name, int command) {
    choose(kLayerSheet), selectRows({{LevFind(name)}}, -1), choose(command), choose(kDesignWindow);
  };
  changeLayers("BOTTOM", cmd::kNewItem);
  choose(cmd::kPlaceMode), choose(cmd::kFirstLayer + LevFind("SSTOP"));
  changeLayers("INNER1", cmd::kDelete);
  EXPECT_EQ(Ui->layer, LevFind("SSTOP"));
  const Point pad = inMils(PlacedPad(*CompGetPtr(CompFind("D1")), 1).at);
  choose(kComponentTool), click(pad), click({pad.x + 100, pad.y}), press(platform::VK_ESCAPE);
  EXPECT_EQ(script::faults(), std::vector<std::string>{});
}

}  // namespace
