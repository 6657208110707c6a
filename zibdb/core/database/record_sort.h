// Sorting of a table's records, with the map from old to new ids that the references need.
//
// The sort is not stable, and ids and the order in files follow from it: the way it parts its
// ranges must stay as it is.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <utility>
#include <vector>

using SwapRecords = std::function<void(int a, int b)>;

/// Sorts records 1.. by their keys (keys[0] is unused), exchanging the records through `swap`.
/// The result maps old to new ids; it is empty when nothing moved.
template <class Key, class Before>
std::vector<int16_t> sortRecords(std::vector<Key> keys, Before before, const SwapRecords& swap) {
  std::vector<int16_t> oldId(keys.size());
  for (size_t i = 0; i < keys.size(); ++i) oldId[i] = int16_t(i);
  std::vector<std::pair<int, int>> ranges;
  if (keys.size() > 2) ranges.emplace_back(1, int(keys.size()) - 1);
  bool moved = false;
  while (!ranges.empty()) {
    const auto [first, last] = ranges.back();
    ranges.pop_back();
    const Key pivot = keys[(first + last) / 2];
    int i = first, j = last;
    while (i <= j) {
      while (before(keys[i], pivot)) ++i;
      while (before(pivot, keys[j])) --j;
      if (i > j) break;
      if (i != j) {
        swap(i, j);
        std::swap(keys[i], keys[j]);
        std::swap(oldId[i], oldId[j]);
        moved = true;
      }
      ++i, --j;
    }
    if (first < j) ranges.emplace_back(first, j);
    if (i < last) ranges.emplace_back(i, last);
  }
  if (!moved) return {};
  std::vector<int16_t> newId(keys.size());
  for (size_t i = 0; i < keys.size(); ++i) newId[oldId[i]] = int16_t(i);
  return newId;
}

/// The same by name, numbers in the names counting as numbers; `names[0]` is unused.
std::vector<int16_t> sortRecordsByName(std::vector<std::string> names, const SwapRecords& swap);
