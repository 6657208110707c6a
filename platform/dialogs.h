// Dialogs from a plain list of controls.
//
// A dialog is a window whose procedure hears of everything that happens to its controls as
// WM_COMMAND: the control's id in the low word of wParam, a Notice in the high word. These come
// through the queue, never from inside a control, so a procedure may open boxes and other dialogs.
// WM_CLOSE stands for Escape and the close button. Nothing comes after endDialog.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/windows.h"

namespace platform {

// ---------------------------------------------------------------- describing

enum class ControlKind {
  Static = 1,
  Button = 2,
  Edit = 3,
  ScrollBar = 4,
  ComboBox = 6,
  ListBox = 7,
  Canvas = 8,  ///< a framed area with a Surface, see controlWindow
};

/// The low bits tell what a control of its kind is; those above hold for every kind.
enum ControlStyle : unsigned {
  kLeftText = 0,
  kCentredText = 1,
  kRightText = 2,
  kIconText = 3,  ///< the text names a Picture

  kPushButton = 0,
  kDefaultButton = 1,
  kCheckBox = 3,
  kThreeState = 6,  ///< 0 clear, 1 checked, 2 undetermined, changing in this order
  kGroupFrame = 7,
  kRadioButton = 9,
  kInterrupts = 0x0100,  ///< its press is one of Escape too, at once, also while long work runs

  kRightAligned = 0x0002,  ///< edits
  kManyLines = 0x0004,
  kReadOnly = 0x0800,

  kSimpleCombo = 1,  ///< an edit field over a list that is always open
  kDropDown = 2,
  kDropDownList = 3,  ///< without an edit field
  kDrawnEntries = 0x0010,
  kSortedCombo = 0x0100,

  kSortedList = 0x0002,
  kMultipleSelection = 0x0008,
  kExtendedSelection = 0x0800,

  kTabStop = 0x00010000,
  kGroupStart = 0x00020000,  ///< radio buttons exclude each other up to the next one
  kGreyed = 0x08000000,
};

struct Control {
  ControlKind kind = ControlKind::Static;
  unsigned style = 0;
  Rect place = {};  ///< in dialog units
  int id = 0;
  std::string text =
      {};  ///< '&' marks the letter that, with Alt, leads here or to the next control
};

/// Dialog units are a quarter of a letter's width and an eighth of its height.
enum class DialogFont { System, Small };  ///< 8 by 16 pixels, 6 by 13 pixels
int horizontalUnit(DialogFont);
int verticalUnit(DialogFont);
int captionHeight();  ///< in pixels

struct DialogSpec {
  std::string title = {};
  Rect place = {};  ///< in dialog units, on the screen
  DialogFont font = DialogFont::System;
  bool centred = false;  ///< on the screen; only the size of `place` counts then
  std::vector<Control> controls = {};
};

// ---------------------------------------------------------------- running

/// Shows the dialog and returns what endDialog was given. The owner takes no input meanwhile. The
/// parameter comes with WM_INITDIALOG, whose handling may choose the first focus; without a choice
/// the first control with a tab stop has it. Where nobody can see the dialog it gets WM_CLOSE.
intptr_t runDialog(WindowId owner, const DialogSpec&, WindowProc, intptr_t parameter = 0);
void endDialog(WindowId dialog, intptr_t result);
/// A dialog that lets everything else go on, until destroyWindow.
WindowId openDialog(WindowId owner, const DialogSpec&, WindowProc, intptr_t parameter = 0);
/// A single control in a plain window, which gets its notices; the place is in pixels.
void addControl(WindowId window, const Control&);
void moveControl(WindowId window, int id, const Rect& pixels);

enum Notice {
  kClicked = 0,  ///< a button, or a label that is one
  kChosen = 1,   ///< a person chose an entry
  kEdited = 2,   ///< a person changed the text
  kLeft = 3,     ///< an edit lost the focus; lParam: the control whose press took it, else 0
  kListOpened = 4,
  kListClosed = 5,
  kDoubleClicked = 6,
  kScrolled = 7,  ///< lParam: the new position
};
constexpr int controlOf(intptr_t wParam) { return static_cast<int>(wParam & 0xFFFF); }
constexpr Notice noticeOf(intptr_t wParam) { return static_cast<Notice>(wParam >> 16 & 0xFFFF); }

// ---------------------------------------------------------------- controls, by their ids
// None of these makes a notice. An id that the dialog does not have answers nothing.

bool hasControl(WindowId dialog, int id);
std::string controlText(WindowId dialog, int id);
bool isControlTypedIn(WindowId dialog, int id);  ///< an edit field, since its text was set
void setControlText(WindowId dialog, int id, std::string_view text);
void enableControl(WindowId dialog, int id, bool enabled);
bool isControlEnabled(WindowId dialog, int id);
void showControl(WindowId dialog, int id, bool shown = true);
void focusControl(WindowId dialog, int id);  ///< with all text of an edit field selected
void setControlFont(WindowId dialog, int id, const Font&);
WindowId controlWindow(WindowId dialog, int id);  ///< of a Canvas

int checkState(WindowId dialog, int id);
void setCheckState(WindowId dialog, int id, int state);

/// Entries count from 0; -1 stands for none.
int addEntry(WindowId dialog, int id, std::string_view text, intptr_t data = 0);
void removeEntry(WindowId dialog, int id, int entry);
void clearEntries(WindowId dialog, int id);
int entryCount(WindowId dialog, int id);
std::string entryText(WindowId dialog, int id, int entry);
intptr_t entryData(WindowId dialog, int id, int entry);
int selectedEntry(WindowId dialog, int id);
void selectEntry(WindowId dialog, int id, int entry);  ///< and brings it into sight
bool isEntrySelected(WindowId dialog, int id, int entry);
void setEntrySelected(WindowId dialog, int id, int entry, bool selected);
/// Without regard to case: the entry that is the text, or else the first that begins with it.
int findEntry(WindowId dialog, int id, std::string_view text, bool wholeOnly = false);

void setScrollRange(WindowId dialog, int id, int minimum, int maximum);
int scrollPosition(WindowId dialog, int id);
void setScrollPosition(WindowId dialog, int id, int position);

/// As if a person did it, with all its notices.
void clickControl(WindowId dialog, int id);

}  // namespace platform
