// Stands in for the autorouter until it is built: nothing is routed, and its map has a place and a
// size, but no cells to fill.
#include <cstdlib>
#include <cstring>

#include "editor/router/router.h"
#include "editor/shell/board_commands.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame.h"
#include "editor/shell/unbuilt.h"
#include "zibdb.h"

namespace {
const UnbuiltCommands commands{cmd::kRouteBoard,
                               cmd::kRouteResume,
                               cmd::kRoutingPass,
                               30230,
                               30262,
                               30270,
                               30272,
                               30274,
                               30276,
                               29661,
                               29662,
                               29664,
                               29666,
                               29670,
                               29676,
                               29678,
                               29680,
                               29682,
                               30910,
                               30914,
                               30916,
                               30928};
}

/// As if nothing were left to route.
void startBatchRouting() {
  if (!hasSwitch('k')) return;
  checkEnvironment();
  if (!*SaveFilename) std::strcpy(SaveFilename, LoadFilename);
  const int saved = DbSave(SaveFilename, 0);
  restoreEnvironment();
  dbView header;
  DbGet(&header);
  header.modified = 0;  // or the exit would save again, over the board that was routed
  DbPut(&header);
  if (!saved) exitStatus = EXIT_FAILURE;
  postToFrame(cmd::kExit);
}

void straightenConnCopy(int, DbConn*) {}
void WaveReset() {}
void MzLevTableUpdate() {}
void MzFrViaResetCount() {}
int MzFrViaUpdate() { return 0; }
void MzQTreeInit() {}
void MzQTreeClose(void*) {}
void MapEraseConns() {}
int MapConns() { return 1; }
int MapAll() { return 1; }
