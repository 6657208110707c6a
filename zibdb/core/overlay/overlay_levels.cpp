// Opening, merging, discarding and committing levels of the overlay, and undo.
#include <algorithm>
#include <cstring>
#include <utility>

#include "zibdb/base.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/overlay/overlay.h"
#include "zibdb/core/tables/component_table.h"
#include "zibdb/edit_level.h"

namespace {

Overlay& overlayFor(int code, int place) { return *requireDb(code, place).overlay; }

/// Gives the innermost level's entries to the one around it.
void merge(Overlay& overlay) {
  const std::vector<int> written = std::move(overlay.levels.back());
  overlay.levels.pop_back();
  const int depth = overlay.depth();
  for (const int number : written) {
    OverlayEntry& entry = overlay.edit.at(number);
    // The states this level recorded stay in the older chain, so the surrounding level can still
    // be discarded.
    entry.view.depth = depth;
    // An older state at this depth means the surrounding level had written the entry too and
    // already lists its number. That state is skipped, and what came before it is kept.
    if (entry.older && entry.older->view.depth == depth) {
      entry.older = std::move(entry.older->older);
    } else {
      overlay.levels.back().push_back(number);
    }
  }
}

/// Puts everything back as the level found it.
void discard(Overlay& overlay) {
  const std::vector<int>& written = overlay.levels.back();
  for (auto number = written.rbegin(); number != written.rend(); ++number) {
    OverlayEntry& entry = overlay.edit.at(*number);
    // Without an older state the entry was added by this level, and the loop at the end removes
    // it.
    if (!entry.older) continue;
    const std::unique_ptr<EarlierState> older = std::move(entry.older);
    const int16_t id = entry.view.id;  // it may have been renumbered meanwhile
    entry.view = older->view;
    entry.view.id = id;
    entry.hold(std::move(older->record));
    entry.older = std::move(older->older);
  }
  // Restored entries carry a smaller depth by now, so trimming from the newest end stops at the
  // first entry the level did not add.
  const int depth = overlay.depth();
  EntryList& edit = overlay.edit;
  while (edit.size() > 0 && edit.at(edit.size()).view.depth == depth) edit.removeNewest();
  overlay.levels.pop_back();
}

/// The edit is in the tables: its entries are what the next undo takes.
void becomeUndo(Overlay& overlay) {
  for (OverlayEntry& entry : overlay.edit) {
    entry.stored.reset();
    entry.older.reset();
  }
  overlay.undo = std::exchange(overlay.edit, {});
  overlay.pendingAfterUndo = 0;
  ++overlay.lastEdit;
  overlay.levels.clear();
}

void commitOutermost(Overlay& overlay) {
  if (overlay.aftermaths > 0) {  // the tables note what belongs to the last edit
    installEdit(overlay);
    overlay.edit.clear();
    overlay.levels.clear();
    return;
  }
  overlay.undo.clear();
  // AltUndo takes the file first while it is in force, which would hide this edit.
  if (overlay.file.outdated) forgetUndoFile(overlay);
  installEdit(overlay);
  becomeUndo(overlay);
}

void discardOutermost(Overlay& overlay) {
  discard(overlay);
  if (overlay.written || overlay.aftermaths > 0) {
    overlay.file.outdated = false;
    return;  // the last edit can still be undone
  }
  // An empty level is how callers say that there is nothing to undo any more.
  overlay.undo.clear();
  ++overlay.lastEdit;
  if (overlay.file.outdated) forgetUndoFile(overlay);
}

/// Takes the last edit back for good.
void revert(Overlay& overlay) {
  overlay.revert = false;
  openUndo(overlay);
  // openUndo leaves the inverse edit as the open outermost level, so this commit writes it and
  // makes it the new undo, which is then cleared.
  AltPop(1);
  overlay.undo.clear();
}

}  // namespace

