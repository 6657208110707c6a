// The outermost commit: writes the edit to the tables and turns it into what undoes it.
//
// Deletions come first, from the last kind to the first, so that nothing is deleted before what
// refers to it. Then each kind from the first: its new records get their ids, every reference
// follows, and changes and new records are stored.
#include <algorithm>
#include <array>
#include <cstring>
#include <functional>
#include <ranges>
#include <set>
#include <utility>

#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/database/references.h"
#include "zibdb/core/overlay/overlay.h"
#include "zibdb/core/tables/connection_table.h"
#include "zibdb/database.h"
#include "zibdb/scratch.h"

namespace {

/// Keeps the table's record, for undo.
void keepStored(OverlayEntry& entry) {
  const AltView& view = entry.view;
  if (!entry.stored) entry.stored = storedRecord(view.kind, view.id, entry.record);
  if (entry.stored) return;
  const Scratch<DbSym> record;
  std::memcpy(record.get(), entry.record, lengthOfRecord(view.kind, entry.record));
  if (view.kind == kKindAttribute) {
    auto* attribute = reinterpret_cast<DbAttr*>(record.get());
    attribute->name = attribute->value = 0;  // that is how its absence is put
  } else {
    KindGet(view.kind, view.id, record.get());
  }
  entry.stored = copyOfRecord(view.kind, record.get());
}

void deleteMarked(EntryList& edit, int kind) {
  std::vector<int> ids;
  for (const int number : edit.ofKind(kind)) {
    OverlayEntry& entry = edit.at(number);
    if (!entry.isDeleted() || entry.isVoid() || entry.gone) continue;
    keepStored(entry);
    if (kind == kKindAttribute) {
      DbAttr absent = *static_cast<const DbAttr*>(entry.record);
      absent.name = absent.value = 0;
      AttrPut(&absent);
    } else {
      ids.push_back(entry.view.id);
    }
  }
  deleteRecords(kind, ids);
}

/// Creates the kind's new records, still empty, and takes all references to their ids.
void createMarked(Overlay& overlay, int kind) {
  EntryList& edit = overlay.edit;
  std::vector<OverlayEntry*> created;
  bool anyVoid = false;
  for (const int number : edit.ofKind(kind)) {
    OverlayEntry& entry = edit.at(number);
    if (entry.isVoid()) entry.gone = anyVoid = true;
    if (entry.isCreated()) created.push_back(&entry);
  }
  if (created.empty() && !anyVoid) return;
  overlay.deleted[kind] |= anyVoid;
  std::ranges::sort(created, {}, [](const OverlayEntry* entry) { return entry->view.id; });

  const int before = recordCount(kind);
  IdMove move{kind, sameIds(), {}};
  for (OverlayEntry* entry : created) {
    const int id = entry->view.id;
    const bool copies = id <= before;  // the original stays, with what refers to it
    if (copies && move.toNew.empty()) move.toNew = move.to;
    const int newId = KindCreate(kind);
    if (newId <= 0) {  // the table is full
      entry->makeVoid();
      entry->gone = overlay.deleted[kind] = true;
      continue;
    }
    if (!copies) move.to[id] = int16_t(newId);
    if (!move.toNew.empty()) move.toNew[id] = int16_t(newId);
  }
  moveFollowedIds(kind, move.to);
  moveIds(edit, std::move(move));
}

/// Cuts records loose from what the edit has deleted, as the tables do with theirs.
class DeletedCutter {
 public:
  explicit DeletedCutter(const Overlay& overlay) {
    for (int kind = kKindLayer; kind <= kKindNet; ++kind) {
      if (!overlay.deleted[kind]) continue;
      live_[kind] = sameIds();
      for (int16_t& id : live_[kind]) id = KindIdValid(kind, id) ? id : int16_t{0};
    }
  }

