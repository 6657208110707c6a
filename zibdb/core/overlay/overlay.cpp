// Writing records into the open edit, and reading them back through it.
#include "zibdb/core/overlay/overlay.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/edit_level.h"
#include "zibdb/last_edit.h"
#include "zibdb/scratch.h"

namespace {

Overlay& overlayFor(int code, int place) { return *requireDb(code, place).overlay; }

// Kinds index arrays of kOverlayKinds, so 1 to 30 pass while 0 and 31 are reported.
void checkKind(int code, int kind) {
  if (kind < 1 || kind >= kOverlayKinds) ComErrInt(code, kind);
}

// Unlike checkKind, this treats a kind out of range as having no entry, and the caller goes on to
// the table.
OverlayEntry* openEntry(Overlay& overlay, int kind, int id) {
  return kind > 0 && kind < kOverlayKinds ? overlay.edit.find(kind, id) : nullptr;
}

OverlayEntry& entryAt(Overlay& overlay, int index, int code) {
  if (!overlay.edit.has(index)) ComErrInt(code, index);
  return overlay.edit.at(index);
}

// The length is read from the source record, so `to` needs room for the longest record of the
// kind.
void copyOut(int kind, const void* from, void* to) {
  std::memcpy(to, from, lengthOfRecord(kind, from));
}

/// Puts a record into an entry, keeping what an enclosing level had there.
void write(Overlay& overlay, OverlayEntry& entry, const void* record) {
  RecordCopy next = copyOfRecord(entry.view.kind, record);  // `record` may be the entry's own
  const int depth = overlay.depth();
  // Only the first write at a depth saves the earlier state. An entry made at depth 1 and written
  // twice at depth 2 has one older state, that of depth 1; the second write just replaces the
  // copy.
  if (entry.view.depth != depth) {
    entry.older = std::make_unique<EarlierState>(
        EarlierState{entry.view, std::move(entry.copy), std::move(entry.older)});
    entry.view.depth = depth;
    // The level lists each entry it wrote once, by number.
    overlay.levels.back().push_back(entry.view.index);
  }
  entry.hold(std::move(next));
  overlay.written = true;
}

// Needs an open level, since it appends to the newest one. The reference lasts only until the next
// entry is added, as the entries lie in a vector.
OverlayEntry& addEntry(Overlay& overlay, int kind, int id, int key2, int obj, const void* record) {
  OverlayEntry& entry = overlay.edit.add(kind, id);
  entry.view.depth = overlay.depth();
  entry.view.key2 = int16_t(key2);
  entry.view.obj = int16_t(obj);
  entry.hold(copyOfRecord(kind, record));
  overlay.levels.back().push_back(entry.view.index);
  overlay.written = true;
  return entry;
}

/// Whether an entry counts for the calls that look for the first one of its kind.
bool stays(const OverlayEntry& entry) {
  if (entry.isDeleted() || entry.gone) return false;
  return entry.view.kind != kKindObstacle ||
         !(static_cast<const DbObs*>(entry.record)->flags & kObsNotInExtents);
}

}  // namespace

// Node entries have a fixed size that DbSizeOf is not asked for; for other kinds the length
// depends on the record's content, so it must be filled in before this is called.
int lengthOfRecord(int kind, const void* record) {
  const int length = kind == kKindNode ? int(sizeof(DbNode)) : DbSizeOf(kind, record);
  if (length < 0 || length > kMaxRecordSize) ComErrInt(5255020, length);
  return length;
}

RecordCopy copyOfRecord(int kind, const void* record) {
  const int length = lengthOfRecord(kind, record);
  RecordCopy copy = std::make_unique_for_overwrite<std::byte[]>(length);
  std::memcpy(copy.get(), record, length);
  return copy;
}

// Attributes are found by the keys in `like`, the other kinds by id. Nodes give null, and
// strategies skip the id check.
RecordCopy storedRecord(int kind, int id, const void* like) {
  if (kind == kKindAttribute) {
    const auto& keys = *static_cast<const DbAttr*>(like);
    DbAttr found;
    if (!AttrGet(keys.key, keys.majorKind, keys.majorId, keys.minorId, &found)) return nullptr;
    return copyOfRecord(kind, &found);
  }
  const bool isStrategy = kind == kKindRoutingStrategy || kind == kKindPlacementStrategy;
  if (kind == kKindNode || !(isStrategy || KindIdValid(kind, id))) return nullptr;
  // The length is known only once the record has been read, hence the full-size buffer first and
  // the trimmed copy after.
  const Scratch<DbSym> record;
  KindGet(kind, id, record.get());
  return copyOfRecord(kind, record.get());
}

// ------------------------------------------------------------------------------- the entries

