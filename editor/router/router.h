// The autorouter, as the rest of the editor knows it: this header and those beside it. Nobody else
// includes from its rooms; docs/router.md is the guide.
#pragma once

#include "editor/clearances/board_index.h"
#include "editor/clearances/clearances.h"
#include "editor/edits/free_vias/free_vias.h"
#include "editor/router/cells.h"
#include "editor/router/mapping.h"
#include "editor/router/router_state.h"
#include "editor/router/routing_window.h"

int UrAlloc();   ///< sets the router up for the current window, and begins its view; 1 when done
void UrClose();  ///< also when nothing is set up

/// What switch b asks for once the board is there: route it, and with k save it and end.
void startBatchRouting();

/// Takes up the header's grid, and lays the inner box into the map, which is stale when its margin
/// has changed. 0 when the grid or the map's place has.
int mzGridInit();
int MapCalcEstimatedMem(const DbSf* strategy);  ///< bytes for a map of its size

/// Sets the goal's `layerEnable`, and the vias to pick from, for the net.
void PrepNet(int net);
void WaveReset();  ///< what the last search has left in the maze goes

/// Straightens a copy of the connection with that display-list index; the board stays as it is.
void straightenConnCopy(int objIndex, DbConn* connection);
void hideGhost();  ///< of the path that is being looked for
