// Shapes that pads and vias have in common.
#pragma once

#include "zibdb/canvas.h"
#include "zibdb/holes.h"
#include "zibdb/relief.h"
#include "zibdb/via_look.h"

/// Calls draw(layer) for the layer whose copper shows beyond the current one's, if there is one,
/// then for the current layer, and last for the holes, which would be hidden as an underlay.
template <class Draw>
void onShownLayers(int padstack, Draw draw) {
  const int below = UiView->underlay[padstack];
  if (below != 0 && below <= boardHeader().layerCount) draw(below);
  draw(Ui->layer);
  if (UiView->shownHoles != 0 && UiView->shownHoles != below) draw(UiView->shownHoles);
}

/// Half the size of the hole whose symbol stands there on the drill drawing; 0 on other layers.
inline int drillMark(const DbThru& padstack, int layer) {
  const bool isDrawing = layer != 0 && layer == UiView->drillLayer && drawHooks.drawDrill;
  return isDrawing ? markedHalfSize(padstack, layer) : 0;
}

/// Draws on a window what is told in base units. The brush for discs is set.
struct ViewPen {
  platform::Surface& surface;
  uint32_t color;
  int mode;

  void disc(Point at, int diameter) const {
    DrawDisc(surface, pixelOf(at.x, at.y), diameter / UiView->scaleX);
  }
  void line(Point from, Point to, int width) const {
    SelectPen(kPenSolid, width / UiView->scaleX, color, mode);
    drawLine(surface, pixelOf(from.x, from.y), pixelOf(to.x, to.y));
  }
};

int holeLayer();  ///< the layer "DRL", 0 when there is none

constexpr double kDirectDotInches = 0.0025;  ///< half the dot of a pad that is one with its plane
