// The beginning and the end of a view's drawing.
#include "platform/windows.h"
#include "zibdb/canvas.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/geometry.h"

namespace {

constexpr uint32_t kWhite = 0xFFFFFF;

/// A window that is being panned keeps its drawing state as it is.
bool isAtWork() { return Ui && UiView && Ui->graphic && !(Ui->flags & kWinPanning); }

int firstVisibleLayer() {
  const int layers = boardHeader().layerCount;
  for (int layer = 1; layer <= layers; ++layer)
    if (UiView->colors.connection[layer].shown) return layer;
  return 1;
}

void ensureVisible(int& layer) {
  const bool exists = layer >= 1 && layer <= boardHeader().layerCount;
  if (!exists || !UiView->colors.connection[layer].shown) layer = firstVisibleLayer();
}

void setBackground(uint32_t color) {
  if (UiView->surface) UiView->surface->background(color, true);
  if (UiView->window) platform::setBackground(UiView->window, color);
}

}  // namespace

int DrawInit() {
  if (!isAtWork()) return 1;
  Ui->dragBoxShown = false;
  if (activeDb) CompRecalc();
  if (!UiView->surface) ViewDcPrepare(1);
  PaletteInit();
  ColorTablesLoad();
  if (drawHooks.colorsLoaded) drawHooks.colorsLoaded();
  // A new window has no layer yet; in others a person has chosen the global one.
  if (Ui->layer != 0 || Ui->previousLayer == 0) ensureVisible(Ui->layer);
  ensureVisible(Ui->previousLayer);
  if (drawHooks.viewOpens) drawHooks.viewOpens();
  PadUnderlayBuild();
  setBackground(UiView->colors.background.color);
  ZoomInit();
  return 1;
}

void ViewGraphicsClose() {
  if (!isAtWork()) return;
  Ui->dragBoxShown = false;
  if (drawHooks.viewCloses) drawHooks.viewCloses();
  PairLinesFree();
  setBackground(kWhite);
  ViewDcPrepare(0);
}
