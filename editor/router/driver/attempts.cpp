/*
 * Routes one connection by repeated attempts. startConn prepares the span and sets the budget;
 * each oneAttempt then takes a kept path or grows a wave and traces one, and tries to install it,
 * until the connection is routed, the run is stopped or nothing is left to try. The functions hand
 * their work on through MzGoal, `curConn` and the `attempts` record, so startConn must have
 * succeeded before oneAttempt is called. heurAttempt is a way of its own that installs paths from
 * memArrayPath without a wave, and releaseConnection puts the connection back on the map and
 * clears the goal's index.
 */
#include "editor/router/driver/attempts.h"

#include <optional>
#include <utility>

#include "editor/base/host.h"
#include "editor/base/meanwhile.h"
#include "editor/clearances/clearances.h"
#include "editor/edits/connection_corners.h"
#include "editor/router/driver/kept_paths.h"
#include "editor/router/driver/latches.h"
#include "editor/router/driver/progress_picture.h"
#include "editor/router/fanout.h"
#include "editor/router/install.h"
#include "editor/router/maze/exits.h"
#include "editor/router/maze/maze.h"
#include "editor/router/maze/search.h"
#include "editor/router/router.h"
#include "editor/router/switches.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"

namespace {

constexpr int kAttemptsWhenLimited = 2;
constexpr int kMostRepeats = 20;  ///< of paths that were found just before
// What a pass's iterate percentage must exceed:
constexpr int kIterateForRetries = 15, kIterateForSecondChance = 25;

struct Attempts {
  // Counts the searches still allowed. oneAttempt takes one off at its start; repeated and kept
  // paths give it back.
  int budget = 0;
  bool forcesExits = false;
  int samePathRun = 0, samePathTotal = 0;
  DbConn prevPath{};
  Glance ghost;
};
Attempts attempts;

// The goal is stored along with the path, because InstallPath works from both and later attempts
// overwrite them.
struct TriedPath {
  DbConn path{};
  RouteGoal goal;
};
/// The first that would fit if a connection that it rips up might stay open.
std::optional<TriedPath> trade;

int iteratePercent() { return UrState.strategy.iterate[MzGoal.passIndex]; }

// The fast flag outranks a second chance, and both outrank the layer count. Otherwise 4 routing
// layers give deep shoving, 6 medium and 10 shallow, while whole-board mode stays deep on any
// number.
ShoveLevel chooseShoveLevel(bool secondChance) {
  if (passFlags() & kPassFast) return kShoveNone;
  if (secondChance) return kShoveSecondChance;
  const int layers = LevRoutingCount();
  if (layers <= 4 || MzGoal.routeMode == kModeWholeBoard) return kShoveDeep;
  return layers <= 8 ? kShoveMedium : kShoveShallow;
}

/// With `keepsTails` what is routed from either end stays, and the span is the gap between.
bool prepare(bool keepsTails) {
  MzGoal.ripBack = 1;
  const EditLevel whileLatched;
  AltGet(kKindConnection, MzGoal.connIndex, &curConn);
  // If the first gap starts at corner 3, the span becomes corners 3 to 4. The tails are latched
  // and written back before PrepConn runs, with ripBack at 0 meanwhile; startConn undoes both.
  if (keepsTails && hasGap(curConn)) {
    MzGoal.crn1Index = firstGap(curConn);
    MzGoal.crn2Index = MzGoal.crn1Index + 1;
    MzGoal.ripBack = 0;
    latchTails(curConn);
    if (hasTrack(curConn)) AltPut(kKindConnection, MzGoal.connIndex, MzGoal.objIndex, &curConn);
  }
  return PrepConn(&curConn);
}

void failOneCell2(Cell cell, int layer) {
  closeCells({cell, cell}, layer, cellCodes(kCellSeed, kCellTooTight));
}

/// The inner segments of a path that has come back.
void failPathCells() {
  const int last = lastCorner(curConn);
  // An end segment on layer 0 is no track, so the first real track lies one further in; that track
  // is left out at either end. With corners 0 to 5 and tracks throughout, only segment 2-3 is
  // closed; with open lines at both ends, segments 1-2, 2-3 and 3-4 are. A short path may have
  // none.
  const int first = curConn.corner[0].layer ? 2 : 1;
  const int end = curConn.corner[last - 1].layer ? last - 2 : last - 1;
  for (int i = first; i < end; ++i) {
    const Cell to = cellOf(placeOf(curConn.corner[i + 1]));
    for (Cell cell = cellOf(placeOf(curConn.corner[i]));;) {
      failOneCell2(cell, curConn.corner[i].layer);
      if (cell == to) break;
      // Moves at most two cells on each axis: (4,4) to (10,6) goes over (6,6) and (8,6). The clamp
      // shortens the last step, so the walk hits `to` exactly, which is its only way out.
      cell = {cell.x + std::clamp(to.x - cell.x, -2, 2), cell.y + std::clamp(to.y - cell.y, -2, 2)};
    }
  }
}

/// A path that failed without closing any cell, as in the stub at a pad, is found again. That costs
/// no attempt, but its cells and both its exits are closed; should it come all the same, harder
/// measures follow. Whether it is to be installed.
bool isWorthInstalling() {
  if (!ConnCmp(&curConn, &attempts.prevPath)) {
    attempts.samePathRun = 0;
    ConnCpy(&attempts.prevPath, &curConn);
    return true;
  }
  ++attempts.budget;
  ++attempts.samePathRun;
  // The first and second repeats in a row close cells, the third is let through to be installed
  // with loopPrevent on, and the fourth gives up. The total is not reset by a different path in
  // between, so paths that take turns end at the 21st repeat.
  if (++attempts.samePathTotal > kMostRepeats || attempts.samePathRun > 3) {
    OutStr(attempts.samePathRun > 3 ? "UrRoute: Infinite loop" : "UrRoute: Quasi infinite loop");
    MzGoal.pathCost = kGivenUp;
    return false;
  }
  if (attempts.samePathRun == 3) return true;
  failPathCells();
  closeExitsOf(curConn);
  MazeReset(0, 0);
  return false;
}

bool takeKeptPath() {
  // The pop comes last in the condition, so no kept path is taken from the store when retries are
  // not allowed. A percentage of 15 is not enough; 16 is.
  if (iteratePercent() <= kIterateForRetries || isOn(kRtNoRetries) || !UrState.hopEnabled ||
      !savedPathPop(&curConn))
    return false;
  if (DebugMode) ConnOut(&curConn, "UrRoute: starting RIP-FAIL", 1);
  MzGoal.hopCount = 0;
  ++attempts.budget;
  return true;
}

/// In the late sweeps a connection that finds no way may take the room of one that is complete: a
/// later pass often finds another way for that one.
bool mayTrade() {
  constexpr int kFirstSweepOfTrades = 4;
  return MzGoal.routeMode == kModeSweep && boardHeader().strategyEntry >= kFirstSweepOfTrades &&
         hasGap(*ConnGetPtr(MzGoal.connIndex));
}

// The trade is emptied before it is installed, so it gets one chance. If that fails, the goal of
// the current attempt is put back.
AttemptResult tradeOrGiveUp() {
  if (!trade) return kAttemptsUsedUp;
  const RouteGoal goal = std::exchange(MzGoal, trade->goal);
  ConnCpy(&curConn, &trade->path);
  trade.reset();
  MazeReset(0, 0);
  if (InstallPath(1)) return kRouted;
  MzGoal = goal;
  return host::interrupted() ? kStopRun : kAttemptsUsedUp;
}

AttemptResult install() {
  if (attempts.ghost.isDue()) showGhost(curConn);
  // The cost is saved because oneAttempt reads kGivenUp from it. When a kept path is tried after
  // the budget has run out, that mark must survive a failed installation, or the search would
  // start again.
  const int cost = MzGoal.pathCost;
  static TriedPath tried;
  // Copied before InstallPath, which works on both; only the first path that qualifies becomes the
  // trade.
  ConnCpy(&tried.path, &curConn);
  tried.goal = MzGoal;
  OutStr("oneAttempt: Before InstallPath");
  if (InstallPath()) return kRouted;
  if (host::interrupted()) return kStopRun;
  if (hasStoppedAtHop() && !trade && mayTrade()) trade = tried;
  MzGoal.pathCost = cost;
  MazeReset(0, 0);
  return kTryAgain;
}

bool heurInstall(bool noShove) {
  {
    // The path is first put in as it stands and checked. The level ends with these braces, after
    // MapAltUndo on failure, so InstallPath starts from the former state.
    EditLevel level;
    replaceConnection(MzGoal.objIndex, &curConn);
    if (CheckAlt(trialCheck(false), 0)) {
      keepInstallation(level);
      return true;
    }
    MapAltUndo();
  }
  return !noShove && InstallPath();
}

}  // namespace

