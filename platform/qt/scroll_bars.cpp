// The scroll bars beside a canvas. A person's act on one only makes a message: the window decides
// where it stands.
#include "platform/qt/queue.h"
#include "platform/qt/window.h"

namespace platform {

void reportScrolling(Window& window, Bar bar) {
  QScrollBar* widget = window.bars[int(bar)];
  // The lambdas keep the id instead of the Window, so they hold nothing that could be gone before
  // the bar is.
  const WindowId id = window.id;
  const int number = bar == Bar::Horizontal ? WM_HSCROLL : WM_VSCROLL;
  QObject::connect(widget, &QScrollBar::actionTriggered, widget, [=](int action) {
    switch (action) {
      case QScrollBar::SliderSingleStepAdd:
        enqueue(id, number, kLineDown);
        break;
      case QScrollBar::SliderSingleStepSub:
        enqueue(id, number, kLineUp);
        break;
      case QScrollBar::SliderPageStepAdd:
        enqueue(id, number, kPageDown);
        break;
      case QScrollBar::SliderPageStepSub:
        enqueue(id, number, kPageUp);
        break;
      case QScrollBar::SliderMove:
        enqueue(id, number, kThumbMoves, widget->sliderPosition());
        // Returns without putting the slider back, so the thumb stays under the mouse while it is
        // dragged.
        return;
      default:
        return;
    }
    // The toolkit has moved the slider but not yet taken over the value; putting it back here
    // cancels the move.
    widget->setSliderPosition(widget->value());
  });
  QObject::connect(widget, &QScrollBar::sliderReleased, widget,
                   [=] { enqueue(id, number, kThumbReleased, widget->sliderPosition()); });
}

bool scrollByWheel(Window& window, const QWheelEvent& wheel) {
  constexpr int kLine = 40;  // eighths of a degree
  static int rest[2];        // touchpads turn by less
  const QPoint turned =
      wheel.modifiers() & Qt::ShiftModifier ? wheel.angleDelta().transposed() : wheel.angleDelta();
  const bool isAcross = std::abs(turned.x()) > std::abs(turned.y());
  const QScrollBar* bar = window.bars[int(isAcross ? Bar::Horizontal : Bar::Vertical)];
  // False tells the caller that the wheel was not used.
  if (!bar || !bar->isEnabled()) return false;
  int& sum = rest[isAcross];
  // A notch of 120 gives 120 / 40 = 3 lines. Two touchpad turns of 25 give one line and leave 10
  // for the next event.
  sum += isAcross ? turned.x() : turned.y();
  for (; std::abs(sum) >= kLine; sum -= sum > 0 ? kLine : -kLine)
    enqueue(window.id, isAcross ? WM_HSCROLL : WM_VSCROLL, sum > 0 ? kLineUp : kLineDown);
  return true;
}

void setScroll(WindowId id, Bar bar, const ScrollState& state) {
  const WindowPtr window = findWindow(id);
  QScrollBar* widget = window ? window->bars[int(bar)].data() : nullptr;
  if (!widget) return;
  const QSignalBlocker quiet(widget);
  // The thumb's page is part of the range here, and lies beyond it in the toolkit.
  const int beyond = std::max(state.page - 1, 0);
  // A range of 0 to 99 with a page of 10 becomes 0 to 90, and scrollOf() gets 90 + 10 - 1 = 99
  // back.
  widget->setRange(state.minimum, std::max(state.maximum - beyond, state.minimum));
  // A page of 0 is kept as 1, and scrollOf() returns it so.
  widget->setPageStep(std::max(state.page, 1));
  // Has to follow the range, which would otherwise clamp it to the old limits.
  widget->setValue(state.position);
  widget->setEnabled(state.enabled);
  widget->update();
}

ScrollState scrollOf(WindowId id, Bar bar) {
  const WindowPtr window = findWindow(id);
  const QScrollBar* widget = window ? window->bars[int(bar)].data() : nullptr;
  if (!widget) return {};
  const int page = widget->pageStep();
  return {widget->minimum(), widget->maximum() + page - 1, page, widget->value(),
          widget->isEnabled()};
}

}  // namespace platform
