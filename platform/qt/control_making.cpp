// Making controls.
#include <QAbstractButton>
#include <QButtonGroup>
#include <QGroupBox>
#include <QLabel>
#include <QPainter>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QScrollBar>
#include <QStyledItemDelegate>

#include "platform/keys.h"
#include "platform/menus.h"
#include "platform/qt/application.h"
#include "platform/qt/control_widgets.h"
#include "platform/qt/pictures.h"
#include "platform/qt/pixels.h"
#include "platform/qt/queue.h"
#include "platform/qt/surface_impl.h"
#include "platform/qt/window.h"

namespace platform {

namespace {

// The low four bits of a style choose one kind; the flags are tested one by one. A style of 0x13
// is of kind 3.
constexpr unsigned kKindBits = 0x0F;

QWidget* makeLabel(QWidget* parent, const Control& control, unsigned kind) {
  auto* label = new QLabel(parent);
  label->setTextFormat(Qt::PlainText);
  if (kind == kIconText) {
    // For this kind the text is the name of a picture, not words to show.
    label->setPixmap(QPixmap::fromImage(pictureNamed(control.text)));
    return label;
  }
  label->setText(fromText(control.text));
  const Qt::Alignment side = kind == kCentredText ? Qt::AlignHCenter
                             : kind == kRightText ? Qt::AlignRight
                                                  : Qt::AlignLeft;
  // A place with no room for two lines holds one, centred in its height. With a line height of 16,
  // a place 31 high gets a single line, and one 32 high wraps its text from the top.
  const bool oneLine = control.place.height() < 2 * label->fontMetrics().height();
  label->setWordWrap(!oneLine);
  label->setAlignment(side | (oneLine ? Qt::AlignVCenter : Qt::AlignTop));
  return label;
}

QWidget* makeButton(QWidget* parent, const Control& control, unsigned kind, const Report& report) {
  const QString text = fromText(control.text);
  if (kind == kGroupFrame) {
    auto* frame = new QGroupBox(text, parent);
    // The frame lies over the controls it surrounds. It lets the mouse through to them and goes
    // behind its siblings, so that it covers none.
    frame->setAttribute(Qt::WA_TransparentForMouseEvents);
    frame->lower();
    return frame;
  }
  QAbstractButton* button;
  if (kind == kCheckBox) {
    button = new QCheckBox(parent);
  } else if (kind == kThreeState) {
    button = new ThreeStateBox(parent);
  } else if (kind == kRadioButton) {
    button = new QRadioButton(parent);
    button->setAutoExclusive(false);  // groups are runs of controls, see groupRadioButtons
  } else {
    auto* push = new QPushButton(parent);
    push->setDefault(kind == kDefaultButton);
    button = push;
  }
  button->setText(text);
  if (control.style & kInterrupts)
    QObject::connect(button, &QAbstractButton::pressed, button, [] { latchKeyPress(VK_ESCAPE); });
  // The report is copied into the connection and so outlives this call.
  QObject::connect(button, &QAbstractButton::clicked, button, [report] { report(kClicked, 0); });
  return button;
}

QWidget* makeEdit(QWidget* parent, const Control& control, const Report& report) {
  // A field of many lines sends no notices and leaves the alignment alone; only the read-only flag
  // counts here.
  if (control.style & kManyLines) {
    auto* text = new QPlainTextEdit(fromText(control.text), parent);
    text->setReadOnly(control.style & kReadOnly);
    return text;
  }
  auto* edit = new EditField(parent, report);
  edit->setText(fromText(control.text));
  edit->setReadOnly(control.style & kReadOnly);
  if (control.style & kRightAligned) edit->setAlignment(Qt::AlignRight);
  return edit;
}

/// Entries that their window draws.
class DrawnEntries : public QStyledItemDelegate {
 public:
  // Entries are drawn and measured by messages to this window, which find their control by the id.
  DrawnEntries(QWidget* list, WindowId window, int id)
      : QStyledItemDelegate(list), window_(window), id_(id) {}

  void paint(QPainter* painter, const QStyleOptionViewItem& option,
             const QModelIndex& index) const override {
    draw(*painter, option.rect, index.row(), index.data(Qt::UserRole).toLongLong(),
         option.state & QStyle::State_Selected);
  }
  QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
    // The item starts with the usual size, so a window that does not answer leaves a usable one.
    // It lies on the stack and is read right after the call, so the message has to be sent, not
    // queued.
    const QSize usual = fromWidget(QStyledItemDelegate::sizeHint(option, index));
    MeasureItem item{id_, 0, usual.width(), usual.height()};
    sendMessage(window_, WM_MEASUREITEM, id_, reinterpret_cast<intptr_t>(&item));
    return widgetPixelsOf({0, 0, item.width, item.height}).size();
  }
  // The window draws on a surface of its own, with its origin at the corner of the entry, and the
  // result is then copied into place. The surface lives only for this call, so the window must not
  // keep the pointer.
  void draw(QPainter& painter, const QRect& area, int entry, intptr_t data, bool selected) const {
    const QSize size = fromWidget(area.size());
    Surface surface(size.width(), size.height());
    DrawItem item{id_, entry, data, selected, &surface};
    sendMessage(window_, WM_DRAWITEM, id_, reinterpret_cast<intptr_t>(&item));
    painter.drawImage(area.topLeft(), pixelsOnDisplay(surface.impl()));
  }

 private:
  WindowId window_;
  int id_;
};

/// A closed box shows its entry drawn too.
class DrawnComboBox : public ComboBox {
 public:
  // The delegate is a member and also a child of this box. Members are destroyed before the base
  // class deletes its children, so it has left their list by then and is not deleted twice.
  DrawnComboBox(QWidget* parent, Report report, WindowId window, int id)
      : ComboBox(parent, false, std::move(report)), entries_(this, window, id) {
    setItemDelegate(&entries_);
  }

