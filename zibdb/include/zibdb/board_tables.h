// Footprints, components, nets and connections.
//
// Every table has the same calls. Init and Close belong to the opening and closing of a
// database. Create appends an empty record and returns its id; Get copies a record out, GetPtr
// looks at it in place until it is stored again; Put checks, completes (also the caller's copy)
// and stores. Find gives the lowest id, 0 when there is none. A wrong id, count or layer ends
// the program.
//
// Deleting or sorting moves ids. Every reference follows, but not the ids in a caller's hands.
#pragma once

#include "records.h"

// ------------------------------------------------------------------------------ footprints

void SymInit();
void SymClose();
int SymCreate();
int SymDelete(int id);  ///< with the components that use it; how many footprints are left
void SymGet(int id, DbSym* out);
void SymPut(int id, DbSym* record);
void SymGetHeader(int id, DbSym* out);  ///< only the fields before the pads, 32 bytes
void SymPutHeader(int id, DbSym* head);
int SymGetOriginal(int id, DbSym* out);        ///< of a copy; the original's id, 0 none
int SymGetOriginalHeader(int id, DbSym* out);  ///< the same for the fields before the pads
int SymFind(const char* name);                 ///< in any case of letters
int SymFindPad(int id, int pinName);           ///< the first pad with this name id, 0 none
int SymPads(int id);
int SymPadsFromAlt(int id);  ///< as the current edit has it
DbSymPad* SymGetPadPtr(int id, int pad);
void SymPutPad(int id, int pad, const DbSymPad* record);
int SymGetThru(int id, int pad);  ///< the pad's padstack
/// A pad of a placed component, with its place on the board.
void SymGetPad(const DbComp* component, int pad, DbSymPad* out);
void SymGetPadFromAlt(const DbComp* component, int pad, DbSymPad* out);
void SymGetPadIdx(int component, int pad, DbSymPad* out);
int SymGetAllPads(const DbComp* component, DbSym* out);  ///< writes only pads; one more than read
void SymTranslateAllPads(const DbComp* component, DbSym* pads);
int SymRemoveUnused();  ///< how many were removed
void SymOut(const DbSym* record, const char* label);

// ------------------------------------------------------------------------------ components

void CompInit();
void CompClose();
int CompCreate();
void CompDelete(int id);  ///< while an edit is open, references follow at its end
void CompGet(int id, DbComp* out);
DbComp* CompGetPtr(int id);
void CompPut(int id, DbComp* record);
int CompFind(const char* name);
int CompFindUID(int uid);
int CompSort(int id);                            ///< by name; where `id` went
int CompSymNext(int after, int footprint);       ///< the next component with this footprint
int CompGetPinPadstack(int component, int pin);  ///< as the current edit has it
void CompRenumberApply();                        ///< brings references up to date after CompDelete

// ------------------------------------------------------------------------------------ nets

void NetInit();
void NetClose();
int NetCreate();
void NetDelete(int id);  ///< with its connections; its obstacles keep no net
void NetGet(int id, DbNet* out);
DbNet* NetGetPtr(int id);
void NetPut(int id, DbNet* record);
int NetFind(const char* name);
int NetFindUID(int uid);
int NetSort(int id);  ///< by name; where `id` went

// ----------------------------------------------------------------------------- connections

void ConnInit();
void ConnClose();
int ConnCreate();
void ConnDelete(int id);  ///< the last connection takes its id
/// Deletes list[1] to list[list[0]].
void ConnDeleteList(const int16_t* list);
DbConn* ConnCpy(DbConn* to, const DbConn* from);
void ConnGet(int id, DbConn* out);
DbConn* ConnGetPtr(int id);  ///< null until it is first stored
DbConn* ConnSubnetPtr(int id);
/// Stores a connection with its ends on their pads. One between two net nodes is deleted.
int ConnPutChecked(int id, DbConn* record);  ///< 0: it was deleted
/// Stores as it stands. After a change of nets ConnNetRelink must follow.
void ConnPut(int id, DbConn* record);
void ConnCalcMinMax(DbConn* record);
void connSetFlags(DbConn* record);  ///< those that follow from its net and components
int ConnFind(int component, int pin, int after);
int ConnCommon(int id, const DbConn* record);  ///< 1 when they share a pin
int ConnNetFirst(int net);
int ConnNetNext(int id);
int ConnCompFirst(int component);  ///< the highest id first
int ConnCompNext(int component, int id);
int ConnIsVisible(int id);
void ConnNetRelink();
void ConnNetFlagsUpdate(int net, const DbNet* record);
void ConnNodeRenumber(int id, int from, int to);