bool startConn(bool secondChance) {
  OutStr(secondChance ? "startConn: secondChance" : "startConn: begin");
  if (!UrState.mapValid || MzGoal.objIndex == 0) return false;
  MazeReset(0, 1);
  const bool isAlone = MzGoal.routeMode == kModeOneConnection;
  int16_t& word = UrState.strategy.passFlags[MzGoal.passIndex];
  // `word` refers to the strategy itself, so the flag outlives this call. It is cleared at every
  // start and set only for a second chance, and installNearest depends on it.
  word &= ~kPassNearest;
  if (secondChance && !(word & kPassReduceVias)) word |= kPassNearest;

  const bool isReady = prepare(secondChance || isAlone);
  AltGet(kKindConnection, MzGoal.connIndex, &curConn);
  // The latches were needed only while the span was prepared. They come off before `isReady` is
  // looked at, so that a failed start leaves none behind.
  if (unlatch(curConn)) putLatest(kKindConnection, MzGoal.connIndex, &curConn);
  MzGoal.ripBack = 1;
  if (!isReady) return false;

  MzGoal.viaSeeding = UrState.strategy.viaCost[MzGoal.passIndex] < 100;
  MzGoal.hopCount = MzGoal.reconnecting = 0;
  MzGoal.shoveLevel = chooseShoveLevel(secondChance);
  if (word & kPassFast) MzGoal.limitAttempts = 1;
  UrObjConnFlagsClear(kEntryChanged);
  nearestReset();
  // With no corners in the previous path, the first one found for this connection does not count
  // as a repeat.
  attempts.samePathRun = attempts.samePathTotal = attempts.prevPath.cornerCount = 0;
  attempts.forcesExits = false;
  // A trade left over from the connection before must not be installed for this one.
  trade.reset();
  attempts.budget = MzGoal.iterateLimit;
  // A limit of 10 becomes 2, and a limit of 1 stays 1. The fast flag sets limitAttempts above, so
  // it has to come first.
  if (MzGoal.limitAttempts) attempts.budget = std::min(attempts.budget, kAttemptsWhenLimited);
  hideSpan(curConn);
  OutStr("startConn: end");
  return true;
}

