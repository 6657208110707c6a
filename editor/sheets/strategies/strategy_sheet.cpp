// The sheet of routing strategies: how each moves its window over the board.
#include <cstring>

#include "editor/edits/names.h"
#include "editor/router/router_state.h"
#include "editor/sheets/sheet_dialog.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/strategies/routing_strategies.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/files/board_environment.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/message_format.h"

namespace {

namespace msg = texts::strategy_sheet;

// The low five bits of a direction byte hold the sweep directions; change keeps the higher bits of
// the second byte and clears those of the first.
constexpr int kDirections = 0x1F, kRetiredFlags = 0x30;
// 31 has one bit for each of the five columns; properties offers the name for editing when one row
// is selected and all five are in the mask.
constexpr int kAllColumns = 31, kLeastWindow = 50, kMostWindow = 500;

// Entry 0 alone is treated as enlarged, and only while fatMap is set.
bool isEnlarged(Row row) { return fatMap && row.id == 0; }
// Undoes the 7/5 enlargement of windowSize in whole numbers. The result can be one above what was
// typed: 100 is stored as 140 and comes back as 101, while 101 is stored as 141 and also comes
// back as 101.
int16_t asMeant(int enlargedSize) { return int16_t(enlargedSize * 5 / 7 + 1); }

/// With the window that the person asked for, not the enlarged one of the checks.
DbSf shown(Row row) {
  DbSf strategy = strategyOf(row);
  if (isEnlarged(row))
    for (int16_t* size : {&strategy.mapWidth, &strategy.mapHeight}) *size = asMeant(*size);
  return strategy;
}

std::string path(Row row) {
  constexpr BitText kFirst[] = {{kSweepUp, msg::kUp},
                                {kSweepDown, msg::kDown},
                                {kSweepLeft, msg::kLeft},
                                {kSweepRight, msg::kRight},
                                {kSweepWholeBoard, msg::kWhole}};
  constexpr BitText kThen[] = {{kSweepUp, msg::kThenUp},
                               {kSweepDown, msg::kThenDown},
                               {kSweepLeft, msg::kThenLeft},
                               {kSweepRight, msg::kThenRight}};
  const DbSf strategy = strategyOf(row);
  const int first = strategy.startDirection[0], then = strategy.startDirection[1];
  // A sweep of the whole board has no second direction, so one left in the record is not shown.
  return textOfFirstBit(first, kFirst) +
         (first == kSweepWholeBoard ? "" : textOfFirstBit(then, kThen));
}

std::string diagonals(Row row) {
  const int flags = strategyOf(row).flags;
  // Chamfers are tested first because the button for most diagonals sets both bits; the other
  // order would show such a strategy as plain on.
  return LangStr(flags & kStrategyChamfers    ? msg::kMostDiagonals
                 : flags & kStrategyDiagonals ? msg::kOn
                                              : msg::kOff);
}

constexpr Column kColumns[] = {
    {msg::kName, Align::Left,
     [](Row row) {
       return filledText("%d %s", {row.id, std::string(platform::fitting(strategyName(row), 24))});
     }},
    {msg::kWindow, Align::Centre,
     [](Row row) {
       return filledText("%5d,%5d", {shown(row).mapWidth, shown(row).mapHeight});
     }},
    {msg::kOverlap, Align::Centre,
     [](Row row) {
       return filledText("%4d,%4d", {shown(row).overlapPercent[0], shown(row).overlapPercent[1]});
     }},
    {msg::kPath, Align::Centre, path},
    {msg::kDiagonal, Align::Centre, diagonals},
};

// Packs two directions into one number for the radio buttons: the first in the low byte, the
// second from bit 8 up. change takes them apart again.
constexpr int path(int first, int then) { return first | then << 8; }

constexpr Option kDiagonals[] = {{msg::kOffButton, 0},
                                 {msg::kOnButton, kStrategyDiagonals},
                                 {msg::kMostButton, kStrategyDiagonals | kStrategyChamfers}};
constexpr Option kPaths[] = {{msg::kUpLeft, path(kSweepUp, kSweepLeft)},
                             {msg::kUpRight, path(kSweepUp, kSweepRight)},
                             {msg::kDownLeft, path(kSweepDown, kSweepLeft)},
                             {msg::kDownRight, path(kSweepDown, kSweepRight)},
                             {msg::kRightUp, path(kSweepRight, kSweepUp)},
                             {msg::kRightDown, path(kSweepRight, kSweepDown)},
                             {msg::kLeftUp, path(kSweepLeft, kSweepUp)},
                             {msg::kLeftDown, path(kSweepLeft, kSweepDown)},
                             {msg::kWholeButton, path(kSweepWholeBoard, 0)}};

/// What is shown for an enlarged window is only near what was meant: left as it is, it changes
/// nothing.
int16_t windowSize(std::optional<int> given, Row row, int16_t size, short& saved) {
  // An ordinary window takes the number as typed, and no number keeps the size.
  if (!given || !isEnlarged(row)) return given.value_or(size);
  // Compares with what the form showed: with 140 stored it showed 101, and a returned 101 leaves
  // 140. Without this test, accepting the form untouched would store 101 * 7 / 5 = 141 and
  // overwrite saved.
  if (*given == asMeant(size)) return size;
  // The size asked for goes to saved and the enlarged one, at most 500, to the record: 200 stores
  // 280, while 400 would be 560 and stores 500.
  saved = *given;
  return std::min(*given * 7 / 5, kMostWindow);
}

void change(const Form& form, Row row, DbSf& strategy) {
  // An empty name keeps the old one. The limit of one less than the array leaves room for the zero
  // that strcpy adds.
  if (const std::string name = form.text(msg::kNameField); !name.empty())
    std::strcpy(strategy.name,
                edits::cutText(platform::latinOrUtf8(name), sizeof strategy.name - 1).c_str());
  const auto width = form.number(msg::kWidth, kLeastWindow, kMostWindow),
             height = form.number(msg::kHeight, kLeastWindow, kMostWindow),
             overlapX = form.number(msg::kOverlapX, 1, 100),
             overlapY = form.number(msg::kOverlapY, 1, 100);
  // Taken before the sizes change, to tell below which axis was edited.
  const DbSf before = strategy;
  strategy.mapWidth = windowSize(width, row, strategy.mapWidth, fatMapSaved[0]);
  strategy.mapHeight = windowSize(height, row, strategy.mapHeight, fatMapSaved[1]);
  uint8_t(&overlap)[2] = strategy.overlapPercent;
  overlap[0] = overlapX.value_or(overlap[0]), overlap[1] = overlapY.value_or(overlap[1]);
  // The overlap as a distance follows from size and percentage, a stored width of 200 at 25
  // percent giving 50, and is worked out again when one of the two has changed. Otherwise the
  // stored distance stays.
  if (strategy.mapWidth != before.mapWidth || overlap[0] != before.overlapPercent[0])
    strategy.overlapX = strategy.mapWidth * overlap[0] / 100;
  if (strategy.mapHeight != before.mapHeight || overlap[1] != before.overlapPercent[1])
    strategy.overlapY = strategy.mapHeight * overlap[1] / 100;
  // Both bits are cleared first, so that going from most to plain on drops the chamfers.
  if (const auto chosen = form.chosen(kDiagonals))
    strategy.flags = (strategy.flags & ~(kStrategyDiagonals | kStrategyChamfers)) | *chosen;
  strategy.flags &= ~kRetiredFlags;
  uint8_t(&directions)[2] = strategy.startDirection;
  if (const auto chosen = form.chosen(kPaths)) {
    directions[0] = *chosen & kDirections;
    // The shift brings back the second direction; for the whole board it is 0, which clears the
    // old one.
    directions[1] = (directions[1] & ~kDirections) | *chosen >> 8;
  }
  directions[0] &= kDirections;
}

void describeNumbers(Form& form, int group, std::initializer_list<std::pair<int, int>> numbers,
                     int enabled, int row) {
  const auto describe = [&] {
    for (const auto& [field, value] : numbers)
      form.edit(field, kNumberWidth, std::to_string(value), enabled);
  };
  form.group(
      group, [&] { form.column(describe); }, enabled, row);
}

void properties() {
  constexpr int kNameWidth = 24, kPathColumn = 3, kDiagonalColumn = 4;
  const std::vector<Row> rows = selectedRows();
  const size_t count = rows.size();
  UEndCommand();
  DbSf first = shown(rows[0]);
  // The whole-board button is packed with 0 as its second direction, so a direction left over in
  // the record would match no button.
  if (first.startDirection[0] == kSweepWholeBoard) first.startDirection[1] = 0;
  Form form(msg::kTitle);
  if (count == 1 && (Ui->columnMask & kAllColumns) == kAllColumns)
    form.edit(msg::kNameField, kNameWidth, strategyName(rows[0]));
  else
    form.note(count == 1 ? messageText(msg::kOneSweep, strategyName(rows[0]))
                         : messageText(msg::kManySweeps, count));
  const int diagonals = enabledFor(kDiagonalColumn, count), paths = enabledFor(kPathColumn, count);
  form.radioGroup(msg::kDiagonalGroup, kDiagonals,
                  first.flags & (kStrategyDiagonals | kStrategyChamfers), diagonals, ud::kTwoInRow);
  const int shownPath =
      path(first.startDirection[0] & kDirections, first.startDirection[1] & kDirections);
  form.radioGroup(msg::kPathGroup, kPaths, shownPath, paths, ud::kTwoInRow);
  describeNumbers(form, msg::kWindowGroup,
                  {{msg::kWidth, first.mapWidth}, {msg::kHeight, first.mapHeight}},
                  enabledFor(1, count), ud::kNewRow);
  describeNumbers(
      form, msg::kOverlapGroup,
      {{msg::kOverlapX, first.overlapPercent[0]}, {msg::kOverlapY, first.overlapPercent[1]}},
      enabledFor(2, count), ud::kSameRow);
  const bool accepted = runProperties(form, [&] {
    // change runs for the rows before commitStrategies is entered, so a refusal there leaves the
    // database as it was.
    commitStrategies(
        changedStrategies(rows, [&](DbSf& strategy, Row row) { change(form, row, strategy); }));
  });
  // Comes after the commit, so that the window takes up the new strategy; with false, a window in
  // the design kind is left alone.
  if (accepted) enterRoutingAgain(false);
}

void report(bool) {
  const std::vector<Row> rows = selectedRows();
  const int count = static_cast<int>(rows.size());
  showSelected(count, count == 1 ? messageText(msg::kOne, strategyName(rows[0]))
                                 : messageText(msg::kMany, count));
}

std::vector<Row> rows() {
  std::vector<Row> rows;
  for (int entry = 0; entry < kListedStrategies; ++entry) rows.push_back({entry});
  return rows;
}

const SheetSpec kStrategies{
    .columns = kColumns,
    .rows = rows,
    .prompt = msg::kPrompt,
    .report = report,
    .properties = properties,
    .nothingSelected = msg::kNoneSelected,
};

}  // namespace

int SfViewProc(int command) { return sheetCommand(kStrategies, command); }
