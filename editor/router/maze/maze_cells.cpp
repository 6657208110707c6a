// Reading, closing and resetting the cells of the maze, and the table of via sites.
#include <array>
#include <cstring>
#include <utility>

#include "editor/clearances/object_list.h"
#include "editor/router/maze/maze_memory.h"
#include "zibdb/base.h"

namespace {

// Keeps the cell bytes of the maze, their tile flags and the via sites in step while connections
// are tried in turn. MazeClear sizes the arrays first. Writes of single cells go through
// Maze::set, which flags the tile, and MazeReset translates the cells of flagged tiles through a
// table built from afterReset. MazeSwap uses the flags to copy to the shadow just those tiles that
// differ from it, and to know after the swap which ones changed.
constexpr int kTileSize = 1 << Maze::kTileShift;
constexpr int kTilesInWord = sizeof(uint64_t);

/// Calls `visit` with the number of each tile that has one of the flags.
template <class Visit>
void forTilesWith(int flags, Visit visit) {
  // Repeats the flags in each byte: 0x03 becomes 0x0303030303030303, so one test rules out eight
  // tiles. The flags must fit in one byte.
  const uint64_t inEachByte = 0x0101010101010101u * uint64_t(flags);
  for (size_t first = 0; first < maze.tiles.size(); first += kTilesInWord) {
    uint64_t word;
    std::memcpy(&word, &maze.tiles[first], sizeof word);
    if (!(word & inEachByte)) continue;
    for (size_t tile = first; tile < first + kTilesInWord; ++tile)
      if (maze.tiles[tile] & flags) visit(tile);
  }
}

struct ResetKind {
  bool dropGuards, dropNet, hopsOpen;
};

// Own copper with a wave mark, 0x91, becomes 0x80, or foreign copper 0x9E with dropNet. Rippable
// copper becomes 0x40 while hops are open and 0x5E, closed, while they are not.
constexpr uint8_t afterReset(uint8_t status, ResetKind kind) {
  const int code = codeOf(status), copper = status & kCellCopperMask;
  if (code == kCellObstacle || code == kCellOffMap) return uint8_t(code);
  // A failure belongs to the connection and goes with its net; a gap that is too tight stays until
  // the guards are dropped.
  const bool staysClosed =
      !kind.dropGuards && (code == kCellTooTight || (code == kCellFailed && !kind.dropNet));
  const int mark = staysClosed ? code : kCellFree;
  if (copper == 0) return uint8_t(mark);
  if (copper == kCellSolid) {
    const bool isOwn = !kind.dropNet && (status & kCellMarkMask) != kCellCopper;
    return isOwn ? withMark(status, mark) : kForeignCopper;
  }
  if (copper == kCellCopperMask && !kind.dropNet) return withMark(status, mark);
  return withMark(kCellRippable, kind.hopsOpen ? mark : kCellCopper);
}

/// What a tile with such a cell must remember, so that a reset of another kind finds it.
constexpr uint8_t tileFlagsFor(uint8_t status) {
  const int code = codeOf(status);
  const bool isOwn = (status & kCellSolid) && code != kCellCopper;
  const bool isClosed = code == kCellFailed || code == kCellTooTight;
  return (isOwn || isClosed ? kTileHasOwnOrClosed : 0) | (isHopCell(status) ? kTileHasRippable : 0);
}

// Both arrays are indexed by the old status; `tileFlags` describes the new one.
struct ResetTable {
  uint8_t status[256], tileFlags[256];
};

constexpr auto kResetTables = [] {
  std::array<ResetTable, 8> tables{};
  // Bit 0 is dropGuards, bit 1 dropNet, bit 2 hopsOpen. MazeReset adds up its index the same way,
  // so both must change together.
  for (int kind = 0; kind < 8; ++kind) {
    for (int status = 0; status < 256; ++status) {
      const uint8_t now = afterReset(uint8_t(status), {bool(kind & 1), bool(kind & 2), kind >= 4});
      tables[kind].status[status] = now;
      tables[kind].tileFlags[status] = tileFlagsFor(now);
    }
  }
  return tables;
}();

int checkedIndex(Cell cell, int layer) {
  if (!allCells().holds(cell)) ComErrInt(2161001, cell.x);
  // The range is tested before isRouted, which uses the layer as an index into planeOf.
  if (layer < 1 || layer > kMaxLayers || !isRouted(layer)) ComErrInt(2161002, layer);
  return maze.indexOf(cell, layer);
}

// Foreign copper 0x9E becomes free, while own copper with a wave mark, 0x91, keeps the mark 0x11.
uint8_t withoutCopper(uint8_t status) {
  const uint8_t mark = status & kCellMarkMask;
  return mark == kCellCopper ? uint8_t{kCellFree} : mark;
}

}  // namespace

uint8_t MazeCellGet(Cell cell, int layer) {
  return maze.cells.empty() ? uint8_t{kCellFree} : maze.cells[checkedIndex(cell, layer)];
}

void MazeCellSet(Cell cell, int layer, uint8_t value) {
  if (!maze.cells.empty()) maze.set(checkedIndex(cell, layer), value);
}

void closeCells(const CellBox& cells, int layer, uint32_t spared, CellCode code) {
  if (!maze.has(layer)) return;
  spared |= cellCodes(kCellObstacle, kCellOffMap);
  const CellBox box = cells.within(innerCells());
  for (int y = box.low.y; y <= box.high.y; ++y) {
    for (int x = box.low.x; x <= box.high.x; ++x) {
      const int index = maze.indexOf({x, y}, layer);
      const uint8_t status = maze.cells[index];
      // Codes run from 0 to 31, one bit each in `spared`. withMark keeps the copper bits, so a
      // later reset still knows whose copper lies here.
      if (!(spared >> codeOf(status) & 1)) maze.set(index, withMark(status, code));
    }
  }
}

