// Stands in for routing by hand until it is built. The design window works without it.
#include "editor/routing/routing.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/unbuilt.h"

namespace {
const UnbuiltCommands commands{kRouteTool,
                               kShoveTool,
                               kAutoPathTool,
                               kSteerTool,
                               kManualShoveTool,
                               cmd::kUnrouteSegment,
                               cmd::kUnrouteNet,
                               cmd::kAutoUnrouteBoard,
                               cmd::kAutoUnrouteWindow,
                               cmd::kAutoUnrouteNet,
                               cmd::kAutoUnrouteComponent,
                               cmd::kRouteNextConnection,
                               cmd::kSegmentEditing,
                               cmd::kDefaultRouting,
                               cmd::kVertexRouting,
                               cmd::kWider,
                               cmd::kNarrower,
                               cmd::kShowNet};
}

int UrRouteWinTool(int) { return 0; }
int UrDesignWinTool(int) { return 0; }
void UrWidthStep(int) {}
int heldItems = 0;
int unrutArea(int, DbConn*) { return 0; }

static int currentVia = 1;
int UrViaGetCurrent() { return currentVia; }
void UrViaSetCurrent(int via) { currentVia = via; }
