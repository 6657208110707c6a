// Copper becomes cells of the maze. Clearances do not: the shove finds out what fits.
#pragma once

#include "editor/router/cells.h"

/// A track. Only one that lies on the grid, and does not run the way that its layer prefers, is
/// marked as `rippable`.
void MazeMarkSeg(Point a, Point b, int layer, int halfWidth, bool rippable, int net);

/// All that lies within `radius` of the box, and at least the cell nearest to it.
void MazeMarkBox(Point corner, Point opposite, int layer, int radius, int net);
