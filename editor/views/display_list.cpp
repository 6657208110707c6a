// What the router sees of the board: a list of the objects in and near its map, and the map itself.
//
// Both go stale with every edit and every zoom, and are made anew before the next routing step.
// Escape, or more objects than the list holds, leaves them stale.
#include "editor/clearances/design_checks.h"
#include "editor/pour/pour.h"
#include "editor/router/router.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/files/board_environment.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/scopes.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "messages/base.h"
#include "messages/views.h"
#include "zibdb.h"
#include "zibdb/canvas.h"
#include "zibdb/copper.h"
#include "zibdb/running_sweep.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::display_list;
using texts::shared::kNoBoard;

constexpr int kOccupies = 3;  ///< flags of everything but connections

/// What has to be in the list.
struct Box {
  int xMin = 0, yMin = 0, xMax = 0, yMax = 0;

  template <class Record>
  bool overlaps(const Record& record) const {
    return record.xMin <= xMax && record.xMax >= xMin && record.yMin <= yMax && record.yMax >= yMin;
  }
};
Box box;

/// The list is full, or Escape was pressed, which leaves it useless.
bool mustStop() {
  if (UrObjValid && AskInterrupt()) UrObjReset();
  return !UrObjValid;
}

// ---------------------------------------------------------------- the objects

/// What lies in the box, form by form.
class Listing : public CopperVisitor {
 public:
  void route(const RoutedCopper& route) override {
    if (!route.connection) return obstacle(*ObsGetPtr(route.id), route.id, 0);
    if (box.overlaps(route.box))
      connections.push_back({kConnectionEntry, 0, int16_t(route.id), route.connection->net, 0});
  }

  void pads(int component, const DbComp& record) override {
    if (!box.overlaps(record)) return;
    for (int pin = 1, pins = SymPads(record.footprint); pin <= pins; ++pin)
      this->pins.push_back({kPadEntry, kOccupies, int16_t(component), 0, int16_t(pin)});
  }

  void obstacle(const DbObs& record, int id, int component) override {
    const bool isOnCopper = record.layer == 0 || carriesTracks(record.layer);
    if (record.kind == kObsComponentOutline && !isOnCopper) return;
    if (component ? box.overlaps(*CompGetPtr(component)) : box.overlaps(record))
      obstacles.push_back({kObstacleEntry, kOccupies, int16_t(id), record.net, int16_t(component)});
  }

  void text(const DbText& record, int id, int component) override {
    if (record.layer != 0 && !LevIsRouting(record.layer)) return;
    if (component ? box.overlaps(*CompGetPtr(component)) : box.overlaps(record))
      texts.push_back({kTextEntry, kOccupies, int16_t(id), kNoNet, int16_t(component)});
  }

  std::vector<UrObjEntry> connections, pins, obstacles, texts;
};

/// The board's own come before those of its parts, and the newest first.
void sortByOwner(std::vector<UrObjEntry>& drawings) {
  std::ranges::sort(drawings, {}, [](const UrObjEntry& e) { return std::pair(e.sub, -e.id); });
}

void addAll(const std::vector<UrObjEntry>& entries, const char* what) {
  constexpr size_t kBetweenPolls = 64;
  for (size_t i = 0; i < entries.size(); ++i) {
    if (i % kBetweenPolls == 0 && mustStop()) return;
    const UrObjEntry& entry = entries[i];
    UrObjAdd(entry.kind, entry.flags, entry.id, entry.sub, entry.net);
  }
  OutFormat("%d %s in display list", int(entries.size()), what);
}

void addObjects() {
  Listing listing;
  const bool withDrawings = !(drcRulesInForce & kDrcWithoutDetail);
  eachCopper(
      {.unplaced = true, .kinds = drawnCopper(withDrawings) | kBarriers | kindSet(kObsCopperPour)},
      listing);
  sortByOwner(listing.obstacles);
  sortByOwner(listing.texts);
  addAll(listing.obstacles, "obstacles");
  addAll(listing.texts, "texts");
  addAll(listing.pins, "pads");
  addAll(listing.connections, "connections");
}

// ---------------------------------------------------------------- making both anew

/// A step of the work that failed, an interrupted one included, makes the list invalid for good.
bool loadList() {
  OutStr("UrObjValidate: Loading obj");
  UrObjStart();
  addObjects();
  return UrObjValid;
}

