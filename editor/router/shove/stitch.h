// Clears one segment of a path, and adds it to the path that is being built.
//
// The wave runs in the lanes between the grid lines and knows nothing of widths. So the segment is
// cut into stitch points, one for each step. Each point finds or pushes itself room, sliding
// sideways if it must; the points are drawn onto the grid and into straight runs; then the new path
// is threaded through them. A point that finds no room closes its cells for the next wave.
#pragma once

#include "editor/router/shove/push.h"

enum StitchFlag : uint16_t {
  kStuckRight = 0x01,  ///< a push towards +x has failed
  kStuckLeft = 0x02,
  kOutside = 0x04,  ///< of the window: it is left as it is
  kBetweenPads = 0x08,
  kUnplaced = 0x10,
  kPinned = 0x20,  ///< on a pad or a corner that must stay
  kNotToMove = kOutside | kBetweenPads | kUnplaced | kPinned,
};

/// As the segment's plane sees it: the segment runs along y.
struct StitchPoint {
  int x, y;
  int low = x, high = x;  ///< the room that it is known to have
  int startX = x;
  uint8_t via = 0;
  uint16_t flags = 0;

  Point place() const { return {x, y}; }
};

struct Stitches {
  Plane plane;
  int width;
  std::vector<StitchPoint> points;
  bool diagonal = false;
  bool endsPath = false;  ///< the last point is the path's last corner
  /// So many points may be dropped where the path turns: it need not reach the very corner.
  int spareAtStart = 0, spareAtEnd = 0;

  int halfWidth() const { return width / 2; }
  bool isFree(Point a, Point b) const {
    return ::isFree(plane, a, b, halfWidth(), MzGoal.objIndex);
  }
};

/// Finds every point its place; false when some got none. With `snap` they go onto the grid.
bool placeStitches(Shove&, Stitches&, bool snap);

/// Leads `path` on through the points, with gaps where that is not possible: then it is false.
bool stitchSeg(Shove&, Stitches&, DbConn& path);

/// Keeps the next wave away from a piece that could not be cleared.
void closeCellsAlong(Point a, Point b, int layer);

/// Leads `path` on to `to`, which brings its via, by a segment on `layer`; 0 leaves a gap.
bool extendPath(DbConn& path, Point to, int layer, int width, int via = 0);
