// Prints and drawings of what the current window shows, to scale.
#include <optional>

#include "editor/output/artwork/board_walk.h"
#include "editor/output/devices/devices.h"
#include "editor/output/jobs/run.h"
#include "editor/output/output.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/frame.h"
#include "messages/base.h"
#include "messages/output.h"
#include "platform/printing.h"
#include "zibdb.h"
#include "zibdb/color_rules.h"

namespace {

using namespace texts::window_plot;

std::optional<OutputFiles> drawing;  ///< from DxfInit to PPCloseOutput

struct Print {
  std::unique_ptr<platform::PrintJob> job;
  std::string file;  ///< empty: it goes to a printer
  bool isWhole = true;
};
std::optional<Print> printing;  ///< from PrintMgrInit to PrintMgrEnd

/// What tells how the board looks, as far as the window draws its layers.
std::vector<DbColor> rulesOfWindow() {
  std::vector<DbColor> rules;
  // Rule ids count from 1, and the first id without a rule ends the loop.
  for (int id = 1; const DbColor* const shown = shownRule(id); ++id) {
    DbColor rule = *shown;
    const int named = rule.layer;
    for (int layer = 0; layer <= boardHeader().layerCount; ++layer) {
      // Rules for layers that the view does not draw are dropped; without a view all layers count
      // as drawn. Layer 0 is tested like the others.
      if ((named != layer && named != kEveryLayer) || (UiView && !UiView->drawn[layer])) continue;
      rule.layer = uint8_t(layer);
      // A rule for every layer is split into one per drawn layer, and these go to the front, so
      // that rules naming a layer come after them. With two board layers, one such rule gives
      // entries for 2, 1 and 0, then the named ones.
      rules.insert(named == kEveryLayer ? rules.begin() : rules.end(), rule);
    }
  }
  return rules;
}

art::Artwork artworkFor(const OutputJob& job) {
  UEndCommand();  // the pours would make way for what the pointer carries
  refillForOutput();
  // With automatic placement the job's offsets are ignored, as the print is then centred by the
  // same setting.
  const bool isShifted = !job.automaticPlacement;
  return placed(artworkOf(rulesOfWindow(), art::Planes::kMingled),
                {job.mirrored, job.rotation, job.multiplier, job.divisor,
                 isShifted ? job.offsetX : 0, isShifted ? job.offsetY : 0});
}

std::string pathOf(const OutputJob& job) {
  // A bare name lands beside the board, while a name with a slash is taken as a path of its own.
  return job.file.find('/') == std::string::npos ? besideBoard(job.file) : job.file;
}

}  // namespace

int PPDeviceUnits(const char*) {
  constexpr int kInches = 2;
  return kInches;
}

int DxfInit(const OutputJob*) {
  drawing.emplace();
  return 1;
}

void PPRenderLayer(const OutputJob* job) {
  // Nothing is written yet: the text is kept under its path until PPCloseOutput. Without a DxfInit
  // before it the call does nothing.
  if (drawing)
    unlessRefused([&] { drawing->addAt(pathOf(*job), dxfText(artworkFor(*job), job->title)); });
}

void PPCloseOutput() {
  if (drawing) unlessRefused([] { writeOutput(*drawing); });
  // The drawing is dropped even when writing was refused, so the next run starts with an empty
  // one.
  drawing.reset();
}

void PrintMgrInit(const OutputJob* job) {
  unlessRefused([&] {
    if (job->toFile) requireOtherThanBoard(pathOf(*job));
    // The artwork is made before the print job begins, so a refusal while making it leaves no job
    // begun. `printing` is set last, which lets PrintMgrEnd do nothing after a refusal or a
    // cancelled dialogue.
    const art::Artwork artwork = artworkFor(*job);
    bool cancelled = false;
    const std::string file = job->toFile ? pathOf(*job) : "";
    auto print = platform::PrintJob::begin(ApplicWindow, job->title, true, file, &cancelled);
    // Cancelling ends quietly, whereas a missing job without it is a failure that has to be told.
    if (cancelled) return;
    if (!print) throw Refusal(LangStr(texts::shared::kNoPrintJob));
    const PrintLook look{job->title, job->automaticPlacement, job->inColor, job->hollowPads};
    const bool isWhole = printArtwork(artwork, look, *print);
    printing = {std::move(print), file, isWhole};
  });
}

void PrintMgrEnd() {
  if (!printing) return;
  // The print is taken out first, so `printing` is empty again on every way out, also when
  // finishing fails.
  const Print print = std::move(*printing);
  printing.reset();
  if (!print.job->finish()) return UMessage(LangStr(kNotTaken));
  if (!print.file.empty()) tellWritten(print.file);
  if (!print.isWhole) UMessage(LangStr(texts::paper::kCutOff));
}
