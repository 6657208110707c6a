// Zoom commands and scroll bars. All views of a board share one zoom, which lies in its header.
#include <cstdlib>

#include "editor/router/router.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/scopes.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "editor/views/zoom_modes.h"
#include "messages/views.h"
#include "zibdb.h"
#include "zibdb/canvas.h"
#include "zibdb/running_sweep.h"

namespace {

using namespace texts::views;

constexpr int kUnknownCommand = 32585;

/// A centre that is out of reach shows the whole board.
void centreOn(int64_t x, int64_t y) {
  // The range test runs on the 64-bit values, before the casts below narrow them to int.
  const dbView header = boardHeader();
  if (std::abs(x) > kFarthest || std::abs(y) > kFarthest) return ZoomToKeepCursor(0, 0, 0, 0);
  ZoomToKeepCursor(static_cast<int>(x), static_cast<int>(y), header.viewWidth, header.viewHeight);
}

/// At once for a key. From a menu it waits for a click or a box, unless there is a box already.
void startMode(ChoiceHandler mode, bool atOnce) {
  // Read before beginZoomMode, which routes commands to the running edit and could change what is
  // shown.
  const bool hasBox = Ui->dragBoxShown;
  beginZoomMode(mode);
  // beginZoomMode routes IDM_RELEASE and returns early when Ui is gone after it. The mode reads
  // Ui, so nothing may go on from here then.
  if (!Ui) return;
  if (atOnce) {
    // The mode zooms about the snapped cursor: with ZoomInMode a view 8000 wide becomes 4000.
    // endZoomMode then hands control back to the edit beneath.
    mode(IDM_SELECT);
    endZoomMode();
  } else if (hasBox) {
    // A proper box is zoomed to and ends the mode. One narrower or lower than a fiftieth of the
    // view counts as a click, and the mode stays on.
    mode(IDM_END_DRAG);
  }
}

void zoomAll() {
  const Overlaid overlaid;
  USetCursor(kCursorBusy);
  DbCalcMinMax();
  DbRepair();
  // Called again so that its results stem from the state after DbRepair.
  DbCalcMinMax();
  const int layers = boardHeader().layerCount;
  // Entry 0 is set besides those from 1 to layerCount: two layers set drawn[0], drawn[1] and
  // drawn[2].
  for (int layer = 0; layer <= layers; ++layer) UiView->drawn[layer] = true;
  UiView->colorsLoaded = false;
  ColorTablesRefresh();
  ZoomForceRedraw();
  ZoomToKeepCursor(0, 0, 0, 0);
  USetCursor(kCursorIdle);
}

void zoomPrevious() {
  const Overlaid overlaid;
  int x, y, width, height;
  ZoomPrevious(&x, &y, &width, &height);
  ZoomToKeepCursor(x, y, width, height);
}

void panToCursor() {
  const Overlaid overlaid;
  // Copied before the zoom, so that the view is centred on the same point to which the cursor then
  // returns.
  const int x = Ui->snappedX, y = Ui->snappedY;
  centreOn(x, y);
  CursorToBoardPoint(x, y);
}

void moveRouteBox() {
  MzGoal.connIndex = MzGoal.objIndex = 0;
  // Unlike the zoom modes, which lie over the running edit, this ends the command before it takes
  // over Mode.
  UEndCommand();
  Mode.choice = moveBoxDrag;
  Mode.prompt = texts::route_window_box::kPrompt;
  USetCursor(kCursorZoom);
  if (Ui->dragBoxShown) moveBoxDrag(IDM_END_DRAG);
  WaveReset();
}

struct PageStep {
  int64_t x, y;
};

/// The routing map moves on by as many cells as its windows do not share.
PageStep pageStep(const dbView& header) {
  if (isRouteWindow() && isSweepRunning()) {
    DbSf strategy;
    SfGet(&strategy);
    const int64_t grid = header.routingGrid;
    // The margin counts on both sides. A map 200 cells wide with overlap 20, margin 5 and grid 10
    // moves by (200 - 20 - 10) * 10 = 1700.
    return {(strategy.mapWidth - strategy.overlapX - 2 * UrState.margin) * grid,
            (strategy.mapHeight - strategy.overlapY - 2 * UrState.margin) * grid};
  }
  // A tenth of the view stays in sight: from 0 to 10000, with a width of 10000, the step is 9000.
  // The differences are taken in 64 bits, as two far ends could overflow an int.
  return {int64_t{header.viewRight} - header.viewLeft - header.viewWidth / 10,
          int64_t{header.viewTop} - header.viewBottom - header.viewHeight / 10};
}

}  // namespace

// Use it as a local variable: IDM_RELEASE goes out before the view changes, and IDM_EXPOSE on
// leaving the scope, whichever return is taken.
Overlaid::Overlaid() { UiRouteCommand(IDM_RELEASE); }
Overlaid::~Overlaid() { UiRouteCommand(IDM_EXPOSE); }

void ZoomToKeepCursor(int x, int y, int width, int height) {
  const CrosshairPause crosshair;
  ZoomTo(x, y, width, height);
}

