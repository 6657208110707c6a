// Dialogs that are described in code: what their entries are, from UDCreate to the end of the run.
//
// Entry 0 is the dialog itself, the outermost group. A group's entries lie between its begin and
// its end. All sizes are in dialog units, a quarter of a letter's width and an eighth of its
// height.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/dialogs.h"
#include "zibdb/tools.h"

constexpr int kLetterWidth = 4;
constexpr int kLineHeight = 8;

/// Above 0 they are the kinds of controls.
enum ItemClass {
  kGroupBegin = -3,
  kGroupEnd = -2,
  kSpacer = -1,
  kTextItem = static_cast<int>(platform::ControlKind::Static),
  kButtonItem = static_cast<int>(platform::ControlKind::Button),
  kEditItem = static_cast<int>(platform::ControlKind::Edit),
  kScrollItem = static_cast<int>(platform::ControlKind::ScrollBar),
  kComboItem = static_cast<int>(platform::ControlKind::ComboBox),
  kListItem = static_cast<int>(platform::ControlKind::ListBox),
};

/// The part of a button's style that tells its kind. Groups with a frame have one, too.
constexpr unsigned kButtonKind = 0x0F;

struct DialogSize {
  int width = 0;
  int height = 0;
};

struct DialogItem {
  int itemClass = kSpacer;
  int number = 0;  ///< its place among the entries
  int id = 0;      ///< of its control
  int userId = 0;  ///< by which callers find it: for a control with a label, the label's
  bool startsRow = true;
  int inRow = 0;       ///< as many of its kind make a row; 0 for one that was placed by itself
  unsigned style = 0;  ///< platform::ControlStyle
  std::string text = {};
  DialogSize own = {};  ///< what it needs by itself
  DialogSize size = {};
  int x = 0, y = 0;
  int value = -1;  ///< state of a button, number in an edit or scroll bar
  int minimum = 0, maximum = 0;
  int lines = 0;  ///< of a list that opens

  struct Entry {
    std::string text;
    int value;
  };
  std::vector<Entry> entries = {};  ///< given before there was a control to take them

  bool isControl() const { return itemClass > 0; }
  bool isGreyed() const { return style & platform::kGreyed; }
  bool isPushButton() const {
    const unsigned kind = style & kButtonKind;
    return itemClass == kButtonItem &&
           (kind == platform::kPushButton || kind == platform::kDefaultButton);
  }
  bool hasFrame() const {
    return (itemClass == kGroupBegin || itemClass == kButtonItem) &&
           (style & kButtonKind) == platform::kGroupFrame;
  }
};

struct Dialog {
  std::string title;
  int titleId = 0;
  DialogCallback callback = nullptr;
  Dialog* outer = nullptr;  ///< was current when this one was created
  platform::WindowId window = nullptr;
  std::vector<DialogItem> items;
  std::vector<int> inRow;       ///< of each open group: entries so far in a row of N
  bool startsTabGroup = false;  ///< the next control does
  bool withOkOnly = false;
  bool saysAccept = false;
  int initialFocus = 0;  ///< an entry's number
  int checks = 0;        ///< while the callback judges entries, leaving them is no news
  std::string passedText;
  int passedNumber = 0;
};

/// The dialog that all UD routines work on, or null.
Dialog* currentDialog();

/// Makes a dialog current for a while: its callback may be called while another one lies over it.
class CurrentDialog {
 public:
  explicit CurrentDialog(Dialog& dialog);
  ~CurrentDialog();
  CurrentDialog(const CurrentDialog&) = delete;
  CurrentDialog& operator=(const CurrentDialog&) = delete;

 private:
  Dialog* before_;
};

/// Forgets the current dialog, and the one before it is current again.
void closeCurrentDialog();

/// The entry that holds the control, or null.
DialogItem* findControl(Dialog* dialog, int id);

void arrange(Dialog& dialog);
platform::DialogSpec dialogSpec(const Dialog& dialog);

void UDTraceItem(const DialogItem* item);  ///< into the debug output
