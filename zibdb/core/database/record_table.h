// The table under every kind of record that has ids: 1 to the count in the header.
//
// A stored record keeps its address until it is stored again with another length. Finding by
// name, uid or footprint gives the lowest id and scans nothing. Whatever moves records returns
// an IdMap, and renumberReferences (references.h) takes that to all who refer to them.
//
//   struct DcodeTable {
//     RecordTable<DbDcode> records{&dbView::dcodeCount};
//   };
//
//   int DbDcodeCreate() {
//     auto& records = requireDb(5248230, 51).dcodes->records;
//     if (records.count() >= kMaxDcodes) ComErrRam(5248010);
//     return records.append();  // at(id) is null until the first store
//   }
//   void DbDcodeDelete(int id) {
//     auto& records = requireDb(5248240, 88).dcodes->records;
//     if (!records.has(id)) ComErrInt(5248040, id);
//     renumberReferences(kKindDcode, records.remove({id}, Gap::kCloseUp));
//   }
//
// Tables whose records belong to the board, a footprint or a component stand on OwnedTable
// (owned_table.h).
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstring>
#include <memory>
#include <numeric>
#include <optional>
#include <set>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "zibdb/base.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/database/record_sort.h"
#include "zibdb/core/overlay/aftermath.h"
#include "zibdb/database.h"
#include "zibdb/records.h"

/// Where records went, by their former ids. A deleted one gets an id above the new count: the
/// id under which an undo creates it again. Ids that never existed stay what they are.
struct IdMap {
  static constexpr int kIds = 32768;  ///< every id that a record can hold

  std::vector<int16_t> to;
  int oldCount;
  int newCount;
  bool moved = false;  ///< not only were the last ones deleted: others have new ids

  explicit IdMap(int count) : to(sameIds()), oldCount(count), newCount(count) {}

  static const std::vector<int16_t>& sameIds() {
    static const std::vector<int16_t> same = [] {
      std::vector<int16_t> ids(kIds);
      std::iota(ids.begin(), ids.end(), int16_t{0});
      return ids;
    }();
    return same;
  }

  /// The new id of a record that is still there, else 0.
  int live(int id) const { return id > 0 && to[id] <= newCount ? to[id] : 0; }
  bool deleted(int id) const { return id > 0 && id <= oldCount && to[id] > newCount; }

  void move(int from, int id) {
    to[from] = int16_t(id);
    moved |= from != id;
  }

  std::vector<int> deletedIds() const {
    std::vector<int> ids;
    for (int id = moved ? 1 : newCount + 1; id <= oldCount; ++id) {
      if (deleted(id)) ids.push_back(id);
    }
    return ids;
  }

  /// Adds a later renumbering.
  void append(const IdMap& next) {
    for (int16_t& id : to) id = next.to[id];
    newCount = next.newCount;
    moved |= next.moved;
  }
};

/// What happens to the ids above a deleted record.
enum class Gap {
  kCloseUp,       ///< all move down, in order
  kFillWithLast,  ///< the last record takes the free id
};

/// By what a record can be found.
enum class Key { kName, kNameInAnyCase, kUid, kContent, kFootprint, kCluster, kOriginal, kNet };

/// Name ids and texts that differ only in the case of a to z have the same hash, never 0.
int hashInAnyCase(const char* text);
int hashInAnyCase(int name);
bool readsLike(int name, const char* text);

/// A value that equal markers share: 8000 markers are searched for a double at every store.
inline int contentValue(const DbError& marker) {
  uint32_t value = 2166136261u;
  const auto* byte = reinterpret_cast<const unsigned char*>(&marker);
  for (size_t i = 0; i < sizeof marker; ++i) value = (value ^ byte[i]) * 16777619u;
  return int(value | 1);
}

/// One count for all tables, so that a board never passes for an earlier one in somebody's cache.
inline unsigned nextChange() {
  static unsigned count = 0;
  return ++count;
}

template <class Record>
int recordSize(const Record& record) {
  if constexpr (std::is_same_v<Record, DbSym>) return footprintSize(record.padCount);
  if constexpr (std::is_same_v<Record, DbPack>) return packageSize(record.pinCount);
  if constexpr (std::is_same_v<Record, DbConn>) return connectionSize(record.cornerCount);
  if constexpr (std::is_same_v<Record, DbObs>) return obstacleSize(record.cornerCount);
  return sizeof(Record);
}

