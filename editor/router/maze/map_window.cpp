// Setting the map up and giving it back, and what of a segment lies in its window.
//
// Setting up only numbers the layers. The memory is taken when the window is first mapped, so that
// a person who never routes does not pay for it.
#include <utility>

#include "editor/router/maze/cost_tables.h"
#include "editor/router/maze/maze.h"
#include "editor/router/maze/maze_memory.h"
#include "editor/router/router.h"
#include "editor/router/shove/shove.h"
#include "zibdb.h"
#include "zibdb/layer_table.h"
#include "zibdb/routed_copper.h"

namespace {

constexpr int kSmallestGrid = 2;  ///< a cell is half of it

void numberLayers() {
  const dbView& header = boardHeader();
  for (int layer = 1; layer <= header.layerCount; ++layer) {
    if (!carriesTracks(layer)) continue;
    maze.copperLayers.push_back(layer);
    if (!UrState.strategy.layerUse[layer]) continue;
    maze.routedLayers.push_back(layer);
    maze.planeOf[layer] = int(maze.routedLayers.size());
  }
  maze.viaTypes = std::min(header.viaPadstackCount, header.padstackCount);
}

/// Around the inner box. The map's edge counts as copper, and what ends at the box needs room from
/// it: on a fine grid that takes more squares. Half of the map's width and height stays inside.
int marginSquares() {
  constexpr int64_t kUsual = 6, kHeldByUsual = 4, kMost = 60;
  int reach = 0;
  for (int via = 1; via <= maze.viaTypes; ++via) reach = std::max(reach, viaReach(via));
  for (int id = 1; id <= boardHeader().connectionCount; ++id)
    for (const DbCrn& track : segmentsOf(*ConnGetPtr(id))) reach = std::max(reach, track.width / 2);
  const int64_t room = int64_t{reach} + std::ranges::max(MzLevTable[0].rowMax);
  const int64_t needed = room / UrState.grid;
  if (needed <= kHeldByUsual) return kUsual;
  const Extents& map = UrState.mapBox;
  const int64_t side = std::min(int64_t{map.xMax} - map.xMin, int64_t{map.yMax} - map.yMin);
  return int(std::min({needed + kUsual, kMost, side / UrState.grid / 4}));
}

enum Outcode { kAbove = 1, kBelow = 2, kLeftOf = 4, kRightOf = 8 };

int outcode(Cell cell, const CellBox& box) {
  return (cell.y > box.high.y ? kAbove : 0) | (cell.y < box.low.y ? kBelow : 0) |
         (cell.x < box.low.x ? kLeftOf : 0) | (cell.x > box.high.x ? kRightOf : 0);
}

/// Moves `end` along the segment to `other` until it is on that side of the box.
void bringTo(int side, const CellBox& box, Cell& end, Cell other) {
  const int64_t dx = int64_t{other.x} - end.x, dy = int64_t{other.y} - end.y;
  if (side == kAbove || side == kBelow) {
    const int y = side == kAbove ? box.high.y : box.low.y;
    end = {clamped(end.x + dx * (int64_t{y} - end.y) / dy), y};
  } else {
    const int x = side == kRightOf ? box.high.x : box.low.x;
    end = {x, clamped(end.y + dy * (int64_t{x} - end.x) / dx)};
  }
}

}  // namespace

int mzInit(int allocate) {
  SfGet(&UrState.strategy);
  if (UrState.mapReady) return 1;
  if (allocate && boardHeader().routingGrid < kSmallestGrid) return 0;
  OutFormat("mzInit: Map is %d by %d", UrState.strategy.mapWidth, UrState.strategy.mapHeight);
  UrState.mapReady = true;
  UrState.grid = std::max(int{boardHeader().routingGrid}, kSmallestGrid);
  shoveRetryRecords().clear();
  MzLevTableInit();
  numberLayers();
  maze.wanted = allocate;
  ViaUsableInit();
  OutStr("mzInit: Initialization Complete");
  return 1;
}

void mzClose() {
  if (UrState.mapReady) OutStr("Releasing maze, map, and wave memory");
  WaveReset();
  // Each sweep of a batch sets the map up anew; fresh pages would cost a small board half its time.
  const bool keepsMemory = UrState.mapPinned;
  ObjMapFree(keepsMemory);
  Maze closed = std::exchange(maze, {});
  for (const auto table : {&Maze::cells, &Maze::lanes, &Maze::shadow, &Maze::viaSites}) {
    (closed.*table).clear();
    if (keepsMemory) maze.*table = std::move(closed.*table);
  }
  UrState.mapReady = UrState.mapValid = false;
}

int mzGridInit() {
  static Cell knownShift;
  const int grid = std::max(int{boardHeader().routingGrid}, kSmallestGrid);
  const bool sameGrid = std::exchange(UrState.grid, grid) == grid;
  const int margin = marginSquares();
  if (std::exchange(UrState.margin, margin) != margin) UrState.mapValid = false;
  UrState.innerBox = innerBoxOf(UrState.mapBox);
  const Cell shift{halfGridLineAt(UrState.mapBox.xMin), halfGridLineAt(UrState.mapBox.yMin)};
  OutFormat("mzGridInit: Shift [%d,%d]", shift.x, shift.y);
  return std::exchange(knownShift, shift) == shift && sameGrid;
}

int MapCalcEstimatedMem(const DbSf* strategy) {
  constexpr int kBytesOfCopperLayer = 6, kBytesOfRoutedLayer = 8;  // for each square of the grid
  constexpr int kBesidesTheMap = 2'000'000;
  const dbView& header = boardHeader();
  int bytes = header.viaPadstackCount;
  for (int layer = 1; layer <= header.layerCount; ++layer)
    if (carriesTracks(layer))
      bytes += kBytesOfCopperLayer + (strategy->layerUse[layer] ? kBytesOfRoutedLayer : 0);
  return strategy->mapWidth * strategy->mapHeight * bytes + kBesidesTheMap;
}

bool mzClipSeg(Cell& a, Cell& b, const CellBox& box) {
  for (;;) {
    const int ofA = outcode(a, box), ofB = outcode(b, box);
    if (ofA & ofB) return false;
    const int outside = ofA | ofB;
    if (outside == 0) return true;
    const int side = outside & -outside;
    ofA& side ? bringTo(side, box, a, b) : bringTo(side, box, b, a);
  }
}

bool mzSegInMap(Point a, Point b, int layer) {
  const Extents& inner = UrState.innerBox;
  const CellBox inBaseUnits{{inner.xMin, inner.yMin}, {inner.xMax, inner.yMax}};
  if (outcode({a.x, a.y}, inBaseUnits) & outcode({b.x, b.y}, inBaseUnits)) return false;
  const CellBox box = innerCells();
  Cell from = cellOf(a), to = cellOf(b);
  if (!mzClipSeg(from, to, box)) return false;
  const bool alongSide = from.x == to.x && (from.x == box.low.x || from.x == box.high.x);
  const bool alongEnd = from.y == to.y && (from.y == box.low.y || from.y == box.high.y);
  return layer != 0 || !(alongSide || alongEnd);
}
