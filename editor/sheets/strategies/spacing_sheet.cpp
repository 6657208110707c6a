// The sheet of the spacings on each layer.
#include "editor/sheets/fields.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/words.h"
#include "editor/shell/dispatch/modes.h"
#include "zibdb.h"
#include "zibdb/message_format.h"

namespace {

namespace msg {
enum : int {
  kNoLayer = 30072,
  kTrackToTrackField = 54510,
  kTrackToViaField = 54515,
  kTrackToPadField = 54520,
  kViaToViaField = 54525,
  kViaToPadField = 54530,
  kNoneSelected = 54531,
  kPrompt = 54532,
  kPadToPadField = 54535,
  kManyLayers = 54540,
  kTitle = 54541,
  kOneLayer = 54542,
  kName = 54550,
  kTrackToTrack = 54551,
  kTrackToVia = 54552,
  kTrackToPad = 54553,
  kViaToVia = 54554,
  kViaToPad = 54555,
  kPadToPad = 54556,
  kBadTrackToTrack = 54571,
  kBadTrackToVia = 54572,
  kBadTrackToPad = 54573,
  kBadViaToVia = 54574,
  kBadViaToPad = 54575,
  kBadPadToPad = 54576,
  kOne = 54598,
  kMany = 54599
};
}

template <int32_t DbLev::*spacing>
std::string shown(Row row) {
  return lengthText(LevGetPtr(row.id)->*spacing);
}

template <int32_t DbLev::*spacing>
NumberIn edited(DbLev& layer, int) {
  return layer.*spacing;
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

constexpr Field<DbLev> kFields[] = {
    {1, length(msg::kTrackToTrackField, msg::kBadTrackToTrack), edited<&DbLev::trackToTrack>},
    {2, length(msg::kTrackToViaField, msg::kBadTrackToVia), edited<&DbLev::trackToVia>},
    {3, length(msg::kTrackToPadField, msg::kBadTrackToPad), edited<&DbLev::trackToPad>},
    {4, length(msg::kViaToViaField, msg::kBadViaToVia), edited<&DbLev::viaToVia>},
    {5, length(msg::kViaToPadField, msg::kBadViaToPad), edited<&DbLev::padToVia>},
    {6, length(msg::kPadToPadField, msg::kBadPadToPad), edited<&DbLev::padToPad>},
};

void properties() {
  const std::vector<Row> rows = selectedRows();
  UEndCommand();
  DbLev layer = *LevGetPtr(rows[0].id);
  Fields<DbLev> fields(kFields, layer, 0, static_cast<int>(rows.size()));
  const auto describe = [&] {
    addHeadline(rows.size() == 1 ? messageText(msg::kOneLayer, nameText(layer.name))
                                 : messageText(msg::kManyLayers, rows.size()));
    fields.add();
  };
  runProperties(msg::kTitle, describe, [&] {
    if (!fields.read()) return false;
    AltPush();
    for (const Row row : rows) {
      AltGet(kKindLayer, row.id, &layer);
      fields.apply(layer, 0);
      AltPut(kKindLayer, row.id, 0, &layer);
    }
    commitEdit();
    return true;
  });
}

std::vector<Row> rows() {
  std::vector<Row> rows = rowsUpTo(boardHeader().layerCount);
  std::erase_if(rows, [](Row row) { return LevGetPtr(row.id)->flags & kLayerDocument; });
  if (rows.empty()) Ui->pendingMessage = msg::kNoLayer;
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
