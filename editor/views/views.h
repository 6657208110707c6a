// The graphic windows as the rest of the editor uses them: painting, zoom, probe and toolbar.
#pragma once

#include <cstdint>

#include "zibdb/records.h"
#include "zibdb/views.h"

/// 1. The window owns the block from here on, also when it cannot open.
int GraphicsCreateWindow(WinBlock* block, int minimised);
int WinGraph(int command);  ///< a command of a graphic window; 1 when handled
void UpdateWindowCaption();

// ---------------------------------------------------------------- painting

void PaintGraphicWindow();  ///< the current window
/// Shows or hides the current layer in the current view.
extern "C" void SetLevelVisibility(int shown);
void toggleCurrentLayer();  ///< in all windows
/// Gives a colour rule that value in the open edit. When this hides or shows the rule's layer, what
/// has rules of its own there follows as after `toggleCurrentLayer`.
void recolourRule(int id, uint32_t value);
void followColors();  ///< all but the views, after a change of the colour rules
void ScreenPrint(int toFile, const char* file);
void DrawRouteWindowBox(int shown);
void DrawObsFill(const DbObs* obstacle, int mode);
void ThermLayerInit();

// The open edit.
void PaintAlt();              ///< after an edit step: the former state erased, the new one drawn
void PaintOriginal();         ///< as it was before the edit
void DrawAlt(int mode);       ///< every entry
void DrawAltLevel(int mode);  ///< what the innermost level changed
void DrawAltLast();           ///< erases the stored version of the newest entry

// ---------------------------------------------------------------- zoom and pointer

void ZoomToKeepCursor(int x, int y, int width, int height);  ///< all 0: the whole board
int ZoomCommand(int command);
void UiFindDialog();    ///< takes the pointer to a component, a pin or a place
void UiLayerDialog();   ///< makes a layer the current one
int MapWindowCenter();  ///< the routing map covers what is visible; 0: its grid has changed

/// Asks whether to go on with what has been selected. The second press of a double click, which the
/// box would swallow, comes after a yes.
bool askAboutClicked(const char* question);
int refusalsOfClicked();  ///< how often the answer was no

/// The crosshair over the whole view.
enum CrosshairStep { kCrosshairStart = 0, kCrosshairMove = 1, kCrosshairErase = 2 };
void FullCursorDraw(int step, int x, int y);
void eraseCrosshair();           ///< when it is shown
void pauseCrosshair(int moves);  ///< erased, and away for the next moves
struct FullCursor {
  int erased = 1;
  int skip = 0;  ///< moves without a crosshair; below 0 none until the frame is active again
  int x = 0, y = 0;
};
extern FullCursor fullCursor;

// ---------------------------------------------------------------- probe and highlight

void UHighlightObject(int kind, int id, int subIndex);  ///< all 0: only the former one goes out
void UiDoProbe();
void HighlightLastClear();
void HighlightForgetEdited();
int UiProbeString(const char* text, int column, int mode);
int QueryViewProc(int command);  ///< kind handler of the query window

// ---------------------------------------------------------------- the router's display list

int UrObjValidate(int reload);  ///< 1 when list and map are valid
void UrObjInvalidate();

// ---------------------------------------------------------------- toolbar

int ToolbarInit();
int ToolbarSetState(int command, int state);  ///< 1 enabled, 2 greyed, 3 down, 4 up
void ToolbarSetField(int field, const char* text, int force);
void ToolbarRefresh();
void ToolbarOverview();
