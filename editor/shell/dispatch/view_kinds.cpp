// The road of a command from the current window to the function that knows its kind.
#include "editor/shell/dispatch/view_kinds.h"

#include "editor/output/output.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/views/views.h"

namespace {

struct KindEntry {
  int kind;
  KindHandler handler;
};

constexpr KindEntry kKinds[] = {
    {kStatisticsWindow, StatViewProc},
    {kRouteWindow, UiGraphCommand},
    {kDesignWindow, UiGraphCommand},
    {kDensityWindow, UiGraphCommand},
    {kLibraryWindow, UiGraphCommand},
    {kPlaceWindow, UiGraphCommand},
    {kLayerSheet, LevViewProc},
    {kPadstackSheet, ThruViewProc},
    {kFootprintSheet, SymViewProc},
    {kPackageSheet, PackViewProc},
    {kComponentSheet, CompViewProc},
    {kNetSheet, NetViewProc},
    {kObstacleSheet, ObsViewProc},
    {kTextSheet, TextViewProc},
    {kColorSheet, ColorViewProc},
    {kPlaceStrategySheet, PsViewProc},
    {kStrategyLayerSheet, SfLayerViewProc},
    {kSpacingSheet, SpacingViewProc},
    {kRouteStrategySheet, SfViewProc},
    {kSweepSheet, SweepViewProc},
    {kPostProcessSheet, PPViewProc},
    {kQueryWindow, QueryViewProc},
    {kErrorSheet, DrcViewProc},
    {kApertureSheet, AperViewProc},
    {kDrillSheet, DrillViewProc},
};

}  // namespace

// A kind missing from the table gives null, so callers must test before they call. The scan stops
// at the first match, so a second row for the same kind would have no effect.
KindHandler handlerOfKind(int kind) {
  for (const KindEntry& entry : kKinds)
    if (entry.kind == kind) return entry.handler;
  return nullptr;
}

int UiRouteCommand(int command) {
  if (!Ui) return 0;
  const KindHandler handler = handlerOfKind(Ui->kind);
  // The window's own handler goes first; the general answers below apply only when it returns 0 or
  // the kind has none.
  if (handler && handler(command)) return 1;
  switch (command) {
    case IDM_GRID_CHANGED:
      // Counts as dealt with even when the window had no use for it.
      return 1;
    case cmd::kUndo:
      UiUndo();
      return 1;
    case cmd::kAfterPaint:
      // Reached from windows of other kinds too; the comparison brings whatever the handler
      // returns down to 0 or 1.
      return QueryViewProc(command) != 0;
    default:
      return 0;
  }
}
