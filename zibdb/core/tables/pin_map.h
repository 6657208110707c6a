// The pin map of a database: two names for a pin of a placed component.
#pragma once

#include <cstdint>
#include <unordered_map>

#include "zibdb/records.h"

struct PinMap {
  std::unordered_map<uint64_t, DbPinMap> entries;  ///< by component and pin name
};
