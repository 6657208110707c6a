// Where segments come closest, in whole coordinates.
#pragma once

#include "zibdb/numbers.h"

/// The point of the segment from `a` to `b` that is nearest to `p`.
Point closestPointSeg(Point p, Point a, Point b);

struct ClosestPoints {
  Point onFirst, onSecond;  ///< the same point when the segments cross or touch
};

/// Either segment may be a single point.
ClosestPoints closestSegSeg(Point a1, Point a2, Point b1, Point b2);
