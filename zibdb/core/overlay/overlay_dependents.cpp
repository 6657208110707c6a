// What a commit changes beyond the edit: records that refer to deleted ones.
//
// Tables cut such records loose or delete them with what they belonged to: a net's rules, the net
// of a copper area, a cluster without its head. Undo has to bring all that back too, so these
// records join the edit as they stand before the commit.
#include <algorithm>
#include <array>
#include <cstring>

#include "zibdb/base.h"
#include "zibdb/core/overlay/overlay.h"
#include "zibdb/database.h"
#include "zibdb/scratch.h"

namespace {

/// Reads the record as the edit leaves it.
template <class Record, class Field>
int latest(int kind, int id, Field Record::*field) {
  const Scratch<Record> record;
  AltGet(kind, id, record.get());
  return (*record).*field;
}

/// The ids that are being deleted, as maps that send them to 0.
class Deletions {
 public:
  explicit Deletions(EntryList& edit) {
    for (int kind = kKindPadstack; kind < kOverlayKinds; ++kind) {
      for (const int number : edit.ofKind(kind)) {
        const OverlayEntry& entry = edit.at(number);
        if (entry.isDeleted() && !entry.isVoid() && !entry.gone) add(kind, entry.view.id);
      }
    }
    follow(kKindFootprint, kKindComponent, &DbComp::footprint);
    follow(kKindNet, kKindConnection, &DbConn::net);
  }

  bool any(int firstKind, int lastKind) const {
    return std::any_of(maps_.begin() + firstKind, maps_.begin() + lastKind + 1,
                       [](const std::vector<int16_t>& map) { return !map.empty(); });
  }

  const std::vector<std::pair<int, int>>& all() const { return all_; }  ///< kind and id

  bool concern(int kind, const void* record) const {
    const Scratch<DbSym> probe;
    const int length = lengthOfRecord(kind, record);
    std::memcpy(probe.get(), record, length);
    for (int deleted = 0; deleted < kOverlayKinds; ++deleted) {
      if (maps_[deleted].empty()) continue;
      KindRenumberRefs(deleted, maps_[deleted].data(), kNoId, kind, probe.get());
    }
    return std::memcmp(probe.get(), record, length) != 0;
  }

 private:
  void add(int kind, int id) {
    if (maps_[kind].empty()) maps_[kind] = sameIds();
    maps_[kind][id] = 0;
    all_.emplace_back(kind, id);
  }

  /// Records that are deleted together with the one that `owner` names.
  template <class Record, class Field>
  void follow(int ownerKind, int kind, Field Record::*owner) {
    if (maps_[ownerKind].empty()) return;
    for (int id = 1; KindIdValid(kind, id); ++id) {
      const int ownerId = latest(kind, id, owner);
      if (ownerId > 0 && maps_[ownerKind][ownerId] == 0) add(kind, id);
    }
  }

  std::array<std::vector<int16_t>, kOverlayKinds> maps_;
  std::vector<std::pair<int, int>> all_;
};

void join(EntryList& edit, int kind, int id, const void* record, int flags = 0) {
  OverlayEntry& entry = edit.add(kind, id);
  entry.view.depth = 1;
  entry.view.flags = int16_t(flags);
  entry.hold(copyOfRecord(kind, record));
  entry.stored = copyOfRecord(kind, record);
  entry.keptForUndo = true;
}

/// A net learns of its connections' loose ends.
void joinNetOf(EntryList& edit, const DbConn& connection) {
  const int net = connection.net;
  if (!KindIdValid(kKindNet, net) || edit.find(kKindNet, net)) return;
  DbNet record;
  KindGet(kKindNet, net, &record);
  join(edit, kKindNet, net, &record);
}

void joinAttributes(EntryList& edit, const Deletions& deletions) {
  std::vector<DbAttr> attributes;
  DbAttr attribute, inEdit;
  const auto collect = [&](int kind, int id) {
    AttrSearch(0, kind, id, 0);
    while (AttrNext(&attribute)) {
      if (deletions.concern(kKindAttribute, &attribute)) attributes.push_back(attribute);
    }
  };
  if (deletions.any(kKindPadstack, kKindNet)) {
    collect(0, 0);  // attributes of other objects may name these
  } else {
    for (const auto& [kind, id] : deletions.all()) collect(kind, id);
  }
  int id = 0;
  for (const int number : edit.ofKind(kKindAttribute)) {
    id = std::max<int>(id, edit.at(number).view.id);
  }
  for (const DbAttr& a : attributes) {
    if (AltGetAttr(a.key, a.majorKind, a.majorId, a.minorId, &inEdit)) continue;
    join(edit, kKindAttribute, ++id, &a, kAltDeleted);
  }
}

}  // namespace

void joinDependents(EntryList& edit) {
  const Deletions deletions(edit);
  if (!deletions.any(kKindPadstack, kOverlayKinds - 1)) return;
  joinAttributes(edit, deletions);
  if (!deletions.any(kKindPadstack, kKindNet)) return;
  const Scratch<DbSym> record;
  for (const int kind :
       {kKindFootprint, kKindComponent, kKindConnection, kKindObstacle, kKindText}) {
    for (int id = 1; KindIdValid(kind, id); ++id) {
      KindGet(kind, id, record.get());
      if (!deletions.concern(kind, record.get())) continue;
      if (!edit.find(kind, id)) join(edit, kind, id, record.get());
      if (kind == kKindConnection) joinNetOf(edit, *reinterpret_cast<DbConn*>(record.get()));
    }
  }
}
