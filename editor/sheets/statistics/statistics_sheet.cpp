// The sheet of statistics. They are counted on demand: an edit only makes them stale.
#include <utility>

#include "editor/sheets/sheet.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/statistics/statistics.h"
#include "editor/sheets/window/grid.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/busy_cursor.h"
#include "zibdb/message_format.h"

namespace {

namespace msg = texts::statistics_sheet;

Statistics statistics;
// True from the start, so that the figures count as outdated until recalc has run.
bool stale = true;

// ---------------------------------------------------------------- figures

bool showsMetric() {
  constexpr int kCentimetres = 3, kMicrons = 5;
  return boardHeader().displayUnit >= kCentimetres && boardHeader().displayUnit <= kMicrons;
}

/// Inches or centimetres in a base unit.
double unit() { return boardHeader().baseUnitInches * (showsMetric() ? 2.54 : 1); }

// The area is in square base units, so the factor applies twice. With a base unit of 0.001 inch,
// 6,000,000 become 6 square inches.
double area() { return statistics.area * unit() * unit(); }
// Fifteen pins make one equivalent part, fractions kept: 100 pins give about 6.67.
double equivalentParts(const Tally& tally) { return tally.pins / 15.0; }

// Shows two asterisks instead of dividing by zero, as for the share of placed components on a
// board that has none.
std::string ratio(const char* format, double amount, double whole) {
  return whole == 0 ? "**" : filledText(format, {amount / whole});
}

// The field is a template argument, so that each instance is a plain function that fits
// Line::figure.
template <int Tally::*field>
std::string count(const Tally& tally) {
  return filledText("%7d", {tally.*field});
}

// The factor 100.0 turns the counts into double before the division: 3 of 8 gives 37.50%.
template <int Tally::*part, int Tally::*whole>
std::string share(const Tally& tally) {
  return ratio("%6.2f%%", 100.0 * tally.*part, tally.*whole);
}

template <double Tally::*field>
std::string length(const Tally& tally) {
  return filledText("%7.1f", {tally.*field * unit()});
}

// Ignores the tally, so the enabled and the total column show the same number.
template <int kind>
std::string records(const Tally&) {
  return filledText("%7d", {recordCount(kind)});
}

// Whole minutes only, the rest is dropped: 5,400,000 ms are 90 minutes, shown as 1:30.
std::string timeUsed(const Tally&) {
  const int minutes = boardHeader().activeMilliseconds / 60000;
  return filledText("%4ld:%02d", {minutes / 60, minutes % 60});
}

struct Line {
  int label = 0;  ///< 0: a blank line
  std::string (*figure)(const Tally&) = nullptr;
  // The flag in Statistics that must be set before the figure is shown; null when it is shown in
  // any case.
  bool Statistics::*needs = nullptr;
};

constexpr auto kLengths = &Statistics::lengthsDone, kVias = &Statistics::viasDone;

// The order here is the order on the sheet, and row ids count from 1. An empty entry gives a blank
// row.
constexpr Line kLines[] = {
    {msg::kArea, [](const Tally&) { return filledText("%7.1f", {area()}); }},
    {msg::kEquivalent,
     [](const Tally& tally) { return filledText("%7.1f", {equivalentParts(tally)}); }},
    {msg::kInchesEach,
     [](const Tally& tally) { return ratio("%7.2f", area(), equivalentParts(tally)); }},
    {msg::kPins, count<&Tally::pins>},
    {msg::kLayers, count<&Tally::layers>},
    {msg::kErrors, count<&Tally::errors>, kLengths},
    {msg::kTime, timeUsed},
    {},
    {msg::kPlacedShare, share<&Tally::placed, &Tally::components>, kLengths},
    {msg::kPlaced, count<&Tally::placed>, kLengths},
    {msg::kOffBoard, count<&Tally::offBoard>, kLengths},
    {msg::kNotPlaced, count<&Tally::notPlaced>, kLengths},
    {msg::kClustered, count<&Tally::clustered>, kLengths},
    {},
    {msg::kRouted, count<&Tally::complete>, kLengths},
    {msg::kRoutedShare, share<&Tally::complete, &Tally::connections>, kLengths},
    {msg::kUnrouted, count<&Tally::unrouted>, kLengths},
    {msg::kUnroutedShare, share<&Tally::unrouted, &Tally::connections>, kLengths},
    {msg::kPartial, count<&Tally::partial>, kLengths},
    {msg::kPartialShare, share<&Tally::partial, &Tally::connections>, kLengths},
    {},
    {msg::kViaCount, count<&Tally::vias>, kVias},
    {msg::kTestPoints, count<&Tally::testPoints>, kVias},
    {msg::kViasEach,
     [](const Tally& tally) { return ratio("%7.2f", tally.vias, tally.complete + tally.partial); },
     kVias},
    {msg::kSegments, count<&Tally::segments>, kLengths},
    {},
    {msg::kConnections, count<&Tally::connections>},
    {msg::kNets, count<&Tally::nets>},
    {msg::kComponents, count<&Tally::components>},
    {msg::kFootprints, records<kKindFootprint>},
    {msg::kPadstacks, records<kKindPadstack>},
    {msg::kObstacles, records<kKindObstacle>},
    {},
    {msg::kDirectLength, length<&Tally::directLength>, kLengths},
    {msg::kRoutedLength, length<&Tally::routedLength>, kLengths},
    {msg::kUnroutedLength, length<&Tally::unroutedLength>, kLengths},
};

const Line& lineOf(Row row) { return kLines[row.id - 1]; }
// Also keeps figure() from calling the null pointer of a blank line, whose label is 0.
bool isKnown(const Line& line) { return line.label && (!line.needs || statistics.*line.needs); }

// The metric wording of this one line is a message of its own and not the unit filled in.
// Returning before isKnown loses nothing, as the line needs no flag.
std::string label(Row row) {
  const Line& line = lineOf(row);
  if (line.label == msg::kInchesEach && showsMetric()) return LangStr(msg::kCentimetresEach);
  const std::string unit = LangStr(showsMetric() ? msg::kCentimetres : msg::kInches);
  return isKnown(line) ? messageText(line.label, unit) : "";
}

template <Tally Statistics::*tally>
std::string figure(Row row) {
  return isKnown(lineOf(row)) ? lineOf(row).figure(statistics.*tally) : "";
}

constexpr Column kColumns[] = {
    {msg::kStatistic, Align::Left, label},
    {msg::kEnabled, Align::Right, figure<&Statistics::selected>, kColumnNotSelectable},
    {msg::kTotal, Align::Right, figure<&Statistics::all>, kColumnNotSelectable},
};

// ---------------------------------------------------------------- commands

void recalc() {
  const BusyCursor busy;
  UClearKeyStates();
  // Cleared before the count, so that a change announced while countBoard runs would leave the
  // sheet stale. An interrupted count clears it too; the lines that need the missing part then
  // stay blank until the next recalculation.
  stale = false;
  statistics = countBoard();
  showPrompt(msg::kPrompt);
  WinRedraw(0);
  OutStr("recalc: done");
}

void initMenus() {
  UMenuSetState(cmd::kFind, kMenuGreyed);
  UMenuSetState(cmd::kRecalculate, kMenuEnabled);
  // Stale figures are counted again only at depth 0; above that they stay on the sheet, and
  // Recalculate remains available.
  if (stale && AltGetDepth() == 0) recalc();
}

// Only the first change after a count does anything. Ten edits in a row set the menu and the
// prompt once, and none of them counts the board.
void becomeStale() {
  if (std::exchange(stale, true)) return;
  UMenuSetState(cmd::kRecalculate, kMenuEnabled);
  showPrompt(msg::kStale);
}

// These are tried before the sheet's own handling, so the context menu here offers nothing but
// Recalculate.
constexpr Action kActions[] = {
    {IDM_INIT, just<initMenus>},
    {IDM_ALT_NOTIFY, just<becomeStale>},
    {IDM_CONTEXT_MENU, [](int) { return showPopup({cmd::kRecalculate}); }},
    {cmd::kRecalculate, just<recalc>},
};

// Building the sheet counts the board first, then gives one row for each entry of kLines, so
// lineOf stays within the table.
const SheetSpec kStatistics{
    .columns = kColumns,
    .rows = [] { return recalc(), rowsUpTo(std::size(kLines)); },
    .actions = kActions,
};

}  // namespace

int StatViewProc(int command) {
  const int used = sheetCommand(kStatistics, command);
  // Only selected rows are printed. No cell of them is highlighted, so nothing is painted again.
  if (EditGrid* const grid = command == cmd::kRedraw ? builtGrid() : nullptr) {
    // Done after sheetCommand has handled the redraw. The marks and selectedCount are set
    // together, as they must agree, and they replace whatever was selected before. Without a built
    // grid nothing is marked.
    std::fill_n(grid->selected.begin(), grid->rowCount(), 1);
    Ui->selectedCount = grid->rowCount();
  }
  return used;
}