  /// False when the record cannot be without what was deleted.
  bool cut(int kind, void* record) const {
    switch (kind) {
      case kKindFootprint:
        cutAll(kind, record);
        return true;
      case kKindComponent:
        return cutKeeping(kind, *static_cast<DbComp*>(record), &DbComp::footprint);
      case kKindConnection: {
        auto& connection = *static_cast<DbConn*>(record);
        const int from = connection.fromComp, to = connection.toComp;
        const bool stands = cutKeeping(kind, connection, &DbConn::net);
        if (connection.fromComp != from && connection.fromComp == 0) connection.fromPin = 0;
        if (connection.toComp != to && connection.toComp == 0) connection.toPin = 0;
        return stands;
      }
      case kKindObstacle: {
        auto& obstacle = *static_cast<DbObs*>(record);
        const bool hadNet = obstacle.net > 0;
        const bool stands = cutKeeping(kind, obstacle, &DbObs::owner, &DbObs::layer);
        if (hadNet && obstacle.net == 0) obstacle.net = kNoNet;
        return stands;
      }
      case kKindText:
        return cutKeeping(kind, *static_cast<DbText*>(record), &DbText::owner, &DbText::layer);
      case kKindAttribute:
        return cutKeeping(kind, *static_cast<DbAttr*>(record), &DbAttr::majorId);
      default:
        return true;
    }
  }

 private:
  void cutAll(int kind, void* record) const {
    for (int deleted = kKindLayer; deleted <= kKindNet; ++deleted) {
      if (live_[deleted].empty()) continue;
      KindRenumberRefs(deleted, live_[deleted].data(), kNoId, kind, record);
    }
  }

  /// Whether these references, where there were any, are still there.
  template <class Record, class... Field>
  bool cutKeeping(int kind, Record& record, Field Record::*... field) const {
    const std::array<bool, sizeof...(field)> had{record.*field != 0 ...};
    cutAll(kind, &record);
    const std::array<bool, sizeof...(field)> has{record.*field != 0 ...};
    return had == has;
  }

  std::array<std::vector<int16_t>, kKindNet + 1> live_;
};

/// A cluster may have got another head during the commit. What the edit has left in its cluster
/// stays with the others.
void keepCluster(const OverlayEntry& entry, void* component) {
  const auto clusterOf = [](void* record) -> int16_t& {
    return static_cast<DbComp*>(record)->cluster;
  };
  if (clusterOf(entry.record) != clusterOf(entry.stored.get())) return;
  clusterOf(component) = CompGetPtr(entry.view.id)->cluster;
}

/// A new drawing gets a name of its own; one that Undo brings back has had its name before.
void putAgain(int kind, int id, void* record) {
  int32_t name, given;  // the first field of both kinds
  std::memcpy(&name, record, sizeof name);
  KindPut(kind, id, record);
  std::memcpy(&given, record, sizeof given);
  if (given == name) return;
  std::memcpy(record, &name, sizeof name);
  KindPut(kind, id, record);
}

void store(OverlayEntry& entry, const DeletedCutter& deleted) {
  const int kind = entry.view.kind;
  const bool created = entry.isCreated();
  if (entry.keptForUndo) {
    if (entry.gone) entry.view.flags |= kAltDeleted;
    return;
  }
  if (!created && !entry.gone) keepStored(entry);

  const Scratch<DbSym> record;  // a put may change the record, and make it longer
  std::memcpy(record.get(), entry.record, lengthOfRecord(kind, entry.record));
  if (!entry.gone) {
    const bool stands = deleted.cut(kind, record.get());
    if (kind == kKindComponent && !created) keepCluster(entry, record.get());
    const bool returns = created && (entry.view.flags & kAltUndone);
    if (stands && returns && (kind == kKindObstacle || kind == kKindText)) {
      putAgain(kind, entry.view.id, record.get());
    } else if (stands) {
      KindPut(kind, entry.view.id, record.get());
    } else if (hasIds(kind)) {
      deleteRecords(kind, {entry.view.id});
    }
  }
  if (entry.gone) {  // its table had no use for it, or lost it during the edit
    created ? entry.makeVoid() : void(entry.view.flags |= kAltDeleted);
  } else if (created) {
    entry.hold(copyOfRecord(kind, record.get()));
  }
}

void storeKept(Overlay& overlay, int kind) {
  EntryList& edit = overlay.edit;
  std::vector<int> numbers = edit.ofKind(kind);
  if (numbers.empty()) return;
  std::ranges::stable_sort(numbers, {}, [&](int number) {
    const OverlayEntry& entry = edit.at(number);
    return entry.isCreated() ? int{entry.view.id} : 0;  // changes first
  });
  const DeletedCutter deleted(overlay);
  for (const int number : numbers) {
    if (!edit.at(number).isDeleted()) store(edit.at(number), deleted);
  }
}

/// A component's extents hold its own obstacles, which are stored after it.
void measureOwnersAgain(EntryList& edit) {
  std::set<int> components;
  for (const int number : edit.ofKind(kKindObstacle)) {
    const OverlayEntry& entry = edit.at(number);
    for (const void* record : {entry.record, static_cast<void*>(entry.stored.get())}) {
      const int owner = record ? static_cast<const DbObs*>(record)->owner : 0;
      if (owner < 0 && KindIdValid(kKindComponent, -owner)) components.insert(-owner);
    }
  }
  DbComp component;
  for (const int id : components) {
    KindGet(kKindComponent, id, &component);
    KindPut(kKindComponent, id, &component);
  }
}

/// A net's widths give way to its rules for single layers, which are stored after it: those that
/// have just gone must leave no trace.
void storeRuledNetsAgain(EntryList& edit) {
  for (const int number : edit.ofKind(kKindAttribute)) {
    const auto& rule = *static_cast<const DbAttr*>(edit.at(number).record);
    if (rule.key != kAttrNetWidth || rule.majorKind != kKindNet) continue;
    const OverlayEntry* entry = edit.find(kKindNet, rule.majorId);
    if (!entry || entry->gone || entry->isDeleted() || entry->keptForUndo) continue;
    DbNet net = *static_cast<const DbNet*>(entry->record);
    KindPut(kKindNet, entry->view.id, &net);
  }
}

}  // namespace

