// How a view maps the board: its origin and scale follow from the zoom in the board's header and
// from the size of the window.
#include "platform/windows.h"
#include "zibdb/base.h"
#include "zibdb/canvas.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/geometry.h"
#include "zibdb/tools/drawing/zoom_state.h"

namespace {

constexpr int kWholeBar = 100;

/// A share of the bar from 0 to 100, 0 of nothing.
int barShare(double part, double whole) {
  if (part <= 0 || whole <= 0) return 0;
  // 30 of 120 gives 25; 150 of 120 would give 125 and is cut to 100.
  return std::min(truncated(part * kWholeBar / whole), kWholeBar);
}

// The range is longer than 100 by the page, so that a thumb of that length can still stand at
// position 100. A page of 0 is raised to 1.
void setBar(platform::Bar bar, int position, int page) {
  page = std::max(page, 1);
  const platform::ScrollState former = platform::scrollOf(UiView->window, bar);
  // A bar that already stands right is left alone, which spares setting it at every mapping.
  if (former.position == position && former.page == page) return;
  platform::setScroll(
      UiView->window, bar,
      {.minimum = 0, .maximum = page + kWholeBar, .page = page, .position = position});
}

void showScrollBars(const dbView& header) {
  const BoardArea& seen = UiView->visible;
  // Taken in double, because the difference of two coordinates can be too large for an int.
  const double xSpan = double(header.xMax) - header.xMin;
  const double ySpan = double(header.yMax) - header.yMin;
  // On a board from 0 to 1000 a centre at 250 gives 25. The vertical bar is turned over below, so
  // the same centre gives 75 there.
  const int x = barShare(double(header.viewCentreX) - header.xMin, header.xMax == 0 ? 0 : xSpan);
  const int y = barShare(double(header.viewCentreY) - header.yMin, header.yMax == 0 ? 0 : ySpan);
  setBar(platform::Bar::Horizontal, x, barShare(double(seen.xMax) - seen.xMin, header.xMax));
  // The top of the bar is the top of the board.
  setBar(platform::Bar::Vertical, kWholeBar - y,
         barShare(double(seen.yMax) - seen.yMin, header.yMax));
}

/// The origin moved by less than a pixel, so that a view that only scrolls moves by whole ones.
int aligned(int origin, int former, int scale) {
  // With a former origin of 50 and a scale of 10, an origin of 107 becomes 100, five whole pixels
  // away. The difference is taken in 64 bits since it can exceed an int.
  return clamped(origin - (int64_t{origin} - former) % scale);
}

// Puts the zoom's centre in the middle of the window: a centre of 5000 and a span of 4000 give an
// origin of 3000. It counts as scrolling only if the zoom's size, the board's lower corner and the
// scale are all as before; then the origin is aligned to the one drawn last.
void mapOrigin(const dbView& header, double xSpan, double ySpan) {
  ViewRecord& view = *UiView;
  const bool scrolls = zoomState.previous.sizeIs(header.viewWidth, header.viewHeight) &&
                       zoomState.boardCorner == Point{header.xMin, header.yMin} &&
                       view.drawnScale == view.scaleX;
  view.originX = truncated(header.viewCentreX - xSpan / 2);
  view.originY = truncated(header.viewCentreY - ySpan / 2);
  if (scrolls) {
    view.originX = aligned(view.originX, view.drawnX, view.scaleX);
    view.originY = aligned(view.originY, view.drawnY, view.scaleY);
  }
  // Stored only after the comparison above, for the next mapping.
  zoomState.boardCorner = {header.xMin, header.yMin};
}

void showVisibleArea(dbView& header, double xSpan, double ySpan) {
  BoardArea& visible = UiView->visible;
  // The edges follow from the origin after its alignment, so the zoom's centre may lie off their
  // middle by less than a pixel.
  visible = {UiView->originX, truncated(UiView->originX + xSpan), UiView->originY,
             truncated(UiView->originY + ySpan)};
  header.viewLeft = visible.xMin;
  header.viewRight = visible.xMax;
  header.viewBottom = visible.yMin;
  header.viewTop = visible.yMax;
  if (!DebugMode) return;
  OutFormat("Visible = [%s,%s] to [%s,%s]", BaseToStr(visible.xMin), BaseToStr(visible.yMin),
            BaseToStr(visible.xMax), BaseToStr(visible.yMax));
}

}  // namespace

