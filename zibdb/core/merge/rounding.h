// A file with another unit or datum has the same things a little beside their places.
#pragma once

#include <algorithm>
#include <cstdlib>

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
