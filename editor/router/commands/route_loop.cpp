// The mode of every automatic run: pass by pass through the strategy, and in each pass through the
// ranked connections of the window.
#include <optional>
#include <set>
#include <utility>

#include "editor/base/host.h"
#include "editor/base/meanwhile.h"
#include "editor/base/settings_in_force.h"
#include "editor/checks/checks.h"
#include "editor/checks/trial.h"
#include "editor/clearances/board_index.h"
#include "editor/clearances/clearances.h"
#include "editor/edits/ripping.h"
#include "editor/router/commands/run.h"
#include "editor/router/driver/attempts.h"
#include "editor/router/driver/latches.h"
#include "editor/router/driver/needless_tracks.h"
#include "editor/router/driver/progress_picture.h"
#include "editor/router/driver/ranking.h"
#include "editor/router/maze/costs.h"
#include "editor/router/picking.h"
#include "editor/router/router.h"
#include "editor/router/router_commands.h"
#include "editor/router/strategy.h"
#include "editor/router/switches.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/menus/menus.h"
#include "editor/views/views.h"
#include "messages/router.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/last_edit.h"

namespace {

using texts::router::kTextNoPass;
using texts::router::kTextPrompt;

// The state that has to outlast a single call of routeLoop(), which does one step and then returns
// to the message loop.
struct Run {
  int lastPass = 0;       ///< that was begun, for repeating it
  bool newPass = false;   ///< its connections are not ranked yet
  bool mapFresh = false;  ///< nothing was installed since the window was mapped
  // Set when the present connection gets a fresh map for another try, and cleared when it is
  // finished, so each gets at most one.
  bool inSecondChance = false;
  Glance status;
  std::optional<FollowedIds> open;  ///< the connections that had a gap before it
};
Run run;

/// One that is routed alone is tidied with its neighbours, but not where a part of it is locked.
bool isTidiedAtTheEnd(int id) {
  const auto isLocked = [](const DbCrn& corner) { return (corner.flags & kCornerLocked) != 0; };
  return MzGoal.routeMode != kModeOneConnection ||
         (id == MzGoal.connIndex && std::ranges::any_of(cornersOf(*ConnGetPtr(id)), isLocked));
}

void noteOpen() {
  // Replaces any list from an earlier run. It must be filled before the first pass, since a listed
  // connection without a gap at the end is taken as routed by this run.
  run.open.emplace(kKindConnection);
  for (int id = 1; id <= boardHeader().connectionCount; ++id)
    if (hasGap(*ConnGetPtr(id)) && isTidiedAtTheEnd(id)) run.open->ids.push_back(id);
}

void beginMode() {
  UClearKeyStates();
  if (MzGoal.routeMode != kModeOneConnection) {
    // Comes before noteOpen() because saving for Undo may renumber the board, and ids noted
    // earlier could then point at other connections.
    keepBoardForUndo();
    noteBoardBeforeRun();
  }
  noteOpen();
  startRunClock();
  MzGoal.attemptedCount = MzGoal.routedCount = 0;
  run.inSecondChance = false;
  UrState.mapPinned = MzGoal.routeMode != kModeOneConnection;
  // From here on commands go to routeChoice() and the idle steps to routeLoop(), until endRun()
  // empties Mode.
  Mode = {routeChoice, routeLoop, kTextPrompt};
}

void beginPass(int pass) {
  PrepCost(pass);
  run.lastPass = pass;
  // Makes the next step rank the connections instead of following a chain of entries that belongs
  // to the pass before.
  run.newPass = true;
  MzGoal.nextObjIndex = MzGoal.connIndex = 0;
  MzGoal.ripBack = 1;
}

bool isTakenNow(int word) {
  constexpr int kActions = kPassHeuristic | kPassMaze | kPassCleanUp | kPassCheckAndRip |
                           kPassCheckAll | kPassReduceVias;
  // A run over the whole board takes only passes with the maze; its steps know no clean-up or
  // check.
  const int needed = MzGoal.routeMode == kModeWholeBoard ? kPassMaze : kActions;
  // True when the word holds no action beyond the heuristic and the maze. A pass with maze and
  // clean-up together is not one of these, and so is taken even if no connection is open.
  const bool onlyFillsGaps = !(word & kActions & ~(kPassHeuristic | kPassMaze));
  if (onlyFillsGaps && MzGoal.routeMode == kModeSweep && unroutedCount() == 0) return false;
  return isDue(word) && !(word & kPassFanout) && (word & needed);
}

/// The first after that one which this run has to do; 0 when there is none.
int passAfter(int pass) {
  // Counts up before testing, so passAfter(0) looks at pass 1 first and 0 stays free to mean that
  // none was found.
  while (++pass <= kLastPass)
    if (isTakenNow(UrState.strategy.passFlags[pass])) return pass;
  return 0;
}

bool mapAnew() {
  // Only a result of 1 makes the map valid. mapFresh is set even on failure, so it says nothing
  // about validity and mapValid has to be asked.
  UrState.mapValid = MapAll() == 1;
  run.mapFresh = true;
  return UrState.mapValid;
}

bool nextPass() {
  OutFormat("nextPass: completed pass %d", MzGoal.passIndex);
  const int pass = passAfter(MzGoal.passIndex);
  if (pass == 0) return false;
  beginPass(pass);
  // Maps again only if something was installed since the last mapping. False can mean a failed map
  // as well as no further pass, and in the first case the pass has already been begun.
  return run.mapFresh || mapAnew();
}

// ---------------------------------------------------------------- clean-up

/// Fan-outs have been kept for the tracks that lead on from them. Where those are laid, their vias
/// may be shared like any others.
template <class Which>
void releaseRoutedFanouts(Which isMeant) {
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    // A connection that still has a gap keeps its latches, because the track leading on from its
    // fan-out is yet to come.
    if (hasGap(*ConnGetPtr(id)) || !isMeant(id)) continue;
    Route route(*ConnGetPtr(id));
    // The route is a copy and is stored only if unlatch() changed it.
    if (unlatch(route)) ConnPut(id, &route);
  }
}

