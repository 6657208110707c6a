// Routing by hand: the routing tools and the commands of the design and route windows.
#pragma once

#include "editor/edits/reconnect.h"
#include "zibdb/records.h"

int UrRouteWinTool(int event);
int UrDesignWinTool(int event);
int UrRouteWinCommand(int command);
int UrDesignWinCommand(int command);

int UrWidthStep(int step);  ///< 1 when the width that is routed with has changed
int LevObjCommand(int command);
void editLoadedLayers();  ///< the dialog for those of the open edit, which ends with it
void frViaTouchAll(int kind);
void frViaMatrixCommand();
void UcFrViaStitch();

int UrViaGetCurrent();  ///< the padstack that the add-via command uses
void UrViaSetCurrent(int via);

/// Shows or hides the objects of the open edit as routing by hand does.
enum AltDrawMode : int { kAltDrawShow = 3, kAltDrawHide = 4, kAltDrawForget = 6 };
void UrAltDraw(int mode);

/// Unroutes what of the connection lies in the view's pick rectangle; not 0 when anything did.
int unrutArea(int command, DbConn* connection);
