// Which via joins two layers, for the net that was last prepared. The router fills it in (PrepNet).
#pragma once

#include "zibdb/numbers.h"

struct ViaPicks {
  int net = 0;  ///< whose list of vias they were made for
  uint8_t via[kMaxLayers + 1][kMaxLayers + 1] = {};
};
inline ViaPicks viaPicks;

/// 0 when the layers are the same, when one is 0, or when no via joins them.
inline int viaPick(int layerA, int layerB) { return viaPicks.via[layerA][layerB]; }