 protected:
  // The box paints itself first and the entry goes over its field. With nothing chosen the field
  // stays as the base class painted it. The entry is drawn as not selected, unlike a marked one in
  // the open list.
  void paintEvent(QPaintEvent* event) override {
    ComboBox::paintEvent(event);
    if (currentIndex() < 0) return;
    QStyleOptionComboBox option;
    initStyleOption(&option);
    const QRect field =
        style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, this);
    QPainter painter(this);
    entries_.draw(painter, field, currentIndex(), currentData().toLongLong(), false);
  }

 private:
  DrawnEntries entries_;
};

QWidget* makeCombo(QWidget* parent, const Control& control, unsigned kind, const Report& report,
                   WindowId window) {
  // Tested first, so a simple box gets ordinary entries even if the style asks for drawn ones.
  if (kind == kSimpleCombo) return new SimpleCombo(parent, report);
  if (control.style & kDrawnEntries) return new DrawnComboBox(parent, report, window, control.id);
  return new ComboBox(parent, kind == kDropDown, report);
}

QWidget* makeList(QWidget* parent, const Control& control, const Report& report) {
  auto* list = new QListWidget(parent);
  // If both flags are set, multiple selection wins.
  list->setSelectionMode(control.style & kMultipleSelection   ? QListWidget::MultiSelection
                         : control.style & kExtendedSelection ? QListWidget::ExtendedSelection
                                                              : QListWidget::SingleSelection);
  // The signal also comes when the program changes the selection, not just from a person's click.
  QObject::connect(list, &QListWidget::itemSelectionChanged, list,
                   [report] { report(kChosen, 0); });
  QObject::connect(list, &QListWidget::itemDoubleClicked, list,
                   [report] { report(kDoubleClicked, 0); });
  return list;
}

QWidget* makeScrollBar(QWidget* parent, const Control& control, const Report& report) {
  // A square place gives a horizontal bar.
  const bool wide = control.place.width() >= control.place.height();
  auto* bar = new QScrollBar(wide ? Qt::Horizontal : Qt::Vertical, parent);
  bar->setSingleStep(1);
  bar->setPageStep(10);
  // Reports the new position as the detail, whether it was dragged or set by the program.
  QObject::connect(bar, &QScrollBar::valueChanged, bar,
                   [report](int position) { report(kScrolled, position); });
  return bar;
}

// Notices are queued with the ids of window and control, copied into the report. It holds no
// pointer to the window, which may be gone by the time a widget reports.
QWidget* make(Window& window, QWidget* parent, const Control& control) {
  const Report report = [window = window.id, id = control.id](Notice notice, intptr_t detail) {
    enqueueNotice(window, id, notice, detail);
  };
  const unsigned kind = control.style & kKindBits;
  switch (control.kind) {
    case ControlKind::Button:
      return makeButton(parent, control, kind, report);
    case ControlKind::Edit:
      return makeEdit(parent, control, report);
    case ControlKind::ScrollBar:
      return makeScrollBar(parent, control, report);
    case ControlKind::ComboBox:
      return makeCombo(parent, control, kind, report, window.id);
    case ControlKind::ListBox:
      return makeList(parent, control, report);
    case ControlKind::Canvas:
      return makeCanvasControl(window, parent, control);
    default:
      return makeLabel(parent, control, kind);
  }
}

}  // namespace

// Makes the widget, fits it into its place and enters it in the window's list. The list keeps the
// order of making, on which groupRadioButtons depends. The widget is not shown here; addControl
// does that itself.
QWidget* makeControl(Window& window, QWidget* parent, const Control& control) {
  QWidget* widget = make(window, parent, control);
  widget->setGeometry(toWidget(control.place));
  // The height of a box that drops down speaks of its list.
  if (dynamic_cast<ComboBox*>(widget))
    widget->resize(widget->width(), std::min(widget->height(), widget->sizeHint().height()));
  const bool takesKeys = control.kind != ControlKind::Static && control.kind != ControlKind::Canvas;
  // Without the tab stop a control can still be clicked into, but Tab passes it by. Labels and
  // canvases keep the focus rules they were made with.
  if (takesKeys && !(control.style & kTabStop)) widget->setFocusPolicy(Qt::ClickFocus);
  if (control.style & kGreyed) widget->setEnabled(false);
  window.controls.push_back({control, widget});
  return widget;
}

void addControl(WindowId id, const Control& control) {
  const WindowPtr window = findWindow(id);
  // A widget added to a parent that is already visible stays hidden until it is shown.
  if (window && window->canvas) makeControl(*window, window->canvas, control)->show();
}

// Each start flag opens a group that lasts until the next one. Controls of the kinds start, radio,
// radio, start, radio give one group of two and one of one, in which only one button at a time is
// on. Call it when the controls are in the list and the outer widget, which owns the groups,
// exists.
void groupRadioButtons(Window& window) {
  QButtonGroup* group = nullptr;
  for (const ControlItem& item : window.controls) {
    if (!group || item.control.style & kGroupStart) group = new QButtonGroup(window.outer);
    if (auto* radio = qobject_cast<QRadioButton*>(item.widget)) group->addButton(radio);
  }
}

// Climbs from the widget to its parents, since the focus may sit in an inner part, such as the
// text field of a combo box. The nearest control wins; 0 means that the widget belongs to none.
int controlIdOf(const QWidget* widget) {
  for (; widget; widget = widget->parentWidget())
    for (const WindowPtr& window : allWindows())
      for (const ControlItem& item : window->controls)
        if (item.widget == widget) return item.control.id;
  return 0;
}

}  // namespace platform