bool loadMap(bool connectionsOnly) {
  UStatusText(LangStr(kLoading));
  OutStr("UrObjValidate: Loading map");
  if ((connectionsOnly ? MapConns() : MapAll()) != 1) {
    OutStr("UrObjValidate: Aborted");
    return false;
  }
  UrState.mapValid = true;
  if (isSweepRunning()) GeoFillsFreeAll();
  return true;
}

int fail(int message) {
  UrState.mapValid = false;
  UStatusBeep(LangStr(message));
  return 0;
}

/// The grid and what is set together with it. The map lies on that grid.
struct Grid {
  int32_t step = 0, x = 0, y = 0;
  friend bool operator==(const Grid&, const Grid&) = default;
};

void followGrid() {
  static Grid known;
  const dbView header = boardHeader();
  const Grid now{header.routingGrid, header.displayListX, header.displayListY};
  if (now == known) return;
  known = now;
  if (!header.loaded || !UiView) return;
  const KindSwitch unpainted;
  ZoomTo(header.viewCentreX, header.viewCentreY, header.viewWidth, header.viewHeight);
}

/// The route that is being edited stands elsewhere in the new list.
void findCurrentRoute() {
  if (MzGoal.connIndex == 0 || MzGoal.objIndex == 0) return;
  MzGoal.objIndex = UrObjFindConn(MzGoal.connIndex);
  if (MzGoal.objIndex == 0) UiRouteCommand(IDM_LET_GO);
}

void findEditedRoutes() {
  for (int index = 1; index <= AltGetMax(); ++index) {
    AltView entry;
    GetAltView(index, &entry);
    if (entry.kind != kKindConnection) continue;
    const ScratchConn connection;
    AltLoad(index, &entry, connection.get());
    entry.flags |= kAltAcceptObj;
    entry.obj = static_cast<int16_t>(UrObjFindConn(entry.id));
    AltStore(&entry, connection.get());
  }
}

/// The box of the routing map is off the screen while it may move.
class RouteBoxPause {
 public:
  explicit RouteBoxPause(bool needed) : needed_(needed) {
    if (needed_) DrawRouteWindowBox(0);
  }
  ~RouteBoxPause() {
    if (needed_ && Ui && Ui->graphic && isRouteWindow()) DrawRouteWindowBox(1);
  }
  RouteBoxPause(const RouteBoxPause&) = delete;
  RouteBoxPause& operator=(const RouteBoxPause&) = delete;

 private:
  const bool needed_;
};

}  // namespace

int UrObjValidate(int reload) {
  if (!Ui) return 0;
  followGrid();
  const auto refuse = [](int message) {
    UStatusBeep(LangStr(message));
    return 0;
  };
  if (!isBoardLoaded()) return refuse(kNoBoard);
  if (!UrState.allocated) return refuse(kNoMap);
  if (!isRouteWindow()) return 1;
  if (!UrState.routeWindowMap) return ComErrExpect(65345);
  const bool isWhole = UrObjValid && UrState.mapValid;
  if (!reload && isWhole) return 1;
  const bool connectionsOnly = reload && isWhole;

  const StatusKept status;
  UStatusText(LangStr(kLoading));
  const BusyCursor busy;
  const RouteBoxPause pause(Ui->graphic && !connectionsOnly);
  const bool gridChanged = mzGridInit() == 0;
  const dbView header = boardHeader();
  box = {std::min(UrState.mapBox.xMin, int{header.viewLeft}),
         std::min(UrState.mapBox.yMin, int{header.viewBottom}),
         std::max(UrState.mapBox.xMax, int{header.viewRight}),
         std::max(UrState.mapBox.yMax, int{header.viewTop})};
  if (const Extents& map = UrState.mapBox; UrState.mapPinned)
    box = {map.xMin, map.yMin, map.xMax, map.yMax};
  if (connectionsOnly) MapEraseConns();
  if ((connectionsOnly || !UrObjValid) && !loadList()) return fail(kListNotBuilt);
  if ((connectionsOnly || !UrState.mapValid) && !loadMap(connectionsOnly))
    return fail(kMapNotBuilt);

  if (AltGetDepth() == 0)
    findCurrentRoute();
  else
    findEditedRoutes();
  if (gridChanged) UiCheckMap();
  OutStr("UrObjValidate: Done");
  UStatusClearMenuHelp();
  return 1;
}

void UrObjInvalidate() {
  UrObjReset();
  MzGoal.objIndex = MzGoal.nextObjIndex = 0;
  UrState.mapValid = false;
}
