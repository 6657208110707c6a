// The colours of a view: a palette of at most 200, and for every kind of thing the colour that
// the board's rules give it on each layer.
#include <algorithm>
#include <cstdlib>
#include <vector>

#include "zibdb/base.h"
#include "zibdb/canvas.h"
#include "zibdb/core/tables/color_table.h"
#include "zibdb/drawing_tables.h"

namespace {

// Once the palette holds this many, PaletteAddColor appends nothing more and settles for the
// nearest colour it has.
constexpr size_t kPaletteSize = 200;
constexpr uint32_t kRgb = 0x00FFFFFF;
constexpr uint32_t kStandard[] = {0x000000, 0xFF0000, 0x0000FF, 0x00FF00, 0x40FFFF,
                                  0xFFFF00, 0xFF00FF, 0x7F7F7F, 0xC0C0C0, 0xFFFFFF};
// Red is the low byte and blue the high one of the three, the reverse of the usual RRGGBB
// notation.
constexpr uint32_t kBlack = 0, kWhite = 0xFFFFFF, kRed = 0x0000FF;
constexpr int kTextObstacles = 5;      ///< a kind that has the colour of texts
constexpr int kReservedObstacles = 6;  ///< a kind that is never drawn

std::vector<uint32_t> palette;

// The distance of two colours is the sum of the differences of their three bytes: black and
// 0x7F7F7F are 3 * 127 = 381 apart.
int difference(uint32_t a, uint32_t b) {
  int sum = 0;
  for (int shift = 0; shift < 24; shift += 8)
    sum += std::abs(int(a >> shift & 0xFF) - int(b >> shift & 0xFF));
  return sum;
}

// Every function that touches the palette calls this first. Black and white go in before the loop
// because PaletteAddColor calls back here, and only a palette that is no longer empty ends that
// recursion. They also fix black at index 0.
void ensurePalette() {
  if (!palette.empty()) return;
  palette = {kBlack, kWhite};
  for (const uint32_t color : kStandard) PaletteAddColor(color);
}

/// As the palette has it. Hidden colours keep their bits out of it.
ColorEntry entryOf(uint32_t value) {
  // The colour goes through the palette and back, so when the palette is full the entry gets the
  // nearest colour in it, not the one the rule asked for.
  return {(value & kColorHidden) == 0, paletteRgb(PaletteAddColor(value & kRgb))};
}

// Gives one layer, or with kEveryLayer the layers from 0 to the board's last, the same colour. A
// layer that the view does not draw is stored as hidden whatever the rule says, so the tables must
// be loaded again after a change of drawn.
void setRow(ColorRow& row, int layer, uint32_t value) {
  ColorEntry entry = entryOf(value);
  const bool shown = entry.shown;
  const int first = layer == kEveryLayer ? 0 : layer;
  const int last = layer == kEveryLayer ? boardHeader().layerCount : layer;
  // The limit keeps the index inside the row. A single layer above kMaxLayers makes the range
  // empty, and nothing is set.
  for (int i = first; i <= std::min(last, kMaxLayers); ++i) {
    // Worked out from shown on each pass, so that one layer that is not drawn does not hide those
    // after it.
    entry.shown = shown && UiView->drawn[i];
    row.set(i, entry);
  }
}

void setObstacleRows(ColorSet& colors, int layer, uint32_t value) {
  for (int kind = 0; kind < kObstacleKinds; ++kind) setRow(colors.obstacle(kind), layer, value);
}

void setTextRows(ColorSet& colors, int layer, uint32_t value) {
  for (int type = 0; type < kTextTypes; ++type) setRow(colors.text(type), layer, value);
}

// Highlight and error rows are left out here. A layer rule sets them itself, and the defaults give
// them values of their own.
void setThings(ColorSet& colors, int layer, uint32_t value) {
  for (ColorRow* row : {&colors.connection, &colors.via, &colors.pad, &colors.freeVia})
    setRow(*row, layer, value);
  setObstacleRows(colors, layer, value);
  setTextRows(colors, layer, value);
}

// The state before any rule is applied: things on the layers are hidden until a rule shows them,
// errors are red. Without it, colours of rules that have since been removed would stay in the
// tables.
void setDefaults(ViewRecord& view) {
  ColorSet& colors = view.colors;
  colors.background = {true, kBlack};
  colors.ghost = {true, kWhite};
  colors.routeWindow = {false, kWhite};
  colors.target = {true, kWhite};
  colors.grid = {true, kWhite};
  setRow(colors.highlight, kEveryLayer, kColorHidden | kWhite);
  setRow(colors.error, kEveryLayer, kRed);
  setThings(colors, kEveryLayer, kColorHidden);
  view.pinNames = false;
}

// Black gets a white ghost and other backgrounds a black one, except that a middle grey is
// returned as it is.
uint32_t ghostColor(uint32_t background) {
  if (isMiddleGrey(background)) return background;
  return background == kBlack ? kWhite : kBlack;
}

/// Rules that colour one row by layers, and rules that colour one entry.
constexpr struct {
  int rule;
  // A pointer to a member, so that applyRule can use the same table on whichever ColorSet it is
  // given.
  ColorRow ColorSet::*row;
} kRowRules[] = {{kRuleVia, &ColorSet::via},
                 {kRulePad, &ColorSet::pad},
                 {kRuleConnection, &ColorSet::connection},
                 {kRuleHighlight, &ColorSet::highlight},
                 {kRuleError, &ColorSet::error},
                 {kRuleFreeVia, &ColorSet::freeVia}};
constexpr struct {
  int rule;
  ColorEntry ColorSet::*entry;
} kEntryRules[] = {{kRuleRouteWindow, &ColorSet::routeWindow},
                   {kRuleTarget, &ColorSet::target},
                   {kRuleGrid, &ColorSet::grid}};

// kObsAnyKind lies above the single kinds: it stands for all of them, and a number beyond it is
// reported and changes nothing.
void applyObstacleRule(ColorSet& colors, const DbColor& rule) {
  if (rule.kind > kObsAnyKind) {
    ComErrExpect(31685);
  } else if (rule.kind == kObsAnyKind) {
    setObstacleRows(colors, rule.layer, rule.value);
  } else {
    setRow(colors.obstacle(rule.kind), rule.layer, rule.value);
  }
}

void applyTextRule(ViewRecord& view, const DbColor& rule) {
  if (rule.kind > kTextAnyType) {
    ComErrExpect(31684);
  } else if (rule.kind == kTextAnyType) {
    // A rule for any type also colours the obstacles that follow the texts; a rule for a single
    // type leaves them alone.
    setTextRows(view.colors, rule.layer, rule.value);
    setRow(view.colors.obstacle(kTextObstacles), rule.layer, rule.value);
  } else {
    setRow(view.colors.text(rule.kind), rule.layer, rule.value);
    // Only a rule that names this very type turns pin names on, even if its colour is hidden. A
    // rule for any type does not.
    view.pinNames |= rule.kind == kTextPinName;
  }
}

// Looks the rule up in the two tables first and leaves to the switch those that set more than one
// row or entry. Each rule overwrites what earlier ones set, so the result depends on the order in
// which ColorTablesLoad passes them.
void applyRule(ViewRecord& view, const DbColor& rule) {
  ColorSet& colors = view.colors;
  for (const auto& known : kRowRules)
    if (known.rule == rule.rule) return setRow(colors.*known.row, rule.layer, rule.value);
  for (const auto& known : kEntryRules)
    if (known.rule == rule.rule) return void(colors.*known.entry = entryOf(rule.value));
  switch (rule.rule) {
    case kRuleDefault:
      // The background is shown even if the rule's value carries the hidden bit, and the ghost
      // colour has to follow it.
      colors.background = {true, entryOf(rule.value).color};
      colors.ghost = {true, ghostColor(colors.background.color)};
      return;
    case kRuleLayer:
      setThings(colors, rule.layer, rule.value);
      setRow(colors.highlight, rule.layer, rule.value);
      setRow(colors.error, rule.layer, rule.value);
      return;
    case kRuleObstacle:
      return applyObstacleRule(colors, rule);
    case kRuleText:
      return applyTextRule(view, rule);
    default:
      ComErrExpect(31633);  // made by a newer version
  }
}

/// A layer's rule has made its highlight look like the layer itself.
void setDefaultHighlight(ColorSet& colors) {
  constexpr uint32_t kOrange = 0x0080FF;
  const uint32_t usual = colors.background.color == kWhite ? kBlack : kWhite;
  for (int layer = 0; layer <= boardHeader().layerCount; ++layer) {
    const ColorEntry& own = colors.highlight[layer];
    // On a black background the usual highlight is white: a red layer is highlighted in white, a
    // white one in orange. Layers with a hidden highlight stay hidden.
    if (own.shown) setRow(colors.highlight, layer, own.color == usual ? kOrange : usual);
  }
}

/// Sorting the rules and completing them changes nothing that a person made.
void sortRules() {
  // The mark is saved and put back around the sort, so that merely opening a view does not make
  // the board count as changed.
  const int16_t modified = activeDb->header.modified;
  DbColorSort();
  activeDb->header.modified = modified;
}

// The one place that ties a kind to its row, for ColorRowGet and ColorRowPut. A subKind at or
// above the "any" value falls back to row 0, and a kind without a row gives null.
ColorRow* rowOf(int kind, int subKind) {
  ColorSet& colors = UiView->colors;
  switch (kind) {
    case kKindPadstack:
      return &colors.pad;
    case kKindNet:
      return &colors.connection;
    case kKindObstacle:
      return &colors.obstacle(subKind < kObsAnyKind ? subKind : 0);
    case kKindText:
      return &colors.text(subKind < kTextAnyType ? subKind : 0);
    case kKindError:
      return &colors.error;
    default:
      return nullptr;
  }
}

}  // namespace

