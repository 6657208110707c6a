// Describing a dialog. Every entry takes its size from its text, so that nobody gives coordinates.
#include <algorithm>
#include <cstring>
#include <utility>

#include "messages/library.h"
#include "platform/text.h"
#include "zibdb/base.h"
#include "zibdb/dialog_rows.h"
#include "zibdb/tools/dialogs/dialog_kit.h"

namespace {

using namespace texts::dialog_kit;

constexpr size_t kMostDialogs = 5;
constexpr size_t kDeepestGroup = 32;
constexpr size_t kLongestText = 255;
constexpr int kFullRow = 100;  ///< more than any row has: the next entry of N in a row begins one

// Owns the dialogs; current and the outer links merely point to them. The pointers stay good when
// the vector grows, because each Dialog has its own allocation.
std::vector<std::unique_ptr<Dialog>> dialogs;
Dialog* current = nullptr;

std::string shortened(const char* text) {
  return std::string(platform::fitting(text, kLongestText));
}
int lengthOf(const std::string& text) { return static_cast<int>(text.size()); }
int numberOfId(int id) { return id & 0xFFFF; }  // controls know the lower half only

std::string titleOf(int titleId, const char* title) {
  const bool given = title && *title;
  char message[kLongestText + 1];
  // A given title hides the message with this id, so debug mode checks the id here even though its
  // text is not shown.
  if (given && DebugEnabled && !LangTest(titleId, kLongestText, message))
    ComErrInt(3130920, titleId);
  return shortened(given ? title : LangStr(titleId));
}

/// Whether an entry with this row code begins a row.
bool startsRow(int& inRow, int row) {
  // The codes for a new row and the same row leave the counter alone. For a code N it runs from 1
  // to N: with 3, kFullRow is followed by 1, 2, 3 and 1 again, and each 1 begins a row.
  if (row == ud::kNewRow || row == ud::kSameRow) return row == ud::kNewRow;
  inRow = inRow < row ? inRow + 1 : 1;
  return inRow == 1;
}

// The reference is good only until the next entry is added, since items may then move.
DialogItem& addItem(int row, int id, int itemClass) {
  return current->items[UDNewItem(row, id, itemClass)];
}

// Reading the flag clears it, so only the first text or button after the start of an unlabelled
// group begins a tab group.
unsigned takeTabGroup() {
  return std::exchange(current->startsTabGroup, false) ? platform::kGroupStart : 0u;
}

unsigned greyedUnless(bool enabled) { return enabled ? 0u : platform::kGreyed; }
// Any number but 0 counts as enabled, including the negative line counts of UDAddItem and the
// states from 2 up of UDAddButton.
bool isEnabled(int kind, int enabled) { return enabled && !(kind & ud::kGreyed); }

/// The bits that tell what an entry is, in the words of the desktop.
struct KindStyle {
  int kind;
  unsigned style;
};

constexpr KindStyle kTextStyles[] = {{ud::kLeftText, platform::kLeftText},
                                     {ud::kCentredText, platform::kCentredText},
                                     {ud::kRightText, platform::kRightText},
                                     {ud::kIcon, platform::kIconText}};
constexpr KindStyle kButtonStyles[] = {
    {ud::kPushButton, platform::kPushButton}, {ud::kDefaultButton, platform::kDefaultButton},
    {ud::kCheckBox, platform::kCheckBox},     {ud::kRadioButton, platform::kRadioButton},
    {ud::kThreeState, platform::kThreeState}, {ud::kFrame, platform::kGroupFrame}};
constexpr KindStyle kComboStyles[] = {{ud::kOpenCombo, platform::kSimpleCombo},
                                      {ud::kDropDown, platform::kDropDown},
                                      {ud::kDropDownList, platform::kDropDownList}};

template <size_t N>
unsigned styleOf(int kind, const KindStyle (&styles)[N], int code) {
  // These two bits may accompany any kind and are ignored in the comparison. Any other extra bit
  // would prevent a match and end in the error below.
  constexpr int kForEveryKind = ud::kSorted | ud::kGreyed;
  for (const KindStyle& known : styles)
    if (known.kind == (kind & ~kForEveryKind)) return known.style;
  ComErrVoid(code);
}

/// A label and its control stay together in a group of their own.
void beginLabelled(int id, const char* label, int row, int labelRow, bool enabled) {
  // The group stays open for the control, and the caller must close it with UDEndGroup. Having no
  // label of its own, it lets the text that follows begin the tab group.
  UDBeginGroup(0, row, 1);
  UDAddItem(ud::kLeftText, id, label, labelRow, enabled);
}

int addEdit(int kind, int id, const char* label, int row, int width, const char* text, int number,
            int enabled) {
  const bool usable = isEnabled(kind, enabled);
  beginLabelled(id, label, row, ud::kNewRow, usable);
  // The label has the id itself and the control the next one, so callers must leave id + 1 free.
  // Both carry id as userId.
  DialogItem& edit = addItem(ud::kSameRow, id + 1, kEditItem);
  edit.userId = id;
  edit.style = platform::kTabStop | greyedUnless(usable);
  edit.own = {(width + 1) * kLetterWidth, kLineHeight + 4};
  // Contents are set only if enabled is exactly 1. A text goes before the number, which is used
  // when the text is empty.
  if (enabled == 1) edit.text = shortened(text ? text : "");
  if (enabled == 1 && edit.text.empty()) edit.value = number;
  return UDEndGroup();
}

}  // namespace

