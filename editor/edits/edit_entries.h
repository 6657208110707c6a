// Entries of the open edit: what is noted in them, and changes to all that are selected.
#pragma once

#include <cstdint>
#include <vector>

#include "zibdb/edit_level.h"
#include "zibdb/latest.h"
#include "zibdb/scratch.h"

/// Noted in an entry beside AltFlag.
enum ToolEntryFlag : int16_t {
  kAltPicked = 0x0004,
  kAltSegmentGrabbed = 0x0008,  ///< of an outline: not a corner
  kAltMoved = 0x0020,
  /// Of a connection that stays: the edit has changed more than its ends' places, so that a repair
  /// must not begin again from the stored one. Of a deleted one: it is only cut off.
  kAltRejoined = 0x0040,
  kAltUndrawn = 0x0200,
  kAltContext = 0x1000,  ///< carried along, not selected
  kAltJustPicked = 0x2000,
};

namespace edits {

inline bool isSelected(const AltView& entry) {
  return !(entry.flags & (int{kAltDeleted} | kAltContext));
}

inline std::vector<AltView> selectedEntries(int kind) {
  std::vector<AltView> entries = editEntries(kind);
  std::erase_if(entries, [](const AltView& entry) { return !isSelected(entry); });
  return entries;
}

inline std::vector<int> selectedIds(int kind) {
  std::vector<int> ids;
  for (const AltView& entry : selectedEntries(kind)) ids.push_back(entry.id);
  return ids;
}

template <class Record>
const Record& recordOf(const AltView& entry) {
  return *static_cast<const Record*>(AltLoadPtr(entry.index)->record);
}

/// Calls change(record, entry) for the edit's selected records of a kind, and stores both.
template <class Record, class Change>
void changeSelected(int kind, Change change) {
  const Scratch<Record> record;
  for (AltView entry : selectedEntries(kind)) {
    AltLoad(entry.index, &entry, record.get());
    change(*record, entry);
    AltStore(&entry, record.get());
  }
}

}  // namespace edits
