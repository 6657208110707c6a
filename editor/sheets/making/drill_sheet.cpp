// The sheet of hole sizes with their symbols. They lie in the header: edits cannot be undone.
#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <utility>

#include "editor/dialogs/setup/stored_preferences.h"
#include "editor/edits/names.h"
#include "editor/output/output.h"
#include "editor/sheets/sheet_dialog.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/words.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/windows.h"
#include "messages/sheets.h"
#include "platform/text.h"
#include "zibdb.h"
#include "zibdb/busy_cursor.h"
#include "zibdb/copper_changes.h"
#include "zibdb/message_format.h"

namespace {

namespace msg = texts::drill_sheet;

// Shows the hole sizes that are in use and edits their symbol, tolerance and plating. The entries
// lie in the board header, and a row's id is its index there. The dialog writes changed entries
// straight back to the header, then updates the drills and redraws all windows. Holes are counted
// before the rows are listed, because sizes without holes are left out.
enum ColumnNumber { kSizeColumn, kSymbolColumn, kToleranceColumn, kPlatingColumn };
// A symbol above 127 stands for a figure: 128 is 1 and 147 is 20. Lower values are the character
// itself.
constexpr int kBeforeFigures = 127, kFigures = 20;

int entryCount() { return std::min<int>(boardHeader().drillSymbolCount, kMaxDrillSymbols); }
// Gives a copy, so a change must be written back through changeBoardSettings().
DrillSymbol drillOf(Row row) { return boardHeader().drillSymbol[row.id]; }

std::vector<Row> sizesWithHoles() {
  std::vector<Row> rows = rowsUpTo(entryCount());
  // The remaining rows keep their ids, so these still index the header although the list has gaps.
  std::erase_if(rows, [](Row row) { return drillOf(row).holes == 0; });
  return rows;
}

std::string symbolText(Row row) {
  const int symbol = drillOf(row).symbol;
  // The count of characters is 0 or 1: symbol 0 gives an empty text, 65 gives "A", and 130 gives
  // "3".
  return symbol > kBeforeFigures ? std::to_string(symbol - kBeforeFigures)
                                 : std::string(symbol != 0, char(symbol));
}

std::string noteText(int name) { return name ? nameText(name) : " "; }

constexpr Column kColumns[] = {
    {msg::kSize, Align::Right, [](Row row) { return lengthText(2 * drillOf(row).halfHole); }},
    {msg::kSymbol, Align::Centre, symbolText},
    {msg::kTolerance, Align::Left, [](Row row) { return noteText(drillOf(row).tolerance); }},
    {msg::kPlating, Align::Left, [](Row row) { return noteText(drillOf(row).plating); }},
};

/// 0 when nothing is typed.
int typedSymbol(const Form& form, Row row) {
  const std::string typed = form.text(msg::kSymbolField);
  if (typed.empty()) return 0;
  int symbol = platform::upperCase(typed[0]);
  // A minus sign is sent this way too, so that "-3" is answered with the allowed range and not
  // with the message about form.
  if (std::isdigit(symbol) || symbol == '-') {
    const long figure = std::strtol(typed.c_str(), nullptr, 10);
    if (figure < 1 || figure > kFigures)
      refuse(msg::kSymbolField, messageText(msg::kSymbolRange, kFigures));
    symbol = static_cast<int>(figure) + kBeforeFigures;
  } else if (typed.size() > 1 || symbol < 'A' || symbol > 'Z') {
    refuse(msg::kSymbolField, msg::kSymbolForm);
  }
  // Only sizes with holes are compared. A symbol held by an unused size is free to take, and
  // takeFromUnused() removes it there.
  for (const Row other : sizesWithHoles())
    if (other.id != row.id && drillOf(other).symbol == symbol)
      refuse(msg::kSymbolField, msg::kSymbolTaken);
  return symbol;
}

/// A size without holes gets another one when they come back.
void takeFromUnused(int symbol) {
  // Goes through the whole table, not just the counted entries. With symbol 0, when nothing was
  // typed, it changes nothing.
  dialogs::changeBoardSettings([=](dbView& header) {
    for (DrillSymbol& drill : header.drillSymbol)
      if (drill.holes == 0 && drill.symbol == symbol) drill.symbol = 0;
  });
}

/// For several rows the field begins empty, so only '-' clears their texts.
int noteAfter(const Form& form, int field, int enabled, int before) {
  const std::string typed = form.text(field);
  // An empty field means two things: for several rows their texts stay, for a single row its text
  // is cleared.
  if (enabled == 0 || (enabled > 1 && typed.empty())) return before;
  return typed.empty() || typed == "-" ? 0 : edits::createName(typed);
}

void properties() {
  constexpr int kSymbolWidth = 4, kNoteWidth = 16;
  const std::vector<Row> rows = selectedRows();
  const int tolerances = enabledFor(kToleranceColumn, rows.size()),
            platings = enabledFor(kPlatingColumn, rows.size());
  const DrillSymbol first = drillOf(rows[0]);
  Form form(msg::kTitle);
  // Two sizes must not share a symbol, so it is offered for one row only.
  if (enabledFor(kSymbolColumn, rows.size()) == 1)
    form.edit(msg::kSymbolField, kSymbolWidth, symbolText(rows[0]));
  form.edit(msg::kToleranceField, kNoteWidth, nameText(first.tolerance), tolerances);
  form.edit(msg::kPlatingField, kNoteWidth, nameText(first.plating), platings);
  const auto accept = [&] {
    // Checked before the first write, so that a refused symbol leaves the header as it was.
    const int symbol = typedSymbol(form, rows[0]);
    takeFromUnused(symbol);
    for (const Row row : rows) {
      // Each row starts from its own entry, so what is not entered stays as it was in that row.
      DrillSymbol drill = drillOf(row);
      if (symbol) drill.symbol = static_cast<uint8_t>(symbol);
      drill.tolerance = noteAfter(form, msg::kToleranceField, tolerances, drill.tolerance);
      drill.plating = noteAfter(form, msg::kPlatingField, platings, drill.plating);
      dialogs::changeBoardSettings([&](dbView& header) { header.drillSymbol[row.id] = drill; });
    }
  };
  if (!form.run(accept)) return;
  // No edit is committed here, so the update and the redrawing are asked for directly.
  const BusyCursor busy;
  GeoDrdUpdate();
  WinRedrawAll();
}

std::vector<Row> rows() {
  // The filter below goes by the number of holes, so the count has to be brought up to date first.
  GeoDrdCount();
  return sizesWithHoles();
}

int64_t fingerprint() {
  static std::pair<int, unsigned> counted;
  const std::pair now(GetActiveDatabase(), DbCopperChanges());
  // Counts again only when another database is active or the copper has changed since the last
  // call. The exchange stores the new pair and hands back the old one for the comparison.
  if (std::exchange(counted, now) != now) GeoDrdCount();
  int64_t sum = 0;
  // Weighting by id makes the order count: half sizes 15 and 20 in rows 1 and 2 give 55, swapped
  // they give 50. The id is widened first, so that the product is formed in 64 bits.
  for (const Row row : sizesWithHoles()) sum += int64_t{row.id} * drillOf(row).halfHole;
  return sum;
}

constexpr Action kActions[] = {
    {cmd::kDrillSymbol, as<cmd::kProperties>},
    {IDM_CONTEXT_MENU, [](int) { return showPopup({cmd::kDrillSymbol}); }},
};

const SheetSpec kDrills{
    .columns = kColumns,
    .rows = rows,
    .fingerprint = fingerprint,
    .prompt = msg::kPrompt,
    .properties = properties,
    .nothingSelected = msg::kNoneSelected,
    .actions = kActions,
};

}  // namespace

int DrillViewProc(int command) { return sheetCommand(kDrills, command); }
