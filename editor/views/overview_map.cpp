// The toolbar's map of the board: its outlines, and the part that the window shows in red. A click
// there moves the view, a dragged box zooms to it.
#include <algorithm>
#include <cstdlib>

#include "editor/router/router.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/graphic_view.h"
#include "editor/views/toolbar_parts.h"
#include "editor/views/views.h"
#include "zibdb.h"
#include "zibdb/canvas.h"

using platform::Colour;
using platform::Rect;
using platform::rgb;
using platform::Rop;
using platform::Surface;

namespace {

// Paints a small map of the board outlines into the toolbar and turns mouse actions on it into
// zooms of a graphic window. placeOverviewMap sets the area, ToolbarOverview works out the mapping
// from it and paints, and ToolbarMapMouse uses that same mapping to turn pixels back into board
// points. Clicks therefore refer to the map as last painted, and are ignored while there is none.
// The dragged box is drawn by inverting pixels, so each drawing of it must be matched by another
// with the same corners.
constexpr Colour kBlack = rgb(0, 0, 0);
constexpr Colour kRed = rgb(255, 0, 0);
constexpr Colour kYellow = rgb(255, 255, 0);
constexpr Colour kWhite = rgb(255, 255, 255);

// In pixels of the toolbar window; right and bottom lie just outside.
Rect map;

// ---------------------------------------------------------------- mapping

/// The board points that the map shows.
struct Mapping {
  // The board point at the lower left pixel of the map.
  int64_t left = 0, bottom = 0;
  int64_t scale = 0;  ///< base units per pixel; 0: there is no outline to show

