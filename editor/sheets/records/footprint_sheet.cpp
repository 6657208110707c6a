// The sheet of footprints, each with its pads.
#include "editor/sheets/records/part_selection.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/words.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/library/library_manager.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/busy_cursor.h"
#include "zibdb/drawn_copper.h"
#include "zibdb/message_format.h"
#include "zibdb/scratch.h"

namespace {

namespace msg = texts::footprint_sheet;

// Lists footprints with their pads beneath them and prepares the selected ones for editing. `rows`
// decides what is listed and what can be selected, the columns read each cell from the database,
// and `follow` turns an object probed elsewhere into rows. `report` describes the selection and
// can send it out as a probe. `load` cuts the selected rows into groups by footprint, and
// `loadFootprint` puts one edit entry for each group. `kFootprints` hands these functions to the
// engine behind `sheetCommand`.
constexpr int kAllButName = 126, kPlaceColumns = 0b0110000, kOtherPadColumns = 0b1001101;

// The row must be a pad's: pads count from 1, and `sub` 0 stands for the footprint itself. The
// columns that call this are marked `kSubRowsOnly`, so `cellText` does not ask them about a
// footprint's own row.
const DbSymPad& padIn(Row row) { return *SymGetPadPtr(row.id, row.sub); }

std::string title(Row row) {
  if (row.sub == 0) return messageText(msg::kFootprintRow, nameOf(kKindFootprint, row.id));
  return messageText(msg::kPadRow, padName(row.id, row.sub));
}

std::string insertionPoint(Row row) {
  if (row.sub != 0) return "";
  const ScratchSym head;
  SymGetHeader(row.id, head.get());
  return lengthText(head->insertX) + "," + lengthText(head->insertY);
}

constexpr BitText kExits[] = {{kPadAnyDirection, msg::kAnyDirection}, {kPadLongEnd, msg::kLongEnd}};

constexpr Column kColumns[] = {
    {msg::kName, Align::Left, title, 0,
     [] { return longestName(kKindFootprint) + int{sizeof "Footprint"}; }},
    {msg::kInsertion, Align::Centre, insertionPoint},
    {msg::kPadstack, Align::Centre,
     [](Row row) { return nameOf(kKindPadstack, padIn(row).padstack); }, kSubRowsOnly,
     [] { return longestName(kKindPadstack); }},
    {msg::kExit, Align::Centre,
     [](Row row) { return textOfFirstBit(padIn(row).flags, kExits, msg::kUsualExit); },
     kSubRowsOnly},
    {msg::kX, Align::Centre, [](Row row) { return lengthText(padIn(row).x); }, kSubRowsOnly},
    {msg::kY, Align::Centre, [](Row row) { return lengthText(padIn(row).y); }, kSubRowsOnly},
    {msg::kViasUnder, Align::Centre,
     [](Row row) { return yesOrNo(padIn(row).flags & kPadViasUnder); }, kSubRowsOnly},
};

/// Those from which the components' own copies were made, or whose components have none.
std::vector<bool> footprintsInUse() {
  // Ids start at 1, hence the extra element. Index 0 takes the marks of footprints whose
  // `original` is 0, and nobody reads it.
  std::vector<bool> used(recordCount(kKindFootprint) + 1);
  const ScratchSym head;
  for (int id = 1; id <= recordCount(kKindFootprint); ++id) {
    SymGetHeader(id, head.get());
    used[head->original] = true;
    // These two kinds count as used even when no component refers to them.
    if (head->flags & (kFootprintFreeVia | kFootprintTestPoint)) used[id] = true;
  }
  for (int id = 1; id <= recordCount(kKindComponent); ++id) used[CompGetPtr(id)->footprint] = true;
  return used;
}

/// On a board the components' own copies are edited, and what nobody uses yet.
std::vector<Row> rows() {
  std::vector<Row> rows;
  const ScratchSym head;
  const int count = recordCount(kKindFootprint);
  const std::vector<bool> isUsed = footprintsInUse();
  for (int id = 1; id <= count; ++id) {
    SymGetHeader(id, head.get());
    // The hidden footprint can only be the last one, so the list simply ends before it.
    if (id == count && head->flags & kFootprintHiddenLast) break;
    // If footprint 8 was copied from footprint 3, `original` of 8 is 3: row 8 can be selected,
    // while 3 is in use and has no original, so it cannot. When the library manager uses its own
    // database, each listed footprint can be selected.
    const bool isEditable = head->original || !isUsed[id] || LibManUsesOwnDb();
    addGroup(rows, id, head->padCount, isEditable ? 0 : kRowNotSelectable);
  }
  return rows;
}

std::string describe(const PartSelection& chosen) {
  const std::string name = nameOf(kKindFootprint, chosen.first.id);
  // A footprint chosen by its own row alone gets the same text as one chosen with all its pads.
  if (chosen.isOneWhole || (chosen.parts == 0 && chosen.records == 1))
    return messageText(msg::kOne, name);
  if (chosen.parts == 0) return messageText(msg::kMany, chosen.count());
  if (chosen.parts > 1) return messageText(msg::kManyPads, chosen.parts);
  return messageText(msg::kOnePad, name, padName(chosen.first.id, chosen.first.sub));
}

void report(bool probe) {
  const PartSelection chosen(kKindFootprint);
  if (probe) probeFromSheet(kKindFootprint, chosen.first.id, chosen.first.sub, true);
  showSelected(chosen.count(), describe(chosen));
}

// Returning false leaves the selection without new rows. A pin number of 0 selects the whole
// record, any other number the pad with that number.
bool follow(const ProbedObject& object, std::vector<Row>& rows) {
  const auto add = [&](int footprint, int pad) {
    rows.push_back({footprint, pad ? pad : kWholeRecord});
    return true;
  };
  switch (object.kind) {
    case kKindPadstack:
      // A padstack leads to each pad that uses it, in whatever footprint.
      for (int id = 1; id <= recordCount(kKindFootprint); ++id)
        for (int pad = SymPads(id); pad >= 1; --pad)
          if (SymGetThru(id, pad) == object.id) add(id, pad);
      return true;
    case kKindFootprint:
      return add(object.id, object.pin);
    case kKindComponent:
      return add(CompGetPtr(object.id)->footprint, object.pin);
    case kKindObstacle:
      return add(ObsGetPtr(object.id)->owner, tiedPinOf(*ObsGetPtr(object.id)));
    case kKindText:
      return add(textRecord(object.id).owner, 0);
    default:
      return false;
  }
}

/// The entry's key2 tells what is meant: 0 all, a pad's number, or -1 the marked pads. Of a
/// footprint without pads, -1 asks for its first one.
void loadFootprint(std::span<const Row> rows, bool isOnlyRow) {
  const ScratchSym footprint;
  AltGet(kKindFootprint, rows[0].id, footprint.get());
  // The footprint's own row, if selected, comes first in its group and is not a pad. With 8 pads,
  // the own row and three pads give 3 and so part -1, while the own row and all 8 give part 0.
  const int pads = static_cast<int>(rows.size()) - (rows[0].sub == 0);
  int part = pads == 0 || pads == footprint->padCount ? 0 : -1;
  // When the whole sheet has just one selected row, a pad is named by its number and needs no
  // mark. The same pad selected along with rows of other footprints is not named this way.
  if (isOnlyRow) part = footprint->padCount == 0 ? -1 : rows[0].sub;
  for (const Row row : rows)
    if (part == -1 && row.sub != 0) footprint->pad[row.sub].flags |= kPadEdited;
  AltView entry;
  // `AltPut` takes no part number, so the new entry is fetched again, given its `key2` and stored
  // once more.
  GetAltView(AltPut(kKindFootprint, rows[0].id, 0, footprint.get()), &entry);
  entry.key2 = static_cast<int16_t>(part);
  AltStore(&entry, footprint.get());
}

int load() {
  // The rows and the column mask are copied before the running command ends, so the checks below
  // work on what was selected when the load was asked for.
  const PartSelection chosen(kKindFootprint);
  const int mask = Ui->columnMask;
  UEndCommand();
  // Footprint rows without a pad load only if each column after the name is selected. Rows chosen
  // by following a probe meet this, since `followedColumns` is the same mask.
  if (chosen.count() == 0 || (chosen.parts == 0 && (mask & kAllButName) != kAllButName)) return 0;
  // Bit 0 is the first column, so the place mask means X and Y. The insertion column is in neither
  // mask and makes no difference: 0b0110010 still counts as place only.
  const bool onlyPlace = (mask & kPlaceColumns) == kPlaceColumns && !(mask & kOtherPadColumns);
  if (chosen.parts > 1 && (!(mask & kAllButName) || onlyPlace)) {
    UStatusBeep(LangStr(msg::kOnePlace));
    return 0;
  }
  const BusyCursor busy;
  AltPush();
  const std::span<const Row> rows = chosen.rows;
  // Walks from the last group to the first. It relies on rows of one footprint being adjacent; a
  // footprint split in two would get two entries.
  for (size_t end = rows.size(), begin = end; end > 0; end = begin) {
    while (begin > 0 && rows[begin - 1].id == rows[end - 1].id) --begin;
    loadFootprint(rows.subspan(begin, end - begin), rows.size() == 1);
  }
  return 1;
}

constexpr Action kActions[] = {
    {cmd::kNewFootprint, as<cmd::kNewItem>},
    {cmd::kCopyFootprint, as<cmd::kNewItem>},
    {cmd::kEditFootprint, as<cmd::kProperties>},
};

const SheetSpec kFootprints{
    .kind = kKindFootprint,
    .columns = kColumns,
    .rows = rows,
    .fingerprint = [] { return fingerprintOfParts(kKindFootprint); },
    .prompt = msg::kPrompt,
    .report = report,
    .follow = follow,
    .followedColumns = kAllButName,
    .followsEdit = true,
    .choose = [] { chooseByPattern(msg::kNoneFound); },
    .load = load,
    .refresh = [] { return rebuildWhenCounted({kKindFootprint}); },
    .actions = kActions,
    .objectCommands = SymObjCommand,
};

}  // namespace

int SymViewProc(int command) { return sheetCommand(kFootprints, command); }
