// The dialog for the units, grids and rotation steps of a board.
#include <algorithm>
#include <array>

#include "editor/base/lookups.h"
#include "editor/dialogs/forms/form.h"
#include "editor/output/output.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/normal_grid.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/scopes.h"
#include "editor/shell/settings/board_settings.h"
#include "editor/shell/settings/settings_dialogs.h"
#include "editor/shell/settings/unit_dialogs.h"
#include "messages/shell.h"
#include "zibdb.h"

namespace {

using namespace texts::system_settings;
using dialogs::Form, dialogs::refuse;
using texts::unit_dialogs::kBadResolution;
using texts::unit_dialogs::kDisplayTitle;

constexpr int kResolution = 61416;

// Changes the board's header at once, while the dialog is still open. SystemSettingsDialog
// therefore puts the earlier unit back when the dialog ends.
void setUnit(int unit) {
  changeHeader([&](dbView& header) { header.displayUnit = static_cast<uint8_t>(unit); });
}

/// As the dialog shows them.
dbView settingsNow() {
  // The replacements for 0 are made in a copy for display only. An untouched rotation field leaves
  // the stored 0 alone, since settingsIn starts from the header itself.
  dbView header = boardHeader();
  if (header.rotationStep == 0) header.rotationStep = kQuarterTurn;
  if (header.rotationGrid == 0) header.rotationGrid = 1;
  return header;
}

struct GridField {
  int id;
  Point grid;
};

// Pairs each field with its grid, so that building the dialog and refreshing it after a conversion
// use the same list. Routing and via grids are one number in the header and appear with equal x
// and y.
std::array<GridField, 5> gridFields(const dbView& h) {
  return {{{kVisibleGrid, {h.visibleGridX, h.visibleGridY}},
           {kDetailGrid, {h.detailGridX, h.detailGridY}},
           {kPlacementGrid, {h.placementGridX, h.placementGridY}},
           {kRoutingGrid, {h.routingGrid, h.routingGrid}},
           {kViaGrid, {h.viaGrid, h.viaGrid}}}};
}

// ---------------------------------------------------------------- what was entered

Point gridIn(const Form& form, int id, int complaint, Point now, int smallest = 0) {
  // An empty field gives the present grid, which then has to pass the same lower limit.
  const Point grid = form.grid(id, LangStr(complaint)).value_or(now);
  // Testing the smaller of the two covers both directions: with a limit of 1, a grid of 5 by 0 is
  // refused.
  if (std::min(grid.x, grid.y) < smallest) refuse(id, complaint);
  return grid;
}

/// Of a grid for copper, which is as wide as it is high.
int copperGridIn(const Form& form, int id, int complaint, int now, int smallest, int tooLarge) {
  const dbView header = boardHeader();
  // Only x is used from here on; a different y is dropped.
  const int grid = gridIn(form, id, complaint, {now, now}, smallest).x;
  // A grid above one inch is allowed but has to be confirmed. With a base unit of 0.001 inch, 1500
  // is 1.5 inches and asks, while 500 does not.
  if (grid * header.baseUnitInches > 1) dialogs::confirm(id, LangStr(tooLarge));
  // On a metric board with resolution 1 an odd grid such as 25 is refused and 24 is accepted.
  const bool mustBeEven = header.flags & kBoardMetric && header.resolution == 1;
  if (mustBeEven && grid % 2 != 0) refuse(id, kNeedsEvenGrid);
  return grid;
}

int16_t rotationIn(const Form& form, int id, int16_t now) {
  int rotation = now;
  // An untouched field is not parsed at all, so the stored step survives even if its displayed
  // text differs from it.
  const bool isGood = !form.isTouched(id) || ParseRotation(form.text(id).c_str(), &rotation);
  if (!isGood) throw dialogs::Refusal{id};
  return static_cast<int16_t>(rotation);
}

dbView settingsIn(const Form& form) {
  // Works on a copy that already holds the unit picked in the open dialog. A refusal part of the
  // way down leaves the board's header as it was.
  dbView h = boardHeader();
  h.displayResolution = form.length(kResolution, kBadResolution).value_or(h.displayResolution);
  if (h.displayResolution <= 0) refuse(kResolution, kBadResolution);
  h.routingGrid =
      copperGridIn(form, kRoutingGrid, kBadRoutingGrid, h.routingGrid, 1, kLargeRoutingGrid);
  h.viaGrid = copperGridIn(form, kViaGrid, kBadViaGrid, h.viaGrid, 0, kLargeViaGrid);
  const Point visible =
      gridIn(form, kVisibleGrid, kBadVisibleGrid, {h.visibleGridX, h.visibleGridY});
  h.visibleGridX = visible.x, h.visibleGridY = visible.y;
  const Point placement =
      gridIn(form, kPlacementGrid, kBadPlacementGrid, {h.placementGridX, h.placementGridY});
  h.placementGridX = placement.x, h.placementGridY = placement.y;
  const Point detail = gridIn(form, kDetailGrid, kBadDetailGrid, {h.detailGridX, h.detailGridY});
  h.detailGridX = detail.x, h.detailGridY = detail.y;
  h.rotationStep = rotationIn(form, kRotationStep, h.rotationStep);
  h.rotationGrid = rotationIn(form, kRotationGrid, h.rotationGrid);
  return h;
}

// ---------------------------------------------------------------- what changes

bool sameGrids(const dbView& a, const dbView& b) {
  // The visible grid is left out on purpose of the comparison: it affects only what is drawn, and
  // apply tests it separately for the redraw.
  return a.routingGrid == b.routingGrid && a.viaGrid == b.viaGrid &&
         a.placementGridX == b.placementGridX && a.placementGridY == b.placementGridY &&
         a.detailGridX == b.detailGridX && a.detailGridY == b.detailGridY;
}

void apply(const dbView& header) {
  const WaitCursor wait;
  // Has to be read before storeSettings, or there would be nothing left to compare with.
  const dbView before = boardHeader();
  storeSettings(header);
  const bool isOtherUnit = header.displayUnit != before.displayUnit;

  // The repair is run only when no edit level is open.
  if (AltGetDepth() == 0) DbRepair();
  if (Ui && (Ui->kind == kPlaceWindow || Ui->kind == kLibraryWindow))
    changeHeader([](dbView& pending) { pending.flags |= kPendingConnections; });
  if (isOtherUnit) GeoDrdUpdate();
  // Other parts hear of a new grid only if one of the working grids differs, so changing just a
  // rotation step sends nothing.
  if (!sameGrids(before, header)) UBroadcastCommand(IDM_GRID_CHANGED);
  if (isOtherUnit || before.visibleGridX != header.visibleGridX ||
      before.visibleGridY != header.visibleGridY)
    WinRedrawAll();
  UiUpdateStatus();
}

// ---------------------------------------------------------------- the dialog

/// The grid that the current tool works on.
int fieldOfTool() {
  // The answer is 0 without a window, and also for a tool that has no grid in the dialog.
  if (!Ui) return 0;
  switch (Ui->tool) {
    case kRouteTool:
    case kPlainPathTool:
    case kManualShoveTool:
      return kRoutingGrid;
    case kDatumTool:
    case kMatrixTool:
    case 30418:
    case kComponentTool:
    case kPinTool:
    case kGateSwapTool:
      return kPlacementGrid;
    case kDrillChartTool:
    case kDimensionTool:
    case kTextTool:
    case kObstacleTool:
    case kBlockTool:
      return kDetailGrid;
    case kMeasureTool:
      return kVisibleGrid;
    default:
      return 0;
  }
}

void convertWorkspace(Form& form) {
  WorkspaceDialog();
  // The header is read again because the workspace dialog may have converted the board, which
  // would leave the numbers in the open form out of date.
  const dbView now = boardHeader();
  form.showLength(kResolution, now.displayResolution);
  for (const auto& [id, grid] : gridFields(now)) form.showGrid(id, grid);
}

void describe(Form& form) {
  constexpr int kRotationWidth = 15;
  // Uses the version with replaced zeros, so the rotation fields never open with 0.
  const dbView now = settingsNow();
  form.group(kDisplayTitle, [&] {
    form.radios(kDisplayUnits, now.displayUnit);
    form.labelledLength(kResolution, LangStr(kDisplayResolution), now.displayResolution);
  });
  const auto grids = [&] {
    for (const auto& [id, grid] : gridFields(now)) form.gridEdit(id, grid);
  };
  form.group(kGridGroup, grids, 1, ud::kSameRow);
  form.group(kRotationGroup, [&] {
    form.edit(kRotationStep, kRotationWidth, rotationText(now.rotationStep));
    form.edit(kRotationGrid, kRotationWidth, rotationText(now.rotationGrid));
  });
  form.button(kWorkspace, [&form] { convertWorkspace(form); });
  // Each handler keeps references to the form and to an entry of kDisplayUnits. Both outlive
  // describe: the form belongs to the caller and the table is global.
  for (const dialogs::Option& unit : kDisplayUnits)
    form.on(unit.id, [&form, &unit] { form.changeUnit([&] { setUnit(unit.value); }); });
  form.beginAt({fieldOfTool()});
}

}  // namespace

void SystemSettingsDialog() {
  const NormalGrid normal;
  // Comes before the unit is noted and the form is built, so both start from a unit that the radio
  // buttons can show.
  chooseReadableUnit();
  const int unitBefore = boardHeader().displayUnit;
  Form form(kTitle);
  describe(form);
  dbView settings;
  // The entries are collected while the form still uses the unit picked in it. If the board was in
  // unit 1 and 4 was picked, settings holds 4, the header goes back to 1, and apply sees the
  // difference. After a cancel, only the return to 1 happens.
  const bool isAccepted = form.run([&] { settings = settingsIn(form); });
  setUnit(unitBefore);  // for good, or so that another one counts as a change
  if (isAccepted) apply(settings);
}
