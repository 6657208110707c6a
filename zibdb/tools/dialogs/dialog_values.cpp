// Reading and changing the controls of the current dialog, by the ids of their texts.
#include <algorithm>
#include <climits>
#include <cstdlib>
#include <cstring>

#include "messages/library.h"
#include "platform/text.h"
#include "zibdb/base.h"
#include "zibdb/config.h"
#include "zibdb/message_format.h"
#include "zibdb/tools/dialogs/dialog_kit.h"

namespace {

using namespace texts::dialog_kit;

Dialog& needDialog(int code) {
  if (!currentDialog()) ComErrVoid(code);
  return *currentDialog();
}

DialogItem& needControl(int id, int code) {
  DialogItem* item = findControl(currentDialog(), id);
  if (!item) ComErrInt(code, id);
  return *item;
}

/// The next entry that a person can type into; null when there is none, or no such label.
const DialogItem* fieldAfter(const DialogItem* label, bool combosToo) {
  if (!label) return nullptr;
  const std::vector<DialogItem>& items = currentDialog()->items;
  const auto field = std::find_if(
      items.begin() + label->number + 1, items.end(), [combosToo](const DialogItem& item) {
        return item.itemClass == kEditItem || (combosToo && item.itemClass == kComboItem);
      });
  return field == items.end() ? nullptr : &*field;
}

int giveText(std::string_view from, char* text, int size) {
  // One byte is kept for the closing zero, which goes right after what was copied. With a size of
  // 0 nothing is written, and the result is 1 all the same.
  if (size > 0) text[platform::fitting(from, size - 1).copy(text, size - 1)] = '\0';
  return 1;
}

/// The whole text is one number, and it lies in the range.
bool isNumberWithin(const std::string& text, long long number, int minimum, int maximum) {
  const size_t digits = text.find_first_not_of(" \t");
  const size_t first = digits + (text[digits] == '-');
  return first < text.size() && text.find_first_not_of("0123456789", first) == std::string::npos &&
         number >= minimum && number <= maximum;
}

// The label names the field in the message, without its key mark and colon: "&Width:" becomes
// "Width". The focus goes back to the field only after the message.
void refuseNumber(const DialogItem& label, const DialogItem& edit, int minimum, int maximum) {
  std::string name = label.text;
  std::erase(name, '&');
  if (name.ends_with(':')) name.pop_back();
  UMessage(messageText(kOutOfRange, name, minimum, maximum).c_str());
  platform::focusControl(UDWindow(), edit.id);
}

}  // namespace

int UDIsButtonChecked(int id) {
  const DialogItem* button = findControl(currentDialog(), id);
  if (!button || button->itemClass != kButtonItem) {
    if (DebugEnabled) ComErrInt(32679, id);
    return 2;
  }
  // Before the window opens, the answer is the value that beginControl() will set.
  return UDWindow() ? platform::checkState(UDWindow(), id) : button->value;
}

void UDSetButtonState(int id, int state) {
  DialogItem* button = findControl(currentDialog(), id);
  if (!button) {
    if (DebugEnabled) ComErrInt(32675, id);
    return;
  }
  // Kept in the item as well, because beginControl() sets the button from it and
  // UDIsButtonChecked() reads it while there is no window.
  button->value = state;
  platform::setCheckState(UDWindow(), button->id, state);
}

// A result of 1 does not mean that there is a number: a blank or greyed field also gives 1, with
// kNoValue as the value. 0 means that no edit field follows the label or that the number was
// refused, and the person has been told of the latter.
int UDGetInt(int id, int* value, int minimum, int maximum) {
  *value = ud::kNoValue;
  const DialogItem* label = findControl(currentDialog(), id);
  const DialogItem* edit = fieldAfter(label, false);
  if (!edit) {
    if (DebugEnabled) ComErrInt(32673, id);
    return 0;
  }
  const std::string text = platform::controlText(UDWindow(), edit->id);
  if (edit->isGreyed() || text.find_first_not_of(" \t") == std::string::npos) return 1;
  const long long number = std::strtoll(text.c_str(), nullptr, 10);
  // Equal limits switch the check off. Then strtoll takes what it can: "12 cm" gives 12 and "abc"
  // gives 0, and 3000000000 is brought down to INT_MAX below.
  if (minimum != maximum && !isNumberWithin(text, number, minimum, maximum)) {
    refuseNumber(*label, *edit, minimum, maximum);
    return 0;
  }
  *value = static_cast<int>(std::clamp<long long>(number, INT_MIN, INT_MAX));
  return 1;
}