template <class Clean>
void cleanUpBy(Clean clean) {
  // These settings hold only while clean() runs: the usual steps, the spacing rules alone, and the
  // flag for quiet work.
  const Meanwhile<int> steps(cleanUpInForce, kUsualCleanUp), rules(drcRulesInForce, kDrcSpacing);
  const Meanwhile<uint8_t> quiet(Flags['b' - 'a'], 1);
  // With Mode empty, events that arrive during the work cannot enter routeLoop() or routeChoice()
  // and step the run from within itself.
  const Meanwhile<ModeSlots> undisturbed(Mode, {});
  // The clean-up may use the goal for its own ends. The copy is put back, so the run finds its
  // pass, mode and counters as they were.
  const RouteGoal goal = MzGoal;
  // The display list is given up before tracks are changed, so a caller that goes on routing must
  // validate it again, as cleanUp() does.
  UrObjInvalidate();
  clean();
  MzGoal = goal;
}

void cleanUp() {
  releaseRoutedFanouts([](int) { return true; });
  cleanUpBy(dfmCleanupAll);
  // If the list cannot be rebuilt, mapFresh becomes false and the next pass maps anew.
  run.mapFresh = UrObjValidate(0);
}

/// Whether a via of the connection is too near to another one of its net, or of itself.
bool crowdsItsNet(int id, const CheckScope& board) {
  const DbConn& route = *ConnGetPtr(id);
  std::vector<Violation> found;
  // Checks the connection from its first corner to its last and collects the violations in a list.
  CheckConnSpanEx({.scope = board, .mode = kCheckReport, .list = &found}, id, &route, 0,
                  lastCorner(route), 0, 1);
  return std::ranges::any_of(found, [&](const Violation& violation) {
    const Party& other = violation.second;
    // Conflicts with other nets, or with anything but a connection, do not count here.
    return other.kind == kKindConnection && ConnGetPtr(other.id)->net == route.net;
  });
}

/// Of those that this run has routed.
std::set<int> crowdedConnections() {
  const IndexedBoard board;
  std::set<int> crowded;
  // Ids that have become 0 and connections that are still open are passed over.
  for (const int id : run.open->ids)
    if (id != 0 && !hasGap(*ConnGetPtr(id)) && crowdsItsNet(id, board)) crowded.insert(id);
  return crowded;
}

/// A batch has a pass that cleans up the whole board. Whether there was anything to do.
bool cleanUpCrowded() {
  if (!run.open) return false;
  bool isAny = false;
  cleanUpBy([&] {
    // Looked up inside the wrapper, so that the check runs with the spacing rules in force. The
    // set is complete before the first route is changed.
    const std::set<int> crowded = crowdedConnections();
    isAny = !crowded.empty();
    if (!isAny) return;
    // Latches go first, as the clean-up can share these vias only once they are released.
    releaseRoutedFanouts([&](int id) { return crowded.contains(id); });
    cleanUpOnly(crowded);
  });
  // The list serves once. A second call without a new run returns false at the start.
  run.open.reset();
  return isAny;
}

