#include "platform/qt/queue.h"

#include <QApplication>
#include <QBasicTimer>
#include <QEventLoop>
#include <QSocketNotifier>
#include <QTimerEvent>
#include <algorithm>
#include <deque>

#include "platform/clock.h"
#include "platform/menus.h"
#include "platform/qt/application.h"
#include "platform/qt/child_frames.h"
#include "platform/qt/window.h"

namespace platform {

namespace {

bool isInput(int number) {
  return (number >= WM_KEYDOWN && number <= WM_SYSKEYUP) ||
         (number >= WM_MOUSEMOVE && number <= WM_MOUSEWHEEL) || number == WM_HSCROLL ||
         number == WM_VSCROLL || number == WM_CLOSE || number == WM_NCLBUTTONDOWN;
}

bool isMouse(int number) { return number >= WM_MOUSEMOVE && number <= WM_MBUTTONDBLCLK; }

/// Whether a dialog stands before the window, so that no input may reach it.
bool isBlocked(const Window& window) {
  const QWidget* modal = QApplication::activeModalWidget();
  if (!modal) return false;
  for (const QWidget* w = window.outer; w; w = w->parentWidget())
    if (w == modal) return false;
  return true;
}

int heldNow() {
  return heldKeys(QGuiApplication::keyboardModifiers(), QGuiApplication::mouseButtons());
}

bool isRelease(const Message& m) { return m.number == WM_KEYUP || m.number == WM_SYSKEYUP; }

/// Whether the key may turn out to be held, see withdrawRelease.
bool isUncertain(const Message& m) {
  constexpr uint32_t kDoubt = 5;
  static const bool splitsRepeats = QGuiApplication::platformName() == "xcb";
  return splitsRepeats && isRelease(m) && ticks() - m.time < kDoubt;
}

/// Of the mouse or a scroll bar's thumb, when nothing else was done in between.
bool goesOn(const Message& last, const Message& next) {
  if (next.window != last.window || next.number != last.number) return false;
  const bool isThumb = next.number == WM_HSCROLL || next.number == WM_VSCROLL;
  return next.number == WM_MOUSEMOVE ||
         (isThumb && last.wParam == kThumbMoves && next.wParam == kThumbMoves);
}

struct Waiting : Message {
  bool isLater = false;   ///< see postCommand
  bool isNotice = false;  ///< see enqueueNotice
};

enum class Turn { Now, Later, Never };

/// No input reaches a window that a dialog stands before. Of its controls the person may have used
/// one more before that dialog was there: a press has come too late then, and what has changed in
/// them is told of when the dialog has gone.
Turn turnOf(const Waiting& m) {
  const WindowPtr window = findWindow(m.window);
  if (!window) return Turn::Never;
  if (!(isInput(m.number) || m.isLater || m.isNotice) || !isBlocked(*window)) return Turn::Now;
  const Notice notice = noticeOf(m.wParam);
  const bool isPress = notice == kClicked || notice == kDoubleClicked || notice == kListOpened;
  return m.isLater || (m.isNotice && !isPress) ? Turn::Later : Turn::Never;
}

struct Timer {
  WindowId window;
  int id;
  QBasicTimer clock;
  bool due = false;
};

struct Watch {
  WindowId window;
  int number;
  std::unique_ptr<QSocketNotifier> notifier;
};

/// Delivers messages while the toolkit runs a loop of its own, and keeps the timers.
class Queue : public QObject {
 public:
  std::deque<Waiting> waiting;
  std::deque<Timer> timers;
  std::vector<Watch> watches;
  Message current;
  int modalLoops = 0;
  int listening = 0;  ///< the toolkit is only to report
  bool quitting = false;
  int exitCode = 0;

  bool hasWork() {
    const auto first = next();
    return first != waiting.end() || quitting || toPaint() != nullptr;
  }

  bool hasMessage() { return hasWork() || std::ranges::any_of(timers, &Timer::due); }

  bool take(Message& message) {
    const auto first = next();
    if (first != waiting.end()) {
      if (isUncertain(*first)) {
        doubt_.start(1, this);
        return false;
      }
      message = *first;
      waiting.erase(first);
      return true;
    }
    message = {nullptr, WM_QUIT, exitCode, 0, ticks(), 0};
    if (std::exchange(quitting, false)) return true;
    if (const WindowPtr window = toPaint()) {
      message = {window->id, WM_PAINT, 0, 0, ticks(), heldNow()};
      return true;
    }
    for (Timer& timer : timers) {
      if (!timer.due) continue;
      timer.due = false;
      message = {timer.window, WM_TIMER, timer.id, 0, ticks(), heldNow()};
      return true;
    }
    return false;
  }

