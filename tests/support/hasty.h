// A person in a hurry at the toolkit's own dialogs, which need a desktop: "minimal" is one without
// pictures.
#pragma once

#include <QApplication>
#include <QFileDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QTimer>
#include <string>
#include <vector>

/// Types one name after the other, "" for the one that is offered, and presses Enter in all that
/// asks. After a question, or without another name, the dialog is cancelled.
class Hasty : public QObject {
 public:
  explicit Hasty(std::vector<std::string> names) : names_(std::move(names)) { look(); }
  int questions = 0;

 private:
  void look() {
    // Another timer each time: what is pressed may open a question.
    QTimer::singleShot(20, this, &Hasty::look);
    QWidget* const front = QApplication::activeModalWidget();
    if (auto* question = qobject_cast<QMessageBox*>(front)) {
      ++questions;
      question->defaultButton()->click();
    } else if (auto* dialog = qobject_cast<QFileDialog*>(front)) {
      if (questions > 0 || next_ == names_.size()) return dialog->reject();
      const std::string& name = names_[next_++];
      if (!name.empty())
        dialog->findChild<QLineEdit*>("fileNameEdit")->setText(QString::fromStdString(name));
      static_cast<QDialog*>(dialog)->accept();
    }
  }

  const std::vector<std::string> names_;
  size_t next_ = 0;
};
