// Stands in for manufacturing output until it is built: the display has one set of colours, and
// the drill chart stays as the board has it.
#include "editor/output/output.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/unbuilt.h"

namespace {
const UnbuiltCommands commands{
    kPostProcessSheet,     cmd::kRunPostProcess, cmd::kDrillTape,
    cmd::kShowPostProcess, cmd::kGerberSettings, cmd::kPostProcessSettings,
    cmd::kPlotPreview,     cmd::kPlot,           cmd::kAutoPostProcess};
}

int PPViewProc(int) { return 0; }
void PPGerberPrefDialog() {}
void PPRunStart() {}
void PPProcessRow(int) {}
void PPRunFinish(int) {}
void PPRowsReload() {}
void DoPlots(int) {}
void DrillTapeRun() {}
void ColorSetSwap() {}
void ColorSetRestore() {}
void GeoDrdUpdate() {}
PostProcessScale postProcessScale;
void PPSetDefaults() {}
int PPDeviceUnits(const char*) { return 2; }
int DxfInit(const OutputJob*) { return 0; }
void PPRenderLayer(const OutputJob*) {}
void PPCloseOutput() {}
void PrintMgrInit(const OutputJob*) {}
void PrintMgrEnd() {}
