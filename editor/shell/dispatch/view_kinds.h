// Which function answers the commands of a window of some kind.
#pragma once

#include "editor/base/grid_doubling.h"
#include "editor/shell/commands.h"

using KindHandler = int (*)(int command);  ///< not 0 when it used the command

KindHandler handlerOfKind(int kind);  ///< null for a kind without one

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

/// Hands a command to the current window's kind. 1 when it was used; 0 also when there is no
/// current window.
int UiRouteCommand(int command);

int UiGraphCommand(int command);  ///< of the graphic windows
int UiWindowEvent(int command);   ///< what their own kind does with it
int UiToolEvent(int event);       ///< what the current tool does with it
void UiSetTool(int tool, int refresh);
int UiNoToolEvent(int event);
/// The tool to go back to after a datum or drill chart was placed.
extern int toolBeforeMark;
void drcDecision(int kind);  ///< takes up the routing map that the current tool needs
void UiShowDragSize();

// What outlives a board, and what follows when another one is loaded.
void loadStrokeFont();  ///< before any board: texts are measured as they are stored
int UiFontInit();       ///< once, after the start-up board: first windows, attribute names
void UiClose();
void uiReset();
void UiRestoreEnvironment();
void UiCheckMap();
void UiCheckBoardOutline();
int UiVerifyGridDoubling();  ///< 1 when the grid must be doubled, or is and need not be
void toggleGridDoubling();   ///< in the header, which it writes
void rebuildRouterTrees();   ///< and the drill chart
void UiUndo();

/// While set, routing strategy 0 holds an enlarged map; these are its own limits.
extern int fatMap;
extern short fatMapSaved[2];
