/*
 * Hands the drawing code its surface and turns sizes, boxes, colours and arcs from database terms
 * into pixels. A shape asks canvas() first and draws nothing when that gives null; a print
 * surface, while set, takes the place of the view's own. Boxes go through pixelBox, and drawArc
 * builds on pixelsAround for the square about its centre. The settings, the hooks and the print
 * surface are globals shared by the drawing code.
 */
#include "zibdb/canvas.h"

#include "zibdb/base.h"
#include "zibdb/database.h"
#include "zibdb/geometry.h"

DrawSettings drawSettings;
DrawHooks drawHooks;
platform::Surface* printSurface = nullptr;

platform::Surface* canvas() {
  if (!Ui || !UiView) return nullptr;
  if (printSurface) return printSurface;
  if (!UiView->surface) ViewDcPrepare(1);
  if (Ui->dragBoxShown) DragBoxToggle();
  return UiView->surface;
}

int fromInches(double inches) { return truncated(inches / boardHeader().baseUnitInches); }

// Pixel y grows downwards, so the top left comes from the smallest x and the largest y. A box is
// at least one pixel each way: if both sides fall on pixel 40, it runs from 40 to 41.
platform::Rect pixelBox(int x0, int y0, int x1, int y1) {
  const platform::Point a = pixelOf(std::min(x0, x1), std::max(y0, y1));
  const platform::Point b = pixelOf(std::max(x0, x1), std::min(y0, y1));
  return {a.x, a.y, std::max(b.x, a.x + 1), std::max(b.y, a.y + 1)};
}

platform::Rect pixelsAround(int x, int y, int reach) {
  const Point low = moved({x, y}, {-reach, -reach}), high = moved({x, y}, {reach, reach});
  return pixelBox(low.x, low.y, high.x, high.y);
}

uint32_t colorFor(int mode, const ColorEntry& own, const ColorEntry& highlight, int error) {
  switch (mode) {
    case kDrawGhost:
      return own.color;
    case kDrawNormal:
      return isGreyView() ? PaletteColor(kPaletteGrey) : own.color;
    case kDrawErase:
      return UiView->colors.background.color;
    case kDrawHighlight:
      // Where ordinary things are grey, a highlighted one stands out by keeping its own colour.
      return isGreyView() ? own.color : highlight.color;
    default:
      ComErrInt(error, mode);
  }
}

namespace {

// A direction flag on the middle corner decides; without one, the turn of the three points does.
bool runsCounterClockwise(const DbCrn* start) {
  if (start[1].flags & kCornerClockwise) return false;
  if (start[1].flags & kCornerCounterClockwise) return true;
  return DistCounterClock(start[1].x, start[1].y, start[0].x, start[0].y, start[2].x, start[2].y) >
         0;
}

}  // namespace

void drawArc(platform::Surface& surface, const DbCrn* start) {
  const DbCrn& centre = start[1];
  const platform::Point from = pixelOf(start[0].x, start[0].y);
  const platform::Point to = pixelOf(start[2].x, start[2].y);
  if (from == to) {  // the rim between equal rays would be a whole circle
    drawLine(surface, from, to);
    return;
  }
  const int radius = DistPointPoint(start[0].x, start[0].y, centre.x, centre.y);
  const platform::Rect box = pixelsAround(centre.x, centre.y, radius);
  const bool forward = runsCounterClockwise(start);
  // The rim reaches the edges of the box, which lie outside of it on the right and below.
  surface.arc(box.left, box.top, box.right + 1, box.bottom + 1, forward ? from : to,
              forward ? to : from);
  // The ends may have been swapped above, so the pen is put on the arc's last corner for whatever
  // follows.
  FastMoveTo(surface, to.x, to.y);
}
