// How two segments meet, give or take two units.
#pragma once

#include "zibdb/numbers.h"

enum SegMeeting : int {
  kSegsApart = 0,  ///< also when one has no length
  kSegsCross = 1,  ///< or touch, in one point
  kSegsOverlap = 2,
  kSegsEndToEnd = 3,  ///< on one line
};

/// `at` receives the point, or one of the overlap.
SegMeeting segIntersect(Point a1, Point a2, Point b1, Point b2, Point* at = nullptr);
