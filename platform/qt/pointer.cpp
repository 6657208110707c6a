// Focus, mouse and cursor.
#include "platform/pointer.h"

#include <QApplication>
#include <QCursor>

#include "platform/qt/application.h"
#include "platform/qt/child_frames.h"
#include "platform/qt/cursor_images.h"
#include "platform/qt/pixels.h"
#include "platform/qt/queue.h"
#include "platform/qt/window.h"

namespace platform {

namespace {

Cursor current = Cursor::Arrow;
WindowId grabber = nullptr;
bool hidden = false;

const QCursor& shapeOf(Cursor cursor) {
  static const QCursor* shapes = [] {
    auto* made = new QCursor[int(Cursor::Query) + 1];
    made[int(Cursor::Arrow)] = Qt::ArrowCursor;
    made[int(Cursor::Busy)] = Qt::WaitCursor;
    made[int(Cursor::Cross)] = Qt::CrossCursor;
    for (const CursorImage& image : kCursorImages) made[int(image.cursor)] = drawn(image);
    return made;
  }();
  return shapes[int(cursor)];
}

}  // namespace

// ---------------------------------------------------------------- focus

WindowId focusWindow() {
  if (!applicationRuns() || !QApplication::activeWindow()) return nullptr;
  const QWidget* focus = QApplication::focusWidget();
  const WindowPtr window = windowAround(focus ? focus : QApplication::activeWindow());
  return window ? window->id : nullptr;
}

void setFocus(WindowId id) {
  const WindowPtr window = findWindow(id);
  if (!window) return;
  if (window->kind == WindowKind::ChildFrame) activate(*window);
  QWidget* const taker = window->canvas ? window->canvas : window->outer;
  if (window->canvas) taker->setFocusProxy(nullptr);
  taker->setFocus(Qt::OtherFocusReason);
  // Keys go to the active window. It is taken from one of ours only, and never from a dialog.
  if (QApplication::activeWindow() && !QApplication::activeModalWidget() &&
      QApplication::activeWindow() != taker->window())
    taker->activateWindow();
}

// ---------------------------------------------------------------- mouse

void grabMouse(WindowId id) {
  const WindowPtr window = findWindow(id);
  if (!window || !window->canvas || grabber == id) return;
  dropGrab();
  grabber = id;
  window->canvas->grabMouse();
}

void releaseMouse() {
  const WindowPtr window = findWindow(std::exchange(grabber, nullptr));
  if (window && window->canvas) window->canvas->releaseMouse();
}

WindowId mouseGrabber() { return grabber; }

void dropGrab() {
  const WindowId before = grabber;
  if (!before) return;
  releaseMouse();
  postMessage(before, WM_CAPTURECHANGED);
}

Point mousePosition() {
  application();
  return fromWidget(QPointF(QCursor::pos()));
}

bool setMousePosition(Point to) {
  application();
  const QPoint before = QCursor::pos();
  const bool isThere = toWidget(to) == before;
  if (!isThere) {
    // Most Wayland desktops let X11 programs move the pointer while it is hidden.
    QApplication::setOverrideCursor(Qt::BlankCursor);
    QCursor::setPos(toWidget(to));
    QApplication::restoreOverrideCursor();
  }
  const QPoint now = QCursor::pos();
  const WindowPtr window =
      grabber ? findWindow(grabber) : windowAround(QApplication::widgetAt(now));
  if (window) withdrawMoves(window->id);  // they tell of where it was before
  if (now != before) return true;
  // The desktop says nothing about a pointer that stays, but what lies under it may be new.
  if (window && window->canvas) {
    const Point p = fromScreen(window->id, fromWidget(QPointF(now)));
    if (!grabber && !clientRect(window->id).contains(p)) return isThere;  // over its scroll bar
    enqueue(window->id, WM_MOUSEMOVE, 0, packed(p.x, p.y));
  }
  return isThere;
}

// ---------------------------------------------------------------- cursor

void applyCursor(Window& window) {
  if (!window.canvas) return;
  if (hidden) return window.canvas->setCursor(Qt::BlankCursor);
  window.canvas->setCursor(window.style & kOwnArrow ? QCursor(Qt::ArrowCursor) : shapeOf(current));
}

void setCursor(Cursor cursor) {
  if (cursor == current && !applicationRuns()) return;
  application();
  const Cursor before = std::exchange(current, cursor);
  if (before == cursor) return;
  // Waiting is shown everywhere, also over menus and the edges of windows.
  if (before == Cursor::Busy) QApplication::restoreOverrideCursor();
  if (cursor == Cursor::Busy) QApplication::setOverrideCursor(shapeOf(cursor));
  for (const WindowPtr& window : allWindows()) applyCursor(*window);
}

void hidePointer(bool hide) {
  if (std::exchange(hidden, hide) == hide) return;
  for (const WindowPtr& window : allWindows()) applyCursor(*window);
}

int doubleClickTime() {
  application();
  return QApplication::doubleClickInterval();
}

void beep() {
  application();
  QApplication::beep();
}

}  // namespace platform
