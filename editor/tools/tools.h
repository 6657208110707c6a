// The editing tools of the graphic windows, and what others ask of them.
#pragma once

#include "editor/tools/components/placing.h"
#include "zibdb/records.h"

// Tool handlers: an event of the window, not 0 when the tool used it.
int DatumTool(int event);
int DrillChartTool(int event);
int DimensionTool(int event);
int MeasureTool(int event);
int BlockTool(int event);
int TextTool(int event);
int PinTool(int event);
int ObsTool(int event);
int ConnTool(int event);
int ErrorTool(int event);

bool isOnText();     ///< the pointer is inside one that the text tool can take
bool isOnOutline();  ///< the same, for the line of an obstacle

/// The mode in which the edit's first entry, an obstacle, is drawn or reshaped corner by corner.
int ObsAddChoice(int command);

int PlaceWindowCommand(int command);  ///< of windows in the place and the library kind
int NetObjCommand(int command);       ///< for the selected nets

int UrCopyRoutes();  ///< takes copies of the tracks in the drag box to the pointer; 1 when any
int UrCopyRoutesChoice(int command);  ///< the mode in which copied routes are placed

int UpReconnNets();     ///< how many nets were reconnected
int NetSelectDialog();  ///< puts the nets that match into the open edit; 1 when there are any
/// Deletes markers, all or those in the drag box, but for those that go by themselves; 1 when any.
int ErrorSelectArea(int inArea);
/// The middle of the box around the pads; without pads nothing is written.
void symPadCenter(int* x, int* y, const DbSym* footprint);
const char* ConnToolModeText();  ///< for the window's caption

void TotalLengthInvalidate();  ///< the status line sums up the connections anew
extern int totalLengthStale;

/// The connection lines that a component drag in the place window keeps.
struct DragLine {
  int x1, y1, x2, y2;
};
int dragLineCount();
DragLine dragLine(int index);  ///< from 0
