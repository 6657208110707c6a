// The sheet of routing strategies: how each moves its window over the board.
#include <cstdio>

#include "editor/sheets/fields.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/strategies/routing_strategies.h"
#include "editor/shell/dispatch/modes.h"
#include "zibdb.h"
#include "zibdb/message_format.h"

namespace {

namespace msg {
enum : int {
  kNameField = 54700,
  kName = 54701,
  kWindow = 54702,
  kOverlap = 54703,
  kPath = 54704,
  kDiagonal = 54707,
  kOn = 54711,
  kOff = 54713,
  kUpLeft = 54714,
  kOneSweep = 54715,
  kDownLeft = 54716,
  kManySweeps = 54717,
  kLeftUp = 54718,
  kTitle = 54719,
  kLeftDown = 54720,
  kWholeButton = 54722,
  kUpRight = 54730,
  kDownRight = 54732,
  kRightUp = 54734,
  kRightDown = 54736,
  kPathGroup = 54738,
  kOne = 54739,
  kWindowGroup = 54740,
  kWidth = 54742,
  kHeight = 54744,
  kOverlapGroup = 54746,
  kOverlapX = 54748,
  kOverlapY = 54750,
  kDiagonalGroup = 54752,
  kOffButton = 54754,
  kOnButton = 54756,
  kMostButton = 54758,
  kThenUp = 54761,
  kDown = 54762,
  kThenLeft = 54763,
  kThenRight = 54764,
  kWhole = 54765,
  kUp = 54771,
  kThenDown = 54772,
  kLeft = 54773,
  kRight = 54774,
  kMany = 54779,
  kPrompt = 54783,
  kNoneSelected = 54784
};
}

enum Direction { kUp = 1, kDown = 2, kLeft = 4, kRight = 8, kWholeBoard = 16, kDirections = 31 };
enum Diagonals { kNoDiagonals = 0, kSome = 1, kChamfers = 2, kRetiredFlags = 0x30 };
constexpr int kAllColumns = 31, kLeastWindow = 50, kMostWindow = 500;

bool isEnlarged(Row row) { return fatMap && row.id == 0; }
int16_t asMeant(int enlargedSize) { return int16_t(enlargedSize * 5 / 7 + 1); }

/// With the window that the person asked for, not the enlarged one of the checks.
DbSf shown(Row row) {
  DbSf strategy = strategyOf(row);
  if (isEnlarged(row))
    for (int16_t* size : {&strategy.mapWidth, &strategy.mapHeight}) *size = asMeant(*size);
  return strategy;
}

std::string path(Row row) {
  constexpr BitText kFirst[] = {{kUp, msg::kUp},
                                {kDown, msg::kDown},
                                {kLeft, msg::kLeft},
                                {kRight, msg::kRight},
                                {kWholeBoard, msg::kWhole}};
  constexpr BitText kThen[] = {{kUp, msg::kThenUp},
                               {kDown, msg::kThenDown},
                               {kLeft, msg::kThenLeft},
                               {kRight, msg::kThenRight}};
  const DbSf strategy = strategyOf(row);
  const int first = strategy.startDirection[0], then = strategy.startDirection[1];
  return textOfFirstBit(first, kFirst) + (first == kWholeBoard ? "" : textOfFirstBit(then, kThen));
}

std::string diagonals(Row row) {
  const int flags = strategyOf(row).flags;
  return flags & kChamfers ? "MAX" : LangStr(flags & kSome ? msg::kOn : msg::kOff);
}

constexpr Column kColumns[] = {
    {msg::kName, Align::Left,
     [](Row row) {
       return filledText("%d %.24s", {row.id, strategyName(row)});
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

NumberIn flagsOf(DbSf& strategy, int) { return strategy.flags; }
NumberIn pathOf(DbSf& strategy, int) { return strategy.startDirection; }

constexpr Field<DbSf> pathButton(int id, int first, int then) {
  return {3, radio(id, first | then << 8, kDirections | kDirections << 8), pathOf};
}

constexpr Field<DbSf> kFields[] = {
    {4, group(msg::kDiagonalGroup)},
    {4, radio(msg::kOffButton, kNoDiagonals, kSome | kChamfers), flagsOf},
    {4, radio(msg::kOnButton, kSome, kSome | kChamfers), flagsOf},
    {4, radio(msg::kMostButton, kSome | kChamfers, kSome | kChamfers), flagsOf},
    {4, kGroupEnd},
    {3, group(msg::kPathGroup)},
    pathButton(msg::kUpLeft, kUp, kLeft),
    pathButton(msg::kUpRight, kUp, kRight),
    pathButton(msg::kDownLeft, kDown, kLeft),
    pathButton(msg::kDownRight, kDown, kRight),
    pathButton(msg::kRightUp, kRight, kUp),
    pathButton(msg::kRightDown, kRight, kDown),
    pathButton(msg::kLeftUp, kLeft, kUp),
    pathButton(msg::kLeftDown, kLeft, kDown),
    pathButton(msg::kWholeButton, kWholeBoard, 0),
    {3, kGroupEnd},
    {1, group(msg::kWindowGroup)},
    {1, number(msg::kWidth, kLeastWindow, kMostWindow),
     [](DbSf& s, int) -> NumberIn { return s.mapWidth; }},
    {1, number(msg::kHeight, kLeastWindow, kMostWindow),
     [](DbSf& s, int) -> NumberIn { return s.mapHeight; }},
    {1, kGroupEnd},
    {2, groupBeside(msg::kOverlapGroup)},
    {2, number(msg::kOverlapX, 1, 100),
     [](DbSf& s, int) -> NumberIn { return s.overlapPercent[0]; }},
    {2, number(msg::kOverlapY, 1, 100),
     [](DbSf& s, int) -> NumberIn { return s.overlapPercent[1]; }},
    {2, kGroupEnd},
};

/// What is shown is only near what was meant: left as it is, it changes nothing.
int16_t enlarged(std::optional<int> typed, int16_t size, short& saved) {
  if (!typed || *typed == asMeant(size)) return size;
  saved = static_cast<short>(*typed);
  return static_cast<int16_t>(std::min(*typed * 7 / 5, kMostWindow));
}

void change(Row row, const Fields<DbSf>& fields, const std::string& name) {
  DbSf strategy = strategyOf(row);
  if (!name.empty()) std::snprintf(strategy.name, sizeof strategy.name, "%.31s", name.c_str());
  fields.apply(strategy, 0);
  if (isEnlarged(row)) {
    const DbSf before = strategyOf(row);
    strategy.mapWidth = enlarged(fields.entered(msg::kWidth), before.mapWidth, fatMapSaved[0]);
    strategy.mapHeight = enlarged(fields.entered(msg::kHeight), before.mapHeight, fatMapSaved[1]);
  }
  strategy.overlapX = int16_t(strategy.mapWidth * strategy.overlapPercent[0] / 100);
  strategy.overlapY = int16_t(strategy.mapHeight * strategy.overlapPercent[1] / 100);
  strategy.flags &= ~kRetiredFlags;
  strategy.startDirection[0] &= kDirections;
  AltPut(kKindRoutingStrategy, row.id, 0, &strategy);
}

void properties() {
  constexpr int kNameWidth = 24;
  const std::vector<Row> rows = selectedRows();
  const int count = static_cast<int>(rows.size());
  const bool hasName = count == 1 && (Ui->columnMask & kAllColumns) == kAllColumns;
  UEndCommand();
  DbSf first = shown(rows[0]);
  if (first.startDirection[0] == kWholeBoard) first.startDirection[1] = 0;
  Fields<DbSf> fields(kFields, first, 0, count);
  const auto describe = [&] {
    if (hasName)
      UDAddEdit(0, msg::kNameField, ud::kNewRow, kNameWidth, strategyName(rows[0]).c_str(), -1, 1);
    else
      addHeadline(count == 1 ? messageText(msg::kOneSweep, strategyName(rows[0]))
                             : messageText(msg::kManySweeps, count));
    fields.add();
  };
  const auto accept = [&] {
    if (!fields.read()) return false;
    AltPush();
    for (const Row row : rows) change(row, fields, hasName ? typedIn(msg::kNameField) : "");
    commitEdit();
    markModified();
    return true;
  };
  if (runProperties(msg::kTitle, describe, accept)) enterRoutingAgain(false);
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
