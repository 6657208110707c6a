// The undo overlay: every edit passes through it.
//
// An edit opens a level, puts changed copies of records into it and ends it with AltPop. Levels
// nest; the outermost one writes the tables, and what it replaced becomes the undo buffer. A new
// record is put under an id above its table's count and marked kAltCreated, a deleted one is
// marked kAltDeleted (AltLoad, change the flags, AltStore; or AltSetFlag).
//
// Reads see the open edit first. Entries are numbered 1 to AltGetMax in the order of their
// making; a number stays while its entry exists.
#pragma once

#include "records.h"

/// An entry where it lies in the overlay.
struct AltEntry {
  AltView view;
  void* record;  ///< may be changed in place, keeping its length
};

// Levels.
int AltPush();            ///< the new depth
void AltPop(int commit);  ///< 0 discards; an outermost level without entries forgets the last edit
/// The same, but an outermost level that changes nothing leaves the last edit to be undone.
void AltPopKeepingUndo(int commit);
void AltPopNoWithUndo();  ///< the outermost level becomes the undo buffer, the tables stay
/// Opens what takes the last edit back as a level, for the caller to commit: 1. With 0 there is
/// nothing to commit: the undo file was restored; with -1 it could not be, and nothing has changed.
/// `gridDoubled`: the routing grid in the header is twice what files hold.
int AltUndo(int gridDoubled);
void AltSetRevert();  ///< the next outermost AltPush takes the last edit back first
void AltClearRevert();

// Around work that writes the tables directly: the whole board is what AltUndo restores.
void AltPushUndoFile(int gridDoubled);
int AltPopUndoFile();  ///< how many brackets are still open

// Writing into the open level.
int AltPut(int kind, int id, int obj, const void* record);  ///< the entry's number
void AltStore(AltView* view, const void* record);           ///< takes kAltAcceptObj out of `view`
void AltSetFlag(int flags);                                 ///< in every entry

// Reading by id: 1 from the edit, 0 from the table.
int AltGet(int kind, int id, void* record);
int AltGetEntry(int kind, int id, AltView* view, void* record);
int AltGetShadow(int kind, int id, void* record);  ///< as the enclosing level has it
int AltGetAttr(int key, int majorKind, int majorId, int minorId, DbAttr* attribute);
void* AltGetPtr(int kind, int id);  ///< components and connections, until the next change
int AltGetObj(int kind, int id);    ///< the entry's number, 0 when the edit has none

// Reading by number.
int AltGetDepth();  ///< how many levels are open
int AltGetMax();    ///< how many entries the open edit has
void AltLoad(int index, AltView* view, void* record);
AltEntry* AltLoadPtr(int index);
int AltLoadShadow(int index, AltView* view, void* record);  ///< before the edit; 0: it is new
void GetAltView(int index, AltView* view);
int AltWalkKind(int kind, void** record, int first);  ///< 0 at the end
int AltGetFirst(int kind);  ///< id of the edit's first entry that stays, 0 when none
int AltGetLast(int kind);   ///< the same in the last committed edit

// Nodes of nets have two ids.
int AltGetNode(int net, int node, void* record);
int AltGetNodeShadow(int net, int node, void* record);
int AltPutNode(int net, int node, const void* record);

// What tables and whole-board operations tell the overlay.

/// An id of 1..count of this kind has become map[id]; above the table's count: it was deleted.
void AltRenumber(int kind, const int16_t* map, int count);
using ShiftRecord = void (*)(void* record, int dx, int dy, double factor);
void altShiftKind(ShiftRecord shift, int kind, int dx, int dy, double factor);
