/*
 * Keeps the attributes of a database in one vector, finds single ones through a hash map and those
 * of an object through a chain from its newest attribute to older ones. The Attr functions take
 * the table from the open database and pass their work on to it. A search lives in the table as
 * filter and cursor, so a new AttrSearch ends the one before. When ids change, entries are either
 * re-keyed in place, with lost ones marked as gone, or copied into a new table; chains, hash map,
 * reference counts and cursor must agree after both.
 */
#include "zibdb/core/tables/attribute_table.h"

#include <algorithm>
#include <utility>

#include "zibdb/attributes.h"
#include "zibdb/board_tables.h"
#include "zibdb/copper_changes.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/database.h"

namespace {

// `extra` does not count: an attribute that has nothing else is absent.
bool isPresent(const DbAttr& attribute) { return attribute.name != 0 || attribute.value != 0; }

uint64_t identity(int key, int majorKind, int majorId, int minorId) {
  // The key takes bits 40 to 47, the major kind 32 to 39, the major id 16 to 31 and the minor id 0
  // to 15. The unsigned casts keep a negative id from spilling into the fields above it. The minor
  // kind is no part of the identity.
  return uint64_t(uint8_t(key)) << 40 | uint64_t(uint8_t(majorKind)) << 32 |
         uint64_t(uint16_t(majorId)) << 16 | uint16_t(minorId);
}

uint64_t identity(const DbAttr& a) { return identity(a.key, a.majorKind, a.majorId, a.minorId); }

bool isFormerName(const DbAttr& a) { return a.key == kAttrFormerName || a.key == kAttrToldName; }

}  // namespace

bool holdsLength(const DbAttr& a) {
  return a.key == kAttrJumperLength || a.key == kAttrNetSpacing || a.key == kAttrNetWidth;
}

const DbAttr* AttributeTable::find(int key, int majorKind, int majorId, int minorId) const {
  const auto found = byIdentity_.find(identity(key, majorKind, majorId, minorId));
  // An absent attribute is found as well, so callers have to test what they get. The pointer lasts
  // until the vector grows or is replaced.
  return found == byIdentity_.end() ? nullptr : &entries_[found->second].attribute;
}

void AttributeTable::put(const DbAttr& attribute) {
  const auto found = byIdentity_.find(identity(attribute));
  if (found == byIdentity_.end()) {
    append(attribute);
    return;
  }
  DbAttr& stored = entries_[found->second].attribute;
  // The id that a former name comes with belongs to that name.
  if (!isPresent(stored) || isFormerName(attribute)) {
    // The minor kind may change here, as the identity does not cover it. The counts must follow,
    // since renumber chooses its way by them.
    --minorReferences_[stored.minorKind];
    ++minorReferences_[attribute.minorKind];
    stored = attribute;
    return;
  }
  // A present attribute keeps the minor kind that it was first stored with.
  stored.name = attribute.name;
  stored.value = attribute.value;
  stored.extra = attribute.extra;
}

int& AttributeTable::newestOf(int kind, int id) {
  Heads& heads = objects_[uint8_t(kind)];
  // Id 5 in an empty list makes six heads, five of them unused at -1. Growing invalidates
  // references that earlier calls for the same kind returned.
  if (uint16_t(id) >= heads.size()) heads.resize(uint16_t(id) + 1, -1);
  return heads[uint16_t(id)];
}

void AttributeTable::append(const DbAttr& attribute) {
  const int index = int(entries_.size());
  int& newest = newestOf(attribute.majorKind, attribute.majorId);
  // The former head becomes the link of the new entry before it is overwritten. `newest` stays
  // valid, because push_back changes another vector.
  entries_.push_back({attribute, newest});
  newest = index;
  byIdentity_.emplace(identity(attribute), index);
  ++minorReferences_[attribute.minorKind];
}

