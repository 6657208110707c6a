// Shapes that pads and vias have in common.
#pragma once

#include "zibdb/canvas.h"
#include "zibdb/relief.h"

/// Calls draw(layer) for the layer whose copper shows beyond the current one's, if there is one,
/// then for the current layer, and last for the holes, which would be hidden as an underlay.
template <class Draw>
void onShownLayers(int padstack, Draw draw) {
  const int below = UiView->underlay[padstack];
  if (below != 0 && below <= boardHeader().layerCount) draw(below);
  draw(Ui->layer);
  if (UiView->shownHoles != 0 && UiView->shownHoles != below) draw(UiView->shownHoles);
}

/// The copper of a round via, a free one too. Pen and brush are set.
void drawRoundVia(platform::Surface& surface, platform::Point centre, int diameter);

int holeLayer();  ///< the layer "DRL", 0 when there is none

constexpr double kDirectDotInches = 0.0025;  ///< half the dot of a pad that is one with its plane
