// A latched corner is held like a locked one, but only for as long as one operation lasts.
#pragma once

#include <algorithm>

#include "zibdb/records.h"

/// Corners from `first` up to, and without, `end`.
inline void latchCorners(DbConn& connection, int first, int end) {
  for (int i = std::max(first, 0); i < std::min<int>(end, connection.cornerCount); ++i)
    connection.corner[i].flags |= kCornerLatched;
}

/// Whether any was latched.
inline bool unlatch(DbConn& connection) {
  bool any = false;
  for (int i = 0; i < connection.cornerCount; ++i) {
    any |= (connection.corner[i].flags & kCornerLatched) != 0;
    connection.corner[i].flags &= ~kCornerLatched;
  }
  return any;
}

/// The first corner of its first unrouted segment; its last corner when there is none.
inline int firstGap(const DbConn& connection) {
  int i = 0;
  while (i < connection.cornerCount - 1 && connection.corner[i].layer != 0) ++i;
  return i;
}

/// The second corner of its last unrouted segment; 0 when there is none.
inline int lastGapEnd(const DbConn& connection) {
  int i = connection.cornerCount - 1;
  while (i > 0 && connection.corner[i - 1].layer != 0) --i;
  return i;
}

inline bool hasGap(const DbConn& connection) {
  return firstGap(connection) < connection.cornerCount - 1;
}

/// Latches the routed stretches at both ends, but for the corners where they stop.
inline void latchTails(DbConn& connection) {
  latchCorners(connection, 0, firstGap(connection));
  if (hasGap(connection))
    latchCorners(connection, lastGapEnd(connection) + 1, connection.cornerCount);
}
