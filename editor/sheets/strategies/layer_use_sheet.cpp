// The sheet of how each routing strategy uses the routing layers.
#include "editor/sheets/sheet_dialog.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/strategies/routing_strategies.h"
#include "messages/base.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/layer_table.h"
#include "zibdb/message_format.h"

namespace {

namespace msg {
using namespace texts::layer_use_sheet;
using texts::shared::kNoRoutingLayer;
}  // namespace msg

// The middle of the range 0 to 100 that the dialog accepts.
constexpr int kNoPreference = 50;

// Layer rows are indented under their strategy's head. Among the heads, entry 0 has a wording
// without a number; the others show their id.
std::string title(Row row) {
  if (row.sub != 0) return "   " + nameOf(kKindLayer, row.sub);
  return row.id == 0 ? messageText(msg::kWindowRow, strategyName(row))
                     : messageText(msg::kSweepRow, row.id, strategyName(row));
}

// Shows the number and its meaning: 70 is followed by the word for horizontal, 30 by that for
// vertical, 50 by that for either.
std::string direction(Row row) {
  const int preference = strategyOf(row).layerDirection[row.sub];
  const int word = preference == kNoPreference  ? msg::kEither
                   : preference > kNoPreference ? msg::kHorizontal
                                                : msg::kVertical;
  return std::to_string(preference) + " " + LangStr(word);
}

// kSubRowsOnly keeps the heads empty; their `sub` of 0 is no layer to read from the arrays.
// properties() and kPercentages refer to these columns by position.
constexpr Column kColumns[] = {
    {msg::kName, Align::Left, title},
    {msg::kEnabled, Align::Centre,
     [](Row row) { return yesOrNo(strategyOf(row).layerUse[row.sub]); }, kSubRowsOnly},
    {msg::kCost, Align::Centre,
     [](Row row) { return std::to_string(strategyOf(row).layerCost[row.sub]); }, kSubRowsOnly},
    {msg::kDirection, Align::Centre, direction, kSubRowsOnly},
    {msg::kBetween, Align::Centre,
     [](Row row) { return std::to_string(strategyOf(row).layerBottleneck[row.sub]); },
     kSubRowsOnly},
};

struct Percentage {
  int column, field, legend;
  // Indexed by layer id, so 30 is the highest layer it can hold.
  uint8_t (DbSf::*ofLayer)[31];
};

// The first number is the position in kColumns and decides whether the field can be used; moving a
// column means changing it here too.
constexpr Percentage kPercentages[] = {
    {2, msg::kCostField, msg::kCostLegend, &DbSf::layerCost},
    {3, msg::kDirectionField, msg::kDirectionLegend, &DbSf::layerDirection},
    {4, msg::kBetweenField, msg::kBetweenLegend, &DbSf::layerBottleneck},
};

void properties() {
  const std::vector<Row> rows = selectedParts();
  // The fallback avoids reading rows[0] of an empty selection; the form then has its fields
  // disabled, since enabledFor gives 0.
  const Row first = rows.empty() ? Row{} : rows[0];
  const DbSf shown = strategyOf(first);
  Form form(msg::kTitle);
  form.note(rows.size() == 1
                ? messageText(msg::kOneLayer, strategyName(first), nameOf(kKindLayer, first.sub))
                : messageText(msg::kSoManySelected, rows.size()));
  form.box(msg::kEnabledBox, shown.layerUse[first.sub], enabledFor(1, rows.size()));
  form.column([&] {
    for (const Percentage& one : kPercentages)
      form.scrollEdit(one.field, (shown.*one.ofLayer)[first.sub],
                      enabledFor(one.column, rows.size()),
                      {.legend = one.legend, .width = kNumberWidth});
  });
  // Called for each selected row. An empty field yields no value and the row keeps its own: costs
  // of 20 and 80 stay as they are, while an entry of 40 sets both to 40. The limits of 0 and 100
  // also fit the uint8_t.
  const auto change = [&](DbSf& strategy, Row row) {
    uint8_t& isUsed = strategy.layerUse[row.sub];
    isUsed = form.decision(msg::kEnabledBox).value_or(isUsed);
    for (const Percentage& one : kPercentages) {
      uint8_t& value = (strategy.*one.ofLayer)[row.sub];
      value = form.number(one.field, 0, 100).value_or(value);
    }
  };
  // The commit happens inside the form's accept step; routing is entered again only after the form
  // was accepted, so cancelling touches neither.
  if (runProperties(form, [&] { commitStrategies(changedStrategies(rows, change)); }))
    enterRoutingAgain(true);
}

// There is no use for the probe flag here. Names are looked up only for exactly one row, so an
// empty selection never reads rows[0].
void report(bool) {
  const std::vector<Row> rows = selectedParts();
  const int count = static_cast<int>(rows.size());
  showSelected(count, count == 1 ? messageText(msg::kOne, strategyName(rows[0]),
                                               nameOf(kKindLayer, rows[0].sub))
                                 : messageText(msg::kMany, count));
}

// Each head has `sub` 0 and comes before its layers in rising order, which keeps the order of id
// and sub that a sheet requires.
std::vector<Row> rows() {
  std::vector<Row> rows;
  for (int entry = 0; entry < kListedStrategies; ++entry) {
    rows.push_back({entry, 0, kGroupHead});
    for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
      if (carriesTracks(layer)) rows.push_back({entry, layer});
  }
  // Each strategy adds one head, so a size equal to their number means that no layer carries
  // tracks; the message then refuses the window.
  if (rows.size() == kListedStrategies) Ui->pendingMessage = msg::kNoRoutingLayer;
  return rows;
}

// The rows depend on the layer table, so an edit of layers is what the refresh looks for.
const SheetSpec kLayerUse{
    .columns = kColumns,
    .rows = rows,
    .prompt = msg::kPrompt,
    .report = report,
    .refresh = [] { return rebuildWhenEdited(kKindLayer); },
    .properties = properties,
    .nothingSelected = msg::kNoneSelected,
};

}  // namespace

int SfLayerViewProc(int command) { return sheetCommand(kLayerUse, command); }
