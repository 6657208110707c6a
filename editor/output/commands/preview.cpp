// The preview of an output job: its colour rules stand in for the board's own, which wait here.
// No file ever gets them, and showing them does not modify the board.
#include <optional>

#include "editor/output/commands/job_commands.h"
#include "editor/output/jobs/jobs.h"
#include "editor/output/output.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "zibdb.h"
#include "zibdb/color_rules.h"

namespace {

constexpr int kPreviewShown = 45006;  ///< message

struct Preview {
  int job = 0;
  std::vector<DbColor> waiting;  ///< the set of rules that is not in the table
  int swaps = 0;                 ///< files that are being written
};
std::optional<Preview> preview;

void exchangeRules() {
  const int16_t modified = boardHeader().modified;
  std::vector<DbColor> present(boardHeader().colorRuleCount);
  for (int id = 1; id <= int(present.size()); ++id) DbColorGet(id, &present[id - 1]);
  DbColorInit();
  for (const DbColor& rule : preview->waiting)
    if (const int id = DbColorCreate()) DbColorPut(id, &rule);
  preview->waiting = std::move(present);
  changeHeader([&](dbView& header) { header.modified = modified; });
}

}  // namespace

void togglePreview(int id) {
  const bool wasThis = preview && preview->job == id;
  if (preview) exchangeRules();
  preview.reset();
  if (!wasThis) {
    DbReport job;
    DbReportGet(id, &job);
    preview = {id, {{kRuleDefault, 0, 0, {}, 0}, {kRuleLayer, 0, 0, {}, 0xFFFFFF}}};
    preview->waiting.insert(preview->waiting.end(), rulesOf(job).begin(), rulesOf(job).end());
    exchangeRules();
  }
  UWindowCreate(kDesignWindow, 0, 0);
  for (int layer = boardHeader().layerCount; preview && Ui && layer > 0; --layer) {
    DbReport job;
    DbReportGet(id, &job);
    if (showsLayer(job, layer)) WinSetLayer(layer);
  }
  ViewReinitAll();
  if (preview) UStatusTextHold(LangStr(kPreviewShown));
}

void forgetPreview() { preview.reset(); }

void ColorSetSwap() {
  if (preview && preview->swaps++ == 0) exchangeRules();
}

void ColorSetRestore() {
  if (preview && preview->swaps > 0 && --preview->swaps == 0) exchangeRules();
}
