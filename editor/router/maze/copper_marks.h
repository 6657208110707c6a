// Copper becomes cells of the maze. Clearances do not: the shove finds out what fits.
#pragma once

#include "editor/router/cells.h"
#include "zibdb/exact_distances.h"

/// A track. Only one that lies on the grid, and does not run the way that its layer prefers, is
/// marked as `rippable`.
void MazeMarkSeg(Point a, Point b, int layer, int halfWidth, bool rippable, int net);

/// A pad at an odd angle: the cells under it, and as many beside as keep a wave from slipping
/// through.
void MazeMarkFigure(const Figure& figure, int layer, int net);

/// All that lies within `radius` of the box, and at least the cell nearest to it.
void MazeMarkBox(Point corner, Point opposite, int layer, int radius, int net);

/// Calls `visit` for the cells of the inner box that lie within `reach` of the figure: with
/// `step` 1 for all of them, with 2 for those where grid lines cross.
template <class Visit>
void forCellsNear(const Figure& figure, int reach, int step, Visit visit) {
  Extents around = figure.extents();
  around.grow(reach);
  const CellBox box =
      CellBox{cellOf({around.xMin, around.yMin}), cellOf({around.xMax, around.yMax})}.within(
          innerCells());
  for (int y = roundedUp(box.low.y, step); y <= box.high.y; y += step)
    for (int x = roundedUp(box.low.x, step); x <= box.high.x; x += step)
      if (gap(Figure::disc(pointOf({x, y})), figure) <= reach) visit(Cell{x, y});
}
