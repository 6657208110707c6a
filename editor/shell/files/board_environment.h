// What outlives a board, and what follows when another one is loaded.
#pragma once

#include "editor/base/grid_doubling.h"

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

/// While set, routing strategy 0 holds an enlarged map; these are its own limits.
extern int fatMap;
extern short fatMapSaved[2];
