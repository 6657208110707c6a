// Board files and libraries: loading, merging, saving; copying between databases; shifting,
// scaling, mirroring.
//
// A file that cannot be loaded gives 0, one line in the log says why, and nothing that was
// open has changed. A save that fails leaves the old file as it was.
#pragma once

#include "records.h"

// ---- saving

/// Modes: 0 everything, 7 without the records of unknown kinds, 1 header, strategies, layers
/// and colour rules, 2 layers and colour rules, 3 reports.
int DbSave(const char* path, int mode);
int DbSaveV70(const char* path, int mode);  ///< in the older 7.0 form
/// Writes the first of the numbered backups; the others move up, unless it replaces the newest.
int DbBackup(bool replacesNewest = false);

// ---- loading

enum LoadFlag : int {
  kLoadMerge = 0x0001,  ///< into the active database
  kLoadStrategies = 0x0002,
  kLoadLayers = 0x0004,
  kLoadPadstacks = 0x0008,
  kLoadLayerWidths = 0x0010,  ///< of layers that are matched by name
  kLoadTechnology = 0x0020,   ///< units and grids
  kLoadComponents = 0x0040,   ///< with their footprints and packages
  kLoadNets = 0x0080,         ///< with their connections
  kLoadObstacles = 0x0100,
  kLoadTexts = 0x0200,
  kLoadColorRules = 0x0400,
  kLoadLayersByName = 0x1000,
  kLoadReports = 0x2000,
  kLoadOthers = 0x4000,  ///< notes, attributes, error markers, D-codes, pin map
  kLoadRenamed = 0x8000,
  kLoadAll = 0xFFFE,
};

int DbLoad(const char* path, int flags);  ///< LoadFlag
/// Modes: 0 a new database with everything; merges: 1 strategies and colour rules, 2 colour
/// rules, 3 reports, 4 a design, 5 a design with every component renamed.
int DbLoadExtended(const char* path, int mode);
int DbLoadNew(const char* path);      ///< padstacks, footprints, components: a new database
int DbLoadFpNames(const char* path);  ///< padstacks and footprints: a new database
int DbLoadVersion(const char* path, int* major, int* minor);
int DbLoadHeader(const char* path, dbView* header);
void DbVerifyDrillSymbols();  ///< warns of a symbol that stands for two drills

// ---- libraries; an empty library name searches those of the configuration

int DbLoadSym(const char* footprint, const char* library);  ///< the id on the active board
int DbLoadThru(const char* padstack, const char* library);  ///< the id on the active board
int DbLoadSymToNewDatabase(const char* footprint, const char* path);  ///< the database's id
int DbLoadThruToNewDatabase(const char* padstack, const char* path);  ///< the database's id

int DbCopyThru(int source, const DbThru* padstack, int target, int overwrite);
/// Mode 1 takes drawing of the board itself along, placed by the footprint's first component.
int DbCopyFootprint(int source, int footprint, int target, int mode);

// ---- the record stream: one file open for reading and one for writing

int DbFileOpen(const char* path, int direction);  ///< 'r' or 'w'
int DbFileClose(int direction);                   ///< 0 when anything failed since the opening
int DbRead(int* kind, void* record);              ///< the length; an error code with kind 0
int DbWrite(int kind, void* record);
int DbFileMinor();  ///< the format revision in the last file tag read
int DbFileTell();
int DbFileSeek(int position);

// ---- shifting and scaling

int DbScale(double factor, int dx, int dy);
void DbShift();  ///< brings the board into the working range, on its grids
void headerShift(int dx, int dy, double factor);
void attrShift(double factor);
void dcodeShift(double factor);
void levShift(double factor);
void thruShift(double factor);
void symShift(double factor);
void netShift(double factor);
void reportShift(double factor);
void obsShift(int dx, int dy, double factor);
void textShift(int dx, int dy, double factor);
void compShift(int dx, int dy, double factor);
void connShift(int dx, int dy, double factor);
void errShift(int dx, int dy, double factor);

// ---- changing sides; with `overlay` as part of the open edit

void MirrorObs(DbObs* obstacle, int axis);
void MirrorText(DbText* text, int a);  ///< x becomes x - 2a
void MirrorComp(int component, int overlay);
void MirrorSym(int footprint, int overlay);
int MirrorThru(int padstack);

// ---- lines of records for people to read, one file at a time

int EmitOpenFile(const char* path, int);  ///< made anew; 1 when it is open
void EmitOpen(const char* record);        ///< begins a record
void EmitLong(int value);
void EmitClose(int);
void EmitComment(const char* text);  ///< and ends the line
void EmitEOL();
void EmitCloseFile();
