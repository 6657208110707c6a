// The reader of configuration files: section by section, each entry by entry.
#include <cstring>
#include <string>
#include <string_view>

#include "platform/files.h"
#include "platform/own_files.h"
#include "platform/profile.h"
#include "platform/text.h"
#include "zibdb/base.h"
#include "zibdb/config.h"

namespace {

using platform::ProfileLine;

constexpr size_t kLongestText = 255;  ///< that callers' buffers hold
constexpr size_t kLongestProfileText = 512;

// There is one reader, so one file is read at a time. The section name is a view into the content
// and dies with it when the reader is reset.
struct Reader {
  bool isOpen = false;
  std::string content;
  size_t next = 0;
  bool isLineCut = false;
  bool atSection = false;  ///< `section` was read as the end of the one before
  std::string_view section;
};

Reader reader;
std::string lastSettings;  ///< what "vantry.ini" held when it was read last
bool isTableHeld = false;

/// The next line that says something, kNothing at the end of the file.
ProfileLine nextLine() {
  ProfileLine line;
  while (line.kind == ProfileLine::kNothing && reader.next < reader.content.size()) {
    const size_t end = reader.content.find('\n', reader.next);
    // Without a final newline `end` is npos; substr then stops at the end of the content, and the
    // next position is set there by hand.
    reader.isLineCut = end == std::string::npos;
    line = platform::profileLine(
        std::string_view(reader.content).substr(reader.next, end - reader.next));
    reader.next = reader.isLineCut ? reader.content.size() : end + 1;
  }
  return line;
}

// Skips what is left of the current section. If nextEntry has already run into the next header,
// that header is taken without reading on: after "[A]", "x=1", "[B]", the second nextEntry reads
// "[B]" and fails, and this returns B.
bool nextSection(std::string_view& name) {
  while (!reader.atSection) {
    const ProfileLine line = nextLine();
    if (line.kind == ProfileLine::kNothing) return false;
    reader.atSection = line.kind == ProfileLine::kSection;
    reader.section = line.key;
  }
  reader.atSection = false;
  name = reader.section;
  // The view lies inside the content, so the character just behind it can still be looked at.
  if (DebugMode && name.data()[name.size()] != ']') OutFormat("ComINI: missing trailing ']'");
  return true;
}

/// The next entry of the section. Its end stays the end until the next section is asked for.
bool nextEntry(ProfileLine& entry) {
  if (reader.atSection) {
    ComErrExpect(6060241);
    return false;
  }
  entry = nextLine();
  // At the end of the file the line is kNothing: no header is kept, and the next nextSection fails
  // as well.
  reader.atSection = entry.kind == ProfileLine::kSection;
  reader.section = entry.key;
  return entry.kind == ProfileLine::kEntry;
}

// The file is read into a local string first, so a failure leaves the reader as it was.
bool open(const char* path) {
  std::string content;
  if (!platform::readFile(path, content)) return false;
  if (DebugMode) OutFormat("ComIniOpen:  Opening %s", path);
  reader = {};
  reader.isOpen = true;
  reader.content = std::move(content);
  return true;
}

enum class Opened { kYes, kNotFound, kUnreadable };

/// The person's own file comes first, then the installation's.
Opened openWhereFound(const char* name) {
  const std::string installed = platform::installationFolder() + "/" + name;
  // A name with a folder in it skips both folders and goes straight to SwFindFile.
  const bool isBare = !std::strpbrk(name, "/\\");
  if (isBare && open((platform::personalFolder() + "/" + name).c_str())) return Opened::kYes;
  if (isBare && open(installed.c_str())) return Opened::kYes;
  char path[kPathSize];
  if (!SwFindFile(name, path)) {
    if (DebugMode) OutFormat("ComIniOpen:  Can't find INI file");
    return Opened::kNotFound;
  }
  if (open(path)) return Opened::kYes;
  if (DebugMode) OutFormat("ComIniOpen:  Can't open INI file");
  return Opened::kUnreadable;
}

// With DebugEnabled a file left open ends the program here; otherwise it is closed and the new one
// can be opened.
void closeForgotten(int code) {
  if (!reader.isOpen) return;
  ComErrExpect(code);
  ComIniClose();
}

// The buffer needs 256 bytes: up to 255 of text and the terminator.
void copyText(char* to, std::string_view text) {
  to[platform::fitting(text, kLongestText).copy(to, kLongestText)] = '\0';
}

// The caller owns the copy; ComIniFreeProfileSection releases those in a table.
char* ownCopy(std::string_view text) {
  char* copy = new char[text.size() + 1];
  copy[text.copy(copy, text.size())] = '\0';
  return copy;
}

void logSection(const std::string& what, const char* section) {
  LogStr((what + " in '" + section + "' section of vantry.ini").c_str());
}

void addEntry(ProfileSection& table, const ProfileLine& entry, const char* section) {
  constexpr int kMostEntries = std::size(decltype(table.entry){});
  // Static, so the overflow is logged once per run, not once per table.
  static bool isOverflowLogged = false;
  if (entry.key.starts_with(';')) return;
  if (entry.key.size() > kLongestProfileText) {
    logSection("Key '" + std::string(entry.key) + "' too long", section);
  } else if (entry.value.size() > kLongestProfileText) {
    logSection("Key value '" + std::string(entry.value) + "' too long", section);
  } else if (table.count < kMostEntries) {
    // A comment behind the value is cut off, but blanks before it stay: "12 ;mm" gives "12 ". The
    // length was checked with the comment still attached.
    const std::string_view value = entry.value.substr(0, entry.value.find(';'));
    table.entry[table.count++] = {ownCopy(entry.key), ownCopy(value)};
  } else if (!isOverflowLogged) {
    isOverflowLogged = true;
    logSection("Too many entries", section);
  }
}

}  // namespace

