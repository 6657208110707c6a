// Moving a view over the board. What only scrolls keeps its picture.
#include "platform/windows.h"
#include "zibdb/base.h"
#include "zibdb/canvas.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/geometry.h"
#include "zibdb/lengths.h"
#include "zibdb/tools/drawing/zoom_state.h"

// Shared with the mapping: mapOrigin compares previous with the header, so ZoomTo must fill it
// before it calls mapView.
ZoomState zoomState;

namespace {

// With centre and size both within this limit, the centre plus half the size still fits an int.
constexpr int kLargestView = 0x3FFFFFFF;
constexpr double kEmptyBoard = 5;  ///< inches

// Takes 64 bits because the smallest int has no positive counterpart in 32.
bool isFar(int64_t coordinate) { return std::abs(coordinate) > kLargestView; }

/// The board fills five sixths of the view.
int viewSize(int from, int to) {
  // A span of 1000 gives 1200. Dividing first drops the rest, so a span below 5 gives 0, which
  // wholeBoard treats as empty.
  return clamped(std::min<int64_t>((int64_t{to} - from) / 5 * 6, kLargestView));
}

Zoom wholeBoard(const dbView& header) {
  Zoom zoom;
  zoom.centre = {middle(header.xMin, header.xMax), middle(header.yMin, header.yMax)};
  zoom.width = viewSize(header.xMin, header.xMax);
  if (zoom.width <= 0) zoom.width = lengthOfInches(kEmptyBoard);
  zoom.height = viewSize(header.yMin, header.yMax);
  // A board with no height gets a square view, and one with neither size a square of five inches.
  if (zoom.height <= 0) zoom.height = zoom.width;
  return zoom;
}

void trace(const char* what, const Zoom& zoom) {
  if (!DebugMode) return;
  OutFormat("%s: [%s,%s] W:%s, H:%s", what, BaseToStr(zoom.centre.x), BaseToStr(zoom.centre.y),
            BaseToStr(zoom.width), BaseToStr(zoom.height));
}

Zoom zoomOf(const dbView& header) {
  return {{header.viewCentreX, header.viewCentreY}, header.viewWidth, header.viewHeight};
}

// The four edges collapse to the centre for now. mapView writes the real ones, which needs a
// surface; until then they stay there.
void store(const Zoom& zoom, dbView& header) {
  header.viewCentreX = header.viewLeft = header.viewRight = zoom.centre.x;
  header.viewCentreY = header.viewBottom = header.viewTop = zoom.centre.y;
  header.viewWidth = zoom.width;
  header.viewHeight = zoom.height;
}

/// The mark is in the way of a scrolling picture.
void removeCentreMark() {
  if (!UiView->centreMarked) return;
  DrawTargetMark(UiView->centreMarkX, UiView->centreMarkY, kDrawNormal, kMarkCentre);
  UiView->centreMarked = false;
}

// Scrolls the window's picture from the former origin to the new one or, if it cannot be reused,
// has it all painted again. A zoom to the same place counts as a wish to repaint.
void movePicture(const ViewRecord& view, Point formerOrigin, bool anew) {
  // The picture moves against the view: an origin going from 1000 to 1200 at a scale of 10 gives
  // -20 pixels. In y the signs are swapped, as pixels count downwards.
  const int dx = clamped((int64_t{formerOrigin.x} - view.originX) / view.scaleX);
  const int dy = clamped((int64_t{view.originY} - formerOrigin.y) / view.scaleY);
  const bool stays = formerOrigin == Point{view.originX, view.originY};
  if (anew || stays) {
    platform::invalidate(view.window);
    return;
  }
  platform::scrollWindow(view.window, dx, dy);
  // ZoomTo removed the mark before the scrolling; here it is drawn at the new centre if the window
  // wants one.
  DrawCentreMark();
}

}  // namespace

// The wish stays set until a ZoomTo gets as far as moving the picture, which it does not while
// panning or without a window.
void ZoomForceRedraw() { zoomState.redraw = true; }

void ZoomPrevious(int* x, int* y, int* width, int* height) {
  *x = zoomState.previous.centre.x;
  *y = zoomState.previous.centre.y;
  *width = zoomState.previous.width;
  *height = zoomState.previous.height;
}

// Stores the new zoom in the header, maps the view and moves or repaints its picture. Without a
// usable size, as in ZoomTo(0, 0, 0, 0), it shows the whole board. Without a surface only the
// header changes.
void ZoomTo(int x, int y, int width, int height) {
  if (printSurface || !activeDb) return;
  dbView& header = activeDb->header;
  const int smallest = header.routingGrid;
  Zoom zoom{{x, y}, width, height};
  // Raised to the routing grid only if positive. Zero and below are left, as they ask for the
  // whole board further down.
  if (width > 0) zoom.width = std::max(width, smallest);
  if (height > 0) zoom.height = std::max(height, smallest);
  if (UiView && !UiView->surface) ViewDcPrepare(1);
  trace("ZoomTo", zoom);
  if (zoom.width <= 0 || zoom.height <= 0 || isFar(zoom.width) || isFar(zoom.height) || isFar(x) ||
      isFar(y)) {
    zoom = wholeBoard(header);
    trace("ZoomTo after adjust", zoom);
  }
  if (drawHooks.zoomChanges) drawHooks.zoomChanges();
  // Must come before store, which overwrites these values in the header.
  zoomState.previous = zoomOf(header);
  // Has to happen while the old mapping holds; afterwards the mark would be toggled at other
  // pixels and the old one would remain.
  if (Ui && UiView && UiView->surface) removeCentreMark();
  store(zoom, header);
  if (!Ui || !UiView || !UiView->surface) return;

  const ViewRecord& view = *UiView;
  // mapView overwrites the drawn origin, and movePicture needs the former one.
  const Point origin{view.drawnX, view.drawnY};
  mapView();
  if (view.window && !(Ui->flags & kWinPanning)) {
    const bool anew = !zoomState.previous.sizeIs(zoom.width, zoom.height) || zoomState.redraw ||
                      Ui->kind == kRouteWindow;
    zoomState.redraw = false;
    movePicture(view, origin, anew);
  }
  if (Ui->kind == kRouteWindow && drawHooks.viewMapped) drawHooks.viewMapped();
  // The mouse is over another point of the board now.
  if (view.window) platform::setMousePosition(platform::mousePosition());
}

void ZoomInit() {
  if (DebugMode) OutStr("ZoomInit");
  if (printSurface || !activeDb) return;
  dbView& header = activeDb->header;
  // Limits that are crossed mean a board without extent. Set to 0, they make wholeBoard choose its
  // five inches around the zero point.
  const bool noWidth = header.xMin > header.xMax, noHeight = header.yMin > header.yMax;
  if (noWidth) header.xMin = header.xMax = 0;
  if (noHeight) header.yMin = header.yMax = 0;
  if (noWidth || noHeight) header.routingGrid = std::max(int{header.routingGrid}, 1);
  // Without a former size mapOrigin does not take the next mapping for a scroll and align it to an
  // origin left from before.
  zoomState.previous = {};
  ViewDcPrepare(1);
  const Zoom zoom = zoomOf(header);
  ZoomTo(zoom.centre.x, zoom.centre.y, zoom.width, zoom.height);
}