int AltPush() {
  Overlay& overlay = overlayFor(5255200, 1);
  if (overlay.depth() >= kMaxLevels) ComErrInt(5255000, overlay.depth());
  if (overlay.depth() == 0) {
    if (overlay.revert && overlay.aftermaths == 0) revert(overlay);
    overlay.written = false;
    overlay.deleted = {};
  }
  // Only a mark: the file is removed when the outermost level ends, and a discard that keeps the
  // last edit takes the mark back.
  if (!overlay.file.saved && overlay.aftermaths == 0) overlay.file.outdated = true;
  overlay.levels.emplace_back();
  return overlay.depth();
}

void AltPop(int commit) {
  Overlay& overlay = overlayFor(5255201, 2);
  if (overlay.depth() == 0) return;
  if (overlay.depth() == 1) finishComponentDeletions();
  if (overlay.depth() > 1) {
    commit ? merge(overlay) : discard(overlay);
    return;
  }
  commit ? commitOutermost(overlay) : discardOutermost(overlay);
  // Comes last, as only now do the tables show which ids are still valid.
  dropLostFollowedIds();
}

void AltPopKeepingUndo(int commit) {
  Overlay& overlay = overlayFor(5255213, 13);
  const bool isUnused =
      overlay.depth() == 1 && (commit ? editChangesNothing() : overlay.edit.size() == 0);
  // The pop becomes a discard, and this flag makes discardOutermost keep the previous undo.
  if (isUnused) overlay.written = true;
  AltPop(commit && !isUnused);
}

// Turns the edit into the undo without calling installEdit.
void AltPopNoWithUndo() {
  Overlay& overlay = overlayFor(5255202, 3);
  if (overlay.depth() != 1) ComErrInt(5255458, overlay.depth());
  finishComponentDeletions();
  overlay.undo.clear();
  if (overlay.file.outdated) forgetUndoFile(overlay);
  for (int kind = 1; kind < kOverlayKinds; ++kind) {
    if (!hasIds(kind)) continue;
    bool anyGone = false;
    for (const int number : overlay.edit.ofKind(kind)) {
      OverlayEntry& entry = overlay.edit.at(number);
      if (!entry.isDeleted() || entry.gone) continue;
      entry.gone = anyGone = true;
    }
    // The map changes nothing for the others, but moveIds gives the gone entries free ids from the
    // top, such as 32766 and 32765 for two nets.
    if (anyGone) moveIds(overlay.edit, {kind, sameIds(), {}});
  }
  becomeUndo(overlay);
}

// Returns -1 if the file cannot be restored, 0 if the board came from it, and 1 if the undo is now
// an open level that the caller must pop.
int AltUndo(int gridDoubled) {
  Overlay& overlay = overlayFor(5255203, 4);
  if (overlay.depth() > 0) ComErrInt(28692, overlay.depth());
  // With lastEdit 7 this gives 8, the number lastEdit reaches once the undo is committed. An
  // AltUndo right after that finds them equal and resets to 0.
  const unsigned takenBack = overlay.takenBack == overlay.lastEdit ? 0 : overlay.lastEdit + 1;
  const bool isInFile = overlay.file.inForce;
  if (isInFile && !restoreUndoFile(gridDoubled != 0)) return -1;
  overlay.takenBack = takenBack;
  if (isInFile) return ++overlay.lastEdit, 0;
  overlay.revert = false;
  openUndo(overlay);
  return 1;
}

// Takes effect at the next outermost AltPush outside an aftermath.
void AltSetRevert() { overlayFor(5255204, 5).revert = true; }
void AltClearRevert() { overlayFor(5255205, 6).revert = false; }

// Moves the records waiting in the undo, so that they return in the shifted place. No level may be
// open.
void altShiftKind(ShiftRecord shift, int kind, int dx, int dy, double factor) {
  Overlay& overlay = overlayFor(5255207, 8);
  if (!shift) ComErrInt(5255047, kind);
  if (kind < 1 || kind >= kOverlayKinds) ComErrInt(5255048, kind);
  if (dx == 0 && dy == 0 && factor == 1.0) return;
  if (overlay.depth() > 0) {
    ComErrExpect(28696);
    return;
  }
  for (const int number : overlay.undo.ofKind(kind)) {
    shift(overlay.undo.at(number).record, dx, dy, factor);
  }
}
