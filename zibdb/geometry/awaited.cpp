// Until their own files are there, these calls do nothing, so that boards can be loaded. A real
// definition takes the place of a weak one when the library is linked; this file goes with the
// last of them.
#include <algorithm>

#include "zibdb/geometry.h"

#define AWAITED __attribute__((weak))

AWAITED void CompCreateOutlines() {}
AWAITED void CompCreateNames() {}
AWAITED void NetSegRepair() {}
AWAITED void FrViaSetupDatabase() {}
AWAITED void TraceAllReconn() {}
AWAITED void CompCopyTextsToAlt(int) {}

/// The circle around the shape is never too small.
AWAITED void PadShapeRotatedExtent(int x, int y, const DbThruLev* shape, int, int* xMin, int* yMin,
                                   int* xMax, int* yMax) {
  const int radius = shape->left + shape->bottom + shape->right + shape->top;
  *xMin = x - radius;
  *yMin = y - radius;
  *xMax = x + radius;
  *yMax = y + radius;
}
