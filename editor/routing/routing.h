// Routing by hand: the routing tools and the commands of the design and route windows.
#pragma once

#include "zibdb/records.h"

int UrRouteWinTool(int event);
int UrDesignWinTool(int event);
int UrRouteWinCommand(int command);
int UrDesignWinCommand(int command);

void UrWidthStep(int step);
int steerChoice(int command);
void steerBusy();
void UrAltDraw(int mode);  ///< 3 shows what is being edited, 4 hides it
void pourMarkersRefresh(int mode);
int LevObjCommand(int command);
void frViaTouchAll(int kind);
void frViaMatrixCommand();
void UcFrViaStitch();

extern int heldItems;  ///< of the routing tool; commands that need some ask this