int ComIniOpen() {
  closeForgotten(6060345);
  const Opened opened = openWhereFound("vantry.ini");
  if (opened == Opened::kYes) {
    // Kept for later calls, which fall back on this copy when the file can no longer be opened.
    lastSettings = reader.content;
  } else if (!lastSettings.empty()) {  // the suite was moved or deleted, and there is work to save
    reader.isOpen = true;
    reader.content = lastSettings;
  } else if (opened == Opened::kNotFound) {
    UFatalError(6060128, "Error finding Vantry.Ini file");
  } else {
    UFatalError(6060129, "Error opening Vantry.Ini file");
  }
  return 1;
}

// Unlike ComIniOpen, this has no fallback and reports a failure only by returning 0.
int ComIniOpenFile(const char* name) {
  closeForgotten(6060346);
  return openWhereFound(name) == Opened::kYes;
}

int ComIniClose() {
  reader = {};
  return 1;  // a file that cannot be read to its end was not opened
}

int ComIniSection(char* name) {
  std::string_view section;
  if (!nextSection(section)) return 0;
  copyText(name, section);
  LstrToUpper(name, name);
  return 1;
}

// Returns 0 at the end of the section as well as of the file; ComIniSection tells which, as it
// returns 0 only at the end of the file.
int ComIniCommand(char* key, char* value) {
  ProfileLine entry;
  if (!nextEntry(entry)) return 0;
  copyText(key, entry.key);
  copyText(value, entry.value);
  return 1;
}

int ComIniLineCut() { return reader.isLineCut; }

void ComIniGetProfileSection(const char* section, ProfileSection* table) {
  // One table may be filled at a time; it has to be freed before the next is asked for.
  if (isTableHeld) ComErrInt(6060243, 423);
  table->count = 0;
  // A file that is already open is read on from its current position to its end, and stays open
  // for the caller.
  const bool wasOpen = reader.isOpen;
  if (!wasOpen) ComIniOpen();
  // The search runs through the whole file, so entries of several sections with the same name end
  // up in one table. Entries of other sections are skipped by nextSection.
  for (std::string_view name; nextSection(name);) {
    ProfileLine entry;
    while (platform::sameName(name, section) && nextEntry(entry)) addEntry(*table, entry, section);
  }
  if (!wasOpen) ComIniClose();
  isTableHeld = true;
}

void ComIniFreeProfileSection(ProfileSection* table) {
  for (int i = 0; i < table->count; ++i) {
    delete[] table->entry[i].key;
    delete[] table->entry[i].value;
    table->entry[i] = {};  // freeing twice does no harm
  }
  isTableHeld = false;
}
