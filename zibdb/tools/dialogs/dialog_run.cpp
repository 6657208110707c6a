// Running a dialog: the standard buttons, the first state of its controls, and the callback, which
// is told by small numbers what the person did.
#include <algorithm>
#include <utility>

#include "messages/library.h"
#include "platform/desktop.h"
#include "zibdb/base.h"
#include "zibdb/tools/dialogs/dialog_kit.h"
#include "zibdb/tools/libraries/library_state.h"

using platform::WindowId;

int UDApplyOkText = 0;

namespace {

using namespace texts::dialog_kit;

constexpr int kChecked = platform::WM_USER;  ///< all that came of the callback's own doing is past

// ---------------------------------------------------------------- the first state

void beginControl(WindowId window, const DialogItem& item) {
  // Both -1 and kNoValue stand for no number, and the control then keeps its text or position.
  const bool hasNumber = item.value != -1 && item.value != ud::kNoValue;
  switch (item.itemClass) {
    case kButtonItem:
      if (item.value < 0 || item.value > 2) ComErrInt(3130701, item.value);
      platform::setCheckState(window, item.id, item.value);
      break;
    case kEditItem:
      if (hasNumber) platform::setControlText(window, item.id, std::to_string(item.value));
      break;
    case kComboItem:
      platform::setControlFont(window, item.id,
                               {.face = "fixed", .height = platform::scaledToDesktop(14)});
      break;
    case kScrollItem:
      platform::setScrollRange(window, item.id, item.minimum, item.maximum);
      if (hasNumber) platform::setScrollPosition(window, item.id, item.value);
      break;
    default:
      break;
  }
  // These are the entries added before there was a window.
  for (const DialogItem::Entry& entry : item.entries)
    platform::addEntry(window, item.id, entry.text, entry.value);
}

// The window is stored first because the functions that the callback uses reach the controls
// through UDWindow(). The controls have their first state before kStart, so what the callback
// changes then is not overwritten.
void begin(Dialog& dialog, WindowId window) {
  dialog.window = library.dialog = window;
  for (const DialogItem& item : dialog.items)
    if (item.isControl()) beginControl(window, item);
  dialog.callback(ud::kStart);
  // An index into the items, where 0 means no wish. It is used after kStart, so it wins over a
  // focus that the callback has set there.
  if (dialog.initialFocus)
    platform::focusControl(window, dialog.items[std::exchange(dialog.initialFocus, 0)].id);
}

// ---------------------------------------------------------------- what the person does

/// The callback judges what was entered. The boxes that it shows and the fields that it goes to
/// take the focus from others, whose leaving must not call it again.
int judge(Dialog& dialog, int reason) {
  // Raised before the callback and lowered only when the posted kChecked arrives, so editLeft()
  // finds it above 0 for as long as the callback runs and until that message is handled. It is a
  // count, since another judgement may begin before the message of the first has come.
  ++dialog.checks;
  const int answer = dialog.callback(reason);
  platform::postMessage(dialog.window, kChecked);
  return answer;
}

// The callback hears of it while the window is still there. Its answer is not looked at, so it
// cannot prevent the closing.
void cancel(Dialog& dialog) {
  dialog.callback(ud::kCancel);
  platform::endDialog(dialog.window, kCancelButton);
}

void pressed(Dialog& dialog, int id) {
  switch (id) {
    case kOkButton:
      // Only the answer 1 closes the dialog; with any other it stays open for correction.
      if (judge(dialog, ud::kOk) == 1) platform::endDialog(dialog.window, kOkButton);
      break;
    case kCancelButton:
      cancel(dialog);
      break;
    case kHelpButton:
      platform::postMessage(library.ownerWindow, kHelpMessage, dialog.titleId);
      break;
    default:
      // Buttons of the dialog's own report their id unchanged, while edit and combo boxes report
      // theirs less one.
      dialog.callback(id);
  }
}

/// The mouse going to Cancel discards what the field holds, unread.
void editLeft(Dialog& dialog, const DialogItem& edit, intptr_t taker) {
  if (taker == kCancelButton) {
    platform::endDialog(dialog.window, kCancelButton);
  } else if (dialog.checks == 0) {
    judge(dialog, edit.id - 1);
  }
}

// The bar writes its position into the first edit field that follows it in the order of the items,
// so a bar must be added before its field. Without such a field it is an error.
void scrolled(Dialog& dialog, const DialogItem& bar, intptr_t position) {
  const auto edit =
      std::find_if(dialog.items.begin() + bar.number, dialog.items.end(),
                   [](const DialogItem& item) { return item.itemClass == kEditItem; });
  if (edit == dialog.items.end()) ComErrInt(31352, bar.id);
  platform::setControlText(dialog.window, edit->id, std::to_string(position));
}

void hear(Dialog& dialog, int id, platform::Notice notice, intptr_t detail) {
  // An id without an item counts as a button, so its click still reaches pressed(). The item is
  // null then, and only the branches for edit fields and scroll bars use it. Notices of list boxes
  // match no branch and are dropped.
  const DialogItem* item = findControl(&dialog, id);
  const int itemClass = item ? item->itemClass : kButtonItem;
  if (itemClass == kButtonItem && notice == platform::kClicked) {
    pressed(dialog, id);
  } else if (itemClass == kEditItem && notice == platform::kLeft) {
    editLeft(dialog, *item, detail);
  } else if (itemClass == kScrollItem && notice == platform::kScrolled) {
    scrolled(dialog, *item, detail);
  } else if (itemClass == kComboItem) {
    // Every notice of a combo box goes to the callback except the opening of a list that has
    // entries. When an empty one opens, the callback can still fill it.
    const bool opensFull =
        notice == platform::kListOpened && platform::entryCount(dialog.window, id) > 0;
    if (!opensFull) dialog.callback(id - 1);
  }
}

intptr_t procedure(Dialog& dialog, WindowId window, int message, intptr_t wParam, intptr_t lParam) {
  // Stands before the switch because the callback, called from several of its branches, finds its
  // dialog through currentDialog().
  const CurrentDialog scope(dialog);
  switch (message) {
    case platform::WM_INITDIALOG:
      begin(dialog, window);
      return 1;
    case platform::WM_COMMAND:
      hear(dialog, platform::controlOf(wParam), platform::noticeOf(wParam), lParam);
      return 1;
    case platform::WM_CLOSE:
      cancel(dialog);
      return 1;
    // The counterpart of judge(): each judgement posts one such message, so the count comes back
    // to 0.
    case kChecked:
      --dialog.checks;
      return 1;
    default:
      return 0;
  }
}

// ---------------------------------------------------------------- from begin to end

void addStandardButtons(const Dialog& dialog) {
  UDAddSpace(ud::kNewRow);
  UDAddButton(ud::kDefaultButton, kOkButton, ud::kNewRow, 0, 1);
  // The wish of the single dialog goes before the general one: with both set, the button shows
  // kAcceptText.
  if (dialog.saysAccept || UDApplyOkText)
    UDSetText(kOkButton, kOkButton, LangStr(dialog.saysAccept ? kAcceptText : kApplyText));
  if (dialog.withOkOnly) return;
  UDAddButton(ud::kPushButton, kHelpButton, ud::kSameRow, 0, 1);
  UDAddButton(ud::kPushButton, kCancelButton, ud::kSameRow, 0, 1);
}

// An open library browser comes first, then the dialog around this one if it has a window, and
// last the owner window of the library.
WindowId ownerOf(const Dialog& dialog) {
  if (void* browser = LibBrowseWindow()) return browser;
  if (dialog.outer && dialog.outer->window) return dialog.outer->window;
  return library.ownerWindow;
}

Dialog& needCurrent(int code) {
  if (!currentDialog()) ComErrVoid(code);
  return *currentDialog();
}

/// Does what a button does, once the callback has returned.
void press(int button, int code) {
  const Dialog& dialog = needCurrent(code);
  if (!dialog.window) ComErrVoid(code);
  platform::postMessage(dialog.window, platform::WM_COMMAND, button);
}

}  // namespace

