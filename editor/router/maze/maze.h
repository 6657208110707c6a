// The maze: one byte for each cell of each routed layer, and where vias may stand.
//
// A cell's low five bits are its code: free, the step that leads back to the seed of the wave that
// reached it, or why it is closed. The two high bits tell whose copper lies there.
#pragma once

#include "editor/router/cells.h"

enum CellCode : uint8_t {
  kCellFree = 0,
  kCellLastVia = 16,  ///< 1 to 16: back through a via, to the plane of that number
  kCellBackUp = 17,
  kCellBackRight = 18,
  kCellBackDown = 19,
  kCellBackLeft = 20,
  kCellSeed = 25,
  kCellGoal = 26,
  kCellFailed = 27,    ///< closed for this connection: a path failed here, or a pad has no exit
  kCellTooTight = 28,  ///< between two pads; closed until the window is mapped anew
  kCellObstacle = 29,
  kCellCopper = 30,
  kCellOffMap = 31,
};

enum CellBits : uint8_t {
  kCellCodeMask = 0x1F,
  kCellSourceSide = 0x20,  ///< the code is a mark of the source's wave
  kCellMarkMask = 0x3F,
  kCellRippable = 0x40,  ///< alone: another net's track, which may be crossed and routed again
  kCellSolid = 0x80,     ///< with kCellCopper another net's, else the own net's copper
  kCellCopperMask = 0xC0,
};

enum ViaSiteBits : uint8_t {
  kViaAtPad = 0x20,
  kViaFailed = 0x40,  ///< until ViaReset
  kViaInObstacle = 0x80,
  kViaKeptOut = kViaInObstacle | kViaAtPad,
};

/// Builds the layer table and, with `allocate`, an empty map of the strategy's size. 1 also when it
/// is set up already; 0, and nothing is, when the map cannot be had.
int mzInit(int allocate);
void mzClose();

// Without a maze (UrState.pushEnabled) cells read as free and nothing is written. The cell must be
// one of allCells(), and the layer a routed one.
uint8_t MazeCellGet(Cell cell, int layer);
void MazeCellSet(Cell cell, int layer, uint8_t value);

/// A set of cell codes: cellCodes(kCellSeed, kCellTooTight).
template <class... Codes>
constexpr uint32_t cellCodes(Codes... codes) {
  return (0u | ... | (1u << codes));
}

/// Closes cells to later waves with `code`. Those with a code in `spared` stay, and so do obstacles
/// and the border. Any cells and any layer will do: what is not in the maze is passed over.
void closeCells(const CellBox& cells, int layer, uint32_t spared, CellCode code = kCellFailed);

/// Takes the marks of the waves away. `dropGuards`: and what was closed. `dropNet`: the own net's
/// copper becomes another's, and failed cells open.
void MazeReset(int dropGuards, int dropNet);
inline void MazeResetAgain(int dropGuards, int dropNet) { MazeReset(dropGuards, dropNet); }

/// 1 keeps the maze as it is now, while hops route other nets in it; 0 brings that back.
void MazeSwap(int save);

uint8_t ViaCellGet(Cell cell, int viaType);  ///< ViaSiteBits; 0 outside the maze
void ViaAreaMark(const CellBox& cells, int viaType, uint8_t bits);
void ViaReset();
