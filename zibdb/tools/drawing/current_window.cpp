// The window that the suite works on, and the turns that others take.
#include "platform/windows.h"
#include "zibdb/views.h"

WinRecord* Ui = nullptr;
ViewRecord* UiView = nullptr;

namespace {

ScopedWindow* innermost = nullptr;

ViewRecord* viewOf(WinBlock* block) {
  return block && block->record.graphic ? &block->view : nullptr;
}

/// The library window has places and units of its own.
bool showSameBoard(const WinBlock& a, const WinBlock& b) {
  return (a.record.kind == kLibraryWindow) == (b.record.kind == kLibraryWindow);
}

/// All but the grid, which is each window's own.
void takeCursor(WinRecord& to, const WinRecord& from) {
  const int32_t gridX = to.gridX, gridY = to.gridY;
  static_cast<CursorState&>(to) = from;
  to.gridX = gridX, to.gridY = gridY;
}

void makeCurrent(WinBlock* block) {
  Ui = block ? &block->record : nullptr;
  UiView = viewOf(block);
}

}  // namespace

WinBlock::~WinBlock() {
  if (Ui == &record) makeCurrent(nullptr);
  for (ScopedWindow* turn = innermost; turn; turn = turn->outer_) {
    if (turn->block_ == this) turn->block_ = nullptr;
    if (turn->former_ != this) continue;
    turn->former_ = nullptr;
    turn->formerClosed_ = true;
  }
}

WinBlock* WinBlockOf(void* window) {
  return static_cast<WinBlock*>(platform::windowData(window, 0));
}

void WinMakeCurrent(void* window) {
  WinBlock* block = WinBlockOf(window);
  if (!block) return;
  if (Ui && platform::activeChildFrame(platform::parentOf(window)) != window) return;
  if (Ui && Ui != &block->record) block->record.probed = Ui->probed;
  makeCurrent(block);
}

void WinCopyShared(const ViewRecord* from, ViewRecord* to, const WinRecord* fromWin,
                   WinRecord* toWin) {
  if (from && to && from != to) {
    to->originX = from->originX;
    to->originY = from->originY;
    to->scaleX = from->scaleX;
    to->scaleY = from->scaleY;
    to->clientHeight = from->clientHeight;
    if (to->window) to->surface = nullptr;  // the next drawing finds its own mapping again
  }
  if (fromWin && toWin) takeCursor(*toWin, *fromWin);
}

ScopedWindow::ScopedWindow(WinBlock* block)
    : block_(block), former_(Ui ? Ui->block : nullptr), switched_(block), outer_(innermost) {
  innermost = this;
  if (!block) return;
  // A sheet's cursor is only what it was handed once: no board's window may take it.
  if (former_ && showSameBoard(*block, *former_) &&
      (former_->record.graphic || !block->record.graphic))
    takeCursor(block->record, former_->record);
  makeCurrent(block);
}

ScopedWindow::~ScopedWindow() {
  innermost = outer_;
  if (!switched_) return;
  const bool bothOpen = block_ && !formerClosed_;
  if (bothOpen && former_ && showSameBoard(*block_, *former_))
    WinCopyShared(viewOf(block_), viewOf(former_), &block_->record, &former_->record);
  makeCurrent(bothOpen ? former_ : nullptr);
}
