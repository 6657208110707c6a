// What the loaders of board files share.
#pragma once

#include "zibdb/core/files/board_file.h"

/// One line in the log that names the file and says why it is refused. Returns 0.
int refuse(const char* path, const BadFile& fault);

/// Makes the active database's tables from the file's header.
void openTables(BoardFile& file);
/// The active database is as this version has it, and nobody has changed it.
void markAsCurrent();

/// Adds the file's current record to the active database, whose tables hold what it refers to.
void storeRecord(BoardFile& file, int kind);

// Names for the file's current record, and what files of its version have different. A
// component's footprint must be in the active database by then.
void completeFootprint(BoardFile& file);
void completePackage(BoardFile& file);
void completeComponent(BoardFile& file);

/// Beside the LoadFlags: the board is one that this process has put aside, and stays as it is.
constexpr int kLoadOwnCopy = 0x10000;
/// Loads such a board into a new database.
int loadOwnCopy(const char* path);

/// The file as it is after it was opened and saved.
BoardFile openedAndSaved(const char* path);

/// Merges the file into the active database. Nothing has changed when it throws.
void mergeFile(const char* path, int flags);

/// Brings a board that was loaded with these flags into the shape that the suite expects:
/// every component on its own footprint, with its own drawing. `version` is the file's.
void normaliseBoard(const dbView& version, int flags);
/// Those of the active database that normalising gives a footprint.
std::vector<int> componentsWithoutOwnFootprint();
/// Puts `copy`, which has been made from that footprint, where the part has its own, else in a new
/// place, which `part` gets.
void putOwnFootprint(DbComp& part, int original, DbSym& copy);
/// Deletes free vias and test points with what they stand on.
void deleteFreeVias();
