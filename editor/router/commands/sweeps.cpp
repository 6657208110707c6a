// A batch: the sweeps of the strategy, one after the other, each window by window over the board.
//
// All that tells how far it has come is kept in the board (the header's windows, the directions and
// done passes of the strategy), so a batch that was stopped, or whose board was saved, can go on.
// While it runs the map lies where the batch puts it, whatever the view shows: a person may zoom,
// and the result does not depend on a screen.

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "editor/base/host.h"
#include "editor/checks/checks.h"
#include "editor/pour/pour.h"
#include "editor/router/commands/run.h"
#include "editor/router/driver/needless_tracks.h"
#include "editor/router/router.h"
#include "editor/router/router_commands.h"
#include "editor/router/strategy.h"
#include "editor/routing/routing.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/files/board_file.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/views.h"
#include "messages/base.h"
#include "messages/router.h"
#include "platform/own_files.h"
#include "platform/windows.h"
#include "zibdb.h"
#include "zibdb/backups.h"
#include "zibdb/file_fault.h"
#include "zibdb/message_format.h"

namespace {

using namespace texts::router;
using texts::shared::kNoBoard;

/// The board carries the person's own grid, as files must.
class AsInFiles {
 public:
  AsInFiles() { checkEnvironment(); }
  ~AsInFiles() { restoreEnvironment(); }
  AsInFiles(const AsInFiles&) = delete;
  AsInFiles& operator=(const AsInFiles&) = delete;
};

struct View {
  Point centre;
  int width = 0, height = 0;
};

struct Batch {
  bool isRunning = false;
  bool mayRepeat = false;  ///< it has begun with the first of the sweeps, or with all of them done
  bool hasMovedView = false;
  View view;  ///< as the person had it
  int routedAtBackup = 0;
  std::string backup = {};  ///< the stamp of the one that it has made
  int unroutedBefore = 0;
  RunClock::time_point start;
};
Batch batch;

/// No boxes are shown, and questions answer themselves. What only touches is joined for a person,
/// and not for a batch.
void setBatchSwitch(bool on) {
  Flags['b' - 'a'] = on;
  if (!on) GeoSubnetsConsolidate();
}

bool hasPassWith(bool (*isWanted)(int word)) {
  return std::ranges::any_of(std::span(UrState.strategy.passFlags).subspan(1), isWanted);
}

/// Makes the first entry current for which that holds; false, with entry 0, when there is none.
bool selectFirstSweep(bool (*qualifies)()) {
  for (int entry = 1; entry <= kLastSweep; ++entry) {
    selectStrategy(entry);
    if (qualifies()) return true;
  }
  selectStrategy(0);
  return false;
}

/// The current entry stays so.
bool anySweep(bool (*qualifies)()) {
  const int current = boardHeader().strategyEntry;
  const bool found = selectFirstSweep(qualifies);
  selectStrategy(current);
  return found;
}

bool sweepHasWork() { return hasPassWith(isDue); }
bool sweepIsOn() {
  return hasPassWith([](int word) { return (word & kPassEnabled) != 0; });
}

bool isWholeBoardSweep() { return UrState.strategy.startDirection[0] == kSweepWholeBoard; }

// ---------------------------------------------------------------- windows

bool mapHoldsBoard() {
  const dbView& board = boardHeader();
  return isInside({board.xMin, board.yMin}, UrState.innerBox) &&
         isInside({board.xMax, board.yMax}, UrState.innerBox);
}

/// The view follows, unless there is only this one window.
void moveMapTo(Point centre) {
  UrObjInvalidate();
  placeMap(centre);
  if (!host::isWatched() || mapHoldsBoard()) return;
  const Extents& map = UrState.mapBox;
  ZoomToKeepCursor(centre.x, centre.y, map.xMax - map.xMin, map.yMax - map.yMin);
  batch.hasMovedView = true;
}

Point currentWindow() { return {boardHeader().currentWindowX, boardHeader().currentWindowY}; }

bool canGoOn() {
  const auto& [first, second] = UrState.strategy.currentDirection;
  const bool fits = isVertical(UrState.strategy.startDirection[0])
                        ? isVertical(first) && isHorizontal(second)
                        : isHorizontal(first) && isVertical(second);
  const dbView& header = boardHeader();
  return header.lastSweep == header.strategyEntry && header.currentWindowX != kNoCoordinate &&
         (fits || isWholeBoardSweep());
}

void rewindSweep() {
  changeHeader([](dbView& header) {
    header.lastSweep = header.strategyEntry;
    header.currentWindowX = header.firstWindowX;
    header.currentWindowY = header.firstWindowY;
  });
  std::ranges::copy(UrState.strategy.startDirection, UrState.strategy.currentDirection);
  writeStrategy();
}

/// A batch begins in the middle of the view, or of the connections when the view is beside them.
void autoBoard() {
  OutStr("autoBoard: Initiating AUTO BOARD");
  DbCalcMinMax();
  const Extents area = areaToRoute();
  changeHeader([&](dbView& header) {
    Point centre{header.viewCentreX, header.viewCentreY};
    if (!isInside(centre, area))
      centre = {middle(area.xMin, area.xMax), middle(area.yMin, area.yMax)};
    header.lastSweep = 0;
    header.firstWindowX = header.currentWindowX = centre.x;
    header.firstWindowY = header.currentWindowY = centre.y;
  });
}

// ---------------------------------------------------------------- beginning and end

void complain(const std::string& text) {
  LogStr(text.c_str());
  UMessage(text.c_str());
}

/// The file tells nothing of the screen that the batch ran on, nor of how long it took.
bool saveResult() {
  const AsInFiles plain;
  changeHeader([](dbView& header) {
    header.viewLeft = clamped(int64_t{header.viewCentreX} - header.viewWidth / 2);
    header.viewRight = clamped(int64_t{header.viewLeft} + header.viewWidth);
    header.viewBottom = clamped(int64_t{header.viewCentreY} - header.viewHeight / 2);
    header.viewTop = clamped(int64_t{header.viewBottom} + header.viewHeight);
    header.activeMilliseconds = 0;
  });
  if (!*SaveFilename) std::strcpy(SaveFilename, LoadFilename);
  if (saveUnasked(SaveFilename)) return true;
  complain(withFileFault(messageText(kTextNotSaved, SaveFilename)));
  return false;
}

void beginBatch() {
  const dbView& header = boardHeader();
  batch = {.isRunning = true,
           .mayRepeat = !anySweep(sweepHasWork) || (selectFirstSweep(sweepIsOn) && sweepHasWork()),
           .view = {{header.viewCentreX, header.viewCentreY}, header.viewWidth, header.viewHeight},
           .unroutedBefore = unroutedCount(),
           .start = RunClock::now()};
  UrState.mapPinned = true;
  setBatchSwitch(true);
}

void leaveBatch() {
  Mode = {};
  UrState.mapPinned = batch.isRunning = false;
  UrState.windowDivisor = 1;
  selectStrategy(0);
  const View& view = batch.view;
  if (batch.hasMovedView) ZoomToKeepCursor(view.centre.x, view.centre.y, view.width, view.height);
  takeNeedlessTracks();
  giveWindowBack();
  WinRedrawAll();
  offerUndoOfRun();
}

/// With switch k the program ends here, and with w after a success or where nobody could go on.
/// Else questions are asked again.
void conclude(bool succeeded) {
  const bool ends = hasSwitch('k') || (hasSwitch('w') && (succeeded || !platform::hasDisplay()));
  if (!ends) return setBatchSwitch(false);
  if (!succeeded) exitStatus = EXIT_FAILURE;
  changeHeader([](dbView& header) {
    header.modified = 0;  // or the exit would save again, over the board that was routed
  });
  postToFrame(cmd::kExit);
}

void finishBatch() {
  OutStr("autoResume: Completed batch mode");
  leaveBatch();
  const bool isKept = !hasSwitch('k') || saveResult();
  conclude(isKept);
  if (!isKept) return;
  const std::string result = stateOfBoard();
  if (hasSwitch('b')) {
    std::printf("%s\n", result.c_str());
    std::fflush(stdout);  // the program may end without it
    return;
  }
  UStatusTextHold(result.c_str());
  std::string text = result + "\n\n" + LangStr(kTextAllSweepsDone);
  const Left left = countLeft();
  const bool hasGained = unroutedCount() < batch.unroutedBefore;
  if (left.toSweeps > 0)
    text += std::string(" ") + LangStr(hasGained ? kTextSweepsAgain : kTextNothingGained);
  if (left.toFanOut > 0) text += std::string(" ") + LangStr(kTextFanOutAgain);
  UMessage((text + remarkOnShorts()).c_str());
}

bool takeUpSweep() {
  if (!UrAlloc()) {
    leaveBatch();
    endBatchEarly(kTextNoMap);
    return false;
  }
  moveMapTo(currentWindow());
  return true;
}

void startSweepRun() {
  UStatusTextHold(messageText(kTextSweepStarts, int{boardHeader().strategyEntry}).c_str());
  MzGoal.routeMode = isWholeBoardSweep() ? kModeWholeBoard : kModeSweep;
  UrState.lastUnrouted = 0;
  if (!routeStart()) return nextSweep();
  if (isWholeBoardSweep()) MzGoal.remainingCount = unroutedCount();
}

/// What is left after the last sweep gets all of them once more, between routes that have moved
/// meanwhile.
bool repeatSweeps() {
  if (!std::exchange(batch.mayRepeat, false)) return false;
  selectFirstSweep(sweepIsOn);
  noteBoardBeforeRun();  // or what nobody has filled yet would seem to join nothing
  if (countLeft().toSweeps == 0) return false;
  for (int entry = 1; entry <= kLastSweep; ++entry) {
    selectStrategy(entry);
    for (int16_t& word : UrState.strategy.passFlags)
      if (!(word & kPassFanout)) word &= ~kPassDone;
    writeStrategy();
  }
  changeHeader([](dbView& header) { header.lastSweep = 0; });
  return selectFirstSweep(sweepHasWork);
}

void autoResume() {
  if (!selectFirstSweep(sweepHasWork) && !repeatSweeps()) return finishBatch();
  const int sweep = boardHeader().strategyEntry;
  OutFormat(canGoOn() ? "autoResume: Resuming sweep %d" : "autoResume: Starting sweep %d", sweep);
  if (!canGoOn()) rewindSweep();
  if (takeUpSweep()) startSweepRun();
}

/// The next window that holds any; false after the last.
bool moveToConnections() {
  while (nextWindow())
    if (hasConnections(currentWindow()) || host::interrupted()) return true;
  return false;
}

/// The next backup replaces it, and so never one of the person's.
void backUpBatch() {
  const std::string newest = backupName(1);
  const bool isOwn = !batch.backup.empty() && platform::fileStamp(newest) == batch.backup;
  if (backUp(isOwn)) batch.backup = platform::fileStamp(newest);
}

void resumeAtIdle() { host::interrupted() ? void(routeChoice(IDM_LET_GO)) : autoResume(); }

}  // namespace

