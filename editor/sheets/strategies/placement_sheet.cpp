// The sheet of the passes that place a board.
#include "editor/edits/commit.h"
#include "editor/placer/phases.h"
#include "editor/sheets/sheet_dialog.h"
#include "editor/sheets/sheets.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/message_format.h"

namespace {

namespace msg = texts::placement_sheet;

// The sheet covers one record of that kind, and its twelve passes are elements 0 to 11 of the
// record's arrays. So a row's id is kRecord throughout and its sub is the index.
constexpr int kPasses = 12, kRecord = 1;

// Reads the record afresh at each call, so a cell shows what is stored when it is painted and a
// caller changes a copy.
DbPs strategy() {
  DbPs record;
  AltGet(kKindPlacementStrategy, kRecord, &record);
  return record;
}

// Done outranks on: a pass with both bits set is shown as done.
std::string status(Row row) {
  const int state = strategy().state[row.sub];
  return state & kPlacePassDone ? LangStr(msg::kIsDone) : yesOrNo(state & kPlacePassOn);
}

std::string phase(Row row) {
  constexpr BitText kPhases[] = {
      {kPhaseAssignClusters, msg::kMakesClusters},
      {kPhasePlaceClusters, msg::kPlacesClusters},
      {kPhasePlaceComponents, msg::kPlacesParts},
      {kPhaseSwapComponents, msg::kSwapsParts},
      {kPhasePack, msg::kPacks},
      {kPhaseSwapPins, msg::kSwapsPins},
      {kPhasePlaceMemories, msg::kPlacesMemory},
  };
  // The phase is compared as a whole number, not tested as a bit, though the table uses BitText. A
  // phase the table lacks comes out as question marks.
  for (const BitText& one : kPhases)
    if (one.bit == strategy().phase[row.sub]) return LangStr(one.message);
  return "???";
}

constexpr BitText kOptions[] = {{kPlacePassQuickLengths, msg::kIsFast},
                                {kPlacePassOption2, msg::kHasSecondOption}};

// The order counts: describe and properties hand positions in this table to enabledFor, from 1 for
// the status to 6 for the option. A column put in between shifts those numbers.
constexpr Column kColumns[] = {
    {msg::kPass, Align::Left, [](Row row) { return messageText(msg::kPassRow, row.sub); }},
    {msg::kStatus, Align::Centre, status},
    {msg::kOperation, Align::Centre, phase},
    {msg::kIterations, Align::Centre,
     [](Row row) { return std::to_string(strategy().percent1[row.sub]); }},
    {msg::kAttempts, Align::Centre,
     [](Row row) { return std::to_string(strategy().percent2[row.sub]); }},
    {msg::kClusters, Align::Centre,
     [](Row row) { return std::to_string(strategy().clusterCount[row.sub]); }},
    {msg::kOption, Align::Centre,
     [](Row row) { return textOfFirstBit(strategy().state[row.sub], kOptions); }},
};

constexpr FlagBox kStatusBoxes[] = {{msg::kEnabledBox, kPlacePassOn},
                                    {msg::kDoneBox, kPlacePassDone}};
// Placing memories has a word in phase but no button here, so a pass in that phase opens the form
// with no button that matches.
constexpr Option kOperations[] = {{msg::kMakeClustersButton, kPhaseAssignClusters},
                                  {msg::kPlaceClustersButton, kPhasePlaceClusters},
                                  {msg::kPlaceButton, kPhasePlaceComponents},
                                  {msg::kSwapButton, kPhaseSwapComponents},
                                  {msg::kPackButton, kPhasePack},
                                  {msg::kSwapPinsButton, kPhaseSwapPins}};
constexpr FlagBox kOptionBoxes[] = {{msg::kFastBox, kPlacePassQuickLengths},
                                    {msg::kSecondOptionBox, kPlacePassOption2}};
constexpr int kFewestClusters = 10, kMostClusters = 32;

void describe(Form& form, const DbPs& shown, int pass, size_t count) {
  const auto enabled = [=](int column) { return enabledFor(column, count); };
  const int state = shown.state[pass], operations = enabled(2), options = enabled(6);
  form.note(count == 1 ? messageText(msg::kOnePass, pass) : messageText(msg::kManyPasses, count));
  form.boxes(kStatusBoxes, state, enabled(1), ud::kTwoInRow);
  form.radioGroup(msg::kOperationGroup, kOperations, shown.phase[pass], operations, ud::kTwoInRow);
  form.group(
      msg::kOptionGroup, [&] { form.boxes(kOptionBoxes, state, options, ud::kTwoInRow); }, options);
  form.column([&] {
    form.scrollEdit(msg::kIterationsField, shown.percent1[pass], enabled(3),
                    {.width = kNumberWidth});
    form.scrollEdit(msg::kAttemptsField, shown.percent2[pass], enabled(4), {.width = kNumberWidth});
    // A stored count below 10 is shown as 10, so the field can differ from the record before
    // anyone types. change allows for this.
    form.scrollEdit(msg::kClustersField, std::max<int>(shown.clusterCount[pass], kFewestClusters),
                    enabled(5),
                    {.least = kFewestClusters, .most = kMostClusters, .width = kNumberWidth});
  });
}

// Alters the caller's copy of the record. A field without a value leaves what the pass had, so
// passes that differ keep their differences.
void change(const Form& form, DbPs& record, int pass) {
  const auto first = form.number(msg::kIterationsField, 0, 100),
             second = form.number(msg::kAttemptsField, 0, 100),
             clusters = form.number(msg::kClustersField, 0, kMostClusters);
  record.phase[pass] = form.chosen(kOperations).value_or(record.phase[pass]);
  // The test uses the phase just settled, whether chosen now or kept. An empty field passes, since
  // an optional without a value is not equal to 0.
  if (record.phase[pass] == kPhaseAssignClusters && clusters == 0)
    refuse(msg::kClustersField, msg::kNoClusters);
  form.flags(kStatusBoxes).applyTo(record.state[pass]);
  form.flags(kOptionBoxes).applyTo(record.state[pass]);
  record.percent1[pass] = first.value_or(record.percent1[pass]);
  record.percent2[pass] = second.value_or(record.percent2[pass]);
  // The count is taken over for a pass that makes clusters or when the field was touched.
  // Otherwise a packing pass with 0 stored would get the 10 that the form showed.
  if (record.phase[pass] == kPhaseAssignClusters || form.isTouched(msg::kClustersField))
    record.clusterCount[pass] = clusters.value_or(record.clusterCount[pass]);
}

void properties() {
  const std::vector<Row> rows = selectedRows();
  const bool needsOperation = enabledFor(2, rows.size()) == 1;
  Form form(msg::kTitle);
  describe(form, strategy(), rows[0].sub, rows.size());
  runProperties(form, [&] {
    // One copy collects the changes of the selected passes and is put back once; the other passes
    // go back as they were read.
    DbPs record = strategy();
    for (const Row row : rows) change(form, record, row.sub);
    // Refusals come before AltPush, so a refused form has opened no step and stored nothing.
    if (needsOperation && !form.chosen(kOperations)) refuse(0, msg::kNoOperation);
    AltPush();
    AltPut(kKindPlacementStrategy, kRecord, 0, &record);
    commitEdit();
  });
}

void report(bool) {
  const std::vector<Row> rows = selectedRows();
  const int count = static_cast<int>(rows.size());
  showSelected(count,
               count == 1 ? messageText(msg::kOne, rows[0].sub) : messageText(msg::kMany, count));
}

std::vector<Row> rows() {
  std::vector<Row> rows;
  for (int pass = 0; pass < kPasses; ++pass) rows.push_back({kRecord, pass});
  return rows;
}

const SheetSpec kPlacement{
    .columns = kColumns,
    .rows = rows,
    .prompt = msg::kPrompt,
    .report = report,
    .properties = properties,
    .nothingSelected = msg::kNoneSelected,
};

}  // namespace

int PsViewProc(int command) { return sheetCommand(kPlacement, command); }
