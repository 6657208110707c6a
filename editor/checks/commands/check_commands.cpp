// The commands that check or tidy the board: which checks they run, in which order, and what the
// windows show of it. Each runs to its end in one go.
#include <algorithm>
#include <numeric>

#include "editor/base/grid_doubling.h"
#include "editor/base/host.h"
#include "editor/base/lookups.h"
#include "editor/checks/board/loose_ends.h"
#include "editor/checks/board/obstacle_nets.h"
#include "editor/checks/checks.h"
#include "editor/checks/clean_up/clean_up.h"
#include "editor/checks/nets/net_checks.h"
#include "editor/checks/test_points/test_points.h"
#include "editor/clearances/check.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/ripping.h"
#include "editor/placer/room/obstacle_tree.h"
#include "editor/pour/pour.h"
#include "editor/router/router.h"
#include "editor/router/switches.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/files/board_environment.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/views/views.h"
#include "messages/checks.h"
#include "messages/dialogs.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/last_edit.h"
#include "zibdb/message_format.h"

// ------------------------------------------------------------------------- the list of checks

void checkTestPoints(const Check&) { tpCheckAll(); }

void checkObstacles(const Check& check) {
  std::vector<int> ids;
  if (check.scope.isWholeBoard()) {
    ids.resize(boardHeader().obstacleCount);
    std::iota(ids.begin(), ids.end(), 1);
  } else {
    for (const UrObjEntry& entry : check.scope.drawings())
      if (entry.kind == kObstacleEntry) ids.push_back(entry.id);
  }
  checkObstacleNets(ids);
  CheckLayerChanges(check);
  checkLooseEnds(check.scope);
}

void checkPlanes(const Check& check) {
  const auto isPlane = [](const MzLevEntry& layer) { return layer.levFlags & kLayerPlane; };
  if (std::ranges::any_of(MzLevTable, isPlane)) GeoFillsFreeAll();  // reads anew whose they are
  const auto isInScope = [&](int net) {
    if (check.scope.isWholeBoard()) return true;
    return !(NetGetPtr(net)->flags & kNetNotSelectable) &&
           std::ranges::any_of(latestConnectionsOfNet(net),
                               [&](int id) { return check.scope.marks(id); });
  };
  for (int net = 1; net <= boardHeader().netCount; ++net)
    if (isInScope(net)) NetCheckDispersion(net);
}

