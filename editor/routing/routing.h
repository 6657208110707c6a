// Routing by hand: the routing tools and the commands of the design and route windows.
#pragma once

#include "zibdb/records.h"

int UrRouteWinTool(int event);
int UrDesignWinTool(int event);
int UrRouteWinCommand(int command);
int UrDesignWinCommand(int command);

void UrWidthStep(int step);
int LevObjCommand(int command);
void frViaTouchAll(int kind);

extern int heldItems;  ///< of the routing tool; commands that need some ask this
