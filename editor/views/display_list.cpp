// What the router sees of the board: a list of the objects in and near its map, and the map itself.
//
// Both go stale with every edit and every zoom, and are made anew before the next routing step.
// Escape, or more objects than the list holds, leaves them stale.
#include "editor/pour/pour.h"
#include "editor/router/router.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/scopes.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "zibdb.h"
#include "zibdb/canvas.h"
#include "zibdb/scratch.h"

namespace {

enum Text {
  kNoBoard = 10051,
  kLoading = 65301,
  kMapNotBuilt = 65305,
  kListNotBuilt = 65306,
  kNoMap = 65307,
};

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

// ---------------------------------------------------------------- obstacles and texts

bool isInTheWay(const DbObs& obstacle) {
  constexpr int kKinds[] = {0, 1, 3, 4, 5, 18, 19, 20};
  return std::find(std::begin(kKinds), std::end(kKinds), obstacle.kind) != std::end(kKinds);
}

int addBoardObstacles() {
  int added = 0;
  for (int id = ObsBoardFirst(); id != 0; id = ObsNext(id)) {
    const DbObs& obstacle = *ObsGetPtr(id);
    if (obstacle.owner != 0) ComErrInt(65390, id);
    if (!isInTheWay(obstacle) || !box.overlaps(obstacle)) continue;
    UrObjAdd(kObstacleEntry, kOccupies, id, 0, obstacle.net);
    ++added;
  }
  return added;
}

int addObstaclesOf(int component) {
  int added = 0;
  for (int id = ObsCompFirst(component); id != 0; id = ObsNext(id)) {
    const DbObs& obstacle = *ObsGetPtr(id);
    if (!isInTheWay(obstacle)) continue;
    UrObjAdd(kObstacleEntry, kOccupies, id, component, obstacle.net);
    ++added;
  }
  return added;
}

bool isOnRoutingLayer(const DbText& text) {
  return text.layer == 0 || LevGetPtr(text.layer)->flags & kLayerRouting;
}

/// The texts from `first` on; those of the board only where they are inside.
int addTexts(int first, int component) {
  int added = 0;
  for (int id = first; id != 0; id = TextNext(id)) {
    DbText text;
    TextGet(id, &text);
    if (!isOnRoutingLayer(text) || (component == 0 && !box.overlaps(text))) continue;
    UrObjAdd(kTextEntry, kOccupies, id, component, kNoNet);
    ++added;
  }
  return added;
}

void obsTextAdd() {
  constexpr int kBetweenPolls = 8;
  const int components = boardHeader().componentCount;
  int added = addBoardObstacles();
  for (int id = 1; id <= components; ++id) {
    if (id % kBetweenPolls == 0 && mustStop()) return;
    if (box.overlaps(*CompGetPtr(id))) added += addObstaclesOf(id);
  }
  added += addTexts(TextBoardFirst(), 0);
  for (int id = 1; id <= components; ++id)
    if (box.overlaps(*CompGetPtr(id))) added += addTexts(TextCompFirst(id), id);
  OutFormat("obsTextAdd: %d obstacles in display list", added);
}

// ---------------------------------------------------------------- pads and connections

void UrObjAddPads() {
  int added = 0;
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const DbComp& component = *CompGetPtr(id);
    if (component.footprint == 0 || !box.overlaps(component)) continue;
    if (mustStop()) return;
    const int pads = SymPads(component.footprint);
    for (int pad = 1; pad <= pads; ++pad) UrObjAdd(kPadEntry, kOccupies, id, pad, 0);
    added += pads;
  }
  OutFormat("%d pads in display list", added);
}

void UrObjAddConns() {
  int added = 0;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const DbConn* connection = ConnGetPtr(id);
    if (!connection || !box.overlaps(*connection)) continue;
    if (mustStop()) return;
    UrObjAdd(kConnectionEntry, 0, id, 0, connection->net);
    ++added;
  }
  OutFormat("%d connections in display list", added);
}

// ---------------------------------------------------------------- making both anew

/// A step of the work that failed, an interrupted one included, makes the list invalid for good.
bool loadList() {
  OutStr("UrObjValidate: Loading obj");
  UrObjStart();
  for (const auto step : {obsTextAdd, UrObjAddPads, UrObjAddConns})
    if (UrObjValid) step();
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
  if (boardHeader().strategyEntry != 0) GeoFillsFreeAll();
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
