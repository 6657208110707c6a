// Boxes, dialogs, file dialogs, other programs and cursors.
#pragma once

#include "records.h"

// ---------------------------------------------------------------- boxes and interruption
// In batch mode no box is shown and every question counts as answered yes.

void UMessage(const char* text);
void UWarning(const char* caption, const char* text);
int UAskOkCancel(const char* text);
int UAskYesNo(const char* text);
int UAskString(const char* prompt, const char* initial, char* text);  ///< at most 255 characters
void UBeep();
void* UMessageOwner(void* window);  ///< the window that owns a box opened from `window`
void UWaitCursor();

/// Long work clears the key states, polls between its steps and stops at any other answer than 0:
/// 27 when Escape was pressed now, 1 when it was since the states were cleared.
void UClearKeyStates();
int AskInterrupt();
int interruptedLately();           ///< for inner loops: looks at the keyboard every 10 ms at most
int AskInterruptKeys();            ///< the letters I and O interrupt too
void UStopRequest(int requested);  ///< 1: the next poll finds an interruption

/// A waiting box with (withCancel 1) or without a Cancel button.
void UMessageOpen(const char* text, int withCancel);
void UMessageSetText(const char* text);
void UMessageClose();

// ---------------------------------------------------------------- dialogs described in code
// UDCreate begins a dialog, the adders fill it in reading order, UDRun arranges, shows and ends it:
//
//   if (!UDCreate(gridChanged, 57100, nullptr)) return;
//   UDBeginGroup(57101, ud::kNewRow, 1);
//   UDAddButton(ud::kRadioButton, 57102, ud::kNewRow, inInches, 1);
//   UDAddButton(ud::kRadioButton, 57103, ud::kSameRow, !inInches, 1);
//   UDEndGroup();
//   UDAddEdit(0, 57110, ud::kNewRow, 8, "", grid, 1);
//   if (UDRun()) ...
//
// Texts are messages of the control's id. What is read and changed later goes by that same id. A
// control with a label takes the next id too, one with a scroll bar the next three. All routines
// work on the dialog that was begun last and has not ended; at most five exist at once.
// Widths are in letters, heights in lines.

namespace ud {

/// Why the callback is called. Any other reason is the id of the button that was pressed or of the
/// edit or combo box that was changed or left, the edit of a scroll bar having its id + 2.
enum Reason { kOk = 1, kCancel = 2, kStart = 4 };

/// Where an entry goes. With N in a row, the next N entries share a row, then a new one begins.
enum Row { kNewRow = 0, kSameRow = 1, kTwoInRow = 2, kThreeInRow = 3, kFourInRow = 4 };

/// What an entry is: one of its kind's, with those for every kind added.
enum Kind {
  kLeftText = 0x40,  // UDAddItem
  kCentredText = 0x80,
  kRightText = 0x100,
  kIcon = 0x200,  ///< the text names it

  kPushButton = 1,  // UDAddButton
  kDefaultButton = 2,
  kCheckBox = 4,
  kRadioButton = 8,  ///< one of its group is checked
  kThreeState = 0x10,
  kFrame = 0x20,

  kOpenCombo = 0x1000,      // UDAddCombo: its list is always shown,
  kDropDown = 0x4000,       ///< opens, and any text can be typed,
  kDropDownList = 0x10000,  ///< or only opens

  kExtendedSelection = 0x40000,  // UDAddListbox; without either, one entry is selected
  kMultipleSelection = 0x80000,

  kSorted = 0x10000000,
  kGreyed = 0x20000000,
};

constexpr int kNoValue = -32011;  ///< of an empty or greyed field, and of a box without a choice

}  // namespace ud

using DialogCallback = int (*)(int reason);  ///< for ud::kOk, 1 lets the dialog close

/// The title is the text, or without one the message. 0 when too many dialogs are open: nothing may
/// be added then, for it would go into the one before.
int UDCreate(DialogCallback callback, int titleId, const char* title);

