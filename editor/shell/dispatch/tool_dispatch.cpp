// Which tool gets an event, and how the current tool changes.
//
// A click inside a text belongs to the text tool, and one right on an outline to the obstacle tool,
// while that is the current one. Others fall through to the first tool that has a use for them:
// component, route, text, error marker, obstacle. After a "no" to what one of them asks only the
// current tool gets it, so that a track can start at a locked part. The tool that was current
// before is current again afterwards, unless a routing tool has taken the click.
#include <array>
#include <utility>

#include "editor/base/meanwhile.h"
#include "editor/base/preferences.h"
#include "editor/placer/placer.h"
#include "editor/routing/hand.h"
#include "editor/routing/routing.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/graph_commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/menus/menus.h"
#include "editor/shell/scopes.h"
#include "editor/tools/tools.h"
#include "editor/views/views.h"
#include "messages/shell.h"
#include "zibdb.h"

int toolBeforeMark = 0;
int toolOfClick = kNoTool;

namespace {

using namespace texts::dispatch;

struct ToolEntry {
  int tool;
  int (*handler)(int event);
};

int routeTool(int event) {
  return Ui->kind == kRouteWindow ? UrRouteWinTool(event) : UrDesignWinTool(event);
}

int routeWindowTool(int event) {
  return Ui->kind == kRouteWindow ? UrRouteWinTool(event) : ComErrExpect(56078);
}

int componentTool(int event) { return Ui->kind == kLibraryWindow ? 0 : CompTool(event); }

constexpr ToolEntry kTools[] = {
    {kNoTool, UiNoToolEvent},          {kDatumTool, DatumTool},
    {kDrillChartTool, DrillChartTool}, {kDimensionTool, DimensionTool},
    {kMatrixTool, MatrixTool},         {kRouteTool, routeTool},
    {kPlainPathTool, routeWindowTool}, {kViaPathTool, routeWindowTool},
    {kSteerTool, routeWindowTool},     {kManualShoveTool, routeWindowTool},
    {kComponentTool, componentTool},   {kPinTool, PinTool},
    {kGateSwapTool, PinTool},          {kTextTool, TextTool},
    {kObstacleTool, ObsTool},          {kConnectionTool, ConnTool},
    {kErrorTool, ErrorTool},           {kMeasureTool, MeasureTool},
    {kBlockTool, BlockTool},
};

int dispatch(int event) {
  const bool isPlain = Ui->kind == kDesignWindow && isRoutingTool(Ui->tool);
  const int tool = isPlain ? int{kRouteTool} : Ui->tool;
  for (const ToolEntry& entry : kTools)
    if (entry.tool == tool) return entry.handler(event);
  ComErrInt(56026, tool);
}

// ---------------------------------------------------------------- clicks that fall through

enum Candidate { kComponent, kRoute, kText, kError, kObstacle, kCandidates };
using Tried = std::array<bool, kCandidates>;

int lastRoutingTool = kRouteTool;
bool isForThisToolOnly = false;  ///< the next click, after the person has chosen a tool

int pickingTool() { return Ui->kind == kLibraryWindow ? kPinTool : kComponentTool; }

/// Right on what the tool is for.
bool hitsOwn() {
  return (Ui->tool == kTextTool && isOnText()) || (Ui->tool == kObstacleTool && isOnOutline());
}

bool fallsThrough() {
  if (std::exchange(isForThisToolOnly, false) || !prefs.autoTool) return false;
  if (hitsOwn()) return false;
  return Ui->tool == lastRoutingTool || Ui->tool == kTextTool || Ui->tool == kObstacleTool ||
         (Ui->tool == kPinTool && Ui->kind == kLibraryWindow);
}

/// Nothing checks where a text or an obstacle is put down: a click that misses a track must not
/// take up the outline while the caption promises that routing breaks no rule.
bool routesUnderChecks() {
  return isRoutingTool(Ui->tool) && Ui->kind == kRouteWindow && !prefs.allowDrcErrors;
}

Tried withoutCandidates() {
  Tried tried{};
  tried[kText] = tried[kObstacle] = routesUnderChecks();
  tried[kError] = Ui->tool != kErrorTool;
  tried[kRoute] = Ui->kind == kLibraryWindow || Ui->kind == kPlaceWindow;
  return tried;
}

int toolOf(Candidate candidate) {
  switch (candidate) {
    case kComponent:
      return pickingTool();
    case kRoute:
      if (Ui->kind != kRouteWindow) lastRoutingTool = kRouteTool;
      return lastRoutingTool;
    case kText:
      return kTextTool;
    case kError:
      return kErrorTool;
    default:
      return kObstacleTool;
  }
}

/// Makes the first tool that has not had the click current; its place, or `own` when all had it.
int UiNextPickTool(const Tried& tried, int own) {
  for (int i = 0; i < kCandidates; ++i) {
    if (tried[i]) continue;
    Ui->tool = toolOf(static_cast<Candidate>(i));
    return i;
  }
  return own;
}

int clickFallsThrough(int event) {
  WinRecord* const window = Ui;
  const int before = Ui->tool;
  const Meanwhile<int> passingOn(toolOfClick, before);
  Tried tried = withoutCandidates();
  int candidate = kComponent;
  Ui->tool = pickingTool();
  const int refusals = refusalsOfClicked();
  while (!dispatch(event)) {
    if (Ui != window) return 1;
    if (refusalsOfClicked() != refusals) {
      if (std::exchange(Ui->tool, before) != before) dispatch(event);
      break;
    }
    tried[candidate] = true;
    const int next = UiNextPickTool(tried, candidate);
    if (next == candidate) {
      UBeep();
      break;
    }
    candidate = next;
  }
  if (Ui != window || Ui->tool == before) return 1;
  // A mode of routing leaves many commands to its tool, which therefore stays.
  const bool routes = candidate == kRoute && Mode.choice;
  UiSetTool(routes ? std::exchange(Ui->tool, before) : before, 0);
  return 1;
}

// ---------------------------------------------------------------- changing the tool

/// The routing tool has two buttons, one for editing segments.
void showRoutingButton() {
  if (!prefs.autoSeg) prefs.autoRip = 1;
  ToolbarSetState(cmd::kSegmentEditing, prefs.autoSeg ? kMenuChecked : kMenuUnchecked);
  ToolbarSetState(kRouteTool, prefs.autoSeg ? kMenuUnchecked : kMenuChecked);
}

void showToolButton(int former, int tool) {
  ToolbarSetState(former, kMenuUnchecked);
  if (tool == kRouteTool) return showRoutingButton();
  ToolbarSetState(cmd::kSegmentEditing, kMenuUnchecked);
  if (tool != kNoTool) ToolbarSetState(tool, kMenuChecked);
}

/// The window's kind follows what the tool needs.
void adaptKind(int tool) {
  if (isRoutingTool(tool) && Ui->kind == kPlaceWindow) {
    Ui->DRCEnabled = 1;
    UiGraphCommand(cmd::kPlaceMode);
    return;
  }
  if (isRoutingTool(tool) && tool != kRouteTool && Ui->kind == kDesignWindow) {
    UiGraphCommand(cmd::kOnlineChecks);
    return;
  }
  drcDecision(Ui->kind);
  UMenuInvalidate();
  UMenuRefresh();
}

}  // namespace

