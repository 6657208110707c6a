// Stands in for routing by hand until it is built. The design window works without it.
#include "editor/routing/routing.h"
#include "editor/shell/commands.h"
#include "editor/shell/unbuilt.h"

namespace {
const UnbuiltCommands commands{kRouteTool,
                               kShoveTool,
                               kAutoPathTool,
                               kSteerTool,
                               kManualShoveTool,
                               cmd::kSegmentEditing,
                               cmd::kDefaultRouting,
                               cmd::kVertexRouting,
                               30238,
                               30556,
                               30554,
                               34444,
                               34446,
                               34448,
                               34468,
                               34470,
                               34474,
                               34482,
                               34502};
}

int UrRouteWinTool(int) { return 0; }
int UrDesignWinTool(int) { return 0; }
void UrWidthStep(int) {}
int LevObjCommand(int) { return 0; }
void frViaTouchAll(int) {}
int heldItems = 0;
