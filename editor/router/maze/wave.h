// The two waves of a search. For the files of this room, and for steering.
//
// A wave grows from each end, cheapest cell first. Every cell remembers the step that reached it,
// so the way is read backwards from where the waves meet. A cell is entered once: costs only grow.
#pragma once

#include "editor/router/cells.h"

/// Lets a wave start at the cell, which will get `mark` (a code, with kCellSourceSide for the
/// source's wave). `fewVias`: two changes of layer from here on. False when the cell is closed, or
/// marked and waiting already at no higher cost.
bool WaveSeed(Cell cell, int layer, int mark, int cost, bool fewVias);

/// The same for a cell that is reached through a via from `fromLayer`.
bool seedThroughVia(Cell cell, int layer, int fromLayer, int side, int cost);

/// The mark for that, without a side.
int MazeLayerOf(int fromLayer);
