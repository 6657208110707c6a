// Output jobs travel between boards in files of their own. Boards differ in what lies on which
// layer, so a job in such a file names the layer that it shows first.
#include "editor/output/jobs/jobs.h"
#include "editor/output/output.h"
#include "zibdb.h"
#include "zibdb/color_rules.h"

DbColor* firstLayerRow(DbReport& job) {
  for (int row = 1; row <= job.layerCount; ++row) {
    DbColor& shown = job.layer[row];
    if (shown.value & kColorHidden) continue;
    if (shown.rule == kRuleLayer && shown.layer != 0 && shown.layer != kEveryLayer) return &shown;
  }
  return nullptr;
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

void bindToLayer(DbReport& job) {
  makeOwn(job);
  const int layer = LevFind(NameStr(job.color));
  DbColor* const shown = firstLayerRow(job);
  if (layer && shown) shown->layer = static_cast<uint8_t>(layer);
}
