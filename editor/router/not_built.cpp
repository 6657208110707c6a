// Stands in for the autorouter until it is built: nothing is routed, and its map has a place and a
// size, but no cells to fill.
#include <cstdlib>
#include <cstring>

#include "editor/router/router.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/unbuilt.h"
#include "editor/shell/files/board_commands.h"
#include "editor/shell/frame/frame.h"
#include "zibdb.h"

namespace {
const UnbuiltCommands commands{
    cmd::kRouteBoard,         cmd::kRouteResume,    cmd::kRoutingPass,
    cmd::kUnrouteSegment,     cmd::kUnrouteNet,     cmd::kRouteWindow,
    cmd::kRouteComponent,     cmd::kCheckWindow,    cmd::kRepeatPass,
    cmd::kExternalRouter,     cmd::kAutoRouteBoard, cmd::kAutoRouteWindow,
    cmd::kAutoRouteComponent, cmd::kAutoResume,     cmd::kAutoUnrouteBoard,
    cmd::kAutoUnrouteWindow,  cmd::kAutoUnrouteNet, cmd::kAutoUnrouteComponent,
    cmd::kShowMapObjects,     cmd::kShowMapCells,   cmd::kShowMapVias,
    cmd::kRouteNextConnection};
}

/// As if nothing were left to route.
void startBatchRouting() {
  if (!hasSwitch('k')) return;
  checkEnvironment();
  if (!*SaveFilename) std::strcpy(SaveFilename, LoadFilename);
  const int saved = DbSave(SaveFilename, 0);
  restoreEnvironment();
  changeHeader([&](dbView& header) {
    header.modified = 0;  // or the exit would save again, over the board that was routed
  });
  if (!saved) exitStatus = EXIT_FAILURE;
  postToFrame(cmd::kExit);
}
