/*
 * Turns what Qt tells these widgets into notices for the Report each one was built with. Typing,
 * choosing and opening or closing a list are passed on at once. Leaving a field by the mouse is
 * not: that notice waits in a list shared by all fields until tellDelayedLeaves empties it.
 * ThreeStateBox takes no Report and only translates its state to numbers and back.
 */
#include "platform/qt/control_widgets.h"

#include <QApplication>
#include <QFocusEvent>
#include <QVBoxLayout>
#include <vector>

#include "platform/qt/window.h"

namespace platform {

namespace {

// The entries hold a copy of the report and the taker's id, never a pointer to the field.
std::vector<std::function<void()>> delayedLeaves;

/// Fields show nothing as "-". A click into such a one selects it, so that typing takes its place.
class NothingSelector : public QObject {
 public:
  using QObject::QObject;

  bool eventFilter(QObject* watched, QEvent* event) override {
    // The filter runs before the field handles the event, so a selection made on the press would
    // be lost when the press sets the cursor.
    if (event->type() != QEvent::MouseButtonRelease) return false;
    auto* field = static_cast<QLineEdit*>(watched);
    if (field->text() == "-") field->selectAll();
    return false;
  }
};

}  // namespace

// ---------------------------------------------------------------- three states

ThreeStateBox::ThreeStateBox(QWidget* parent) : QCheckBox(parent) { setTristate(); }

// Not the toolkit's own numbers: Qt counts checked as 2 and partially checked as 1, here they are
// 1 and 2.
int ThreeStateBox::state() const {
  return checkState() == Qt::Unchecked ? 0 : checkState() == Qt::Checked ? 1 : 2;
}

void ThreeStateBox::setState(int state) {
  setCheckState(state == 0 ? Qt::Unchecked : state == 1 ? Qt::Checked : Qt::PartiallyChecked);
}

// ---------------------------------------------------------------- edit fields

EditField::EditField(QWidget* parent, Report report)
    : QLineEdit(parent), report_(std::move(report)) {
  // textEdited comes from a person's typing only; setText does not send it.
  connect(this, &QLineEdit::textEdited, this, [this] { report_(kEdited, 0); });
  installEventFilter(new NothingSelector(this));
}

void EditField::focusOutEvent(QFocusEvent* event) {
  QLineEdit::focusOutEvent(event);
  if (event->reason() == Qt::PopupFocusReason) return;  // its own menu, or a list
  if (event->reason() != Qt::MouseFocusReason) {
    report_(kLeft, 0);
    return;
  }
  // The focus has already moved when this event arrives, so this is the control that took it.
  const int taker = controlIdOf(QApplication::focusWidget());
  delayedLeaves.push_back([report = report_, taker] { report(kLeft, taker); });
  // With no button down there is no release to wait for.
  if (QApplication::mouseButtons() == Qt::NoButton) tellDelayedLeaves();
}

void tellDelayedLeaves() {
  // The list is emptied before the first call, so a leave added by one of the reports does not
  // disturb the loop.
  for (const auto& tell : std::exchange(delayedLeaves, {})) tell();
}

// ---------------------------------------------------------------- combo boxes

ComboBox::ComboBox(QWidget* parent, bool editable, Report report)
    : QComboBox(parent), report_(std::move(report)) {
  setEditable(editable);
  setInsertPolicy(NoInsert);
  if (editable) {
    setCompleter(nullptr);  // it would finish what a person types
    lineEdit()->installEventFilter(new NothingSelector(this));
    connect(this, &QComboBox::editTextChanged, this, [this] {
      // The text also changes when an entry is set; only typing leaves the field modified.
      if (lineEdit()->isModified()) report_(kEdited, 0);
    });
  }
  connect(this, &QComboBox::activated, this, [this] { report_(kChosen, 0); });
}

void ComboBox::showPopup() {
  report_(kListOpened, 0);
  if (count() > 0) openFilled();
}

void ComboBox::openFilled() {
  open_ = true;
  QComboBox::showPopup();
}

void ComboBox::hidePopup() {
  QComboBox::hidePopup();
  // The toolkit may hide a list that is not open; the flag gives one closing notice for each
  // opening.
  if (std::exchange(open_, false)) report_(kListClosed, 0);
}

SimpleCombo::SimpleCombo(QWidget* parent, Report report) : QWidget(parent) {
  edit = new EditField(this, [report](Notice notice, intptr_t detail) {
    if (notice == kEdited) report(notice, detail);
  });
  list = new QListWidget(this);
  list->setFocusPolicy(Qt::ClickFocus);  // the field's keys move in it
  auto* column = new QVBoxLayout(this);
  column->setContentsMargins(0, 0, 0, 0);
  column->setSpacing(0);
  column->addWidget(edit);
  column->addWidget(list);
  setFocusProxy(edit);
  edit->installEventFilter(this);
  // An entry is current as soon as the list has the focus, but only a selected one is chosen.
  connect(list, &QListWidget::itemSelectionChanged, this, [this, report] {
    const QList<QListWidgetItem*> chosen = list->selectedItems();
    if (chosen.isEmpty()) return;
    edit->setText(chosen.first()->text());
    report(kChosen, 0);
  });
  connect(edit, &QLineEdit::returnPressed, this, [this] {
    // The case is ignored: "oak" finds "Oak". Selecting it runs the handler above, which reports
    // the choice.
    const QList<QListWidgetItem*> named = list->findItems(edit->text(), Qt::MatchFixedString);
    if (!named.isEmpty()) list->setCurrentItem(named.first());
  });
  connect(list, &QListWidget::itemDoubleClicked, this, [report] { report(kDoubleClicked, 0); });
}

bool SimpleCombo::eventFilter(QObject* watched, QEvent* event) {
  if (event->type() != QEvent::KeyPress) return QWidget::eventFilter(watched, event);
  switch (static_cast<QKeyEvent*>(event)->key()) {
    case Qt::Key_Up:
    case Qt::Key_Down:
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
      // The list moves its selection while the focus stays in the field.
      QApplication::sendEvent(list, event);
      return true;
    default:
      return false;
  }
}

}  // namespace platform