int UiNoToolEvent(int event) {
  switch (event) {
    case IDM_MOUSE_MOVE:
      USetCursor(kCursorIdle);
      return 1;
    case IDM_END_DRAG:
    case IDM_SELECT:
    case IDM_EXTEND:
    case IDM_DEFAULT:
      UStatusBeep(LangStr(kChooseTool));
      return 0;
    default:
      return 0;
  }
}

int UiToolEvent(int event) {
  if (event != IDM_SELECT && event != IDM_EXTEND) return dispatch(event);
  if (isRoutingTool(Ui->tool)) {
    lastRoutingTool = Ui->tool;
    const bool segments = Ui->tool == kRouteTool && prefs.autoSeg;
    Ui->nextTool = segments ? int{cmd::kSegmentEditing} : Ui->tool;
  }
  return fallsThrough() ? clickFallsThrough(event) : dispatch(event);
}

void selectTool(int tool) {
  UiToolEvent(IDM_CLOSE);
  UiSetTool(tool, 1);
  if (prefs.autoTool) isForThisToolOnly = true;
}

void UiSetTool(int tool, int refresh) {
  if (!Ui) return;
  const int former = Ui->tool;
  // A click may have gone on to another tool, whose mode then runs.
  const bool isOthersMode = Mode.choice && !holdsConnection();
  const bool slidesSegments = tool == kRouteTool && prefs.autoSeg;  // each is picked anew
  const bool staysRouting =
      isRoutingTool(former) && isRoutingTool(tool) && !isOthersMode && !slidesSegments;
  if (refresh && staysRouting) {
    UiToolEvent(IDM_RELEASE);
    Mode.choice = nullptr;
  } else if (refresh) {
    UEndCommand();
  }
  if (former == kMeasureTool) UStatusSetPrefix("");
  if (former == kRouteTool || former == kPlainPathTool || former == kManualShoveTool)
    lastRoutingTool = former;
  Ui->tool = tool;
  showToolButton(former, tool);
  if (refresh)
    adaptKind(tool);
  else
    UMenuRefresh();
  if (refresh && staysRouting && Ui) UiToolEvent(IDM_EXPOSE);
  UpdateWindowCaption();
}
