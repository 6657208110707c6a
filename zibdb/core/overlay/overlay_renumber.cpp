// How the overlay follows when tables renumber their records.
#include <algorithm>
#include <cstring>
#include <numeric>

#include "zibdb/base.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/overlay/overlay.h"
#include "zibdb/database.h"
#include "zibdb/edit_level.h"
#include "zibdb/scratch.h"

namespace {

constexpr int kIds = 32768;

/// Never destroyed: some of its lists are globals of other libraries.
std::vector<FollowedIds*>& followed = *new std::vector<FollowedIds*>;

/// The highest id for what is gone. Many records name their layer in a byte, and 255 there
/// means any layer.
int highestId(int kind) { return kind == kKindLayer ? 250 : kIds - 2; }

/// Stands for a deleted record that no entry holds, so nothing can bring it back.
int lostId(int kind) { return highestId(kind) + 1; }

template <class Apply>
void forEachRecord(OverlayEntry& entry, Apply&& apply) {
  apply(entry.record);
  if (entry.stored) apply(entry.stored.get());
  for (EarlierState* state = entry.older.get(); state; state = state->older.get()) {
    apply(state->record.get());
  }
}

/// Whether the list's records are of use only together with the deleted ones.
bool needs(EntryList& list, int kind, const std::vector<int16_t>& to) {
  if (list.size() == 0) return false;
  if (kind > kKindConnection) return false;  // drawing and markers: nothing hangs on them
  std::vector<int16_t> withoutDeleted = to;
  for (int id = 1; id < kIds; ++id) withoutDeleted[id] = int16_t(to[id] == lostId(kind) ? 0 : id);
  for (const int number : list.ofKind(kind)) {  // the list brings these back itself
    const OverlayEntry& entry = list.at(number);
    if (entry.gone) withoutDeleted[entry.view.id] = entry.view.id;
  }
  const Scratch<DbSym> record;
  return std::any_of(list.begin(), list.end(), [&](OverlayEntry& entry) {
    const int held = entry.view.kind;
    if (held == kind && !entry.gone && withoutDeleted[entry.view.id] == 0) return true;
    if (kind == kKindConnection && held != kKindAttribute) return false;
    const int length = lengthOfRecord(held, entry.record);
    std::memcpy(record.get(), entry.record, length);
    KindRenumberRefs(kind, withoutDeleted.data(), kNoId, held, record.get());
    return std::memcmp(record.get(), entry.record, length) != 0;
  });
}

/// Takes the list to the new ids, and marks the entries whose records were deleted.
void follow(EntryList& list, int kind, std::vector<int16_t> to) {
  if (list.size() == 0) return;
  for (const int number : list.ofKind(kind)) {
    OverlayEntry& entry = list.at(number);
    if (entry.view.id > 0 && to[entry.view.id] == lostId(kind)) entry.gone = true;
  }
  moveIds(list, {kind, std::move(to), {}});
}

}  // namespace

std::vector<int16_t> sameIds() {
  std::vector<int16_t> ids(kIds);
  std::iota(ids.begin(), ids.end(), int16_t{0});
  return ids;
}

void moveIds(EntryList& list, IdMove move) {
  std::vector<bool> taken(kIds);
  for (const int number : list.ofKind(move.kind)) {
    const OverlayEntry& entry = list.at(number);
    if (entry.view.id > 0 && !entry.gone) taken[move.newId(entry)] = true;
  }
  int free = highestId(move.kind);
  for (const int number : list.ofKind(move.kind)) {
    const OverlayEntry& entry = list.at(number);
    if (!entry.gone) continue;
    while (free > 1 && taken[free]) --free;
    move.to[entry.view.id] = int16_t(free);
    if (!move.toNew.empty()) move.toNew[entry.view.id] = int16_t(free);
    --free;
  }

  const auto followIn = [&](OverlayEntry& entry) {
    const std::vector<int16_t>& to = move.mapFor(entry);
    forEachRecord(entry, [&](void* record) {
      KindRenumberRefs(move.kind, to.data(), kNoId, entry.view.kind, record);
    });
  };
  if (move.kind <= kKindNet) {
    for (OverlayEntry& entry : list) followIn(entry);
  } else {  // only attributes refer to the others
    for (const int number : list.ofKind(kKindAttribute)) followIn(list.at(number));
  }
  for (const int number : list.ofKind(move.kind)) {
    OverlayEntry& entry = list.at(number);
    if (entry.view.id > 0) entry.view.id = int16_t(move.newId(entry));
  }
  list.idsChanged(move.kind);
}

FollowedIds::FollowedIds(int kind, std::vector<int> initial)
    : ids(std::move(initial)), kind_(kind) {
  followed.push_back(this);
}

FollowedIds::~FollowedIds() { std::erase(followed, this); }

void moveFollowedIds(int kind, const std::vector<int16_t>& to) {
  for (FollowedIds* list : followed) {
    if (!list->areOf(kind, activeDb->id)) continue;
    for (int& id : list->ids) id = id <= 0 || id >= kIds || to[id] == lostId(kind) ? 0 : to[id];
  }
}

void dropLostFollowedIds() {
  for (FollowedIds* list : followed) {
    if (!list->areOf(list->kind(), activeDb->id)) continue;
    for (int& id : list->ids) id = KindIdValid(list->kind(), id) ? id : 0;
  }
}

void AltRenumber(int kind, const int16_t* map, int count) {
  Overlay& overlay = *requireDb(5255208, 9).overlay;
  UndoFile::Before& kept = overlay.file.before;
  if (overlay.edit.size() == 0 && overlay.undo.size() == 0 && kept.undo.size() == 0 &&
      followed.empty())
    return;
  std::vector<int16_t> to = sameIds();
  bool anyDeleted = false;
  const int left = recordCount(kind);
  for (int id = 1; id <= count; ++id) {
    const bool stays = map[id] >= 1 && map[id] <= left;
    to[id] = stays ? map[id] : int16_t(lostId(kind));
    anyDeleted |= !stays;
  }
  if (anyDeleted) {
    overlay.deleted[kind] = true;
    for (EntryList* const undo : {&overlay.undo, &kept.undo})
      if (needs(*undo, kind, to)) undo->clear();
  }
  moveFollowedIds(kind, to);
  follow(overlay.undo, kind, to);
  follow(kept.undo, kind, to);  // it may yet be undone
  follow(overlay.edit, kind, std::move(to));
}