bool isBatchRunning() { return batch.isRunning; }

bool hasSweepSwitchedOn() { return anySweep(sweepIsOn); }

void refuseBatch(int text) {
  complain(LangStr(text));
  if (hasSwitch('b')) conclude(false);
}

void endBatchEarly(int text) {
  if (hasSwitch('k')) saveResult();
  refuseBatch(text);
}

void stopBatch() {
  const bool isUnattended = hasSwitch('k');
  leaveBatch();
  if (isUnattended) return endBatchEarly(kTextStopped);
  setBatchSwitch(false);
  if (MzGoal.routeMode != kModeSweep || hasSwitch('w')) return;
  startRunClock(batch.start);  // the person has stopped all of it, not just the last sweep
  MzGoal.routedCount = std::max(0, batch.unroutedBefore - unroutedCount());
  showStatistics();
}

void moveToNextWindow() {
  MzGoal.connIndex = 0;
  const bool isOverfull = !UrObjValid;  // nothing was routed in it
  if (isOverfull && halveWindows())
    rewindSweep();
  else if (!hasPassToTake() || !moveToConnections())
    return nextSweep();
  // Where nobody works there is only the result to lose, and backups push out the person's.
  if (!hasSwitch('k') && boardHeader().modified &&
      MzGoal.routedCount != std::exchange(batch.routedAtBackup, MzGoal.routedCount))
    backUpBatch();
  moveMapTo(currentWindow());
  if (!host::interrupted() && beginWindow() && host::isWatched()) DrawRouteWindowBox(1);
}

