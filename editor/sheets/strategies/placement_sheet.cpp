// The sheet of the passes that place a board.
#include "editor/sheets/fields.h"
#include "editor/sheets/sheets.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/message_format.h"

namespace {

namespace msg {
enum : int {
  kOptionGroup = 55296,
  kOperationGroup = 55298,
  kPrompt = 55501,
  kNoneSelected = 55502,
  kPass = 55510,
  kStatus = 55511,
  kOperation = 55512,
  kIterations = 55513,
  kAttempts = 55514,
  kClusters = 55515,
  kOption = 55516,
  kSwapsPins = 55517,
  kPlacesMemory = 55519,
  kNoOperation = 55523,
  kNoClusters = 55525,
  kPassRow = 55531,
  kIsDone = 55533,
  kIsFast = 55535,
  kHasSecondOption = 55537,
  kTitle = 55539,
  kOnePass = 55540,
  kManyPasses = 55541,
  kMakesClusters = 55543,
  kPlacesClusters = 55544,
  kPlacesParts = 55545,
  kSwapsParts = 55547,
  kPacks = 55548,
  kEnabledBox = 55550,
  kDoneBox = 55552,
  kMakeClustersButton = 55554,
  kPlaceClustersButton = 55556,
  kPlaceButton = 55558,
  kSwapButton = 55562,
  kPackButton = 55564,
  kSwapPinsButton = 55568,
  kSecondOptionBox = 55570,
  kFastBox = 55572,
  kOne = 55578,
  kMany = 55579,
  kAttemptsField = 55580,
  kIterationsField = 55585,
  kClustersField = 55590
};
}

enum Phase {
  kMakeClusters = 1,
  kPlaceClusters = 2,
  kAnneal = 4,
  kSwapParts = 16,
  kPack = 32,
  kSwapPins = 128,
  kMemory = 512
};
enum State { kEnabled = 1, kDone = 2, kFastLengths = 4, kSecondOption = 8 };
constexpr int kPasses = 12, kRecord = 1, kPhaseColumn = 2;

DbPs strategy() {
  DbPs record;
  AltGet(kKindPlacementStrategy, kRecord, &record);
  return record;
}

std::string status(Row row) {
  const int state = strategy().state[row.sub];
  return state & kDone ? LangStr(msg::kIsDone) : yesOrNo(state & kEnabled);
}

std::string phase(Row row) {
  constexpr BitText kPhases[] = {
      {kMakeClusters, msg::kMakesClusters},
      {kPlaceClusters, msg::kPlacesClusters},
      {kAnneal, msg::kPlacesParts},
      {kSwapParts, msg::kSwapsParts},
      {kPack, msg::kPacks},
      {kSwapPins, msg::kSwapsPins},
      {kMemory, msg::kPlacesMemory},
  };
  for (const BitText& one : kPhases)
    if (one.bit == strategy().phase[row.sub]) return LangStr(one.message);
  return "???";
}

constexpr BitText kOptions[] = {{kFastLengths, msg::kIsFast},
                                {kSecondOption, msg::kHasSecondOption}};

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

NumberIn stateOf(DbPs& record, int pass) { return record.state[pass]; }
NumberIn phaseOf(DbPs& record, int pass) { return record.phase[pass]; }

constexpr Field<DbPs> kFields[] = {
    {1, check(msg::kEnabledBox, kEnabled), stateOf},
    {1, check(msg::kDoneBox, kDone), stateOf},
    {2, group(msg::kOperationGroup)},
    {2, radio(msg::kMakeClustersButton, kMakeClusters, -1), phaseOf},
    {2, radio(msg::kPlaceClustersButton, kPlaceClusters, -1), phaseOf},
    {2, radio(msg::kPlaceButton, kAnneal, -1), phaseOf},
    {2, radio(msg::kSwapButton, kSwapParts, -1), phaseOf},
    {2, radio(msg::kPackButton, kPack, -1), phaseOf},
    {2, radio(msg::kSwapPinsButton, kSwapPins, -1), phaseOf},
    {2, kGroupEnd},
    {6, group(msg::kOptionGroup)},
    {6, check(msg::kFastBox, kFastLengths), stateOf},
    {6, check(msg::kSecondOptionBox, kSecondOption), stateOf},
    {6, kGroupEnd},
    {3, percent(msg::kIterationsField),
     [](DbPs& s, int pass) -> NumberIn { return s.percent1[pass]; }},
    {4, percent(msg::kAttemptsField),
     [](DbPs& s, int pass) -> NumberIn { return s.percent2[pass]; }},
    {5,
     {.kind = Control::Slider, .id = msg::kClustersField, .most = 32, .leastOnSlider = 10},
     [](DbPs& s, int pass) -> NumberIn { return s.clusterCount[pass]; }},
};

void properties() {
  const std::vector<Row> rows = selectedRows();
  const int count = static_cast<int>(rows.size());
  DbPs record = strategy();
  Fields<DbPs> fields(kFields, record, rows[0].sub, count);
  const auto describe = [&] {
    addHeadline(count == 1 ? messageText(msg::kOnePass, rows[0].sub)
                           : messageText(msg::kManyPasses, count));
    fields.add();
  };
  runProperties(msg::kTitle, describe, [&] {
    if (!fields.read()) return false;
    if (count == 1 && isColumnSelected(kPhaseColumn) && !fields.anyRadioChosen())
      return UMessage(LangStr(msg::kNoOperation)), false;
    record = strategy();
    for (const Row row : rows) {
      fields.apply(record, row.sub);
      if (record.phase[row.sub] == kMakeClusters && fields.entered(msg::kClustersField) == 0)
        return refuseField(msg::kClustersField, LangStr(msg::kNoClusters));
    }
    AltPush();
    AltPut(kKindPlacementStrategy, kRecord, 0, &record);
    commitEdit();
    markModified();
    return true;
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
