// A hop: the path crosses a track of another net. That segment is ripped up before the path is
// installed, and the gap is routed again afterwards, by a wave that may not hop in its turn.
#include "editor/base/host.h"
#include "editor/router/maze/maze.h"
#include "editor/router/maze/search.h"
#include "editor/router/router.h"
#include "editor/router/shove/push.h"
#include "editor/router/shove/shove.h"

namespace {

constexpr int kTries = 24;
constexpr int kTriesWhenRestricted = 4;
// Reached only in the longer loop, since a restricted one ends after its fourth try.
constexpr int kTryThatUnlatches = 6;

// The state within the open edit, including segments already ripped there.
const DbConn& connectionOfHop(int entry) { return latestConn(UrObj(MzGoal.hopObj[entry]).id); }

void closeCellsUnder(const DbCrn& from, const DbCrn& to) {
  const Cell a = cellOf(placeOf(from)), b = cellOf(placeOf(to));
  const int dx = b.x - a.x, dy = b.y - a.y;
  // Only level, upright and diagonal runs of cells are closed. From (2, 3) to (5, 0) these are (2,
  // 3), (3, 2), (4, 1) and (5, 0); two ends in one cell close that cell.
  if (dx != 0 && dy != 0 && std::abs(dx) != std::abs(dy)) return;
  for (int k = 0; k <= std::max(std::abs(dx), std::abs(dy)); ++k) {
    const Cell cell{a.x + k * signOf(dx), a.y + k * signOf(dy)};
    closeCells({cell, cell}, from.layer, cellCodes(kCellTooTight));
  }
}

// Tells old gaps from those that the open edit made. Both ends must match in the same order, so a
// gap that has grown or moved counts as new.
bool hasSameGap(const DbConn& stored, const DbCrn* gap) {
  for (int i = 0; i < lastCorner(stored); ++i) {
    const DbCrn* const old = stored.corner + i;
    if (old->layer == 0 && placeOf(old[0]) == placeOf(gap[0]) && placeOf(old[1]) == placeOf(gap[1]))
      return true;
  }
  return false;
}

/// A gap along the window's edge, or beyond it, cannot be routed here.
bool isRippedOutsideMap(int id) {
  return std::ranges::any_of(segmentsOf(latestConn(id)), [&](const DbCrn& corner) {
    return corner.layer == 0 && !mzSegInMap(&corner) && !hasSameGap(*ConnGetPtr(id), &corner);
  });
}

/// The corners around all that the open edit has unrouted of a connection.
std::optional<std::pair<int, int>> hopSpan(int id) {
  const DbConn &ripped = latestConn(id), &stored = *ConnGetPtr(id);
  std::optional<std::pair<int, int>> span;
  for (int i = 0; i < lastCorner(ripped); ++i) {
    const DbCrn* const corner = ripped.corner + i;
    if (corner->layer != 0 || !mzSegInMap(placeOf(corner[0]), placeOf(corner[1]), 0)) continue;
    // The first new gap sets the start, each later one moves the end. New gaps at segments 3 and 6
    // give corners 3 to 7, with the copper between them included. Without a new gap the result is
    // empty.
    if (!hasSameGap(stored, corner)) span = {span ? span->first : i, i + 1};
  }
  return span;
}

/// Latches the goal's corners outside `first` to `last`, and frees the others.
void latchOutside(int first, int last) {
  DbConn route;
  ConnCpy(&route, &latestConn(MzGoal.connIndex));
  // Both bounds belong to the free span. Every flag is cleared first, so calling this again with
  // another span leaves nothing behind from the last one.
  for (int i = 0; i < route.cornerCount; ++i) {
    route.corner[i].flags &= ~kCornerLatched;
    if (i < first || i > last) route.corner[i].flags |= kCornerLatched;
  }
  AltPut(kKindConnection, MzGoal.connIndex, MzGoal.objIndex, &route);
}

void unlatch() { latchOutside(0, kMaxCorners); }

/// Whether the waves have met.
bool runWaves() {
  if (!seedExits()) {
    OutStr("HopAttempt: Unable to seed");
    return false;
  }
  // Running to the end is not enough: a path exists only when a meeting direction is set from both
  // sides.
  const bool met = mzExpand(kToTheEnd) && MzGoal.meetDir1 && MzGoal.meetDir2;
  if (!met) OutStr("HopAttempt: No more paths");
  return met;
}

bool routeGap(bool partial, bool restricted) {
  DbConn before;
  for (int attempt = 1; attempt <= (restricted ? kTriesWhenRestricted : kTries); ++attempt) {
    WaveReset();
    if (partial && attempt == kTryThatUnlatches) unlatch();
    // A wave that does not meet ends the loop, whatever tries are left.
    if (!runWaves()) break;
    if (PathFind(&curConn)) {
      if (isOn(kRtShowHops) && host::isWatched()) DrawConnGhost(1, &curConn);
      // The same path as last time would fail to be shoved again. Its exits are closed instead, to
      // drive the next wave elsewhere, and this uses up a try.
      if (attempt > 1 && ConnCmp(&before, &curConn)) {
        closeExitsOf(curConn);
        MazeResetAgain(0, 0);
        continue;
      }
      ConnCpy(&before, &curConn);
      // Whatever shoving moved is taken back at the end of this block unless the path went in, so
      // each try starts from the same copper.
      Trial trial;
      if (pathAttachEnds(&curConn) && ShovePath(&curConn)) {
        OutStr("HopAttempt: Success!");
        trial.keep();
        return true;
      }
      OutStr("HopAttempt: Unable to clear hop path");
    }
    if (host::interrupted()) break;
    MazeResetAgain(0, 0);
  }
  OutStr("hopAttempt: giving up");
  return false;
}

}  // namespace

