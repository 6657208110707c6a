// Acts on the windows inside the frame as a set.
#include <vector>

#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/views.h"
#include "zibdb.h"

using namespace platform;

namespace {

/// A window may close others while it handles a command, so each is looked at just before its turn.
template <class Act>
void forEachWindow(Act act) {
  // The handle is checked before its block is looked up, since an earlier turn may have destroyed
  // the window. Children without a block are passed over.
  for (WindowId const window : childrenOf(ClientWindow))
    if (WinBlock* const block = isWindow(window) ? WinBlockOf(window) : nullptr)
      act(window, *block);
}

/// Every graphic window that can be seen becomes current in turn. A mark of the centre that the
/// current one was to get goes to them all.
template <class Act>
void forEachView(Act act) {
  // The mark is taken off before the walk and set again on each view visited, so a current window
  // that is a sheet or minimised ends up without it.
  const bool marksCentre = Ui && (Ui->flags & kWinCentreMark);
  if (marksCentre) Ui->flags &= ~kWinCentreMark;
  forEachWindow([&](WindowId window, WinBlock& block) {
    if (!block.record.graphic || isMinimised(window)) return;
    if (marksCentre) block.record.flags |= kWinCentreMark;
    // Makes this view current for the length of `act`; the drawing calls in ViewReinitAll name no
    // window and depend on it.
    const ScopedWindow current(&block);
    act(window);
  });
}

// The release is sent and so is done on return, while the allocation is posted and waits for the
// message loop. The caller can finish its work before the view is built again.
void rebuild(WindowId window) {
  sendMessage(window, WM_COMMAND, IDM_DEALLOC);
  postMessage(window, WM_COMMAND, IDM_ALLOC);
}

WindowId firstGraphic() {
  WindowId first = nullptr;
  forEachWindow([&](WindowId window, const WinBlock& block) {
    if (!first && block.record.graphic) first = window;
  });
  return first;
}

/// The current window shows the change already.
bool passesBy(int command, const WinRecord& record) {
  // Compares addresses, so only the very record `Ui` points to can be passed by; without a current
  // window none is.
  if (&record != Ui) return false;
  return command == IDM_ALT_NOTIFY || (command == IDM_PROBE_NOTIFY && record.graphic);
}

}  // namespace

bool areChecksOnline() {
  bool any = false;
  forEachWindow([&](WindowId, const WinBlock& block) {
    const WinRecord& window = block.record;
    any |= window.kind == kRouteWindow || (window.kind == kPlaceWindow && window.DRCEnabled);
  });
  return any;
}

void WinRedraw(int rebuildView) {
  if (!Ui) ComErrInt(31817, 0);
  if (!Ui->block) ComErrInt(31818, 0);
  WindowId const window = Ui->block->window;
  if (!window) ComErrInt(31819, 0);
  // A graphic window about to be rebuilt is not invalidated here; a sheet gets both steps.
  if (!rebuildView || !Ui->graphic) invalidate(window);
  if (rebuildView) rebuild(window);
}

void WinRedrawAll(bool withCurrent) {
  forEachWindow([=](WindowId window, const WinBlock& block) {
    if (withCurrent || &block.record != Ui) rebuild(window);
  });
}

void ViewReinitAll() {
  forEachView([](WindowId) {
    ViewGraphicsClose();
    DrawInit();
    UrObjInvalidate();
  });
}

void ViewRepaintAll() {
  forEachView([](WindowId window) {
    invalidate(window);
    // Paints now, while this view is still the current one, instead of leaving it to a later paint
    // message.
    updateWindow(window);
  });
}

void UBroadcastCommand(int command) {
  forEachWindow([command](WindowId window, const WinBlock& block) {
    if (!isMinimised(window) && !passesBy(command, block.record))
      sendMessage(window, WM_COMMAND, command);
  });
}

void letGoEverywhere() {
  UEndCommand();
  UBroadcastCommand(IDM_LET_GO);
}

// Keeps a current window that has its block. Otherwise it takes the active window if that has one,
// and failing that the first graphic window. `graphic` is only tested at the end: with a sheet
// current the answer is 0, even if a view is open elsewhere.
int WinEnsureCurrent(int graphic) {
  if (!Ui || !Ui->block) {
    WindowId const active = activeWindow();
    WindowId const window = active && WinBlockOf(active) ? active : firstGraphic();
    if (window) WinMakeCurrent(window);
  }
  return Ui && (!graphic || Ui->graphic);
}

int WinFindGraphic(WinRecord** found) {
  constexpr int kActiveOne = -1;
  *found = nullptr;
  int count = 0;
  WindowId const active = activeWindow();
  forEachWindow([&](WindowId window, WinBlock& block) {
    // Once the active window is found the count stays at -1 and `found` is left alone. With three
    // graphic windows and none of them active, the result is 3 and `found` is the last one
    // visited.
    if (!block.record.graphic || count == kActiveOne) return;
    *found = &block.record;
    count = window == active ? kActiveOne : count + 1;
  });
  if (count == kActiveOne) WinMakeCurrent(active);
  return count;
}

WinRecord* WinActiveRecord() {
  WindowId const active = activeWindow();
  WinBlock* const block = active ? WinBlockOf(active) : nullptr;
  return block ? &block->record : nullptr;
}

void WinSetLayer(int layer) {
  if (layer < 0 || layer > boardHeader().layerCount) ComErrInt(32283, layer);
  // Choosing the same layer again must not overwrite the previous one. Going from 2 to 5 and then
  // to 5 again still leaves 2 as the previous layer.
  if (layer == Ui->layer) return;
  Ui->previousLayer = Ui->layer;
  Ui->layer = layer;
}

void USetFocus(void* window) { setFocus(window); }
