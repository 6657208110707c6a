// Free vias: keeping them tidy, and placing many at once.
#pragma once

#include "zibdb/numbers.h"

/// Merges the free vias of a net that stand on each other, and makes the kinds and names of all fit
/// their padstacks. Nothing happens while they are as the last upkeep left them. 1 when some were
/// merged: ids have moved, and the display list must be built anew.
int MzFrViaUpdate();
int MzFrViaUpdateNet(int net);  ///< merges only those of the net
void MzFrViaResetCount();       ///< for a board that was just loaded

struct FreeViaMatrix {
  int xPitch = 0, yPitch = 0;
  int spacing = 0;    ///< from the edge of a copper area,
  int tolerance = 0;  ///< more or less
  int footprint = 0, group = 0, net = 0;
  bool locked = false;
  bool peripheryOnly = false;
};

/// Puts new free vias into the open edit, all over the rectangle or, with the id of a copper area,
/// over what of it lies in that; none beside the board. They get the ids after the board's last
/// component and have no connections yet. How many; 0 after Escape, or without a pitch.
int MzFrViaMatrix(Point corner, Point opposite, int copperArea, const FreeViaMatrix& settings);
