// Thermal reliefs have the same measures on the screen and in a plot.
#pragma once

#include "zibdb/records.h"

/// The relief around a hole in a plane: a ring in four parts.
struct Relief {
  int margin;  ///< from the hole to the ring
  int ring;    ///< width of the ring
  int spoke;   ///< width of the gaps between its parts
};
Relief reliefOf(const DbThru& padstack);
