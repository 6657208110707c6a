// Filling and reading the combo and list boxes of the current dialog. Entries count from 1.
#include <algorithm>
#include <cstring>

#include "zibdb/base.h"
#include "zibdb/tools/dialogs/dialog_kit.h"

namespace {

// Only combo and list boxes are searched, so a label with the same id is passed over. ComErrInt
// must not return, as the lines after it use the dialog and the entry found.
DialogItem& needList(int id, int code) {
  Dialog* dialog = currentDialog();
  if (!dialog) ComErrInt(code, id);
  const auto list =
      std::find_if(dialog->items.begin(), dialog->items.end(), [id](const DialogItem& item) {
        return item.userId == id && (item.itemClass == kComboItem || item.itemClass == kListItem);
      });
  if (list == dialog->items.end()) ComErrInt(code, id);
  return *list;
}

/// The box whose entries can be selected one by one, after checking the entry's number.
const DialogItem& needSelectable(int id, int entry) {
  const DialogItem& list = needList(id, 32662);
  if (list.itemClass == kComboItem) ComErrInt(32662, id);
  // The numbers run from 1 to the count in the open window, so an empty box refuses every number.
  if (entry < 1 || entry > platform::entryCount(UDWindow(), list.id)) ComErrInt(32660, entry);
  return list;
}

}  // namespace

void UDAddListString(int id, const char* text, int value) {
  DialogItem& list = needList(id, 32637);
  // Until the window exists, entries are kept in the item, and beginControl() puts them into the
  // box. Later ones go straight to the box and are not kept.
  if (UDWindow()) {
    platform::addEntry(UDWindow(), list.id, text, value);
  } else {
    list.entries.push_back({text, value});
  }
}

void UDDeleteListString(int id, int entry) {
  // The platform counts from 0: entry 3 here is its entry 2.
  platform::removeEntry(UDWindow(), needList(id, 32647).id, entry - 1);
}

void UDClearList(int id) {
  DialogItem& list = needList(id, 32647);
  list.entries.clear();
  platform::clearEntries(UDWindow(), list.id);
}

int UDGetListCount(int id) {
  const DialogItem& list = needList(id, 32669);
  return UDWindow() ? platform::entryCount(UDWindow(), list.id)
                    : static_cast<int>(list.entries.size());
}

int UDGetListSel(int id) { return platform::selectedEntry(UDWindow(), needList(id, 32667).id) + 1; }

int UDGetListString(int id, int entry, char* text, int size) {
  const DialogItem& list = needList(id, 32664);
  if (entry < 1 || entry > platform::entryCount(UDWindow(), list.id)) ComErrInt(32664, entry);
  const std::string found = platform::entryText(UDWindow(), list.id, entry - 1);
  // The closing zero needs a place too: with a size of 10, nine characters pass and ten are an
  // error. The strcpy below depends on this.
  if (static_cast<int>(found.size()) >= size) ComErrInt(32663, size);
  std::strcpy(text, found.c_str());
  return 1;
}

int UDIsListSelected(int id, int entry) {
  return platform::isEntrySelected(UDWindow(), needSelectable(id, entry).id, entry - 1);
}

void UDSetListSelected(int id, int entry, int selected) {
  platform::setEntrySelected(UDWindow(), needSelectable(id, entry).id, entry - 1, selected);
}

int UDGetComboValue(int id) {
  const int combo = needList(id, 32668).id;
  const int entry = platform::selectedEntry(UDWindow(), combo);
  // A negative index means that nothing is selected, and there is no entry to ask for its value.
  return entry < 0 ? ud::kNoValue : static_cast<int>(platform::entryData(UDWindow(), combo, entry));
}

int UDGetComboText(int id, char* text, int size) {
  const std::string shown = platform::controlText(UDWindow(), needList(id, 32666).id);
  // Longer text is cut, not refused: size 4 makes "lamps" into "lam". A size of 0 leaves the
  // buffer untouched.
  if (size > 0) text[shown.copy(text, size - 1)] = '\0';
  return 1;
}
