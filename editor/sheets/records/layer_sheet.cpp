// The sheet of layers.
#include "editor/routing/routing.h"
#include "editor/sheets/sheet.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/words.h"
#include "messages/sheets.h"
#include "zibdb.h"

namespace {

namespace msg = texts::layer_sheet;

// Shows one row for each layer, with its key, nickname, type and paired layer, all read from the
// layer record when a cell is drawn.
constexpr BitText kTypes[] = {
    {kLayerRouting, msg::kRouting},    {kLayerPlane, msg::kPlane}, {kLayerDocument, msg::kDocument},
    {kLayerJumper, msg::kJumperLayer}, {kLayerDrill, msg::kDrill}, {kLayerUnused, msg::kUnused},
};

// A `pairedLayer` of 0 means that the layer has no partner, so it must not be looked up as an id.
std::string opposite(Row row) {
  const int paired = LevGetPtr(row.id)->pairedLayer;
  return paired ? nameOf(kKindLayer, paired) : LangStr(msg::kNoOpposite);
}

constexpr Column kColumns[] = {
    {msg::kName, Align::Left, [](Row row) { return " " + nameOf(kKindLayer, row.id); }},
    {msg::kKey, Align::Centre, [](Row row) { return " " + layerKey(row.id, "Ctrl + Shift"); }},
    {msg::kNickname, Align::Centre,
     [](Row row) { return " " + nameText(LevGetPtr(row.id)->nickname); }},
    {msg::kType, Align::Centre,
     [](Row row) { return textOfFirstBit(LevGetPtr(row.id)->flags, kTypes, msg::kNoType); }},
    {msg::kOpposite, Align::Centre, opposite},
};

// Without a `rows` function the engine lists the ids from 1 to the record count. Without `follow`,
// a probe made elsewhere does not move the selection here, and probe notices go on to
// `LevObjCommand`.
const SheetSpec kLayers{
    .kind = kKindLayer,
    .columns = kColumns,
    .prompt = msg::kPrompt,
    .report = [](bool probe) { reportSelection(msg::kOne, msg::kMany, probe); },
    .load = [] { return loadSelected(kKindLayer, BeforeLoading::DiscardEdits); },
    .refresh = [] { return rebuildWhenCounted({kKindLayer}); },
    .objectCommands = LevObjCommand,
};

}  // namespace

int LevViewProc(int command) { return sheetCommand(kLayers, command); }
