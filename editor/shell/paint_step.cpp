// What a graphic window does with WM_PAINT.
#include "editor/shell/commands.h"
#include "editor/shell/frame.h"
#include "editor/shell/menus.h"
#include "editor/shell/preferences.h"
#include "editor/shell/view_kinds.h"
#include "editor/views/views.h"
#include "zibdb.h"

namespace {

bool hasBoard() {
  dbView header;
  DbGet(&header);
  return header.loaded != 0;
}

/// The window may go while its kind takes up what it needs.
void paintView(void* window) {
  ScopedWindow current(WinBlockOf(window));
  if (!current || !UiView) return;
  if (!UiView->allocated) platform::sendMessage(window, platform::WM_COMMAND, IDM_ALLOC);
  if (!current) return;
  UMenuRefresh();
  PaintGraphicWindow();
  if (current && platform::focusWindow() == window) UiRouteCommand(IDM_EXPOSE);
}

}  // namespace

intptr_t TimeThePaint(void* window, int message, intptr_t wParam, intptr_t lParam) {
  // Validated all the same, or the queue would never run empty.
  if (!hasBoard()) {
    platform::validate(window);
    return 0;
  }
  LibBrowseUseBoardDb();
  if (Ui) UiRouteCommand(IDM_RELEASE);
  trueWidthAfterScaling();
  paintView(window);
  LibBrowseUsePreviewDb();
  constexpr int kStartCursor = 0;
  if (prefs.fullScreenCursor && !fullCursor.erased)
    FullCursorDraw(kStartCursor, fullCursor.x, fullCursor.y);
  return platform::defaultProcedure(window, message, wParam, lParam);
}
