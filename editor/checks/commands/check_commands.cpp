// The commands that check or tidy the board: which checks they run, in which order, and what the
// windows show of it. Each runs to its end in one go.
#include <numeric>

#include "editor/base/host.h"
#include "editor/base/meanwhile.h"
#include "editor/checks/board/board_checks.h"
#include "editor/checks/checks.h"
#include "editor/checks/clean_up/clean_up.h"
#include "editor/checks/nets/net_checks.h"
#include "editor/checks/test_points/test_points.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/dialogs/settings_in_force.h"
#include "editor/placer/room/obstacle_tree.h"
#include "editor/pour/pour.h"
#include "editor/router/router.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/views/views.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/message_format.h"

namespace {

// ------------------------------------------------------------------------- the list of checks

void checkObstacles() {
  std::vector<int> ids(qtreeBuilt ? boardHeader().obstacleCount : 0);
  std::iota(ids.begin(), ids.end(), 1);
  for (const UrObjEntry& entry : UrObjList)
    if (entry.kind == kObstacleEntry) ids.push_back(entry.id);
  checkObstacleNets(ids);
  CheckLayerChanges();
}

bool netInDisplayList(int net) {
  return !(NetGetPtr(net)->flags & kNetNotSelectable) &&
         std::ranges::any_of(latestConnectionsOfNet(net), UrObjFindConn);
}

void checkPlanes() {
  const auto isPlane = [](const MzLevEntry& layer) { return layer.levFlags & kLayerPlane; };
  if (std::ranges::any_of(MzLevTable, isPlane)) GeoFillsFreeAll();  // reads anew whose they are
  for (int net = 1; net <= boardHeader().netCount; ++net)
    if (qtreeBuilt || netInDisplayList(net)) NetCheckDispersion(net);
}

struct Check {
  DrcRule rule;
  const char* status;
  void (*run)();
};
constexpr Check kChecks[] = {
    {kDrcTestPoints, "Checking Test Points", tpCheckAll},
    {kDrcOffGridVias, "Checking Off-Grid Vias", CheckOffGridVias},
    {kDrcViaLocations, "Checking Via Locations", CheckViaLocations},
    {kDrcPadExits, "Checking Pad Exits", CheckPadExits},
    {kDrcNetRules, "Checking Net Rules", CheckAllNetRules},
    {kDrcNetRules, "Checking Matched Lengths", netLengthCheck},
    {kDrcSilkInHoles, "Checking Silk In Holes", checkSilkInHoles},
    {kDrcObstacles, "Checking Obstacles", checkObstacles},
    {kDrcPlanes, "Checking Connections to Plane", checkPlanes},
};

void checkSpacing() {
  const Meanwhile options(drcRulesInForce, spacingOnly());
  CheckAllObjects();
}

// ------------------------------------------------------------------------- the routing window

void checkRulesInWindow() {
  for (const Check& check : kChecks)
    if ((drcRulesInForce & check.rule) && check.rule != kDrcTestPoints) check.run();
}

/// Unroutes what breaks a clearance, as one edit.
void ripFailingConnections() {
  EditLevel step;
  CheckConns(1);
  if (AltGetMax() == 0) return;
  host::showEdit();
  UBroadcastCommand(IDM_ALT_NOTIFY);
  step.keep();
  GeoFillsFreeAll();
  UMenuSetState(cmd::kUndo, kMenuEnabled);
}

/// The design window becomes the route window for that long.
int checkInRouteWindow(int command) {
  Ui->returnKind = Ui->kind;
  UiCheckMap();
  const bool hasRun =
      Ui && Ui->kind == kRouteWindow && UrObjValidate(0) == 1 && designCheckCommand(command);
  UiRestoreEnvironment();
  return hasRun;
}

// ---------------------------------------------------------------------------- the whole board

/// It may have changed anything.
void showBoard() {
  if (!ApplicWindow || hasSwitch('b')) return;
  UStatusClearMenuHelp();
  WinRedrawAll();
}

/// Pours were filled around the copper as it was.
void showNewCopper() {
  GeoFillsFreeAll();
  showBoard();
}

struct Removal {
  const int& isWanted;
  int (*remove)();
  const char* what;
};

void removeUnused() {
  for (const Removal& removal :
       {Removal{prefs.removeUnusedNets, NetRemoveUnused, "net"},
        Removal{prefs.removeUnusedFootprints, SymRemoveUnused, "footprint"},
        Removal{prefs.removeUnusedPadstacks, ThruRemoveUnused, "padstack"}}) {
    if (!removal.isWanted) continue;
    const int count = removal.remove();
    host::refuse(
        filledText("Removed %d unused %s%s", {count, removal.what, count == 1 ? "" : "s"}).c_str());
  }
}

struct BoardCommand {
  int command;
  void (*run)();
  bool edits = false;
};
constexpr BoardCommand kBoardCommands[] = {
    {cmd::kCheckSpacing, checkSpacingAll},
    {cmd::kCheckRules, checkDesignRules},
    {cmd::kCheckConnections, checkConnsAll},
    {cmd::kCheckPlacement, [] { checkPlacementAll(1); }},
    {cmd::kCleanUp, dfmCleanupAll, true},
    {cmd::kPlaceTestPoints, [] { tpAutoAdd(), showNewCopper(); }, true},
    {cmd::kTuneLengths, [] { NetLengthTune(), showNewCopper(); }, true},
};

}  // namespace

void checkSpacingAll() {
  const BusyCursor busy;
  {
    const RouterIndex index;
    checkSpacing();
  }
  showBoard();
}

void checkDesignRules() {
  const BusyCursor busy;
  {
    const RouterIndex index;
    for (const Check& check : kChecks) {
      if (!(drcRulesInForce & check.rule)) continue;
      host::status(check.status);
      check.run();
    }
  }
  showBoard();
}

void checkConnsAll() {
  const BusyCursor busy;
  {
    const RouterIndex index;
    ripFailingConnections();
  }
  showBoard();
}

void checkPlacementAll(int mode) {
  const BusyCursor busy;
  PlaceErrorsDelete();
  CheckPlace(mode);
  showBoard();
}

int designCheckCommand(int command) {
  if (!UrObjValid || !UrState.mapValid) return UBeep(), 0;
  const BusyCursor busy;
  UStatusClearMenuHelp();
  if (command == cmd::kCheckWindow) {
    checkRulesInWindow();
  } else if (command == cmd::kCheckWindowSpacing) {
    checkSpacing();
  } else if (command == cmd::kCheckWindowConnections) {
    CheckClearErrors(0);
    ripFailingConnections();
  } else {
    ComErrInt(61199, command);
  }
  host::redraw();
  notifyMarkersChanged();
  return 1;
}

void dfmCleanupAll() {
  if (!hasSwitch('b') && UiCleanupOptions() != 1) return;
  const BusyCursor busy;
  removeUnused();
  if (!hasSwitch('b')) UClearKeyStates();  // in a routing pass Escape is meant for the whole run
  cleanUpTracks();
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
  found->run();
  if (found->edits) UMenuSetState(cmd::kUndo, kMenuEnabled);
  return 1;
}
