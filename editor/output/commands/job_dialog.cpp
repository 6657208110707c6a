// The dialogs of an output job and of the Gerber settings.
#include <cstring>

#include "editor/base/meanwhile.h"
#include "editor/base/preferences.h"
#include "editor/output/commands/job_commands.h"
#include "editor/output/jobs/jobs.h"
#include "editor/output/output.h"
#include "zibdb.h"
#include "zibdb/settings.h"

namespace {

// ---------------------------------------------------------------- a job

enum JobControl {
  kJobTitle = 45010,
  kFile = 45012,
  kHeading = 45014,
  kDevice = 45016,
  kLayers = 45018,
  kEnabled = 45020,
  kOutline = 45021,
  kMirrored = 45022,
  kMultiplier = 45024,
  kDivisor = 45026,
  kRotation = 45028,
  kShiftX = 45030,
  kShiftY = 45032,
  kNoLength = 45034,
  kNoName = 45035,
};
constexpr int kLargestScale = 10;

std::vector<DbReport>* edited = nullptr;

std::string textOf(int id) {
  char text[256];
  UDGetText(id, text, sizeof text);
  return text;
}

int refuse(int id, int message) {
  UMessage(LangStr(message));
  UDSetFocus(id);
  return 0;
}

void takeFlag(DbReport& job, int id, int flag) {
  const int state = UDIsButtonChecked(id);
  if (state != 2) job.flags = int16_t(state ? job.flags | flag : job.flags & ~flag);
}

/// An empty field leaves each of several jobs its own value.
int takeShared(DbReport& job) {
  int multiplier, divisor;
  if (!UDGetInt(kMultiplier, &multiplier, 1, kLargestScale) ||
      !UDGetInt(kDivisor, &divisor, 1, kLargestScale))
    return 0;
  if (multiplier != ud::kNoValue) job.scaleNumerator = int16_t(multiplier);
  if (divisor != ud::kNoValue) job.scaleDenominator = int16_t(divisor);
  for (const auto& [id, shift] : {std::pair{kShiftX, &job.shiftX}, {kShiftY, &job.shiftY}}) {
    const std::string text = textOf(id);
    if (text.empty() && edited->size() == 1) *shift = 0;
    if (text.empty()) continue;
    if (text != UiUnitsFromBase(*shift)) *shift = UiUnitsToBase(text.c_str(), 1);
    if (*shift == kNoCoordinate) return refuse(id, kNoLength);
    job.flags &= ~kJobNotShifted;
  }
  if (job.shiftX == 0 && job.shiftY == 0) job.flags |= kJobNotShifted;
  if (UDGetListSel(kDevice)) job.device = NameCreate(kDevices[UDGetComboValue(kDevice)]);
  if (UDGetListSel(kRotation)) job.rotation = int16_t(UDGetComboValue(kRotation));
  takeFlag(job, kEnabled, kJobEnabled);
  takeFlag(job, kMirrored, kJobMirrored);
  if (const int state = UDIsButtonChecked(kOutline); state != 2) setOutlineShown(job, state);
  return 1;
}

int takeOwn(DbReport& job) {
  const std::string file = textOf(kFile);
  if (file.empty() || file.find_first_of("/\\") != std::string::npos) return refuse(kFile, kNoName);
  job.file = NameCreate(file.c_str());
  job.title = NameCreate(textOf(kHeading).c_str());
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    setLayerShown(job, layer, UDIsListSelected(kLayers, layer));
  return 1;
}

void showChoices(const DbReport& job) {
  UDSetEntry(kDevice, NameStr(job.device));
  UDSetEntry(kRotation, std::to_string(job.rotation).c_str());
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    UDSetListSelected(kLayers, layer, showsLayer(job, layer));
}

int jobCallback(int reason) {
  const bool isOne = edited->size() == 1;
  if (reason == ud::kStart && isOne) showChoices(edited->front());
  if (reason != ud::kOk) return 0;
  std::vector<DbReport> jobs = *edited;
  for (DbReport& job : jobs)
    if ((isOne && !takeOwn(job)) || !takeShared(job)) return 0;
  *edited = std::move(jobs);
  return 1;
}

// ---------------------------------------------------------------- Gerber settings

enum GerberControl {
  kGerberTitle = 45040,
  kPrecision = 45042,
  kCoarse = 45043,
  kFine = 45044,
  kMostApertures = 45046,
  kEndOfBlock = 45048,
  kStandardOnly = 45050,
  kNoSign = 45051,
  kNotSaved = 45052,
};

struct Switch {
  int id;
  const char *section, *key;
  int* value;
};
const Switch kSwitches[] = {
    {45054, "PREFERENCES", "EXTENDED_GERBER", &prefs.extendedGerber},
    {45055, "PREFERENCES", "RETAIN_D_CODES", &prefs.retainDCodes},
    {45056, "PREFERENCES", "CREATE_DRILL_FILES", &prefs.createDrillFiles},
    {45057, "PREFERENCES", "OVERWRITE_EXISTING_FILES", &prefs.overwriteExistingFiles},
    {45058, "GERBER", "CRLF", &reportSettings.crlf},
    {45059, "GERBER", "INCREMENTAL",
     &reportSettings.incremental},  // the last: of the standard form
};

bool saveGerberSettings() {
  bool saved =
      changePreferences("PREFERENCES", {{"MAX_APERTURES", std::to_string(prefs.maxApertures)}}) &&
      changePreferences("GERBER", {{"PRECISION", reportSettings.precision == 3.4 ? "3.4" : "2.3"},
                                   {"EOB", std::string(1, reportSettings.endOfBlock)}});
  for (const Switch& one : kSwitches)
    saved = saved && changePreferences(one.section, {{one.key, std::to_string(*one.value)}});
  return saved;
}

int gerberCallback(int reason) {
  if (reason != ud::kOk) return 0;
  int most;
  if (!UDGetInt(kMostApertures, &most, 10, kMaxDcodes)) return 0;
  const std::string sign = textOf(kEndOfBlock);
  if (sign.size() != 1 || !std::ispunct(uint8_t(sign[0])) || std::strchr("-+.;", sign[0]))
    return refuse(kEndOfBlock, kNoSign);
  if (most != ud::kNoValue) prefs.maxApertures = most;
  reportSettings.endOfBlock = sign[0];
  reportSettings.precision = UDIsButtonChecked(kFine) ? 3.4 : 2.3;
  for (const Switch& one : kSwitches) *one.value = UDIsButtonChecked(one.id);
  if (!saveGerberSettings()) UMessage(LangStr(kNotSaved));
  return 1;
}

void addSwitch(const Switch& one) {
  UDAddButton(ud::kCheckBox, one.id, ud::kNewRow, *one.value, 1);
}

}  // namespace

