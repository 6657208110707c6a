/*
 * Looks up and replaces pin entries by component and pin name, joined into one key for a hash map.
 */
#include "zibdb/core/tables/pin_map.h"

#include "zibdb.h"
#include "zibdb/core/database/open_database.h"

namespace {

auto& entries(int place = __builtin_LINE()) { return requireDb(5267201, place).pinMap->entries; }

uint64_t keyOf(int component, int pinName) {
  // The component fills the upper half. Going through uint32_t keeps a negative pin name from
  // spreading its sign bits over it.
  return uint64_t(uint32_t(component)) << 32 | uint32_t(pinName);
}

}  // namespace

void PinMapInit() { entries().clear(); }

void PinMapClose() { entries().clear(); }

int PinMapGet(int component, int pinName, DbPinMap* out) {
  const auto& all = entries();
  const auto found = all.find(keyOf(component, pinName));
  // An entry whose value1 is 0 counts as absent, and out is then blank.
  const bool present = found != all.end() && found->second.value1 != 0;
  *out = present ? found->second : DbPinMap{};
  return present;
}

void PinMapPut(const DbPinMap* entry) {
  auto& all = entries();
  if (entry->component == 0) ComErrInt(526703, 130);
  all.insert_or_assign(keyOf(entry->component, entry->pinName), *entry);
  activeDb->header.modified = 1;
}