namespace {

using namespace texts::check_commands;

struct RuleCheck {
  DrcRule rule;
  int status;                 ///< a message
  void (*run)(const Check&);  ///< all that its scope has
};
constexpr RuleCheck kChecks[] = {
#define ROW(rule, status, function) {rule, texts::check_options::status, function},
    DESIGN_CHECKS(ROW)
#undef ROW
};

Check markingCheck(const CheckScope& scope, int rules = drcRulesInForce) {
  return {
      .scope = scope, .mode = kCheckReport, .rules = rules, .reportsAll = isOn(kRtReportAll) != 0};
}

/// Whether it could be done wholly.
bool run(const RuleCheck& check, const CheckScope& scope) try {
  check.run(markingCheck(scope));
  return true;
} catch (const CannotCheck&) {
  return false;
}

void checkSpacing(const CheckScope& scope) {
  const Check check = markingCheck(scope, spacingOnly());
  CheckAllObjects(check);
  if (scope.isWholeBoard()) checkCopperOffBoard(check);
}

/// Marks the conflicts that have no marker yet. The ids of the new markers.
std::vector<int> markConflicts(const CheckScope& board) {
  const int others = boardHeader().errorCount;
  CheckAllNetRules(markingCheck(board));
  checkSpacing(board);
  std::vector<int> ids(boardHeader().errorCount - others);
  std::iota(ids.begin(), ids.end(), others + 1);
  return ids;
}

KnownConflicts::key_type conflictAt(int marker) {
  const DbError one = markerOf(marker);
  const dbView& header = boardHeader();
  return {one.x - header.datumX, one.y - header.datumY, one.type, one.layer, one.actual,
          one.required};
}

// ------------------------------------------------------------------------- the routing window

bool DesignCheck() {
  bool isComplete = true;
  for (const RuleCheck& check : kChecks)
    if ((drcRulesInForce & check.rule) && check.rule != kDrcTestPoints)
      isComplete &= run(check, routingWindow);
  return isComplete;
}

/// Unroutes what breaks a clearance, as one edit.
void ripFailingConnections(const CheckScope& scope) {
  EditLevel step;
  CheckConns({scope}, 1);
  if (AltGetMax() == 0) return;
  host::showEdit();
  UBroadcastCommand(IDM_ALT_NOTIFY);
  step.keep();  // past the gate: this only takes copper up
  GeoFillsFreeAll();
  UMenuSetState(cmd::kUndo, kMenuEnabled);
}

void checkConnsInWindow() {
  ripFailingConnections(routingWindow);
  joinLastEdit([] { CheckClearErrors(routingWindow, 0); });
}

/// The routing map is there only in the route window: the design window becomes one meanwhile.
int checkInRouteWindow(int command) {
  Ui->returnKind = Ui->kind;
  UiCheckMap();
  const bool hasRun =
      Ui && Ui->kind == kRouteWindow && UrObjValidate(0) == 1 && designCheckCommand(command);
  UiRestoreEnvironment();
  return hasRun;
}

// ---------------------------------------------------------------------------- the whole board

/// After a command that may have changed anything.
void showBoard() {
  if (!ApplicWindow || hasSwitch('b')) return;
  UStatusClearMenuHelp();
  WinRedrawAll();
}

/// Pours were filled around the copper as it was.
void showNewCopper() {
  UrObjInvalidate();  // it was changed over the index, of which the router's map knows nothing
  GeoFillsFreeAll();
  showBoard();
}

template <auto edit>
void changeCopper() {
  edit();
  showNewCopper();
}

/// As one step of Undo, though it writes the tables directly.
template <class Work>
auto inOneStep(Work work) {
  AltPushUndoFile(gridDoubled);
  const auto result = work();
  AltPopUndoFile();
  return result;
}

/// Nets that have got no test point are marked. When that is all that has happened, the edit before
/// can still be undone, and the markers go with it.
void placeTestPoints() {
  if (!inOneStep(tpAutoAdd)) return;
  if (hasLastEdit()) return joinLastEdit(tpCheckAll);
  inOneStep([] { return tpCheckAll(), true; });
}

struct Removal {
  const int& isWanted;
  int (*remove)();
  int what;
};

void removeUnused() {
  for (const Removal& removal :
       {Removal{prefs.removeUnusedNets, NetRemoveUnused, kNetWord},
        Removal{prefs.removeUnusedFootprints, SymRemoveUnused, kFootprintWord},
        Removal{prefs.removeUnusedPadstacks, ThruRemoveUnused, kPadstackWord}}) {
    if (!removal.isWanted) continue;
    const int count = removal.remove();
    host::refuse(
        messageText(kRemoved, count, LangStr(removal.what), count == 1 ? "" : "s").c_str());
  }
}

/// Whether it could be done wholly.
using Job = bool (*)();

template <auto job>
bool always() {
  job();
  return true;
}

struct BoardCommand {
  int command;
  Job run;
  bool edits = false;
};
constexpr BoardCommand kBoardCommands[] = {
    {cmd::kCheckSpacing, always<checkSpacingAll>},
    {cmd::kCheckRules, [] { return checkDesignRules() != 0; }},
    {cmd::kCheckConnections, always<checkConnsAll>},
    {cmd::kCheckPlacement, always<[] { checkPlacementAll(1); }>},
    {cmd::kCleanUp, always<dfmCleanupAll>, true},
    {cmd::kPlaceTestPoints, always<changeCopper<placeTestPoints>>, true},
    {cmd::kTuneLengths, always<changeCopper<NetLengthTune>>, true},
};

}  // namespace

