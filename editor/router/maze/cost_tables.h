// The costs of the current pass as the wave looks them up. For the files of this room only.
#pragma once

#include "editor/router/maze/costs.h"
#include "editor/router/maze/maze_memory.h"

constexpr int kDearestStep = 8191;  ///< the wave's queue looks no further ahead
constexpr int kDearestVia = 8182;

struct StepCost {
  int h = 0, v = 0;  ///< of a step along x and along y
};

/// Cells cost by their copper and by the channel that they lie in: four bits.
constexpr int kCostClasses = 16;
constexpr int CellCostIndex(uint8_t status, uint8_t lane) {
  return ((status & kCellCopperMask) | lane) >> 4;
}

struct CostTables {
  StepCost step[kMaxLayers + 1][kCostClasses];  ///< layer 0: the least of the routed layers
  int via[kMaxViaPadstacks + 1] = {};
  int viaLength[kMaxViaPadstacks + 1] = {};  ///< how much room it takes, on all layers
  std::vector<int> usableVias;               ///< with a pad on some routing layer
};
inline CostTables costs;

inline StepCost plainCost(int layer) { return costs.step[layer][0]; }

/// Of the move that a wave's mark stands for, at that cell.
int MoveCost(Cell cell, int layer, int code);

/// The layer that a via mark at that cell leads back to.
int MazeLayerBoard(Cell cell, int layer, int code);

void ViaUsableInit();
