// Building dialogs and running them.
#include <QApplication>
#include <QCloseEvent>
#include <QDialog>
#include <QEventLoop>
#include <QLabel>
#include <cmath>
#include <map>

#include "platform/desktop.h"
#include "platform/qt/application.h"
#include "platform/qt/control_widgets.h"
#include "platform/qt/pixels.h"
#include "platform/qt/queue.h"
#include "platform/qt/script_state.h"
#include "platform/qt/surface_impl.h"
#include "platform/qt/window.h"

namespace platform {

namespace {

struct FontMeasure {
  int unitWidth, unitHeight;  ///< of a letter, in pixels: 4 and 8 dialog units
  Font font;                  ///< narrow enough for texts that are measured by these
};

FontMeasure measureOf(DialogFont font) {
  if (font == DialogFont::System)
    return {scaledToDesktop(8), scaledToDesktop(16), {.height = scaledToDesktop(14)}};
  return {scaledToDesktop(6), scaledToDesktop(13), {.height = scaledToDesktop(13)}};
}

Rect toPixels(const Rect& units, DialogFont font) {
  const FontMeasure m = measureOf(font);
  const int x = int(std::lround(units.left * m.unitWidth / 4.0));
  const int y = int(std::lround(units.top * m.unitHeight / 8.0));
  return {x, y, x + int(std::lround(units.width() * m.unitWidth / 4.0)),
          y + int(std::lround(units.height() * m.unitHeight / 8.0))};
}

/// Escape and the close button are for the dialog's procedure to hear of.
class DialogShell : public QDialog {
 public:
  DialogShell(QWidget* owner, WindowId window) : QDialog(owner), window_(window) {}
  void reject() override { enqueue(window_, WM_CLOSE); }

 protected:
  void closeEvent(QCloseEvent* event) override {
    event->ignore();
    enqueue(window_, WM_CLOSE);
  }

 private:
  WindowId window_;
};

std::map<WindowId, intptr_t> results;  ///< of dialogs that have ended

void makeControls(Window& window, const DialogSpec& spec) {
  QWidget* previous = nullptr;
  std::vector<QLabel*> labels;  // before the next field
  for (Control control : spec.controls) {
    control.place = toPixels(control.place, spec.font);
    QWidget* widget = makeControl(window, window.outer, control);
    if (control.kind == ControlKind::Static) {
      if (auto* label = qobject_cast<QLabel*>(widget)) {
        label->setBuddy(label);  // without one it would show its '&'
        labels.push_back(label);
      }
      continue;
    }
    // The letter of a label leads to what follows it. A field may have several, one at a time.
    if (widget->focusPolicy() != Qt::NoFocus)
      for (QLabel* label : std::exchange(labels, {})) label->setBuddy(widget);
    if (previous) QWidget::setTabOrder(previous, widget);
    previous = widget;
  }
  groupRadioButtons(window);
}

/// An empty list opens after its notice has filled it.
WindowProc openingFilledLists(WindowProc procedure) {
  return [procedure = std::move(procedure)](WindowId dialog, int message, intptr_t wParam,
                                            intptr_t lParam) -> intptr_t {
    const bool opens = message == WM_COMMAND && noticeOf(wParam) == kListOpened;
    const bool wasEmpty = opens && entryCount(dialog, controlOf(wParam)) == 0;
    const intptr_t result = procedure ? procedure(dialog, message, wParam, lParam) : 0;
    const WindowPtr window = wasEmpty ? findWindow(dialog) : nullptr;
    if (!window || entryCount(dialog, controlOf(wParam)) == 0) return result;
    for (const ControlItem& item : window->controls)
      if (item.control.id == controlOf(wParam))
        if (auto* combo = dynamic_cast<ComboBox*>(item.widget.data())) combo->openFilled();
    return result;
  };
}

WindowPtr build(WindowId owner, const DialogSpec& spec, WindowProc procedure) {
  const WindowPtr ownerWindow = findWindow(owner);
  const WindowPtr window =
      addWindow(WindowKind::Dialog, owner,
                {.className = "dialog", .procedure = openingFilledLists(std::move(procedure))});
  QWidget* over = ownerWindow ? ownerWindow->outer->window() : nullptr;
  auto* shell = new DialogShell(over, window->id);
  window->outer = shell;
  shell->setWindowTitle(fromText(spec.title));
  shell->setFont(widgetFont(measureOf(spec.font).font));
  const QRect place = toWidget(toPixels(spec.place, spec.font));
  shell->setFixedSize(place.size());
  makeControls(*window, spec);
  const QRect screen = toWidget(screenRect());
  const QPoint middle = screen.center() - shell->rect().center();
  shell->move(spec.centred ? middle : place.topLeft());
  return window;
}

/// Without a choice of the procedure's own, the first tab stop has the focus.
void begin(const WindowPtr& window, intptr_t parameter) {
  callProcedure(window, WM_INITDIALOG, 0, parameter);
  if (!isWindow(window->id)) return;
  if (!window->outer->focusWidget())
    for (const ControlItem& item : window->controls)
      if (item.control.style & kTabStop && item.widget->isEnabled()) {
        focusControl(window->id, item.control.id);
        break;
      }
  window->outer->show();
}

}  // namespace

int horizontalUnit(DialogFont font) { return measureOf(font).unitWidth; }
int verticalUnit(DialogFont font) { return measureOf(font).unitHeight; }
int captionHeight() { return scaledToDesktop(19); }

intptr_t runDialog(WindowId owner, const DialogSpec& spec, WindowProc procedure,
                   intptr_t parameter) {
  const QPointer<QWidget> focus = QApplication::focusWidget();
  const WindowPtr window = build(owner, spec, std::move(procedure));
  const WindowId id = window->id;
  window->outer->setWindowModality(Qt::ApplicationModal);
  const ModalLoop modal;
  begin(window, parameter);
  script::driveDialog(id, spec.title);
  if (!hasDisplay() && !script::isRunning()) enqueue(id, WM_CLOSE);
  QEventLoop loop;
  while (isWindow(id)) {
    showDrawings();
    loop.processEvents(QEventLoop::WaitForMoreEvents);
  }
  if (focus && QApplication::activeModalWidget() == nullptr) focus->activateWindow();
  const intptr_t result = results[id];
  results.erase(id);
  return result;
}

void endDialog(WindowId dialog, intptr_t result) {
  if (!isWindow(dialog)) return;
  results[dialog] = result;
  destroyWindow(dialog);
}

WindowId openDialog(WindowId owner, const DialogSpec& spec, WindowProc procedure,
                    intptr_t parameter) {
  const WindowPtr window = build(owner, spec, std::move(procedure));
  // Where there is nothing to press, the keys go on to whoever had them.
  const bool canBeUsed = std::ranges::any_of(
      spec.controls, [](const Control& control) { return (control.style & kTabStop) != 0; });
  window->outer->setAttribute(Qt::WA_ShowWithoutActivating, !canBeUsed);
  // A Wayland desktop gives them to every new window but to those of a window.
  if (!canBeUsed && QGuiApplication::platformName() == "wayland")
    window->outer->setWindowFlags(Qt::ToolTip);
  begin(window, parameter);
  return window->id;
}

}  // namespace platform
