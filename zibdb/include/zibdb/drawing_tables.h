// Layers, padstacks, packages, texts, obstacles, markers, rules and reports.
//
// Every table has the same calls. Init and Close belong to the opening and closing of a
// database. Create appends an empty record and returns its id; Get copies a record out, GetPtr
// looks at it in place until the next change; Put checks, completes (also the caller's copy)
// and stores. A wrong id, count or layer ends the program.
#pragma once

#include <vector>

#include "records.h"

// ---------------------------------------------------------------------------------- layers

void LevInit();
void LevClose();
int LevCreate();           ///< 0 when there are 30 already
int LevDelete(int layer);  ///< with all that lies on it; 0: the last two layers stay
void LevGet(int layer, DbLev* out);
DbLev* LevGetPtr(int layer);
void LevPut(int layer, DbLev* record);
int LevFind(const char* name);  ///< by name, failing that by nickname
int LevNickFind(const char* name);
int LevLibFind(const char* name);
int LevRoutingCount();
int LevIsRouting(int layer);
/// Copies what other tables hold for layer `from` (pad shapes, net layers, sweeps) to `to`.
void LevUpdate(int from, int to);
/// Unroutes jumpers that lack a via, are slanted or have a length that is not allowed.
void LevJumperRepair();

// ------------------------------------------------------------------------------- padstacks

void ThruInit();
void ThruClose();
int ThruCreate();
void ThruDelete(int id);
void ThruGet(int id, DbThru* out);
DbThru* ThruGetPtr(int id);
void ThruPut(int id, DbThru* record);
/// The shape on a layer; around a hole it is at least as large as the hole.
void ThruGetLev(int id, int layer, DbThruLev* out);
void ThruGetLevIgnore(int id, int layer, DbThruLev* out);  ///< the shape as stored
DbThruLev* ThruGetLevPtr(int id, int layer);
/// The largest extent; `extents` (4 values, may be null) receives the turned ones.
int ThruGetRadius(int id, int layer, int angle, int* extents);
int ThruIsDefined(int id, int layer);
int ThruFind(const char* name);                 ///< failing an exact match, in any case of letters
int ThruCompare(int id, const DbThru* record);  ///< 1: the same copper
int ThruFindSame(const DbThru* record);
int ThruRemoveUnused();  ///< how many were removed
void ThruSetDrillLayer(int layer);
void ThruGetLevSpan(int id, int* first, int* last);  ///< first and last copper layer, 0 none
int ThruIsSMT(int component, int pin);               ///< 1: copper on exactly one layer

// -------------------------------------------------------------------- packages, part files

void PackInit();
void PackClose();
int PackCreate();
void PackGet(int id, DbPack* out);
void PackPut(int id, DbPack* record);
void PackGetHeader(int id, DbPack* out);  ///< the fields before the pins, 12 bytes
void PackPutHeader(int id, DbPack* record);
void PackGetPad(int id, int pin, DbPackPin* out);  ///< zeros for a pin that is not there
void PackPutPad(int id, int pin, const DbPackPin* pad);
int PackFind(const char* name);
int PackPads(int id);
int CompGetPackPin(int component, int pin);             ///< type of the package's pin
int PackLoad(const char* name, const char* boardFile);  ///< the new package, 0: not there
void PackOut(const DbPack* record, const char* title);

/// Looks a part up in "user.prt", then "system.prt"; its alternate footprints become
/// attributes of the component.
int PartFind(const char* part, char* footprint, int component);
/// The same by the component's part type; sets the record's package and footprint.
int CompFindPart(int component, DbComp* record);
/// Reads the next line of a part file; `start` opens it. 0 at the end.
int ScanNextPart(int start, const char* file, char* part, char* package, char* footprint,
                 char* alternate);
int PartWrite(const char* part, const char* package, const char* footprint);

// ----------------------------------------------------------------------------------- texts

void TextInit();
void TextClose();
int TextCreate();
void TextDelete(int id);  ///< the last text takes its id
void TextGet(int id, DbText* out);
void TextPut(int id, DbText* record);
void TextGetAbs(int id, int component, DbText* out);  ///< on the board
void TextRotate(DbText* record, int dx, int dy, int angle);
/// Replaces the text by the component's own data; `fromTable` 0 looks at the current edit.
void TextExpand(DbText* record, const DbComp* component, int fromTable);
int TextTypeName(int type);  ///< a message id
int TextBoardFirst();
int TextSymFirst(int footprint);
int TextCompFirst(int component);
int TextNext(int id);  ///< of the same owner
int TextFind(const char* name);
int TextFindUID(int uid);
int TextSort(int id);  ///< where `id` went
int TextColor(const DbText* record);
int TextPickValid(const DbText* record);
int TextFindSame(int first, int skip, const DbText* record, int loose);
void TextOut(const DbText* record, const char* prefix);
void TextCpy(DbText* to, const DbText* from);

// ------------------------------------------------------------------------------- obstacles

void ObsInit();
void ObsClose();
int ObsCreate();
void ObsDelete(int id);  ///< the last obstacle takes its id
void ObsGet(int id, DbObs* out);
DbObs* ObsGetPtr(int id);
DbObs* ObsSubnetPtr(int id);
/// The record needs room for kMaxCorners + 1: a closed shape gets its closing corner.
void ObsPut(int id, DbObs* record);
int ObsBoardFirst();
int ObsSymFirst(int footprint);   ///< footprint 0: the board's
int ObsCompFirst(int component);  ///< its own, then its footprint's
int ObsNext(int id);
int ObsFind(const char* name);
int ObsFindUID(int uid);
int ObsSort(int id);  ///< where `id` went

