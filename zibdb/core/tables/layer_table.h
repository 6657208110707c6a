// The layers of a database: 0 is the global one, 1 to the count in the header are the board's.
// The slots above it keep what they hold, for a layer that may be made there.
#pragma once

#include "zibdb/records.h"

struct LayerTable {
  DbLev layer[kMaxLayers + 1];
};

/// To be called after layers have changed: what the padstacks derive from them follows.
void layersChanged();
