// The sheet of the autorouter's sweeps, each with its passes. Its edits cannot be undone.
#include "editor/router/router_state.h"
#include "editor/sheets/sheet_dialog.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/strategies/routing_strategies.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/message_format.h"

namespace {

namespace msg {
using namespace texts::sweep_sheet;
using texts::placement_sheet::kOptionGroup;
}  // namespace msg

// A row's sub serves directly as index into the five-element arrays of a strategy, so the passes
// are 1 to 4 and sub 0 is the title row.
constexpr int kListedPasses = 4;
// The type bits, which change clears together before it sets the chosen one. kPassCheckAll has no
// button but is cleared with the rest.
constexpr int kPassTypes = kPassHeuristic | kPassMaze | kPassCleanUp | kPassCheckAndRip |
                           kPassCheckAll | kPassReduceVias | kPassFanout;

std::string title(Row row) {
  if (row.sub != 0) return messageText(msg::kPassRow, row.sub);
  // Entry 0 is titled as the window, the later ones as numbered sweeps.
  return row.id == 0 ? messageText(msg::kWindowRow, strategyName(row))
                     : messageText(msg::kSweepRow, row.id, strategyName(row));
}

std::string status(Row row) {
  const int word = strategyOf(row).passFlags[row.sub];
  // Done outranks enabled when both bits are set.
  return word & kPassDone ? LangStr(msg::kIsDone) : yesOrNo(word & kPassEnabled);
}

// One function for the four percentage columns: the array is the template argument, and the pass
// picks the element.
template <uint8_t (DbSf::*values)[5]>
std::string value(Row row) {
  return " " + std::to_string((strategyOf(row).*values)[row.sub]);
}

std::string options(Row row) {
  constexpr BitText kWords[] = {
      {kPassHeuristic, msg::kHeuristic},
      {kPassFanout, msg::kFanout},
      {kPassMaze, msg::kMaze},
      {kPassCleanUp, msg::kCleanUp},
      {kPassReduceVias, msg::kFewerVias},
      {kPassCheckAndRip, msg::kCheckAndRip},
      {kPassCheckAll, msg::kCheckAll},
      {kPassBeyondWindow, msg::kPartial},
      {kPassFast, msg::kFast},
  };
  std::string text;
  // The words of the bits that are set follow one another in table order, with no separator added
  // here.
  for (const BitText& word : kWords)
    if (strategyOf(row).passFlags[row.sub] & word.bit) text += LangStr(word.message);
  return text;
}

constexpr Column kColumns[] = {
    {msg::kName, Align::Left, title},
    {msg::kStatus, Align::Centre, status, kSubRowsOnly},
    {msg::kViaCost, Align::Centre, value<&DbSf::viaCost>, kSubRowsOnly},
    {msg::kHopCost, Align::Centre, value<&DbSf::hopCost>, kSubRowsOnly},
    {msg::kLimit, Align::Centre, value<&DbSf::searchLimit>, kSubRowsOnly},
    {msg::kAttempts, Align::Centre, value<&DbSf::iterate>, kSubRowsOnly},
    {msg::kOptions, Align::Centre, options, kSubRowsOnly},
};

constexpr FlagBox kStatusBoxes[] = {{msg::kEnabledBox, kPassEnabled}, {msg::kDoneBox, kPassDone}};
constexpr Option kTypes[] = {
    {msg::kHeuristicButton, kPassHeuristic}, {msg::kFanoutButton, kPassFanout},
    {msg::kMazeButton, kPassMaze},           {msg::kFewerViasButton, kPassReduceVias},
    {msg::kCleanUpButton, kPassCleanUp},     {msg::kRipButton, kPassCheckAndRip}};
constexpr FlagBox kOptionBoxes[] = {{msg::kPartialBox, kPassBeyondWindow},
                                    {msg::kFastBox, kPassFast}};

// Links a column's position in kColumns to its field and array, so properties and change can treat
// the four numbers alike.
struct Percentage {
  int column, field;
  uint8_t (DbSf::*ofPass)[5];
};
constexpr Percentage kPercentages[] = {{2, msg::kViaCostField, &DbSf::viaCost},
                                       {3, msg::kHopCostField, &DbSf::hopCost},
                                       {4, msg::kLimitField, &DbSf::searchLimit},
                                       {5, msg::kAttemptsField, &DbSf::iterate}};

// Reads rows[0] when there is exactly one row, so an empty list is allowed and gives the message
// for many.
std::string describe(const std::vector<Row>& rows, int one, int many) {
  return rows.size() == 1 ? messageText(one, strategyName(rows[0]), rows[0].sub)
                          : messageText(many, rows.size());
}

void change(const Form& form, DbSf& strategy, int pass) {
  int16_t& word = strategy.passFlags[pass];
  form.flags(kStatusBoxes).applyTo(word);
  form.flags(kOptionBoxes).applyTo(word);
  // Without a choice each pass keeps its own type. With one, the old type bits go first, or a maze
  // pass turned into a fanout would carry both.
  if (const auto type = form.chosen(kTypes)) word = (word & ~kPassTypes) | *type;
  for (const Percentage& one : kPercentages) {
    uint8_t& value = (strategy.*one.ofPass)[pass];
    // The upper limit of 100 fits the uint8_t, and a field without a value keeps the pass's own
    // number.
    value = form.number(one.field, 0, 100).value_or(value);
  }
}

void properties() {
  constexpr int kStatusColumn = 1, kOptionColumn = 6;
  const std::vector<Row> rows = selectedParts();
  const auto enabled = [&](int column) { return enabledFor(column, rows.size()); };
  // With titles alone selected no pass is left; a default Row then fills the form, and since
  // changedStrategies gets no rows, nothing is written.
  const Row first = rows.empty() ? Row{} : rows[0];
  const DbSf shown = strategyOf(first);
  const int word = shown.passFlags[first.sub], options = enabled(kOptionColumn);
  Form form(msg::kTitle);
  form.note(describe(rows, msg::kOnePass, msg::kManyPasses));
  form.boxes(kStatusBoxes, word, enabled(kStatusColumn), ud::kTwoInRow);
  // The types share the options column, so they open and close with the option boxes.
  form.radioGroup(msg::kTypeGroup, kTypes, word & kPassTypes, options, ud::kTwoInRow);
  form.group(
      msg::kOptionGroup, [&] { form.boxes(kOptionBoxes, word, options, ud::kTwoInRow); }, options);
  form.column([&] {
    for (const Percentage& one : kPercentages)
      form.scrollEdit(one.field, (shown.*one.ofPass)[first.sub], enabled(one.column),
                      {.width = kNumberWidth});
  });
  const bool accepted = runProperties(form, [&] {
    // Passes of one entry gather in one copy, and the whole set is changed before the first
    // KindPut, so a refusal leaves every entry as it was stored. There is no AltPush, hence no
    // step to undo.
    auto strategies =
        changedStrategies(rows, [&](DbSf& strategy, Row row) { change(form, strategy, row.sub); });
    for (auto& [id, strategy] : strategies) KindPut(kKindRoutingStrategy, id, &strategy);
  });
  if (accepted) enterRoutingAgain(false);
}

void report(bool) {
  const std::vector<Row> rows = selectedParts();
  showSelected(static_cast<int>(rows.size()), describe(rows, msg::kOne, msg::kMany));
}

std::vector<Row> rows() {
  std::vector<Row> rows;
  for (int entry = 0; entry < kListedStrategies; ++entry) addGroup(rows, entry, kListedPasses);
  return rows;
}

const SheetSpec kSweeps{
    .columns = kColumns,
    .rows = rows,
    .prompt = msg::kPrompt,
    .report = report,
    .properties = properties,
    .nothingSelected = msg::kNoneSelected,
};

}  // namespace

int SweepViewProc(int command) { return sheetCommand(kSweeps, command); }