Dialog* currentDialog() { return current; }

CurrentDialog::CurrentDialog(Dialog& dialog) : before_(std::exchange(current, &dialog)) {}
// Restores what was current before, so these objects must end in the reverse order of their
// creation.
CurrentDialog::~CurrentDialog() { current = before_; }

void closeCurrentDialog() {
  // The outer dialog is read before the erase, which destroys the closed dialog and its link with
  // it.
  Dialog* const closed = std::exchange(current, current->outer);
  std::erase_if(dialogs, [closed](const auto& dialog) { return dialog.get() == closed; });
}

DialogItem* findControl(Dialog* dialog, int id) {
  if (!dialog) return nullptr;
  // Groups and spacers are passed over. The search starts at the end, where an entry that was just
  // added is found at once.
  const auto found = std::find_if(
      dialog->items.rbegin(), dialog->items.rend(),
      [id](const DialogItem& item) { return item.isControl() && item.id == numberOfId(id); });
  return found == dialog->items.rend() ? nullptr : &*found;
}

int UDCreate(DialogCallback callback, int titleId, const char* title) {
  if (dialogs.size() == kMostDialogs) {
    UMessage(LangStr(kTooManyDialogs));
    return 0;
  }
  auto dialog = std::make_unique<Dialog>();
  dialog->callback = callback;
  dialog->title = titleOf(titleId, title);
  dialog->titleId = titleId;
  // One counter for the outermost group, which is thereby open. UDNewItem and UDEndGroup take an
  // empty list as a closed dialog.
  dialog->inRow = {kFullRow};
  // Converts the caption to dialog units: a height of 19 with a vertical unit of 16 gives 19 * 8 /
  // 16 = 9, and 17 with the margin of 8.
  const int captionHeight = platform::captionHeight() * kLineHeight /
                            platform::verticalUnit(platform::DialogFont::System);
  // Entry 0 is added directly, because UDNewItem would still work on the dialog that was current
  // before.
  dialog->items.push_back({.itemClass = kGroupBegin,
                           .own = {lengthOf(dialog->title) * kLetterWidth, captionHeight + 8}});
  dialog->outer = std::exchange(current, dialog.get());
  dialogs.push_back(std::move(dialog));
  return 1;
}

int UDNewItem(int row, int id, int itemClass) {
  constexpr int kHighestRowCode = 32;
  // A running dialog takes no more: its outermost group is closed.
  if (!current || current->inRow.empty()) ComErrInt(31106, id);
  if (row < 0 || row > kHighestRowCode) ComErrInt(31107, row);
  id = numberOfId(id);
  std::vector<DialogItem>& items = current->items;
  // Id 0 may occur repeatedly, as spacers, group ends and unlabelled groups have it. The
  // comparison uses the lower 16 bits, so -1 counts as 65535 and can be used once in a dialog.
  if (id && std::any_of(items.begin(), items.end(), [id](auto& item) { return item.id == id; }))
    ComErrInt(31109, id);
  const int number = static_cast<int>(items.size());
  items.push_back({.itemClass = itemClass, .number = number, .id = id});
  items.back().startsRow = startsRow(current->inRow.back(), row);
  // Only a code for N in a row is remembered; for the two plain codes inRow stays 0.
  if (row > ud::kSameRow) items.back().inRow = row;
  return number;
}

int UDBeginGroup(int labelId, int row, int enabled) {
  // The group itself counts in the row of the group around it, since its own counter is added only
  // at the end.
  DialogItem& group = addItem(row, labelId, kGroupBegin);
  group.userId = labelId;
  if (labelId) {
    group.text = shortened(LangStr(labelId));
    group.own.width = (lengthOf(group.text) + 1) * kLetterWidth;
    group.style = platform::kGroupFrame | platform::kGroupStart | greyedUnless(enabled);
  }
  // A labelled group has the mark for a tab group in its own style, so only an unlabelled one
  // passes it on to the next text or button.
  current->startsTabGroup = !labelId;
  // The outermost group counts too, which leaves room for 31 groups within one another inside it.
  if (current->inRow.size() == kDeepestGroup) ComErrInt(32622, labelId);
  current->inRow.push_back(kFullRow);
  return 1;
}

