// Output jobs travel between boards in files of their own. Boards differ in what lies on which
// layer, so a job in such a file names the layer that it shows first.
#include <algorithm>

#include "editor/output/jobs/jobs.h"
#include "editor/output/output.h"
#include "zibdb.h"
#include "zibdb/color_rules.h"

namespace {

bool isOfOneLayer(const DbColor& row) {
  return row.rule == kRuleLayer && row.layer != 0 && row.layer != kEveryLayer;
}
bool showsOneLayer(const DbColor& row) { return isOfOneLayer(row) && !(row.value & kColorHidden); }

/// 0 also for one that is there, but not in use.
int usedLayer(const char* name) {
  const int layer = LevFind(name);
  return layer != 0 && LevGetPtr(layer)->flags & kLayerUnused ? 0 : layer;
}

}  // namespace

DbColor* firstLayerRow(DbReport& job) {
  DbColor* const end = job.layer + 1 + job.layerCount;
  DbColor* const shown = std::find_if(job.layer + 1, end, showsOneLayer);
  return shown == end ? nullptr : shown;
}

void PPRowsSetLev() {
  const dbView header = boardHeader();
  for (int id = 1; id <= header.reportCount; ++id) {
    DbReport job;
    DbReportGet(id, &job);
    const DbColor* const shown = firstLayerRow(job);
    if (!shown || shown->layer > header.layerCount) continue;
    DbLev layer;
    LevGet(shown->layer, &layer);
    job.color = layer.name;
    DbReportPut(id, &job);
  }
}

bool bindToLayer(DbReport& job) {
  makeOwn(job);
  const DbColor* const shown = firstLayerRow(job);
  const int layer = usedLayer(NameStr(job.color)), former = shown ? shown->layer : layer;
  if (layer == former) return true;
  const bool isWhole = layer != 0 && std::ranges::count_if(rulesOf(job), showsOneLayer) == 1;
  // The others are known by their numbers on the board that the file comes from.
  const auto isUnknown = [=](const DbColor& row) {
    return isOfOneLayer(row) && (layer == 0 || row.layer != former);
  };
  DbColor* const rows = job.layer + 1;
  job.layerCount = int16_t(std::remove_if(rows, rows + job.layerCount, isUnknown) - rows);
  if (DbColor* const named = firstLayerRow(job))
    named->layer = uint8_t(layer);
  else
    job.flags &= ~kJobEnabled;
  return isWhole;
}
