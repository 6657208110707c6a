// Finding what the board has where a file has something, or very near it.
#pragma once

#include <cstdlib>
#include <map>
#include <utility>

#include "zibdb/core/merge/rounding.h"
#include "zibdb/geometry.h"

/// Things of the board itself by their places. Rounding may have moved those of a file a little.
class Places {
 public:
  void add(Point at, int id) { ids_.insert({{at.x, at.y}, id}); }

  /// One near that place that matches, 0 none.
  template <class Matches>
  int find(Point at, Matches matches) const {
    const auto place = near(at, matches);
    return place != ids_.end() ? place->second : 0;
  }
  /// The same, and it is not found again.
  template <class Matches>
  int take(Point at, Matches matches) {
    const auto place = near(at, matches);
    if (place == ids_.end()) return 0;
    const int id = place->second;
    ids_.erase(place);
    return id;
  }

 private:
  using Ids = std::multimap<std::pair<int, int>, int>;

  template <class Matches>
  Ids::const_iterator near(Point at, Matches matches) const {
    const int reach = roundingOfFiles();
    auto place = ids_.lower_bound({at.x - reach, -kNoCoordinate});
    for (; place != ids_.end() && place->first.first <= at.x + reach; ++place)
      if (std::abs(place->first.second - at.y) <= reach && matches(place->second)) return place;
    return ids_.end();
  }

  Ids ids_;
};