// The order matters. The standard buttons must be added before UDEndGroup() closes the group they
// stand in, and UDArrange() accepts no open group. The dialog is closed only after runDialog() has
// returned, as the procedure refers to it until then.
int UDRun() {
  Dialog& dialog = needCurrent(31106);
  addStandardButtons(dialog);
  UDEndGroup();
  UDArrange();
  // begin() overwrites this with the new window, so a dialog opened from another must put the
  // outer one back.
  void* const before = library.dialog;
  const intptr_t result = platform::runDialog(
      ownerOf(dialog), dialogSpec(dialog),
      [&dialog](WindowId window, int message, intptr_t wParam, intptr_t lParam) {
        return procedure(dialog, window, message, wParam, lParam);
      });
  library.dialog = before;
  closeCurrentDialog();
  return result == kOkButton;
}

int UDRunOkOnly() {
  // Set before UDRun(), which reads it when adding the buttons. The result is 1 however the dialog
  // was closed.
  needCurrent(31106).withOkOnly = true;
  UDRun();
  return 1;
}

void UDAltOkText() { needCurrent(31106).saysAccept = true; }

void UDArrange() {
  Dialog& dialog = needCurrent(31106);
  if (!dialog.inRow.empty()) ComErrVoid(31313);
  arrange(dialog);
}

void UDPressOK() { press(kOkButton, 31356); }
void UDCancel() { press(kCancelButton, 31346); }
// True as soon as there is a current dialog, even while it is still being put together. UDWindow()
// stays null until begin() has stored the window.
int UDIsOpen() { return currentDialog() != nullptr; }
void* UDWindow() { return currentDialog() ? currentDialog()->window : nullptr; }