  // Board y grows upwards and pixel y downwards, hence the subtraction. With map.left 10, left 0
  // and scale 100, x = 250 falls on pixel 12, and boardX(12) gives back 200. The scale must not be
  // 0 here.
  platform::Point pixel(int64_t x, int64_t y) const {
    return {map.left + static_cast<int>((x - left) / scale),
            map.bottom - 1 - static_cast<int>((y - bottom) / scale)};
  }
  int64_t boardX(int x) const { return left + (x - map.left) * scale; }
  int64_t boardY(int y) const { return bottom + (map.bottom - 1 - y) * scale; }
};
Mapping mapping;

template <class Visit>
void forEachOutline(Visit visit) {
  const int count = boardHeader().obstacleCount;
  for (int id = 1; id <= count; ++id)
    if (const DbObs* outline = ObsGetPtr(id); outline && outline->kind == kObsBoardOutline)
      visit(*outline);
}

/// A square around all outlines.
Mapping mapBoard() {
  // The first outline sets the limits. Compared with the zeros instead, it would stretch the map
  // to the board's origin.
  bool found = false;
  int64_t xMin = 0, yMin = 0, xMax = 0, yMax = 0;
  forEachOutline([&](const DbObs& outline) {
    xMin = found ? std::min<int64_t>(xMin, outline.xMin) : outline.xMin;
    yMin = found ? std::min<int64_t>(yMin, outline.yMin) : outline.yMin;
    xMax = found ? std::max<int64_t>(xMax, outline.xMax) : outline.xMax;
    yMax = found ? std::max<int64_t>(yMax, outline.yMax) : outline.yMax;
    found = true;
  });
  // The longer direction fills the map and the shorter is centred: for x from 0 to 1000 and y from
  // 0 to 400 the side is 1000 and the bottom -300.
  const int64_t side = std::max(xMax - xMin, yMax - yMin);
  const int64_t steps = map.width() - 1;
  // The scale is rounded up, or the far edge would fall outside. At a width of 101 pixels there
  // are 100 steps: a side of 1000 gives scale 10, a side of 1001 gives 11. Without outlines the
  // side is 0 and so is the scale, which marks the map as empty.
  return {(xMin + xMax - side) / 2, (yMin + yMax - side) / 2, (side + steps - 1) / steps};
}

// ---------------------------------------------------------------- drawing

void drawVisibleArea(Surface& surface) {
  // Zoomed in far, the window shows less than a pixel of the map; the red mark stays at least this
  // wide and high.
  constexpr int kLeast = 2;
  const dbView& header = boardHeader();
  const platform::Point low = mapping.pixel(header.viewLeft, header.viewBottom);
  const platform::Point high = mapping.pixel(header.viewRight, header.viewTop);
  surface.fill({low.x, high.y, std::max(high.x, low.x + kLeast), std::max(low.y, high.y + kLeast)},
               kRed);
}

Rect aroundCircle(platform::Point centre, int64_t radius) {
  const int pixels = static_cast<int>(radius / mapping.scale);
  // The right and lower edges are exclusive, so one pixel is added: a radius of 5 pixels gives a
  // box of 11.
  return {centre.x - pixels, centre.y - pixels, centre.x + pixels + 1, centre.y + pixels + 1};
}

int64_t radiusAt(const DbCrn* start) {
  return DistPointPoint(start[0].x, start[0].y, start[1].x, start[1].y);
}

void drawOutline(Surface& surface, const DbObs& outline) {
  const DbCrn* corner = outline.corner;
  const int count = outline.cornerCount;
  const auto pixel = [corner](int i) { return mapping.pixel(corner[i].x, corner[i].y); };
  if (count < 2) return;
  // A circle has a point of its rim in corner 0 and its centre in corner 1.
  if (outline.flags & kObsCircle) {
    const Rect box = aroundCircle(pixel(1), radiusAt(corner));
    return surface.ellipse(box.left, box.top, box.right, box.bottom);
  }
  // Corner i is the start of the arc, i + 1 its centre and i + 2 its end. The arc is drawn in one
  // fixed direction, so a clockwise one swaps its ends; the flag for that is on the centre.
  const auto arc = [&](int i) {
    const Rect box = aroundCircle(pixel(i + 1), radiusAt(corner + i));
    const bool isClockwise = corner[i + 1].flags & kCornerClockwise;
    surface.arc(box.left, box.top, box.right, box.bottom, pixel(isClockwise ? i + 2 : i),
                pixel(isClockwise ? i : i + 2));
  };
  walkCorners(
      corner, 0, count - 1, count, [&](int i) { drawLine(surface, pixel(i), pixel(i + 1)); }, arc);
}

// ---------------------------------------------------------------- the box that is dragged

struct Drag {
  bool running = false;
  platform::Point from, to;
};
Drag drag;

/// Drawn twice, it is gone.
void toggleBox() {
  Surface& surface = platform::surfaceOf(toolbarWindow);
  surface.rop(Rop::Xor);
  surface.pen(platform::PenStyle::Solid, 1, kWhite);
  surface.brush(platform::BrushKind::Hollow, 0);
  surface.rectangle(std::min(drag.from.x, drag.to.x), std::min(drag.from.y, drag.to.y),
                    std::max(drag.from.x, drag.to.x) + 1, std::max(drag.from.y, drag.to.y) + 1);
  surface.rop(Rop::Copy);
}

// Keeps the box inside the map when the grabbed mouse leaves it. The last pixel is right - 1 or
// bottom - 1.
platform::Point withinMap(platform::Point at) {
  return {std::clamp(at.x, map.left, map.right - 1), std::clamp(at.y, map.top, map.bottom - 1)};
}

void endDrag() {
  if (!drag.running) return;
  toggleBox();
  // Cleared before the mouse is released: the release can bring WM_CAPTURECHANGED at once, whose
  // endDrag would otherwise draw the box a second time.
  drag.running = false;
  if (platform::mouseGrabber() == toolbarWindow) platform::releaseMouse();
}

/// The release of the button may have been lost: a new press begins anew.
void beginDrag(platform::Point at) {
  endDrag();
  drag = {true, at, at};
  platform::grabMouse(toolbarWindow);
  toggleBox();
}

void moveDrag(platform::Point at) {
  // The old box has to go before its corner changes, since only the same corners erase it.
  toggleBox();
  drag.to = withinMap(at);
  toggleBox();
}

// ---------------------------------------------------------------- zoom

template <class Zoom>
void inBoardWindow(Zoom zoom) {
  WinRecord* found = nullptr;
  if (WinFindGraphic(&found) >= 0 && found) UWindowCreate(found->kind, 0, 0);
  const ScopedWindow turn(WinBlockOf(currentGraphicWindow));
  // Without a window, a view and a loaded board the zoom is dropped.
  if (!currentGraphicWindow || !UiView || !isBoardLoaded()) return;
  if (isRouteWindow()) WaveReset();
  const Overlaid overlaid;
  zoom();
}

// Points beside the board may lie beyond what coordinates allow, so the value is limited before it
// is narrowed to int.
int withinReach(int64_t value) {
  return static_cast<int>(std::clamp(value, -kFarthest, kFarthest));
}

void zoomToDrag() {
  constexpr int kClick = 2;  ///< pixels
  const Mapping& m = mapping;
  const int64_t x = (m.boardX(drag.from.x) + m.boardX(drag.to.x)) / 2;
  const int64_t y = (m.boardY(drag.from.y) + m.boardY(drag.to.y)) / 2;
  const int64_t width = std::abs(drag.to.x - drag.from.x) * m.scale;
  const int64_t height = std::abs(drag.to.y - drag.from.y) * m.scale;
  // More than two pixels in one direction are enough. A drag of 3 by 0 pixels is a box, and its
  // height of 0 is raised to 1 below.
  const bool isBox = width > kClick * m.scale || height > kClick * m.scale;
  inBoardWindow([&] {
    // Read only now that the window has its turn, so that a click keeps the width and height of
    // that window's view.
    const dbView header = boardHeader();
    ZoomToKeepCursor(withinReach(x), withinReach(y),
                     isBox ? std::max(withinReach(width), 1) : int{header.viewWidth},
                     isBox ? std::max(withinReach(height), 1) : int{header.viewHeight});
  });
}

}  // namespace

