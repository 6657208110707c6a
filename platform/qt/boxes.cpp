/*
 * Puts questions to a person in modal dialogs and turns the toolkit's results into the suite's own
 * answers. A running script is asked first, then a missing display yields a default, and only
 * after both checks does a dialog open; fonts alone get no answer from a script. A Question object
 * is made before each dialog and outlives it, so that pending drawings are shown first and the
 * focus returns last. File dialogs share two steps: prepare sets them up, then ask runs them and
 * reads the result.
 */
#include "platform/boxes.h"

#include <QApplication>
#include <QColorDialog>
#include <QFileDialog>
#include <QFontDialog>
#include <QFontInfo>
#include <QHeaderView>
#include <QLineEdit>
#include <QMessageBox>
#include <QShortcut>
#include <QTreeView>
#include <cstdio>

#include "platform/endings.h"
#include "platform/files.h"
#include "platform/own_files.h"
#include "platform/qt/application.h"
#include "platform/qt/pixels.h"
#include "platform/qt/queue.h"
#include "platform/qt/script_state.h"
#include "platform/qt/surface_impl.h"
#include "platform/qt/window.h"

namespace platform {

namespace {

/// What a question leaves as it was: the focus, and a loop that delivers messages.
class Question {
 public:
  // The focus is noted before a dialog can take it. An owner that is not found leaves over null,
  // and the dialog then has no parent. Pending drawings are handed to the canvases here, so that
  // the picture behind the dialog is up to date.
  explicit Question(WindowId owner) : focus_(QApplication::focusWidget()) {
    const WindowPtr window = findWindow(owner);
    over = window ? window->outer->window() : nullptr;
    showDrawings();
  }
  // The pointer turns null if the widget was deleted while the dialog ran, so only a living widget
  // gets the focus back. This body runs before loop_ is destroyed.
  ~Question() {
    if (focus_) focus_->setFocus();
  }
  QWidget* over;

