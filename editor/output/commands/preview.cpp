// The preview of an output job: its colour rules stand in for the board's own, which wait here.
// No file ever gets them, and showing them does not modify the board.
#include <optional>

#include "editor/base/no_change.h"
#include "editor/output/commands/job_commands.h"
#include "editor/output/jobs/jobs.h"
#include "editor/output/output.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/views.h"
#include "messages/output.h"
#include "zibdb.h"
#include "zibdb/color_rules.h"

namespace {

using namespace texts::plot_preview;

/// Under the job's own rules: the global layer, but for the lines of what is not routed.
constexpr DbColor kBackdrop[] = {{kRuleDefault, 0, 0, {}, 0},
                                 {kRuleLayer, 0, 0, {}, 0xFFFFFF},
                                 {kRuleConnection, 0, 0, {}, kColorHidden}};

struct Preview {
  int job = 0;
  std::vector<DbColor> waiting;  ///< the set of rules that is not in the table
  int layer = 0;                 ///< the design window's before
  int swaps = 0;                 ///< files that are being written
};
std::optional<Preview> preview;

void exchangeRules() {
  const NoChange onlyOutput;
  std::vector<DbColor> present(boardHeader().colorRuleCount);
  for (int id = 1; id <= int(present.size()); ++id) DbColorGet(id, &present[id - 1]);
  DbColorInit();
  for (const DbColor& rule : preview->waiting)
    if (const int id = DbColorCreate()) DbColorPut(id, &rule);
  preview->waiting = std::move(present);
}

void showAnew(int currentLayer) {
  if (Ui) WinSetLayer(currentLayer);
  ViewReinitAll();
  ToolbarRefresh();
  WinRedrawAll();
}

}  // namespace

void togglePreview(int id) {
  const bool wasThis = preview && preview->job == id;
  endPreview();
  if (wasThis) return;
  DbReport job;
  DbReportGet(id, &job);
  UWindowCreate(kDesignWindow, 0, 0);
  if (!Ui) return;
  preview = {id, {std::begin(kBackdrop), std::end(kBackdrop)}, Ui->layer};
  preview->waiting.insert(preview->waiting.end(), rulesOf(job).begin(), rulesOf(job).end());
  exchangeRules();
  int first = Ui->layer;
  for (int layer = boardHeader().layerCount; layer > 0; --layer)
    if (showsLayer(job, layer)) first = layer;
  showAnew(first);
  UStatusTextHold(LangStr(kPreviewShown));
}

bool isPreviewing() { return preview.has_value(); }

void endPreview() {
  if (!preview) return;
  exchangeRules();
  const int layer = std::min<int>(preview->layer, boardHeader().layerCount);
  preview.reset();
  UWindowCreate(kDesignWindow, 0, 0);
  showAnew(layer);
}

void forgetPreview() { preview.reset(); }

void ColorSetSwap() {
  if (preview && preview->swaps++ == 0) exchangeRules();
}

void ColorSetRestore() {
  if (preview && preview->swaps > 0 && --preview->swaps == 0) exchangeRules();
}
