// The windows inside the frame, as a set.
#pragma once

struct WinRecord;

/// Opens a window of that kind, or brings the open one to the front unless `another`. 1 when there
/// is one.
extern "C" int UWindowCreate(int kind, int minimised, int another);
int WinOpenDefaultSet(int another);
/// Null when none is open. The design window answers for all its kinds.
void* windowOfKind(int kind);
/// Whether a window works with them, whichever is current. The place mode leaves them on.
bool areChecksOnline();

void WinRedraw(int rebuild);                 ///< the current window
void WinRedrawAll(bool withCurrent = true);  ///< rebuilds every window: sheets scroll to their top
void ViewReinitAll();                        ///< after a change of colours or layers
void ViewRepaintAll();                       ///< at once
/// IDM_ALT_NOTIFY passes by the current window, IDM_PROBE_NOTIFY too when it is graphic.
void UBroadcastCommand(int command);
/// Before the board changes: no mode goes on, not below a zoom, nor in a minimised window.
void letGoEverywhere();
int WinEnsureCurrent(int graphic);  ///< 1 when a window (of that sort) is current now
/// -1 when the active window is graphic, else how many graphic windows there are.
int WinFindGraphic(WinRecord** found);
WinRecord* WinActiveRecord();
void WinSetLayer(int layer);
void USetFocus(void* window);
