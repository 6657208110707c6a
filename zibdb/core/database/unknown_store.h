// Records of kinds that this version does not know. They are kept as they came, so that a board
// loses nothing by being opened and saved here.
#pragma once

#include <cstdint>
#include <map>
#include <utility>
#include <vector>

struct UnknownStore {
  using Place = std::pair<int16_t, int32_t>;  ///< tag, key
  std::map<Place, std::vector<uint8_t>> records;
};