void checkSpacingAll() {
  const BusyCursor busy;
  {
    const IndexedBoard board;
    checkSpacing(board);
  }
  showBoard();
}

int checkDesignRules() {
  const BusyCursor busy;
  bool isComplete = true;
  {
    const IndexedBoard board;
    for (const RuleCheck& check : kChecks) {
      if (!(drcRulesInForce & check.rule)) continue;
      host::status(LangStr(check.status));
      isComplete &= run(check, board);
    }
  }
  showBoard();
  return isComplete;
}

KnownConflicts knownConflicts() {
  const BusyCursor busy;
  const int marked = boardHeader().errorCount;
  const std::vector<int> others = markConflicts(IndexedBoard());
  KnownConflicts known;
  for (int id = 1; id <= boardHeader().errorCount; ++id)
    known.try_emplace(conflictAt(id), id <= marked);
  deleteRecords(kKindError, others);
  return known;
}

int checkCopperAnew(const KnownConflicts& known) {
  const BusyCursor busy;
  std::vector<int> unmarked;
  int news = 0;
  {
    const IndexedBoard board;
    deleteMarkersThat(
        [](const DbError& marker) { return marker.flags & (kMarkerOfCheck | kMarkerFollows); });
    for (const int id : markConflicts(board)) {
      const auto old = known.find(conflictAt(id));
      if (old == known.end())
        ++news;
      else if (!old->second)
        unmarked.push_back(id);
    }
  }
  deleteRecords(kKindError, unmarked);
  showBoard();  // the pours are filled then, and mark what they don't reach
  return news;
}

void checkConnsAll() {
  const BusyCursor busy;
  {
    const IndexedBoard board;
    ripFailingConnections(board);
  }
  UrObjInvalidate();
  showBoard();
}

void checkPlacementAll(int mode) {
  const BusyCursor busy;
  PlaceErrorsDelete();
  PlTreeClose();  // the verdict shall not rest on what the last tool left
  CheckPlace(mode);
  showBoard();
}

int designCheckCommand(int command) {
  if (!UrObjValid || !UrState.mapValid) return UBeep(), 0;
  const BusyCursor busy;
  UStatusClearMenuHelp();
  bool isComplete = true;
  if (command == cmd::kCheckWindow) {
    isComplete = DesignCheck();
  } else if (command == cmd::kCheckWindowSpacing) {
    checkSpacing(routingWindow);
  } else if (command == cmd::kCheckWindowConnections) {
    checkConnsInWindow();
  } else {
    ComErrInt(61199, command);
  }
  host::redraw();
  notifyMarkersChanged();
  return isComplete;
}

void dfmCleanupAll() {
  if (!hasSwitch('b') && UiCleanupOptions() != 1) return;
  const BusyCursor busy;
  removeUnused();
  if (!hasSwitch('b')) UClearKeyStates();  // in a routing pass Escape is meant for the whole run
  cleanUpTracks();
  showNewCopper();
}

void cleanUpOnly(std::set<int> connections) {
  cleanUpTracks(std::move(connections));
  showNewCopper();
}

int checkCommand(int command) {
  const auto found = std::ranges::find(kBoardCommands, command, &BoardCommand::command);
  const bool isOfWindow = command == cmd::kCheckWindow || command == cmd::kCheckWindowSpacing ||
                          command == cmd::kCheckWindowConnections;
  if (!Ui || !isDesignKind(Ui->kind) || (!isOfWindow && found == std::end(kBoardCommands)))
    return 0;
  UiRouteCommand(IDM_LET_GO);
  if (!Ui) return 0;
  if (isOfWindow) return checkInRouteWindow(command);
  const bool isComplete = found->run();
  if (found->edits) UMenuSetState(cmd::kUndo, kMenuEnabled);
  return isComplete;
}
