/*
 * Keeps the undo buffer true while repairs write the tables directly, outside any open edit. An
 * Aftermath switches on reporting in four tables; these then call the note functions, which add
 * entries to the undo list or mark the ones it has. When the outermost Aftermath ends, the created
 * entries are refreshed and those that came and went are dropped. All of it works on the overlay
 * of the active database, and lifetimes must nest, since each one restores the recording state it
 * found.
 */
#include "zibdb/core/overlay/aftermath.h"

#include "zibdb/core/overlay/overlay.h"
#include "zibdb/core/tables/component_table.h"
#include "zibdb/core/tables/connection_table.h"
#include "zibdb/core/tables/error_table.h"
#include "zibdb/core/tables/obstacle_table.h"
#include "zibdb/last_edit.h"

namespace {

// The same four kinds are spelled out in record() and stored(); a new kind has to go into all
// three.
constexpr int kRecordedKinds[] = {kKindComponent, kKindConnection, kKindObstacle, kKindError};
constexpr int kPendingCopper = kPendingConnections | kPendingNetSegments | kPendingReconnect;

// Flag and tables switch together; kind 0 tells a table to stop reporting.
void record(bool on) {
  activeDb->overlay->recording = on;
  activeDb->components->records.noteAs(on ? kKindComponent : 0);
  activeDb->connections->records.noteAs(on ? kKindConnection : 0);
  activeDb->obstacles->records.noteAs(on ? kKindObstacle : 0);
  activeDb->errors->records.noteAs(on ? kKindError : 0);
}

// Any kind but the first three is looked up among the errors.
const void* stored(int kind, int id) {
  if (kind == kKindComponent) return activeDb->components->records.at(id);
  if (kind == kKindConnection) return activeDb->connections->records.at(id);
  if (kind == kKindObstacle) return activeDb->obstacles->records.at(id);
  return activeDb->errors->records.at(id);
}

/// The undo buffer's entry for a record, made from its present state if there is none.
OverlayEntry* entryFor(int kind, int id) {
  Overlay& overlay = *activeDb->overlay;
  if (overlay.undo.size() == 0) return nullptr;  // nothing to undo
  if (OverlayEntry* entry = overlay.undo.find(kind, id)) return entry;
  // Stands in when the table has no record under the id, so that the entry still holds something.
  static const DbSym kBlank{};
  const void* now = stored(kind, id);
  OverlayEntry& entry = overlay.undo.add(kind, id);
  entry.view.depth = 1;
  entry.hold(copyOfRecord(kind, now ? now : &kBlank));
  // Repairs already due when the entry is made are remembered, because undoing brings back a board
  // that needs them again.
  if (kind != kKindError) overlay.pendingAfterUndo |= activeDb->header.flags & kPendingCopper;
  return &entry;
}

/// Whoever undoes the edit erases what it has created, so those entries hold what is there now.
void settle(EntryList& undo) {
  bool anyVoid = false;
  for (const int kind : kRecordedKinds) {
    for (const int number : undo.ofKind(kind)) {
      OverlayEntry& entry = undo.at(number);
      anyVoid |= entry.isVoid() && kind != kKindComponent;
      // A created entry's record is what Undo will erase, so it has to match the table after later
      // changes.
      if (!entry.isCreated() || entry.gone) continue;
      if (const void* now = stored(kind, entry.view.id)) entry.hold(copyOfRecord(kind, now));
    }
  }
  // Or what came and went would use up the ids, one retrace after the other.
  if (!anyVoid) return;
  // This renumbers the entries that stay, so it has to come after the loop over the numbers.
  undo.removeIf([](const OverlayEntry& entry) {
    const int kind = entry.view.kind;
    return entry.isVoid() &&
           (kind == kKindConnection || kind == kKindObstacle || kind == kKindError);
  });
}

}  // namespace

Aftermath::Aftermath(Undone undone) {
  Overlay& overlay = *requireDb(5255212, 12).overlay;
  wasRecorded_ = overlay.recording;
  ++overlay.aftermaths;
  record(undone == kWithTheEdit);
}

Aftermath::~Aftermath() {
  Overlay& overlay = *activeDb->overlay;
  record(wasRecorded_);
  // With two nested, the inner end counts 2 down to 1 and leaves the settling to the outer one.
  if (--overlay.aftermaths == 0 && std::exchange(overlay.noted, false)) settle(overlay.undo);
}

// Has to run before the table changes. A second change to the same record finds the entry and
// leaves the first copy alone.
void noteChange(int kind, int id) {
  activeDb->overlay->noted = true;
  entryFor(kind, id);
}

void noteCreation(int kind, int id) {
  activeDb->overlay->noted = true;
  if (OverlayEntry* entry = entryFor(kind, id)) entry->view.flags |= kAltCreated;
}

// A created entry that is now removed carries both marks and so becomes void.
void noteRemoval(int kind, const std::vector<int>& ids) {
  activeDb->overlay->noted = true;
  for (const int id : ids) {
    OverlayEntry* entry = entryFor(kind, id);
    // No entry means an empty undo list, which is just as true for the remaining ids.
    if (!entry) return;
    entry->view.flags |= kAltDeleted;
    entry->gone = true;
  }
}

void noteEdit(Overlay& overlay) {
  if (!overlay.recording) return;
  for (const int kind : kRecordedKinds) {
    for (const int number : overlay.edit.ofKind(kind)) {
      const OverlayEntry& entry = overlay.edit.at(number);
      // Records the edit creates have no earlier state to keep.
      if (!entry.isCreated() && KindIdValid(kind, entry.view.id)) noteChange(kind, entry.view.id);
    }
  }
}

// The Aftermath lives until `write` has returned, so what it changes in the recorded tables goes
// into the last edit's undo entries.
void joinLastEdit(const std::function<void()>& write) {
  const Aftermath joined;
  write();
}

bool hasLastEdit() {
  const Overlay& overlay = *requireDb(5255215, 15).overlay;
  // When the two numbers are equal, the last edit was itself an Undo.
  return (overlay.file.inForce || overlay.undo.size() > 0) && overlay.takenBack != overlay.lastEdit;
}

unsigned numberOfLastEdit() { return requireDb(5255214, 14).overlay->lastEdit; }