int UDEndGroup() {
  if (!current || current->inRow.empty()) ComErrVoid(32622);
  // The end must be added before its counter goes. For the outermost group the list is empty
  // afterwards, and UDNewItem would refuse the entry.
  addItem(ud::kNewRow, 0, kGroupEnd);
  current->inRow.pop_back();
  current->startsTabGroup = false;
  return 1;
}

int UDAddItem(int kind, int id, const char* text, int row, int enabled) {
  DialogItem& item = addItem(row, id, kTextItem);
  item.userId = id;
  item.text = shortened(text);
  item.style =
      styleOf(kind, kTextStyles, 32629) | greyedUnless(isEnabled(kind, enabled)) | takeTabGroup();
  // Ten letters give 11 * 4 * 7 / 8 = 38 units, and 42 with the letter's width added below.
  item.own = {(lengthOf(item.text) + 1) * kLetterWidth * 7 / 8, kLineHeight};
  if (kind & ud::kIcon) {
    constexpr DialogSize kIconSize = {16, 16};
    item.own = kIconSize;
  }
  item.own.width += kLetterWidth;
  // A negative value means enabled and tells the number of lines: -3 adds two lines to the first,
  // so the height is 3 * 8 + 2 = 26.
  if (enabled < 0) item.own.height += (-enabled - 1) * kLineHeight;
  item.own.height += 2;
  return 1;
}

// State 0 greys the button, 1 makes it usable, and from 2 up it is undetermined. The style must be
// complete before UDSetText, which chooses the size by it.
int UDAddButton(int kind, int id, int row, int checked, int state) {
  DialogItem& button = addItem(row, id, kButtonItem);
  const bool usable = isEnabled(kind, state);
  button.style = styleOf(kind, kButtonStyles, 32628) | greyedUnless(usable) | takeTabGroup();
  button.style |= kind & ud::kFrame ? platform::kGroupStart : platform::kTabStop;
  button.userId = id;

  const bool undetermined = usable && state >= 2;
  button.value = usable && checked ? 1 : 0;
  if (kind & (ud::kCheckBox | ud::kThreeState)) {
    if (undetermined) {
      button.value = 2;
      // A plain check box turns into one with three states, so that it can show the value 2.
      button.style = (button.style & ~kButtonKind) | platform::kThreeState;
    }
  } else if (!(kind & ud::kRadioButton) || undetermined) {
    // Push buttons and frames have no state, and an undetermined radio button starts unchecked.
    button.value = 0;
  }
  char text[kLongestText + 1];
  // Without a message for this id the button keeps an empty text and no size until UDSetText is
  // called for it.
  return LangTest(id, kLongestText, text) ? UDSetText(id, id, text) : 1;
}

int UDSetText(int id, int userId, const char* text) {
  DialogItem* item = findControl(current, id);
  if (!item) ComErrInt(32671, id);
  if (item->itemClass != kButtonItem && DebugEnabled) ComErrLong(32678, id);
  item->userId = userId;
  item->text = shortened(text);
  item->own = {(lengthOf(item->text) + 2) * kLetterWidth, kLineHeight + 2};
  if (item->isPushButton()) {
    constexpr int kLeastWidth = 10 * kLetterWidth;  // OK is as wide as Cancel
    // OK needs (2 + 2) * 4 = 16 units and Cancel 32, so both get 40. The height becomes 12.
    item->own = {std::max(item->own.width, kLeastWidth), item->own.height + 2};
  } else if (item->hasFrame()) {
    item->own.height = 0;
  } else if (item->itemClass == kButtonItem) {
    constexpr int kBoxWidth = 8;
    item->own.width += kBoxWidth;
  }
  platform::setControlText(current->window, item->id, item->text);
  return 1;
}

int UDAddCombo(int kind, int id, const char* label, int width, int lines, int row, int enabled) {
  const bool usable = isEnabled(kind, enabled);
  // With the label beside it the combo shares the label's row. Otherwise the row code places both
  // the group and, inside it, the combo.
  const int comboRow = kind & ud::kLabelBeside ? ud::kSameRow : row;
  // Must be cleared before styleOf, which knows no kind with this bit.
  kind &= ~ud::kLabelBeside;
  beginLabelled(id, label, row, ud::kNewRow, enabled);
  DialogItem& combo = addItem(comboRow, id + 1, kComboItem);
  combo.userId = id;
  combo.style = styleOf(kind, kComboStyles, 32625) | platform::kTabStop | greyedUnless(usable);
  if (kind & ud::kSorted) combo.style |= platform::kSortedCombo;
  // A list that is always open takes the height of its lines, 40 units for 5. The others take 16,
  // and their lines are kept for when they open.
  combo.own = {width * kLetterWidth, kind & ud::kOpenCombo ? lines * kLineHeight : 16};
  combo.lines = lines;
  return UDEndGroup();
}