void nextSweep() {
  const int sweep = boardHeader().strategyEntry;
  OutFormat("nextSweep: completed Sweep %d", sweep);
  showStatistics();
  readStrategy();
  for (int16_t& word : std::span(UrState.strategy.passFlags).subspan(1))
    if (word & kPassEnabled) word |= kPassDone;
  writeStrategy();
  if (boardHeader().saveEachSweep) {
    const std::string name = "SWEEP" + std::to_string(sweep) + ".ZIB";
    UStatusTextHold(messageText(kTextSavingSweep, name).c_str());
    const AsInFiles plain;
    const int16_t modified = boardHeader().modified;
    if (!DbSave(name.c_str(), 0)) complain(withFileFault(messageText(kTextNotSaved, name)));
    changeHeader([&](dbView& header) { header.modified = modified; });
  }
  Mode = {routeChoice, resumeAtIdle, kTextPrompt};
}

void routeViewConn() {
  if (MzGoal.connIndex == 0) ComErrInt(53591, 0);
  const int id = std::exchange(MzGoal.connIndex, 0);
  ConnGet(id, &curConn);
  const DbCrn &a = curConn.corner[MzGoal.crn1Index], &b = curConn.corner[MzGoal.crn2Index];
  const Point centre{middle(a.x, b.x), middle(a.y, b.y)};
  if (!batch.isRunning)
    ZoomToKeepCursor(centre.x, centre.y, boardHeader().viewWidth, boardHeader().viewHeight);
  else if (!mapHoldsBoard())
    moveMapTo(centre);
  while (!UrObjValidate(0) && !UrObjValid && batch.isRunning && !host::interrupted() &&
         halveWindows())
    moveMapTo(centre);
  MzGoal.connIndex = id;
  MzGoal.objIndex = UrObjFindConn(id);
}

int autoCommand(int command) {
  if (!boardHeader().loaded) {
    UStatusBeep(LangStr(kNoBoard));
    return 0;
  }
  UStatusSetPrefix("");
  if (command == cmd::kCheckRules || command == cmd::kCheckConnections)
    return checkCommand(command);
  if (command != cmd::kRouteBoard && command != cmd::kRouteResume)
    return UrRouteWinCommand(command);
  if (command == cmd::kRouteBoard || boardHeader().firstWindowX == kNoCoordinate) autoBoard();
  beginBatch();
  autoResume();
  return 1;
}

void startBatchRouting() {
  Flags['i' - 'a'] = 0;
  postToFrame(cmd::kRouteResume);
}
