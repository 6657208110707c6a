/*
 * Plays the person in front of the program: it answers boxes, menus and choosers from queues
 * filled in advance, and sends key and mouse events to the toolkit's windows. Planned answers are
 * taken in the order they were given, and what was shown or went wrong is recorded beside them.
 * Dialogs are worked through by a Driver on a timer, one step at a turn. A dialog is driven only
 * after begin(), and begin() and end() both drop all that was queued and recorded. settle()
 * delivers the messages that the input has led to.
 */
#include "platform/script.h"

#include <QAbstractButton>
#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMouseEvent>
#include <QScrollBar>
#include <QTimer>
#include <QWindow>
#include <deque>

#include "platform/qt/application.h"
#include "platform/qt/control_widgets.h"
#include "platform/qt/keyboard.h"
#include "platform/qt/pixels.h"
#include "platform/qt/queue.h"
#include "platform/qt/script_state.h"
#include "platform/qt/window.h"

namespace platform::script {

namespace {

// The queues hold what the caller has planned; the vectors hold what it may read afterwards.
struct State {
  bool running = false;
  std::deque<Answer> answers;
  std::deque<std::string> dialogSteps;
  std::deque<FileAnswer> fileAnswers;
  std::deque<Colour> colours;
  std::deque<int> choices;
  std::vector<ShownBox> boxes;
  // `seen` collects the texts read by "see" steps, `dialogs` the titles in order of appearance,
  // `faults` the steps that could not be done.
  std::vector<std::string> seen, dialogs, faults;
};

State& state() {
  static State state;
  return state;
}

template <class T>
std::optional<T> takeFirst(std::deque<T>& queue) {
  // An empty queue is no error: the callers use a default of their own or pass the absence on.
  if (queue.empty()) return {};
  const T first = queue.front();
  queue.pop_front();
  return first;
}

Qt::KeyboardModifiers toolkitModifiers(int modifiers) {
  Qt::KeyboardModifiers result;
  result.setFlag(Qt::ShiftModifier, modifiers & kShift);
  result.setFlag(Qt::ControlModifier, modifiers & kCtrl);
  result.setFlag(Qt::AltModifier, modifiers & kAlt);
  return result;
}

/// Events go where the desktop would send them, so that all that stands in between takes part.
void send(QWidget* to, QEvent& event) {
  // A widget whose native window has not been created has no handle, and the event is dropped.
  if (QWindow* window = to->window()->windowHandle()) QCoreApplication::sendEvent(window, &event);
}

void sendKey(QWidget* to, QEvent::Type type, int virtualKey, int modifiers, bool repeats = false) {
  bool onPad = false;
  const int key = toolkitKeyOf(virtualKey, onPad);
  Qt::KeyboardModifiers held = toolkitModifiers(modifiers);
  held.setFlag(Qt::KeypadModifier, onPad);
  // Only Shift changes the character; with Ctrl or Alt the key carries the same text as without. 0
  // stands for a key without a character and gives an empty text.
  const int character =
      modifiers & kShift ? shiftedCharacterOf(virtualKey) : characterOf(virtualKey);
  const QString text = character ? QString(QChar(character)) : QString();
  QKeyEvent event(type, key, held, text, repeats);
  send(to, event);
}

void sendMouse(QWidget* to, QEvent::Type type, QPointF at, Qt::MouseButton button,
               Qt::MouseButtons held, int modifiers) {
  // The event is sent to the window, so its position is in the window's coordinates; the toolkit
  // finds the widget under that point.
  const QPointF inWindow = to->mapTo(to->window(), at);
  QMouseEvent event(type, inWindow, inWindow, to->mapToGlobal(at), button, held,
                    toolkitModifiers(modifiers));
  send(to, event);
}

void clickWidget(QWidget* widget) {
  constexpr int kOnTheMark = 8;  // of a check box, whose text may be short
  const QPoint at(kOnTheMark, widget->height() / 2);
  sendMouse(widget, QEvent::MouseButtonPress, at, Qt::LeftButton, Qt::LeftButton, kNone);
  sendMouse(widget, QEvent::MouseButtonRelease, at, Qt::LeftButton, Qt::NoButton, kNone);
}

// ---------------------------------------------------------------- driving dialogs

struct Step {
  std::string verb, text;
  int id = 0;
};

/// "set 57012 12\,5, click 31340"
std::deque<Step> parse(const std::string& plan) {
  std::deque<Step> steps;
  std::string part;
  // Makes a step of the part collected so far. From "set 57012 12,5" come the verb "set", the id
  // 57012, of which stoi uses 5 characters, and the text "12,5" that follows the next blank.
  auto finish = [&] {
    const size_t from = part.find_first_not_of(' ');
    // A part with nothing but blanks is no step, so an empty plan gives an empty list.
    if (from == std::string::npos) return;
    const size_t verbEnd = std::min(part.find(' ', from), part.size());
    Step step{part.substr(from, verbEnd - from), ""};
    std::string rest = part.substr(std::min(verbEnd + 1, part.size()));
    // A key step names no control, and all that follows the verb is its text.
    if (step.verb != "key") {
      size_t used = 0;
      // Throws when no number follows, so every verb but "key" needs an id.
      step.id = std::stoi(rest, &used);
      rest = rest.substr(std::min(used + 1, rest.size()));
    }
    step.text = rest;
    steps.push_back(step);
    part.clear();
  };
  for (size_t i = 0; i < plan.size(); ++i) {
    // A backslash takes the next character as it stands, so a text can hold commas and
    // backslashes. At the very end of the plan it stands for itself.
    if (plan[i] == '\\' && i + 1 < plan.size()) {
      part += plan[++i];
    } else if (plan[i] == ',') {
      finish();
    } else {
      part += plan[i];
    }
  }
  // No comma follows the last step.
  finish();
  return steps;
}

void type(QLineEdit* field, const std::string& text) {
  // With everything selected, the first character replaces the old text. An empty text has no such
  // character, so a Backspace clears the field instead.
  field->selectAll();
  if (text.empty()) {
    QKeyEvent erase(QEvent::KeyPress, Qt::Key_Backspace, {});
    QCoreApplication::sendEvent(field, &erase);
  }
  for (const QChar c : fromText(text)) {
    QKeyEvent key(QEvent::KeyPress, 0, {}, QString(c));
    QCoreApplication::sendEvent(field, &key);
  }
}

bool choose(QWidget* widget, int entry) {
  if (auto* combo = dynamic_cast<ComboBox*>(widget)) {
    if (entry < 0 || entry >= combo->count()) return false;
    combo->setCurrentIndex(entry);
    // setCurrentIndex() does not emit this signal, which the toolkit keeps for a choice made by a
    // person.
    emit combo->activated(entry);
    return true;
  }
  auto* simple = dynamic_cast<SimpleCombo*>(widget);
  auto* list = simple ? simple->list : dynamic_cast<QListWidget*>(widget);
  if (!list || entry < 0 || entry >= list->count()) return false;
  // In a list with multiple selection the entry joins those already chosen; elsewhere it replaces
  // them.
  list->setCurrentRow(entry, list->selectionMode() == QListWidget::MultiSelection
                                 ? QItemSelectionModel::Select
                                 : QItemSelectionModel::ClearAndSelect);
  return true;
}

bool set(WindowId dialog, QWidget* widget, const Step& step) {
  auto* field = dynamic_cast<QLineEdit*>(widget);
  // A combo box that cannot be edited has no line edit. `field` is then null, and the text is
  // looked up among the entries at the end.
  if (auto* combo = dynamic_cast<QComboBox*>(widget)) field = combo->lineEdit();
  if (auto* simple = dynamic_cast<SimpleCombo*>(widget)) field = simple->edit;
  if (field) {
    if (field->isReadOnly()) return false;
    focusControl(dialog, step.id);
    type(field, step.text);
    return true;
  }
  if (auto* button = dynamic_cast<QAbstractButton*>(widget)) {
    const int wanted = std::atoi(step.text.c_str());
    // Each click may lead to the next state, so up to three are tried, enough to go round a box
    // with three states. A button that never gets to the wanted state counts as a fault.
    for (int i = 0; i < 3 && checkState(dialog, step.id) != wanted; ++i) button->click();
    return checkState(dialog, step.id) == wanted;
  }
  return choose(widget, findEntry(dialog, step.id, step.text));
}

// Does one step and returns false when it cannot be done, which next() records as a fault. The
// dialog must still exist: next() has dropped those that do not.
bool perform(WindowId dialog, const Step& step) {
  const WindowPtr window = findWindow(dialog);
  if (step.verb == "key") {
    // Any name other than these three means Escape.
    const int key = step.text == "Enter" ? VK_RETURN
                    : step.text == "Tab" ? VK_TAB
                    : step.text == "F1"  ? VK_F1
                                         : VK_ESCAPE;
    sendKey(window->outer, QEvent::KeyPress, key, kNone);
    sendKey(window->outer, QEvent::KeyRelease, key, kNone);
    return true;
  }
  QWidget* widget = nullptr;
  for (const ControlItem& item : window->controls)
    if (item.control.id == step.id) widget = item.widget;
  if (!widget) return false;
  if (step.verb == "see") {
    state().seen.push_back(controlText(dialog, step.id));
    return true;
  }
  // A disabled or hidden control can be read by "see" above, but not acted on, as it is for a
  // person.
  if (!widget->isEnabled() || !widget->isVisible()) return false;
  if (step.verb == "click") {
    clickWidget(widget);
  } else if (step.verb == "focus") {
    focusControl(dialog, step.id);
  } else if (step.verb == "scroll") {
    auto* bar = dynamic_cast<QScrollBar*>(widget);
    if (bar) bar->setValue(std::atoi(step.text.c_str()));
    return bar != nullptr;
  } else if (step.verb == "choose") {
    // Plans count entries from 1 and choose() from 0. A missing number reads as 0, becomes -1 and
    // is refused.
    return choose(widget, std::atoi(step.text.c_str()) - 1);
  } else if (step.verb == "set") {
    return set(dialog, widget, step);
  } else {
    return false;
  }
  return true;
}

/// Takes one step after another, each when all that came of the last one is done. A dialog that
/// opens meanwhile goes first.
class Driver : public QObject {
 public:
  void add(WindowId dialog, std::deque<Step> steps) {
    open_.push_back({dialog, std::move(steps)});
    // While the clock runs it is already connected; connecting it once more would call next()
    // twice for each tick.
    if (!clock_.isActive()) {
      clock_.callOnTimeout(this, [this] { next(); });
      clock_.start(1);  // none at all would keep the toolkit busy for ever
    }
  }