int UDAddComboId(int kind, int id, int width, int lines, int row, int enabled) {
  return UDAddCombo(kind, id, LangStr(id), width, lines, row, enabled);
}

int UDAddComboText(int kind, int id, const char* label, int width, int lines, int row,
                   int enabled) {
  return UDAddCombo(kind, id, label, width, lines, row, enabled);
}

int UDAddListbox(int kind, int id, int width, int height, int row, int enabled) {
  const bool usable = isEnabled(kind, enabled);
  beginLabelled(id, LangStr(id), row, ud::kNewRow, enabled);
  DialogItem& list = addItem(row, id + 1, kListItem);
  list.userId = id;
  list.style = platform::kTabStop | greyedUnless(usable);
  if (kind & ud::kMultipleSelection) {
    list.style |= platform::kMultipleSelection;
  } else if (kind & ud::kExtendedSelection) {
    list.style |= platform::kExtendedSelection;
  } else {
    // A list with single selection is sorted even without kSorted; the other two are sorted only
    // with it.
    list.style |= platform::kSortedList;
  }
  if (kind & ud::kSorted) list.style |= platform::kSortedList;
  list.own = {width * kLetterWidth, height * kLineHeight};
  return UDEndGroup();
}

int UDAddEdit(int kind, int id, int row, int width, const char* text, int number, int enabled) {
  return addEdit(kind, id, LangStr(id), row, width, text, number, enabled);
}

int UDAddEditText(int kind, int id, const char* label, int row, int width, const char* text,
                  int enabled) {
  // -1 is also what DialogItem starts with, so an empty text leaves the edit without a number.
  return addEdit(kind, id, label, row, width, text, -1, enabled);
}

// Takes four ids in a row: label, bar, units and edit. The units' id goes unused when there are
// none.
int UDAddScrollEdit(int kind, int id, int row, const char* units, int width, int number,
                    int minimum, int maximum, int enabled) {
  const bool usable = isEnabled(kind, enabled);
  const size_t first = current ? current->items.size() : 0;
  beginLabelled(id, LangStr(id), row, ud::kSameRow, usable);
  // Takes back the 2 units that UDAddItem adds, so that the label is as high as the bar, 8 units.
  current->items.back().own.height -= 2;
  int barWidth = current->items.back().own.width;

  UDBeginGroup(0, ud::kSameRow, 1);
  // Kept as an index, because adding the units may move the entries and would invalidate a
  // reference.
  const int bar = UDNewItem(ud::kSameRow, id + 1, kScrollItem);
  if (units && *units) {
    UDAddItem(ud::kCentredText, id + 2, units, ud::kSameRow, usable);
    barWidth = current->items.back().own.width;
  }
  UDEndGroup();
  DialogItem& scroll = current->items[bar];
  constexpr int kLeastBar = 24 * kLetterWidth;  // so that bars above each other are alike
  // The bar is as wide as the units, or as the label if there are none, but at least 24 * 4 = 96.
  scroll.own = {std::max(barWidth, kLeastBar), kLineHeight};
  // The bar is no tab stop; of the two controls only the edit is.
  scroll.style = greyedUnless(usable);
  scroll.value = enabled == 1 ? number : 0;
  scroll.minimum = minimum;
  scroll.maximum = maximum;

  UDAddSpace(ud::kSameRow);
  DialogItem& edit = addItem(ud::kSameRow, id + 3, kEditItem);
  edit.own = {(width + 2) * kLetterWidth, kLineHeight + 4};
  edit.style = platform::kRightAligned | platform::kTabStop | greyedUnless(usable);
  if (enabled == 1) edit.value = number;
  UDEndGroup();
  // Covers everything added since first, with groups and spacer, so that callers find the whole
  // set under the label's id.
  for (size_t i = first; i < current->items.size(); ++i) current->items[i].userId = id;
  return 1;
}

int UDAddSpace(int row) {
  addItem(row, 0, kSpacer).own = {2, 2};
  return 1;
}

// Gives the letter after the first '&' as a capital: "Save &as" gives 'A'. Without a mark the
// result is 0.
int parseAccel(const char* text) {
  const char* mark = std::strchr(text, '&');
  return mark ? platform::upperCase(mark[1]) : 0;
}
