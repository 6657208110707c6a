/*
 * Checks that a repair gives the header the thermal and drill symbol sizes it lacks and a net its
 * default colour, that it does nothing inside an open undo step, and that the board does not count
 * as modified afterwards.
 */
#include <gtest/gtest.h>

#include <array>

#include "support/board.h"

namespace {

using Sizes = std::array<int, 8>;

Sizes sizes() {
  const dbView h = boardHeader();
  return {h.thermalGapA,      h.thermalGapB,       h.thermalSpoke,    h.largeThermalGapA,
          h.largeThermalGapB, h.largeThermalSpoke, h.drillSymbolSize, h.drillSymbolLineWidth};
}

TEST(Repair, GivesOldBoardsTheSizesThatTheyLack) {
  Board board;
  const int net = board.net("OLD");
  NetGetPtr(net)->color = 0;
  dbView h = boardHeader();
  h.thermalGapA = h.thermalGapB = h.thermalSpoke = 0;
  h.largeThermalGapA = h.largeThermalGapB = h.largeThermalSpoke = 0;
  // Not missing but too large: it comes back as 6000, so sizes out of range are replaced like
  // zeros.
  h.drillSymbolSize = 70000;
  h.drillSymbolLineWidth = 0;
  h.modified = 0;
  DbPut(&h);

  AltPush();
  DbRepair();  // not while an edit is open
  EXPECT_EQ(sizes(), (Sizes{0, 0, 0, 0, 0, 0, 70000, 0}));
  AltPop(0);

  DbRepair();
  EXPECT_EQ(sizes(), (Sizes{1200, 720, 600, 3000, 900, 1200, 6000, 600}));
  EXPECT_EQ(NetGetPtr(net)->color, 0xFFFF);
  DbGet(&h);
  EXPECT_EQ(h.modified, 0);
}

}  // namespace
