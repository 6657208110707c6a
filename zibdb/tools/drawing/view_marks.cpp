// Marks and simple shapes on a view. Most of them are drawn twice: the second time they are gone.
#include "zibdb/base.h"
#include "zibdb/canvas.h"

namespace {

/// Puts the raster operation back.
class ScopedRop {
 public:
  // The former operation is read before the body sets the new one, and the destructor restores it
  // on every way out of the drawing function.
  ScopedRop(platform::Surface& surface, platform::Rop rop)
      : surface_(surface), before_(surface.rop()) {
    surface.rop(rop);
  }
  ~ScopedRop() { surface_.rop(before_); }
  // A copy would restore the operation a second time, at a moment of its own.
  ScopedRop(const ScopedRop&) = delete;
  ScopedRop& operator=(const ScopedRop&) = delete;

 private:
  platform::Surface& surface_;
  platform::Rop before_;
};

/// A shape without a drawing mode of its own: in a standard colour, or erased or highlighted.
uint32_t standardColor(int standard, int mode, int error) {
  switch (mode) {
    case kDrawGhost:
    case kDrawNormal:
      return PaletteColor(standard);
    case kDrawErase:
      return UiView->colors.background.color;
    case kDrawHighlight:
      // These shapes belong to no layer, so they take the highlight of layer 0.
      return UiView->colors.highlight[0].color;
    default:
      ComErrInt(error, mode);
  }
}

// Used for boxes that show a layer: the colour is the one connections have there, and a second
// call with the same corners removes the box.
void drawGhostBox(int x0, int y0, int x1, int y1, int layer) {
  platform::Surface* surface = canvas();
  if (!surface) return;
  SelectPenBrush(kPenSolid, 0, UiView->colors.connection[layer].color, 1, kDrawGhost);
  const platform::Rect box = pixelBox(x0, y0, x1, y1);
  surface->rectangle(box.left, box.top, box.right, box.bottom);
}

}  // namespace

// Called in pairs: one call shows the box, the next takes it away. Press and release points must
// not change in between, or the second box would not cover the first.
void DragBoxToggle() {
  if (!Ui || !UiView) return;
  if (!UiView->surface && !printSurface) ViewDcPrepare(1);
  platform::Surface* surface = printSurface ? printSurface : UiView->surface;
  if (!surface) return;
  const int smallest = boardHeader().routingGrid;
  // Counted in 64 bits, as two far points can be further apart than an int holds.
  const auto spans = [=](int from, int to) { return std::abs(int64_t{to} - from) >= smallest; };
  const bool large = spans(Ui->pressX, Ui->releaseX) || spans(Ui->pressY, Ui->releaseY);
  // Taking away repeats what showing did and does not measure again. With a routing grid of 100, a
  // drag of 40 by 30 draws nothing but still counts as shown, so the next call must draw nothing
  // either.
  const bool draw = Ui->dragBoxShown ? Ui->dragBoxDrawn : large;
  if (draw) {
    SelectPenBrush(kPenSolid, 0, UiView->colors.ghost.color, 0, kDrawGhost);
    const platform::Rect box = pixelBox(Ui->pressX, Ui->pressY, Ui->releaseX, Ui->releaseY);
    surface->rectangle(box.left, box.top, box.right, box.bottom);
  }
  Ui->dragBoxShown = !Ui->dragBoxShown;
  // Read after the flip above, so it is true only while a box really stands on the screen.
  Ui->dragBoxDrawn = draw && Ui->dragBoxShown;
}

// Sizes are in pixels, so the mark stays the same at every zoom. Calling it again with the same
// point and style removes it.
void DrawTargetMark(int x, int y, int mode, int style) {
  constexpr int kRadius = 8, kWideRadius = 12;
  platform::Surface* surface = canvas();
  if (!surface) return;
  ColorTablesRefresh();
  const ColorEntry& target = UiView->colors.target;
  if (!target.shown) return;
  SelectPenBrush(kPenSolid, 0, mode == kDrawErase ? UiView->colors.background.color : target.color,
                 0, mode);
  // Inverts the pixels underneath, whatever the pen's colour, which is why the second drawing
  // restores them. It stands after SelectPenBrush, so that this operation is the one in force for
  // the shapes below.
  const ScopedRop toggling(*surface, platform::Rop::Not);
  const platform::Point at = pixelOf(x, y);
  const int r = style == kMarkInsertion ? kWideRadius : kRadius;
  // An insertion mark has a radius of 12 and diagonals that end at the corners of the box around
  // the circle. The others have a radius of 8 and arms of 16, which stick out of the circle.
  const int arm = style == kMarkInsertion ? r : 2 * r;
  surface->ellipse(at.x - r, at.y - r, at.x + r, at.y + r);
  if (style == kMarkOrigin) {
    drawLine(*surface, {at.x - arm, at.y}, {at.x + arm, at.y});
    drawLine(*surface, {at.x, at.y - arm}, {at.x, at.y + arm});
  } else {
    drawLine(*surface, {at.x - arm, at.y - arm}, {at.x + arm, at.y + arm});
    drawLine(*surface, {at.x + arm, at.y - arm}, {at.x - arm, at.y + arm});
  }
}