int UDBeginGroup(int labelId, int row, int enabled);  ///< label 0: without a frame
int UDEndGroup();
/// `enabled` below 0 makes room for -enabled lines.
int UDAddItem(int kind, int id, const char* text, int row, int enabled);
/// `state`: 0 greys it, from 2 on it begins undetermined.
int UDAddButton(int kind, int id, int row, int checked, int state);
int UDAddCombo(int kind, int id, const char* label, int width, int lines, int row, int enabled);
int UDAddComboId(int kind, int id, int width, int lines, int row, int enabled);
int UDAddComboText(int kind, int id, const char* label, int width, int lines, int row, int enabled);
int UDAddListbox(int kind, int id, int width, int height, int row, int enabled);
/// The number is shown where the text is empty; -1 shows none. With `enabled` above 1 (several
/// objects are edited at once) the field begins empty.
int UDAddEdit(int kind, int id, int row, int width, const char* text, int number, int enabled);
int UDAddEditText(int kind, int id, const char* label, int row, int width, const char* text,
                  int enabled);
int UDAddScrollEdit(int kind, int id, int row, const char* units, int width, int number,
                    int minimum, int maximum, int enabled);
int UDAddSpace(int row);
int UDSetText(int id, int userId, const char* text);  ///< and makes the control fit it
int UDNewItem(int row, int id, int itemClass);        ///< its number among the entries
int parseAccel(const char* text);                     ///< the letter after '&' in upper case, or 0

int UDRun();               ///< not 0 when it was closed with OK
int UDRunOkOnly();         ///< without Cancel and Help; 1
void UDAltOkText();        ///< the coming run says "Accept" for OK
extern int UDApplyOkText;  ///< not 0: every run says "Apply" for OK
void UDArrange();
void UDPressOK();
void UDCancel();
int UDIsOpen();
void* UDWindow();  ///< null while the dialog is only being described

int UDIsButtonChecked(int id);  ///< 0, 1, or 2 for undetermined
void UDSetButtonState(int id, int state);
/// 0 after telling the person that the number must lie from minimum to maximum; with both the same
/// every number will do. An empty field gives ud::kNoValue and 1.
int UDGetInt(int id, int* value, int minimum, int maximum);
int UDSetIntText(int id, int value);
int UDGetText(int id, char* text, int size);  ///< of the edit with that label
int UDGetTextUpper(int id, char* text, int size);
int UDGetItemText(int id, char* text, int size);  ///< of that control itself
int UDSetEntry(int id, const char* text);         ///< into the edit, or chosen in the combo box
void UDEnable(int id, int state);                 ///< ud::kGreyed greys it, all else enables it
void UDSetFocus(int id);                          ///< before the run: where it begins

// Entries of combo and list boxes count from 1.
void UDAddListString(int id, const char* text, int value);
void UDDeleteListString(int id, int entry);
void UDClearList(int id);
int UDGetListCount(int id);
int UDGetListSel(int id);  ///< 0 for none
int UDGetListString(int id, int entry, char* text, int size);
int UDIsListSelected(int id, int entry);
void UDSetListSelected(int id, int entry, int selected);
int UDGetComboValue(int id);  ///< the value that came with the chosen entry
int UDGetComboText(int id, char* text, int size);

// A text and a number that caller and callback pass each other through the dialog.
void UDGetString(char* text);  ///< at most 255 characters
void UDSetString(const char* text);
int UDGetUserValue();
void UDSetUserValue(int value);

// ---------------------------------------------------------------- files and the program itself
// Filters are names and patterns divided by '|': "Board|*.zib|Library|*.llb". What is opened is
// offered for saving and the other way round, through LoadFilename and SaveFilename.

