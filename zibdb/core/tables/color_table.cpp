#include "zibdb/core/tables/color_table.h"

#include <algorithm>
#include <utility>

#include "zibdb.h"
#include "zibdb/core/database/references.h"

namespace {

constexpr uint32_t kLayerColors[] = {
    0x0040FFFF, 0x00FF0000, 0x000000FF, 0x00FFFF00, 0x00FF00FF, 0x0000FF00, 0x00FFFFFF, 0x00FF4040,
    0x004040FF, 0x00FF40FF, 0x000040FF, 0x0000FFFF, 0x00000FFF, 0x000FFF00, 0x00F00F0F, 0x00FF00FF};

// The default argument is evaluated where rules() is called, so requireDb receives the caller's
// line.
RecordTable<DbColor>& rules(int place = __builtin_LINE()) {
  return requireDb(5232201, place).colorRules->records;
}

/// The order of the rules: the general ones first, so that the special ones decide.
int sortValue(const DbColor& rule) {
  // The rule for every layer gets 0 and sorts before those for single layers, which move up by
  // one: layer 0 gets 1.
  const int layer = rule.layer == kEveryLayer ? 0 : rule.layer + 1;
  // Rule 2, kind 1, layer 3 gives 131072 + 256 + 4 = 131332. The colour is left out, so equal
  // values mean rules for the same things.
  return rule.rule << 16 | rule.kind << 8 | layer;
}

int sortValueOf(int id) { return sortValue(*activeDb->colorRules->records.at(id)); }

/// Removes all but the last of the rules for the same things.
void dropDoubles(RecordTable<DbColor>& records) {
  std::vector<int> doubles;
  for (int id = 1; id <= records.count(); ++id) {
    // DbColorFind searches from the end, so another id than its own means that a later rule
    // replaces this one.
    if (DbColorFind(records.at(id)) != id) doubles.push_back(id);
  }
  if (doubles.empty()) return;
  ComErrExpect(5232071);
  renumberReferences(kKindColorRule, records.remove(doubles, Gap::kCloseUp));
}

bool concerns(const DbColor& rule, const Colored& thing, int anyLayer) {
  // What stands for any layer depends on the question: colorByRules passes 0, pickableByRules
  // kEveryLayer.
  if (rule.layer != anyLayer && rule.layer != thing.layer) return false;
  // A layer rule concerns whatever lies on its layer, regardless of rule and kind.
  if (rule.rule == kRuleLayer) return true;
  if (rule.rule != thing.rule) return false;
  return thing.kind == Colored::kNoKinds || rule.kind == thing.anyKind || rule.kind == thing.kind;
}

}  // namespace

void DbColorInit() {
  rules().clear();
  showByRules({});
}

void DbColorClose() { DbColorInit(); }

int DbColorCreate() {
  auto& records = rules();
  // A full table yields 0, which is no valid id, and stays unchanged.
  if (records.count() >= kMaxColorRules) return 0;
  const int id = records.append();
  records.store(id, DbColor{});
  return id;
}

void DbColorDelete(int id) {
  auto& records = rules();
  if (!records.has(id)) ComErrInt(5232037, id);
  // The last rule takes the free id, which can put it out of order until the next DbColorSort.
  renumberReferences(kKindColorRule, records.remove({id}, Gap::kFillWithLast));
}

void DbColorGet(int id, DbColor* out) {
  auto& records = rules();
  if (!records.has(id)) ComErrInt(5232040, id);
  *out = *records.at(id);
}

void DbColorPut(int id, const DbColor* rule) {
  auto& records = rules();
  if (!records.has(id)) ComErrInt(5232042, id);
  records.store(id, *rule);
}

int DbColorFind(const DbColor* rule) {
  auto& records = rules();
  int id = records.count();
  while (id > 0 && sortValue(*records.at(id)) != sortValue(*rule)) --id;
  // 0 means that there is no such rule. Among equal ones the last is found, the one that decides.
  return id;
}

void DbColorSort() {
  auto& records = rules();
  // An empty table is filled first, so that sorting never leaves a board without rules. Doubles go
  // before the sort, while the order of storing still tells which is the latest.
  if (records.count() == 0) DbColorDefaults();
  dropDoubles(records);
  if (const auto map = records.sortByValue(sortValueOf)) renumberReferences(kKindColorRule, *map);
}

void DbColorDefaults() {
  const int layers = requireDb(5232201, __LINE__).header.layerCount;
  // Layer 0 is included, so a board of 4 layers gets five rules.
  for (int layer = 0; layer <= layers; ++layer) {
    DbColor rule{};
    rule.rule = kRuleLayer;
    rule.layer = uint8_t(layer);
    // Layers beyond the 16 colours of the list start out hidden.
    rule.value = layer < int(std::size(kLayerColors)) ? kLayerColors[layer] : kColorHidden;
    const int id = DbColorCreate();
    if (id == 0) return;
    DbColorPut(id, &rule);
  }
}

const DbColor* shownRule(int id) {
  const ColorTable& colors = *requireDb(5232201, __LINE__).colorRules;
  if (colors.standIns.empty()) return colors.records.has(id) ? colors.records.at(id) : nullptr;
  // Ids start at 1 here, too. The null past the end is what stops the loops of colorByRules and
  // pickableByRules.
  return id <= int(colors.standIns.size()) ? &colors.standIns[id - 1] : nullptr;
}

void showByRules(std::vector<DbColor> rules) {
  // Rules for the same things keep the order they were given in, so the last of them still
  // decides.
  std::ranges::stable_sort(rules, {}, sortValue);
  requireDb(5232201, __LINE__).colorRules->standIns = std::move(rules);
}

bool hasStandInRules() { return !requireDb(5232201, __LINE__).colorRules->standIns.empty(); }

void DbColorOut(const DbColor* rule, const char* prefix) {
  OutFormat("%s: Color rule=%d, kind=%d, lev=%d, value=%08x", prefix, rule->rule, rule->kind,
            rule->layer, rule->value);
}

int colorByRules(const Colored& thing) {
  // A thing that no rule matches is hidden. Default rules match anything, and a special rule
  // further on overrides them.
  uint32_t color = kColorHidden;
  for (int id = 1; const DbColor* const rule = shownRule(id); ++id)
    if (rule->rule == kRuleDefault || concerns(*rule, thing, 0)) color = rule->value;
  return int(color);
}

int pickableByRules(const Colored& thing) {
  // Without a matching rule a thing cannot be picked; default rules get no special treatment here,
  // unlike in colorByRules.
  int pickable = 0;
  for (int id = 1; const DbColor* const rule = shownRule(id); ++id)
    if (concerns(*rule, thing, kEveryLayer)) pickable = (rule->value & kColorHidden) == 0;
  return pickable;
}