void MazeClear() {
  maze.width = UrState.cellsX;
  maze.height = UrState.cellsY;
  maze.viaSites.assign(size_t(maze.viaTypes) * maze.siteRows() * maze.siteColumns(), 0);
  const size_t count = UrState.pushEnabled ? maze.routedLayers.size() * maze.planeSize() : 0;
  // Rounded up to whole words of eight tiles, or 256 cells, so that forTilesWith never reads past
  // the end: 1000 cells take 1024. The surplus stays off the map, which resets do not change.
  const size_t tiles = roundedUp(int(count), kTileSize * kTilesInWord) / kTileSize;
  maze.tiles.assign(tiles, kTileUnlikeShadow);
  maze.cells.assign(tiles * kTileSize, kCellOffMap);
  maze.lanes.assign(count, 0);
  if (count == 0) return;
  const CellBox inner = innerCells();
  for (const int layer : maze.routedLayers)
    for (int y = inner.low.y; y <= inner.high.y && inner.low.x <= inner.high.x; ++y)
      std::fill_n(&maze.cells[maze.indexOf({inner.low.x, y}, layer)],
                  inner.high.x - inner.low.x + 1, kCellFree);
}

void MazeClearRect(const CellBox& cells, int layer) {
  if (!maze.has(layer)) return;
  const CellBox box = cells.within(innerCells());
  // Within a hop the shadow comes back later, and would bring the removed copper with it.
  const bool shadowToo = MzGoal.inHop && !maze.shadow.empty();
  for (int y = box.low.y; y <= box.high.y; ++y) {
    for (int x = box.low.x; x <= box.high.x; ++x) {
      const int index = maze.indexOf({x, y}, layer);
      maze.set(index, withoutCopper(maze.cells[index]));
      if (shadowToo) maze.shadow[index] = withoutCopper(maze.shadow[index]);
    }
  }
}

void MazeReset(int dropGuards, int dropNet) {
  const bool hopsOpen =
      UrState.hopEnabled && !MzGoal.inHop && UrState.strategy.hopCost[MzGoal.passIndex] < 100;
  const ResetTable& table = kResetTables[(dropGuards != 0) + 2 * (dropNet != 0) + 4 * hopsOpen];
  // Tiles without these flags hold nothing that this reset would change. Rippable copper matters
  // only when hops open or close.
  int affected = kTileWritten;
  if (dropGuards || dropNet) affected |= kTileHasOwnOrClosed;
  if (hopsOpen != maze.hopsOpen) affected |= kTileHasRippable;
  maze.hopsOpen = hopsOpen;

  forTilesWith(affected, [&](size_t tile) {
    uint8_t* const cell = &maze.cells[tile * kTileSize];
    // Starts without kTileWritten, so the next plain reset skips this tile unless a cell in it is
    // set again.
    uint8_t flags = kTileUnlikeShadow;
    for (int i = 0; i < kTileSize; ++i) {
      flags |= table.tileFlags[cell[i]];
      cell[i] = table.status[cell[i]];
    }
    maze.tiles[tile] = flags;
  });
}

void MazeSwap(int save) {
  if (!save) {
    if (maze.shadow.size() == maze.cells.size()) maze.cells.swap(maze.shadow);
    // The flags were worked out for the cells of the hop. Setting them all makes the next reset
    // and the next copy visit these tiles; the others are equal in both arrays.
    forTilesWith(kTileUnlikeShadow, [](size_t tile) { maze.tiles[tile] = kTileTouched; });
    return;
  }
  maze.shadowNet = UrObj(MzGoal.objIndex).net;
  maze.shadow.resize(maze.cells.size());
  forTilesWith(kTileUnlikeShadow, [](size_t tile) {
    std::memcpy(&maze.shadow[tile * kTileSize], &maze.cells[tile * kTileSize], kTileSize);
    maze.tiles[tile] &= ~kTileUnlikeShadow;
  });
}

uint8_t ViaCellGet(Cell cell, int viaType) {
  if (!maze.isLaidOut() || viaType < 1 || viaType > maze.viaTypes) return 0;
  const CellBox sites{{0, 0}, {maze.width, maze.height}};
  return sites.holds(cell) ? maze.viaSites[maze.siteOf(cell, viaType)] : 0;
}

void ViaAreaMark(const CellBox& cells, int viaType, uint8_t bits) {
  if (!maze.isLaidOut() || viaType < 1 || viaType > maze.viaTypes) return;
  const CellBox box = cells.within({{2, 2}, {maze.width - 2, maze.height - 2}});
  // Without this an empty box could still mark a site: for high = low - 1 the division gives 0,
  // and the count 1.
  if (box.high.x < box.low.x) return;
  if (bits & kViaFailed) maze.hasFailedSites = true;
  // A site spans two cells: cells 4 to 9 give 5 / 2 + 1 = 3, the sites 2, 3 and 4.
  const int columns = (box.high.x - box.low.x) / 2 + 1;
  for (int y = box.low.y; y <= box.high.y; y += 2) {
    uint8_t* const site = &maze.viaSites[maze.siteOf({box.low.x, y}, viaType)];
    for (int i = 0; i < columns; ++i) site[i] |= bits;
  }
}

// The flag saves a pass over the table when no via has failed. Kept-out sites keep their bits.
void ViaReset() {
  if (!std::exchange(maze.hasFailedSites, false)) return;
  for (uint8_t& site : maze.viaSites) site &= ~kViaFailed;
}
