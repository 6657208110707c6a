// What the editor adds to the one renderer: thermals of planes, drill symbols, fills, and what has
// to follow when a view moves.
#include "editor/output/output.h"
#include "editor/pour/pour.h"
#include "editor/router/router.h"
#include "editor/shell/commands.h"
#include "editor/shell/menus/menus.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "zibdb.h"
#include "zibdb/canvas.h"
#include "zibdb/plane_drawing.h"
#include "zibdb/scratch.h"

namespace {

void findDrillLayer() { UiView->drillLayer = DrillLayerFind(); }

// May be called twice in a row: the cleared pointer ends a second call at once, and makes
// showsThermals() answer no until ThermLayerInit() runs again.
void freeThermals() {
  if (!UiView->thermals) return;
  GeoThermFree();
  UiView->thermals = nullptr;
}

/// A plane shows its thermals while it is the current layer.
bool showsThermals(int layer) { return UiView->thermals && layer == Ui->layer; }

bool padHasThermal(int component, int pad, int layer) {
  return showsThermals(layer) && GeoThermPin(component, pad, layer);
}

// GeoThermVia() is not told the layer, so the test before it is what keeps the current layer's
// thermals off the others.
bool viaHasThermal(int padstack, int x, int y, int layer) {
  return showsThermals(layer) && GeoThermVia(padstack, x, y);
}

// A pinned map stays where it is when the view moves, so its objects remain valid; any other is
// placed anew by MapWindowCenter().
void beforeZoom() {
  if (UrObjValid && !UrState.mapPinned) UrObjInvalidate();
  UMenuSetState(cmd::kZoomPrevious, kMenuEnabled);
}

void DrawDrillSymbol(int x, int y, int halfHole, int nonPlated, uint32_t color, int mode) {
  platform::Surface* surface = canvas();
  if (!surface) return;
  DbText symbol;
  ScratchStrokes strokes;
  GeoDrdSymbol(halfHole, nonPlated, &symbol, strokes.get());
  SelectPenBrush(kPenSolid, PenWidth(symbol.strokeWidth), color, 0, mode);
  for (int i = 0; i < strokes->count; ++i) {
    const TextStroke& stroke = strokes->stroke[i];
    // The strokes are relative to the centre of the hole, so `x` and `y` are added before the
    // mapping to pixels.
    drawLine(*surface, pixelOf(x + stroke.x1, y + stroke.y1),
             pixelOf(x + stroke.x2, y + stroke.y2));
  }
}

}  // namespace

void ThermLayerInit() {
  // The old thermals go first, even if no new ones follow: on layer 0, or one above the layer
  // count, the view is left without.
  freeThermals();
  if (Ui->layer >= 1 && Ui->layer <= boardHeader().layerCount)
    UiView->thermals = GeoThermInitOneLev(Ui->layer);
}

void extendRenderer() {
  planeHooks = {padHasThermal, viaHasThermal};
  // ThermLayerInit and freeThermals work on UiView, so the view that opens or closes has to be the
  // current one when they are called.
  drawHooks = {.zoomChanges = beforeZoom,
               .viewMapped = [] { MapWindowCenter(); },
               .colorsLoaded = findDrillLayer,
               .viewOpens = ThermLayerInit,
               .viewCloses = freeThermals,
               .isNetPlane = GeoLevIsNetPlane,
               .drawObstacle = DrawObsFill,
               .drawDrill = DrawDrillSymbol,
               .straighten =
                   [](DbConn* ghost) {
                     // Without a valid map and a goal object there is nothing to straighten from,
                     // and the ghost stays as it is.
                     if (UrState.mapValid && MzGoal.objIndex)
                       straightenConnCopy(MzGoal.objIndex, ghost);
                   }};
}
