// The sheet of padstacks, each with its shape on every layer.
#include <ranges>

#include "editor/dialogs/property_dialogs.h"
#include "editor/sheets/records/part_selection.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/words.h"
#include "editor/shell/commands.h"
#include "editor/shell/library/library_manager.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/message_format.h"

namespace {

namespace msg = texts::padstack_sheet;

// Lists padstacks with a row for each layer beneath them. The row's `sub` is the layer number and
// leads straight to that layer's shape in the record. `follow` finds the padstacks behind a probed
// footprint, component or pin, and `choose` selects the layers marked by a selection dialog.
// `loadAlt` puts the selected rows into an edit, with a mark on each selected layer.
constexpr int kAllColumns = 63;

// Refers directly into the database record, so nothing is copied for a cell.
const DbThruLev& padIn(Row row) { return ThruGetPtr(row.id)->level[row.sub]; }

std::string title(Row row) {
  if (row.sub != 0) return "   " + nameOf(kKindLayer, row.sub);
  const bool isTestPoint = ThruGetPtr(row.id)->flags & kPadstackTestPoint;
  return " " + nameOf(kKindPadstack, row.id) + (isTestPoint ? LangStr(msg::kIsTestPoint) : "");
}

std::string shape(Row row) {
  // The position in this table is the stored shape value, so the order must stay. A value of 8 or
  // more shows an empty cell.
  constexpr int kShapes[] = {msg::kNoPad,     msg::kRound, msg::kSquare,  msg::kOblong,
                             msg::kRectangle, msg::kOval,  msg::kThermal, msg::kAnnular};
  return padIn(row).shape < std::size(kShapes) ? LangStr(kShapes[padIn(row).shape]) : "";
}

template <int (*measure)(const DbThruLev&)>
std::string size(Row row) {
  return lengthText(measure(padIn(row)));
}

constexpr Column kColumns[] = {
    {msg::kName, Align::Left, title, 0, [] { return longestName(kKindPadstack); }},
    {msg::kShape, Align::Centre, shape, kSubRowsOnly},
    {msg::kWidth, Align::Centre, size<widthOf>, kSubRowsOnly},
    {msg::kHeight, Align::Centre, size<heightOf>, kSubRowsOnly},
    {msg::kOffsetX, Align::Centre, size<offsetX>, kSubRowsOnly},
    {msg::kOffsetY, Align::Centre, size<offsetY>, kSubRowsOnly},
};

/// A library has no use for those of vias.
std::vector<Row> rows() {
  const dbView& header = boardHeader();
  int last = header.padstackCount;
  // The last padstack may be a hidden one, which then gets no rows. The count is tested first
  // because id 0 has no record.
  if (last > 0 && ThruGetPtr(last)->flags & kPadstackHiddenLast) --last;
  std::vector<Row> rows;
  // The padstacks of vias come first. With 4 of them a library's list starts at id 5, a board's at
  // 1.
  for (int id = LibManUsesOwnDb() ? header.viaPadstackCount + 1 : 1; id <= last; ++id)
    addGroup(rows, id, header.layerCount);
  return rows;
}

std::string describe(const PartSelection& chosen) {
  const std::string name = nameOf(kKindPadstack, chosen.first.id);
  if (chosen.isOneWhole) return messageText(msg::kOne, name);
  if (chosen.parts != 1) return messageText(msg::kManyLayers, chosen.parts);
  return messageText(msg::kOneLayer, name, nameOf(kKindLayer, chosen.first.sub));
}

void report(bool probe) {
  const PartSelection chosen(kKindPadstack);
  if (probe) probeFromSheet(kKindPadstack, chosen.first.id, chosen.first.sub, true);
  showSelected(chosen.count(), describe(chosen));
}

bool follow(const ProbedObject& object, std::vector<Row>& rows) {
  if (object.kind == kKindPadstack)
    return rows.push_back({object.id, object.pin ? object.pin : kWholeRecord}), true;
  if (object.kind != kKindFootprint && object.kind != kKindComponent) return false;
  const int footprint =
      object.kind == kKindFootprint ? object.id : CompGetPtr(object.id)->footprint;
  // A pin of 0 takes the padstack of each pad, any other number that pad's alone. Pads that share
  // a padstack push the same row repeatedly.
  for (int pad = partsOf(object.kind, object.id); pad >= 1; --pad)
    if (object.pin == 0 || object.pin == pad)
      rows.push_back({SymGetThru(footprint, pad), kWholeRecord});
  return true;
}

void choose() {
  const EditLevel matches;
  // Leaving the dialog returns before `selectChosen`, so the present selection is not replaced.
  if (!UeThruSelect()) return;
  std::vector<Row> rows;
  // The matches are read from the edit entries, where a flag marks each layer that fits. A
  // padstack with layers 1 and 3 marked yields its own row twice and one row for each of the two
  // layers.
  for (const AltView& entry : editEntries(kKindPadstack)) {
    const auto padstack = matches.read<DbThru>(entry);
    for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
      if (padstack.level[layer].flags & kPadSelected)
        rows.insert(rows.end(), {{entry.id}, {entry.id, layer}});
  }
  selectChosen(rows, msg::kNoneFound);
}

/// The selected layers are marked in the copies.
int loadAlt() {
  // The selection is copied before the edits are discarded. The edits are discarded even when
  // nothing is selected.
  const std::vector<Row> rows = selectedRows();
  discardEdits();
  if (rows.empty()) return 0;
  AltPush();
  // Unlike the footprint sheet, this puts one entry for each row, not for each record: rows {7,0}
  // and {7,2} give two entries of padstack 7, the one for layer 2 first.
  for (const Row row : rows | std::views::reverse) {
    DbThru padstack;
    AltGet(kKindPadstack, row.id, &padstack);
    if (row.sub != 0) padstack.level[row.sub].flags |= kPadSelected;
    AltView entry;
    // The entry is fetched again after it is put, because its `key2` can only be set through the
    // view.
    GetAltView(AltPut(kKindPadstack, row.id, 0, &padstack), &entry);
    entry.key2 = -1;
    AltStore(&entry, &padstack);
  }
  return 1;
}

constexpr Action kActions[] = {{cmd::kNewPadstack, as<cmd::kNewItem>}};

const SheetSpec kPadstacks{
    .kind = kKindPadstack,
    .columns = kColumns,
    .rows = rows,
    .prompt = msg::kPrompt,
    .report = report,
    .follow = follow,
    .followedColumns = kAllColumns,
    .choose = choose,
    .load = loadAlt,
    .refresh =
        [] {
          return rebuildWhenCounted({kKindPadstack, kKindLayer});
        },
    .actions = kActions,
    .objectCommands = ThruObjCommand,
};

}  // namespace

int ThruViewProc(int command) { return sheetCommand(kPadstacks, command); }
