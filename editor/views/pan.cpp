// Panning with a held key: the mouse stays where it is, and the board moves under it. On a desktop
// that lets no program move the pointer, both move.
//
// Only the strips that a movement uncovers are painted. The loop ends with the release of a key,
// with Escape, and when the window loses the keys or the mouse; a message that is not its own
// waits, and so does the end of the editor.
#include <chrono>
#include <thread>

#include "editor/shell/frame/frame.h"
#include "editor/shell/scopes.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "zibdb.h"

using namespace platform;

bool panRunning = false;

namespace {

void refreshColors() {
  UiView->colorsLoaded = false;
  ColorTablesRefresh();
}

/// Paints what is invalid, all layers alike.
void PanRepaint() {
  const Paint paint(Ui->block->window);
  UiView->surface->fill(paint.area(), UiView->colors.background.color);
  PaintAllObs(kAllButPours);
  PaintAllTexts();
  PaintAllConns();
  PaintAllComps();
  PaintAllObs(kPours);
  PaintAllErrors(0);
  DrawGridDots();
}

class Pan {
 public:
  explicit Pan(WindowId window) : window_(window) {
    Ui->flags |= kWinPanning;
    panRunning = true;
    grabMouse(window);
    toHome();
    home_ = mousePosition();
  }

  ~Pan() {
    panRunning = false;
    releaseMouse();
    if (WinBlock* block = WinBlockOf(window_)) block->record.flags &= ~kWinPanning;
  }
  Pan(const Pan&) = delete;
  Pan& operator=(const Pan&) = delete;

  void run() {
    UClearKeyStates();
    UiView->interrupted = false;
    const Meanwhile<bool> allLayersAlike(drawSettings.translucent, true);
    refreshColors();
    invalidate(window_, false);
    while (goesOn()) {
      if (!invalidRect(window_).empty()) PanRepaint();
      followMouse();
    }
  }

 private:
  bool goesOn() {
    if (!isWindow(window_) || focusWindow() != window_ || mouseGrabber() != window_) return false;
    if (isQuitting() || isToClose(window_) || isToClose(ApplicWindow)) return false;
    Message message;
    while (takeMessage(message, window_, WM_KEYDOWN, WM_SYSKEYUP)) {
      if (message.number == WM_KEYUP || message.number == WM_SYSKEYUP) return false;
    }
    return !AskInterrupt();
  }

  /// The message stays for the main loop.
  static bool isToClose(WindowId window) {
    Message message;
    if (!takeMessage(message, window, WM_CLOSE, WM_CLOSE)) return false;
    postMessage(window, WM_CLOSE, message.wParam, message.lParam);
    return true;
  }

  /// The view is centred on the cursor point, and the mouse waits there.
  void toHome() {
    const dbView header = boardHeader();
    const int x = Ui->snappedX, y = Ui->snappedY;
    ZoomToKeepCursor(x, y, header.viewWidth, header.viewHeight);
    if (!CursorToBoardPoint(x, y)) boardToMouse(x, y);
  }

  void followMouse() {
    Message message, last;
    bool moved = false;
    while (takeMessage(message, window_, WM_MOUSEMOVE, WM_MBUTTONDBLCLK)) {
      if (message.number != WM_MOUSEMOVE) continue;
      last = message;
      moved = true;
    }
    const Point at = unpackedPoint(last.lParam), from = fromScreen(window_, home_);
    if (!moved || at == from) return waitForInput();
    doMouseMove(last.lParam);
    moveBy(ViewBoardX(at.x) - ViewBoardX(from.x), ViewBoardY(at.y) - ViewBoardY(from.y));
    if (!setMousePosition(home_)) home_ = mousePosition();
  }

  static void waitForInput() {
    constexpr std::chrono::milliseconds kPause(2);
    std::this_thread::sleep_for(kPause);
  }

  void moveBy(int right, int up) {
    const dbView header = boardHeader();
    const int x = header.viewCentreX + right, y = header.viewCentreY + up;
    if (x < header.xMin || x > header.xMax || y < header.yMin || y > header.yMax) return;
    const int originX = UiView->originX, originY = UiView->originY;
    ZoomTo(x, y, header.viewWidth, header.viewHeight);
    const int64_t dx = (int64_t{originX} - UiView->originX) / UiView->scaleX;
    const int64_t dy = (int64_t{UiView->originY} - originY) / UiView->scaleY;
    scrollWindow(window_, static_cast<int>(dx), static_cast<int>(dy), false);
    ToolbarOverview();
  }

  const WindowId window_;
  Point home_;
};

/// The whole view anew, as any other paint leaves it.
void finish(WindowId window) {
  USetCursor(kCursorIdle);
  refreshColors();
  invalidate(window);
  ToolbarOverview();
}

void PanDrag(WindowId window) {
  if (isRouteWindow()) DrawRouteWindowBox(0);
  if (Ui->dragBoxShown) DragBoxToggle();
  if (!UiView->surface) ViewDcPrepare(1);
  USetCursor(kCursorDrag);
  { Pan(window).run(); }
  if (isWindow(window) && Ui && UiView) finish(window);
}

}  // namespace

bool PanKey(WindowId window) {
  if (!isBoardLoaded()) return true;
  const CrosshairPause crosshair;
  return giveTurn(window, PanDrag);
}
