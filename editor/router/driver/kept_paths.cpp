/*
 * Holds back failed paths in two stores: the one path with the lowest score, and a queue of retry
 * records that is served from its front. nearestReset empties both, and nearestRestore does not
 * check which connection its path belongs to.
 */
#include "editor/router/driver/kept_paths.h"

#include <cstdlib>
#include <optional>

#include "editor/edits/connection_corners.h"
#include "editor/router/cells.h"
#include "editor/router/shove/shove.h"
#include "zibdb.h"

namespace {

std::optional<int64_t> bestScore;
DbConn bestPath;

bool isGapInMap(const DbCrn& corner) { return corner.layer == 0 && mzSegInMap(&corner); }

/// Whoever steers goes on from the first gap: the pieces between it and the last one are dropped.
void joinGaps(DbConn& path) {
  // With gaps at segments 2 and 5, end stops at 6 and start at 2. Corners 3 to 5 go, and one gap
  // leads from corner 2 to the old corner 6.
  int end = lastCorner(path);
  while (end > 0 && !isGapInMap(path.corner[end - 1])) --end;
  int start = 0;
  while (start < end && !isGapInMap(path.corner[start])) ++start;
  if (start >= end - 1) return;
  eraseCorners(path, start + 1, end - start - 1);
  path.corner[start].via = path.corner[start + 1].via = 0;
}

}  // namespace

void nearestReset() {
  bestScore.reset();
  MzGoal.nearestFlag = 0;
  shoveRetryRecords().clear();
}

void Nearest(const DbConn* path) {
  // Each hop weighs as much as three route widths of unrouted length: 2 hops at width 10 make 60,
  // before the gaps are added.
  int64_t score = int64_t{3} * MzGoal.hopCount * MzGoal.routeWidth;
  for (int i = 0; i < lastCorner(*path); ++i) {
    const DbCrn &a = path->corner[i], &b = path->corner[i + 1];
    if (a.layer == 0) score += std::abs(int64_t{b.x} - a.x) + std::abs(int64_t{b.y} - a.y);
  }
  if (bestScore && score >= *bestScore) return;
  bestScore = score;
  ConnCpy(&bestPath, path);
}

bool nearestRestore(DbConn* path) {
  if (!bestScore) return false;
  ConnCpy(path, &bestPath);
  if (MzGoal.routeMode == kModeSteering) joinGaps(*path);
  // With no hops left in the goal, installing this path rips nothing.
  MzGoal.hopCount = 0;
  return true;
}

bool savedPathPop(DbConn* path) {
  std::deque<ShoveRetryRecord>& records = shoveRetryRecords();
  if (records.empty() || records.front().key > MzGoal.pathCost) return false;
  ConnCpy(path, records.front().connection());
  records.pop_front();
  return true;
}