AttemptResult oneAttempt() {
  if (!UrState.mapValid || MzGoal.objIndex == 0) return kStopRun;
  const Meanwhile<bool> fast(UrState.fastMode,
                             (passFlags() & kPassFast) && MzGoal.routeMode != kModeOneConnection);
  // A budget of 2 allows two searches, and the third call finds it below 0. Kept paths are still
  // tried then, before the trade or the end.
  if (--attempts.budget < 0) MzGoal.pathCost = kGivenUp;
  MzGoal.ripFail = takeKeptPath();
  if (MzGoal.ripFail) return install();
  if (DebugMode) ConnOut(&curConn, "UrRoute: retrying", 1);
  if (MzGoal.pathCost == kGivenUp) return tradeOrGiveUp();

  WaveReset();
  if (!seedEnds(attempts.forcesExits)) return tradeOrGiveUp();
  if (!mzExpand(kToTheEnd) || !PathFind(&curConn)) {
    if (hasCoveredExits() && !host::interrupted()) {  // a pad that tracks have walled in
      // The next attempt seeds the covered exits as well. It costs budget like any other, so this
      // cannot go on forever.
      attempts.forcesExits = true;
      MazeReset(0, 0);
      return kTryAgain;
    }
    // The caller is told to try again, but the next call does not search: it takes a kept path or
    // goes to tradeOrGiveUp.
    MzGoal.pathCost = kGivenUp;
    return host::interrupted() ? kStopRun : kTryAgain;
  }
  if (!isWorthInstalling()) return kTryAgain;
  const Meanwhile<bool> lastTry(UrState.loopPrevent, attempts.samePathRun == 3);
  return install();
}

bool passGivesSecondChance() {
  return MzGoal.routeMode != kModeOneConnection && MzGoal.routeMode != kModeSteering &&
         iteratePercent() > kIterateForSecondChance && !(passFlags() & kPassFast);
}

// Works only after a start with a second chance, which sets the flag in a pass that does not
// reduce vias.
bool installNearest() {
  if (!(passFlags() & kPassNearest)) return false;
  const Meanwhile<int> partial(MzGoal.nearestFlag, 1);
  return nearestRestore(&curConn) && InstallPath();
}

void giveUpConnection() {
  // These passes take up connections that may be routed already, so the stored route is mapped and
  // installed again. The result is not looked at, since the connection is released either way.
  if (passFlags() & (kPassCleanUp | kPassReduceVias)) {
    AltGet(kKindConnection, MzGoal.connIndex, &curConn);
    mapConnection(&curConn, MzGoal.objIndex);
    MzGoal.hopCount = 0;
    InstallPath();
  }
  releaseConnection();
}

void releaseConnection() {
  hideGhost();
  WaveReset();
  // With an index out of range only the ghost and the wave are cleared. The index is set to 0
  // last, because the steps before it need it.
  if (MzGoal.connIndex < 1 || MzGoal.connIndex > boardHeader().connectionCount) return;
  AltGet(kKindConnection, MzGoal.connIndex, &curConn);
  showSpan(curConn);
  mapConnection(&curConn, UrObjFindConn(MzGoal.connIndex));
  MzGoal.connIndex = 0;
}

bool heurAttempt() {
  MzGoal.crn1Index = MzGoal.hopCount = 0;
  MzGoal.crn2Index = 1;
  nearestReset();
  AltGet(kKindConnection, MzGoal.connIndex, &curConn);
  // With a limit of 1 or less nothing may be shoved, and just the first of the two path shapes is
  // tried.
  const bool noShove = MzGoal.iterateLimit <= 1;
  bool installed = false;
  if (MemClassify(noShove, &curConn)) {
    MazeReset(0, 1);
    if (PrepConn(&curConn))
      installed = (memArrayPath(1, &curConn) && heurInstall(noShove)) ||
                  (!noShove && memArrayPath(0, &curConn) && heurInstall(noShove));
  }
  OutStr(installed ? "heurAttempt:  installed" : "heurAttempt:  failed");
  if (installed) {
    ++MzGoal.attemptedCount;
    ++MzGoal.routedCount;
    UrObjConnFlagSet(MzGoal.objIndex, kEntryDone);
  }
  // Runs after a failure too, so the goal holds no connection afterwards and a caller that goes on
  // must set the index again.
  releaseConnection();
  return installed;
}