void installEdit(Overlay& overlay) {
  EntryList& edit = overlay.edit;
  joinDependents(edit);
  noteEdit(overlay);
  for (int kind = kOverlayKinds - 1; kind > 0; --kind) deleteMarked(edit, kind);
  for (int kind = 1; kind < kOverlayKinds; ++kind) {
    if (hasIds(kind)) createMarked(overlay, kind);
    storeKept(overlay, kind);
  }
  measureOwnersAgain(edit);
  storeRuledNetsAgain(edit);
  followViaSizes();
  // Until here reads through the overlay had to see the new state.
  for (OverlayEntry& entry : edit) {
    if (!entry.isCreated() && entry.stored) entry.hold(std::move(entry.stored));
  }
}

void openUndo(Overlay& overlay) {
  overlay.edit = std::exchange(overlay.undo, {});
  overlay.levels.assign(1, {});
  overlay.written = false;
  overlay.deleted = {};
  activeDb->header.flags |= std::exchange(overlay.pendingAfterUndo, 0);
  EntryList& edit = overlay.edit;

  for (int kind = kKindLayer; kind < kOverlayKinds; ++kind) {
    if (!hasIds(kind)) continue;
    std::vector<OverlayEntry*> returning;
    for (const int number : edit.ofKind(kind)) {
      OverlayEntry& entry = edit.at(number);
      const bool deletedSince = entry.gone && !entry.isDeleted();
      const bool wasNeverThere = entry.isDeleted() && (entry.view.flags & kAltExists);
      if (deletedSince || wasNeverThere) entry.makeVoid();
      if (entry.isDeleted() && !entry.isVoid()) returning.push_back(&entry);
    }
    if (returning.empty()) continue;
    std::ranges::sort(returning, std::greater{},
                      [](const OverlayEntry* entry) { return entry->view.id; });
    int next = recordCount(kind) + 1;
    if (returning.back()->view.id < next || next + int(returning.size()) > kNoId) {
      edit.clear();  // the table has grown over the ids by which these records are known
      return;
    }
    IdMove move{kind, sameIds(), {}};
    for (OverlayEntry* entry : returning) {
      entry->gone = false;
      move.to[entry->view.id] = int16_t(next++);
    }
    moveIds(edit, std::move(move));
  }

  for (OverlayEntry& entry : edit) {
    AltView& view = entry.view;
    view.flags |= kAltUndone;
    entry.keptForUndo = false;
    overlay.levels.front().push_back(view.index);
    if (entry.isVoid()) continue;
    if (view.flags & (kAltCreated | kAltExists)) {
      view.flags &= ~(kAltCreated | kAltExists);
      view.flags |= kAltDeleted;
    } else if (view.flags & kAltDeleted) {
      view.flags &= ~kAltDeleted;
      view.flags |= kAltCreated;
    }
    entry.stored = storedRecord(view.kind, view.id, entry.record);
  }
}