int& EntryList::numberById(int kind, int id) {
  std::vector<int>& numbers = byId_[kind];
  const auto place = uint16_t(id);
  if (place >= numbers.size()) numbers.resize(place + 1);
  return numbers[place];
}

// Looks without growing the list, so asking for an unknown id costs no memory.
OverlayEntry* EntryList::find(int kind, int id) {
  const std::vector<int>& numbers = byId_[kind];
  const auto place = uint16_t(id);
  return place < numbers.size() && numbers[place] != 0 ? &at(numbers[place]) : nullptr;
}

// All nodes of a net share the slot of that net's id, so they have to be told apart by a search
// over key2.
OverlayEntry* EntryList::findNode(int net, int node) {
  for (const int number : ofKind_[kKindNode]) {
    const AltView& view = at(number).view;
    if (view.id == net && view.key2 == node) return &at(number);
  }
  return nullptr;
}

// Does not look for an entry with the same id: the slot simply goes to the newest, so callers
// search first. Adding may move all entries, which ends earlier pointers and references to them.
OverlayEntry& EntryList::add(int kind, int id) {
  OverlayEntry& entry = entries_.emplace_back();
  entry.view = {};
  entry.view.index = size();
  entry.view.kind = int16_t(kind);
  entry.view.id = int16_t(id);
  ofKind_[kind].push_back(size());
  numberById(kind, id) = size();
  return entry;
}

// The entry goes last because `view` refers into it. Numbers within a kind ascend, so the newest
// is at the back of its list.
void EntryList::removeNewest() {
  const AltView& view = entries_.back().view;
  numberById(view.kind, view.id) = 0;
  ofKind_[view.kind].pop_back();
  entries_.pop_back();
}

void EntryList::removeIf(bool (*goes)(const OverlayEntry&)) {
  // The slots are emptied while the entries to be removed still tell their ids.
  for (const OverlayEntry& entry : entries_) numberById(entry.view.kind, entry.view.id) = 0;
  for (std::vector<int>& numbers : ofKind_) numbers.clear();
  std::erase_if(entries_, goes);
  for (int number = 1; number <= size(); ++number) {
    AltView& view = at(number).view;
    // Closes the gaps: when entry 2 of three goes, entry 3 becomes 2. Numbers held elsewhere, as
    // in the levels, are not adjusted.
    view.index = numberById(view.kind, view.id) = number;
    ofKind_[view.kind].push_back(number);
  }
}

void EntryList::clear() {
  // Zeroing just the used slots spares a pass over the whole id range.
  for (const OverlayEntry& entry : entries_) numberById(entry.view.kind, entry.view.id) = 0;
  for (std::vector<int>& numbers : ofKind_) numbers.clear();
  entries_.clear();
}

void EntryList::idsChanged(int kind) {
  // The entries no longer know their former ids, so single slots cannot be reset and the kind's
  // list is rebuilt.
  byId_[kind].clear();
  for (const int number : ofKind_[kind]) numberById(kind, at(number).view.id) = number;
}

// Returns copies, so the caller may add or write entries while going through them.
std::vector<AltView> editEntries(int kind) {
  Overlay& overlay = overlayFor(5255221, 21);
  std::vector<AltView> views;
  for (const int number : overlay.edit.ofKind(kind)) views.push_back(overlay.edit.at(number).view);
  return views;
}

int newRecordId(int kind) {
  Overlay& overlay = overlayFor(5255222, 22);
  int id = recordCount(kind) + 1;
  for (const int number : overlay.edit.ofKind(kind)) {
    const OverlayEntry& entry = overlay.edit.at(number);
    // Entries that are gone have ids out of the way at the top and would push the result up there.
    // With 10 records in the table and new ones 11 and 12 in the edit, the result is 13.
    if (!entry.gone) id = std::max(id, entry.view.id + 1);
  }
  return id;
}

void putInEdit(int kind, int id, const void* record, int flags) {
  // AltGetObj gives the entry's number, or 0 when the edit has none.
  const int known = AltGetObj(kind, id);
  const int number = known != 0 ? known : AltPut(kind, id, 0, record);
  // AltPut has then done everything. Otherwise the flags are added to those the entry has, and
  // AltStore writes record and view together.
  if (known == 0 && flags == 0) return;
  AltView view;
  GetAltView(number, &view);
  view.flags |= int16_t(flags);
  AltStore(&view, record);
}

// With no level open there is no edit to write into, so the record goes straight to its table.
void putLatest(int kind, int id, void* record) {
  if (AltGetDepth() == 0) {
    KindPut(kind, id, record);
  } else {
    putInEdit(kind, id, record, 0);
  }
}

// ------------------------------------------------------------------------------- writing

