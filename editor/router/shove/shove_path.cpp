// Installs a path: room for its vias, then for its segments, then for its jumpers.
#include "editor/base/host.h"
#include "editor/router/shove/push.h"
#include "editor/router/shove/shove.h"

namespace {

constexpr int kDueWhenGivenUp = kGivenUp - 1;

std::span<const DbConn* const> guardedPaths;

/// Draws the open end of a track back from a lane onto the grid.
void snip(DbCrn& end, const DbCrn& inner) {
  const int grid = UrState.grid;
  const auto retreat = [&](int& along, int toward) {
    if (along % grid == 0 || !isOnHalfGrid(along)) return;
    // With a grid of 50, an end at 125 whose inner corner is at 300 goes to 150; with the inner
    // corner at 140 it stops there, so the track cannot turn round.
    along = toward > along ? std::min(roundedUp(along, grid), toward)
                           : std::max(roundedDown(along, grid), toward);
  };
  if (end.via || isHeld(end) || isArc(inner)) return;
  if (end.x == inner.x) {
    retreat(end.y, inner.y);
  } else if (end.y == inner.y) {
    retreat(end.x, inner.x);
  }
}

void snipGapEnds(DbConn& path) {
  DbCrn* const corner = path.corner;
  do {
    for (int gap = 0; gap < lastCorner(path); ++gap) {
      if (corner[gap].layer != 0) continue;
      if (gap > 0 && corner[gap - 1].layer != 0) snip(corner[gap], corner[gap - 1]);
      if (gap + 1 < lastCorner(path) && corner[gap + 1].layer != 0)
        snip(corner[gap + 1], corner[gap + 2]);
    }
  } while (connReduce(&path));
}

enum class Cleared { kNothing, kOnlyVias, kAll };

Cleared clearPath(DbConn& path) {
  Shove shove;
  shove.jumpAllowed = !isOn(kRtNoJumps);
  const DbConn* const guarded[] = {&shove.reference, &shove.built};
  guardedPaths = guarded;
  // The pushes that serve the goal's path must not move the goal's own connection.
  const Immovable beingRouted(MzGoal.objIndex);

  snipGapEnds(path);
  const bool viasFit = ClearAllVias(shove, path);
  // After a failed via the segments are still cleared unless attempts are limited, so that the
  // caller gets the path as far as it goes, though the result stays kNothing.
  if (viasFit || !MzGoal.limitAttempts) ClearSeg(shove, path);
  if (!shove.failed && UrState.anyLayerFlag8) {
    snipGapEnds(path);
    ClearAllJumpers(shove, path);
  }
  // The span points to locals of this function and has to be emptied before they go.
  guardedPaths = {};
  if (!viasFit || host::interrupted()) return Cleared::kNothing;
  return shove.failed ? Cleared::kOnlyVias : Cleared::kAll;
}

}  // namespace

std::span<const DbConn* const> shoveGuardedPaths() { return guardedPaths; }

std::deque<ShoveRetryRecord>& shoveRetryRecords() {
  static std::deque<ShoveRetryRecord> records;
  return records;
}

int ShovePath(DbConn* path) {
  if (path->cornerCount < 2) return 0;
  const auto* const bytes = reinterpret_cast<const char*>(path);
  // Clearing changes the path in place, and a retry needs it as it was.
  std::vector<char> asFound(bytes, bytes + connectionSize(path->cornerCount));

  const Cleared cleared = clearPath(*path);
  if (cleared == Cleared::kAll) {
    snipGapEnds(*path);
    replaceConnection(MzGoal.objIndex, path);
    return 1;
  }
  if (cleared == Cleared::kOnlyVias && !MzGoal.ripFail && !MzGoal.inHop) {
    // A retry that comes soon is due one via's cost later: with a path cost of 400 and a via cost
    // of 50, at 450.
    const bool soon = MzGoal.routeMode == kModeWholeBoard && MzGoal.pathCost < kDueWhenGivenUp;
    shoveRetryRecords().push_back(
        {soon ? MzGoal.pathCost + viaCost(0) : kDueWhenGivenUp, std::move(asFound)});
  }
  return 0;
}
