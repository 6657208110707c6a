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
    kStatisticsWindow, kLayerSheet, kPadstackSheet, kFootprintSheet, kPackageSheet, kComponentSheet,
    kNetSheet, kObstacleSheet, kTextSheet, kPlaceStrategySheet, kStrategyLayerSheet, kSpacingSheet,
    kRouteStrategySheet, kSweepSheet, kQueryWindow, kErrorSheet, kApertureSheet, kDrillSheet,
    // The same by way of menus and pickers, and what begins in a sheet.
    cmd::kQueryButton, cmd::kGlobalSpacing, cmd::kPlaceStrategy, cmd::kRouteLayers,
    cmd::kRouteStrategy, cmd::kRouteSweeps, cmd::kNewQueryWindow, cmd::kSheetPicker,
    cmd::kStrategyPicker, cmd::kSelectPackages, cmd::kSelectFootprints, cmd::kSelectPadstacks,
    cmd::kSelectApertures, cmd::kShowDrills, cmd::kSelectNets, cmd::kShowComponents,
    cmd::kSelectFreeVias, cmd::kSelectTestPoints, cmd::kSelectJumpers, cmd::kShowPadstacks,
    cmd::kShowLayers, cmd::kSelectNetRows, cmd::kAutoStatistics,
    // The names of layers.
    cmd::kLayerProperties, cmd::kChooseLayer};

}  // namespace

int StatViewProc(int) { return 0; }
int LevViewProc(int) { return 0; }
int ThruViewProc(int) { return 0; }
int SymViewProc(int) { return 0; }
int PackViewProc(int) { return 0; }
int CompViewProc(int) { return 0; }
int NetViewProc(int) { return 0; }
int ObsViewProc(int) { return 0; }
int TextViewProc(int) { return 0; }
int PsViewProc(int) { return 0; }
int SfLayerViewProc(int) { return 0; }
int SpacingViewProc(int) { return 0; }
int SfViewProc(int) { return 0; }
int SweepViewProc(int) { return 0; }
int DrcViewProc(int) { return 0; }
int AperViewProc(int) { return 0; }
int DrillViewProc(int) { return 0; }

int EditCommand(int) { return 0; }
void EditSheetFree() {}
int EditWindowCreate(WinBlock*, int) { return 0; }  // UWindowCreate does not come this far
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

int sheetCommand(const SheetSpec&, int) { return 0; }
std::vector<Row> selectedRows() { return {}; }
void selectRows(const std::vector<Row>&, int) {}
std::string cellText(int, int) { return {}; }
int rowCount() { return 0; }
std::string nameOf(int, int) { return {}; }
int longestName(int) { return 0; }
void showSelected(int, const std::string&) {}
void reportSelection(int, int, bool) {}
int loadSelected(int, BeforeLoading) { return 0; }
Refresh rebuildWhenCounted(std::initializer_list<int>) { return Refresh::None; }
int showPopup(const std::vector<int>&) { return 0; }
const char* UiDoubleFromBase(double) { return ""; }
