// The way of a command below the frame: the window's kind, its running mode, its tool.
#pragma once

#include "editor/shell/commands.h"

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
/// With which the person has clicked, while other tools are offered that click; else kNoTool.
extern int toolOfClick;
void drcDecision(int kind);  ///< takes up the routing map that the current tool needs
void UiShowDragSize();
void UiUndo();