// ---------------------------------------------------------------- the palette

void PaletteInit() {
  // Emptying the palette makes earlier indices meaningless, so the view's tables are marked as not
  // loaded and the next ColorTablesRefresh builds them again.
  palette.clear();
  ensurePalette();
  if (!UiView) return;
  // Layer 0 counts too, hence one more than layerCount.
  std::fill_n(UiView->drawn, boardHeader().layerCount + 1, true);
  UiView->colorsLoaded = false;
  if (!UiView->surface) ViewDcPrepare(1);
  SelectPenBrush(kPenSolid, 0, kBlack, 0, kDrawNormal);
}

// Returns kPaletteColor plus the index, so the third colour gives kPaletteColor + 2. Colours are
// appended and not moved until PaletteInit, which keeps values handed out before valid.
uint32_t PaletteAddColor(uint32_t rgb) {
  ensurePalette();
  rgb &= kRgb;
  auto found = std::find(palette.begin(), palette.end(), rgb);
  if (found == palette.end() && palette.size() < kPaletteSize) {
    palette.push_back(rgb);
    // push_back may have moved the storage, so the iterator is taken anew.
    found = palette.end() - 1;
  } else if (found == palette.end()) {
    // The palette is full: the nearest colour stands in, the first one if several are equally
    // near.
    found = std::min_element(palette.begin(), palette.end(), [=](uint32_t a, uint32_t b) {
      return difference(a, rgb) < difference(b, rgb);
    });
  }
  return kPaletteColor + uint32_t(found - palette.begin());
}

