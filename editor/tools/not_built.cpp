// Stands in for the editing tools until they are built.
#include "editor/placer/hand/component_tool.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/unbuilt.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/tools/tools.h"
#include "editor/views/views.h"
#include "zibdb/drawing.h"

namespace {
// The list is handed over by the constructor of a static object, so no function here has to be
// called for it.
const UnbuiltCommands commands{
    kDatumTool, kDrillChartTool, kDimensionTool, kPinTool, kPinSwapTool, kTextTool, kObstacleTool,
    kConnectionTool, kErrorTool, kMeasureTool, kBlockTool,
    // What starts one of them, or works on what they hold.
    cmd::kPickPins, cmd::kPickTexts, cmd::kNewText, cmd::kPickDimensions, cmd::kPickObstacles,
    cmd::kNewObstacle, cmd::kPickConnections, cmd::kStartConnectionTool, cmd::kShowErrors,
    cmd::kDrillChartSettings, cmd::kMeasure, cmd::kNewMeasurement, cmd::kNewDimension,
    cmd::kPickErrors, cmd::kNextError, cmd::kSelectTexts, cmd::kSelectObstacles, cmd::kMarkBlock,
    cmd::kBlockSelectAll,
    // Reconnecting, picking by area, renaming, spreading, areas of errors.
    cmd::kAutoRefreshAll, cmd::kMoveDatum, cmd::kMoveDrillChart, cmd::kAutoSpreadAll,
    cmd::kAutoSpreadSelection, cmd::kAutoSpreadSelected, cmd::kAutoRepeatPass,
    cmd::kAutoConnectionsBoard, cmd::kAutoConnectionsWindow, cmd::kAutoRename,
    cmd::kRenameComponents, cmd::kPlaceSettings, cmd::kRenameOrder, cmd::kPlaceOptionsDialog};
}

// The tools answer 0 to whatever command comes, where PlaceWindowCommand below answers 1 for an
// event that it has dealt with.
int DatumTool(int) { return 0; }
int DrillChartTool(int) { return 0; }
int DimensionTool(int) { return 0; }
int MeasureTool(int) { return 0; }
int BlockTool(int) { return 0; }
int TextTool(int) { return 0; }
int PinTool(int) { return 0; }
int ObsTool(int) { return 0; }
int ConnTool(int) { return 0; }
int ErrorTool(int) { return 0; }

/// The library window works in this kind too, so it opens, and shows edits made elsewhere.
int PlaceWindowCommand(int command) {
  switch (command) {
    case IDM_ALLOC:
      // The result of DrawInit is passed on, so the window learns whether its drawing could be set
      // up.
      return DrawInit();
    case IDM_DEALLOC:
      ViewGraphicsClose();
      return 1;
    case IDM_ALT_NOTIFY:
      PaintAlt();
      return 1;
    default:
      // Events other than opening, closing and edits go to the handling that tools share.
      return UiToolEvent(command);
  }
}

// This function, UrCopyRoutesChoice, NetSelectDialog and UrCopyRoutes have the same signatures as
// those in net_commands.cpp, net_dialogs.cpp and route_copy.cpp. A program can link only one
// definition of each, so the one here must go when the other comes in.
int NetObjCommand(int) { return 0; }
int UrCopyRoutesChoice(int) { return 0; }
int UpReconnNets() { return 0; }
int UpPickArea() { return 0; }
void UpSpreadSelected() {}
void UpRenameSelected() {}
int ErrorSelectArea(int) { return 0; }
int NetSelectDialog() { return 0; }
int UrCopyRoutes() { return 0; }
// Nothing is written through the two pointers, so a caller keeps whatever it had in them.
void symPadCenter(int*, int*, const DbSym*) {}
// Only marks the total as out of date, and nothing is measured here.
void TotalLengthInvalidate() { totalLengthStale = 1; }
int UpPick() { return 0; }
int UpPickNext(int) { return 0; }
int UpPickAll() { return 0; }
// Every component counts as visible, whatever its layer or flags.
int CompPickVisible(const DbComp*) { return 1; }
void UpStartDrag() {}
void eraseDragLines(int) {}
void drawRemainder(int) {}
void PlaceRatsnestToggle(int) {}
void UpRotate(int) {}
void UpMirror(std::span<const int>) {}
void UpChangeFootprint() {}
void UpSetSelFlag(int) {}
void UpPlaceSelected() {}
void UpPackSelected() {}
int recalcCluster() { return 0; }
void UpPickCluster() {}
void UpClusterBreak() {}
// The record passed in stays as it is, so its extents are those that the caller gave.
void CompExtentsFromAlt(int, DbComp*) {}
int CompSingleLayer(int) { return 0; }
// The box moves together with the place, so it still encloses the part. By a way of (5, -2), an x
// of 10 with limits 8 and 12 becomes 15 with 13 and 17.
void moveComponent(DbComp& component, Point way) {
  for (int32_t* x : {&component.x, &component.xMin, &component.xMax}) *x += way.x;
  for (int32_t* y : {&component.y, &component.yMin, &component.yMax}) *y += way.y;
}
int UpRestartDrag() { return 0; }
int UpNonPlaceChanges() { return 1; }
int UpRipUpClear() { return 1; }
int CompTool(int) { return 0; }
int CompToolChoice(int) { return 0; }
void startCompDrag() {}
void showSelectionSummary() {}
// Components count from 1, so 0 names none of them.
int addedCompId() { return 0; }
void RenameDirDialog() {}
void PsOptionsDialog() {}
// An empty text rather than a null pointer, so that it can be shown or joined like any other.
const char* ConnToolModeText() { return ""; }
int ObsAltInvalidatePours() { return 0; }
int AltInvalidatePours(int) { return 0; }
void AltAddCompConns(int) {}

// Starts as stale, so that no length counts as current before one has been worked out.
int totalLengthStale = 1;
// With a count of 0, a loop over the drag lines never gets as far as asking dragLine for one.
int dragLineCount() { return 0; }
DragLine dragLine(int) { return {}; }
