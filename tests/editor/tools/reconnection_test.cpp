/*
 * Deletes, moves and unroutes parts of the demo board and checks what recalculating its
 * connections may change. Two tests take a picture of the state, run the automatic refresh and
 * compare: the board and its undo must survive a refresh without result, and a net that asks for
 * no reconnection must keep its links. The third deletes a layer while placement mode is on and
 * then moves a part.
 */
#include <algorithm>
#include <set>

#include "editor/sheets/sheet.h"
#include "platform/keys.h"
#include "support/person.h"
#include "support/stored_board.h"
#include "zibdb/copper.h"
#include "zibdb/pin.h"

using namespace person;

namespace {

class Reconnection : public ByHandAtTheDemo {};

TEST_F(Reconnection, WithoutAResultLeavesTheLastEditToBeUndone) {
  const StoredBoard before;
  choose(kComponentTool);
  click(inMils(PlacedPad(*CompGetPtr(CompFind("J3")), 1).at));
  choose(cmd::kDelete);
  ASSERT_EQ(CompFind("J3"), 0);
  const StoredBoard without;
  choose(cmd::kAutoRefreshAll);
  // The refresh changed nothing, so the undo below must bring back J3 and not be spent on the
  // refresh.
  EXPECT_EQ(StoredBoard().changesSince(without), "");
  choose(cmd::kUndo);
  EXPECT_EQ(StoredBoard().changesSince(before), "");
}

TEST_F(Reconnection, OfAllLeavesTheOrderOfNetsThatAskForNone) {
  choose(kNetSheet), selectRows({{NetFind("VCC")}}, -1);
  script::dialog("click 57532, " + kOk), choose(cmd::kNetReconnection);
  ASSERT_TRUE(NetGetPtr(NetFind("VCC"))->reconnection & kReconnectNone);
  choose(kDesignWindow), choose(cmd::kAutoUnrouteBoard);
  const Point pad = inMils(PlacedPad(*CompGetPtr(CompFind("C7")), 1).at);
  // C7 moves far from its neighbours, so that a refresh which did reorder the net would find
  // shorter links.
  choose(kComponentTool), click(pad), click({pad.x + 1200, pad.y}), choose(IDM_LET_GO);
  // Each link is stored with its smaller pin first, so neither the order of the records nor the
  // direction of a link matters in the comparison.
  const auto links = [] {
    std::set<std::pair<Pin, Pin>> all;
    const int net = NetFind("VCC");
    for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id))
      all.insert(std::minmax({fromPin(*ConnGetPtr(id)), toPin(*ConnGetPtr(id))}));
    return all;
  };
  const auto before = links();
  choose(cmd::kAutoRefreshAll);
  EXPECT_EQ(links(), before);
}

// The last layer is a copy of BOTTOM, and carries tracks.
TEST_F(Reconnection, GoesOnWithTheSameLayerWhenAnotherIsDeleted) {
  const auto changeLayers = [](const char* name, int command) {
    choose(kLayerSheet), selectRows({{LevFind(name)}}, -1), choose(command), choose(kDesignWindow);
  };
  changeLayers("BOTTOM", cmd::kNewItem);
  choose(cmd::kPlaceMode), choose(cmd::kFirstLayer + LevFind("SSTOP"));
  changeLayers("INNER1", cmd::kDelete);
  // The layer is looked up again by name, since its number may change once a layer before it is
  // gone.
  EXPECT_EQ(Ui->layer, LevFind("SSTOP"));
  const Point pad = inMils(PlacedPad(*CompGetPtr(CompFind("D1")), 1).at);
  choose(kComponentTool), click(pad), click({pad.x + 100, pad.y}), press(platform::VK_ESCAPE);
  EXPECT_EQ(script::faults(), std::vector<std::string>{});
}

}  // namespace