int UDSetIntText(int id, int value) {
  const DialogItem* edit = fieldAfter(findControl(currentDialog(), id), false);
  if (!edit) return 0;
  platform::setControlText(UDWindow(), edit->id, messageText(kNumberText, value));
  return 1;
}

int UDGetText(int id, char* text, int size) {
  const DialogItem* field = fieldAfter(&needControl(id, 32617), true);
  // A missing or greyed field reads as empty text, so the buffer is still filled.
  const bool readable = field && !field->isGreyed();
  return giveText(readable ? platform::controlText(UDWindow(), field->id) : "", text, size);
}

int UDGetTextUpper(int id, char* text, int size) {
  // Checked here first so that a wrong id is reported with this function's own code and not with
  // that of UDGetText().
  needControl(id, 32619);
  UDGetText(id, text, size);
  LstrToUpper(text, text);
  return 1;
}

// Reads the control with this id itself, not the field after it. If it is greyed, the buffer stays
// as the caller left it, whereas UDGetText() empties it.
int UDGetItemText(int id, char* text, int size) {
  const DialogItem& item = needControl(id, 32618);
  if (item.isGreyed()) return 1;
  return giveText(platform::controlText(UDWindow(), item.id), text, size);
}

int UDSetEntry(int id, const char* text) {
  const DialogItem* field = fieldAfter(findControl(currentDialog(), id), true);
  if (!field) return 0;
  if (field->itemClass == kComboItem) {
    const bool wholeOnly = std::strcmp(text, "-") == 0;  // stands for several different values
    // A combo box first looks for a matching entry to select. Without one, the text is written
    // into the box as into an edit field.
    const int entry = platform::findEntry(UDWindow(), field->id, text, wholeOnly);
    if (entry >= 0) {
      platform::selectEntry(UDWindow(), field->id, entry);
      return 1;
    }
  }
  platform::setControlText(UDWindow(), field->id, text);
  return 1;
}

void UDEnable(int id, int state) {
  if (!currentDialog()) return;
  const bool enabled = state != ud::kGreyed;
  for (DialogItem& item : currentDialog()->items) {
    // All items with this id change together, such as a label and its field. The id 0 matches
    // none.
    if (item.userId != id || !id) continue;
    // The style is changed too, since dialogSpec() passes it on when the window is made. Any state
    // but kGreyed enables.
    item.style = enabled ? item.style & ~platform::kGreyed : item.style | platform::kGreyed;
    platform::enableControl(UDWindow(), item.id, enabled);
    platform::showControl(UDWindow(), item.id);
  }
}

void UDSetFocus(int id) {
  if (!currentDialog()) ComErrVoid(31301);
  const std::vector<DialogItem>& items = currentDialog()->items;
  // A field is preferred to a label with the same id. Only when no field has the id does the
  // control found by findControl() take the focus.
  const auto field = std::find_if(items.begin(), items.end(), [id](const DialogItem& item) {
    return item.userId == id && (item.itemClass == kEditItem || item.itemClass == kComboItem ||
                                 item.itemClass == kListItem);
  });
  const DialogItem* item = field == items.end() ? findControl(currentDialog(), id) : &*field;
  if (!item) ComErrVoid(31301);
  if (UDWindow()) {
    platform::focusControl(UDWindow(), item->id);
  } else {
    // There is nothing to focus yet, so begin() does it from this index once the window is there.
    currentDialog()->initialFocus = item->number;
  }
}

// ---------------------------------------------------------------- passing things along

void UDGetString(char* text) {
  // The size comes from the passed text and not from the caller, so nothing is cut and the buffer
  // must be large enough. For a text from UDSetString() that is at most 256 bytes, with the
  // closing zero.
  const std::string& passed = needDialog(31344).passedText;
  giveText(passed, text, static_cast<int>(passed.size()) + 1);
}
void UDSetString(const char* text) {
  constexpr size_t kLongest = 255;
  needDialog(31345).passedText = platform::fitting(text, kLongest);
}
int UDGetUserValue() { return needDialog(31346).passedNumber; }
void UDSetUserValue(int value) { needDialog(31347).passedNumber = value; }
