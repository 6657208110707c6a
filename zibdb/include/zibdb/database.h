// Open databases, their headers, record kinds, names, attributes and strategies.
//
// Ids are valid in their own database only: whoever copies a record to another one makes its
// names anew there (NameCreate of NameStr).
#pragma once

#include <string>
#include <vector>

#include "records.h"

// -------------------------------------------------------------------------- open databases

int CreateDatabase(const char* name);  ///< makes it active, without tables; 1
void DbClose();                        ///< closes the tables; the database stays open
void DeleteActiveDatabase();           ///< the newest of the others becomes active
void DbDestroy();                      ///< the same
void DeleteDatabaseName(const char* name);
int GetActiveDatabase();  ///< its id
void GetActiveDatabaseName(char* name);
int GetActiveDatabaseSysTime();  ///< when it was created
void SetActiveDatabase(int id);
void activateIfOpen(int id);  ///< the same for one that may be gone
void SetActiveDatabaseName(const char* name);
int FindDatabaseName(const char* name);  ///< in any case; its id or 0
int DbVersion(char* text);               ///< product and version; 9200
int FrViaNeedsReset(int clear);
void FrViaSetNeedsReset();
void DbFixupLibrary();  ///< turns a board into a library of its footprints

// ------------------------------------------------------------------------------ the header

void DbInit();               ///< makes the empty tables
void DbGet(dbView* header);  ///< without a database the defaults
void DbPut(dbView* header);  ///< checks and completes it; leaves `modified` to the caller
void DbReset();              ///< retired: always fatal

/// The header of the active database as it is at each moment; without one the defaults.
const dbView& boardHeader();

/// changeHeader([](dbView& header) { header.modified = 1; });
template <class Change>
void changeHeader(Change change) {
  dbView header = boardHeader();
  change(header);
  DbPut(&header);
}

void DbExtendMinMax(int x, int y);
int DbCalcMinMax();                      ///< without what is marked as outside the extents
int DbCalcAllMinMax();                   ///< with it; 1, or 0 without tables
void DbCalcAltMinMax(int32_t* extents);  ///< xMin, yMin, xMax, yMax while an edit is open

int DbCreateUID();
/// Before a board is worked on: copies of it that others work on give other uids from now on.
void DbBranchUIDs();
void DbLowerUIDCounter();
void DbFixUIDs();

/// Sort records 1..count through the caller's `swap`. The result maps old to new ids and lies
/// in heap 6, which the caller releases; null when nothing moved.
int16_t* DbSortByName(int count, const char* (*nameOf)(int id), void (*swap)(int a, int b));
int16_t* DbSortByValue(int count, int (*valueOf)(int id), void (*swap)(int a, int b));

void DbRepair();        ///< works off what edits have left pending
void DbRemoveUnused();  ///< nets, footprints and padstacks that nothing uses

// ---------------------------------------------------------------------------- record kinds

void DbDefault(int kind, void* record, int row);
int DbSizeOf(int kind, const void* record);

int KindCreate(int kind);  ///< an id, 0 when the table is full
void KindDelete(int kind, int id);
void KindGet(int kind, int id, void* record);  ///< attributes, pin maps: by the keys in it
int KindPut(int kind, int id, void* record);   ///< 0: the table dropped it, `id` is gone
int KindIdValid(int kind, int id);
int recordCount(int kind);  ///< 0 for kinds whose records have no ids

/// Deletes records of one kind as KindDelete does, all in one pass over what refers to them.
void deleteRecords(int kind, const std::vector<int>& ids);

/// Rewrites the ids of `kind` that a record holds: an id of 0..count becomes map[id].
void KindRenumberRefs(int kind, const int16_t* map, int count, int recordKind, void* record);

/// A walk over the records of kinds that this version does not know: the last one returned.
struct UnknownCursor {
  int tag;  ///< 0 at the end
  int key;
};

void UnknownKeep(const void* record);  ///< replaces one of the same tag and key
int UnknownFirst(UnknownCursor* cursor, void* record, int length);  ///< bytes copied, 0: end
int UnknownNext(UnknownCursor* cursor, void* record, int length);

// ----------------------------------------------------------------------------------- names

void NameInit();
void NameClose();
int NameFind(const char* text);      ///< 0 when it is empty or not stored
constexpr int kMaxNameLength = 255;  ///< bytes
int NameCreate(const char* text);    ///< a longer one is cut
void NameLoad(int id, int maxLength, char* text);
char* NameStr(int id);                          ///< one of five shared buffers
void NameIncr(char* text, int maxLength);       ///< R9, R10; GND, GND2
std::string nextName(const std::string& name);  ///< the same, whatever its length
void NamePinIncr(char* text, int maxLength);    ///< A, B; Z, AA; 9, 10
int getHashValue(const char* text);

// ------------------------------------------------------------------------------ attributes

/// What an attribute says about its major object. To add one, see docs/dialogs.md.
enum AttrKey : int {
  kAttrFootprint = 1,       ///< of a component; minor id: a footprint it may use instead
  kAttrJumperLength = 2,    ///< of a layer; minor id 1 to 5
  kAttrFormerName = 3,      ///< for back annotation
  kAttrNetVia = 7,          ///< of a net; minor id: a padstack its vias may use
  kAttrNetPlane = 12,       ///< of a net; minor id: its plane layer
  kAttrBoardLink = 13,      ///< of the design
  kAttrNetSpacing = 16,     ///< of a net; minor id: the layer
  kAttrBackup = 17,         ///< of the header; minor id 0 how many, 1 the folder
  kAttrNetWidth = 18,       ///< of a net; minor id: the layer
  kAttrPartField = 19,      ///< of a component; minor id: number of the schematic attribute
  kAttrTestPin = 25,        ///< of a component; minor id: the pad
  kAttrIdInNetlist = 26,    ///< of a component; value: the unique id that it has there
  kAttrSchematicLink = 27,  ///< of the design, id 100
  kAttrToldName = 103,      ///< a former name that back annotation has told; extra: how often
};
constexpr int kObjectItself = 21, kPinOfComponent = 23;  ///< minor kinds of a former name
constexpr int kDesign = 22;  ///< major kind of attributes of the whole design

void AttrInit();
int AttrClose();
int AttrGet(int key, int majorKind, int majorId, int minorId, DbAttr* attribute);
void AttrPut(const DbAttr* attribute);    ///< without text and value: removes it
void attrStore(const DbAttr* attribute);  ///< the same without a word to its net
void AttrSearch(int key, int majorKind, int majorId, int minorId);  ///< 0 matches anything
int AttrNext(DbAttr* attribute);                                    ///< newest first
void AttrRenumber(int kind, const int16_t* map, int count);

/// A name that the configuration file gives to a symbol, net or pin attribute.
struct QueryAttrib {
  char name[256];
  int16_t value;
};

int UInitINITable();
void UCloseINITable();
int SchemAttribLimit(int type);  ///< highest index, -1 when empty; 0 symbol, 1 net, 2 pin
void GetQueryAttrib(int index, int type, QueryAttrib* entry);

// ------------------------------------------------------------------------------ strategies

void SfInit();
void SfClose();
void SfGet(DbSf* strategy);  ///< the entry that the header's `strategyEntry` names
void SfPut(DbSf* strategy);
void PsInit();
void PsClose();
void PsGet(DbPs* strategy);
void PsPut(const DbPs* strategy);
