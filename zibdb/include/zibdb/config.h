// Command-line switches, configuration files, file search, paths and text helpers.
//
// Path buffers hold kPathSize bytes. A path that does not fit is never cut, for a cut path is
// the name of another file: it counts as not found and leaves the buffer empty.
#pragma once

#include <cstdint>

#include "records.h"

constexpr int kPathSize = 512;

// ---------------------------------------------------------------- command line

constexpr int kArgumentSize = 513;

/// What the command line said. All of it can be read before ParseArgs and after ParseClose.
extern uint8_t Flags[26];  ///< one byte for each switch letter, see hasSwitch
extern char LoadFilename[kArgumentSize];
extern char SaveFilename[kArgumentSize];
extern char StratFilename[kArgumentSize];

/// Takes the command line without the program's name.
void ParseArgs(const char* commandLine);
void ParseClose();
const char* ArgumentText(int number);  ///< positional argument 1 to 6, "" when not given

inline bool hasSwitch(char letter) { return Flags[letter - 'a'] != 0; }

// ---------------------------------------------------------------- configuration files
// One file is open at a time and read forward. Section names come in upper case. Names, keys
// and values of more than 255 characters are cut.

/// Opens "vantry.ini", or what it held when it was read last. Without either the program ends.
int ComIniOpen();
int ComIniOpenFile(const char* name);
int ComIniClose();  ///< 0 after a read error
int ComIniSection(char* name);
int ComIniCommand(char* key, char* value);  ///< 0 at the end of the section
int ComIniLineCut();                        ///< 1 when the last line read had no line feed

struct ProfileEntry {
  char* key;
  char* value;
};

/// All entries of every section of one name, in the order of the file.
struct ProfileSection {
  int16_t count;
  ProfileEntry entry[2001];
};

/// One table can be held at a time.
void ComIniGetProfileSection(const char* section, ProfileSection* table);
void ComIniFreeProfileSection(ProfileSection* table);

// ---------------------------------------------------------------- finding files

int SwFindFile(const char* name, char* path);  ///< 1 and the full path, or 0
void SwFindRoot(char* path);  ///< the installation, as all of these with a '/' last
void SwRegistryProductPath(void* root, const char* subkey, char* path);
void SwRegistryEntry(void* root, const char* subkey, char* path);
void ComGetInstallationPath(char* path);
void GetRegistryKey(char* key);

/// Makes a folder of the installation the working folder until ComPopDir; one level deep.
int ComPushDir(const char* folder);
void ComPopDir();

int FileGetTimestamp(const char* path);  ///< seconds, 0 when there is no such file

// ---------------------------------------------------------------- paths
// '/' and '\' both separate folders.

/// The directory comes without its last separator, the extension without its dot; drives are
/// 1 to 26 for a letter and a colon in front, else 0.
void FileGetDirNameExt(const char* path, int* drive, char* directory, char* name, char* extension);
void FileBuildFullName(char* path, int drive, const char* directory, const char* name,
                       const char* extension);
void ComAddFileExt(char* path, const char* extension);  ///< unless the file name has one
void ComDeleteFileExt(char* path);
void ComStripPath(char* path);      ///< keeps the file name
void ComStripFileName(char* path);  ///< keeps the directory with its separator

// ---------------------------------------------------------------- texts

char* lstrCpy(char* to, const char* from);  ///< at most 255 characters; returns the copy's end
void lstrCat(char* to, const char* from);   ///< up to 255 characters in all
void ComLongToStr(char* text, int value);   ///< appends
void ComLongToStrRadix(char* text, int value, int radix);
int lstrAlphaCmp(const char* a, const char* b);  ///< the order of names: R2 before R10
char* LstrToUpper(char* to, const char* from);
int LstrWildMatch(const char* text, const char* pattern);  ///< '?', and '*' at the end only
char* LstrTrim(char* to, const char* from);
int LstrIsNumber(const char* text);
char* LstrTrimRtn(char* text);

/// -1, 0 or 1 without regard to the case of a to z, whatever the locale.
int compareIgnoringCase(const char* a, const char* b);
