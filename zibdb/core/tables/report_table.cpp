/*
 * Stores report records under ids that close up after a deletion, and gives defaults for a report
 * that was created but never put.
 */
#include "zibdb/core/tables/report_table.h"

#include <algorithm>

#include "zibdb.h"
#include "zibdb/core/database/references.h"

namespace {

RecordTable<DbReport>& reports(int place = __builtin_LINE()) {
  return requireDb(5247201, place).reports->records;
}

}  // namespace

void DbReportInit() { reports().clear(); }

void DbReportClose() { reports().clear(); }

// A full table gives 0 and raises no error, so the caller has to test the id.
int DbReportCreate() {
  auto& records = reports();
  return records.count() < kMaxReports ? records.append() : 0;
}

void DbReportDelete(int id) {
  auto& records = reports();
  if (!records.has(id)) ComErrInt(5247037, id);
  // Later reports move down by one, so references to them are renumbered.
  renumberReferences(kKindReport, records.remove({id}, Gap::kCloseUp));
}

void DbReportGet(int id, DbReport* out) {
  auto& records = reports();
  if (!records.has(id)) ComErrInt(5247040, id);
  if (const DbReport* stored = records.at(id)) {
    *out = *stored;
  } else {
    DbDefault(kKindReport, out, id);
  }
}

void DbReportPut(int id, DbReport* report) {
  auto& records = reports();
  if (!records.has(id)) ComErrInt(5247042, id);
  // The limit also reaches the caller's record: a layerCount of 70 comes back as 64.
  report->layerCount = std::min<int16_t>(report->layerCount, kMaxReportLayers);
  records.store(id, *report);
}

int GetReportMax() { return reports().count(); }

void DbReportOut(const DbReport* report, const char* prefix) {
  // Any flag at all makes the report show as enabled.
  OutFormat("%s: File=%s, color=%s, device=%s, enabled=%d", prefix, NameStr(report->file),
            NameStr(report->color), NameStr(report->device), report->flags != 0);
}
