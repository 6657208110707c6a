// Pens, brushes and raster operations by drawing mode. They belong to the surface, which keeps
// them until they change.
#include "zibdb/base.h"
#include "zibdb/canvas.h"

namespace {

// Sets pen, brush and raster operation on the print surface if there is one, otherwise on the
// current view's. The Select functions go through SetDrawMode first, so a mode lasts until the
// next selection; with no surface they do nothing.
constexpr uint32_t kWhite = 0xFFFFFF;

platform::Surface* surfaceInUse() {
  return printSurface ? printSurface : UiView ? UiView->surface : nullptr;
}

platform::Rop ropOf(int mode, uint32_t background) {
  using platform::Rop;
  switch (mode) {
    case kDrawGhost:
      // Inverting middle grey gives nearly the same grey, so Xor is used there.
      return isMiddleGrey(background) ? Rop::Xor : Rop::Not;
    case kDrawErase:
    case kDrawCopy:
      return Rop::Copy;
    default:
      // Or on white leaves white, so nothing would show; there the colour is copied.
      return drawSettings.translucent && background != kWhite ? Rop::Or : Rop::Copy;
  }
}

void setPen(platform::Surface& surface, int style, int width, uint32_t color) {
  surface.pen(style == kPenDotted ? platform::PenStyle::Dotted : platform::PenStyle::Solid, width,
              paletteRgb(color));
}

}  // namespace

int PenWidth(int width) {
  // Thin lines give 0, as do widths below one pixel. With a minimum of 10 and scale 5, 8 becomes 0
  // and 40 becomes 8.
  return width < drawSettings.minTrueWidth || !UiView ? 0 : width / UiView->scaleX;
}

void SetDrawMode(int mode) {
  if (mode < 0 || mode > kDrawHighlight) ComErrInt(35010, mode);
  if (platform::Surface* surface = surfaceInUse())
    surface->rop(ropOf(mode, UiView->colors.background.color));
}

void SelectPen(int style, int width, uint32_t color, int mode) {
  SetDrawMode(mode);
  color = paletteRgb(color);
  // Xor with black changes nothing, so a black ghost would be invisible.
  if (mode == kDrawGhost && color == 0) color = kWhite;
  if (platform::Surface* surface = surfaceInUse()) setPen(*surface, style, width, color);
}

void SelectPenBrush(int style, int width, uint32_t color, int fill, int mode) {
  SetDrawMode(mode);
  platform::Surface* surface = surfaceInUse();
  if (!surface) return;
  setPen(*surface, style, width, color);
  surface->brush(fill ? platform::BrushKind::Solid : platform::BrushKind::Hollow,
                 paletteRgb(color));
}

void SelectPenHatch(int style, int width, uint32_t color, int mode) {
  // Sets the pen; its solid brush is replaced at once by the hatched one.
  SelectPenBrush(style, width, color, 1, mode);
  if (platform::Surface* surface = surfaceInUse())
    surface->brush(platform::BrushKind::ForwardDiagonal, paletteRgb(color));
}
