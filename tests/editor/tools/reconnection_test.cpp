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

}  // namespace
