// The box of the routing map: in the route window the map covers what is visible, and the person
// may give it another place and size.
#include <cstdlib>

#include "editor/router/router.h"
#include "editor/shell/modes.h"
#include "editor/shell/scopes.h"
#include "editor/shell/view_kinds.h"
#include "editor/shell/windows.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "zibdb.h"

namespace {

enum Text { kBoxTooSmall = 32517, kMapTooLarge = 32519 };

constexpr int kMarginCells = 6;  ///< on each side, around the inner box
constexpr int kSpareCells = 24;  ///< what the map is larger than the view, both ways
constexpr int kMostCells = 500;

bool pickedUp = false;

struct Span {
  int from, to;
};

/// The cells around the middle of what is visible, beginning at an even one.
Span cellsAround(int low, int high, int cells, int grid) {
  const int64_t middle = (int64_t{low} + high) / (2 * int64_t{grid});
  const int64_t first = (middle - cells / 2) & ~int64_t{1};
  return {static_cast<int>(first * grid), static_cast<int>((first + cells) * grid)};
}

void traceBox(const char* what, int x0, int y0, int x1, int y1) {
  if (!DebugMode) return;
  OutFormat("%s = [%s,%s] to [%s,%s]", what, BaseToStr(x0), BaseToStr(y0), BaseToStr(x1),
            BaseToStr(y1));
}

void tracePoint(const char* what) {
  OutFormat("moveBoxDrag: %s at [%s,%s]", what, BaseToStr(Ui->snappedX), BaseToStr(Ui->snappedY));
}

void showBoxAt(int x, int y) {
  if (Ui->dragBoxShown) DragBoxToggle();
  const int halfWidth = (UrState->innerXMax - UrState->innerXMin) / 2;
  const int halfHeight = (UrState->innerYMax - UrState->innerYMin) / 2;
  Ui->pressX = x - halfWidth;
  Ui->pressY = y - halfHeight;
  Ui->releaseX = x + halfWidth;
  Ui->releaseY = y + halfHeight;
  DragBoxToggle();
}

void endMode() {
  if (Ui->dragBoxShown) DragBoxToggle();
  pickedUp = false;
  Mode.choice = nullptr;
  USetCursor(kCursorIdle);
}

/// The view takes the size of the map, around `x` and `y`.
void zoomToMap(int x, int y) {
  DbSf strategy;
  SfGet(&strategy);
  dbView header;
  DbGet(&header);
  const int grid = header.routingGrid;
  ZoomToKeepCursor(x, y, grid * (strategy.mapWidth - kSpareCells),
                   grid * (strategy.mapHeight - kSpareCells));
}

void putDown() {
  const int x = Ui->snappedX, y = Ui->snappedY;
  if (Ui->dragBoxShown) DragBoxToggle();
  zoomToMap(x, y);
  tracePoint("put down");
  endMode();
}

void pickUp() {
  pickedUp = true;
  showBoxAt(Ui->snappedX, Ui->snappedY);
  tracePoint("pick up");
}

/// The map gets the size of the dragged box, if there is room for it.
void takeBoxAsMap() {
  dbView header;
  DbGet(&header);
  const int grid = header.routingGrid;
  const int width = Ui->releaseX - Ui->pressX, height = Ui->releaseY - Ui->pressY;
  if (width < 4 * grid || height < 4 * grid) return UMessage(LangStr(kBoxTooSmall));
  const int columns = width / grid + kSpareCells, rows = height / grid + kSpareCells;
  if (columns > kMostCells || rows > kMostCells) return UMessage(LangStr(kMapTooLarge));

  DbSf strategy;
  SfGet(&strategy);
  const int formerSize = MapCalcEstimatedMem(header.strategyEntry);
  strategy.mapWidth = static_cast<int16_t>(columns);
  strategy.mapHeight = static_cast<int16_t>(rows);
  SfPut(&strategy);
  if (DebugMode)
    OutFormat("moveBoxDrag: newSize=%ld, oldSize=%ld",
              static_cast<long>(MapCalcEstimatedMem(header.strategyEntry)),
              static_cast<long>(formerSize));
  const int x = Ui->pressX + width / 2, y = Ui->pressY + height / 2;
  endMode();
  zoomToMap(x, y);
  UiRestoreEnvironment();
  WinRedrawAll();
}

}  // namespace

int moveBoxDrag(int command) {
  if (!UrState) return 0;
  switch (command) {
    case IDM_MOUSE_MOVE:
      if (pickedUp)
        showBoxAt(Ui->snappedX, Ui->snappedY);
      else
        USetCursor(kCursorZoom);
      return 1;
    case IDM_SELECT:
      pickedUp ? putDown() : pickUp();
      return 1;
    case IDM_MOUSE_DRAG:
      pickedUp = false;
      return 1;
    case IDM_END_DRAG:
      if (!pickedUp) {
        takeBoxAsMap();
        return 1;
      }
      if (Ui->dragBoxShown) DragBoxToggle();
      pickedUp = false;
      return 1;
    case IDM_LET_GO:
      endMode();
      UiRestoreEnvironment();
      return 1;
    default:
      return 0;
  }
}

int MapWindowCenter() {
  if (!UrState) return mzGridInit();
  dbView header;
  DbGet(&header);
  DbSf strategy;
  SfGet(&strategy);
  const int grid = std::max(int{header.routingGrid}, 1);
  const Span x = cellsAround(header.viewLeft, header.viewRight, strategy.mapWidth, grid);
  const Span y = cellsAround(header.viewBottom, header.viewTop, strategy.mapHeight, grid);
  const int margin = kMarginCells * grid;
  UrState->xMin = x.from;
  UrState->xMax = x.to;
  UrState->yMin = y.from;
  UrState->yMax = y.to;
  UrState->innerXMin = x.from + margin;
  UrState->innerXMax = x.to - margin;
  UrState->innerYMin = y.from + margin;
  UrState->innerYMax = y.to - margin;
  traceBox("Map", x.from, y.from, x.to, y.to);
  traceBox("Box", UrState->innerXMin, UrState->innerYMin, UrState->innerXMax, UrState->innerYMax);
  return mzGridInit();
}

void DrawRouteWindowBox(int shown) {
  static int formerStyle = kPenSolid;
  if (!Ui || !UiView || !UrState || !UiView->colors.routeWindow.shown) return;
  if (!UiView->surface) ViewDcPrepare(1);
  if (!UiView->surface) return;
  const Meanwhile<bool> covering(drawSettings.translucent, false);
  if (shown) formerStyle = UrObjValid ? kPenSolid : kPenDotted;
  const ColorSet& colors = UiView->colors;
  const uint32_t color = shown ? colors.routeWindow.color : colors.background.color;
  SelectPenBrush(formerStyle, 0, color, 0, kDrawNormal);
  const auto draw = [](int x0, int y0, int x1, int y1) {
    UiView->surface->rectangle(ViewPixelX(x0), ViewPixelY(y1), ViewPixelX(x1), ViewPixelY(y0));
  };
  draw(UrState->xMin, UrState->yMin, UrState->xMax, UrState->yMax);
  if (DebugEnabled)
    draw(UrState->innerXMin, UrState->innerYMin, UrState->innerXMax, UrState->innerYMax);
}