// Shifts the view, without changing its size, until the board point lies under the mouse. With the
// centre at 5000, the point at 6000 and the mouse over 5500, the new centre is 5500: the point is
// then 500 from it, as the mouse was before. A mouse outside the window changes nothing.
void boardToMouse(int x, int y) {
  const platform::WindowId window = UiView->window;
  const platform::Point at = platform::fromScreen(window, platform::mousePosition());
  if (!platform::clientRect(window).contains(at)) return;
  const dbView header = boardHeader();
  centreOn(int64_t{header.viewCentreX} + x - ViewBoardX(at.x),
           int64_t{header.viewCentreY} + y - ViewBoardY(at.y));
}

// Returns 0 only when no board is loaded. An unknown command is reported, yet counts as handled.
int ZoomCommand(int command) {
  if (!isBoardLoaded()) {
    UStatusBeep(LangStr(kNoBoard));
    return 0;
  }
  const bool fromMenu = Ui->inCommand;
  switch (command) {
    case cmd::kZoomIn:
      startMode(ZoomInMode, !fromMenu);
      break;
    case cmd::kZoomOut:
      startMode(ZoomOutMode, !fromMenu);
      break;
    case cmd::kZoomPrevious:
      zoomPrevious();
      break;
    case cmd::kZoomAll:
      zoomAll();
      break;
    case cmd::kZoomWindow:
      // It waits even for a key: without a box this mode scales by 1/1 and would merely move the
      // centre.
      startMode(ZoomWindowMode, false);
      break;
    case cmd::kRouteBox:
      moveRouteBox();
      break;
    case cmd::kPanOrWindow:
      if (fromMenu)
        startMode(ZoomWindowMode, false);
      else
        panToCursor();
      break;
    case cmd::kPanToCursor:
      panToCursor();
      break;
    default:
      ComErrExpect(kUnknownCommand);
  }
  return 1;
}

void scrollByPage(ScrollPage page) {
  const Overlaid overlaid;
  const dbView header = boardHeader();
  const PageStep step = pageStep(header);
  const int64_t x = header.viewCentreX, y = header.viewCentreY;
  switch (page) {
    case kPagePlusY:
      return centreOn(x, y + step.y);
    case kPageMinusY:
      return centreOn(x, y - step.y);
    case kPageMinusX:
      return centreOn(x - step.x, y);
    case kPagePlusX:
      return centreOn(x + step.x, y);
  }
}

namespace {

constexpr int kLineShare = 20;  ///< of the view
constexpr int kWholeBar = 100;

// Rounds towards zero, as the remainder takes the sign of the value: with scale 8, 1003 gives 1000
// and -1003 gives -1000. The scale must not be 0.
int64_t wholePixels(int64_t value, int scale) { return value - value % scale; }

/// A board without extents has no places to go to.
bool hasExtent(int from, int to) { return from < to; }

// Multiplies before it divides, in 64 bits, to keep the fraction without overflow. From -2000 to
// 6000, a share of 25 gives -2000 + 8000 * 25 / 100 = 0.
int64_t shareOf(int from, int to, int share) {
  return from + (int64_t{to} - from) * share / kWholeBar;
}

}  // namespace

void VScrollView(int code, int position) {
  if (!isBoardLoaded() || !UiView) return;
  const dbView header = boardHeader();
  const int64_t x = header.viewCentreX, y = header.viewCentreY;
  const int line = header.viewHeight / kLineShare;
  switch (code) {
    case platform::kLineUp:
      // Board y grows upwards, so a line up adds. A view 4000 high moves by 200, before the
      // rounding.
      return centreOn(x, wholePixels(y + line, UiView->scaleY));
    case platform::kLineDown:
      return centreOn(x, wholePixels(y - line, UiView->scaleY));
    case platform::kPageUp:
      return scrollByPage(kPagePlusY);
    case platform::kPageDown:
      return scrollByPage(kPageMinusY);
    case platform::kThumbReleased:
      if (!hasExtent(header.yMin, header.yMax)) return ZoomToKeepCursor(0, 0, 0, 0);
      // The bar counts from the top and y from the bottom: position 0 leads to yMax, 100 to yMin.
      return centreOn(x, shareOf(header.yMin, header.yMax, kWholeBar - position));
    default:
      return;
  }
}

void HScrollView(int code, int position) {
  if (!isBoardLoaded() || !UiView) return;
  const dbView header = boardHeader();
  const int64_t x = header.viewCentreX, y = header.viewCentreY;
  const int line = header.viewWidth / kLineShare;
  switch (code) {
    case platform::kLineUp:
      return centreOn(wholePixels(x - line, UiView->scaleX), y);
    case platform::kLineDown:
      return centreOn(wholePixels(x + line, UiView->scaleX), y);
    case platform::kPageUp:
      return scrollByPage(kPageMinusX);
    case platform::kPageDown:
      return scrollByPage(kPagePlusX);
    case platform::kThumbReleased:
      if (!hasExtent(header.xMin, header.xMax)) return ZoomToKeepCursor(0, 0, 0, 0);
      // Bar and x run the same way, so the position needs no reversal: 0 leads to xMin.
      return centreOn(shareOf(header.xMin, header.xMax, position), y);
    default:
      return;
  }
}
