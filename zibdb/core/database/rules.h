// What a board asks of the tracks and vias of a net, or of all on a layer.
#pragma once

#include <cstdint>
#include <vector>

struct Rules {
  std::vector<int32_t> choices;  ///< layers, kinds of vias, groups
  std::vector<int32_t> lengths;  ///< widths and spacings
};

Rules rulesOfNet(int id);
Rules rulesOfLayer(int id);