// Remembers where the mark stands, so that removeCentreMark can draw it there once more even after
// the header's centre has changed.
void DrawCentreMark() {
  const platform::Surface* surface = canvas();
  if (!surface) return;
  ViewRecord& view = *UiView;
  if (Ui->flags & kWinCentreMark) {
    view.centreMarked = true;
    view.centreMarkX = boardHeader().viewCentreX;
    view.centreMarkY = boardHeader().viewCentreY;
  } else if (surface->clipped() == surface->area()) {
    view.centreMarked = false;  // all was painted, and the mark with it painted over
  }
  // Drawing toggles the mark, so it must be gone from the painted area by now: either painted over
  // or taken away before scrolling.
  if (view.centreMarked)
    DrawTargetMark(view.centreMarkX, view.centreMarkY, kDrawNormal, kMarkCentre);
}

void DrawGridDots() {
  constexpr int kClosest = 7;
  platform::Surface* surface = canvas();
  if (!surface) return;
  ColorTablesRefresh();
  const dbView& header = boardHeader();
  const ViewRecord& view = *UiView;
  const int xStep = header.visibleGridX, yStep = header.visibleGridY;
  if (!view.colors.grid.shown || xStep <= 0 || yStep <= 0) return;
  // Dots closer than 7 pixels are left out: a grid of 100 at a scale of 20 gives 5 and no dots, at
  // a scale of 10 it gives 10 and they are drawn.
  if (xStep / view.scaleX < kClosest || yStep / view.scaleY < kClosest) return;
  // With Xor a second drawing of the same dots restores what was there.
  const ScopedRop toggling(*surface, platform::Rop::Xor);
  // The grid point next to the view's edge, moved by the datum's rest: an edge at 1234, a step of
  // 100 and a datum of 250 give 1200 + 50 = 1250, and the loop starts one step before it, at 1150.
  const int64_t firstX = view.visible.xMin / xStep * int64_t{xStep} + header.datumX % xStep;
  const int64_t firstY = view.visible.yMin / yStep * int64_t{yStep} + header.datumY % yStep;
  // One step more on every side: the datum moves the dots, and the view's edges are no grid points.
  for (int64_t x = firstX - xStep; x < int64_t{view.visible.xMax} + xStep; x += xStep) {
    // The counters have 64 bits, so that adding a step near the end of the int range cannot wrap
    // and loop for ever; only the dot itself is clamped.
    for (int64_t y = firstY - yStep; y < int64_t{view.visible.yMax} + yStep; y += yStep) {
      const platform::Point dot = pixelOf(clamped(x), clamped(y));
      surface->pixel(dot.x, dot.y, view.colors.grid.color);
    }
  }
}

void DrawRectColor(int x0, int y0, int x1, int y1, int standard, int mode) {
  platform::Surface* surface = canvas();
  if (!surface) return;
  const uint32_t color = standardColor(standard, mode, 31637);
  // Black boxes are not printed. The mode has been checked above, so a wrong one is reported even
  // then.
  if (printSurface && standard == kPaletteBlack) return;
  SelectPenBrush(kPenSolid, 0, color, 1, mode);
  const platform::Rect box = pixelBox(x0, y0, x1, y1);
  surface->rectangle(box.left, box.top, box.right, box.bottom);
}

void DrawLineColor(int x0, int y0, int x1, int y1, int standard, int mode) {
  platform::Surface* surface = canvas();
  if (!surface) return;
  // Erasing and highlighting take their colours from the view's tables, which must be loaded
  // first.
  ColorTablesRefresh();
  SelectPen(kPenSolid, 0, standardColor(standard, mode, 31638), mode);
  drawLine(*surface, pixelOf(x0, y0), pixelOf(x1, y1));
}

void DrawPixel(int x, int y, int standard, int mode) {
  platform::Surface* surface = canvas();
  if (!surface) return;
  SetDrawMode(mode);
  const platform::Point at = pixelOf(x, y);
  // PaletteColor gives a palette index and the surface is handed a plain RGB value, so it is
  // turned back.
  surface->pixel(at.x, at.y, paletteRgb(PaletteColor(standard)));
}

// Draws in ghost mode in the colour that connections have on the layer, as drawGhostBox does.
void DrawPixelLayer(int x, int y, int layer) {
  platform::Surface* surface = canvas();
  if (!surface) return;
  SetDrawMode(kDrawGhost);
  const platform::Point at = pixelOf(x, y);
  surface->pixel(at.x, at.y, UiView->colors.connection[layer].color);
}

void DrawRectLayer(int x0, int y0, int x1, int y1, int layer) {
  drawGhostBox(x0, y0, x1, y1, layer);
}

// The box is 400 base units wide, so it grows and shrinks with the zoom: a point at 1000 gets
// edges at 800 and 1200.
void DrawPointBox(const DbCrn* point) {
  constexpr int kHalf = 200;
  drawGhostBox(point->x - kHalf, point->y - kHalf, point->x + kHalf, point->y + kHalf,
               point->layer);
}
