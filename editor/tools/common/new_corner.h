// A corner without via or flags.
#pragma once

#include "zibdb/numbers.h"

inline DbCrn newCorner(Point place, int width = 0, uint8_t layer = 0) {
  return {place.x, place.y, width, 0, layer, 0, 0, 0};
}
