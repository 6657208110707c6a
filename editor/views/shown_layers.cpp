// Layers are hidden and shown by their colour rules, so that every window, a pick and a print
// agree.
//
// Who looks at other layers has changed nothing that must be saved.
#include "editor/base/no_change.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "zibdb.h"
#include "zibdb/color_rules.h"
#include "zibdb/edit_level.h"
#include "zibdb/layer_table.h"

namespace {

/// Marks what was hidden by itself before its layer was: it stays so when that is shown again. Its
/// lowest bit has sheets hatch the colour.
constexpr uint32_t kStaysHidden = 0x90000000;
static_assert((kStaysHidden & ~kColorHidden) == 0 && kStaysHidden != kColorHidden);

bool isHidden(uint32_t value) { return value & kColorHidden; }

uint32_t keptHidden(uint32_t value) {
  return isHidden(value) ? (value & ~kColorHidden) | kStaysHidden : value;
}

uint32_t hiddenWithLayer(uint32_t value) {
  return isHidden(value) ? keptHidden(value) : value | kColorHidden;
}

uint32_t shownWithLayer(uint32_t value) {
  return (value & kColorHidden) == kStaysHidden ? value | kColorHidden : value & ~kColorHidden;
}

DbColor latestRule(int id) {
  DbColor rule;
  AltGet(kKindColorRule, id, &rule);
  return rule;
}

bool isLayerHidden(int layer) {
  const int rule = layerColorRule(layer);
  return rule != 0 && isHidden(latestRule(rule).value);
}

using Recolour = uint32_t (*)(uint32_t value);

template <class Put>
void changeRules(int layer, Recolour recolour, Put put) {
  for (int id = 1; id <= boardHeader().colorRuleCount; ++id) {
    DbColor rule = latestRule(id);
    if (rule.layer != layer) continue;
    rule.value = recolour(rule.value);
    put(id, &rule);
  }
}

void putRule(int id, const DbColor* rule) { putInEdit(kKindColorRule, id, rule, 0); }

/// One Undo brings all of them back. What is being edited goes its own way, also when it is deleted
/// or let go, so it must not hold them.
void changeRulesAsStep(int layer, Recolour recolour) {
  if (AltGetDepth() > 0) return changeRules(layer, recolour, DbColorPut);
  EditLevel step;
  changeRules(layer, recolour, putRule);
  step.keep();  // past the gate: colours are no copper
  UMenuSetState(cmd::kUndo, kMenuEnabled);
}

}  // namespace

void followColors() {
  MzLevTableUpdate();
  ToolbarRefresh();
  if (platform::WindowId const sheet = windowOfKind(kColorSheet)) platform::invalidate(sheet);
}

int layerColorRule(int layer) {
  if (!isBoardLoaded()) return 0;
  DbColor wanted{};
  wanted.rule = kRuleLayer;
  wanted.layer = static_cast<uint8_t>(layer);
  return DbColorFind(&wanted);
}

void recolourRule(int id, uint32_t value) {
  DbColor rule = latestRule(id);
  const bool isOfLayer = rule.rule == kRuleLayer && rule.layer != kEveryLayer;
  if (isOfLayer && isHidden(value) != isHidden(rule.value))
    changeRules(rule.layer, isHidden(value) ? keptHidden : shownWithLayer, putRule);
  rule.value = !isOfLayer && isLayerHidden(rule.layer) ? keptHidden(value) : value;
  putRule(id, &rule);
}

void LayerShow(int layer) {
  if (!isLayerHidden(layer) || hasStandInRules()) return;
  if (layer != 0 && LevGetPtr(layer)->flags & kLayerUnused) return;
  const NoChange onlyLooking;
  changeRules(layer, shownWithLayer, DbColorPut);
  followColors();
  if (!UiView) return;
  UiView->drawn[layer] = true;
  if (UiView->paintedLayer >= 0) UiView->paintedLayer = kOneOverAll;
}

void toggleCurrentLayer() {
  const NoChange onlyLooking;
  const int layer = Ui->layer;
  const bool isShown = !LevelIsVisible(layer, 0);
  if (!hasStandInRules()) changeRulesAsStep(layer, isShown ? shownWithLayer : hiddenWithLayer);
  // A plot, or a rule for all layers, may show it still: only this window can leave it out.
  SetLevelVisibility(isShown || !LevelIsVisible(layer, 0));
  followColors();
  WinRedraw(0);
}

void SetLevelVisibility(int shown) {
  if (Ui && UiView) UiView->drawn[Ui->layer] = shown != 0;
}