// With map 0 a window's surface is given up, while a view without a window keeps its own.
// Otherwise the surface is fetched and the view mapped. Returns 0 when printing, without a view or
// without a surface.
int ViewDcPrepare(int map) {
  if (printSurface || !UiView) return 0;
  ViewRecord& view = *UiView;
  if (!map) {
    if (view.window) view.surface = nullptr;
    return 1;
  }
  if (view.window) view.surface = &platform::surfaceOf(view.window);
  if (!view.surface) return 0;
  const dbView& header = boardHeader();
  // The surface is set by now, so ViewMapUpdate and ZoomTo, which call this function when there is
  // none, do not come back here. A header without a zoom gets the whole board.
  if (header.viewWidth > 0 && header.viewHeight > 0) return ViewMapUpdate();
  ZoomTo(0, 0, 0, 0);
  return 1;
}

// Works out scale, then origin, then visible area, each from the one before. The header must hold
// a positive size.
void mapView() {
  ViewRecord& view = *UiView;
  dbView& header = activeDb->header;
  if (header.viewWidth <= 0) ComErrInt(32561, header.viewWidth);
  if (header.viewHeight <= 0) ComErrInt(32562, header.viewHeight);

  const int width = view.surface->width(), height = view.surface->height();
  view.clientHeight = height;
  // Base units per pixel, a whole number of at least 1. A zoom of 8000 by 3000 in a window of 800
  // by 600 gives the larger of 10 and 5, so the view spans 8000 by 6000.
  view.scaleX = std::max({header.viewWidth / width, header.viewHeight / height, 1});
  view.scaleY = view.scaleX;
  const double xSpan = double(width) * view.scaleX, ySpan = double(height) * view.scaleY;
  mapOrigin(header, xSpan, ySpan);
  showVisibleArea(header, xSpan, ySpan);
  // Ties hatches to the board's zero point, so that they fit together when the picture is
  // scrolled.
  view.surface->hatchOrigin(pixelOf(0, 0));
  if (view.window) showScrollBars(header);
  // Set at the end, because mapOrigin still needs the values of the mapping before.
  view.drawnX = view.originX;
  view.drawnY = view.originY;
  view.drawnScale = view.scaleX;
}

int ViewMapUpdate() {
  if (printSurface || !UiView || !activeDb) return 1;
  ViewRecord& view = *UiView;
  if (!view.surface) return ViewDcPrepare(1);
  // Kept here because mapView overwrites the drawn values that are compared afterwards.
  const Point origin{view.drawnX, view.drawnY};
  const int scale = view.drawnScale;
  mapView();
  // All views of a board share its zoom: another window may have moved it since this one was drawn.
  const bool moved = origin != Point{view.drawnX, view.drawnY} || scale != view.drawnScale;
  if (moved && view.window) platform::invalidate(view.window);
  return 1;
}

int ViewPixelX(int x) { return pixelOf(x, 0).x; }
int ViewPixelY(int y) { return pixelOf(0, y).y; }

int ViewBoardX(int pixel) { return clamped(UiView->originX + int64_t{pixel} * UiView->scaleX); }

// Pixels count downwards and the board upwards. With a height of 600, an origin of 1000 and a
// scale of 10, pixel 600 is at 1000 and pixel 0 at 7000.
int ViewBoardY(int pixel) {
  return clamped(UiView->originY + (int64_t{UiView->clientHeight} - pixel) * UiView->scaleY);
}

// Tells whether a box touches the part of the surface that is being painted. The box is widened by
// 16 pixels and a tenth of an inch, so that marks reaching beyond a thing's own coordinates are
// not lost.
int ViewShows(int xMin, int yMin, int xMax, int yMax) {
  constexpr int kMarkPixels = 16;
  constexpr double kMarkInches = 0.1;
  const platform::Surface* surface = canvas();
  if (!surface) return 0;
  const platform::Rect seen = surface->clipped();
  const int reach = kMarkPixels + fromInches(kMarkInches) / UiView->scaleX;
  // The upper edge on the board has the smaller pixel y, hence high.y is tested against the bottom
  // and low.y against the top.
  const platform::Point low = pixelOf(xMin, yMin), high = pixelOf(xMax, yMax);
  return low.x - reach < seen.right && high.x + reach >= seen.left &&
         high.y - reach < seen.bottom && low.y + reach >= seen.top;
}

bool CursorToBoardPoint(int x, int y) {
  // With no window there is no mouse to move, and that counts as success.
  if (!canvas() || !UiView->window) return true;
  return platform::setMousePosition(platform::toScreen(UiView->window, pixelOf(x, y)));
}