  /// Has the toolkit's own loop deliver the next message, if one is running.
  void wake() {
    if (!modalLoops || listening || posted_ || !hasMessage()) return;
    posted_ = true;
    QCoreApplication::postEvent(this, new QEvent(QEvent::User), Qt::LowEventPriority);
  }

 protected:
  bool event(QEvent* event) override {
    if (event->type() != QEvent::User) return QObject::event(event);
    posted_ = false;
    Message message;
    // Quitting is for the main loop to see.
    if (listening || !modalLoops || quitting || !take(message)) return true;
    wake();  // first: a dialog that this message opens must not hold up the rest
    dispatchMessage(message);
    return true;
  }

  void timerEvent(QTimerEvent* event) override {
    if (event->timerId() == doubt_.timerId()) doubt_.stop();
    for (Timer& timer : timers)
      if (timer.clock.timerId() == event->timerId()) timer.due = true;
    wake();
  }

 private:
  /// The first that can be delivered now. What nobody can receive any more must not look like work.
  std::deque<Waiting>::iterator next() {
    for (auto m = waiting.begin(); m != waiting.end();) {
      const Turn turn = turnOf(*m);
      if (turn == Turn::Now) return m;
      m = turn == Turn::Later ? std::next(m) : waiting.erase(m);
    }
    return waiting.end();
  }

  WindowPtr toPaint() {
    for (const WindowPtr& window : allWindows())
      if (!window->invalid.isEmpty() && window->canvas && window->canvas->isVisible())
        return window;
    return nullptr;
  }

