// A via on one layer.
#include "zibdb/base.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/plane_drawing.h"
#include "zibdb/tools/drawing/vias_and_pads.h"

namespace {

using platform::Surface;

/// Vias are round, square or thermal. Others are drawn as storing them would make them.
struct ViaShape {
  int shape;
  int half;  ///< of its width
};

// Round, square and thermal vias take the left reach for all sides. Anything else is reported and
// then replaced: a rectangle reaching 10 and 20 becomes a square with half 20, other shapes a
// circle around the largest reach.
ViaShape viaShape(const DbThruLev& level) {
  switch (level.shape) {
    case kShapeNone:
    case kShapeRound:
    case kShapeSquare:
    case kShapeThermal:
      return {level.shape, level.left};
    default:
      ComErrExpect(31403);
      return {level.shape == kShapeRectangle ? kShapeSquare : kShapeRound,
              std::max({level.left, level.bottom, level.right, level.top})};
  }
}

/// Four arcs, with the gaps on the diagonals.
void drawThermal(Surface& surface, int x, int y, int half, const DbThru& padstack, uint32_t color,
                 int mode) {
  const Relief relief = reliefOf(padstack);
  const int holes = holeLayer();
  if (holes) half = padstack.level[holes].left;
  // The path runs along the middle of the ring, so its inner edge keeps the margin from the hole.
  const int reach = half + relief.margin + relief.ring / 2;
  const platform::Rect box = pixelsAround(x, y, reach);
  const int quarter = box.width() / 4;
  const int pen = holes ? relief.ring / UiView->scaleX : quarter;
  const int spoke = holes ? relief.spoke / UiView->scaleX : pen;
  // The ends are directions from the centre, placed evenly about the diagonal. A box 80 wide has
  // quarter 20; spoke 8 and pen 8 make gap 6, so far is 26 and near 14. A wider gap shrinks near,
  // and at 0 no arc is left.
  const int gap = spoke / 2 + pen / 4;
  const int far = gap + quarter, near = quarter - gap;
  const platform::Point c = box.centre();
  // Right, top, left, bottom, all listed in the same sense of rotation, since swapped ends would
  // select the rest of the circle.
  const platform::Point ends[4][2] = {{{far, near}, {far, -near}},
                                      {{near, -far}, {-near, -far}},
                                      {{-far, -near}, {-far, near}},
                                      {{-near, far}, {near, far}}};
  SelectPenBrush(kPenSolid, pen, color, 0, mode);
  for (const auto& [from, to] : ends) {
    if (near <= 0) break;  // the gaps have met
    surface.arc(box.left, box.top, box.right, box.bottom, {c.x + from.x, c.y + from.y},
                {c.x + to.x, c.y + to.y});
  }
}

}  // namespace

void ViewDrawVia(int padstack, int mode, int x, int y, int layer, int highlight) {
  Surface* surface = canvas();
  if (!surface) return;
  const ColorSet& colors = UiView->colors;
  if (mode != kDrawErase && !colors.via[layer].shown) return;
  const DbThru* record = ThruGetPtr(padstack);
  if (layer < 0 || layer > kMaxLayers) return;
  const int hole = drillMark(*record, layer);
  auto [shape, half] = viaShape(record->level[layer]);
  if (shape == kShapeNone && hole == 0) return;
  if (planeHooks.viaHasThermal && planeHooks.viaHasThermal(padstack, x, y, layer))
    shape = kShapeThermal;

  // Reliefs and drill symbols have sizes of their own.
  const platform::Rect box = pixelsAround(x, y, half);
  const platform::Rect seen = surface->clipped();
  const bool isOutside = box.right < seen.left || box.left > seen.right || box.bottom < seen.top ||
                         box.top > seen.bottom;
  // Only plain copper can be skipped by its box.
  if (isOutside && hole == 0 && shape != kShapeThermal) return;
  // Highlighting changes the colour alone; the raster operation still follows mode, and erasing
  // wins over it.
  const int look = highlight && mode != kDrawErase ? int{kDrawHighlight} : mode;
  const uint32_t color = colorFor(look, colors.via[layer], colors.highlight[layer], 31403);
  SelectPenBrush(kPenSolid, 0, color, !drawSettings.hollowPads, mode);
  // Comes after the clipping test, which has let the via through as a thermal. The box keeps the
  // old size, but a round via is drawn from half.
  if (shape == kShapeThermal && record->flags & kPadstackDirectToPlane) {
    shape = kShapeRound;
    half = fromInches(kDirectDotInches);
  }
  // As with pads, a drill mark comes before any copper.
  if (hole != 0) {
    drawHooks.drawDrill(x, y, hole, record->flags & kPadstackNonPlated, color, mode);
  } else if (shape == kShapeSquare) {
    surface->rectangle(box.left, box.top, box.right, box.bottom);
  } else if (shape == kShapeThermal) {
    drawThermal(*surface, x, y, half, *record, color, mode);
  } else {
    drawRoundVia(ViewPen{*surface, color, mode}, {x, y}, 2 * half);
  }
}
