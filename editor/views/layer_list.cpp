// The toolbar's list of layers: each entry shows the layer's colour, hatched while it is hidden.
// Choosing a layer makes it the current one, and visible.
#include <cstdio>

#include "editor/edits/names.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/frame.h"
#include "editor/views/graphic_view.h"
#include "editor/views/toolbar_fields.h"
#include "editor/views/toolbar_parts.h"
#include "editor/views/views.h"
#include "messages/views.h"
#include "platform/dialogs.h"
#include "zibdb.h"
#include "zibdb/canvas.h"

using namespace platform;

namespace {

// Fills a drop-down list in the toolbar with the board's layers, paints its entries and carries
// out a choice. Each entry carries its layer number as data, and painting, selecting and choosing
// go by that number, since unused layers are left out and positions differ from numbers.
// addLayerList has to make the control before the others can use it.
constexpr Colour kBlack = rgb(0, 0, 0);
constexpr Colour kWhite = rgb(255, 255, 255);
constexpr Colour kSelection = rgb(0x30, 0x60, 0xA0);
constexpr uint32_t kNoColor = 0x01000000;

// The colour is found through the layer's rule. Without a rule the answer is kNoColor, which
// drawLayerEntry paints white.
uint32_t colorOf(int layer) {
  const int rule = layerColorRule(layer);
  if (rule == 0) return kNoColor;
  DbColor color;
  DbColorGet(rule, &color);
  return color.value;
}

std::string entryOf(int layer) {
  // Layer 0 takes its name from elsewhere and is not looked up among the level records.
  if (layer == 0) return "0 " + edits::layerName(0);
  return std::to_string(layer) + " " + NameStr(LevGetPtr(layer)->name);
}

/// Black letters would not be read on it.
bool isDark(Colour colour) {
  // The weights add up to 1000, so the limit is half brightness times 1000. Full red gives 255 *
  // 299 = 76245 and is dark; full green gives 149685 and is not.
  constexpr int kHalf = 128 * 1000;
  const int red = colour & 0xFF, green = colour >> 8 & 0xFF, blue = colour >> 16 & 0xFF;
  return red * 299 + green * 587 + blue * 114 < kHalf;
}

void drawSwatch(Surface& surface, const Rect& area, Colour colour, bool isHidden) {
  surface.pen(PenStyle::Solid, 1, kBlack);
  surface.brush(BrushKind::Solid, isHidden ? kWhite : colour);
  surface.rectangle(area.left, area.top, area.right, area.bottom);
  if (!isHidden) return;
  // A white hatch would vanish on the white ground, so a hidden white layer gets grey lines.
  surface.brush(BrushKind::BackDiagonal, colour == kWhite ? rgb(191, 191, 191) : colour);
  surface.rectangle(area.left, area.top, area.right, area.bottom);
}

}  // namespace

void addLayerList(const Rect& place) {
  // When the toolbar is laid out again the control is kept, and with it its entries.
  if (hasControl(toolbarWindow, kLayerList)) return moveControl(toolbarWindow, kLayerList, place);
  addControl(toolbarWindow, {.kind = ControlKind::ComboBox,
                             .style = kDropDownList | kDrawnEntries,
                             .place = place,
                             .id = kLayerList});
}

void ToolbarFillLayers() {
  const dbView& board = boardHeader();
  if (!toolbarWindow || !board.loaded) return;
  clearEntries(toolbarWindow, kLayerList);
  // Both ends count: layer 0 is always listed, without a look at its flags.
  for (int layer = 0; layer <= board.layerCount; ++layer)
    if (layer == 0 || !(LevGetPtr(layer)->flags & kLayerUnused))
      addEntry(toolbarWindow, kLayerList, entryOf(layer), layer);
  // Clearing has also removed the selection, so the current layer is set again.
  if (Ui) ToolbarSetField(kFieldLayer, std::to_string(Ui->layer).c_str(), 1);
}

void selectInLayerList(int layer) {
  // With layer 2 unused, layer 3 is the third entry added, not the fourth.
  for (int entry = 0; entry < entryCount(toolbarWindow, kLayerList); ++entry)
    if (entryData(toolbarWindow, kLayerList, entry) == layer)
      return selectEntry(toolbarWindow, kLayerList, entry);
  selectEntry(toolbarWindow, kLayerList, -1);  // an unused layer is current
}

void drawLayerEntry(const DrawItem& item) {
  constexpr int kAtSides = 4, kTextX = 8;
  Surface& surface = *item.surface;
  const Rect area = surface.area();
  surface.fill(area, item.selected ? kSelection : kWhite);
  const int layer = static_cast<int>(item.data);
  // Data that names no layer of this board leaves just the background.
  if (layer < 0 || layer > boardHeader().layerCount) return;
  const uint32_t value = colorOf(layer);
  const bool isHidden = value & kColorHidden;
  const Colour colour = value == kNoColor ? kWhite : paletteRgb(value & ~kColorHidden) & 0xFFFFFF;
  drawSwatch(surface, {kAtSides, 1, area.right - kAtSides, area.bottom - 1}, colour, isHidden);
  const std::string text = entryOf(layer);
  if (isHidden)  // nobody can read letters on a hatch
    surface.fill({kAtSides + 1, 2, kTextX + textWidth(text) + 4, area.bottom - 2}, kWhite);
  surface.background(kWhite, false);
  // The patch under a hidden layer's name is white, so its letters stay black even if the colour
  // is dark.
  surface.textColour(!isHidden && isDark(colour) ? kWhite : kBlack);
  surface.text(kTextX, (area.height() - textHeight()) / 2, text);
}

void takeChosenLayer() {
  const int entry = selectedEntry(toolbarWindow, kLayerList);
  // Nothing is selected, as after selectInLayerList met an unused layer.
  if (entry < 0) return;
  const auto layer = static_cast<int>(entryData(toolbarWindow, kLayerList, entry));
  if (layer < 0 || layer > boardHeader().layerCount) ComErrInt(34983, layer);
  // A layer without a colour rule is refused before anything is shown or posted.
  if (layerColorRule(layer) == 0) return UMessage(LangStr(texts::layer_list::kNoColour));
  LayerShow(layer);
  // The layer number is part of the command: layer 3 posts kFirstLayer + 3.
  postToFrame(cmd::kFirstLayer + layer);
}