int UAskOpenFile(const char* title, const char* filters, const char* extension);
int UAskSaveFile(const char* title, const char* filters, const char* extension);
/// The name's extension follows the chosen type, whose number from 1 is returned in `type`. `own`
/// is the file that the person is at work on, and replaced without a question.
int UAskSaveFileHooked(const char* title, const char* filters, const char* extension, int* type,
                       const char* own = "");

constexpr int kMostChosenFiles = 1024;
/// How many were chosen; `names` has room for kMostChosenFiles + 1 and begins with entry 1.
int UAskOpenFiles(const char* title, const char* filters, const char* extension, char** names);

void UMakeFilter(char* to, const char* filters);  ///< names and patterns, each ended by a NUL
char* UFilterExt(const char* type);               ///< ".zib" of "Board (*.zib)"
void UReplaceFileExt(char* path, const char* extension);  ///< adds it where there is none
void UStripFileExt(char* path);
int UStrEndsWith(const char* text, const char* ending);

void UAbout();

// ---------------------------------------------------------------- footprint library browser

/// On OK with the browser's own database, which holds the footprint as its first: 0 keeps the
/// browser open. After libraries were added or removed all arguments are 0.
using FootprintCallback = int (*)(int database, int fromBoard, int reason);

int RunLibraryBrowser(const char* footprint, const char* title, FootprintCallback chosen);
void* LibBrowseWindow();  ///< null while it is closed
void LibBrowseUseBoardDb();
void LibBrowseUsePreviewDb();
int LibLoadTemplate(const char* name);  ///< makes the preview database anew

// ---------------------------------------------------------------- batch tools

/// Runs EcoMain as a program without a visible window; the result is its exit code.
int ToolWinMain(void* instance, void* previous, const char* commandLine, int showState);
void ToolFatalCleanup(int status);
void EcoMain();  ///< the program's own: all its work, from the command line

// ---------------------------------------------------------------- other programs

/// Names of the messages that the programs send each other.
constexpr const char* kFileMessage = "quorbent";  ///< its number is a FileMessageType
constexpr const char* kSelectInSchematic = "ZorvaBrekToPikSimpleSelect";
constexpr const char* kSelectOnBoard = "ZorvaPikToBrekSimpleSelect";
enum FileMessageType { kNetlistWritten = 1, kBoardWritten = 2 };

/// Tells all running programs of the suite about a file, by its full path.
void BroadcastAtom(int type, const char* file);
void ProbeSchematic(const char* probe);

/// Starts a program of the suite or of the search path and does not wait for it. The arguments
/// are split at blanks outside double quotes; no shell sees them. 0 when it cannot be started.
int IpcSpawn(const char* program, const char* arguments);
void RunNotepad(const char* file);  ///< shows a text file
int UFileTimestamp(const char* path);
int UFileChecksum(const char* path);  ///< of what it holds; 0 for a pipe, which would be empty then

// ---------------------------------------------------------------- preferences and help

void UGetProfileString(const char* section, const char* key, char* value, int size);
void USetProfileString(const char* section, const char* key, const char* value);
int UGetProfileBool(const char* section, const char* key);

void UPostCommand(int id);  ///< to the current window
enum CursorNumber {
  kCursorArrow = 0,
  kCursorBusy = 1,
  kCursorIdle = 2,
  kCursorCommand = 3,
  kCursorCross = 4,
  kCursorDrag = 5,
  kCursorHelp = 6,
  kCursorNo = 7,
  kCursorZoom = 8,
};
int USetCursor(int number);  ///< CursorNumber; returns the previous one
int UGetTicks();             ///< milliseconds

enum HelpCommand { kHelpContext = 1, kHelpQuit = 2, kHelpFinder = 11 };  ///< finder: the contents
void UHelp(int command, int data);
constexpr int kHelpMessage = 2024;  ///< to the owner window from a dialog, with its help context
void UHelpContext(int id);
int UHelpObjectKind(int kind);  ///< help on a part of a window's edge; 0 when there is none
void UHelpQuit();