template <class Record>
class RecordTable {
 public:
  explicit RecordTable(int16_t dbView::*count) : count_(count) {}

  int count() const { return activeDb->header.*count_; }
  /// Grows whenever records are stored, deleted or moved. Changes in place do not count.
  unsigned changes() const { return changes_; }
  bool has(int id) const { return id >= 1 && id <= count(); }

  /// The stored record, null for an id that was only created or does not exist. Names, uids,
  /// footprints and markers are changed through store or change, all else also in place.
  Record* at(int id) const {
    return id > 0 && id < int(blocks_.size()) ? reinterpret_cast<Record*>(blocks_[id].get())
                                              : nullptr;
  }

  void clear() {
    blocks_.clear();
    forgetKeys();
    activeDb->header.*count_ = 0;
  }

  int append() {
    const int id = count() + 1;
    blocks_.resize(id);
    blocks_.emplace_back();
    resized(id);
    if (notedKind_) noteCreation(notedKind_, id);
    return id;
  }

  void store(int id, const Record& record) {
    if (notedKind_) noteChange(notedKind_, id);
    Block& block = blocks_[id];
    Record* stored = at(id);
    if (stored == &record) {  // changed in place: what it was found by is not known any more
      forgetKeys();
      changed();
      return;
    }
    const int size = recordSize(record);
    dropKeys(id);
    if (!stored || recordSize(*stored) != size) {
      block = std::make_unique_for_overwrite<std::byte[]>(size);
    }
    std::memcpy(block.get(), &record, size);
    addKeys(id);
    changed();
  }

  /// Changes a stored record in place. Its length must stay.
  template <class Change>
  void change(int id, Change&& apply) {
    if (notedKind_) noteChange(notedKind_, id);
    dropKeys(id);
    apply(*at(id));
    addKeys(id);
    changed();
  }

  /// The first record above `after` with this name id, uid or footprint, 0 when there is none.
  int find(Key key, int value, int after = 0) {
    if (value == 0) return 0;
    Ids& ids = keys_[int(key)];
    if (!ids) ids = collect(key);
    const auto found = ids->lower_bound({value, after + 1});
    return found != ids->end() && found->first == value ? found->second : 0;
  }

  /// The first record above `after` whose name reads like `text` but for the case of letters.
  /// (A copy of the text, since looking at names may overwrite shared text buffers.)
  int findInAnyCase(const std::string& text, int after = 0) {
    const int hash = hashInAnyCase(text.c_str());
    int id = find(Key::kNameInAnyCase, hash, after);
    while (id != 0 && !readsLike(at(id)->name, text.c_str())) {
      id = find(Key::kNameInAnyCase, hash, id);
    }
    return id;
  }

  /// Deletes records, which must exist, in one pass.
  IdMap remove(std::vector<int> ids, Gap gap) {
    std::sort(ids.begin(), ids.end());
    ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
    if (notedKind_) noteRemoval(notedKind_, ids);
    IdMap map = gap == Gap::kCloseUp ? closedUp(ids) : filledWithLast(ids);
    resized(map.newCount);
    return map;
  }

  /// Sorts by name. Without a result nothing has moved.
  std::optional<IdMap> sortByName() {
    std::vector<std::string> names(count() + 1);
    for (int id = 1; id <= count(); ++id) names[id] = NameStr(at(id) ? at(id)->name : 0);
    return sorted(sortRecordsByName(std::move(names), exchange()));
  }

  std::optional<IdMap> sortByValue(int (*valueOf)(int id)) {
    std::vector<int> values(count() + 1);
    for (int id = 1; id <= count(); ++id) values[id] = valueOf(id);
    return sorted(sortRecords(std::move(values), std::less<>(), exchange()));
  }

  /// After what records are found by was changed in place.
  void forgetKeys() {
    for (Ids& ids : keys_) ids.reset();
  }
  void forgetKey(Key key) { keys_[int(key)].reset(); }