int AltPut(int kind, int id, int obj, const void* record) {
  Overlay& overlay = overlayFor(5255248, 48);
  if (overlay.depth() < 1) ComErrInt(5255048, kind);
  checkKind(5255049, kind);
  if (OverlayEntry* entry = overlay.edit.find(kind, id)) {
    // An entry keeps the obj it was made with; changing it takes AltStore with kAltAcceptObj.
    if (entry->view.obj != int16_t(obj)) ComErrExpect(5255058);
    write(overlay, *entry, record);
    entry->view.obj = int16_t(obj);
    return entry->view.index;
  }
  // The table's record is taken once, when the entry is made. Later writes leave it alone, so it
  // remains the state to compare the edit with.
  RecordCopy stored = storedRecord(kind, id, record);
  OverlayEntry& entry = addEntry(overlay, kind, id, 0, obj, record);
  entry.stored = std::move(stored);
  return entry.view.index;
}

void AltStore(AltView* view, const void* record) {
  Overlay& overlay = overlayFor(5255270, 70);
  OverlayEntry& entry = entryAt(overlay, view->index, 5255070);
  // Kind and id must still match the numbered entry, which catches a view whose number now belongs
  // to another one.
  if (entry.view.kind != view->kind) ComErrInt(5255071, view->kind);
  if (entry.view.id != view->id) ComErrInt(5255072, view->id);
  if (view->flags & kAltAcceptObj) {
    // The permission holds for this call only and is cleared before the view is stored.
    view->flags &= ~kAltAcceptObj;
  } else if (entry.view.obj != view->obj) {
    ComErrExpect(5255074);
  }
  write(overlay, entry, record);
  // Comes after write(), which saves the old view for the enclosing level. The caller's view may
  // have been loaded at a lower depth, so the depth is set again.
  entry.view = *view;
  entry.view.depth = overlay.depth();
}

void AltSetFlag(int flags) {
  Overlay& overlay = overlayFor(5255275, 75);
  for (OverlayEntry& entry : overlay.edit) {
    // Rewriting the entry with its own record saves its flags for the enclosing level before they
    // change.
    if (entry.view.depth != overlay.depth()) write(overlay, entry, entry.record);
    entry.view.flags |= int16_t(flags);
  }
}

int AltPutNode(int net, int node, const void* record) {
  Overlay& overlay = overlayFor(5255249, 49);
  if (overlay.depth() < 1) ComErrInt(5255648, net);
  if (OverlayEntry* entry = overlay.edit.findNode(net, node)) {
    write(overlay, *entry, record);
    return entry->view.index;
  }
  // For nodes, the net takes the place of the id and the node goes into key2. No table record is
  // kept in `stored`.
  return addEntry(overlay, kKindNode, net, node, 0, record).view.index;
}

// ------------------------------------------------------------------------------- by id

int AltGet(int kind, int id, void* record) {
  // Returns 1 when the record comes from the edit, even if it is marked deleted there, and 0 when
  // the table was asked.
  if (const OverlayEntry* entry = openEntry(overlayFor(5255286, 86), kind, id)) {
    copyOut(kind, entry->record, record);
    return 1;
  }
  KindGet(kind, id, record);
  return 0;
}

int AltGetEntry(int kind, int id, AltView* view, void* record) {
  // Without an entry the view is left as it was; the result 0 tells the caller so.
  if (const OverlayEntry* entry = openEntry(overlayFor(5255287, 87), kind, id)) *view = entry->view;
  return AltGet(kind, id, record);
}

int AltGetObj(int kind, int id) {
  const OverlayEntry* entry = openEntry(overlayFor(5255288, 88), kind, id);
  return entry ? entry->view.index : 0;
}

// Gives the entry's own copy, not a duplicate. Changes made through it bypass write(), so no
// earlier state is saved for an enclosing level, and the next write to the entry frees what the
// pointer refers to.
void* AltGetPtr(int kind, int id) {
  Overlay& overlay = overlayFor(5255289, 89);
  if (kind != kKindComponent && kind != kKindConnection) ComErrInt(5255666, kind);
  if (const OverlayEntry* entry = overlay.edit.find(kind, id)) return entry->record;
  return kind == kKindComponent ? static_cast<void*>(CompGetPtr(id)) : ConnGetPtr(id);
}

int AltGetShadow(int kind, int id, void* record) {
  const OverlayEntry* entry = openEntry(overlayFor(5255290, 90), kind, id);
  // An entry written at one depth only has no older state, so the table's record is what came
  // before it.
  if (entry && entry->older) {
    copyOut(kind, entry->older->record.get(), record);
    return 1;
  }
  KindGet(kind, id, record);
  return 0;
}