 private:
  // `waited` counts the turns spent without the focus, `leaving` the turns since the steps ran
  // out.
  struct Open {
    WindowId dialog;
    std::deque<Step> steps;
    int waited = 0;
    int leaving = 0;
  };

  // One turn of the clock does one thing at most: ask for the focus, take a step, or leave the
  // dialog. The dialog opened last is at the back of `open_`, and those before it wait until it is
  // gone.
  void next() {
    while (!open_.empty() && !isWindow(open_.back().dialog)) open_.pop_back();
    if (open_.empty()) {
      clock_.stop();
      clock_.disconnect(this);
      return;
    }
    // What came of the last step may still be at work, and only looking for keys.
    if (isListening() || !queueIsEmpty()) return;
    Open& top = open_.back();
    // A person begins when the dialog has the focus. Some desktops never give it.
    constexpr int kPatience = 100;
    QWidget* shell = findWindow(top.dialog)->outer;
    // The first 99 turns without the focus only ask for it; from the 100th on the steps are taken
    // regardless.
    if (!shell->isActiveWindow() && ++top.waited < kPatience) return shell->activateWindow();
    if (!top.steps.empty()) {
      // Copied and taken off before it is performed: a step can open another dialog, whose add()
      // may move the elements of `open_` and leave `top` dangling. Nothing below perform() may use
      // `top`.
      const Step step = top.steps.front();
      top.steps.pop_front();
      if (!perform(top.dialog, step))
        state().faults.push_back(step.verb + " " + std::to_string(step.id) + " " + step.text);
      return;
    }
    // The dialog is asked to close first. If it still stands at a later turn with the queue empty,
    // that is recorded and it is ended with 0.
    if (top.leaving++ == 0) {
      enqueue(top.dialog, WM_CLOSE);
      return;
    }
    state().faults.push_back("the dialog did not close");
    endDialog(top.dialog, 0);
  }