// Opens one segment by setting its layer to 0 and leaves the corners in place, so that hopSpan can
// find the gap by comparing with the stored connection. Returns 0, with nothing changed, when the
// segment no longer exists, reaches out of the window, or may not be ripped because of the
// connection's flag or two held ends.
int hopRip(int entry) {
  DbConn route;
  ConnCpy(&route, &connectionOfHop(entry));
  const int segment = MzGoal.hopCrn[entry];
  if (DebugMode) OutFormat("hopRip: Ripping up object %d, crn %d", MzGoal.hopObj[entry], segment);
  if (segment >= lastCorner(route)) return 0;
  DbCrn* const corner = route.corner + segment;
  if (!isInside(placeOf(corner[0]), UrState.innerBox) ||
      !isInside(placeOf(corner[1]), UrState.innerBox))
    return 0;
  if ((route.flags & kConnNoRipUp) || (isHeld(corner[0]) && isHeld(corner[1]))) return 0;
  corner->layer = 0;
  replaceConnection(MzGoal.hopObj[entry], &route);
  return 1;
}

// Closes the cells under the crossed segment and its neighbours, so that later waves keep off
// them. Corner 4 closes segments 3 to 5, corner 0 only 0 and 1. It reads the stored route, not the
// one with the rip in it.
void hopFail(int entry) {
  const int id = UrObj(MzGoal.hopObj[entry]).id, corner = MzGoal.hopCrn[entry];
  if (DebugMode) OutFormat("hopFail: Marking crn %d of conn %d", corner, id);
  const DbConn& route = *ConnGetPtr(id);
  const uint32_t allowedLayers = NetGetPtr(route.net)->routeLayers;
  for (int i = std::max(corner - 1, 0); i <= corner + 1 && i < lastCorner(route); ++i) {
    const int layer = route.corner[i].layer;
    // Layers count from 1 and bits from 0: layer 3 is tested with bit 2.
    if (layer != 0 && (allowedLayers >> (layer - 1) & 1))
      closeCellsUnder(route.corner[i], route.corner[i + 1]);
  }
}

// Returns nonzero when the gap is routed or needs no routing: a plane net, or nothing newly
// unrouted. A gap that leaves the map gives 0 before any state is touched.
int HopAttempt(int entry, int partial) {
  if (!UrState.mapValid) ComErrVoid(53380);
  if (!UrState.hopEnabled) ComErrVoid(53381);
  const int index = MzGoal.hopObj[entry], id = UrObj(index).id;
  if (isPlaneNet(latestConn(id).net)) return 1;
  if (isRippedOutsideMap(id)) return 0;
  const auto span = hopSpan(id);
  if (!span) return 1;
  if (DebugMode) {
    OutFormat("hopPrep: Preparing to re-route object %d, firstCrn %d, lastCrn %d", index,
              span->first, span->second);
  }

  // The hop borrows the global goal for its own search. From here on there is no early return,
  // because the outer goal has to be put back at the end.
  const auto outerGoal = MzGoal;
  const bool restricted = partial && UrState.strategy.routeMode > 0;
  MzGoal.objIndex = int16_t(index);
  MzGoal.connIndex = int16_t(id);
  std::tie(MzGoal.crn1Index, MzGoal.crn2Index) = *span;
  MzGoal.ripBack = MzGoal.ripFail = 0;
  MzGoal.inHop = 1;
  MzGoal.viaSeeding = !restricted && UrState.strategy.viaCost[MzGoal.passIndex] < 100;
  if (restricted) latchOutside(span->first, span->second);

  MazeResetAgain(0, 1);
  const bool prepared = PrepConn(&curConn);
  // With kRtAlwaysRip a gap that found no route is accepted too, provided that the preparation
  // worked.
  const bool routed = prepared && (routeGap(partial, restricted) || isOn(kRtAlwaysRip));
  // Before the goal is restored, since unlatching finds its connection through MzGoal.
  if (partial) unlatch();
  if (!routed) mapConnection(&latestConn(id), index);  // all but the goal's span is in the map
  MzGoal = outerGoal;
  return routed;
}
