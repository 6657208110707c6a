// The dialog for the units, grids and rotation steps of a board.
#include <array>
#include <cstring>
#include <string>

#include "editor/output/output.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/normal_grid.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/scopes.h"
#include "editor/shell/settings/board_settings.h"
#include "editor/shell/settings/length_field.h"
#include "editor/shell/settings/settings_dialogs.h"
#include "editor/shell/settings/units.h"
#include "messages/shell.h"
#include "zibdb.h"

namespace {

using namespace texts::system_settings;
using texts::unit_dialogs::kBadResolution;
using texts::unit_dialogs::kDisplayTitle;

constexpr int kResolution = 61416;

enum Grid { kVisible, kDetail, kPlacement, kRouting, kVia, kGrids };

struct GridRule {
  int smallest;
  int badText;    ///< messages
  int largeText;  ///< asks whether more than an inch is meant; 0 does not ask
};
constexpr GridRule kRules[kGrids] = {{0, kBadVisibleGrid, 0},
                                     {0, kBadDetailGrid, 0},
                                     {0, kBadPlacementGrid, 0},
                                     {1, kBadRoutingGrid, kLargeRoutingGrid},
                                     {0, kBadViaGrid, kLargeViaGrid}};
/// In which order they are checked.
constexpr Grid kCheckOrder[] = {kRouting, kVia, kVisible, kPlacement, kDetail};

struct Settings {
  int unitBefore = 0;
  std::array<LengthField, kGrids> grid;
  LengthField resolution;
  int rotationStep = 0, rotationGrid = 0;
};
Settings settings;

// ---------------------------------------------------------------- fields and header

void takeHeader() {
  const dbView h = boardHeader();
  settings.grid = {LengthField(kVisibleGrid, h.visibleGridX, h.visibleGridY),
                   LengthField(kDetailGrid, h.detailGridX, h.detailGridY),
                   LengthField(kPlacementGrid, h.placementGridX, h.placementGridY),
                   LengthField(kRoutingGrid, h.routingGrid, h.routingGrid),
                   LengthField(kViaGrid, h.viaGrid, h.viaGrid)};
  settings.resolution = LengthField(kResolution, h.displayResolution);
  settings.rotationStep = h.rotationStep ? int{h.rotationStep} : kQuarterTurn;
  settings.rotationGrid = h.rotationGrid ? int{h.rotationGrid} : 1;
}

void setUnit(int unit) {
  changeHeader([&](dbView& header) { header.displayUnit = static_cast<uint8_t>(unit); });
}

void showLengths() {
  for (LengthField& field : settings.grid) field.show();
  settings.resolution.show();
}

/// What has been typed keeps its length.
void showIn(int unit) {
  for (LengthField& field : settings.grid) field.read();
  settings.resolution.read();
  setUnit(unit);
  showLengths();
}

void convertWorkspace() {
  WorkspaceDialog();
  takeHeader();
  showLengths();
}

// ---------------------------------------------------------------- what can be wrong

bool refuse(const char* text, int field) {
  UMessage(text);
  UDSetFocus(field);
  return false;
}

bool isGridGood(Grid which, const dbView& header) {
  LengthField& field = settings.grid[which];
  const GridRule& rule = kRules[which];
  if (!field.read() || field.x() < rule.smallest || field.y() < rule.smallest)
    return refuse(LangStr(rule.badText), field.id());
  if (!rule.largeText) return true;
  if (field.x() * header.baseUnitInches > 1 && !UAskOkCancel(LangStr(rule.largeText))) {
    UDSetFocus(field.id());
    return false;
  }
  const bool mustBeEven = header.flags & kBoardMetric && header.resolution == 1;
  if (mustBeEven && field.x() % 2 != 0)
    return refuse("The large metric workspace requires that you use even numbered grid.",
                  field.id());
  return true;
}

bool readRotation(int id, int& rotation) {
  char typed[64];
  UDGetText(id, typed, sizeof typed);
  return ParseRotation(typed, &rotation) || (UDSetFocus(id), false);
}

bool isAllGood() {
  const dbView header = boardHeader();
  if (!settings.resolution.read() || settings.resolution.x() <= 0)
    return refuse(LangStr(kBadResolution), kResolution);
  for (const Grid grid : kCheckOrder)
    if (!isGridGood(grid, header)) return false;
  return readRotation(kRotationStep, settings.rotationStep) &&
         readRotation(kRotationGrid, settings.rotationGrid);
}

// ---------------------------------------------------------------- the dialog

dbView withSettings(dbView h) {
  const auto& grid = settings.grid;
  h.displayResolution = settings.resolution.x();
  h.visibleGridX = grid[kVisible].x();
  h.visibleGridY = grid[kVisible].y();
  h.detailGridX = grid[kDetail].x();
  h.detailGridY = grid[kDetail].y();
  h.placementGridX = grid[kPlacement].x();
  h.placementGridY = grid[kPlacement].y();
  h.routingGrid = grid[kRouting].x();
  h.viaGrid = grid[kVia].x();
  h.rotationStep = static_cast<int16_t>(settings.rotationStep);
  h.rotationGrid = static_cast<int16_t>(settings.rotationGrid);
  return h;
}

bool sameGrids(const dbView& a, const dbView& b) {
  return a.routingGrid == b.routingGrid && a.viaGrid == b.viaGrid &&
         a.placementGridX == b.placementGridX && a.placementGridY == b.placementGridY &&
         a.detailGridX == b.detailGridX && a.detailGridY == b.detailGridY;
}

void markForRepair() {
  dbView header = boardHeader();
  header.flags |= kPendingConnections;
  DbPut(&header);
}

void apply() {
  const WaitCursor wait;
  const int unit = boardHeader().displayUnit;
  setUnit(settings.unitBefore);  // so that another unit counts as a change, too
  const dbView before = boardHeader();
  dbView header = withSettings(before);
  header.displayUnit = static_cast<uint8_t>(unit);
  storeSettings(header);

  if (AltGetDepth() == 0) DbRepair();
  if (Ui && (Ui->kind == kPlaceWindow || Ui->kind == kLibraryWindow)) markForRepair();
  if (unit != settings.unitBefore) GeoDrdUpdate();
  if (!sameGrids(before, header)) UBroadcastCommand(IDM_GRID_CHANGED);
  if (unit != settings.unitBefore || before.visibleGridX != header.visibleGridX ||
      before.visibleGridY != header.visibleGridY)
    WinRedrawAll();
  UiUpdateStatus();
}

int onDialog(int reason) {
  if (reason == ud::kCancel) setUnit(settings.unitBefore);
  if (reason == ud::kOk) return isAllGood();
  if (reason == kWorkspace) convertWorkspace();
  if (const int unit = unitOfButton(reason)) showIn(unit);
  return 0;
}

/// The grid that the current tool works on.
int fieldOfTool() {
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

void addLength(const LengthField& field, int width) {
  UDAddEdit(0, field.id(), ud::kNewRow, width, field.shown().c_str(), -1, 1);
}

void addRotation(int id, int rotation) {
  constexpr int kWidth = 15;
  char text[64];
  FormatRotation(text, rotation);
  UDAddEdit(0, id, ud::kNewRow, kWidth, text, -1, 1);
}

void describe() {
  constexpr int kResolutionWidth = 10, kGridWidth = 8;
  UDBeginGroup(kDisplayTitle, ud::kNewRow, 1);
  addUnitButtons();
  UDAddEditText(0, kResolution, "&Display Resolution:", ud::kNewRow, kResolutionWidth,
                settings.resolution.shown().c_str(), 1);
  UDEndGroup();
  UDBeginGroup(kGridGroup, ud::kSameRow, 1);
  for (const LengthField& field : settings.grid) addLength(field, kGridWidth);
  UDEndGroup();
  UDBeginGroup(kRotationGroup, ud::kNewRow, 1);
  addRotation(kRotationStep, settings.rotationStep);
  addRotation(kRotationGrid, settings.rotationGrid);
  UDEndGroup();
  UDAddButton(ud::kPushButton, kWorkspace, ud::kNewRow, 0, 1);
  if (const int field = fieldOfTool()) UDSetFocus(field);
}

}  // namespace

void SystemSettingsDialog() {
  const NormalGrid normal;
  chooseReadableUnit();
  settings.unitBefore = boardHeader().displayUnit;
  takeHeader();
  if (!UDCreate(onDialog, kTitle, nullptr)) return;
  describe();
  if (UDRun()) apply();
}
