// The autorouter, as far as the rest of the editor needs it to keep its list and map up to date.
// Those who route or check include the headers of its rooms; docs/router.md is the guide.
#pragma once

#include "editor/clearances/board_index.h"
#include "editor/clearances/clearances.h"
#include "editor/edits/free_vias/free_vias.h"
#include "editor/router/maze/mapping.h"
#include "editor/router/maze/maze.h"
#include "editor/router/maze/routing_window.h"
#include "editor/router/maze/search.h"
#include "editor/router/router_state.h"
#include "editor/router/tidy/tidy.h"

int UrAlloc();   ///< sets the router up for the current window, and begins its view; 1 when done
void UrClose();  ///< also when nothing is set up

/// What switch b asks for once the board is there: route it, and with k save it and end.
void startBatchRouting();
