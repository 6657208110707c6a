// The kinds of windows, and which function answers the commands of one.
#pragma once

#include "editor/shell/commands.h"

/// Design, route, place, density and library windows show the board; all others are sheets or text.
constexpr bool isGraphicKind(int kind) {
  return kind == kRouteWindow || kind == kDesignWindow || kind == kDensityWindow ||
         kind == kLibraryWindow || kind == kPlaceWindow;
}
/// The design window in any of its kinds.
constexpr bool isDesignKind(int kind) {
  return kind == kRouteWindow || kind == kDesignWindow || kind == kPlaceWindow;
}
constexpr bool isRoutingTool(int tool) { return tool >= kRouteTool && tool <= kManualShoveTool; }

using KindHandler = int (*)(int command);  ///< not 0 when it used the command

KindHandler handlerOfKind(int kind);  ///< null for a kind without one
