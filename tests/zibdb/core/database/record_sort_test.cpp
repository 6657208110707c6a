/*
 * Checks that DbSortByName compares the digits in names as numbers and reports where each record
 * went. It knows nothing of the records, and reaches them through two callbacks, one for reading a
 * name and one for swapping.
 */
#include <gtest/gtest.h>

#include <string>
#include <utility>
#include <vector>

#include "zibdb.h"

namespace {

// Global because the callbacks capture nothing.
std::vector<std::string> names;

std::vector<int> sortNames(std::vector<std::string> given) {
  names = std::move(given);
  // Ids start at 1, so slot 0 is a filler and is not counted.
  const int count = int(names.size()) - 1;
  const int16_t* map = DbSortByName(
      count, [](int id) { return names[id].c_str(); },
      [](int a, int b) { std::swap(names[a], names[b]); });
  std::vector<int> result;
  // There is no map when the names are in order already, and the result stays empty. It is copied
  // before the heap release below.
  if (map) result.assign(map, map + count + 1);
  HeapRelease(6);
  return result;
}

TEST(RecordSort, CountsNumbersInNames) {
  // U10 goes from 1 to 3, U1 from 3 to 1, and U2 stays.
  EXPECT_EQ(sortNames({"", "U10", "U2", "U1"}), (std::vector<int>{0, 3, 2, 1}));
  EXPECT_EQ(names, (std::vector<std::string>{"", "U1", "U2", "U10"}));
  EXPECT_EQ(sortNames(names), std::vector<int>());
  sortNames({"", "R102", "R100", "R12", "R20"});
  EXPECT_EQ(names, (std::vector<std::string>{"", "R12", "R20", "R100", "R102"}));
}

}  // namespace
