// The preview of an output job: the windows show the board by the job's colour rules. Its own are
// edited, saved and undone meanwhile as ever.
#include <optional>

#include "editor/output/commands/job_commands.h"
#include "editor/output/jobs/jobs.h"
#include "editor/output/output.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/views.h"
#include "messages/output.h"
#include "zibdb.h"
#include "zibdb/color_rules.h"
#include "zibdb/edit_level.h"

namespace {

using namespace texts::plot_preview;

/// Under the job's own rules: the global layer, but for the lines of what is not routed.
constexpr DbColor kBackdrop[] = {{kRuleDefault, 0, 0, {}, 0},
                                 {kRuleLayer, 0, 0, {}, 0xFFFFFF},
                                 {kRuleConnection, 0, 0, {}, kColorHidden}};

struct Preview {
  Preview(int id, int layerBefore) : job(kKindReport, id), layer(kKindLayer, layerBefore) {}
  FollowedId job;
  FollowedId layer;  ///< the design window's before
};
std::optional<Preview> preview;

void showAnew(std::vector<DbColor> rules, int currentLayer) {
  showByRules(std::move(rules));
  if (Ui) WinSetLayer(currentLayer);
  followColors();
  ViewReinitAll();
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
  preview.emplace(id, Ui->layer);
  std::vector<DbColor> rules{std::begin(kBackdrop), std::end(kBackdrop)};
  rules.insert(rules.end(), rulesOf(job).begin(), rulesOf(job).end());
  int first = Ui->layer;
  for (int layer = boardHeader().layerCount; layer > 0; --layer)
    if (showsLayer(job, layer)) first = layer;
  showAnew(std::move(rules), first);
  UStatusTextHold(LangStr(kPreviewShown));
}

bool isPreviewing() { return preview.has_value(); }

void endPreview() {
  if (!preview) return;
  const int layer = preview->layer;
  preview.reset();
  UWindowCreate(kDesignWindow, 0, 0);
  showAnew({}, layer);
}

void forgetPreview() { preview.reset(); }
