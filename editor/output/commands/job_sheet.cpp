// The post-process sheet: a row for each output job.
#include "editor/edits/commit.h"
#include "editor/output/commands/job_commands.h"
#include "editor/output/jobs/jobs.h"
#include "editor/output/output.h"
#include "editor/sheets/sheet.h"
#include "editor/sheets/words.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "messages/output.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/message_format.h"

namespace {

using namespace texts::job_sheet;

// Each cell reads the job afresh by the row's id, so a row holds no copy that could go stale.
DbReport jobOf(Row row) {
  DbReport job;
  AltGet(kKindReport, row.id, &job);
  return job;
}

// A blank goes before each name, so the text of a job with layers 1 and 2 and the outline begins
// with a blank: " A B outline" for layers named A and B. A job without layers or outline gives an
// empty text.
std::string layersText(Row row) {
  const DbReport job = jobOf(row);
  std::string text;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    if (showsLayer(job, layer)) text += " " + nameOf(kKindLayer, layer);
  return showsOutline(job) ? text + " outline" : text;
}

std::string scaleText(Row row) {
  return filledText("%d:%d", {jobOf(row).scaleNumerator, jobOf(row).scaleDenominator});
}

std::string shiftText(Row row) {
  const DbReport job = jobOf(row);
  // A job with the flag set shows a dash, whatever offsets its record still holds.
  return job.flags & kJobNotShifted ? "-" : lengthText(job.shiftX) + "," + lengthText(job.shiftY);
}

constexpr Column kColumns[] = {
    {kFileHeading, Align::Left, [](Row row) { return nameText(jobOf(row).file); }},
    {kEnabledHeading, Align::Centre,
     [](Row row) { return yesOrNo(jobOf(row).flags & kJobEnabled); }},
    {kDeviceHeading, Align::Left, [](Row row) { return nameText(jobOf(row).device); }},
    {kLayersHeading, Align::Left, layersText},
    {kTitleHeading, Align::Left, [](Row row) { return nameText(jobOf(row).title); }},
    {kScaleHeading, Align::Centre, scaleText},
    {kShiftHeading, Align::Centre, shiftText},
    {kRotationHeading, Align::Centre, [](Row row) { return std::to_string(jobOf(row).rotation); }},
    {kMirroredHeading, Align::Centre,
     [](Row row) { return yesOrNo(jobOf(row).flags & kJobMirrored); }},
};

/// Of the layers, whose names and types the default jobs follow.
int64_t fingerprint() {
  // The sum is unsigned, so that it may wrap round on boards with many layers. Multiplying by 31
  // makes the order count: parts 1 and 2 give 33, parts 2 and 1 give 63, so swapping two layers is
  // seen as a change.
  uint64_t sum = 0;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    for (const int part : {int{LevGetPtr(layer)->name}, int{LevGetPtr(layer)->flags}})
      sum = sum * 31 + uint64_t(part);
  return int64_t(sum);
}

std::vector<Row> rows() {
  // The reload comes before the count is read, so the rows match the table as it stands after it.
  PPRowsReload();
  return rowsUpTo(boardHeader().reportCount);
}

void report(bool probe) {
  const std::vector<Row> selected = selectedRows();
  const int count = int(selected.size());
  showSelected(count, count == 1 ? messageText(kOne, nameText(jobOf(selected[0]).file))
                                 : messageText(kMany, count));
  // With several rows selected the probe goes to the first one. Without a selection there is no id
  // to take, hence the test of the count.
  if (probe && count > 0) probeFromSheet(kKindReport, selected[0].id, 0, true);
}

// The selection is read once, before the dialogue, because jobs[i] is written back to the id of
// selected[i]. The two lists must keep the same order and length.
void properties() {
  UEndCommand();
  std::vector<DbReport> jobs;
  const std::vector<Row> selected = selectedRows();
  for (const Row row : selected) jobs.push_back(jobOf(row));
  // Giving up the dialogue leaves before AltPush, so no edit level stays open. After it, all jobs
  // go into one level and a single commit takes them together.
  if (!editJobs(jobs)) return;
  AltPush();
  for (size_t i = 0; i < jobs.size(); ++i) putInEdit(kKindReport, selected[i].id, &jobs[i], 0);
  commitEdit();
  WinRedraw(0);
}

int newJob(int) {
  UEndCommand();
  // A full table is reported before the dialogue opens, so that nobody fills in a job that has no
  // room.
  if (boardHeader().reportCount >= kMaxReports) return UStatusBeep(LangStr(kTableFull)), 1;
  const std::vector<Row> selected = selectedRows();
  // The first selected job serves as the pattern for the new one, else a job for layer 1. It is a
  // copy that gets a new id below, so the pattern itself stays as it was.
  std::vector<DbReport> jobs{selected.empty() ? jobForLayer(1) : jobOf(selected[0])};
  if (!editJobs(jobs)) return 1;
  AltPush();
  putInEdit(kKindReport, newRecordId(kKindReport), jobs.data(), kAltCreated);
  commitEdit();
  WinRedraw(1);
  return 1;
}

int deleteJobs(int) {
  if (!loadSelected(kKindReport, BeforeLoading::EndMode))
    return UStatusBeep(LangStr(kNoneSelected)), 1;
  // This call names no records: it relies on loadSelected having brought the selected jobs into
  // the edit, and must stay between that and the commit.
  AltSetFlag(kAltDeleted);
  commitEdit();
  WinRedraw(1);
  return 1;
}

int preview(int) {
  const std::vector<Row> selected = selectedRows();
  // A preview is of exactly one job. Choosing the job that is already shown ends its preview, as
  // togglePreview compares the ids.
  if (selected.size() != 1) return UStatusBeep(LangStr(kNoneSelected)), 1;
  togglePreview(selected[0].id);
  return 1;
}

int popup(int) {
  // Without a selection the popup leaves out the commands that need a job: properties, deletion
  // and preview.
  if (selectedRows().empty()) return showPopup({cmd::kNewItem, 0, cmd::kRunPostProcess});
  return showPopup(
      {cmd::kProperties, cmd::kNewItem, cmd::kDelete, 0, cmd::kPlotPreview, cmd::kRunPostProcess});
}

/// The popup's choice comes to the sheet, and the frame makes the run.
int runJobs(int command) {
  sendToFrame(command);
  return 1;
}

// Both commands for a new item lead to newJob, which ignores the command it is given, while
// runJobs passes its own on to the frame.
constexpr Action kActions[] = {
    {cmd::kNewItem, newJob},      {cmd::kNewFree, newJob},   {cmd::kDelete, deleteJobs},
    {cmd::kPlotPreview, preview}, {IDM_CONTEXT_MENU, popup}, {cmd::kRunPostProcess, runJobs},
};

const SheetSpec kJobs{
    .kind = kKindReport,
    .columns = kColumns,
    .rows = rows,
    .fingerprint = fingerprint,
    .prompt = kPrompt,
    .report = report,
    .refresh = [] { return rebuildWhenCounted({kKindReport}); },
    .properties = properties,
    .nothingSelected = kNoneSelected,
    .actions = kActions,
};

}  // namespace

int PPViewProc(int command) { return sheetCommand(kJobs, command); }
