// What a board is made from: plots, drill tapes, apertures, and the colours they are shown in.
#pragma once

#include "zibdb/records.h"

int PPViewProc(int command);  ///< kind handler of the post-process sheet
void PPGerberPrefDialog();
void PPRunStart();
void PPProcessRow(int row);
void PPRunFinish(int mode);
void PPRowsReload();
void PPRowsSetLev();              ///< jobs that are about to be saved name their layer
void bindToLayer(DbReport& job);  ///< a job that was loaded shows this board's layer of that name
void DoPlots(int mode);
void DrillTapeRun();

int GerberAppRead(const char* path, int ask);  ///< 1 when the apertures are in the D-codes
int GerberAppWrite(char* path);                ///< under the board's name, which it puts in `path`

void ColorSetSwap();  ///< the display's own colours while a file is written
void ColorSetRestore();

/// The lines of a hole's symbol, around its centre; `text` tells their width. The hole is given by
/// half its size, as padstacks hold it.
void GeoDrdSymbol(int halfHole, int nonPlated, DbText* text, struct TextStrokes* strokes);
void GeoDrdUpdate();  ///< the drill chart follows the holes
