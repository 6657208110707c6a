// From point to point, in whole units.
#pragma once

#include "zibdb/geometry.h"
#include "zibdb/numbers.h"

inline int distance(Point a, Point b) { return DistPointPoint(a.x, a.y, b.x, b.y); }
