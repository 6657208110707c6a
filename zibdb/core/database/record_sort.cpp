/*
 * Sorts records through a swap callback and hands the map from old to new ids back as a plain
 * array in the map heap. Both entry points copy the keys out by id first, so the callback can move
 * records while the sort goes on. Null tells the caller that no id has changed: there were fewer
 * than two records, or they were already in order.
 */
#include "zibdb/core/database/record_sort.h"

#include <algorithm>

#include "zibdb/base.h"
#include "zibdb/config.h"
#include "zibdb/database.h"

namespace {

constexpr int kMapHeap = 6;

int16_t* inMapHeap(const std::vector<int16_t>& map) {
  if (map.empty()) return nullptr;
  void* slice = HeapSlice(int(map.size() * sizeof(int16_t)), kMapHeap, 5200083);
  std::copy(map.begin(), map.end(), static_cast<int16_t*>(slice));
  return static_cast<int16_t*>(slice);
}

}  // namespace

std::vector<int16_t> sortRecordsByName(std::vector<std::string> names, const SwapRecords& swap) {
  const auto before = [](const std::string& a, const std::string& b) {
    return lstrAlphaCmp(a.c_str(), b.c_str()) < 0;
  };
  return sortRecords(std::move(names), before, swap);
}

int16_t* DbSortByName(int count, const char* (*nameOf)(int), void (*swap)(int, int)) {
  if (count <= 1) return nullptr;
  std::vector<std::string> names(count + 1);
  for (int id = 1; id <= count; ++id) names[id] = nameOf(id);
  return inMapHeap(sortRecordsByName(std::move(names), swap));
}

// Values 30, 10, 20 give {0, 3, 1, 2}: record 1 is now record 3.
int16_t* DbSortByValue(int count, int (*valueOf)(int), void (*swap)(int, int)) {
  if (count <= 1) return nullptr;
  std::vector<int> values(count + 1);
  for (int id = 1; id <= count; ++id) values[id] = valueOf(id);
  return inMapHeap(sortRecords(std::move(values), std::less<int>(), swap));
}