// ---------------------------------------------------------------- the end

void endRun() {
  OutStr("routeChoice: LET-GO");
  releaseConnection();
  if (UrState.mapReady) PrepCost(0);
  if (UrObjValid) UrObjConnFlagsClear(kEntryUnselected);
  // Mode is emptied before the tidying and the messages below, so no further step of the run can
  // begin in the meantime.
  Mode = {};
  UrState.mapPinned = false;
  const int mode = MzGoal.routeMode;
  if (mode == kModeOneConnection && routerSwitches.testOptions) logTestOptions();
  // Three endings: a batch is stopped so that it can be resumed, an area or window is tidied and
  // offered for Undo as a whole, and a single connection is tidied as part of its own edit.
  if (isBatchRunning()) {
    stopBatch();
  } else if (mode != kModeOneConnection) {
    takeNeedlessTracks();
    if (cleanUpCrowded()) takeNeedlessTracks();  // the pours are filled anew
    host::redraw();
    giveWindowBack();
    // Has to follow the last change of the run, or a later one would fall outside the Undo.
    offerUndoOfRun();
    if (mode == kModeWindow && !hasSwitch('w')) showStatistics();
  } else if (run.open && !run.open->ids.empty()) {
    // Joined to the edit that routed the connection, so that one Undo takes back both.
    joinLastEdit([] {
      if (cleanUpCrowded()) host::redraw();
    });
  }
  // Cleared only now, because the statistics above still read routedCount.
  MzGoal.pathCost = MzGoal.attemptedCount = MzGoal.routedCount = MzGoal.remainingCount = 0;
  MzGoal.connIndex = MzGoal.objIndex = 0;
  UMenuInvalidate();
  USetCursor(kCursorIdle);
  UStatusSetPrefix("");
  UiUpdateStatus();  // to what the tool waits for
}

// ---------------------------------------------------------------- with a connection

void finishConnection(bool routed) {
  OutStr("routeLoop: completed conn");
  ++MzGoal.attemptedCount;
  // Adds 1 or 0. remainingCount is left alone here: the step that chose the connection has already
  // lowered it.
  MzGoal.routedCount += routed;
  run.mapFresh = run.inSecondChance = false;
  if (routed) UMenuSetState(cmd::kUndo, kMenuEnabled);
  WaveReset();
  // With 0 here, the next call of routeLoop() picks another connection instead of attempting this
  // one again.
  MzGoal.connIndex = 0;
}

void attemptConnection() {
  const AttemptResult result = oneAttempt();
  if (result == kStopRun) return endRun();
  if (result == kRouted) return finishConnection(true);
  // connIndex stays set, so the next idle step continues with the same connection.
  if (result == kTryAgain) return;
  // The exchange runs only in passes that give a second chance. It returns false the first time
  // and true after that, so the map is renewed once and the next failure goes on below.
  if (passGivesSecondChance() && !std::exchange(run.inSecondChance, true)) {
    WaveReset();
    if (mapAnew() && startConn(true)) return;
  }
  // The last resort installs the nearest result found, which counts as routed. Without a valid map
  // that is not tried, and the connection is given up.
  const bool routed = UrState.mapValid && installNearest();
  if (!routed) giveUpConnection();
  finishConnection(routed);
}

void beginConnection() {
  if (passFlags() & kPassHeuristic && MzGoal.routeMode != kModeWholeBoard) {
    // False leaves mapFresh as it is, since nothing new has to be mapped. After a success the map
    // no longer matches the board.
    if (!heurAttempt()) return;
    run.mapFresh = false;
    UMenuSetState(cmd::kUndo, kMenuEnabled);
  } else if (!startConn()) {
    // A connection that cannot be started is dropped, so that the run moves on.
    MzGoal.connIndex = 0;
  }
}

// ---------------------------------------------------------------- between connections

void checkAndRip() {
  EditLevel level;
  CheckConns({routingWindow}, 1);
  host::showEdit();
  host::tellOtherWindows();
  level.keep();
  // The check may have ripped tracks, so the next pass must not rely on the present map.
  run.mapFresh = false;
}

