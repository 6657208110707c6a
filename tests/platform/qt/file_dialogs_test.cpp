// The toolkit's own dialogs on a desktop without pictures.
#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QApplication>
#include <QFileDialog>
#include <QKeyEvent>
#include <QMessageBox>
#include <QTimer>
#include <QTreeView>
#include <QWindow>
#include <filesystem>
#include <fstream>

#include "platform/boxes.h"
#include "platform/windows.h"

namespace {

/// Selects the only entry, presses Del, says Yes to whatever is asked then, and leaves.
class Deleter : public QObject {
 public:
  Deleter() { look(); }

 private:
  void look() {
    // Another timer each time: what is pressed may open a question.
    QTimer::singleShot(20, this, &Deleter::look);
    QWidget* const front = QApplication::activeModalWidget();
    if (auto* question = qobject_cast<QMessageBox*>(front))
      question->button(QMessageBox::Yes)->click();
    if (auto* dialog = qobject_cast<QFileDialog*>(front))
      hasPressed_ ? dialog->reject() : pressIn(*dialog);
  }

  void pressIn(QFileDialog& dialog) {
    auto* list = dialog.findChild<QTreeView*>("treeView");
    const QModelIndex entry = list->model()->index(0, 0, list->rootIndex());
    if (!entry.isValid()) return;  // the folder is still being read
    hasPressed_ = true;
    list->setFocus();
    list->setCurrentIndex(entry);
    QKeyEvent key(QEvent::KeyPress, Qt::Key_Delete, {});
    QCoreApplication::sendEvent(dialog.windowHandle(), &key);
  }

  bool hasPressed_ = false;
};

TEST(FileDialogs, DeleteNoFolder) {
  setenv("QT_QPA_PLATFORM", "minimal", 1);
  std::filesystem::create_directory("boards");
  std::ofstream("boards/a.zib") << "a";
  platform::screenRect();  // starts the toolkit
  for (const bool opens : {true, false}) {
    const Deleter person;
    opens ? platform::askFileToOpen(nullptr, {}) : platform::askFileToSave(nullptr, {});
    EXPECT_TRUE(std::filesystem::exists("boards/a.zib"));
  }
}

}  // namespace
