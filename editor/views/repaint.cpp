// Painting a whole view: for the window system, and for the commands that draw it anew.
//
// Unless layers shine through each other, the current layer is held back and drawn last, over all
// others. Escape ends a paint, the layer on top included; the next one is complete again.
#include <algorithm>
#include <cstring>
#include <string>

#include "editor/base/preferences.h"
#include "editor/pour/pour.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/shell/scopes.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "platform/text.h"
#include "zibdb.h"

bool isRouteWindow() { return Ui->kind == kRouteWindow; }

namespace {

// The settings are a copy: PaintGraphicWindow() and RepaintCommand() renew it, while RedrawAll()
// and PaintAllPasses() draw with what they find.
void takePreferences() {
  drawSettings.translucent = prefs.translucent;
  drawSettings.depthEffects = prefs.tdEffects;
  drawSettings.hollowPads = prefs.hollowPads;
  drawSettings.teardrops = prefs.teardropsOn;
  drawSettings.connectThroughPours = prefs.connectThruPours;
  drawSettings.noPours = prefs.disableCopperPour;
  drawSettings.fastPours = prefs.fastPour;
}

// Runs before each pass, so that an Escape pressed earlier, or the mark of a paint that it ended,
// does not stop the new one.
void beginPass() {
  UClearKeyStates();
  UiView->interrupted = false;
}

void reloadColors() {
  UiView->colorsLoaded = false;
  ColorTablesRefresh();
}

void paintEverything() {
  reloadColors();
  PaintAllObjects();
}

void paintWithLayerOnTop() {
  UiView->paintedLayer = Ui->layer;
  if (drawSettings.translucent) {
    // Here the thermals must be made by hand; in the other case PaintAllPasses() makes them for
    // the layer on top.
    ThermLayerInit();
    return paintEverything();
  }
  const int layer = Ui->layer;
  // With layer 3 current, `drawn[3]` is off while all the others are painted, then gets its old
  // value back, and layer 3 is painted alone. If it was off before, the second part is left out
  // and it stays hidden.
  const bool shown = std::exchange(UiView->drawn[layer], false);
  paintEverything();
  UiView->drawn[layer] = shown;
  if (shown) PaintAllPasses(layer);
}

void drawViewMarks() {
  if (Ui->kind == kLibraryWindow) return;
  const dbView header = boardHeader();
  if (!(Ui->flags & kWinCompMarks))
    DrawTargetMark(header.datumX, header.datumY, kDrawNormal, kMarkOrigin);
  DrawCentreMark();
}

void highlightAgain() {
  // Posted and not called, so that the paint under way can finish before anything is highlighted
  // on it.
  if (Ui->flags & kWinHighlight) UPostCommand(cmd::kAfterPaint);
}

// ---------------------------------------------------------------- repaint commands

void redrawEdit() {
  if (!Ui->followsPointer) {
    DrawAlt(kDrawHighlight);
  } else if (Ui->tool == kPinTool) {
    DrawAlt(kDrawNormal);
  }
}

void redraw() {
  if (Ui->layer == 0) WinSetLayer(1);
  // IDM_RELEASE goes before the picture is wiped and IDM_EXPOSE after it is complete, so the
  // window's command handler can let go of the old picture and add to the new one.
  UiRouteCommand(IDM_RELEASE);
  // This turns every layer off and RedrawAll() turns on all that the board has, so a redraw also
  // brings back layers that were left out or cleared.
  PaintBackground();
  RedrawAll();
  redrawEdit();
  UiRouteCommand(IDM_EXPOSE);
}

void clearView() {
  UiRouteCommand(IDM_RELEASE);
  PaintBackground();
  UiRouteCommand(IDM_EXPOSE);
}

void toggleGreyView() {
  if (Ui->kind == kDensityWindow) return;
  Ui->flags ^= kWinGrey;
  UMenuSetState(cmd::kGreyView, Ui->flags & kWinGrey ? kMenuChecked : kMenuUnchecked);
  redraw();
}

void showGrid() {
  DrawGridDots();
  if (Ui->kind == kLibraryWindow) return;
  const dbView header = boardHeader();
  DrawTargetMark(header.datumX, header.datumY, kDrawNormal, kMarkOrigin);
}

/// In an emptied view, the keys show one layer after the other; over a picture, all is soon painted
/// anew with this layer on top.
void showLayer(int layer) {
  beginPass();
  LayerShow(layer);
  PaintAllPasses(layer);
  // A value of 0 or more is the layer that paintWithLayerOnTop() has put over a whole picture;
  // that no longer holds once another is painted over it.
  if (UiView->paintedLayer >= 0) UiView->paintedLayer = kOneOverAll;
}

void showGlobalLayer() {
  // Only this one bit is kept. Connections are let through for the global layer, and putting the
  // bit back with `|=` leaves it clear if it was clear before.
  const int noConnections = Ui->flags & kWinNoConnections;
  Ui->flags &= ~kWinNoConnections;
  if (prefs.connectThruPours && GeoSubnetsDirty()) GeoSubnetsConsolidate();
  showLayer(0);
  Ui->flags |= noConnections;
}

void repaint(int command) {
  switch (command) {
    case cmd::kRedrawClear:
      return clearView();
    case cmd::kDrawGrid:
      return showGrid();
    case cmd::kGreyView:
      return toggleGreyView();
    case cmd::kRedraw:
    case cmd::kRedrawBoard:
      return redraw();
    case cmd::kPrintKey:
      FrameCommand(cmd::kPrint);
      return;
    case cmd::kFirstLayer:
      return showGlobalLayer();
    default:
      break;
  }
  const dbView header = boardHeader();
  // The commands of the layers follow each other: kFirstLayer + 3 shows layer 3. Layer 0 has had
  // its own case above, and a number beyond the board's layers does nothing.
  const int layer = command - cmd::kFirstLayer;
  if (layer < 1 || layer > header.layerCount) return;
  const Meanwhile<bool> covering(drawSettings.translucent, false);
  showLayer(layer);
}

}  // namespace