void AttributeTable::search(const Filter& filter) {
  filter_ = filter;
  // Kind and id together name one object, whose chain is enough; with either missing, the search
  // walks all entries backwards.
  ofObject_ = filter.majorKind != 0 && filter.majorId != 0;
  cursor_ = ofObject_ ? newestOf(filter.majorKind, filter.majorId) : int(entries_.size()) - 1;
}

const DbAttr* AttributeTable::next() {
  while (cursor_ >= 0) {
    const Entry& entry = entries_[cursor_];
    // The cursor moves on before the entry is handed out, so the caller may store that attribute
    // again. Attributes added during a search are newer than the cursor and do not turn up in it.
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
  // Moving in place sees major objects only, so no attribute may have this kind as its minor kind.
  // It also leaves gone entries behind: with 10 entries, 5 gone ones are tolerated, and 6 lead to
  // a rebuild.
  if (minorReferences_[uint8_t(kind)] == 0 && 2 * gone_ <= int(entries_.size())) {
    moveObjects(kind, map, count);
  } else {
    moveAll(kind, map, count);
  }
}

/// Touches only attributes whose major object has another id now: a board loses its records one
/// by one, too.
void AttributeTable::moveObjects(int kind, const int16_t* map, int count) {
  struct Moved {
    int id, newest;
  };
  std::vector<Moved> moved;
  Heads& heads = objects_[uint8_t(kind)];
  for (size_t i = 0; i < heads.size(); ++i) {
    // Heads are indexed by the unsigned id, so index 65535 is id -1. Ids below 1 stand for no
    // object, and their attributes are dropped like those of a deleted one.
    const int id = int16_t(i);
    const int newId = id < 1 || map[id] > count ? 0 : map[id];
    if (heads[i] < 0 || (newId == id && id > 0)) continue;
    // All heads are taken off before one is set again; otherwise the exchange of ids 1 and 2 would
    // overwrite a chain.
    moved.push_back({newId, std::exchange(heads[i], -1)});
  }
  // Old identities all leave the map before new ones enter. With 1 and 2 exchanged, emplace would
  // otherwise meet the other object's old identity and insert nothing.
  for (const Moved& object : moved) {
    for (int i = object.newest; i >= 0; i = entries_[i].olderOfObject) {
      // forget erases the identity itself and marks the entry, so the next line passes over it.
      if (object.id == 0) forget(i);
      if (!entries_[i].gone) byIdentity_.erase(identity(entries_[i].attribute));
    }
  }
  for (const Moved& object : moved) {
    if (object.id == 0) continue;
    newestOf(kind, object.id) = object.newest;
    for (int i = object.newest; i >= 0; i = entries_[i].olderOfObject) {
      if (entries_[i].gone) continue;
      entries_[i].attribute.majorId = int16_t(object.id);
      byIdentity_.emplace(identity(entries_[i].attribute), i);
    }
  }
}

void AttributeTable::forget(int index) {
  Entry& entry = entries_[index];
  if (entry.gone) return;
  byIdentity_.erase(identity(entry.attribute));
  --minorReferences_[entry.attribute.minorKind];
  // The entry stays in the vector with its link, so chains and a cursor that stands on it still
  // lead on. Being blank, it no longer counts as present.
  entry.attribute = {};
  entry.gone = true;
  ++gone_;
}

void AttributeTable::forget(int kind, const std::vector<int>& ids) {
  for (const int id : ids) {
    int i = std::exchange(newestOf(kind, id), -1);
    for (; i >= 0; i = entries_[i].olderOfObject) forget(i);
  }
  // Attributes that name a lost object as their minor one are in no chain, so finding them takes a
  // walk over all entries; the count spares it when there are none.
  if (minorReferences_[uint8_t(kind)] == 0) return;
  for (size_t i = 0; i < entries_.size(); ++i) {
    const DbAttr& attribute = entries_[i].attribute;
    if (entries_[i].gone || attribute.minorKind != kind) continue;
    if (std::binary_search(ids.begin(), ids.end(), attribute.minorId)) forget(int(i));
  }
}

void AttributeTable::moveAll(int kind, const int16_t* map, int count) {
  const auto follow = [&](int16_t& id) {
    // Writes the new id and tells whether the object still exists; it works on the copy, not on
    // the stored entry.
    id = id < 1 ? int16_t{0} : map[id];
    return id > 0 && id <= count;
  };
  AttributeTable table;
  std::vector<int> newIndex(entries_.size(), -1);
  for (size_t i = 0; i < entries_.size(); ++i) {
    DbAttr attribute = entries_[i].attribute;
    if (entries_[i].gone) continue;
    if (attribute.majorKind == kind && !follow(attribute.majorId)) continue;
    if (attribute.minorKind == kind && !follow(attribute.minorId)) continue;
    newIndex[i] = int(table.entries_.size());
    // Appending in the old order builds chains, hash map and counts anew, and the count of gone
    // entries starts at 0.
    table.append(attribute);
  }
  // A running search goes on with the next older attribute that is still there.
  while (cursor_ >= 0 && newIndex[cursor_] < 0) {
    // The links belong to the old entries, so this has to happen before the new table replaces
    // them.
    cursor_ = ofObject_ ? entries_[cursor_].olderOfObject : cursor_ - 1;
  }
  table.filter_ = filter_;
  table.ofObject_ = ofObject_;
  table.cursor_ = cursor_ < 0 ? -1 : newIndex[cursor_];
  *this = std::move(table);
}

void AttrInit() { *requireDb(5223201, 101).attributes = {}; }

int AttrClose() {
  *requireDb(5223202, 112).attributes = {};
  return 0;
}

int AttrGet(int key, int majorKind, int majorId, int minorId, DbAttr* attribute) {
  const AttributeTable& table = *requireDb(5223203, 123).attributes;
  if (const DbAttr* stored = table.find(key, majorKind, majorId, minorId)) {
    *attribute = *stored;
    return isPresent(*stored);
  }
  *attribute = {};
  // The caller gets the identity filled in and can add a name or value and put it. The minor kind
  // is left at 0.
  attribute->key = uint8_t(key);
  attribute->majorKind = uint8_t(majorKind);
  attribute->majorId = int16_t(majorId);
  attribute->minorId = int16_t(minorId);
  return 0;
}

void attrStore(const DbAttr* attribute) {
  DbBlock& db = requireDb(5223204, 151);
  // Clearing a former name sets the flag, too, since removeAttribute also comes through here.
  if (attribute->key == kAttrFormerName) db.header.flags |= kBoardBackAnnotationDue;
  db.attributes->put(*attribute);
  noteRuleChange();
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
  const DbAttr* next = requireDb(5223206, 212).attributes->next();
  *attribute = next ? *next : DbAttr{};
  return next != nullptr;
}

std::string firstNameOf(int component) {
  DbAttr former;
  const bool isRenamed = AttrGet(kAttrFormerName, kKindComponent, component, 0, &former);
  return NameStr(isRenamed ? former.name : CompGetPtr(component)->name);
}

std::vector<DbAttr> attributesOf(int key, int kind, int id, int minorId) {
  std::vector<DbAttr> found;
  // This takes over the one search of the database, so it must not be called within a loop over
  // AttrNext. The result has the newest attribute first.
  AttrSearch(key, kind, id, minorId);
  for (DbAttr attribute; AttrNext(&attribute);) found.push_back(attribute);
  return found;
}

void removeAttribute(DbAttr attribute) {
  // Without name and value it counts as absent but keeps its entry; putting it again later brings
  // it back at the same place in the order.
  attribute.name = attribute.value = 0;
  AttrPut(&attribute);
}

void AttrRenumber(int kind, const int16_t* map, int count) {
  requireDb(5223207, 223).attributes->renumber(kind, map, count);
}
