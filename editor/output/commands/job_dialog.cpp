// The dialogs of an output job and of the Gerber settings.
#include <cstring>

#include "editor/base/preferences.h"
#include "editor/dialogs/forms/form.h"
#include "editor/edits/names.h"
#include "editor/output/commands/job_commands.h"
#include "editor/output/jobs/jobs.h"
#include "editor/output/output.h"
#include "editor/shell/files/board_file.h"
#include "messages/output.h"
#include "zibdb.h"
#include "zibdb/settings.h"

using namespace dialogs;

namespace {

using namespace texts::job_dialog;

// ---------------------------------------------------------------- a job

constexpr int kLargestScale = 10;

// Used both to show the flags and to read them back, so a new flag needs only a row here.
constexpr FlagBox kFlagBoxes[] = {{kEnabled, kJobEnabled}, {kMirrored, kJobMirrored}};

/// An empty field leaves each of several jobs its own shift.
void takeShift(const Form& form, int field, bool isOne, int& shift, int16_t& flags) {
  const std::optional<int> given = form.length(field, kNoLength);
  // Any length that is given, even 0, clears the flag at first; takeShared sets it again when both
  // shifts turn out to be 0.
  if (given) flags &= ~kJobNotShifted;
  // For a single job an empty field means no shift.
  shift = given.value_or(isOne ? 0 : shift);
}

/// A file that is named after the device before is named after the new one.
void changeDevice(DbReport& job, const char* device) {
  // The old device must be read before it is overwritten below, as the comparison needs it.
  const std::string file = NameStr(job.file), before = NameStr(job.device);
  const bool isNamedAfterOne = hasEnding(file, kGerberEnding) || hasEnding(file, kDxfEnding);
  job.device = NameCreate(device);
  // The file keeps its name if the device stays the same, if the job now goes to the printer, or
  // if the name has neither of the two endings.
  if (before == device || std::strcmp(device, kPrint) == 0 || !isNamedAfterOne) return;
  const bool isDxf = std::strcmp(device, kDxf) == 0;
  job.file = NameCreate(withEnding(file, isDxf ? kDxfEnding : kGerberEnding).c_str());
}

void takeShared(const Form& form, bool isOne, DbReport& job) {
  // Here and below, a field without a value leaves each job what it had, so several jobs can be
  // changed in one respect and still differ in others.
  job.scaleNumerator = form.number(kMultiplier, 1, kLargestScale).value_or(job.scaleNumerator);
  job.scaleDenominator = form.number(kDivisor, 1, kLargestScale).value_or(job.scaleDenominator);
  takeShift(form, kShiftX, isOne, job.shiftX, job.flags);
  takeShift(form, kShiftY, isOne, job.shiftY, job.flags);
  // Must follow both calls of takeShift, for only then are the two shifts known. With 0 in one
  // field and the other empty, a single job ends up marked as not shifted.
  if (job.shiftX == 0 && job.shiftY == 0) job.flags |= kJobNotShifted;
  // The value of a list entry is its index in kDevices, as describePlacing adds them.
  if (const auto device = form.listValue(kDevice)) changeDevice(job, kDevices[*device]);
  job.rotation = form.listValue(kRotation).value_or(job.rotation);
  form.flags(kFlagBoxes).applyTo(job.flags);
  if (const auto outline = form.decision(kOutline)) setOutlineShown(job, *outline);
}

void takeOwn(const Form& form, DbReport& job) {
  const std::string file = form.fileName(kFile);
  // The name must be a bare one; either kind of slash would make it a path.
  if (file.empty() || file.find_first_of("/\\") != std::string::npos) refuse(kFile, kNoName);
  job.file = edits::createName(file);
  job.title = edits::createName(form.text(kHeading));
  // Layers count from 1. Each is set either way, so a layer that is no longer chosen is taken out
  // of the job.
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    setLayerShown(job, layer, form.isChosen(kLayers, layer));
}

void describePlacing(Form& form, const DbReport& job, int count) {
  const bool isOne = count == 1, isShifted = !(job.flags & kJobNotShifted);
  // With several jobs the list starts out blank, so that the first job's value does not seem to
  // hold for all of them.
  const auto list = [&](int id, const std::string& text) {
    form.combo(id, ud::kDropDownList | Form::kLabelAbove, 22, isOne ? text : "");
  };
  form.boxes(kFlagBoxes, job.flags, count);
  list(kDevice, NameStr(job.device));
  for (int i = 0; i < int(std::size(kDevices)); ++i) form.addEntry(kDevice, kDevices[i], i);
  list(kRotation, std::to_string(job.rotation));
  // The degrees themselves are the entry values, so takeShared can store what the list returns.
  for (const int degrees : {0, 90, 180, 270})
    form.addEntry(kRotation, std::to_string(degrees), degrees);
  form.column([&] {
    constexpr int kWidth = 9;
    form.edit(kMultiplier, kWidth, std::to_string(job.scaleNumerator), count);
    form.edit(kDivisor, kWidth, std::to_string(job.scaleDenominator), count);
    // A job that is not shifted shows empty fields instead of zeros. With one job, leaving them
    // empty keeps it so.
    for (const auto& [field, shift] : {std::pair{kShiftX, job.shiftX}, {kShiftY, job.shiftY}})
      isShifted ? form.lengthEdit(field, shift, count, kNewRow, kWidth)
                : form.edit(field, kWidth, "", count);
  });
}

// ---------------------------------------------------------------- Gerber settings

struct Switch {
  int id;
  const char *section, *key;
  int* value;
};
// The dialog, acceptGerber and saveGerberSettings all run through this table. A new row belongs
// before the last, because PPGerberPrefDialog puts the last one into the group for the standard
// form.
const Switch kSwitches[] = {
    {kNewJobsExtended, "PREFERENCES", "EXTENDED_GERBER", &prefs.extendedGerber},
    {kKeepDCodes, "PREFERENCES", "RETAIN_D_CODES", &prefs.retainDCodes},
    {kWithDrillTapes, "PREFERENCES", "CREATE_DRILL_FILES", &prefs.createDrillFiles},
    {kReplaceFiles, "PREFERENCES", "OVERWRITE_EXISTING_FILES", &prefs.overwriteExistingFiles},
    {kCarriageReturns, "GERBER", "CRLF", &reportSettings.crlf},
    {kIncremental, "GERBER", "INCREMENTAL",
     &reportSettings.incremental},  // the last: of the standard form
};

bool saveGerberSettings() {
  // Writing stops at the first failure, but what was written before it stays written. The
  // precision is stored as one of two texts: whatever is not 3.4 goes out as 2.3.
  bool saved =
      changePreferences("PREFERENCES", {{"MAX_APERTURES", std::to_string(prefs.maxApertures)}}) &&
      changePreferences("GERBER", {{"PRECISION", reportSettings.precision == 3.4 ? "3.4" : "2.3"},
                                   {"EOB", std::string(1, reportSettings.endOfBlock)}});
  for (const Switch& one : kSwitches)
    saved = saved && changePreferences(one.section, {{one.key, std::to_string(*one.value)}});
  return saved;
}

void acceptGerber(const Form& form) {
  const std::optional<int> most = form.number(kMostApertures, 10, kMaxDcodes);
  const std::string sign = form.text(kEndOfBlock);
  // Exactly one punctuation mark, and none of the four listed. The length is tested first, and the
  // cast is needed because ispunct is undefined for negative characters.
  if (sign.size() != 1 || !std::ispunct(uint8_t(sign[0])) || std::strchr("-+.;", sign[0]))
    refuse(kEndOfBlock, kNoSign);
  // The assignments start only after the checks above, so that a refused sign changes no setting.
  prefs.maxApertures = most.value_or(prefs.maxApertures);
  reportSettings.endOfBlock = sign[0];
  reportSettings.precision = form.isChecked(kFine) ? 3.4 : 2.3;
  for (const Switch& one : kSwitches) *one.value = form.isChecked(one.id);
  // If saving fails, the new values still hold in memory; the message only tells that they were
  // not stored.
  if (!saveGerberSettings()) UMessage(LangStr(kNotSaved));
}

}  // namespace

