// What a board is made from: plots, drill tapes, apertures, and the colours they are shown in.
#pragma once

#include <string>

#include "zibdb/records.h"

int PPViewProc(int command);  ///< kind handler of the post-process sheet
void PPGerberPrefDialog();
void PPRunStart();
void PPProcessRow(int row);
void PPRunFinish(int mode);
void PPRowsReload();  ///< default jobs, unless a person has made or changed some
void PPRowsSetLev();  ///< jobs that are about to be saved name their layer
/// A job that was loaded shows this board's layer of that name. False when it shows fewer than in
/// its file; without any it is switched off.
bool bindToLayer(DbReport& job);
void DoPlots(int mode);
void DrillTapeRun();
std::string lineOnOpenConnections();  ///< pours must have been refilled
/// A line on places where copper of two nets touches. Nobody has looked for them while the online
/// checks are off.
std::string lineOnShorts();
/// A line on each plane that cannot be made, and on each net that its planes' films would part,
/// though it counts as complete. Pours must have been refilled.
std::string faultsOfPlanes();

int GerberAppRead(const char* path, int ask);  ///< 1 when the apertures are in the D-codes
int GerberAppWrite(const char* path);
void GerberFmtWrite();  ///< the same lines as ".FMT"

/// The precision is that of `reportSettings`; D-codes hold sizes as they are plotted.
struct PostProcessScale {
  int16_t multiplier = 1, divisor = 1;
};
extern PostProcessScale postProcessScale;
void PPSetDefaults();

/// A print or a DXF drawing of what the current window shows.
struct OutputJob {
  enum Device { kDxf = 1, kPrinter = 5 };

  std::string title;
  std::string file;  ///< in the board's folder, unless it names another
  int device = kPrinter;
  int units = 1;
  int offsetX = 0, offsetY = 0;
  bool toFile = false;
  bool automaticPlacement = true;  ///< in the middle of the page
  int rotation = 0;                ///< degrees
  int multiplier = 1, divisor = 1;
  bool mirrored = false;
  bool inColor = false;
  bool hollowPads = false;
};
int PPDeviceUnits(const char* device);  ///< 2: inches
// Each tells the person itself what went wrong.
int DxfInit(const OutputJob* job);
void PPRenderLayer(const OutputJob* job);
void PPCloseOutput();
void PrintMgrInit(const OutputJob* job);
void PrintMgrEnd();

void tellWritten(const std::string& path, const std::string& others = "");  ///< in the status line

bool isPreviewing();
void endPreview();     ///< the board is shown in its own colours again
void forgetPreview();  ///< its board has gone

/// The lines of a hole's symbol, around its centre; `text` tells their width. The hole is given by
/// half its size, as padstacks hold it.
void GeoDrdSymbol(int halfHole, int nonPlated, DbText* text, struct TextStrokes* strokes);
int DrillLayerFind();  ///< the layer of the drill drawing, 0 for none
void GeoDrdCount();    ///< the header's table follows the holes; a size without any may come back
void GeoDrdUpdate();   ///< so does the drill chart, which shows no size without holes
