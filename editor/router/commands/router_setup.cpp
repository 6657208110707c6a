// The router's set-up, which the design window takes up and gives back, and each sweep anew.
#include "editor/placer/placer.h"
#include "editor/router/maze/maze.h"
#include "editor/router/router.h"
#include "editor/router/strategy.h"
#include "editor/router/switches.h"
#include "editor/shell/commands.h"
#include "editor/shell/files/board_environment.h"
#include "editor/shell/frame/status.h"
#include "editor/views/views.h"
#include "messages/router.h"
#include "zibdb.h"
#include "zibdb/busy_cursor.h"
#include "zibdb/canvas.h"

namespace {

using texts::router::kTextNoMap;

/// What the enabled passes of the strategy need.
void notePassNeeds() {
  const DbSf& strategy = UrState.strategy;
  // A strategy without layers leaves the three flags as UrClose() set them, so the router does not
  // count as ready.
  if (strategy.usedLayers <= 0) return;
  // Pass 0 is looked at only when the board has no strategy entry of its own.
  for (int pass = boardHeader().strategyEntry == 0 ? 0 : 1; pass <= kLastPass; ++pass) {
    const int word = strategy.passFlags[pass];
    if (!(word & kPassEnabled)) continue;
    UrState.routerReady = true;
    // Any enabled pass makes the router ready, but pushing also needs a map that is not fat and a
    // pass that uses the maze, cleans up or reduces vias.
    if (fatMap || !(word & (kPassMaze | kPassCleanUp | kPassReduceVias))) continue;
    UrState.pushEnabled = true;
    // A hop cost of 99 allows hops and 100 does not. One such pass is enough for the whole
    // strategy.
    if (strategy.hopCost[pass] < 100 && !(word & kPassFast)) UrState.hopEnabled = true;
  }
}

void noteLayers() {
  UrState.anyLayerFlag8 = false;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    if (LevGetPtr(layer)->flags & kLayerJumper) UrState.anyLayerFlag8 = true;
}

void forgetTestedConnections() {
  for (int id = 1; id <= boardHeader().connectionCount; ++id)
    if (DbConn* const connection = ConnGetPtr(id)) connection->flags &= ~kConnTested;
}

int BoardAlloc() {
  const BusyCursor busy;
  noteLayers();
  notePassNeeds();
  UrState.routeWindowMap = Ui->kind == kRouteWindow;
  if (UrState.routeWindowMap) {
    // Two cells for each step and one for the closing edge: a mapWidth of 100 gives 201 cells.
    UrState.cellsX = 2 * UrState.strategy.mapWidth + 1;
    UrState.cellsY = 2 * UrState.strategy.mapHeight + 1;
  }
  MzGoal.remainingCount = MzGoal.objIndex = MzGoal.connIndex = MzGoal.passIndex = 0;
  MzGoal.shoveLevel = kShoveDeep;
  // The sizes and needs above must be settled before the maze is set up. If that fails, UrClose()
  // takes the flags back and 0 is returned.
  if (!mzInit(UrState.routeWindowMap)) {
    UrClose();
    UStatusBeep(LangStr(kTextNoMap));
    return 0;
  }
  if (DebugMode || routerSwitches.testOptions) HeapReport();
  forgetTestedConnections();
  return 1;
}

}  // namespace

int UrAlloc() {
  OutStr("UrAlloc: Starting");
  // Gives up the former set-up first, so that calling this again for each sweep starts from
  // cleared flags.
  UrClose();
  PlTreeClose();
  if (hasSwitch('g')) routerSwitches.rtTestFlags |= kTestOption1;
  if (hasSwitch('h')) routerSwitches.rtTestFlags |= kTestOption2;
  if (DrawInit() != 1) return 0;
  // Without a loaded board there is nothing to map, and the set-up still succeeds.
  if (boardHeader().loaded) {
    readStrategy();
    if (!BoardAlloc()) return 0;
  }
  UrState.allocated = true;
  return 1;
}

void UrClose() {
  UrObjInvalidate();
  mzClose();
  UrState.allocated = UrState.routeWindowMap = false;
  // notePassNeeds() only ever sets these, so without this reset the needs of an earlier strategy
  // would linger.
  UrState.routerReady = UrState.pushEnabled = UrState.hopEnabled = false;
}