  bool posted_ = false;
  QBasicTimer doubt_;
};

Queue& queue() {
  application();
  static Queue* queue = new Queue;  // as long-lived as the application
  return *queue;
}

/// An open menu is a loop of its own, though the toolkit does not make it one.
void serveOpenMenus() {
  if (!QApplication::activePopupWidget()) return;
  ModalLoop menus;
  while (QApplication::activePopupWidget() && !queue().quitting) {
    showDrawings();
    QEventLoop().processEvents(QEventLoop::WaitForMoreEvents);
  }
}

}  // namespace

// ---------------------------------------------------------------- filling

int heldKeys(Qt::KeyboardModifiers keys, Qt::MouseButtons buttons) {
  return (keys & Qt::ShiftModifier ? kShiftHeld : 0) |
         (keys & Qt::ControlModifier ? kCtrlHeld : 0) | (keys & Qt::AltModifier ? kAltHeld : 0) |
         (buttons & Qt::LeftButton ? kLeftButton : 0) |
         (buttons & Qt::RightButton ? kRightButton : 0) |
         (buttons & Qt::MiddleButton ? kMiddleButton : 0);
}

void enqueue(WindowId window, int number, intptr_t wParam, intptr_t lParam) {
  enqueueInput(window, number, wParam, lParam, heldNow());
}

void enqueueInput(WindowId window, int number, intptr_t wParam, intptr_t lParam, int held) {
  std::deque<Waiting>& waiting = queue().waiting;
  const Message message{window, number, wParam, lParam, ticks(), held};
  if (!waiting.empty() && goesOn(waiting.back(), message)) {
    waiting.back() = {message};
    return;
  }
  if (number == WM_SIZE)
    std::erase_if(waiting,
                  [&](const Message& m) { return m.window == window && m.number == number; });
  waiting.push_back({message});
  queue().wake();
}

void enqueueNotice(WindowId window, int control, Notice notice, intptr_t detail) {
  const intptr_t wParam = (control & 0xFFFF) | notice << 16;
  queue().waiting.push_back(
      {{window, WM_COMMAND, wParam, detail, ticks(), heldNow()}, false, true});
  queue().wake();
}

bool withdrawRelease(WindowId window, int virtualKey) {
  return std::erase_if(queue().waiting, [&](const Message& m) {
    return m.window == window && isRelease(m) && m.wParam == virtualKey;
  });
}

void withdrawMoves(WindowId window) {
  std::erase_if(queue().waiting,
                [&](const Message& m) { return m.window == window && m.number == WM_MOUSEMOVE; });
}

void postMessage(WindowId window, int number, intptr_t wParam, intptr_t lParam) {
  queue().waiting.push_back({{window, number, wParam, lParam, ticks(), heldNow()}});
  queue().wake();
}

void postCommand(WindowId window, int command) {
  queue().waiting.push_back({{window, WM_COMMAND, command, 0, ticks(), heldNow()}, true});
  queue().wake();
}

void postQuit(int exitCode) {
  queue().quitting = true;
  queue().exitCode = exitCode;
}

bool isQuitting() { return queue().quitting; }

void wakeQueue() { queue().wake(); }

void postWhenReadable(int handle, WindowId window, int number) {
  std::erase_if(queue().watches, [&](const Watch& w) { return w.window == window; });
  if (handle < 0) return;
  auto notifier = std::make_unique<QSocketNotifier>(handle, QSocketNotifier::Read);
  QSocketNotifier* const raw = notifier.get();
  QObject::connect(raw, &QSocketNotifier::activated, raw, [raw, window, number] {
    raw->setEnabled(false);  // until the window has read, or it would report without end
    postMessage(window, number);
  });
  queue().watches.push_back({window, number, std::move(notifier)});
}

// ---------------------------------------------------------------- timers

void startTimer(WindowId window, int id, int milliseconds) {
  stopTimer(window, id);
  Queue& q = queue();
  q.timers.push_back({window, id, {}, false});
  q.timers.back().clock.start(milliseconds, &q);
}

void stopTimer(WindowId window, int id) {
  std::erase_if(queue().timers,
                [&](const Timer& t) { return t.window == window && (t.id == id || id < 0); });
}

// ---------------------------------------------------------------- emptying

ModalLoop::ModalLoop() {
  dropGrab();
  ++queue().modalLoops;
  queue().wake();
}
ModalLoop::~ModalLoop() {
  --queue().modalLoops;
  queue().wake();  // for what has waited behind it
}

void listenToToolkit(bool wait) {
  Queue& q = queue();
  ++q.listening;
  QEventLoop loop;
  if (wait) loop.processEvents(QEventLoop::WaitForMoreEvents);
  while (loop.processEvents()) {
  }
  --q.listening;
  q.wake();
}

bool isListening() { return queue().listening > 0; }

bool getMessage(Message& message) {
  for (bool wait = false;; wait = true) {
    showDrawings();
    listenToToolkit(wait);
    // What was deleted "later" goes now: outside of its own loops the toolkit never finds the time.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    serveOpenMenus();
    if (queue().take(message)) return message.number != WM_QUIT;
  }
}

bool messageWaiting() {
  showDrawings();
  listenToToolkit();
  serveOpenMenus();
  return queue().hasMessage();
}

bool takeMessage(Message& message, WindowId window, int first, int last) {
  showDrawings();
  listenToToolkit();
  std::deque<Waiting>& waiting = queue().waiting;
  for (auto m = waiting.begin(); m != waiting.end(); ++m) {
    if (m->window != window || m->number < first || m->number > last || isUncertain(*m)) continue;
    message = *m;
    waiting.erase(m);
    return true;
  }
  return false;
}

bool pressWaiting() {
  return std::ranges::any_of(queue().waiting, [](const Message& m) {
    return m.number == WM_KEYDOWN || m.number == WM_SYSKEYDOWN || m.number == WM_LBUTTONDOWN ||
           m.number == WM_RBUTTONDOWN || m.number == WM_MBUTTONDOWN;
  });
}

// Timers do not count: a short one may be due whenever somebody asks.
bool queueIsEmpty() { return !queue().hasWork(); }
const Message& currentMessage() { return queue().current; }
uint32_t messageTime() { return queue().current.time; }

void dispatchMessage(const Message& message) {
  const WindowPtr window = findWindow(message.window);
  if (!window || handledByFrames(message)) return;
  const Message outer = std::exchange(queue().current, message);
  window->painted = false;
  if (isMouse(message.number)) {
    callProcedure(window, WM_NCHITTEST, 0, message.lParam);
    callProcedure(window, WM_SETCURSOR, 0, message.number);
  }
  if (message.number == WM_SIZE) {
    adoptSize(*window);
  } else {
    callProcedure(window, message.number, message.wParam, message.lParam);
  }
  // A paint that drew nothing is done all the same, or it would come for ever.
  if (message.number == WM_PAINT && !window->painted) validate(message.window);
  for (Watch& watch : queue().watches)
    if (watch.window == message.window && watch.number == message.number)
      watch.notifier->setEnabled(true);
  queue().current = outer;
  showDrawings();
}

intptr_t sendMessage(WindowId id, int number, intptr_t wParam, intptr_t lParam) {
  const WindowPtr window = findWindow(id);
  return window ? callProcedure(window, number, wParam, lParam) : 0;
}

}  // namespace platform
