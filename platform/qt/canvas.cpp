// From toolkit events to messages, and from surfaces to the screen.
#include <QApplication>
#include <QPaintEvent>
#include <QPainter>

#include "platform/qt/application.h"
#include "platform/qt/pixels.h"
#include "platform/qt/queue.h"
#include "platform/qt/surface_impl.h"
#include "platform/qt/window.h"

namespace platform {

namespace {

int heldWith(const QMouseEvent& event) { return heldKeys(event.modifiers(), event.buttons()); }

/// The three messages of a button follow each other: pressed, released, pressed twice.
bool translateButton(Window& window, const QMouseEvent& event, int step, Point at) {
  // For the left button step 0 gives WM_LBUTTONDOWN, 0x201, step 1 gives 0x202 for the release and
  // step 2 gives 0x203 for the double click. Other buttons yield 0: nothing is queued, and the
  // false result leaves the event to the toolkit.
  const int first = event.button() == Qt::LeftButton     ? WM_LBUTTONDOWN
                    : event.button() == Qt::RightButton  ? WM_RBUTTONDOWN
                    : event.button() == Qt::MiddleButton ? WM_MBUTTONDOWN
                                                         : 0;
  const int held = heldWith(event);
  if (first) enqueueInput(window.id, first + step, held, packed(at.x, at.y), held);
  return first != 0;
}

}  // namespace

// Queues the message that belongs to an event and says whether the layer took it. The position is
// worked out only in the mouse cases, since the cast inside place holds for no other event.
bool translate(Window& window, QWidget* at, QEvent* event) {
  auto place = [&] {
    // In the place within the widget the toolkit rounds to its own pixels.
    const QPointF inWindow = static_cast<QMouseEvent*>(event)->scenePosition();
    // Positions count from the canvas where the window has one, whichever widget got the event;
    // otherwise from that widget.
    const QWidget* const area = window.canvas ? window.canvas.data() : at;
    return fromWidget(area->mapFrom(area->window(), inWindow));
  };
  switch (event->type()) {
    case QEvent::MouseMove: {
      const Point p = place();
      const int held = heldWith(*static_cast<QMouseEvent*>(event));
      enqueueInput(window.id, WM_MOUSEMOVE, held, packed(p.x, p.y), held);
      return true;
    }
    case QEvent::MouseButtonPress:
      return translateButton(window, *static_cast<QMouseEvent*>(event), 0, place());
    case QEvent::MouseButtonRelease:
      return translateButton(window, *static_cast<QMouseEvent*>(event), 1, place());
    case QEvent::MouseButtonDblClick:
      return translateButton(window, *static_cast<QMouseEvent*>(event), 2, place());
    case QEvent::Wheel:
      return scrollByWheel(window, *static_cast<QWheelEvent*>(event));
    case QEvent::Leave: {  // it comes before a dialog that opens is to be seen
      const bool isThere = QApplication::widgetAt(QCursor::pos()) == at;
      // The flag tells the receiver that the pointer has not really gone: it is still over this
      // widget, or a popup is open.
      enqueue(window.id, WM_MOUSELEAVE, isThere || QApplication::activePopupWidget());
      return true;
    }
    case QEvent::FocusIn:
      enqueue(window.id, WM_SETFOCUS);
      return true;
    case QEvent::FocusOut:
      enqueue(window.id, WM_KILLFOCUS);
      return true;
    case QEvent::Resize:
      enqueue(window.id, WM_SIZE);
      return true;
    case QEvent::ApplicationFontChange:
      enqueue(window.id, WM_FONTCHANGE);
      return true;
    // The toolkit sends this before it looks for a shortcut. If translateKey takes the key and the
    // event is accepted, no shortcut fires.
    case QEvent::ShortcutOverride:
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
      return translateKey(window, event);
    default:
      return false;
  }
}

Canvas::Canvas(QWidget* parent, WindowId window) : QWidget(parent), window_(window) {
  // This promises that each paint covers its whole region, which paintEvent keeps by filling what
  // the surface leaves free.
  setAttribute(Qt::WA_OpaquePaintEvent);
  // Moves must arrive without a button held, too.
  setMouseTracking(true);
  setFocusPolicy(Qt::StrongFocus);
  setContextMenuPolicy(Qt::PreventContextMenu);  // else the window around gets the click, too
  setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
}

// A child window settles its focus on Enter, before a click can reach it. A resize is both queued
// as a message and passed to the base class; other events that were taken end here.
bool Canvas::event(QEvent* event) {
  const WindowPtr window = findWindow(window_);
  if (window && window->kind == WindowKind::Child && event->type() == QEvent::Enter) leaveKeys();
  if (!window || !translate(*window, this, event)) return QWidget::event(event);
  // A key or button that the layer took must not go on to the windows around this one.
  event->accept();
  return event->type() == QEvent::Resize ? QWidget::event(event) : true;
}

// The widget that has the focus becomes this canvas's proxy, so a click here leaves the keys where
// they were. Focus in another top-level window does not count, and an earlier proxy then stays.
void Canvas::leaveKeys() {
  QWidget* const focus = QApplication::focusWidget();
  if (focus && focus != this && focus->window() == this->window()) setFocusProxy(focus);
}

void Canvas::paintEvent(QPaintEvent* event) {
  const WindowPtr window = findWindow(window_);
  if (!window) return;
  QPainter painter(this);
  QRect covered;
  if (window->surface) {
    const QImage image = pixelsOnDisplay(window->surface->impl());
    covered = toWidget(Rect{0, 0, image.width(), image.height()});
    painter.drawImage(0, 0, image);  // no more than the event's region
  }
  // Without a surface covered is empty, and the whole region gets the background.
  for (const QRect& part : event->region().subtracted(covered))
    painter.fillRect(part, toQt(window->background));
}

// Asks for repaints of what changed since the last call. Each dirty area is emptied as it is
// taken, so it is reported once. The update only schedules a paint, which comes when the toolkit
// next handles events.
void showDrawings() {
  for (const WindowPtr& window : allWindows()) {
    if (!window->surface || window->surface->impl().dirty.empty()) continue;
    const Rect dirty = std::exchange(window->surface->impl().dirty, {});
    if (window->canvas) window->canvas->update(widgetPixelsOf(dirty));
  }
}

}  // namespace platform