bool editJobs(std::vector<DbReport>& jobs) {
  if (jobs.empty() || !UDCreate(jobCallback, kJobTitle, nullptr)) return false;
  const Meanwhile<std::vector<DbReport>*> editing(edited, &jobs);
  const DbReport& job = jobs[0];
  const int count = int(jobs.size()), isOne = count == 1;
  UDAddEdit(0, kFile, ud::kNewRow, 24, NameStr(job.file), -1, isOne);
  UDAddEdit(0, kHeading, ud::kNewRow, 24, NameStr(job.title), -1, isOne);

  UDBeginGroup(0, ud::kNewRow, 1);
  UDAddListbox(ud::kMultipleSelection, kLayers, 18, 12, ud::kNewRow, isOne);
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    UDAddListString(kLayers, NameStr(LevGetPtr(layer)->name), layer);
  UDAddButton(ud::kCheckBox, kOutline, ud::kNewRow, showsOutline(job), count);
  UDEndGroup();

  UDBeginGroup(0, ud::kSameRow, 1);
  UDAddButton(ud::kCheckBox, kEnabled, ud::kNewRow, job.flags & kJobEnabled, count);
  UDAddButton(ud::kCheckBox, kMirrored, ud::kNewRow, job.flags & kJobMirrored, count);
  UDAddComboId(ud::kDropDownList, kDevice, 22, 6, ud::kNewRow, 1);
  for (int i = 0; i < int(std::size(kDevices)); ++i) UDAddListString(kDevice, kDevices[i], i);
  UDAddComboId(ud::kDropDownList, kRotation, 22, 6, ud::kNewRow, 1);
  for (const int degrees : {0, 90, 180, 270})
    UDAddListString(kRotation, std::to_string(degrees).c_str(), degrees);
  UDBeginGroup(0, ud::kNewRow, 1);
  UDAddEdit(0, kMultiplier, ud::kNewRow, 9, "", job.scaleNumerator, count);
  UDAddEdit(0, kDivisor, ud::kNewRow, 9, "", job.scaleDenominator, count);
  const bool isShifted = !(job.flags & kJobNotShifted);
  UDAddEdit(0, kShiftX, ud::kNewRow, 9, isShifted ? UiUnitsFromBase(job.shiftX) : "", -1, count);
  UDAddEdit(0, kShiftY, ud::kNewRow, 9, isShifted ? UiUnitsFromBase(job.shiftY) : "", -1, count);
  UDEndGroup();
  UDEndGroup();
  return UDRun();
}

void PPGerberPrefDialog() {
  if (!UDCreate(gerberCallback, kGerberTitle, nullptr)) return;
  const bool isFine = reportSettings.precision == 3.4;
  UDBeginGroup(kPrecision, ud::kNewRow, 1);
  UDAddButton(ud::kRadioButton, kCoarse, ud::kNewRow, !isFine, 1);
  UDAddButton(ud::kRadioButton, kFine, ud::kSameRow, isFine, 1);
  UDEndGroup();
  for (const Switch& one : std::span(kSwitches).first(std::size(kSwitches) - 1)) addSwitch(one);
  UDAddEdit(0, kMostApertures, ud::kNewRow, 5, "",
            prefs.maxApertures > 0 ? prefs.maxApertures : 999, 1);
  UDBeginGroup(kStandardOnly, ud::kNewRow, 1);
  addSwitch(std::end(kSwitches)[-1]);
  const char sign[] = {reportSettings.endOfBlock ? reportSettings.endOfBlock : '*', '\0'};
  UDAddEdit(0, kEndOfBlock, ud::kNewRow, 2, sign, -1, 1);
  UDEndGroup();
  UDRun();
}
