// Tables whose records belong to the board, a footprint or a component: obstacles and texts.
//
// An owner is written as in the records: above 0 a footprint, below 0 minus a component, 0 the
// board. Every store brings a record to the front of its owner's list.
//
//   struct TextTable {
//     OwnedTable<DbText> records{&dbView::textCount};
//   };
//
//   for (int id = records.first(-component); id != 0; id = records.next(id)) ...
#pragma once

#include "zibdb/core/database/record_table.h"

/// Lists of ids by owner, the newest first. Joining and leaving one costs no walk.
class IdLists {
 public:
  int first(int owner) const {
    const size_t place = placeOf(owner);
    return place < heads_.size() ? heads_[place] : 0;
  }
  int next(int id) const { return id < int(links_.size()) ? links_[id].next : 0; }
  bool lists(int id) const { return id < int(links_.size()) && links_[id].listed; }
  bool lists(int id, int owner) const { return lists(id) && links_[id].owner == owner; }

  void clear() {
    std::fill(heads_.begin(), heads_.end(), 0);
    std::fill(links_.begin(), links_.end(), Link{});
  }

  void add(int id, int owner) {
    remove(id);
    const size_t place = placeOf(owner);
    if (place >= heads_.size()) heads_.resize(place + 1);
    if (id >= int(links_.size())) links_.resize(id + 1);
    int& head = heads_[place];
    links_[id] = {head, 0, owner, true};
    if (head != 0) links_[head].previous = id;
    head = id;
  }

  void remove(int id) {
    if (!lists(id)) return;
    const Link link = links_[id];
    if (link.next != 0) links_[link.next].previous = link.previous;
    (link.previous != 0 ? links_[link.previous].next : heads_[placeOf(link.owner)]) = link.next;
    links_[id] = {};
  }

  /// Gives every list to another owner, which no list of a remaining owner may have; `changed`
  /// is told of each id that has another owner now.
  template <class NewOwner, class Changed>
  void changeOwners(NewOwner&& newOwner, Changed&& changed) {
    for (int id = 1; id < int(links_.size()); ++id) {
      if (!links_[id].listed) continue;
      const int owner = newOwner(links_[id].owner);
      if (owner != links_[id].owner) changed(id, links_[id].owner = owner);
    }
    std::vector<int> heads(heads_.size());
    for (const int head : heads_) {
      if (head == 0) continue;
      const size_t place = placeOf(links_[head].owner);
      if (place >= heads.size()) heads.resize(place + 1);
      heads[place] = head;
    }
    heads_ = std::move(heads);
  }

 private:
  struct Link {
    int next = 0;
    int previous = 0;
    int owner = 0;
    bool listed = false;
  };

  static size_t placeOf(int owner) { return owner > 0 ? 2 * owner - 1 : -2 * owner; }

  std::vector<int> heads_;
  std::vector<Link> links_;
};

template <class Record>
class OwnedTable : public RecordTable<Record> {
  using Table = RecordTable<Record>;

 public:
  using Table::Table;

  int first(int owner) const { return lists_.first(owner); }
  int next(int id) const { return lists_.next(id); }

  /// The lowest id of an owner's records, from `from` on, for which `matches` is true; else 0.
  template <class Matches>
  int findOwned(int owner, int from, Matches&& matches) const {
    int lowest = 0;
    for (int id = first(owner); id != 0; id = next(id)) {
      if (id >= from && (lowest == 0 || id < lowest) && matches(id, *Table::at(id))) lowest = id;
    }
    return lowest;
  }

  void clear() {
    Table::clear();
    lists_.clear();
  }

  void store(int id, const Record& record) {
    Table::store(id, record);
    lists_.add(id, Table::at(id)->owner);
  }

  /// Deletes records; the last ones take their ids.
  IdMap remove(const std::vector<int>& ids) {
    for (const int id : ids) lists_.remove(id);
    const IdMap map = Table::remove(ids, Gap::kFillWithLast);
    for (int id = map.newCount + 1; id <= map.oldCount; ++id) {
      const int now = map.live(id);
      if (now == 0) continue;
      lists_.remove(id);
      if (const Record* record = Table::at(now)) lists_.add(now, record->owner);
    }
    return map;
  }

  std::optional<IdMap> sortByName() {
    std::optional<IdMap> map = Table::sortByName();
    if (map) relink();
    return map;
  }

  void setOwner(int id, int owner) {
    Table::at(id)->owner = int16_t(owner);
    lists_.add(id, owner);
  }

  /// Gives the records new owners, in the order that they have.
  template <class NewOwner>
  void changeOwners(NewOwner&& newOwner) {
    lists_.changeOwners(newOwner,
                        [this](int id, int owner) { Table::at(id)->owner = int16_t(owner); });
  }

 private:
  void relink() {
    lists_.clear();
    for (int id = 1; id <= Table::count(); ++id) {
      if (const Record* record = Table::at(id)) lists_.add(id, record->owner);
    }
  }

  IdLists lists_;
};
