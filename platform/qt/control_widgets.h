// The toolkit's controls, where ours behave differently.
//
// None of them acts by itself: whatever a person does becomes a notice in the queue.
#pragma once

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QListWidget>
#include <functional>

#include "platform/dialogs.h"

namespace platform {

/// Reports to the control's window.
using Report = std::function<void(Notice, intptr_t detail)>;

/// Changes from clear to checked to undetermined; the toolkit knows another order.
class ThreeStateBox : public QCheckBox {
 public:
  explicit ThreeStateBox(QWidget* parent);
  int state() const;
  void setState(int);

 protected:
  void nextCheckState() override { setState((state() + 1) % 3); }
};

class EditField : public QLineEdit {
 public:
  EditField(QWidget* parent, Report report);

 protected:
  void focusOutEvent(QFocusEvent*) override;

 private:
  Report report_;
};

/// Edits that a press of the mouse has left say so when the button comes up, and before the click:
/// a box that opens in between would leave the pressed button down for good.
void tellDelayedLeaves();

class ComboBox : public QComboBox {
 public:
  ComboBox(QWidget* parent, bool editable, Report report);
  void showPopup() override;
  void hidePopup() override;
  void openFilled();  ///< a list that was empty when a person opened it

 private:
  Report report_;
  bool open_ = false;
};

/// An edit field over a list that is always open.
class SimpleCombo : public QWidget {
 public:
  SimpleCombo(QWidget* parent, Report report);
  EditField* edit;
  QListWidget* list;

 protected:
  bool eventFilter(QObject*, QEvent*) override;  ///< the keys that move in a list do so here, too
};

}  // namespace platform
