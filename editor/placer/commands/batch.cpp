// Places a whole board by its strategy: one pending pass at each idle step, each an edit of its
// own. A batch that was stopped goes on with the first pass that is not done.
#include <chrono>
#include <cstring>
#include <set>
#include <string>

#include "editor/base/lookups.h"
#include "editor/base/no_change.h"
#include "editor/edits/component_edits.h"
#include "editor/edits/edited_copper.h"
#include "editor/edits/pour_fills.h"
#include "editor/edits/settling.h"
#include "editor/placer/placer.h"
#include "editor/placer/room/outline.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/files/board_file.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/tools/tools.h"
#include "editor/views/views.h"
#include "messages/placer.h"
#include "platform/windows.h"
#include "zibdb.h"
#include "zibdb/copper_changes.h"
#include "zibdb/edit_level.h"
#include "zibdb/file_fault.h"
#include "zibdb/last_edit.h"
#include "zibdb/message_format.h"

namespace {

using namespace texts::placement_batch;

constexpr int kLastPass = 11;

/// One entry of the strategy.
struct Pass {
  const DbPs& strategy;
  int number;

  int state() const { return strategy.state[number]; }
  int moves() const { return strategy.percent2[number]; }
  int cooling() const { return strategy.percent1[number]; }
  bool isPending() const { return (state() & (kPlacePassOn | kPlacePassDone)) == kPlacePassOn; }
};

struct Phase {
  int phase;
  int text;
  bool movesComponents;
  void (*run)(Pass);
};

constexpr Phase kPhases[] = {
    {kPhaseAssignClusters, kFormingClusters, true,
     [](Pass p) {
       const int clusters = p.strategy.clusterCount[p.number];
       if (clusters > 0) ClusterAssign({}, p.moves(), p.cooling(), clusters);
     }},
    {kPhasePlaceClusters, kPlacingClusters, true,
     [](Pass p) { ClusterPlace({}, p.moves(), p.cooling()); }},
    {kPhasePlaceComponents, kPlacingComponents, true,
     [](Pass p) { PlaceComponents({}, p.moves(), p.cooling(), p.state()); }},
    {kPhaseSwapComponents, kSwappingComponents, false,
     [](Pass p) { SwapComponents({}, p.state()); }},
    {kPhasePack, kPackingComponents, true, [](Pass) { PackComponents({}); }},
    {kPhaseClassify, kClassifyingFootprints, false, [](Pass) { PlClassify(); }},
    {kPhaseSwapPins, kSwappingPins, false, [](Pass) { SwapPins({}); }},
    {kPhaseRename, kRenamingComponents, false,
     [](Pass p) { RenameComponents(p.strategy.primaryDir, p.strategy.secondaryDir); }},
    {kPhasePlaceMemories, kPlacingMemories, true, [](Pass p) { MemoryPlace({}, p.state()); }},
};

const Phase* phaseOf(Pass pass) {
  const Phase* found = std::ranges::find(kPhases, pass.strategy.phase[pass.number], &Phase::phase);
  return found == std::end(kPhases) ? nullptr : found;
}

struct Batch {
  std::chrono::steady_clock::time_point start;
  bool hasMoved = false;
  std::set<int> movedParts = {};  ///< their uids
} batch;

/// 0 when there is none.
int firstPendingPass(const DbPs& strategy) {
  for (int number = 1; number <= kLastPass; ++number)
    if (Pass{strategy, number}.isPending()) return number;
  return 0;
}

bool hasPassSwitchedOn(const DbPs& strategy) {
  return std::any_of(strategy.state + 1, strategy.state + kLastPass + 1,
                     [](int state) { return (state & kPlacePassOn) != 0; });
}

void tell(const std::string& text) {
  LogStr(text.c_str());
  UMessage(text.c_str());
}

bool save(const char* path) {
  const Writing writing;
  if (saveUnasked(path)) return true;
  tell(withFileFault(messageText(kNotSaved, path)));
  return false;
}

void endMode() {
  Mode = {};
  UStatusSetPrefix("");
  UiUpdateStatus();
}

void leaveBatchMode() { Flags['b' - 'a'] = Flags['p' - 'a'] = 0; }

bool isUnattended() { return hasSwitch('k') && (hasSwitch('b') || !platform::hasDisplay()); }

/// With nobody there, the editor ends; the board that was loaded stays as it is in its file.
void endUnattended(bool succeeded) {
  if (!succeeded) exitStatus = EXIT_FAILURE;
  setBoardModified(false);
  postToFrame(cmd::kExit);
}

void stop() {
  endMode();
  leaveBatchMode();
  UStatusTextHold(LangStr(kStopped));
  USetCursor(kCursorIdle);
}

/// The strategy may come from a file, and may be changed while the batch runs.
bool refusesUnknownPhase(const DbPs& strategy) {
  for (int number = 1; number <= kLastPass; ++number) {
    const Pass pass{strategy, number};
    if (!pass.isPending() || phaseOf(pass)) continue;
    endMode();
    tell(messageText(kUnknownPhase, number, strategy.phase[number]));
    isUnattended() ? endUnattended(false) : stop();
    return true;
  }
  return false;
}

std::vector<int> movedParts() {
  std::vector<int> ids;
  for (int id = 1; id <= boardHeader().componentCount; ++id)
    if (batch.movedParts.contains(CompGetPtr(id)->uid)) ids.push_back(id);
  return ids;
}

/// No phase promises that all fits, so what does not is marked and told.
std::string verdict() {
  if (!batch.hasMoved) return {};
  std::string text;
  int count = 0;
  const auto mark = [&] { PlaceErrorsDelete(), count = CheckPlace(1); };
  if (batch.movedParts.empty()) {
    text += "\n" + messageText(kNoneMoved);
    const NoChange onlyMarkers;
    mark();
  } else {
    joinLastEdit(mark);
  }
  if (count > 0) text += "\n" + messageText(kStillInConflict, count);
  if (const std::string crowded = tellsCrowded(movedParts()); !crowded.empty())
    text += "\n" + crowded;
  if (boardOutlines([](int kind) { return kind == kObsBoardOutline; }).empty())
    text += "\n" + messageText(kNoOutline);
  return text;
}

void reportBatchTime(const std::string& faults) {
  const auto taken = std::chrono::steady_clock::now() - batch.start;
  const int64_t seconds = std::chrono::duration_cast<std::chrono::seconds>(taken).count();
  std::string text = messageText(kTimeTaken, seconds / 3600, seconds / 60 % 60, seconds % 60);
  tell(text += faults);
  std::ranges::replace(text, '\n', ' ');
  UStatusTextHold(text.c_str());
}

void finish() {
  endMode();
  USetCursor(kCursorIdle);
  const std::string faults = verdict();
  WinRedrawAll();
  reportBatchTime(faults);
  if (!hasSwitch('k')) return leaveBatchMode();
  if (!*SaveFilename) std::strcpy(SaveFilename, LoadFilename);
  const bool isSaved = save(SaveFilename);
  if (isSaved || isUnattended()) endUnattended(isSaved);
}

/// Tracks stay neither on the parts that have moved nor in their way.
void unrouteForMovedParts() {
  unrouteMovedParts();
  CompRecalc();
  for (const int id : changedCopper(kKindComponent)) batch.movedParts.insert(latestComp(id).uid);
  clearWayOfMovedParts();
  UrObjInvalidate();
}

struct Outcome {
  bool isDone;  ///< else Escape has ended it: it keeps what it has reached, and stays pending
  bool hasChanged;
};

Outcome runPlacePass(DbPs& strategy, int number) {
  const Phase& phase = *phaseOf({strategy, number});
  UStatusTextHold(LangStr(phase.text));
  EditLevel step;
  for (int id = 1; id <= boardHeader().componentCount; ++id)
    step.put(kKindComponent, id, CompGetPtr(id));
  phase.run({strategy, number});
  batch.hasMoved |= phase.movesComponents;
  const bool isDone = !AskInterrupt();
  if (isDone) {
    const NoChange onlyTicked;
    strategy.state[number] |= kPlacePassDone;
    PsPut(&strategy);
  }
  phase.movesComponents ? unrouteForMovedParts() : CompRecalc();
  AltInvalidatePours(1);
  UBroadcastCommand(IDM_ALT_NOTIFY);
  const unsigned before = DbCopperChanges();
  step.keep();  // past the gate: the batch marks all conflicts at its end
  return {isDone, DbCopperChanges() != before};
}

/// Joins all nets anew, in the same step of Undo.
void reconnectNets() {
  UMenuSetState(cmd::kUndo, kMenuEnabled);
  changeHeader([](dbView& header) { header.flags |= kPendingReconnect | kPendingConnections; });
  DbRepair();
  TotalLengthInvalidate();
}

void saveAfterPass(int number) {
  const std::string path = "PLACE" + std::to_string(number) + ".ZIB";
  UStatusTextHold(messageText(kSaving, path).c_str());
  save(path.c_str());
  UStatusClearMenuHelp();
}

void autoBusy() {
  if (AskInterrupt()) return stop();
  if (AltGetDepth() > 0) return;  // somebody's edit is not for a pass to commit
  USetCursor(kCursorBusy);
  UiUpdateStatus();
  DbPs strategy = placementStrategy();
  if (refusesUnknownPhase(strategy)) return;
  const int number = firstPendingPass(strategy);
  if (number == 0) return finish();
  const auto [isDone, hasChanged] = runPlacePass(strategy, number);
  PlTreeClose();
  if (hasChanged) reconnectNets();
  PairInit();
  WinRedraw(0);
  if (boardHeader().saveEachSweep) saveAfterPass(number);
  // Not left to the next step: the paint before it forgets Escape, and the pass would begin anew.
  if (!isDone || AskInterrupt()) stop();
}

int autoChoice(int command) {
  if (command == IDM_MOUSE_MOVE) USetCursor(kCursorBusy);
  if (command != IDM_LET_GO) return 0;
  stop();
  return 1;
}

}  // namespace

bool hasPlacePassWaiting() { return firstPendingPass(placementStrategy()) != 0; }

void UpStartBatch() {
  const DbPs strategy = placementStrategy();
  if (refusesUnknownPhase(strategy)) return;
  if (firstPendingPass(strategy) == 0) tell(LangStr(kNoPass));
  if (hasSwitch('k') && !hasPassSwitchedOn(strategy)) return endUnattended(false);
  UStatusTextHold(LangStr(kStarting));
  if (isBoardModified()) backUp();
  batch = {std::chrono::steady_clock::now()};
  UClearKeyStates();
  Mode = {autoChoice, autoBusy, kPrompt};
}