  std::vector<Open> open_;
  QTimer clock_;
};

}  // namespace

// ---------------------------------------------------------------- for the layer

bool isRunning() { return state().running; }

// With no answer planned, the two that begin with No give No, the two that begin with Yes give
// Yes, and the others Ok. The box is recorded with the answer it got, planned or not.
Answer answerBox(Icon icon, Buttons buttons, const std::string& caption, const std::string& text) {
  const Answer enter = buttons == Buttons::NoYes || buttons == Buttons::NoYesCancel   ? Answer::No
                       : buttons == Buttons::YesNo || buttons == Buttons::YesNoCancel ? Answer::Yes
                                                                                      : Answer::Ok;
  const Answer answer = takeFirst(state().answers).value_or(enter);
  state().boxes.push_back({icon, buttons, caption, text, answer});
  return answer;
}

int takeMenuChoice() { return takeFirst(state().choices).value_or(0); }
std::optional<FileAnswer> takeFiles() { return takeFirst(state().fileAnswers); }
std::optional<Colour> takeColour() { return takeFirst(state().colours); }

void driveDialog(WindowId dialog, const std::string& title) {
  if (!state().running || !isWindow(dialog)) return;
  // One driver serves all dialogs, so that nested ones stand on a single stack. It is never
  // deleted.
  static auto* driver = new Driver;
  state().dialogs.push_back(title);
  // Each dialog uses up one plan. Without one it has no steps and is closed as soon as its turn
  // comes.
  driver->add(dialog, parse(takeFirst(state().dialogSteps).value_or("")));
}

// ---------------------------------------------------------------- script.h

void begin() {
  state() = {};
  state().running = true;
}
void end() { state() = {}; }

void answer(Answer answer) { state().answers.push_back(answer); }
// A reference to the live record: it grows while the script runs, and begin() and end() empty it.
const std::vector<ShownBox>& boxes() { return state().boxes; }
void dialog(std::string steps) { state().dialogSteps.push_back(std::move(steps)); }
const std::vector<std::string>& seen() { return state().seen; }
const std::vector<std::string>& dialogs() { return state().dialogs; }
const std::vector<std::string>& faults() { return state().faults; }
void files(std::vector<std::string> names, int type) {
  state().fileAnswers.push_back({std::move(names), type});
}
void colour(Colour colour) { state().colours.push_back(colour); }
void menuChoice(int id) { state().choices.push_back(id); }

// ---------------------------------------------------------------- input

namespace {

// Input goes to the canvas where there is one, else to the window itself. Null when the window is
// gone, and the callers then send nothing.
QWidget* target(WindowId id) {
  const WindowPtr window = findWindow(id);
  return window ? (window->canvas ? window->canvas : window->outer).data() : nullptr;
}

QWidget* keyTarget(WindowId id) {
  QWidget* widget = target(id);
  // Keys sent to a window end up at its focus widget, so this one must have the focus first. The
  // toolkit is given the chance to report the activation before the focus is set.
  if (widget && !widget->hasFocus()) {
    widget->window()->activateWindow();
    listenToToolkit();
    setFocus(id);
  }
  return widget;
}

// Indexed by the value of Button, so the order must follow its enumerators.
constexpr Qt::MouseButton kButtons[] = {Qt::LeftButton, Qt::MiddleButton, Qt::RightButton};

void button(WindowId id, QEvent::Type type, Point at, Button which, int modifiers) {
  const Qt::MouseButton pressed = kButtons[int(which)];
  // The held buttons are those after the event, so a release reports none.
  const bool comesUp = type == QEvent::MouseButtonRelease;
  if (QWidget* widget = target(id))
    sendMouse(widget, type, toWidgetExactly(at), pressed, comesUp ? Qt::NoButton : pressed,
              modifiers);
}

}  // namespace

void pressKey(WindowId window, int virtualKey, int modifiers) {
  QWidget* widget = keyTarget(window);
  if (!widget) return;
  sendKey(widget, QEvent::KeyPress, virtualKey, modifiers);
  sendKey(widget, QEvent::KeyRelease, virtualKey, modifiers);
}

void holdKey(WindowId window, int virtualKey, int repeats) {
  QWidget* widget = keyTarget(window);
  // Two repeats make three presses, of which the second and third are marked as repeated. The key
  // stays down until releaseKey().
  for (int i = 0; widget && i <= repeats; ++i)
    sendKey(widget, QEvent::KeyPress, virtualKey, kNone, i > 0);
}

void releaseKey(WindowId window, int virtualKey) {
  if (QWidget* widget = keyTarget(window)) sendKey(widget, QEvent::KeyRelease, virtualKey, kNone);
}

void moveMouse(WindowId window, Point to, int modifiers) {
  if (QWidget* widget = target(window))
    sendMouse(widget, QEvent::MouseMove, toWidgetExactly(to), Qt::NoButton, Qt::NoButton,
              modifiers);
}

void pressButton(WindowId window, Point at, Button which, int modifiers) {
  button(window, QEvent::MouseButtonPress, at, which, modifiers);
}
void releaseButton(WindowId window, Point at, Button which, int modifiers) {
  button(window, QEvent::MouseButtonRelease, at, which, modifiers);
}
void click(WindowId window, Point at, Button which, int modifiers) {
  pressButton(window, at, which, modifiers);
  releaseButton(window, at, which, modifiers);
}
void doubleClick(WindowId window, Point at, Button which, int modifiers) {
  click(window, at, which, modifiers);
  // The toolkit reports the second press of a double click as an event of its own kind, in place
  // of a plain press.
  button(window, QEvent::MouseButtonDblClick, at, which, modifiers);
  releaseButton(window, at, which, modifiers);
}

void settle() {
  // Messages that come of other messages are delivered too. getMessage() is asked only when one is
  // waiting, and false from it also ends the loop.
  Message message;
  while (messageWaiting() && getMessage(message)) dispatchMessage(message);
}

}  // namespace platform::script
