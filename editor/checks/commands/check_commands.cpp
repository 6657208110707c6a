// The commands that check or tidy the board: which checks they run, in which order, and what the
// windows show of it. Each runs to its end in one go.
#include <numeric>

#include "editor/base/host.h"
#include "editor/base/meanwhile.h"
#include "editor/base/settings_in_force.h"
#include "editor/checks/board/board_checks.h"
#include "editor/checks/checks.h"
#include "editor/checks/clean_up/clean_up.h"
#include "editor/checks/nets/net_checks.h"
#include "editor/checks/test_points/test_points.h"
#include "editor/dialogs/property_dialogs.h"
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
  checkLooseEnds();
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

/// Whether it could be done wholly.
using Job = bool (*)();

template <auto job>
bool always() {
  job();
  return true;
}

struct Check {
  DrcRule rule;
  const char* status;
  Job run;
};
constexpr Check kChecks[] = {
    {kDrcTestPoints, "Checking Test Points", always<tpCheckAll>},
    {kDrcOffGridVias, "Checking Off-Grid Vias", always<CheckOffGridVias>},
    {kDrcViaLocations, "Checking Via Locations", always<CheckViaLocations>},
    {kDrcPadExits, "Checking Pad Exits", always<CheckPadExits>},
    {kDrcNetRules, "Checking Net Rules", always<CheckAllNetRules>},
    {kDrcNetRules, "Checking Matched Lengths", always<netLengthCheck>},
    {kDrcSilkInHoles, "Checking Silk In Holes", checkSilkInHoles},
    {kDrcObstacles, "Checking Obstacles", always<checkObstacles>},
    {kDrcPlanes, "Checking Connections to Plane", always<checkPlanes>},
};

void checkSpacing() {
  const Meanwhile options(drcRulesInForce, spacingOnly());
  CheckAllObjects();
}

// ------------------------------------------------------------------------- the routing window

bool DesignCheck() {
  bool isComplete = true;
  for (const Check& check : kChecks)
    if ((drcRulesInForce & check.rule) && check.rule != kDrcTestPoints) isComplete &= check.run();
  return isComplete;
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

void checkConnsInWindow() {
  CheckClearErrors(0);
  ripFailingConnections();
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

template <auto edit>
void changeCopper() {
  edit();
  showNewCopper();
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
  Job run;
  bool edits = false;
};
constexpr BoardCommand kBoardCommands[] = {
    {cmd::kCheckSpacing, always<checkSpacingAll>},
    {cmd::kCheckRules, [] { return checkDesignRules() != 0; }},
    {cmd::kCheckConnections, always<checkConnsAll>},
    {cmd::kCheckPlacement, always<[] { checkPlacementAll(1); }>},
    {cmd::kCleanUp, always<dfmCleanupAll>, true},
    {cmd::kPlaceTestPoints, always<changeCopper<tpAutoAdd>>, true},
    {cmd::kTuneLengths, always<changeCopper<NetLengthTune>>, true},
};

}  // namespace

void checkSpacingAll() {
  const BusyCursor busy;
  {
    const RouterIndex index;
    checkSpacing();
    checkCopperOffBoard();
  }
  showBoard();
}

int checkDesignRules() {
  const BusyCursor busy;
  bool isComplete = true;
  {
    const RouterIndex index;
    for (const Check& check : kChecks) {
      if (!(drcRulesInForce & check.rule)) continue;
      host::status(check.status);
      isComplete &= check.run();
    }
  }
  showBoard();
  return isComplete;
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
    checkSpacing();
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
