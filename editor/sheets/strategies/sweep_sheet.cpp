// The sheet of the autorouter's sweeps, each with its passes. Its edits cannot be undone.
#include "editor/router/router_state.h"
#include "editor/sheets/fields.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/strategies/routing_strategies.h"
#include "zibdb.h"
#include "zibdb/message_format.h"

namespace {

namespace msg {
enum : int {
  kPrompt = 54401,
  kNoneSelected = 54402,
  kName = 54410,
  kStatus = 54411,
  kViaCost = 54412,
  kHopCost = 54413,
  kLimit = 54414,
  kAttempts = 54415,
  kOptions = 54416,
  kWindowRow = 54429,
  kSweepRow = 54430,
  kPassRow = 54431,
  kOne = 54432,
  kMany = 54433,
  kIsDone = 54434,
  kTitle = 54439,
  kOnePass = 54440,
  kManyPasses = 54441,
  kHeuristic = 54445,
  kFanout = 54448,
  kMaze = 54452,
  kCleanUp = 54456,
  kCheckAll = 54457,
  kCheckAndRip = 54459,
  kFewerVias = 54460,
  kPartial = 54464,
  kFast = 54469,
  kViaCostField = 55210,
  kLimitField = 55220,
  kAttemptsField = 55230,
  kHopCostField = 55240,
  kEnabledBox = 55250,
  kHeuristicButton = 55255,
  kMazeButton = 55260,
  kCleanUpButton = 55265,
  kFanoutButton = 55270,
  kFewerViasButton = 55275,
  kFastBox = 55280,
  kPartialBox = 55285,
  kRipButton = 55290,
  kTypeGroup = 55295,
  kOptionGroup = 55296,
  kDoneBox = 55297
};
}

constexpr int kListedPasses = 3;
constexpr int kPassTypes = kPassHeuristic | kPassMaze | kPassCleanUp | kPassCheckAndRip |
                           kPassCheckAll | kPassReduceVias | kPassFanout;

std::string title(Row row) {
  if (row.sub != 0) return messageText(msg::kPassRow, row.sub);
  return row.id == 0 ? messageText(msg::kWindowRow, strategyName(row))
                     : messageText(msg::kSweepRow, row.id, strategyName(row));
}

std::string status(Row row) {
  const int word = strategyOf(row).passFlags[row.sub];
  return word & kPassDone ? LangStr(msg::kIsDone) : yesOrNo(word & kPassEnabled);
}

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

template <auto values>
NumberIn ofPass(DbSf& strategy, int pass) {
  return (strategy.*values)[pass];
}
constexpr auto wordOf = ofPass<&DbSf::passFlags>;

constexpr Field<DbSf> kFields[] = {
    {1, check(msg::kEnabledBox, kPassEnabled), wordOf},
    {1, check(msg::kDoneBox, kPassDone), wordOf},
    {6, group(msg::kTypeGroup)},
    {6, radio(msg::kHeuristicButton, kPassHeuristic, kPassTypes), wordOf},
    {6, radio(msg::kFanoutButton, kPassFanout, kPassTypes), wordOf},
    {6, radio(msg::kMazeButton, kPassMaze, kPassTypes), wordOf},
    {6, radio(msg::kFewerViasButton, kPassReduceVias, kPassTypes), wordOf},
    {6, radio(msg::kCleanUpButton, kPassCleanUp, kPassTypes), wordOf},
    {6, radio(msg::kRipButton, kPassCheckAndRip, kPassTypes), wordOf},
    {6, kGroupEnd},
    {6, group(msg::kOptionGroup)},
    {6, check(msg::kPartialBox, kPassBeyondWindow), wordOf},
    {6, check(msg::kFastBox, kPassFast), wordOf},
    {6, kGroupEnd},
    {2, percent(msg::kViaCostField), ofPass<&DbSf::viaCost>},
    {3, percent(msg::kHopCostField), ofPass<&DbSf::hopCost>},
    {4, percent(msg::kLimitField), ofPass<&DbSf::searchLimit>},
    {5, percent(msg::kAttemptsField), ofPass<&DbSf::iterate>},
};

std::string describe(const std::vector<Row>& rows, int one, int many) {
  return rows.size() == 1 ? messageText(one, strategyName(rows[0]), rows[0].sub)
                          : messageText(many, rows.size());
}

void properties() {
  const std::vector<Row> rows = selectedParts();
  const Row first = rows.empty() ? Row{} : rows[0];
  DbSf strategy = strategyOf(first);
  Fields<DbSf> fields(kFields, strategy, first.sub, static_cast<int>(rows.size()));
  const auto show = [&] {
    addHeadline(describe(rows, msg::kOnePass, msg::kManyPasses));
    fields.add();
  };
  const auto accept = [&] {
    if (!fields.read()) return false;
    for (const Row row : rows) {
      strategy = strategyOf(row);
      fields.apply(strategy, row.sub);
      KindPut(kKindRoutingStrategy, row.id, &strategy);
      markModified();
    }
    return true;
  };
  if (runProperties(msg::kTitle, show, accept)) enterRoutingAgain(false);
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
