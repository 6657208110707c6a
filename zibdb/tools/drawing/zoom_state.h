// What the mapping remembers of the zooms before. The zoom itself lies in the board's header.
#pragma once

#include "zibdb/numbers.h"

/// The part of the board that a view shows at least, around its centre.
struct Zoom {
  Point centre;
  int width = 0, height = 0;

  bool sizeIs(int w, int h) const { return width == w && height == h; }
};

struct ZoomState {
  Zoom previous;        ///< before the last ZoomTo; without a size after ZoomInit
  Point boardCorner;    ///< lowest x and y of the board at the last mapping
  bool redraw = false;  ///< the next ZoomTo draws everything anew
};
extern ZoomState zoomState;

void mapView();  ///< by the header's zoom; the view has a surface