/// One step of the pass. False when it is over.
bool stepPass() {
  // Checks and clean-up finish in one step and return false. A routing pass returns true for each
  // step: with three ranked connections, the first call ranks, the next three take one each, and
  // the fifth returns false.
  if (passFlags() & kPassCheckAndRip) {
    checkAndRip();
  } else if (passFlags() & kPassCheckAll) {
    CheckAllObjects({.scope = routingWindow,
                     .mode = kCheckReport,
                     .rules = kDrcSpacing,
                     .reportsAll = isOn(kRtReportAll) != 0});
  } else if (passFlags() & kPassCleanUp) {
    cleanUp();
  } else if (run.newPass || MzGoal.nextObjIndex != 0) {
    RouteFindNext();
    // RouteFindNext() has only ranked this time. The first connection is taken in the next step.
    if (MzGoal.connIndex == 0) return true;
    --MzGoal.remainingCount;
    beginConnection();
    return true;
  }
  return false;
}

void stepWholeBoard() {
  // Lowered before the test: 1 becomes 0 and still searches, while 0 becomes -1 and ends the
  // round. If pours were cut off by then, the count is taken again and another round follows.
  if (--MzGoal.remainingCount >= 0) findNextUnrouted();
  if (MzGoal.connIndex == 0) {
    if (cutOffFromPours().empty()) return nextSweep();
    MzGoal.remainingCount = unroutedCount();
    return;
  }
  routeViewConn();
  beginConnection();
}

/// All passes once more, for those connections alone. False when the window holds none.
bool routeWhatWasCutOff() {
  std::vector<int> entries;
  for (const int id : cutOffFromPours())
    if (const int entry = UrObjFindConn(id)) entries.push_back(entry);
  if (entries.empty()) return false;
  UrObjConnFlagsSet(kEntryUnselected);
  for (const int entry : entries) UrObjFlagsClear(entry, kEntryUnselected);
  // Back to 0, so that nextPass() starts with the first pass that is due.
  MzGoal.passIndex = 0;
  return nextPass();
}

void stepWindow() {
  if (!UrState.mapValid)
    LogStr("Skipped window due to overload");
  else if (stepPass() || (UrState.mapValid && nextPass()))
    return;
  // Escape must not lead on to another window; routeLoop() ends the run right after this returns.
  if (host::interrupted()) return;
  if (UrObjValid && routeWhatWasCutOff()) return;
  if (MzGoal.routeMode == kModeSweep) return moveToNextWindow();
  if (hasSwitch('w')) {
    showStatistics();
    postToFrame(cmd::kExit);
  }
  endRun();
}

/// Whatever has taken the list away has also taken the ranking: the pass begins again.
void regainMap() {
  // The choice of a selection lies in the marks of the lost list, and a single connection has lost
  // its start. Neither can be rebuilt, so the run ends.
  if (MzGoal.routeMode == kModeSelection || MzGoal.routeMode == kModeOneConnection) return endRun();
  releaseConnection();
  run.inSecondChance = false;
  run.newPass = true;
  run.mapFresh = UrObjValidate(0);
}

}  // namespace

bool hasPassToTake() { return passAfter(0) != 0; }

bool beginWindow() {
  MzGoal.passIndex = 0;
  // Set before nextPass() so that the window which UrObjValidate() has just mapped is not mapped a
  // second time.
  run.mapFresh = true;
  return UrObjValidate(0) && nextPass();
}

bool routeStart() {
  startRunClock();  // also a sweep with nothing to do has its statistics
  MzGoal.attemptedCount = MzGoal.routedCount = 0;
  // Tested before beginMode(), so that a refusal leaves Mode and the kept Undo untouched.
  if (!hasPassToTake()) {
    if (!isBatchRunning()) UMessage(LangStr(kTextNoPass));
    return false;
  }
  beginMode();
  MzGoal.connIndex = 0;
  MzGoal.limitAttempts = isOn(kRtLimitAttempts);
  // A window that cannot be mapped still gets its first pass. The loop then runs, and stepWindow()
  // logs the window as skipped and moves on or ends.
  if (!beginWindow()) beginPass(passAfter(0));
  return true;
}

bool routeRestartPass() {
  // lastPass is 0 until a pass has begun. The strategy may have changed since, so the pass must
  // also still be enabled.
  if (run.lastPass == 0 || !(UrState.strategy.passFlags[run.lastPass] & kPassEnabled)) {
    UMessage(LangStr(kTextNoPass));
    return false;
  }
  beginMode();
  MzGoal.limitAttempts = isOn(kRtLimitAttempts);
  beginPass(run.lastPass);
  return true;
}

