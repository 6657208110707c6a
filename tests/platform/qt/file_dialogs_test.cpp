// The toolkit's own dialogs on a desktop without pictures.
#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QApplication>
#include <QKeyEvent>
#include <QTreeView>
#include <QWindow>
#include <filesystem>
#include <fstream>

#include "platform/boxes.h"
#include "platform/windows.h"
#include "support/hasty.h"

namespace {

/// Selects the only entry, tries to remove and to rename it, says Yes to whatever is asked then,
/// and leaves.
class Meddler : public QObject {
 public:
  // No dialog is open at this first call, so it does no more than start the chain of timers. The
  // later calls run inside the event loop of the dialog that the test opens next.
  Meddler() { look(); }

 private:
  void look() {
    // Another timer each time: what is pressed may open a question.
    QTimer::singleShot(20, this, &Meddler::look);
    QWidget* const front = QApplication::activeModalWidget();
    if (auto* question = qobject_cast<QMessageBox*>(front))
      question->button(QMessageBox::Yes)->click();
    // Until an entry could be selected, each round tries again 20 ms later; the first round after
    // the keys were pressed closes the dialog.
    if (auto* dialog = qobject_cast<QFileDialog*>(front))
      hasPressed_ ? dialog->reject() : pressIn(*dialog);
  }

  void pressIn(QFileDialog& dialog) {
    // The name Qt gives the detailed list inside its own file dialog.
    auto* list = dialog.findChild<QTreeView*>("treeView");
    const QModelIndex entry = list->model()->index(0, 0, list->rootIndex());
    if (!entry.isValid()) return;  // the folder is still being read
    // Set before the keys go out, because a question opened by one of them runs look() again
    // before this method returns.
    hasPressed_ = true;
    list->setFocus();
    list->setCurrentIndex(entry);
    // If F2 opened an editor for the name, "x" and Return would give the entry a new name.
    for (const auto& [key, text] : {std::pair{Qt::Key_Delete, ""},
                                    {Qt::Key_F2, ""},
                                    {Qt::Key_X, "x"},
                                    {Qt::Key_Return, "\r"}}) {
      // Sent to the window and not to the list, so that the key takes the way of a real one to
      // whatever has the focus, be it the list or an editor opened by F2.
      QKeyEvent press(QEvent::KeyPress, key, {}, text);
      QCoreApplication::sendEvent(dialog.windowHandle(), &press);
    }
  }

  bool hasPressed_ = false;
};

TEST(FileDialogs, AskBeforeTheyReplaceAFileThatIsNotThePersonsOwn) {
  // Qt reads this when the application object is made, so it has to be set before the toolkit
  // starts.
  setenv("QT_QPA_PLATFORM", "minimal", 1);
  std::ofstream("a.zib") << "a";
  const std::string name = std::filesystem::absolute("a.zib");
  platform::screenRect();  // starts the toolkit
  // The file exists in both rounds. Named as the person's own, it is returned without a question;
  // otherwise one question is asked and no name comes back.
  for (const bool isOwn : {true, false}) {
    const Hasty person({""});
    const auto answer = platform::askFileToSave(
        nullptr, {.name = name, .ending = ".zib", .own = isOwn ? name : ""});
    EXPECT_EQ(answer.names.size(), isOwn ? 1u : 0u);
    EXPECT_EQ(person.questions, isOwn ? 0 : 1);
  }
}

TEST(FileDialogs, GiveEachNameItsEndingWhateverPointsItHas) {
  setenv("QT_QPA_PLATFORM", "minimal", 1);
  std::filesystem::create_directory("v1.2");
  platform::screenRect();  // starts the toolkit
  const std::vector<platform::FileType> board{{"Board", "*.zib"}}, all{{"All files", "*.*"}};
  const std::string folder = std::filesystem::current_path().string() + "/";
  struct Case {
    std::vector<std::string> typed;
    // Refers to board or all, which outlive the loop.
    const std::vector<platform::FileType>& types;
    const char* saved;
  };
  // The ".1" of "lights v1.1" and the ". Miller" do not count as endings, so ".zib" is added,
  // while ".ZIB" and ".csv" stay. With "*.*" as the type nothing is added. In the last case the
  // first answer names a folder, and the second is then saved inside it.
  for (const Case& c : {Case{{"lights"}, board, "lights.zib"},
                        {{"lights v1.1"}, board, "lights v1.1.zib"},
                        {{folder + "lights v1.1"}, board, "lights v1.1.zib"},
                        {{"for Dr. Miller"}, board, "for Dr. Miller.zib"},
                        {{"lights v1.1.ZIB"}, board, "lights v1.1.ZIB"},
                        {{"parts.csv"}, board, "parts.csv"},
                        {{"lights v1.1"}, all, "lights v1.1"},
                        {{"v1.2", "lights v1.1"}, board, "v1.2/lights v1.1.zib"}}) {
    const Hasty person(c.typed);
    const auto answer = platform::askFileToSave(
        nullptr, {.name = folder + "old.zib", .types = c.types, .ending = ".zib"});
    EXPECT_EQ(answer.names, std::vector{folder + c.saved});
  }
}

TEST(FileDialogs, LeaveAFolderAsItIs) {
  setenv("QT_QPA_PLATFORM", "minimal", 1);
  std::filesystem::create_directory("boards");
  std::ofstream("boards/a.zib") << "a";
  platform::screenRect();  // starts the toolkit
  for (const bool opens : {true, false}) {
    // Has to exist before the dialog opens, since the call below does not return until somebody
    // closes it.
    const Meddler person;
    opens ? platform::askFileToOpen(nullptr, {}) : platform::askFileToSave(nullptr, {});
    // The file is gone from this path if the folder was removed, and also if it was renamed.
    EXPECT_TRUE(std::filesystem::exists("boards/a.zib"));
  }
}

}  // namespace
