// The error markers of the active board, for tests.
#pragma once

#include <algorithm>
#include <vector>

#include "zibdb.h"

inline std::vector<DbError> markers() {
  std::vector<DbError> all(boardHeader().errorCount);
  // Markers are numbered from 1, so element 0 holds marker 1.
  for (size_t i = 0; i < all.size(); ++i) DbErrorGet(int(i) + 1, &all[i]);
  return all;
}

inline int markersOf(int type) { return int(std::ranges::count(markers(), type, &DbError::type)); }

// Takes the highest number each time and reads the count anew, so the loop ends when DbErrorDelete
// has brought it to 0.
inline void deleteMarkers() {
  while (boardHeader().errorCount > 0) DbErrorDelete(boardHeader().errorCount);
}