void PaintGraphicWindow() {
  WinBlock* const block = Ui->block;
  // While a page is being printed, the view has the mapping of the paper. The area is only
  // validated, or the window system would keep asking for it.
  if (printSurface || !isBoardLoaded()) return platform::validate(block->window);
  const BusyCursor busy;
  const StatusKept status;  // pours are filled on the way
  takePreferences();
  if (isRouteWindow()) DrawRouteWindowBox(0);
  ViewDcPrepare(1);
  if (Ui->dragBoxShown) DragBoxToggle();
  // Must come before the fill below, which takes the background from these colours.
  reloadColors();
  {
    // Lives only within these braces: the density map and the route box, which are drawn by other
    // ways, come after it has ended.
    const platform::Paint paint(block->window);
    UiView->surface->fill(paint.area(), UiView->colors.background.color);
    beginPass();
    paintWithLayerOnTop();
    DrawGridDots();
    drawViewMarks();
  }
  UClearKeyStates();
  if (Ui->kind == kDensityWindow) showDensityMap();
  if (isRouteWindow()) DrawRouteWindowBox(1);
  ToolbarOverview();
  highlightAgain();
}

void PaintAllPasses(int layer) {
  if (layer < 0 || layer > boardHeader().layerCount || !UiView) return;
  const BusyCursor busy;
  if (!UiView->surface) ViewDcPrepare(1);
  bool others[kMaxLayers + 1] = {};
  others[layer] = true;
  // The view gets a set with only this layer on, and `others` keeps the real one until the second
  // swap. For layer 2, all passes see `drawn[2]` alone.
  std::swap(others, UiView->drawn);
  // Goes before ThermLayerInit(), which makes the thermals of whatever layer is current.
  WinSetLayer(layer);
  ThermLayerInit();
  reloadColors();
  PaintAllObs(kAllButPours);
  PaintAllTexts();
  paintCompsOnLayer();
  // What is painted later covers what came before: pours go over other obstacles, texts and
  // components, then connections over the pours, and errors over all.
  PaintAllObs(kPours);
  PaintAllConns();
  PaintAllErrors(layer);
  std::swap(others, UiView->drawn);
  // The layer now counts as shown, even if it was off before. The colours were loaded for the
  // one-layer set and are loaded again for the restored one.
  UiView->drawn[layer] = true;
  reloadColors();
}

int RepaintCommand(int command) {
  if (!isBoardLoaded()) {
    UBeep();
    return 0;
  }
  const BusyCursor busy;
  WinBlock* const block = Ui->block;
  takePreferences();
  repaint(command);
  // A command may leave another window current; the box and the highlight would then be drawn in
  // the wrong one.
  if (Ui != &block->record) return 1;
  if (command != cmd::kRedrawClear && isRouteWindow()) DrawRouteWindowBox(1);
  // Showing a single layer does not go through RedrawAll(), which posts the highlight by itself.
  if (command >= cmd::kFirstLayer) highlightAgain();
  return 1;
}

void PaintBackground() {
  if (!UiView->surface) ViewDcPrepare(1);
  if (Ui->dragBoxShown) DragBoxToggle();
  UiView->surface->fill(UiView->surface->area(), UiView->colors.background.color);
  UiView->ready = UiView->colorsLoaded = false;
  UiView->centreMarked = false;
  UiView->paintedLayer = kEmptied;
  std::fill(std::begin(UiView->drawn), std::end(UiView->drawn), false);
}

void RedrawAll() {
  const dbView header = boardHeader();
  if (!UiView->surface) ViewDcPrepare(1);
  if (Ui->dragBoxShown) DragBoxToggle();
  beginPass();
  // One more than the layer count, because entry 0 is the global layer: four layers need entries 0
  // to 4.
  std::fill_n(UiView->drawn, header.layerCount + 1, true);
  paintWithLayerOnTop();
  DrawGridDots();
  drawViewMarks();
  Ui->flags &= ~kWinCentreMark;
  UClearKeyStates();
  highlightAgain();
}

void showDensityMap() {
  std::string fineness(256, 0);
  UGetProfileString("VANTRY_GLOBALS", "DEFAULT_DENSITY_MAP", fineness.data(),
                    static_cast<int>(fineness.size()));
  // Cut at the terminating zero, then freed of blanks at the end, so "FINE  " still matches
  // "FINE". An empty or unknown word gives the medium map.
  fineness.resize(std::strlen(fineness.c_str()));
  while (!fineness.empty() && fineness.back() == ' ') fineness.pop_back();
  using platform::sameName;
  const int command = sameName(fineness, "FINE")     ? cmd::kDensityFine
                      : sameName(fineness, "COARSE") ? cmd::kDensityCoarse
                                                     : cmd::kDensityMedium;
  // For paper the command is run directly, with the page as its target; otherwise it goes to the
  // window as a message and is done when the call returns.
  if (printSurface)
    UiRouteCommand(command);
  else
    platform::sendMessage(Ui->block->window, platform::WM_COMMAND, command);
}
