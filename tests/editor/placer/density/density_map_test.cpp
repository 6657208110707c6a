/*
 * Charges one square pad to a cell and reads the cell's density with the pad's layer in use and
 * then out of use.
 */
#include "editor/placer/density/density_map.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "support/board.h"

TEST(DensityMap, APadChargesItsAreaWithItsSpacingToTheLayersInUse) {
  Board board;
  board.obstacle({{0, 0}, {25000, 0}, {25000, 2500}, {0, 2500}}, 0, kObsBoardOutline, 0);
  board.padstack(1, kShapeSquare, 25, 25, 1);
  board.component("U1", {1050, 1050}).pad({0, 0});
  DbCalcMinMax();
  changeHeader([](dbView& header) { header.routingGrid = 25; });  // cells of 100 by 100
  DbLev layer = *LevGetPtr(1);
  layer.trackToPad = 10;
  LevPut(1, &layer);
  for (const bool isInUse : {true, false}) {
    DbSf strategy;
    SfGet(&strategy);
    // Clears the use of all layers first, so layer 1 alone decides whether the cell reads 36 or 0.
    std::ranges::fill(strategy.layerUse, 0);
    strategy.layerUse[1] = isInUse;
    SfPut(&strategy);
    ASSERT_EQ(DensityInit(), 1);
    EXPECT_EQ(DensityAt(1050, 1050, 100, 100), isInUse ? 36 : 0);
  }
}
