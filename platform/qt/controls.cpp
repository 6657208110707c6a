// Reading and changing controls by their ids.
#include <QAbstractButton>
#include <QButtonGroup>
#include <QGroupBox>
#include <QLabel>
#include <QPlainTextEdit>
#include <QScrollBar>

#include "platform/qt/application.h"
#include "platform/qt/control_widgets.h"
#include "platform/qt/pixels.h"
#include "platform/qt/surface_impl.h"
#include "platform/qt/window.h"

namespace platform {

// ---------------------------------------------------------------- finding

namespace {

// The result points into the window's own controls, so use it at once and do not keep it. An item
// whose widget is gone counts as missing.
const ControlItem* itemOf(WindowId dialog, int id) {
  if (const WindowPtr window = findWindow(dialog))
    for (const ControlItem& item : window->controls)
      if (item.control.id == id && item.widget) return &item;
  return nullptr;
}

template <class Widget = QWidget>
Widget* widgetOf(WindowId dialog, int id) {
  // Null stands for a missing control and for one of another type alike, so callers need a single
  // test.
  const ControlItem* item = itemOf(dialog, id);
  return item ? dynamic_cast<Widget*>(item->widget.data()) : nullptr;
}

/// What a person typed into the field counts as chosen when it is an entry.
int selectedIn(const QComboBox& combo) {
  // With entries "Pass" and "Double" and the first one current, typing "double" gives 1, as case
  // is ignored, and typing "trip" gives -1.
  const int chosen = combo.currentIndex();
  if (!combo.isEditable() || combo.itemText(chosen) == combo.currentText()) return chosen;
  return combo.findText(combo.currentText(), Qt::MatchFixedString);
}

/// The entries of a list box or combo box of any kind, with the part that shows the selection.
struct Entries {
  QListWidget* list = nullptr;
  ComboBox* combo = nullptr;
  QLineEdit* field = nullptr;  ///< shows the selection too
  bool sorted = false;

