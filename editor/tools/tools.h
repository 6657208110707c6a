// The editing tools of the graphic windows, and what others ask of them.
#pragma once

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

int PlaceWindowCommand(int command);  ///< of windows in the place and the library kind
int NetObjCommand(int command);       ///< for the selected nets

int UrCopyRoutesChoice(int command);  ///< the mode in which copied routes are placed

int UpReconnNets();  ///< how many nets were reconnected
int UpPickArea();
void UpSpreadSelected();
void UpRenameSelected();
void ErrorSelectArea(int all);
void RenameDirDialog();
void PsOptionsDialog();
const char* ConnToolModeText();  ///< for the window's caption

/// Fills of copper that the open edit touches are dropped; 1 when there was one.
int ObsAltInvalidatePours();
int AltInvalidatePours(int mode);
void AltAddCompConns(int withRoute);  ///< those of the edit's components come into the edit
extern int totalLengthStale;

/// The connection lines that a component drag in the place window keeps.
struct DragLine {
  int x1, y1, x2, y2;
};
int dragLineCount();
DragLine dragLine(int index);  ///< from 0
int NetSelectDialog();  ///< puts the nets that match into the open edit; not 0 when there are some
