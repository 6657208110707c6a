/*
 * Keeps attributes in one vector, oldest first, with a hash from identity to index and, for each
 * major object, a chain from its newest entry to older ones. Adding goes through append, which
 * keeps vector, hash, chains and counts in step; a search walks backwards from a stored cursor.
 * When ids change, renumber builds everything anew, while forget blanks entries where they stand.
 * The free functions at the end pass their work to the table of the open database, so callers
 * share its one cursor.
 */
#include "zibdb/core/attribute_table.h"

#include <algorithm>
#include <utility>

#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/open_database.h"
#include "zibdb/database.h"

namespace {

// Entries blanked by forget fail this test too, which is how a search passes over them.
bool isPresent(const DbAttr& attribute) { return attribute.name != 0 || attribute.value != 0; }

// The casts keep a negative id out of the bits of the kind: kind 2 with id -1 gives 0x2FFFF.
uint32_t objectKey(int kind, int id) { return uint32_t(uint8_t(kind)) << 16 | uint16_t(id); }

// From the top: 8 bits of key, 8 of major kind, 16 of major id and 16 of minor id. The minor kind
// is not part of it, so two attributes that differ only there are the same one.
uint64_t identity(int key, int majorKind, int majorId, int minorId) {
  return uint64_t(uint8_t(key)) << 40 | uint64_t(objectKey(majorKind, majorId)) << 16 |
         uint16_t(minorId);
}

uint64_t identity(const DbAttr& a) { return identity(a.key, a.majorKind, a.majorId, a.minorId); }

}  // namespace

const DbAttr* AttributeTable::find(int key, int majorKind, int majorId, int minorId) const {
  const auto found = byIdentity_.find(identity(key, majorKind, majorId, minorId));
  return found == byIdentity_.end() ? nullptr : &entries_[found->second].attribute;
}

void AttributeTable::put(const DbAttr& attribute) {
  const auto found = byIdentity_.find(identity(attribute));
  if (found == byIdentity_.end()) {
    append(attribute);
    return;
  }
  DbAttr& stored = entries_[found->second].attribute;
  if (!isPresent(stored)) {
    stored = attribute;
    return;
  }
  // The identity is equal already, and the minor kind stays as it was.
  stored.name = attribute.name;
  stored.value = attribute.value;
  stored.extra = attribute.extra;
}

void AttributeTable::append(const DbAttr& attribute) {
  const int index = int(entries_.size());
  // A new object starts at -1, which ends its chain. If an object's newest entry is 5 and this one
  // becomes 7, entry 7 points to 5 and the object to 7.
  int& newest = newestOfObject_.try_emplace(objectKey(attribute.majorKind, attribute.majorId), -1)
                    .first->second;
  entries_.push_back({attribute, newest});
  newest = index;
  byIdentity_.emplace(identity(attribute), index);
  ++majorsOfKind_[attribute.majorKind];
  ++minorsOfKind_[attribute.minorKind];
}

void AttributeTable::search(const Filter& filter) {
  filter_ = filter;
  // With both kind and id of the major object known, only its chain is walked; otherwise the
  // search goes through all entries.
  ofObject_ = filter.majorKind != 0 && filter.majorId != 0;
  cursor_ = int(entries_.size()) - 1;
  if (!ofObject_) return;
  const auto found = newestOfObject_.find(objectKey(filter.majorKind, filter.majorId));
  cursor_ = found == newestOfObject_.end() ? -1 : found->second;
}

const DbAttr* AttributeTable::next() {
  while (cursor_ >= 0) {
    const Entry& entry = entries_[cursor_];
    // Moves on before the test, so that the next call starts behind the entry returned now. That
    // pointer lasts only until entries are added or renumbered.
    cursor_ = ofObject_ ? entry.olderOfObject : cursor_ - 1;
    if (isPresent(entry.attribute) && matches(entry.attribute)) return &entry.attribute;
  }
  return nullptr;
}

bool AttributeTable::matches(const DbAttr& attribute) const {
  const auto passes = [](int filter, int value) { return filter == 0 || filter == value; };
  return passes(filter_.key, attribute.key) && passes(filter_.majorKind, attribute.majorKind) &&
         passes(filter_.majorId, attribute.majorId) && passes(filter_.minorId, attribute.minorId);
}