uint32_t PaletteColor(int standard) {
  // A number outside the table gives index 0, which is black.
  if (standard < 0 || standard >= int(std::size(kStandard))) return kPaletteColor;
  return PaletteAddColor(kStandard[standard]);
}

// Takes both forms of a colour. A value within the palette's range is looked up; any other is
// taken as plain RGB with its upper byte cut off.
uint32_t paletteRgb(uint32_t color) {
  ensurePalette();
  const uint32_t index = color - kPaletteColor;
  return color >= kPaletteColor && index < palette.size() ? palette[index] : color & kRgb;
}

// ---------------------------------------------------------------- the rules

void ColorTablesLoad() {
  if (!UiView || !activeDb) return;
  ViewRecord& view = *UiView;
  sortRules();
  setDefaults(view);
  bool hasHighlight = false;
  for (int id = 1; const DbColor* const rule = shownRule(id); ++id) {
    applyRule(view, *rule);
    hasHighlight |= rule->rule == kRuleHighlight;
  }
  // A single highlight rule, for whatever layer, turns the automatic highlight off for all layers.
  if (!hasHighlight) setDefaultHighlight(view.colors);
  // Comes last, because a layer rule or a rule for any kind of obstacle has coloured this row as
  // well.
  setRow(view.colors.obstacle(kReservedObstacles), kEveryLayer, kColorHidden);
  view.ready = view.colorsLoaded = true;
  view.underlaySource = {};
}

// Cheap when the tables are loaded, so drawing functions call it before they read colours. The
// hook runs only after a real load.
void ColorTablesRefresh() {
  if (!Ui || !UiView || !Ui->graphic) return;
  if (!UiView->colorsLoaded) {
    ColorTablesLoad();
    if (drawHooks.colorsLoaded) drawHooks.colorsLoaded();
  }
  refreshUnderlay();
}

int ColorRowGet(int kind, int subKind, ColorRow* out) {
  const ColorRow* row = UiView ? rowOf(kind, subKind) : nullptr;
  if (row) *out = *row;
  return row != nullptr;
}

// Changes the view's table but no rule of the board, so the next ColorTablesLoad replaces it.
// Returns 0 if the kind has no row.
int ColorRowPut(int kind, int subKind, const ColorRow* from) {
  ColorRow* row = UiView ? rowOf(kind, subKind) : nullptr;
  if (row) *row = *from;
  return row != nullptr;
}

// Mode 1 asks only whether the view draws the layer. Otherwise the layer rules are asked too, and
// the last that fits decides: if all layers are shown and a later rule hides layer 3, the answer
// for 3 is 0. Without a rule that fits it is 0 as well.
int LevelIsVisible(int layer, int mode) {
  if (layer < 0 || layer > boardHeader().layerCount) ComErrInt(31666, layer);
  if (!UiView || !UiView->drawn[layer]) return 0;
  if (mode == 1) return 1;
  bool visible = false;
  for (int id = 1; const DbColor* const rule = shownRule(id); ++id)
    if (rule->rule == kRuleLayer && (rule->layer == kEveryLayer || rule->layer == layer))
      visible = (rule->value & kColorHidden) == 0;
  return visible;
}
