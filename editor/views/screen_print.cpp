// Prints what the current view shows, fitted to the page.
#include <algorithm>
#include <cmath>

#include "editor/output/output.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/scopes.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "messages/base.h"
#include "messages/views.h"
#include "platform/files.h"
#include "platform/printing.h"
#include "zibdb.h"

namespace {

/// Everything is drawn on the page, with its mapping, until this ends.
class PageView {
 public:
  explicit PageView(platform::Surface& page)
      : view_(*UiView), before_(view_.visible), shown_(area()) {
    // The mapping is saved before PrintScaleSetup() overwrites it; `before_` and `shown_` already
    // hold the visible area and that of the board header.
    originX_ = view_.originX;
    originY_ = view_.originY;
    scale_ = view_.scaleX;
    height_ = view_.clientHeight;
    PrintScaleSetup(page);
    printSurface = &page;
    view_.printing = true;
  }
  ~PageView() {
    printSurface = nullptr;
    view_.printing = false;
    view_.originX = originX_;
    view_.originY = originY_;
    view_.scaleX = view_.scaleY = scale_;
    view_.clientHeight = height_;
    view_.visible = before_;
    // The header of the board was changed for the page as well, so it too has to get its former
    // area back.
    setArea(shown_);
  }
  // A copy would put everything back a second time, perhaps in the middle of a later print.
  PageView(const PageView&) = delete;
  PageView& operator=(const PageView&) = delete;

 private:
  static BoardArea area() {
    const dbView& header = boardHeader();
    return {header.viewLeft, header.viewRight, header.viewBottom, header.viewTop};
  }
  static void setArea(const BoardArea& area) {
    changeHeader([&](dbView& header) {
      header.viewLeft = area.xMin;
      header.viewRight = area.xMax;
      header.viewBottom = area.yMin;
      header.viewTop = area.yMax;
    });
  }

  /// Whole base units per dot, so many that all of the picture fits both ways.
  void PrintScaleSetup(platform::Surface& page) {
    const double width = double(shown_.xMax) - shown_.xMin;
    const double height = double(shown_.yMax) - shown_.yMin;
    // The tighter direction decides: a picture of 100000 by 60000 on a page of 2400 by 3200 dots
    // needs 41.7 and 18.8, so the scale is 42. It is at least 1, which also keeps the divisions
    // below from dividing by zero.
    const double needed = std::max(width / page.width(), height / page.height());
    const int scale = std::max(static_cast<int>(std::ceil(needed)), 1);
    view_.scaleX = view_.scaleY = scale;
    view_.clientHeight = page.height();
    view_.originX = shown_.xMin;
    // Counted down from the top edge, so the picture lies at the top left of the page. In the
    // example the origin is 60000 - 3200 * 42 = -74400; the product is taken in 64 bits so that it
    // cannot overflow.
    view_.originY = static_cast<int>(shown_.yMax - int64_t{page.height()} * scale);
    view_.visible = {view_.originX, static_cast<int>(view_.originX + int64_t{page.width()} * scale),
                     view_.originY, shown_.yMax};
    setArea(view_.visible);
    // Keeps the rest of the page blank: in the example only 2381 by 1429 dots are drawn on.
    page.clip({0, 0, static_cast<int>(std::ceil(width / scale)),
               static_cast<int>(std::ceil(height / scale))});
  }

  // Has to stay declared before `before_`, which is initialized from it.
  ViewRecord& view_;
  const BoardArea before_, shown_;
  int originX_, originY_, scale_, height_;
};

void PrintWindow() {
  OutStr("PrintWindow: Starting");
  UClearKeyStates();
  // An Escape from an earlier paint must not cut the print short.
  UiView->interrupted = false;
  paintForPaper();
  if (Ui->kind == kDensityWindow) showDensityMap();
  DrawGridDots();
  OutStr("PrintWindow: Done");
  UClearKeyStates();
}

/// While one lives, pours leave what lies on them to be seen.
class PalePours {
 public:
  PalePours() {
    for (int layer = 0; layer <= kMaxLayers; ++layer) {
      const ColorEntry own = before_[layer];
      // Only the colour is made paler; a pour that is hidden stays hidden. `before_` is filled
      // before this body runs, so it holds the original colours.
      pours().set(layer, {own.shown, platform::paleInk(paletteRgb(own.color))});
    }
  }
  ~PalePours() { pours() = before_; }
  PalePours(const PalePours&) = delete;
  PalePours& operator=(const PalePours&) = delete;

 private:
  static ColorRow& pours() { return UiView->colors.obstacle(kObsCopperPour); }
  const ColorRow before_ = pours();
};

bool printOn(platform::PrintJob& job) {
  const BusyCursor busy;
  if (!UiView->surface) ViewDcPrepare(1);
  const Meanwhile<bool> covering(drawSettings.translucent, false);
  const PageView page(job.page());
  const PalePours pours;
  PrintWindow();
  // The job is finished while the page is still set up. Then the objects above end in reverse
  // order: colours, mapping, translucency.
  return job.finish();
}

}  // namespace

void ScreenPrint(int toFile, const char* file) {
  if (!Ui || !UiView || !isBoardLoaded()) return;
  bool cancelled = false;
  const std::unique_ptr<platform::PrintJob> job = platform::PrintJob::begin(
      ApplicWindow, LangStr(texts::screen_print::kDocument), true, toFile ? file : "", &cancelled);
  // Someone who cancels gets no message; a job that could not begin or finish does.
  if (cancelled) return;
  if (!job || !printOn(*job))
    UMessage(LangStr(texts::shared::kNoPrintJob));
  else if (toFile)
    tellWritten(platform::fullName(file));
  // Also after a failed print: paint requests that came meanwhile were only validated, so the
  // windows may lack parts of their picture.
  if (job) WinRedrawAll();
}
