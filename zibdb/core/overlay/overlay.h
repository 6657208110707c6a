// The undo overlay of a database: what the open edit has changed, and what the last one replaced.
//
// Two lists of entries, one shape. In the open edit an entry holds the record that the caller
// wants; a commit writes it to its table and leaves in its place what brings the old state back,
// so that the same list, with its marks turned round, is the edit that undoes it.
//
// An entry whose record is in no table (deleted by the commit, or lost to a deletion outside the
// overlay) is `gone`. It keeps an id, since other entries may refer to it by that: one of the
// highest, which no table reaches.
#pragma once

#include <array>
#include <cstddef>
#include <memory>
#include <string>
#include <vector>

#include "zibdb/overlay.h"
#include "zibdb/records.h"

constexpr int kOverlayKinds = 31;  ///< kinds 1 to 30
constexpr int kMaxLevels = 2001;

/// A copy of a record in its own length.
using RecordCopy = std::unique_ptr<std::byte[]>;
RecordCopy copyOfRecord(int kind, const void* record);
int lengthOfRecord(int kind, const void* record);  ///< net nodes too

/// What an enclosing level had made of an entry when a deeper one first wrote it.
struct EarlierState {
  AltView view;
  RecordCopy record;
  std::unique_ptr<EarlierState> older;
};

struct OverlayEntry : AltEntry {
  RecordCopy copy;    ///< `record` points into it
  RecordCopy stored;  ///< the table's record when the entry was made, null when there was none
  std::unique_ptr<EarlierState> older;
  bool gone = false;
  bool keptForUndo = false;  ///< changed not by the edit but by the deletions in it

  void hold(RecordCopy next) {
    copy = std::move(next);
    record = copy.get();
  }
  bool isVoid() const { return (~view.flags & (kAltCreated | kAltDeleted)) == 0; }
  bool isCreated() const { return (view.flags & kAltCreated) && !isVoid(); }
  bool isDeleted() const { return view.flags & kAltDeleted; }
  void makeVoid() { view.flags |= kAltCreated | kAltDeleted; }
};

/// Entries by number (from 1, in the order of their making) and by kind and id.
class EntryList {
 public:
  int size() const { return int(entries_.size()); }
  bool has(int number) const { return number >= 1 && number <= size(); }
  OverlayEntry& at(int number) { return entries_[number - 1]; }
  OverlayEntry* find(int kind, int id);
  OverlayEntry* findNode(int net, int node);
  const std::vector<int>& ofKind(int kind) const { return ofKind_[kind]; }

  OverlayEntry& add(int kind, int id);
  void removeNewest();
  void removeIf(bool (*goes)(const OverlayEntry&));  ///< the others get new numbers
  void clear();
  void idsChanged(int kind);  ///< to be called after the ids in the entries were changed

  auto begin() { return entries_.begin(); }
  auto end() { return entries_.end(); }

 private:
  int& numberById(int kind, int id);

  std::vector<OverlayEntry> entries_;
  std::array<std::vector<int>, kOverlayKinds> ofKind_;
  std::array<std::vector<int>, kOverlayKinds> byId_;
};

/// The board as it was before work that wrote the tables directly, in a file. When that work has
/// changed nothing, the last edit can still be undone.
struct UndoFile {
  int brackets = 0;       ///< open AltPushUndoFile calls
  bool saved = false;     ///< by the open bracket
  bool inForce = false;   ///< the next undo takes the file
  bool outdated = false;  ///< by the open edit, unless that is discarded

  /// When the open bracket began, beside what it has saved.
  struct Before {
    unsigned otherChanges = 0;
    std::string tracksAndMarkers = {};
    EntryList undo;
    unsigned lastEdit = 0;
    int pendingAfterUndo = 0;
    bool inForce = false;
  } before = {};
};

struct Overlay {
  EntryList edit;  ///< empty while no level is open
  EntryList undo;  ///< the last commit's; kept during an edit, which may yet be discarded
  std::vector<std::vector<int>> levels;       ///< numbers of the entries that each open level wrote
  bool written = false;                       ///< something was put since the outermost AltPush
  std::array<bool, kOverlayKinds> deleted{};  ///< kinds that lost records since the edit began
  bool revert = false;
  int walkKind = 0, walkPlace = 0;  ///< of AltWalkKind
  UndoFile file;

  int aftermaths = 0;        ///< how many live (aftermath.h)
  bool recording = false;    ///< the innermost is undone with the edit
  bool noted = false;        ///< the tables have changed under it
  unsigned lastEdit = 0;     ///< its number
  unsigned takenBack = 0;    ///< the number of the Undo that the next one brings back
  int pendingAfterUndo = 0;  ///< repairs that Undo takes back, and that are due again then

  int depth() const { return int(levels.size()); }
};

/// The table's record, for an attribute the one with the keys in `like`; null when it has none.
RecordCopy storedRecord(int kind, int id, const void* like);

/// The record without what nobody has made.
std::string essenceOf(int kind, const void* record);

/// Takes what the edit's deletions will change into the edit.
void joinDependents(EntryList& edit);

/// In an aftermath: keeps what the edit is about to replace, before deletions cut it loose.
void noteEdit(Overlay& overlay);

/// The ids that callers follow (edit_level.h) go along; beyond the table they become 0.
void moveFollowedIds(int kind, const std::vector<int16_t>& to);
void dropLostFollowedIds();

/// Writes the edit to the tables and turns it into the undo buffer.
void installEdit(Overlay& overlay);

constexpr int kNoId = 32767;  ///< above every id

/// Kinds whose records have ids that their table gives out.
constexpr bool hasIds(int kind) {
  return kind >= kKindLayer && kind != kKindAttribute && kind != kKindPinMap && kind != kKindNode;
}

std::vector<int16_t> sameIds();  ///< by id, 0 to 32767

/// Where the ids of a kind go.
struct IdMove {
  int kind;
  std::vector<int16_t> to;
  std::vector<int16_t> toNew;  ///< for what refers to them from new records, empty: the same

  const std::vector<int16_t>& mapFor(const OverlayEntry& entry) const {
    return toNew.empty() || !entry.isCreated() ? to : toNew;
  }
  int newId(const OverlayEntry& entry) const { return mapFor(entry)[entry.view.id]; }
};

/// Takes a list's ids and references along. What is gone gets ids out of the way.
void moveIds(EntryList& list, IdMove move);

/// Turns the undo buffer into the open edit that takes the last one back.
void openUndo(Overlay& overlay);

void forgetUndoFile(Overlay& overlay);
bool restoreUndoFile(bool gridDoubled);  ///< false: the board is as it was
