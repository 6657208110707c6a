// The sheet of the spacings on each layer.
#include "editor/edits/commit.h"
#include "editor/sheets/sheet_dialog.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/words.h"
#include "editor/shell/dispatch/modes.h"
#include "messages/base.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/message_format.h"

namespace {

namespace msg {
using namespace texts::spacing_sheet;
using texts::shared::kNoRoutingLayer;
}  // namespace msg

template <int32_t DbLev::*spacing>
std::string shown(Row row) {
  return lengthText(LevGetPtr(row.id)->*spacing);
}

constexpr Column kColumns[] = {
    {msg::kName, Align::Left, [](Row row) { return nameOf(kKindLayer, row.id); }},
    {msg::kTrackToTrack, Align::Centre, shown<&DbLev::trackToTrack>},
    {msg::kTrackToVia, Align::Centre, shown<&DbLev::trackToVia>},
    {msg::kTrackToPad, Align::Centre, shown<&DbLev::trackToPad>},
    {msg::kViaToVia, Align::Centre, shown<&DbLev::viaToVia>},
    {msg::kViaToPad, Align::Centre, shown<&DbLev::padToVia>},
    {msg::kPadToPad, Align::Centre, shown<&DbLev::padToPad>},
};

// Ties a field of the form to its position in kColumns, which enabledFor takes, to the complaint
// for a bad length and to the member it sets.
struct SpacingField {
  int column, id, complaint;
  int32_t DbLev::*spacing;
};

// typedSpacings returns its values in this order and changeLayers matches them by index, so both
// must walk the same table.
constexpr SpacingField kFields[] = {
    {1, msg::kTrackToTrackField, msg::kBadTrackToTrack, &DbLev::trackToTrack},
    {2, msg::kTrackToViaField, msg::kBadTrackToVia, &DbLev::trackToVia},
    {3, msg::kTrackToPadField, msg::kBadTrackToPad, &DbLev::trackToPad},
    {4, msg::kViaToViaField, msg::kBadViaToVia, &DbLev::viaToVia},
    {5, msg::kViaToPadField, msg::kBadViaToPad, &DbLev::padToVia},
    {6, msg::kPadToPadField, msg::kBadPadToPad, &DbLev::padToPad},
};

/// One for each field. Of every one that is no length the person is told.
std::vector<std::optional<int>> typedSpacings(const Form& form) {
  std::vector<std::optional<int>> spacings;
  int unreadable = 0;
  // A failed attempt appends nothing, which would shift the later values against kFields; the
  // throw below keeps such a short list from getting out.
  for (const SpacingField& field : kFields)
    if (!edits::attempt([&] { spacings.push_back(form.size(field.id, field.complaint)); }))
      unreadable = field.id;
  // Carries the id of the last bad field: with the second and fifth bad, the fifth. Since 0 means
  // that none failed, a field's id must not be 0.
  if (unreadable) throw edits::Refusal{unreadable};
  return spacings;
}

void changeLayers(const std::vector<Row>& rows, const std::vector<std::optional<int>>& spacings) {
  AltPush();
  for (const Row row : rows) {
    DbLev layer;
    AltGet(kKindLayer, row.id, &layer);
    // A field without a value leaves the layer's own spacing, so layers that differ in it stay
    // different.
    for (size_t i = 0; i < spacings.size(); ++i)
      if (spacings[i]) layer.*kFields[i].spacing = *spacings[i];
    AltPut(kKindLayer, row.id, 0, &layer);
  }
  commitEdit();
}

void properties() {
  const std::vector<Row> rows = selectedRows();
  UEndCommand();
  const DbLev first = *LevGetPtr(rows[0].id);
  Form form(msg::kTitle);
  form.note(rows.size() == 1 ? messageText(msg::kOneLayer, nameText(first.name))
                             : messageText(msg::kManyLayers, rows.size()));
  form.column([&] {
    for (const SpacingField& field : kFields)
      form.lengthEdit(field.id, first.*field.spacing, enabledFor(field.column, rows.size()));
  });
  // typedSpacings runs before changeLayers is entered, so an unreadable length is refused before
  // AltPush.
  runProperties(form, [&] { changeLayers(rows, typedSpacings(form)); });
}

std::vector<Row> rows() {
  std::vector<Row> rows = rowsUpTo(boardHeader().layerCount);
  // Document layers drop out but the others keep their layer number as id, so a row's id can
  // differ from its position in the sheet.
  std::erase_if(rows, [](Row row) { return LevGetPtr(row.id)->flags & kLayerDocument; });
  if (rows.empty()) Ui->pendingMessage = msg::kNoRoutingLayer;
  return rows;
}

const SheetSpec kSpacings{
    .kind = kKindLayer,
    .columns = kColumns,
    .rows = rows,
    .prompt = msg::kPrompt,
    .report = [](bool) { reportSelection(msg::kOne, msg::kMany, false); },
    .refresh = [] { return rebuildWhenEdited(kKindLayer); },
    .properties = properties,
    .nothingSelected = msg::kNoneSelected,
};

}  // namespace

int SpacingViewProc(int command) { return sheetCommand(kSpacings, command); }