bool editJobs(std::vector<DbReport>& jobs) {
  if (jobs.empty()) return false;
  // The first job fills the form for all. This refers into `jobs`, so it must not be used once the
  // vector has been replaced.
  const DbReport& job = jobs[0];
  const int count = int(jobs.size());
  const bool isOne = count == 1;
  Form form(kJobTitle);
  form.edit(kFile, 24, NameStr(job.file), isOne);
  form.edit(kHeading, 24, NameStr(job.title), isOne);
  form.column([&] {
    form.listBox(kLayers, 18, 12, isOne);
    for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
      form.addEntry(kLayers, NameStr(LevGetPtr(layer)->name), layer,
                    isOne && showsLayer(job, layer));
    form.box(kOutline, showsOutline(job), count);
  });
  form.column([&] { describePlacing(form, job, count); }, kSameRow);
  return form.run([&] {
    // The entries go into a copy, and `jobs` is replaced only when every job has been dealt with.
    std::vector<DbReport> changed = jobs;
    for (DbReport& one : changed) {
      // File name, title and layers are taken for a single job only, as sharing them would make
      // several jobs alike.
      if (isOne) takeOwn(form, one);
      takeShared(form, isOne, one);
    }
    jobs = std::move(changed);
  });
}

void PPGerberPrefDialog() {
  // All switches but the last, which is added further down in the group for the standard form.
  constexpr size_t kOfBothForms = std::size(kSwitches) - 1;
  const bool isFine = reportSettings.precision == 3.4;
  Form form(kGerberTitle);
  const auto addSwitch = [&form](const Switch& one) { form.box(one.id, *one.value); };
  form.group(kPrecision, [&] {
    form.radio(kCoarse, !isFine);
    form.radio(kFine, isFine, 1, kSameRow);
  });
  std::ranges::for_each(std::span(kSwitches).first(kOfBothForms), addSwitch);
  // A limit of 0 or less is shown as 999, and accepting the form then stores what the field says.
  form.edit(kMostApertures, 5, std::to_string(prefs.maxApertures > 0 ? prefs.maxApertures : 999));
  form.group(kStandardOnly, [&] {
    addSwitch(kSwitches[kOfBothForms]);
    form.edit(kEndOfBlock, 2,
              std::string(1, reportSettings.endOfBlock ? reportSettings.endOfBlock : '*'));
  });
  // The result is not needed: acceptGerber stores everything itself.
  form.run([&] { acceptGerber(form); });
}