void ObsCalcMinMax(DbObs* record);
int ObsIsClosed(const DbObs* record);
void ObsToPoly(DbObs* record);                      ///< arcs become straight corners
void ObsGetAbs(int id, int component, DbObs* out);  ///< on the board
void ObsRotate(DbObs* record, int dx, int dy, int angle);
int ObsCpy(DbObs* to, const DbObs* from);
void ObsReduce(DbObs* record);  ///< drops double corners and those on a straight line
void ObsCrnDelete(DbObs* record, int corner);
/// Makes an arc from corner k over k + 1 to k + 2; corner k + 1 becomes its centre.
void ArcObsAdd(DbObs* record, int corner);
int ObsKindName(int kind);  ///< a message id
int ObsKindFromNameString(const char* text);
int ObsColor(const DbObs* record);
int ObsPickValid(const DbObs* record);
/// `instanceMode` 1: an instance's obstacle also equals one of its component's footprint.
int ObsFindSame(int first, int skip, const DbObs* record, int instanceMode);
/// A second outline on one layer, 0 none. On layers of drawings there may be many: slots.
int ObsCheckBoardOutline();
void ObsOut(const DbObs* record, const char* prefix, int withCorners);

// --------------------------------------------------------------------------- error markers

void DbErrorInit();
void DbErrorClose();
int DbErrorCreate();  ///< 0 when the table is full
void DbErrorDelete(int id);
void DbErrorGet(int id, DbError* out);
int DbErrorPut(int id, const DbError* record);  ///< 0: there is one like it, `id` is gone
int ErrorTypeName(int type);                    ///< a message id
int ErrorIsSpacing(int type);
int ErrorPickValid(const DbError* record);
void DbErrorOut(const DbError* record, const char* prefix);
void DbErrorCpy(DbError* to, const DbError* from);

// ------------------------------------------------------ D-codes, reports, colour rules, notes

void DbDcodeInit();
void DbDcodeClose();
int DbDcodeCreate();
void DbDcodeDelete(int id);
void DbDcodeGet(int id, DbDcode* out);
void DbDcodePut(int id, const DbDcode* record);
int DbDcodeSort(int id);  ///< by number; where `id` went
inline int AppSort(int id) { return DbDcodeSort(id); }
void DbDcodeOut(const DbDcode* record, const char* prefix);

void DbReportInit();
void DbReportClose();
int DbReportCreate();  ///< 0 when the table is full
void DbReportDelete(int id);
void DbReportGet(int id, DbReport* out);
void DbReportPut(int id, DbReport* record);
int GetReportMax();
void DbReportOut(const DbReport* record, const char* prefix);

void DbColorInit();
void DbColorClose();
int DbColorCreate();  ///< 0 when the table is full
void DbColorDelete(int id);
void DbColorGet(int id, DbColor* out);
void DbColorPut(int id, const DbColor* record);
int DbColorFind(const DbColor* record);  ///< the last one for the same rule, kind and layer
void DbColorSort();  ///< also drops doubles; a board without rules gets the built-in ones
void DbColorDefaults();
/// What tells how things look, from 1 on; null after the last one. These are the board's colour
/// rules, unless others stand in for them.
const DbColor* shownRule(int id);
void showByRules(std::vector<DbColor> rules);  ///< none: by the board's own, which never change
bool hasStandInRules();
void DbColorOut(const DbColor* record, const char* prefix);

void NoteInit();
void NoteClose();
int NoteAdd(const char* text);
void NoteGet(int id, char* out);
void NotePut(int id, const char* text);

// ------------------------------------------------------------------------------- pin map

void PinMapInit();
void PinMapClose();
int PinMapGet(int component, int pinName, DbPinMap* out);  ///< by uid and name id
void PinMapPut(const DbPinMap* record);

// ------------------------------------------------------------------------------- net nodes
//
// Row: a net, or -1 for the nodes that belong to no net. Column: the node's index in its row.

void NodeInit(int withRows);
void NodeClose();
int NodeCreate(int row);
void NodeGet(int row, int column, DbNode* out);
void NodePut(int row, int column, const DbNode* node);
int NodeCount(int row);
void NodeDelete(int row, int column);  ///< the row's last node takes its index
void NodeClearGlobal();
int NodeFind(int row, int x, int y, int firstLayer, int lastLayer);
int NodeRefCount(int row, int column);
int NodeRefFirst(int row, int column);  ///< walks the connections that end at a node
int NodeRefNext();
void NodeRefAdd(int row, int column, int connection);
void NodeRefRemove(int row, int column, int connection);
void NodeConnAttach(int row, const DbConn* record, int connection);
void NodeConnDetach(int row, const DbConn* record, int connection);
void NodeRenumberNets(int kind, int row, const int16_t* map, int newCount);
DbConn* ConnBufTake(int corners);
void ConnBufGive(DbConn* buffer);
void NodeAreaSearch(int xMin, int yMin, int xMax, int yMax);
int NodeAreaFind(int x, int y, int firstLayer, int lastLayer);