 private:
  QPointer<QWidget> focus_;
  ModalLoop loop_;
};

bool isYesOrNo(Buttons buttons) { return buttons == Buttons::YesNo || buttons == Buttons::NoYes; }

// What counts as the answer when nobody chose a button: No where there is no Cancel, and Ok where
// there is nothing else.
Answer wayOut(Buttons buttons) {
  if (buttons == Buttons::Ok) return Answer::Ok;
  return isYesOrNo(buttons) ? Answer::No : Answer::Cancel;
}

// YesNo and NoYes give the same buttons; they differ only in the default button, which showBox
// sets.
QMessageBox::StandardButtons buttonsOf(Buttons buttons) {
  switch (buttons) {
    case Buttons::OkCancel:
      return QMessageBox::Ok | QMessageBox::Cancel;
    case Buttons::YesNo:
    case Buttons::NoYes:
      return QMessageBox::Yes | QMessageBox::No;
    case Buttons::YesNoCancel:
    case Buttons::NoYesCancel:
      return QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel;
    default:
      return QMessageBox::Ok;
  }
}

QMessageBox::Icon iconOf(Icon icon) {
  switch (icon) {
    case Icon::Warning:
      return QMessageBox::Warning;
    case Icon::Question:
      return QMessageBox::Question;
    case Icon::Error:
      return QMessageBox::Critical;
    default:
      return QMessageBox::Information;
  }
}

}  // namespace

Answer showBox(WindowId owner, Icon icon, Buttons buttons, const std::string& caption,
               const std::string& text) {
  if (script::isRunning()) return script::answerBox(icon, buttons, caption, text);
  if (!hasDisplay()) {
    std::fprintf(stderr, "%s: %s\n", caption.c_str(), text.c_str());
    return wayOut(buttons);
  }
  // Made before the box and so destroyed after it: the focus goes back once the box is gone.
  const Question question(owner);
  QMessageBox box(iconOf(icon), fromText(caption), fromText(text), buttonsOf(buttons),
                  question.over);
  // Otherwise the toolkit guesses the format, and a text with angle brackets could be shown as
  // markup.
  box.setTextFormat(Qt::PlainText);
  // The way out of Yes and No is No; the toolkit knows none.
  if (isYesOrNo(buttons)) box.setEscapeButton(QMessageBox::No);
  // Here Enter has to answer No.
  if (buttons == Buttons::NoYes || buttons == Buttons::NoYesCancel)
    box.setDefaultButton(QMessageBox::No);
  switch (box.exec()) {
    case QMessageBox::Ok:
      return Answer::Ok;
    case QMessageBox::Yes:
      return Answer::Yes;
    case QMessageBox::No:
      return Answer::No;
    default:
      return wayOut(buttons);
  }
}

// ---------------------------------------------------------------- files

namespace {

// A type "Boards" with "*.a;*.b" becomes "Boards (*.a *.b)". The order must stay that of the
// types, since ask derives the number of the type from the position of its filter.
QStringList filtersOf(const std::vector<FileType>& types) {
  QStringList filters;
  for (const FileType& type : types) {
    QString pattern = fromText(type.pattern).replace(';', ' ');
    if (pattern == "*.*") pattern = "*";  // here a name needs no point
    filters << fromText(type.name) + " (" + pattern + ")";
  }
  return filters;
}

/// Name, size and date are readable in full; of their types the system knows nothing.
void arrangeColumns(QFileDialog& dialog) {
  constexpr int kSize = 1, kType = 2, kDate = 3;
  constexpr QSize kRoomy{760, 480};
  dialog.resize(kRoomy);
  // The view is found by the toolkit's internal name for it. If there is none, the dialog keeps
  // its columns and only its size has changed.
  auto* list = dialog.findChild<QTreeView*>("treeView");
  if (!list) return;
  list->setColumnHidden(kType, true);
  // The name takes the room that is left over; a stretched last section would give it to the date
  // instead.
  list->header()->setStretchLastSection(false);
  list->header()->setSectionResizeMode(0, QHeaderView::Stretch);
  for (const int column : {kSize, kDate})
    list->header()->setSectionResizeMode(column, QHeaderView::ResizeToContents);
}

/// The toolkit would remove a folder with all its boards after one question, and move one that a
/// trembling hand drags onto another. A new folder still gets its name.
void leaveFilesAlone(QFileDialog& dialog) {
  for (QShortcut* key : dialog.findChildren<QShortcut*>())
    if (key->key() == QKeySequence(QKeySequence::Delete)) key->setEnabled(false);
  for (const char* name : {"qt_delete_action", "qt_rename_action"})
    if (auto* entry = dialog.findChild<QAction*>(name)) entry->setVisible(false);
  for (const char* name : {"listView", "treeView"}) {
    auto* list = dialog.findChild<QAbstractItemView*>(name);
    if (!list) continue;
    // Without triggers no key or click starts renaming in place, while an edit that the dialog
    // itself starts still works.
    list->setEditTriggers(QAbstractItemView::NoEditTriggers);
    list->setDragDropMode(QAbstractItemView::NoDragDrop);
  }
}

// The toolkit's own dialog must be chosen first, because the next two calls look for its child
// widgets, and a native dialog has none of them.
void prepare(QFileDialog& dialog, const FileQuestion& question) {
  dialog.setOption(QFileDialog::DontUseNativeDialog);
  arrangeColumns(dialog);
  leaveFilesAlone(dialog);
  dialog.setNameFilters(filtersOf(question.types));
  // Both ".txt" and "txt" give "txt"; addEnding puts the point in itself.
  const std::string ending = question.ending.substr(question.ending.starts_with('.') ? 1 : 0);
  dialog.setDefaultSuffix(fromText(ending));
  if (question.name.empty()) return dialog.setDirectory(QDir::currentPath());
  // The folder is set before the name, since only the last part of the path is selected in it.
  const QFileInfo start(fromText(resolved(question.name)));
  dialog.setDirectory(start.absolutePath());
  dialog.selectFile(start.fileName());
}

// No names in the answer means that the dialog was left without a choice. The type counts from 1,
// and 0 says that the chosen filter is not in the list. The connected function refers to locals of
// this call, so the dialog must not be used for another choice after it returns.
FileAnswer ask(QFileDialog& dialog, const FileQuestion& question) {
  auto* field = dialog.findChild<QLineEdit*>("fileNameEdit");
  if (question.typeChosen && field)
    QObject::connect(&dialog, &QFileDialog::filterSelected, &dialog, [&](const QString& filter) {
      // The first filter is type 1, as in the answer below.
      const int type = int(dialog.nameFilters().indexOf(filter)) + 1;
      field->setText(fromText(question.typeChosen(type, toText(field->text()))));
      // Names that are typed from now on are of this type, too.
      const QString ending = QFileInfo(field->text()).suffix();
      if (!ending.isEmpty()) dialog.setDefaultSuffix(ending);
    });
  if (dialog.exec() != QDialog::Accepted) return {};
  FileAnswer answer;
  for (const QString& name : dialog.selectedFiles()) answer.names.push_back(toText(name));
  answer.type = int(dialog.nameFilters().indexOf(dialog.selectedNameFilter())) + 1;
  return answer;
}

}  // namespace

FileAnswer askFileToOpen(WindowId owner, const FileQuestion& question, bool several) {
  if (script::isRunning()) return script::takeFiles().value_or(FileAnswer{});
  if (!hasDisplay()) return {};
  const Question around(owner);
  QFileDialog dialog(around.over, fromText(question.title));
  dialog.setFileMode(several ? QFileDialog::ExistingFiles : QFileDialog::ExistingFile);
  prepare(dialog, question);
  return ask(dialog, question);
}

/// A file that exists is replaced after a question, to which Enter answers No.
class SaveDialog : public QFileDialog {
 public:
  SaveDialog(QWidget* over, const FileQuestion& question)
      : QFileDialog(over, fromText(question.title)), own_(question.own) {}

