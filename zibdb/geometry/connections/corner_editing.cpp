// Inserting, deleting and turning round the corners of a connection in a caller's buffer.
#include <algorithm>
#include <cstring>
#include <utility>

#include "zibdb/base.h"
#include "zibdb/corners.h"
#include "zibdb/extents.h"
#include "zibdb/geometry.h"

// Inserts copies of the corner at `after` behind it: A B C with after 1 and count 2 becomes A B B
// B C. With `after` equal to the corner count there is nothing to copy: the new corners hold what
// the buffer had there, and the caller must fill them in.
void ConnCrnAdd(DbConn* connection, int after, int count) {
  const int corners = connection->cornerCount;
  if (after < 0 || after > corners) ComErrInt(5240020, after);
  if (count < 1 || count > kMostCornersByInsertion - corners) ComErrInt(5240022, count);
  DbCrn* const from = connection->corner + after;
  if (after < corners)
    std::copy_backward(from + 1, connection->corner + corners,
                       connection->corner + corners + count);
  from->flags = 0;
  std::fill_n(from + 1, count, *from);
  connection->cornerCount = int16_t(corners + count);
}

// The segment that closes the gap becomes as narrow as the narrowest it replaces. With widths 10,
// 6, 8 and 0, deleting corner 1 leaves 6, 8 and 0. From index 0 no segment leads into the gap, so
// no width changes.
void ConnCrnDelete(DbConn* connection, int index, int count) {
  const int corners = connection->cornerCount;
  if (index < 0 || index >= corners) ComErrInt(5240025, index);
  if (count < 0 || count > corners - index) ComErrInt(5240027, count);
  DbCrn* const first = connection->corner + index;
  DbCrn* const last = connection->corner + corners - 1;  // carries no segment
  if (index > 0) {
    int& width = first[-1].width;
    for (const DbCrn* gone = first; gone < first + count && gone < last; ++gone) {
      width = std::min(width, gone->width);
    }
  }
  std::copy(first + count, last + 1, first);
  connection->cornerCount = int16_t(corners - count);
}

void ConnReverse(DbConn* connection) {
  DbCrn* const corner = connection->corner;
  const int corners = connection->cornerCount;
  std::reverse(corner, corner + corners);
  // Widths and layers belong to the segments, which now begin at their other ends.
  for (int i = 0; i + 1 < corners; ++i) {
    // Widths 10, 6, 0 are now 0, 6, 10, and moving each one place forward gives 6, 10, 0.
    corner[i].width = corner[i + 1].width;
    corner[i].layer = corner[i + 1].layer;
  }
  if (corners > 0) corner[corners - 1].width = corner[corners - 1].layer = 0;
  for (int i = 0; i < corners; ++i) corner[i].flags = turnedRound(corner[i].flags);
  std::swap(connection->fromComp, connection->toComp);
  std::swap(connection->fromPin, connection->toPin);
}

// Returns 1 for the same course, 0 otherwise. Widths, vias, flags and pins are not compared, nor
// is the last corner's layer, which belongs to no segment.
int ConnCmp(const DbConn* a, const DbConn* b) {
  if (a->cornerCount != b->cornerCount) return 0;
  for (int i = 0; i < a->cornerCount; ++i) {
    const DbCrn &p = a->corner[i], &q = b->corner[i];
    const bool isLast = i == a->cornerCount - 1;
    if (placeOf(p) != placeOf(q) || (!isLast && p.layer != q.layer)) return 0;
  }
  return 1;
}
