// How the maze lies in memory. For the files of this room only.
//
// The planes of all routed layers follow one another in one array. A whole-board maze has millions
// of cells and an attempt touches thousands, so the array is cut into tiles, and whoever writes a
// cell flags its tile: a reset, and the copy before a hop, visit only flagged tiles.
#pragma once

#include <vector>

#include "editor/router/maze/maze.h"

/// Beside each cell: whether it lies in the gap between two pads.
enum LaneBits : uint8_t {
  kFromUpperPlane = 0x01,  ///< its via mark names a plane 16 higher than its code
  kVerticalChannel = 0x10,
  kHorizontalChannel = 0x20,
};

enum TileFlag : uint8_t {
  kTileWritten = 0x01,  ///< since the last reset
  kTileHasOwnOrClosed = 0x02,
  kTileHasRippable = 0x04,
  kTileUnlikeShadow = 0x08,
  kTileTouched = 0xFF,
};

/// A gap between two pads that is open to the narrowest net, but not to all.
struct NarrowPass {
  Cell from, to;  ///< where the pads are nearest to each other
  int layer;
  int width;
  int16_t net[2];
};

struct Maze {
  static constexpr int kTileShift = 5;

  // The board's layers, from mzInit on.
  std::vector<int> copperLayers;     ///< that can carry tracks
  std::vector<int> routedLayers;     ///< those of them that the strategy uses: one plane each
  int planeOf[kMaxLayers + 1] = {};  ///< from 1; 0 for a layer that is not routed
  int viaTypes = 0;
  bool wanted = false;  ///< mzInit was asked for a map

  // The window, from the first MapAll on.
  int width = 0, height = 0;   ///< in cells
  std::vector<uint8_t> cells;  ///< empty when no pass needs them
  std::vector<uint8_t> lanes;
  std::vector<uint8_t> tiles;
  std::vector<uint8_t> shadow;  ///< the cells as the connection that hops will find them again
  int shadowNet = 0;
  bool hopsOpen = false;          ///< how the last reset left rippable copper
  std::vector<uint8_t> viaSites;  ///< by via type, row and column of the routing grid
  bool hasFailedSites = false;
  std::vector<NarrowPass> narrowPasses;

  bool isLaidOut() const { return width != 0; }
  bool has(int layer) const { return !cells.empty() && planeOf[layer] != 0; }
  int planeSize() const { return width * height; }
  int indexOf(Cell cell, int layer) const {
    return (planeOf[layer] - 1) * planeSize() + cell.y * width + cell.x;
  }
  void set(int index, uint8_t value) {
    cells[index] = value;
    tiles[index >> kTileShift] = kTileTouched;
  }

  int siteColumns() const { return width / 2 + 1; }
  int siteRows() const { return height / 2 + 1; }
  int siteOf(Cell cell, int viaType) const {
    return ((viaType - 1) * siteRows() + (cell.y >> 1)) * siteColumns() + (cell.x >> 1);
  }
};
inline Maze maze;

inline bool isRouted(int layer) { return maze.planeOf[layer] != 0; }
/// Routed, and allowed for the net that was prepared.
inline bool isOpenToNet(int layer) { return isRouted(layer) && MzGoal.layerEnable[layer]; }

constexpr int codeOf(uint8_t status) { return status & kCellCodeMask; }
constexpr bool isHopCell(uint8_t status) { return (status & kCellCopperMask) == kCellRippable; }
/// The cell with another mark, and the same copper.
constexpr uint8_t withMark(uint8_t status, int mark) {
  return uint8_t((status & kCellCopperMask) | mark);
}

constexpr uint8_t kForeignCopper = int{kCellSolid} | int{kCellCopper};

void MazeClear();  ///< an empty maze of the map's size, closed along its border
void MazeClearRect(const CellBox& cells, int layer);  ///< their copper is gone

void ObjMapClear();  ///< an empty object map of that size
void ObjMapFree(bool keepsMemory);
void ObjMapRemoveConnections();