void AttributeTable::renumber(int kind, const int16_t* map, int count) {
  // Nothing refers to this kind, so the costly rebuild can be left out.
  if (majorsOfKind_[kind] == 0 && minorsOfKind_[kind] == 0) return;
  // Tells whether the attribute stays. With count 5, map[3] = 2 turns id 3 into 2, while map[4] =
  // 0 drops the attribute; ids below 1 are dropped without a look at the map. The map must reach
  // up to the highest id stored.
  const auto follow = [&](int16_t& id) {
    id = id < 1 ? int16_t{0} : map[id];
    return id > 0 && id <= count;
  };
  // The old entries are kept until the end, because the cursor still counts by their indices and
  // follows their chains.
  const std::vector<Entry> before = std::exchange(entries_, {});
  std::vector<int> newIndex(before.size(), -1);
  byIdentity_.clear();
  newestOfObject_.clear();
  majorsOfKind_ = minorsOfKind_ = {};
  for (size_t i = 0; i < before.size(); ++i) {
    DbAttr attribute = before[i].attribute;
    if (attribute.majorKind == 0) continue;  // forgotten
    if (attribute.majorKind == kind && !follow(attribute.majorId)) continue;
    if (attribute.minorKind == kind && !follow(attribute.minorId)) continue;
    newIndex[i] = int(entries_.size());
    append(attribute);
  }
  // A running search goes on with the next older attribute that is still there.
  while (cursor_ >= 0 && newIndex[cursor_] < 0) {
    cursor_ = ofObject_ ? before[cursor_].olderOfObject : cursor_ - 1;
  }
  if (cursor_ >= 0) cursor_ = newIndex[cursor_];
}

void AttributeTable::forget(int kind, const std::vector<int>& ids) {
  // Only the attribute is cleared. The entry keeps its index and its link, so chains through it
  // and a running search remain intact.
  const auto forgetEntry = [this](Entry& entry) {
    byIdentity_.erase(identity(entry.attribute));
    entry.attribute = {};
  };
  for (const int id : ids) {
    const auto newest = newestOfObject_.find(objectKey(kind, id));
    if (newest == newestOfObject_.end()) continue;
    for (int i = newest->second; i >= 0; i = entries_[i].olderOfObject) forgetEntry(entries_[i]);
    newestOfObject_.erase(newest);
  }
  // The counts are not lowered when entries are blanked, so a number above 0 may lead to a scan
  // that finds nothing.
  if (minorsOfKind_[kind] == 0) return;
  for (Entry& entry : entries_) {
    const DbAttr& attribute = entry.attribute;
    if (attribute.minorKind != kind) continue;
    if (std::find(ids.begin(), ids.end(), attribute.minorId) != ids.end()) forgetEntry(entry);
  }
}

void AttrInit() { *requireDb(5223201, 101).attributes = {}; }

int AttrClose() {
  *requireDb(5223202, 112).attributes = {};
  return 0;
}

int AttrGet(int key, int majorKind, int majorId, int minorId, DbAttr* attribute) {
  const AttributeTable& table = *requireDb(5223203, 123).attributes;
  // An absent attribute that still has its place is copied as stored, but the result is 0. One
  // never stored comes back with the identity asked for and everything else 0.
  if (const DbAttr* stored = table.find(key, majorKind, majorId, minorId)) {
    *attribute = *stored;
    return isPresent(*stored);
  }
  *attribute = {};
  attribute->key = uint8_t(key);
  attribute->majorKind = uint8_t(majorKind);
  attribute->majorId = int16_t(majorId);
  attribute->minorId = int16_t(minorId);
  return 0;
}

void attrStore(const DbAttr* attribute) {
  DbBlock& db = requireDb(5223204, 151);
  if (attribute->key == kAttrFormerName) db.header.flags |= kBoardBackAnnotationDue;
  db.attributes->put(*attribute);
  db.header.modified = 1;
}

void AttrPut(const DbAttr* attribute) {
  attrStore(attribute);
  if (attribute->majorKind != kKindNet) return;
  DbNet net;  // storing it again brings the flags up to date that tell of its attributes
  NetGet(attribute->majorId, &net);
  NetPut(attribute->majorId, &net);
}

void AttrSearch(int key, int majorKind, int majorId, int minorId) {
  requireDb(5223205, 201).attributes->search({key, majorKind, majorId, minorId});
}

int AttrNext(DbAttr* attribute) {
  // At the end of the search the caller's record is cleared, so nothing of the previous attribute
  // is left in it.
  const DbAttr* next = requireDb(5223206, 212).attributes->next();
  *attribute = next ? *next : DbAttr{};
  return next != nullptr;
}

void AttrRenumber(int kind, const int16_t* map, int count) {
  requireDb(5223207, 223).attributes->renumber(kind, map, count);
}
