// Stands in for routing by hand until it is built. The design window works without it.
#include "editor/routing/routing.h"
#include "editor/shell/commands.h"
#include "editor/shell/unbuilt.h"
#include "editor/shell/view_kinds.h"
#include "editor/views/views.h"
#include "zibdb/drawing.h"

namespace {
const UnbuiltCommands commands{kRouteTool,
                               kShoveTool,
                               kAutoPathTool,
                               kSteerTool,
                               kManualShoveTool,
                               cmd::kSegmentEditing,
                               cmd::kDefaultRouting,
                               cmd::kVertexRouting,
                               cmd::kOnlineChecks,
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
int UrRouteWinCommand(int command) { return UrDesignWinCommand(command); }

int UrDesignWinCommand(int command) {
  switch (command) {
    case IDM_ALLOC:
      return DrawInit();
    case IDM_DEALLOC:
      ViewGraphicsClose();
      return 1;
    case IDM_ALT_NOTIFY:
      PaintAlt();
      return 1;
    default:
      return UiToolEvent(command);
  }
}

void UrWidthStep(int) {}
int LevObjCommand(int) { return 0; }
void frViaTouchAll(int) {}
int heldItems = 0;