  // The ending is added first, so that the question about replacing concerns the final name. That
  // question is dropped only for a single name that is the caller's own file, saved as the first
  // type. The option is set anew each time, since the dialog stays open after a No and the next
  // name may differ.
  void accept() override {
    addEnding();
    const QStringList chosen = selectedFiles();
    const bool isFirstType = nameFilters().indexOf(selectedNameFilter()) <= 0;
    setOption(DontConfirmOverwrite, isFirstType && !own_.empty() && chosen.size() == 1 &&
                                        isSameFile(toText(chosen[0]), own_));
    QFileDialog::accept();
  }

 private:
  /// The toolkit does so only where a name has no point at all, not to "lights v1.1".
  void addEnding() {
    const QStringList chosen = selectedFiles();
    if (chosen.size() != 1 || QFileInfo(chosen[0]).isDir()) return;
    // A filter for all files says nothing about the ending, so the name stays as typed.
    if (defaultSuffix().isEmpty() || selectedNameFilter().endsWith("(*)")) return;
    if (!endingOf(toText(chosen[0])).empty()) return;
    // The field is changed, because the base class reads the name from there again. With the
    // suffix "txt", "lights v1.1" becomes "lights v1.1.txt".
    findChild<QLineEdit*>("fileNameEdit")
        ->setText(directory().relativeFilePath(chosen[0]) + '.' + defaultSuffix());
  }

  const std::string own_;
};

FileAnswer askFileToSave(WindowId owner, const FileQuestion& question) {
  if (script::isRunning()) {
    // An empty name from the script stands for the suggested one. For a type after the first,
    // typeChosen adapts that suggestion, just as it does when a person changes the filter.
    FileAnswer answer = script::takeFiles().value_or(FileAnswer{});
    const bool isRenamed = answer.type > 1 && question.typeChosen;
    for (std::string& name : answer.names)
      if (name.empty())
        name = isRenamed ? question.typeChosen(answer.type, question.name) : question.name;
    return answer;
  }
  if (!hasDisplay()) return {};
  const Question around(owner);
  SaveDialog dialog(around.over, question);
  dialog.setAcceptMode(QFileDialog::AcceptSave);
  dialog.setFileMode(QFileDialog::AnyFile);
  prepare(dialog, question);
  return ask(dialog, question);
}

// ---------------------------------------------------------------- colours and fonts

std::optional<Colour> askColour(WindowId owner, Colour now, Colour (&custom)[16]) {
  if (script::isRunning()) return script::takeColour();
  if (!hasDisplay()) return {};
  const Question around(owner);
  // The toolkit keeps one set of custom colours for the whole process. It is filled from the
  // caller's array before the dialog, and never beyond its 16 places.
  const int kept = std::min(QColorDialog::customCount(), 16);
  for (int i = 0; i < kept; ++i) QColorDialog::setCustomColor(i, toQt(custom[i]));
  const QColor chosen =
      QColorDialog::getColor(toQt(now), around.over, {}, QColorDialog::DontUseNativeDialog);
  // Read back before the choice is checked, so colours that were mixed survive even when the
  // dialog is cancelled.
  for (int i = 0; i < kept; ++i) custom[i] = fromQt(QColorDialog::customColor(i));
  if (!chosen.isValid()) return {};
  return fromQt(chosen);
}

std::optional<Font> askFont(WindowId owner, const Font& now) {
  if (script::isRunning() || !hasDisplay()) return {};
  const Question around(owner);
  bool chosen = false;
  const QFont font = QFontDialog::getFont(&chosen, widgetFont(now), around.over, {},
                                          QFontDialog::DontUseNativeDialog);
  if (!chosen) return {};
  // The height is that of a whole line as the metrics give it, converted to the suite's units; the
  // width of 0 only fills the size that the conversion takes.
  return Font{.face = toText(font.family()),
              .height = fromWidget(QSize(0, QFontMetrics(font).height())).height(),
              .bold = font.bold(),
              .italic = font.italic()};
}

}  // namespace platform
