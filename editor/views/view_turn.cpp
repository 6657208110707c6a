// What painting and panning have in common: a view gets its turn with all that it needs.
#include "editor/base/preferences.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/menus/menus.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "zibdb.h"

namespace {

/// The window may go while its kind takes up what it needs. False: it has no view.
bool workInView(platform::WindowId window, void (*work)(platform::WindowId window)) {
  const ScopedWindow turn(WinBlockOf(window));
  if (!turn || !UiView) return false;
  if (!UiView->allocated) platform::sendMessage(window, platform::WM_COMMAND, IDM_ALLOC);
  if (!turn) return true;
  UMenuRefresh();
  work(window);
  if (turn && platform::focusWindow() == window) UiRouteCommand(IDM_EXPOSE);
  return true;
}

}  // namespace

bool giveTurn(platform::WindowId window, void (*work)(platform::WindowId window)) {
  const int before = GetActiveDatabase();
  LibBrowseUseBoardDb();
  const bool wasPreview = GetActiveDatabase() != before;
  if (Ui) UiRouteCommand(IDM_RELEASE);
  trueWidthAfterScaling();
  const bool hasView = workInView(window, work);
  if (wasPreview) LibBrowseUsePreviewDb();
  return hasView;
}

intptr_t TimeThePaint(void* window, int message, intptr_t wParam, intptr_t lParam) {
  // Validated all the same, or the queue would never run empty.
  if (!isBoardLoaded()) {
    platform::validate(window);
    return 0;
  }
  // What has become invalid during the paint stays so, for the next one.
  if (giveTurn(window, [](platform::WindowId) { PaintGraphicWindow(); })) return 0;
  return platform::defaultProcedure(window, message, wParam, lParam);
}
