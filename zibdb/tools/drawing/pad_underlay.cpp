// Which pad lies below the current layer's one: pads are drawn on the current layer, and before
// that on the layer whose pad would show beyond it.
#include "zibdb/board_tables.h"
#include "zibdb/canvas.h"
#include "zibdb/core/tables/padstack_table.h"

namespace {

/// Whether `over` leaves nothing to see of `shape`.
bool covers(const DbThruLev& over, const DbThruLev& shape) {
  if (over.shape == kShapeNone) return false;
  const int spare[] = {over.left - shape.left, over.bottom - shape.bottom, over.right - shape.right,
                       over.top - shape.top};
  bool touches = false;
  for (const int distance : spare) {
    if (distance < 0) return false;
    touches |= distance == 0;
  }
  return over.shape == shape.shape || !touches;
}

/// Thermals replace the pads on the plane of a net.
bool hasPads(int layer) {
  if (layer == Ui->layer || !UiView->colors.pad[layer].shown) return false;
  return !UiView->thermals || !drawHooks.isNetPlane || !drawHooks.isNetPlane(layer);
}

UnderlaySource currentSource() {
  return {activeDb->id, Ui->layer, activeDb->padstacks->records.changes() + 1, UiView->thermals};
}

}  // namespace

void PadUnderlayBuild() {
  if (!Ui || !UiView || !activeDb || boardHeader().layerCount == 0) return;
  UiView->underlaySource = currentSource();
  bool padsOn[kMaxLayers + 1];
  const int layers = boardHeader().layerCount;
  UiView->shownHoles = 0;
  for (int layer = 1; layer <= layers; ++layer) {
    padsOn[layer] = hasPads(layer);
    if (padsOn[layer] && LevGetPtr(layer)->flags & kLayerDrill) UiView->shownHoles = uint8_t(layer);
  }

  const auto& padstacks = activeDb->padstacks->records;
  for (int id = 1; id <= padstacks.count(); ++id) {
    UiView->underlay[id] = 0;
    const DbThru* padstack = padstacks.at(id);
    if (!padstack) continue;
    const DbThruLev* top = &padstack->level[Ui->layer];
    for (int layer = 1; layer <= layers; ++layer) {
      const DbThruLev& shape = padstack->level[layer];
      if (!padsOn[layer] || shape.shape == kShapeNone || covers(*top, shape)) continue;
      UiView->underlay[id] = uint8_t(layer);
      top = &shape;
    }
  }
}

void refreshUnderlay() {
  if (activeDb && UiView->underlaySource != currentSource()) PadUnderlayBuild();
}
