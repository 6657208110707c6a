// Stands in for the sheets and the query window until they are built.
#include <cmath>
#include <cstdio>
#include <cstdlib>

#include "editor/sheets/sheet.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/unbuilt.h"
#include "editor/views/views.h"

namespace {

const UnbuiltCommands commands{
    kStatisticsWindow, kPackageSheet, kPlaceStrategySheet, kStrategyLayerSheet, kSpacingSheet,
    kRouteStrategySheet, kSweepSheet, kQueryWindow, kApertureSheet, kDrillSheet,
    // The same by way of menus and pickers, and what begins in a sheet.
    cmd::kQueryButton, cmd::kGlobalSpacing, cmd::kPlaceStrategy, cmd::kRouteLayers,
    cmd::kRouteStrategy, cmd::kRouteSweeps, cmd::kNewQueryWindow, cmd::kSelectPackages,
    cmd::kSelectApertures, cmd::kShowDrills, cmd::kSelectFreeVias, cmd::kSelectTestPoints,
    cmd::kSelectJumpers, cmd::kAutoStatistics,
    // The names of layers.
    cmd::kLayerProperties, cmd::kChooseLayer};

}  // namespace

int StatViewProc(int) { return 0; }
int PackViewProc(int) { return 0; }
int PsViewProc(int) { return 0; }
int SfLayerViewProc(int) { return 0; }
int SpacingViewProc(int) { return 0; }
int SfViewProc(int) { return 0; }
int SweepViewProc(int) { return 0; }
int AperViewProc(int) { return 0; }
int DrillViewProc(int) { return 0; }

int QueryWindowCreate(WinBlock*, int) { return 0; }

/// By name, as in the query window. The window that asks is not told of its own probes.
void UiFindDialog() {
  QueryViewProc(cmd::kFind);
  UiDoProbe();
}
void UiLayerDialog() {}
void UiQueryUpdate() {}
int ThruObjCommand(int) { return 0; }
int SymObjCommand(int) { return 0; }
int ObsObjCommand(int) { return 0; }
int TextObjCommand(int) { return 0; }

const char* UiDoubleFromBase(double) { return ""; }