void RouteFindNext() {
  if (MzGoal.nextObjIndex != 0) {
    MzGoal.objIndex = MzGoal.nextObjIndex;
    const UrObjEntry& entry = UrObj(MzGoal.objIndex);
    if (entry.kind != kConnectionEntry) ComErrInt(53597, MzGoal.objIndex);
    MzGoal.connIndex = entry.id;
    // The ranked entries form a chain through sub; 0 ends it, and with it the pass.
    MzGoal.nextObjIndex = entry.sub;
    return;
  }
  OutStr("RouteFindNext: new pass");
  EditLevel level;
  // Reached when no entry is waiting. It leaves connIndex at 0, which tells stepPass() that no
  // connection was chosen yet.
  RankRoutes();
  if (AltGetMax() > 0) {
    host::showEdit();
    host::tellOtherWindows();
  }
  level.keep();
  run.newPass = false;
}

void routeLoop() {
  if (!host::interrupted()) {
    if (run.status.isDue()) UiUpdateStatus();
    if (MzGoal.connIndex == 0 && DebugMode && isOn(kRtRestartLog)) OutReset();
    if (!UrObjValid && MzGoal.routeMode != kModeWholeBoard) regainMap();
    // regainMap() may have ended the run and emptied Mode. Going on would step a run that no
    // longer exists.
    if (Mode.busy != routeLoop) return;
    // A connection under way comes first. Only between connections does the mode decide what is
    // next.
    if (MzGoal.connIndex != 0)
      attemptConnection();
    else if (MzGoal.routeMode == kModeOneConnection)
      endRun();
    else if (MzGoal.routeMode == kModeWholeBoard)
      stepWholeBoard();
    else
      stepWindow();
  }
  // The message loop forgets Escape as soon as anything else happens.
  if (Mode.choice == routeChoice && host::interrupted()) endRun();
}

int routeChoice(int command) {
  switch (command) {
    case IDM_MOUSE_MOVE:
      USetCursor(kCursorIdle);
      UiUpdateStatus();
      return 0;
    case IDM_RELEASE:
      hideGhost();
      return 1;
    case IDM_DEALLOC:  // the view is rebuilt; the router keeps what it has
      ViewGraphicsClose();
      return 1;
    case IDM_ALLOC:
      return DrawInit();
    case IDM_EXPOSE:
    case IDM_SELECT:  // no tool may edit under the router's hands
    case IDM_END_DRAG:
      return 1;
    case IDM_CONTEXT_MENU:
      UMenuBeginPopup();
      UMenuAddPopupItem(cmd::kStopRouting);
      UMenuTrackPopup();
      return 1;
    case IDM_LET_GO:
    case cmd::kStopRouting:
      endRun();
      return 1;
    // Ends the run and still returns 0, so that the command goes on to the ordinary Undo, which
    // then finds the run offered as a whole.
    case cmd::kUndo:
      endRun();
      return 0;
    default:
      return 0;
  }
}

void routeOneConn() {
  // The caller must have set both the connection and its entry in the display list.
  if (MzGoal.connIndex == 0) ComErrInt(53589, 0);
  if (MzGoal.objIndex == 0) ComErrInt(53592, 0);
  const BusyCursor busy;
  UClearKeyStates();
  WaveReset();
  MzGoal.routeMode = kModeOneConnection;
  MzGoal.remainingCount = MzGoal.hopCount = 0;
  MzGoal.limitAttempts = 1;
  run.mapFresh = false;
  if (MzGoal.passIndex != 0) PrepCost(0);

  // The heuristic finishes within this call, so no mode is begun.
  if (passFlags() & kPassHeuristic) return void(heurAttempt());
  if (passFlags() & kPassCheckAndRip) {
    // Marks all others as left out, so that the check deals with this entry alone; afterwards
    // every mark is lifted.
    UrObjConnFlagsSet(kEntryUnselected);
    UrObjFlagsClear(MzGoal.objIndex, kEntryUnselected);
    checkAndRip();
    UrObjConnFlagsClear(kEntryUnselected);
    MzGoal.connIndex = 0;
    return;
  }
  AltGet(kKindConnection, MzGoal.connIndex, &curConn);
  // Latches the corners before the first one to be routed: with crn1Index = 3 these are 0 to 2.
  // The result is stored only from crn1Index 2 upwards.
  latchCorners(curConn, 0, MzGoal.crn1Index - 1);
  if (MzGoal.crn1Index > 1) putLatest(kKindConnection, MzGoal.connIndex, &curConn);
  // The mode begins only after a successful start, while the connection still has its gap for
  // noteOpen().
  if (startConn())
    beginMode();
  else
    MzGoal.connIndex = 0;
}
