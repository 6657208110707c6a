// The router's state, which the design window takes up and gives back, and how its map lies on the
// routing grid.
#include <algorithm>
#include <utility>

#include "editor/placer/placer.h"
#include "editor/router/router.h"
#include "editor/views/views.h"
#include "zibdb.h"
#include "zibdb/canvas.h"

namespace {

/// The map has two cells to a step of the grid, and begins so many cells from the board's zero.
struct MapGrid {
  int half = 0;
  int64_t shiftX = 0, shiftY = 0;
  friend bool operator==(const MapGrid&, const MapGrid&) = default;
};
MapGrid mapGrid;

}  // namespace

int UrAlloc() {
  if (DebugMode) OutStr("UrAlloc: Starting");
  UrClose();
  PlTreeClose();
  if (DrawInit() != 1) return 0;
  MzGoal.remainingCount = 0;
  MzGoal.connIndex = 0;
  UrState.allocated = true;
  UrState.routeWindowMap = Ui->kind == kRouteWindow;
  return 1;
}

void UrClose() {
  UrObjInvalidate();
  UrState.allocated = UrState.routeWindowMap = false;
}

int mzGridInit() {
  const int grid = std::max(int{boardHeader().routingGrid}, 1);
  const MapGrid now{grid / 2, 2 * int64_t{UrState.mapBox.xMin} / grid,
                    2 * int64_t{UrState.mapBox.yMin} / grid};
  if (DebugMode) OutFormat("mzGridInit: Shift [%d,%d]", clamped(now.shiftX), clamped(now.shiftY));
  return std::exchange(mapGrid, now) == now;
}

int MapCalcEstimatedMem(const DbSf* strategy) {
  constexpr int kBytesOfCopperLayer = 6, kBytesOfRoutedLayer = 8;  // for each square of the grid
  constexpr int kBesidesTheMap = 2'000'000;
  const dbView& header = boardHeader();
  int bytes = header.viaPadstackCount;
  for (int layer = 1; layer <= header.layerCount; ++layer) {
    if (LevGetPtr(layer)->flags & kLayerNoRoutedCopper) continue;
    bytes += kBytesOfCopperLayer + (strategy->layerUse[layer] ? kBytesOfRoutedLayer : 0);
  }
  return strategy->mapWidth * strategy->mapHeight * bytes + kBesidesTheMap;
}
