// What a database keeps about its free vias: each via padstack has a footprint of its own, which
// the free vias with that padstack stand on.
#pragma once

#include <cstdint>
#include <vector>

struct FreeViaState {
  /// By via padstack, 0 where it was deleted; empty until FrViaSetupDatabase has run.
  std::vector<int16_t> footprints;
};