  // Test this before any other method: with neither part set, model() would follow a null pointer.
  explicit operator bool() const { return list || combo; }
  QAbstractItemModel* model() const { return combo ? combo->model() : list->model(); }
  int count() const { return model()->rowCount(); }
  QVariant at(int entry, int role) const { return model()->index(entry, 0).data(role); }
  int selected() const {
    if (combo) return selectedIn(*combo);
    // A list may have several selected entries; this gives one of them.
    const QList<QListWidgetItem*> items = list->selectedItems();
    return items.isEmpty() ? -1 : list->row(items.first());
  }
};

// Puts a SimpleCombo, a ComboBox and a plain list into one form, so that the functions below need
// not tell them apart. Any other widget gives an empty result, which tests as false. Combo boxes
// and lists have different style bits for sorting.
Entries entriesOf(WindowId dialog, int id) {
  const ControlItem* item = itemOf(dialog, id);
  if (!item) return {};
  QWidget* widget = item->widget;
  const unsigned style = item->control.style;
  if (auto* simple = dynamic_cast<SimpleCombo*>(widget))
    return {simple->list, nullptr, simple->edit, (style & kSortedCombo) != 0};
  if (auto* combo = dynamic_cast<ComboBox*>(widget))
    return {nullptr, combo, nullptr, (style & kSortedCombo) != 0};
  return {dynamic_cast<QListWidget*>(widget), nullptr, nullptr, (style & kSortedList) != 0};
}

}  // namespace

bool hasControl(WindowId dialog, int id) { return itemOf(dialog, id) != nullptr; }

WindowId controlWindow(WindowId dialog, int id) {
  const QWidget* canvas = widgetOf(dialog, id);
  const WindowPtr window = canvas ? windowAround(canvas) : nullptr;
  // A control that lies directly in the dialog leads back to the dialog itself, and so has no
  // window of its own to return.
  return window && window->id != dialog ? window->id : nullptr;
}

void moveControl(WindowId window, int id, const Rect& pixels) {
  if (QWidget* widget = widgetOf(window, id)) widget->setGeometry(toWidget(pixels));
}

// ---------------------------------------------------------------- texts and states

std::string controlText(WindowId dialog, int id) {
  QWidget* widget = widgetOf(dialog, id);
  if (auto* edit = dynamic_cast<QLineEdit*>(widget)) return toText(edit->text());
  if (auto* text = dynamic_cast<QPlainTextEdit*>(widget)) return toText(text->toPlainText());
  if (auto* combo = dynamic_cast<QComboBox*>(widget)) return toText(combo->currentText());
  if (auto* simple = dynamic_cast<SimpleCombo*>(widget)) return toText(simple->edit->text());
  if (auto* label = dynamic_cast<QLabel*>(widget)) return toText(label->text());
  if (auto* button = dynamic_cast<QAbstractButton*>(widget)) return toText(button->text());
  if (auto* frame = dynamic_cast<QGroupBox*>(widget)) return toText(frame->title());
  // What is left is a plain list, whose text is its selected entry; for other widgets, or with
  // nothing selected, the text is empty.
  const int entry = selectedEntry(dialog, id);
  return entry < 0 ? "" : entryText(dialog, id, entry);
}

bool isControlTypedIn(WindowId dialog, int id) {
  const auto* edit = dynamic_cast<const QLineEdit*>(widgetOf(dialog, id));
  // Setting the text clears the modified mark, so this is true only for typing since the last
  // setControlText. Combo boxes of both kinds give false, as they are not line edits themselves.
  return edit && edit->isModified();
}

void setControlText(WindowId dialog, int id, std::string_view given) {
  QWidget* widget = widgetOf(dialog, id);
  if (!widget) return;
  // Keeps the change from coming back as a notice, as if a person had made it. The field inside a
  // SimpleCombo is not blocked by this, but setText sends no textEdited, so it stays quiet too.
  const QSignalBlocker quiet(widget);
  const QString text = fromText(given);
  if (auto* edit = dynamic_cast<QLineEdit*>(widget)) edit->setText(text);
  if (auto* lines = dynamic_cast<QPlainTextEdit*>(widget)) lines->setPlainText(text);
  // A combo box that cannot be edited keeps its entry; use selectEntry for those.
  if (auto* combo = dynamic_cast<QComboBox*>(widget); combo && combo->isEditable())
    combo->setEditText(text);
  if (auto* simple = dynamic_cast<SimpleCombo*>(widget)) simple->edit->setText(text);
  if (auto* label = dynamic_cast<QLabel*>(widget)) label->setText(text);
  if (auto* button = dynamic_cast<QAbstractButton*>(widget)) button->setText(text);
  if (auto* frame = dynamic_cast<QGroupBox*>(widget)) frame->setTitle(text);
  widget->update();
}

void enableControl(WindowId dialog, int id, bool enabled) {
  if (QWidget* widget = widgetOf(dialog, id)) widget->setEnabled(enabled);
}

bool isControlEnabled(WindowId dialog, int id) {
  const QWidget* widget = widgetOf(dialog, id);
  return widget && widget->isEnabled();
}

void showControl(WindowId dialog, int id, bool shown) {
  if (QWidget* widget = widgetOf(dialog, id)) widget->setVisible(shown);
}

void focusControl(WindowId dialog, int id) {
  QWidget* widget = widgetOf(dialog, id);
  if (!widget) return;
  // As this is not the mouse's reason, an edit field that loses the focus here reports it at once
  // and not through the delayed list.
  widget->setFocus(Qt::OtherFocusReason);
  auto* edit = dynamic_cast<QLineEdit*>(widget);
  // lineEdit() is null for a combo box that cannot be edited, and then nothing is selected.
  if (auto* combo = dynamic_cast<QComboBox*>(widget)) edit = combo->lineEdit();
  if (auto* simple = dynamic_cast<SimpleCombo*>(widget)) edit = simple->edit;
  if (edit) edit->selectAll();
}

void setControlFont(WindowId dialog, int id, const Font& font) {
  if (QWidget* widget = widgetOf(dialog, id)) widget->setFont(widgetFont(font));
}

int checkState(WindowId dialog, int id) {
  // Must come first, since a ThreeStateBox is an abstract button too and would lose its state 2
  // below. Other buttons give 0 or 1, and a missing control gives 0.
  if (const auto* box = widgetOf<ThreeStateBox>(dialog, id)) return box->state();
  const auto* button = widgetOf<QAbstractButton>(dialog, id);
  return button && button->isChecked();
}

void setCheckState(WindowId dialog, int id, int state) {
  if (auto* box = widgetOf<ThreeStateBox>(dialog, id)) return box->setState(state);
  auto* button = widgetOf<QAbstractButton>(dialog, id);
  // Plain push buttons have no state to set.
  if (!button || !button->isCheckable()) return;
  // The last chosen radio button of a group cannot be cleared but by its group.
  QButtonGroup* group = state ? nullptr : button->group();
  if (group) group->setExclusive(false);
  button->setChecked(state != 0);
  if (group) group->setExclusive(true);
}

void clickControl(WindowId dialog, int id) {
  // Unlike the setters here, this acts as a person's click does and sends the button's signals. A
  // disabled button ignores it.
  if (auto* button = widgetOf<QAbstractButton>(dialog, id)) button->click();
}

// ---------------------------------------------------------------- entries

int addEntry(WindowId dialog, int id, std::string_view text, intptr_t data) {
  const Entries entries = entriesOf(dialog, id);
  if (!entries) return -1;
  const QString entry = fromText(text);
  // Without sorting, the new entry goes to the end.
  int place = entries.count();
  if (entries.sorted) {
    // Finds the place behind all entries that are equal or smaller. Adding "bob" to Ann, Bob, Cid
    // looks at Bob first and sets low to 2, then at Cid and sets place to 2, so it lands behind
    // Bob. This relies on the entries being in order already, without regard to case.
    int low = 0;
    while (low < place) {
      const int middle = (low + place) / 2;
      const QString there = entries.at(middle, Qt::DisplayRole).toString();
      entry.compare(there, Qt::CaseInsensitive) < 0 ? place = middle : low = middle + 1;
    }
  }
  if (entries.combo) {
    const QSignalBlocker quiet(entries.combo);
    entries.combo->insertItem(place, entry, qlonglong(data));
    // The toolkit chooses the first entry by itself.
    if (entries.count() == 1) entries.combo->setCurrentIndex(-1);
  } else {
    auto* item = new QListWidgetItem(entry);
    // entryData reads the value back from this role; the combo box above keeps it in the same one.
    item->setData(Qt::UserRole, qlonglong(data));
    entries.list->insertItem(place, item);
  }
  return place;
}

void removeEntry(WindowId dialog, int id, int entry) {
  const Entries entries = entriesOf(dialog, id);
  if (!entries || entry < 0 || entry >= entries.count()) return;
  // Removing the selected entry changes the selection, which must not be reported as a choice.
  const QSignalBlocker quiet(entries.combo ? static_cast<QWidget*>(entries.combo) : entries.list);
  // takeItem hands the item over to the caller, so it has to be deleted here; the combo box frees
  // its own.
  entries.combo ? entries.combo->removeItem(entry) : delete entries.list->takeItem(entry);
}

void clearEntries(WindowId dialog, int id) {
  const Entries entries = entriesOf(dialog, id);
  if (!entries) return;
  // As the list is silent, the field of a SimpleCombo keeps its text.
  const QSignalBlocker quiet(entries.combo ? static_cast<QWidget*>(entries.combo) : entries.list);
  entries.combo ? entries.combo->clear() : entries.list->clear();
}

int entryCount(WindowId dialog, int id) {
  const Entries entries = entriesOf(dialog, id);
  return entries ? entries.count() : 0;
}

std::string entryText(WindowId dialog, int id, int entry) {
  const Entries entries = entriesOf(dialog, id);
  // An entry out of range has no data in the model and gives an empty text; entryData gives 0 in
  // the same way.
  return entries ? toText(entries.at(entry, Qt::DisplayRole).toString()) : "";
}

intptr_t entryData(WindowId dialog, int id, int entry) {
  const Entries entries = entriesOf(dialog, id);
  return entries ? entries.at(entry, Qt::UserRole).toLongLong() : 0;
}

int selectedEntry(WindowId dialog, int id) {
  const Entries entries = entriesOf(dialog, id);
  return entries ? entries.selected() : -1;
}

void selectEntry(WindowId dialog, int id, int entry) {
  const Entries entries = entriesOf(dialog, id);
  if (!entries) return;
  if (entries.combo) {
    const QSignalBlocker quiet(entries.combo);
    // An entry of -1 leaves nothing chosen.
    entries.combo->setCurrentIndex(entry);
    entries.combo->update();
    return;
  }
  const QSignalBlocker quiet(entries.list);
  entries.list->clearSelection();
  entries.list->setCurrentRow(entry);
  QListWidgetItem* item = entries.list->item(entry);
  // The handler that copies a chosen entry into the field is silenced by the blocker, so it is
  // done here. An entry such as -1 has no item and empties the field.
  if (entries.field) entries.field->setText(item ? item->text() : "");
  if (!item) return;
  // Making a row current does not select it in every selection mode, and only selected entries
  // count as chosen.
  item->setSelected(true);
  entries.list->scrollToItem(item);
}

bool isEntrySelected(WindowId dialog, int id, int entry) {
  const Entries entries = entriesOf(dialog, id);
  if (!entries) return false;
  if (entries.combo) return entries.selected() == entry;
  // Several entries of a list may be selected, so the item itself is asked and not selected(),
  // which knows just one.
  const QListWidgetItem* item = entries.list->item(entry);
  return item && item->isSelected();
}

void setEntrySelected(WindowId dialog, int id, int entry, bool selected) {
  const Entries entries = entriesOf(dialog, id);
  // For lists only: a combo box has one choice, which selectEntry sets. The field of a SimpleCombo
  // is not brought up to date here.
  if (!entries || !entries.list) return;
  const QSignalBlocker quiet(entries.list);
  if (QListWidgetItem* item = entries.list->item(entry)) item->setSelected(selected);
}

int findEntry(WindowId dialog, int id, std::string_view text, bool wholeOnly) {
  const Entries entries = entriesOf(dialog, id);
  if (!entries) return -1;
  const QString wanted = fromText(text);
  int beginning = -1;
  for (int i = 0; i < entries.count(); ++i) {
    const QString entry = entries.at(i, Qt::DisplayRole).toString();
    // A whole match wins even over an earlier beginning: among "Hearts led" and "Hearts", "hearts"
    // gives 1. "Hear" gives 0, or -1 if only whole matches count.
    if (entry.compare(wanted, Qt::CaseInsensitive) == 0) return i;
    if (beginning < 0 && entry.startsWith(wanted, Qt::CaseInsensitive)) beginning = i;
  }
  return wholeOnly ? -1 : beginning;
}

// ---------------------------------------------------------------- scroll bars

void setScrollRange(WindowId dialog, int id, int minimum, int maximum) {
  if (auto* bar = widgetOf<QScrollBar>(dialog, id)) {
    // A narrower range can move the position, which would otherwise be reported as scrolling.
    const QSignalBlocker quiet(bar);
    bar->setRange(minimum, maximum);
    bar->update();
  }
}

int scrollPosition(WindowId dialog, int id) {
  const auto* bar = widgetOf<QScrollBar>(dialog, id);
  return bar ? bar->value() : 0;
}

void setScrollPosition(WindowId dialog, int id, int position) {
  if (auto* bar = widgetOf<QScrollBar>(dialog, id)) {
    const QSignalBlocker quiet(bar);
    // The bar keeps the value within its range: with 0 to 10, a position of 25 becomes 10. So set
    // the range first.
    bar->setValue(position);
    bar->update();
  }
}

}  // namespace platform
