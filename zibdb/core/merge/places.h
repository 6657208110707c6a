// Finding again what a file has a little beside its place, since it has another unit or datum.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <map>
#include <utility>

#include "zibdb/geometry.h"
#include "zibdb/lengths.h"
#include "zibdb/numbers.h"

inline int roundingOfFiles() {
  constexpr int kRounded = 2;
  constexpr double kCoarse = 1 / 30000.0;  // a metric board that was one in inches for a while
  return std::max(kRounded, lengthOfInches(kCoarse));
}

inline bool isSameLength(int a, int b) { return std::abs(a - b) <= roundingOfFiles(); }
inline bool isSamePlace(Point a, Point b) {
  return isSameLength(a.x, b.x) && isSameLength(a.y, b.y);
}

/// Things of the board itself by their places.
class Places {
 public:
  void add(Point at, int id) { ids_.insert({{at.x, at.y}, id}); }

  int find(Point at) const {
    return find(at, [](int) { return true; });
  }
  /// One at that place that matches, 0 none.
  template <class Matches>
  int find(Point at, Matches matches) const {
    const int reach = roundingOfFiles();
    auto place = ids_.lower_bound({at.x - reach, -kNoCoordinate});
    for (; place != ids_.end() && place->first.first <= at.x + reach; ++place)
      if (isSameLength(place->first.second, at.y) && matches(place->second)) return place->second;
    return 0;
  }

 private:
  std::multimap<std::pair<int, int>, int> ids_;
};
