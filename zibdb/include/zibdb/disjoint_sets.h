// Numbers from 0 that are joined into groups.
#pragma once

#include <algorithm>
#include <numeric>
#include <vector>

class DisjointSets {
 public:
  explicit DisjointSets(int count = 0) : parent_(count) {
    std::iota(parent_.begin(), parent_.end(), 0);
  }

  int size() const { return int(parent_.size()); }
  /// One more number, in a group of its own.
  int add() { return parent_.emplace_back(size()); }

  /// The lowest number of the group.
  int groupOf(int number) {
    while (parent_[number] != number) number = parent_[number] = parent_[parent_[number]];
    return number;
  }

  /// False when they were in one group already.
  bool join(int a, int b) {
    a = groupOf(a);
    b = groupOf(b);
    if (a == b) return false;
    parent_[std::max(a, b)] = std::min(a, b);
    return true;
  }

 private:
  std::vector<int> parent_;
};
