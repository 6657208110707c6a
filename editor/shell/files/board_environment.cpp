// What the windows keep across a change of the board, and the routing grid's temporary doubling.
#include "editor/shell/files/board_environment.h"

#include <algorithm>
#include <climits>
#include <utility>

#include "editor/base/preferences.h"
#include "editor/output/output.h"
#include "editor/router/router.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "messages/shell.h"
#include "zibdb.h"
#include "zibdb/font_check.h"
#include "zibdb/layer_table.h"
#include "zibdb/message_format.h"
#include "zibdb/running_sweep.h"

int BoardDb = 0;
int gridDoubled = 0;
int fatMap = 0;
short fatMapSaved[2] = {};

namespace {

using namespace texts::board_environment;

// 0 when none is waiting; UiCheckMap or UiRestoreEnvironment gives it back.
int savedTool = 0;  ///< while the board changes

bool isMapReady() { return UrState.allocated && UrState.mapValid && UrState.pushEnabled; }

// INT_MAX when no layer carries tracks, which UiVerifyGridDoubling takes as unknown.
int smallestClearance(int layers) {
  int smallest = INT_MAX;
  for (int layer = 1; layer <= layers; ++layer) {
    if (carriesTracks(layer)) smallest = std::min(smallest, int{LevGetPtr(layer)->trackToTrack});
  }
  return smallest;
}

/// Of a hundred nets or so.
int smallestWidth(int nets) {
  constexpr int kSample = 100;
  int smallest = INT_MAX;
  // 250 nets give a step of 3, so nets 1, 4, 7 up to 250 are read, 84 in all; up to 99 nets the
  // step is 1.
  for (int net = 1; net <= nets; net += nets / kSample + 1) {
    DbNet record;
    NetGet(net, &record);
    smallest = std::min(smallest, int{record.connWidth});
  }
  return smallest;
}

}  // namespace

// Call it while the board's database is the active one: AutoBackupTick later goes back to this
// number.
void noteBoardDatabase() {
  BoardDb = GetActiveDatabase();
  trueWidthOnNewBoard();
}

// Not 0 when gridDoubled has to flip, in either direction, so callers answer it with
// toggleGridDoubling.
int UiVerifyGridDoubling() {
  constexpr double kCoarse = 0.0255;  ///< inches from which the grid is fine as it is
  const dbView header = boardHeader();
  const int grid = gridDoubled ? header.routingGrid / 2 : header.routingGrid;
  const int clearance = smallestClearance(header.layerCount);
  const int width = smallestWidth(header.netCount);
  const bool isKnown = clearance != INT_MAX && width != INT_MAX;
  // A double, because both may still be INT_MAX here and their int sum would overflow.
  const double pitch = double{1} * clearance + width;
  // With grid 5, clearance 6, width 6 and a unit of 0.001 inch, the pitch is 12, or 0.012 inch, so
  // doubling is needed. Once doubled, the stored 10 is halved to 5 above, the result is the same
  // and nothing flips back.
  const bool isNeeded = isKnown && grid < pitch && pitch * header.baseUnitInches < kCoarse;
  return isNeeded != (gridDoubled != 0);
}

void toggleGridDoubling() {
  dbView header = boardHeader();
  header.routingGrid = gridDoubled ? header.routingGrid / 2 : header.routingGrid * 2;
  // Flipped only after the line above, which needs the old value to choose between halving and
  // doubling.
  gridDoubled = !gridDoubled;
  DbPut(&header);
}

void rebuildRouterTrees() {
  MzQTreeClose();
  MzQTreeInit();
  MzFrViaUpdate();
  MzQTreeClose();
  GeoDrdUpdate();
}

void UiCheckBoardOutline() {
  const int twin = ObsCheckBoardOutline();
  if (!twin) return;
  DbObs* const obstacle = ObsGetPtr(twin);
  const std::string text = messageText(kTwoOutlines, NameStr(obstacle->name));
  UMessage(text.c_str());
  // The message needs no current window, but the probe does.
  if (!Ui) return;
  Ui->probed = {.kind = kKindObstacle, .id = twin};
  SendProbe(kKindObstacle, twin, 0, 0);
}

void UiCheckMap() {
  if (!Ui) WinEnsureCurrent(1);
  UiCheckBoardOutline();
  if (!Ui || isSweepRunning()) return;
  bool hasChanged = !isMapReady();
  if (UiVerifyGridDoubling()) {
    toggleGridDoubling();
    hasChanged = true;
  }
  if (Ui->tool) {
    // Put aside so that the command below starts with no tool set.
    savedTool = std::exchange(Ui->tool, 0);
    hasChanged = true;
  }
  if (!hasChanged && !fatMap) return;
  const bool routes = Ui->kind == kRouteWindow || Ui->kind == kDesignWindow;
  // Set before the command goes out, so its handler starts from false in route and design windows,
  // true elsewhere.
  Ui->DRCEnabled = !routes;
  UiGraphCommand(routes ? cmd::kOnlineChecks : cmd::kPlaceMode);
  // The exchange clears savedTool before the command runs, so a nested call cannot send it twice.
  if (savedTool) UiGraphCommand(std::exchange(savedTool, 0));
}

void UiRestoreEnvironment() {
  if (!Ui || isSweepRunning()) return;
  if (savedTool) UiGraphCommand(std::exchange(savedTool, 0));
  Ui->DRCEnabled = Ui->returnKind == kDesignWindow;
  UiGraphCommand(cmd::kOnlineChecks);
  // The next call then starts with DRCEnabled false, unless the design kind has been stored again.
  Ui->returnKind = kRouteWindow;
}

void uiReset() {
  if (!Ui) return;
  UiRouteCommand(IDM_DEALLOC);
  EditSheetFree();
  UiRouteCommand(IDM_ALLOC);
  WinRedraw(0);
  UiUpdateStatus();
}

void loadStrokeFont() {
  if (!loadSuiteFont()) UFatalError(34109, "Cannot find VANTRY.FNT");
}

int UiFontInit() {
  WinOpenDefaultSet(1);
  UInitINITable();
  return 1;
}

void UiClose() {
  if (DebugMode) OutStr("UiClose");
  UCloseINITable();
}