int AltGetAttr(int key, int majorKind, int majorId, int minorId, DbAttr* attribute) {
  Overlay& overlay = overlayFor(5255291, 91);
  // Attributes are matched by their four keys, not by id. The result 0 says only that the edit
  // holds none with these keys.
  for (const int number : overlay.edit.ofKind(kKindAttribute)) {
    const auto& held = *static_cast<const DbAttr*>(overlay.edit.at(number).record);
    if (held.key == key && held.majorKind == majorKind && held.majorId == majorId &&
        held.minorId == minorId) {
      *attribute = held;
      return 1;
    }
  }
  AttrGet(key, majorKind, majorId, minorId, attribute);
  return 0;
}

int AltGetNode(int net, int node, void* record) {
  if (const OverlayEntry* entry = overlayFor(5255292, 92).edit.findNode(net, node)) {
    copyOut(kKindNode, entry->record, record);
    return 1;
  }
  NodeGet(net, node, static_cast<DbNode*>(record));
  return 0;
}

int AltGetNodeShadow(int net, int node, void* record) {
  const OverlayEntry* entry = overlayFor(5255293, 93).edit.findNode(net, node);
  // As in AltGetShadow, the enclosing level's state comes first and the stored node after it.
  if (entry && entry->older) {
    copyOut(kKindNode, entry->older->record.get(), record);
    return 1;
  }
  NodeGet(net, node, static_cast<DbNode*>(record));
  return 0;
}

// ------------------------------------------------------------------------------- by number

int AltGetDepth() { return overlayFor(5255297, 97).depth(); }

// Valid entry numbers run from 1 to this value, both included.
int AltGetMax() { return overlayFor(5255222, 22).edit.size(); }

void AltLoad(int index, AltView* view, void* record) {
  const OverlayEntry& entry = entryAt(overlayFor(5255231, 31), index, 5255031);
  copyOut(entry.view.kind, entry.record, record);
  *view = entry.view;
}

// The pointer refers into the list itself and lasts only until an entry is added or removed.
AltEntry* AltLoadPtr(int index) { return &entryAt(overlayFor(5255233, 33), index, 5255033); }

void GetAltView(int index, AltView* view) {
  *view = entryAt(overlayFor(5255232, 32), index, 5255032).view;
}

int AltLoadShadow(int index, AltView* view, void* record) {
  const OverlayEntry& entry = entryAt(overlayFor(5255235, 35), index, 5255035);
  *view = entry.view;
  if (entry.older) {
    copyOut(entry.view.kind, entry.older->record.get(), record);
    return 1;
  }
  // A created entry had no record before: kind 0 and result 0 say so, and the buffer is not
  // filled.
  if (entry.view.flags & kAltCreated) {
    view->kind = 0;
    return 0;
  }
  // KindGet gets the buffer with the attribute's keys already in it, since an id alone does not
  // identify an attribute.
  if (entry.view.kind == kKindAttribute) copyOut(kKindAttribute, entry.record, record);
  KindGet(entry.view.kind, entry.view.id, record);
  return 1;
}

int AltWalkKind(int kind, void** record, int first) {
  Overlay& overlay = overlayFor(5255298, 98);
  checkKind(5255050, kind);
  // The position is shared by all callers, so one walk runs at a time: asking for another kind in
  // between starts the first walk over. Deleted entries are returned too.
  if (first || kind != overlay.walkKind) overlay.walkPlace = 0;
  overlay.walkKind = kind;
  const std::vector<int>& numbers = overlay.edit.ofKind(kind);
  if (overlay.walkPlace >= int(numbers.size())) return 0;
  *record = overlay.edit.at(numbers[overlay.walkPlace++]).record;
  return 1;
}

int AltGetFirst(int kind) {
  Overlay& overlay = overlayFor(5255299, 99);
  checkKind(5255051, kind);
  // Goes by the order in which entries were made, not by id; 0 means that none counts.
  for (const int number : overlay.edit.ofKind(kind)) {
    const OverlayEntry& entry = overlay.edit.at(number);
    if (stays(entry)) return entry.view.id;
  }
  return 0;
}

int AltGetLast(int kind) {
  Overlay& overlay = overlayFor(5255300, 100);
  checkKind(5255052, kind);
  // Looks in the open edit, or between edits in what the last one left for Undo. In either list
  // the first entry that counts is taken.
  EntryList& list = overlay.depth() > 0 ? overlay.edit : overlay.undo;
  for (const int number : list.ofKind(kind)) {
    const OverlayEntry& entry = list.at(number);
    if (!stays(entry)) continue;
    // An obstacle in the undo list may no longer be in its table.
    if (kind == kKindObstacle && !KindIdValid(kind, entry.view.id)) continue;
    return entry.view.id;
  }
  return 0;
}