void placeOverviewMap(const Rect& area) {
  // A running box must be erased where it was drawn, before the map moves.
  endDrag();
  map = area;
}

const Rect& overviewMapArea() { return map; }

void ToolbarOverview() {
  if (!toolbarWindow || map.empty()) return;
  Surface& surface = platform::surfaceOf(toolbarWindow);
  surface.fill({map.left - 1, map.top - 1, map.right + 1, map.bottom + 1}, kWhite);
  surface.fill(map, kBlack);
  // Without a board the mapping is emptied too, so ToolbarMapMouse stops answering.
  mapping = isBoardLoaded() ? mapBoard() : Mapping{};
  if (mapping.scale == 0) return;
  // The visible area can be larger than the board, and its red must not spill over the toolbar.
  surface.clip(map);
  drawVisibleArea(surface);
  // Inverting keeps the outlines visible on both grounds: yellow on black stays yellow, on red it
  // turns green.
  surface.rop(Rop::Xor);
  surface.pen(platform::PenStyle::Solid, 1, kYellow);
  surface.brush(platform::BrushKind::Hollow, 0);
  forEachOutline([&surface](const DbObs& outline) { drawOutline(surface, outline); });
  surface.rop(Rop::Copy);
  surface.unclip();
  // The fill has wiped out the box of a running drag. It is drawn once more, so that the next
  // toggle erases it.
  if (drag.running) toggleBox();
}

// Tells whether the map has used the message.
bool ToolbarMapMouse(int message, platform::Point at) {
  if (map.empty() || mapping.scale == 0) return false;
  switch (message) {
    case platform::WM_LBUTTONDOWN:
      if (!map.contains(at)) return false;
      beginDrag(at);
      return true;
    case platform::WM_MOUSEMOVE:
      if (drag.running) moveDrag(at);
      return drag.running;
    case platform::WM_LBUTTONUP: {
      if (!drag.running) return false;
      // Erases the box and frees the mouse first; both corners stay in drag for the zoom.
      endDrag();
      zoomToDrag();
      return true;
    }
    case platform::WM_RBUTTONDOWN:
    case platform::WM_CAPTURECHANGED: {
      // Remembered because endDrag clears it. A right click or a lost grab ends the drag without a
      // zoom.
      const bool wasRunning = drag.running;
      endDrag();
      return wasRunning;
    }
    case platform::WM_LBUTTONDBLCLK:
    case platform::WM_MBUTTONDOWN:
      if (!map.contains(at)) return false;
      endDrag();
      inBoardWindow([] { ZoomToKeepCursor(0, 0, 0, 0); });
      return true;
    default:
      return false;
  }
}
