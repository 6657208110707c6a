// Shapes that pads and vias have in common.
#pragma once

#include "zibdb/canvas.h"
#include "zibdb/relief.h"

/// Calls draw(layer) for the layer whose copper shows beyond the current one's, if there is one,
/// and then for the current layer.
template <class Draw>
void onShownLayers(int padstack, Draw draw) {
  const int below = UiView->underlay[padstack];
  if (below != 0 && below <= boardHeader().layerCount) draw(below);
  draw(Ui->layer);
}

int holeLayer();  ///< the layer "DRL", 0 when there is none

constexpr double kDirectDotInches = 0.0025;  ///< half the dot of a pad that is one with its plane
