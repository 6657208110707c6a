// The box of the routing map: in the route window the map covers what is visible, and the person
// may give it another place and size.
#include <algorithm>
#include <utility>

#include "editor/router/router.h"
#include "editor/router/strategy.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/files/board_environment.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/scopes.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "messages/views.h"
#include "zibdb.h"
#include "zibdb/canvas.h"

namespace {

using namespace texts::route_window_box;

constexpr int kFewestCells = 4, kMostCells = 500;

/// The box follows the mouse from one click until the button goes down for the next.
enum class Box { Lying, Carried, BeingPutDown };
Box box = Box::Lying;

/// What the map is larger than the view, both ways: what is in view lies well within the inner box.
int spareCells() { return 2 * UrState.margin + 12; }

int routingGrid() { return std::max(int{boardHeader().routingGrid}, 1); }

void traceBox(const char* what, const Extents& area) {
  if (!DebugMode) return;
  OutFormat("%s = [%s,%s] to [%s,%s]", what, BaseToStr(area.xMin), BaseToStr(area.yMin),
            BaseToStr(area.xMax), BaseToStr(area.yMax));
}

void tracePoint(const char* what) {
  OutFormat("moveBoxDrag: %s at [%s,%s]", what, BaseToStr(Ui->snappedX), BaseToStr(Ui->snappedY));
}

void showBoxAt(int x, int y) {
  if (Ui->dragBoxShown) DragBoxToggle();
  const int halfWidth = (UrState.innerBox.xMax - UrState.innerBox.xMin) / 2;
  const int halfHeight = (UrState.innerBox.yMax - UrState.innerBox.yMin) / 2;
  Ui->pressX = x - halfWidth;
  Ui->pressY = y - halfHeight;
  Ui->releaseX = x + halfWidth;
  Ui->releaseY = y + halfHeight;
  DragBoxToggle();
}

/// The window goes back to the kind and the tool that it had before.
void endMode() {
  if (Ui->dragBoxShown) DragBoxToggle();
  box = Box::Lying;
  Mode.choice = nullptr;
  Mode.prompt = 0;
  USetCursor(kCursorIdle);
  UiRestoreEnvironment();
}

/// The view takes the size of the map, around `x` and `y`.
void zoomToMap(int x, int y) {
  DbSf strategy;
  SfGet(&strategy);
  const int64_t grid = routingGrid();
  ZoomToKeepCursor(x, y, clamped(grid * (strategy.mapWidth - spareCells())),
                   clamped(grid * (strategy.mapHeight - spareCells())));
}

void putDown() {
  const int x = Ui->snappedX, y = Ui->snappedY;
  if (Ui->dragBoxShown) DragBoxToggle();
  zoomToMap(x, y);
  tracePoint("put down");
  endMode();
}

void pickUp() {
  box = Box::Carried;
  showBoxAt(Ui->snappedX, Ui->snappedY);
  tracePoint("pick up");
}

bool hasRoomFor(const DbSf& wanted, const DbSf& present) {
  constexpr int kReserve = 512000;  ///< bytes
  const int newSize = MapCalcEstimatedMem(&wanted), oldSize = MapCalcEstimatedMem(&present);
  if (DebugMode) OutFormat("moveBoxDrag: newSize=%d, oldSize=%d", newSize, oldSize);
  return newSize - oldSize <= HeapAvail() - kReserve;
}

/// The map gets the size of the dragged box, if there is room for it.
void takeBoxAsMap() {
  const int grid = routingGrid();
  const int64_t width = int64_t{Ui->releaseX} - Ui->pressX;
  const int64_t height = int64_t{Ui->releaseY} - Ui->pressY;
  if (width / grid < kFewestCells || height / grid < kFewestCells)
    return UMessage(LangStr(kBoxTooSmall));
  const int64_t columns = width / grid + spareCells(), rows = height / grid + spareCells();
  if (columns > kMostCells || rows > kMostCells) return UMessage(LangStr(kMapTooLarge));

  DbSf present;
  SfGet(&present);
  DbSf wanted = present;
  wanted.mapWidth = static_cast<int16_t>(columns);
  wanted.mapHeight = static_cast<int16_t>(rows);
  if (!hasRoomFor(wanted, present)) return UMessage(LangStr(kMapTooLarge));
  KindPut(kKindRoutingStrategy, boardHeader().strategyEntry, &wanted);  // a change of the board
  zoomToMap(middle(Ui->pressX, Ui->releaseX), middle(Ui->pressY, Ui->releaseY));
  endMode();
  WinRedrawAll();
}

}  // namespace

int moveBoxDrag(int command) {
  switch (command) {
    case IDM_MOUSE_MOVE:
      if (box == Box::Carried)
        showBoxAt(Ui->snappedX, Ui->snappedY);
      else
        USetCursor(kCursorZoom);
      return 1;
    case IDM_START_DRAG:
    case IDM_START_DRAG_ALT:
      if (box == Box::Carried) box = Box::BeingPutDown;
      return 1;
    case IDM_SELECT:
      box == Box::Lying ? pickUp() : putDown();
      return 1;
    case IDM_MOUSE_DRAG:
      if (Ui->dragBoxDrawn) box = Box::Lying;  // less than that is a hand that trembles
      return 1;
    case IDM_END_DRAG:
      if (std::exchange(box, Box::Lying) == Box::Lying)
        takeBoxAsMap();
      else if (Ui->dragBoxShown)
        DragBoxToggle();
      return 1;
    case IDM_LET_GO:
      endMode();
      return 1;
    default:
      return 0;
  }
}

int MapWindowCenter() {
  if (UrState.mapPinned) return 1;
  const dbView& view = boardHeader();
  const int isUnchanged =
      placeMap({middle(view.viewLeft, view.viewRight), middle(view.viewBottom, view.viewTop)});
  traceBox("Map", UrState.mapBox);
  traceBox("Box", UrState.innerBox);
  return isUnchanged;
}

void DrawRouteWindowBox(int shown) {
  static int formerStyle = kPenSolid;
  if (!Ui || !UiView || !UiView->colors.routeWindow.shown) return;
  if (!UiView->surface) ViewDcPrepare(1);
  if (!UiView->surface) return;
  const Meanwhile<bool> covering(drawSettings.translucent, false);
  // What is inverted over the picture would not come off cleanly where the box crosses it.
  const CrosshairPause crosshair;
  const bool hasDragBox = Ui->dragBoxShown;
  if (hasDragBox) DragBoxToggle();
  if (shown) formerStyle = UrObjValid ? kPenSolid : kPenDotted;
  const ColorSet& colors = UiView->colors;
  const uint32_t color = shown ? colors.routeWindow.color : colors.background.color;
  SelectPenBrush(formerStyle, 0, color, 0, kDrawNormal);
  const auto draw = [](int x0, int y0, int x1, int y1) {
    UiView->surface->rectangle(ViewPixelX(x0), ViewPixelY(y1), ViewPixelX(x1), ViewPixelY(y0));
  };
  draw(UrState.mapBox.xMin, UrState.mapBox.yMin, UrState.mapBox.xMax, UrState.mapBox.yMax);
  if (DebugEnabled)
    draw(UrState.innerBox.xMin, UrState.innerBox.yMin, UrState.innerBox.xMax,
         UrState.innerBox.yMax);
  if (hasDragBox) DragBoxToggle();
}
