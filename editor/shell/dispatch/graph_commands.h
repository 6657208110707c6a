// Pieces of the graphic windows' command handler that have a file of their own.
#pragma once

void initMenu();  ///< the answer to IDM_INIT: the state of every command of these windows
void UiGraphUndo();
void selectTool(int tool);  ///< by the person: the next click is for this tool alone
void toggleOnlineChecks();
void togglePlaceKind();

/// Routing by whole connections, by segments or with shoving, as the command names it.
int routeInStyle(int command);