  /// From now on the undo buffer hears of every change, as one of this kind; 0: no longer.
  void noteAs(int kind) { notedKind_ = kind; }

 private:
  using Block = std::unique_ptr<std::byte[]>;
  /// (value, id) of all stored records; made when it is first asked for.
  using Ids = std::optional<std::set<std::pair<int, int>>>;

  static int valueOf(const Record& record, Key key) {
    if constexpr (requires { record.uid; }) {
      if (key == Key::kName) return record.name;
      if (key == Key::kNameInAnyCase) return hashInAnyCase(record.name);
      if (key == Key::kUid) return record.uid;
    }
    if constexpr (std::is_same_v<Record, DbComp>) {
      if (key == Key::kFootprint) return record.footprint;
      if (key == Key::kCluster) return record.cluster;
    }
    if constexpr (std::is_same_v<Record, DbSym>) {
      if (key == Key::kOriginal) return record.original;
    }
    if constexpr (std::is_same_v<Record, DbObs>) {
      if (key == Key::kNet) return record.net;
    }
    if constexpr (std::is_same_v<Record, DbError>) {
      if (key == Key::kContent) return contentValue(record);
    }
    return 0;
  }

  std::set<std::pair<int, int>> collect(Key key) const {
    std::vector<std::pair<int, int>> all;
    for (int id = 1; id <= count(); ++id) {
      if (const Record* record = at(id)) all.emplace_back(valueOf(*record, key), id);
    }
    std::sort(all.begin(), all.end());
    return {all.begin(), all.end()};
  }

  void dropKeys(int id) {
    for (int key = 0; key < int(keys_.size()); ++key) {
      if (keys_[key] && at(id)) keys_[key]->erase({valueOf(*at(id), Key(key)), id});
    }
  }

  void addKeys(int id) {
    for (int key = 0; key < int(keys_.size()); ++key) {
      if (keys_[key]) keys_[key]->emplace(valueOf(*at(id), Key(key)), id);
    }
  }

  void changed() {
    changes_ = nextChange();
    activeDb->header.modified = 1;
  }

  void resized(int count) {
    activeDb->header.*count_ = int16_t(count);
    changed();
  }

  IdMap closedUp(const std::vector<int>& ids) {
    IdMap map(count());
    map.newCount = map.oldCount - int(ids.size());
    if (ids.empty()) return map;
    if (ids.front() > map.newCount) {
      for (const int id : ids) dropKeys(id);
    } else {
      forgetKeys();
    }
    int next = ids.front();
    int nextDeleted = map.newCount;
    auto deleted = ids.begin();
    for (int id = ids.front(); id <= map.oldCount; ++id) {
      if (deleted != ids.end() && *deleted == id) {
        map.move(id, ++nextDeleted);
        ++deleted;
      } else {
        map.move(id, next);
        blocks_[next++] = std::move(blocks_[id]);
      }
    }
    blocks_.resize(next);
    return map;
  }

  IdMap filledWithLast(const std::vector<int>& ids) {
    IdMap map(count());
    int last = map.oldCount;
    auto end = ids.end();
    for (auto hole = ids.begin(); hole != end; --last) {
      if (*(end - 1) == last) {
        dropKeys(last);
        --end;
        continue;
      }
      dropKeys(*hole);
      dropKeys(last);
      map.move(*hole, last);
      map.move(last, *hole);
      blocks_[*hole] = std::move(blocks_[last]);
      if (at(*hole)) addKeys(*hole);
      ++hole;
    }
    map.newCount = last;
    blocks_.resize(last + 1);
    return map;
  }

  SwapRecords exchange() {
    return [this](int a, int b) { std::swap(blocks_[a], blocks_[b]); };
  }

  std::optional<IdMap> sorted(const std::vector<int16_t>& to) {
    if (to.empty()) return {};
    IdMap map(count());
    for (int id = 1; id <= map.oldCount; ++id) map.move(id, to[id]);
    forgetKeys();
    changed();
    return map;
  }

  int16_t dbView::*count_;
  unsigned changes_ = nextChange();
  int notedKind_ = 0;
  std::vector<Block> blocks_;  ///< by id; the first stays empty
  std::array<Ids, int(Key::kNet) + 1> keys_;
};
