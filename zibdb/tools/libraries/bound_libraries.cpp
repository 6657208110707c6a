/*
 * Keeps the list of bound libraries in a section of the preferences. Reading goes through
 * entries(), which turns each entry into the path of a file that can be found. Binding and
 * unbinding build a list of changes and hand it over in one call. Choosing files only returns
 * paths; they are not bound until bindLibraries gets them.
 */
#include "zibdb/bound_libraries.h"

#include <algorithm>
#include <cstring>
#include <memory>

#include "messages/library.h"
#include "platform/files.h"
#include "zibdb/base.h"
#include "zibdb/config.h"
#include "zibdb/database.h"
#include "zibdb/message_format.h"
#include "zibdb/settings.h"
#include "zibdb/tools.h"

namespace {

using namespace texts::bound_libraries;

constexpr char kSection[] = "LIBRARY";

std::string withoutFolder(const std::string& path) {
  // Without a separator find_last_of gives npos, and npos + 1 is 0, so the whole name is returned.
  return path.substr(path.find_last_of("/\\") + 1);
}

struct BoundLibrary {
  std::string key;
  std::string path;
};

/// Either part of an entry may name the file.
std::vector<BoundLibrary> entries() {
  std::vector<BoundLibrary> found;
  const auto section = std::make_unique<ProfileSection>();
  ComIniGetProfileSection(kSection, section.get());
  for (int i = 0; i < section->count; ++i) {
    char path[kPathSize];
    const ProfileEntry& entry = section->entry[i];
    // The key is tried first, and the value only if that finds nothing. Entries whose file is not
    // found are skipped.
    if (SwFindFile(entry.key, path) || SwFindFile(entry.value, path))
      found.push_back({entry.key, path});
  }
  ComIniFreeProfileSection(section.get());
  return found;
}

// Refuses a path that is listed or loaded already and tells the person which of the two it is.
bool canBind(const std::string& path, const std::vector<std::string>& listed) {
  const auto isSame = [&](const std::string& known) { return platform::sameName(known, path); };
  if (std::any_of(listed.begin(), listed.end(), isSame)) {
    UMessage(messageText(kIsBound, path).c_str());
  } else if (FindDatabaseName(path.c_str())) {
    UMessage(LangStr(kIsLoaded));
  } else {
    return true;
  }
  return false;
}

using Changes = std::vector<platform::ProfileChange>;

/// A library is bound by its path, by its file name or under a name that a person gave it.
Changes unbinding(const std::vector<std::string>& paths) {
  Changes changes;
  for (const std::string& path : paths) {
    // A change with an empty value takes the entry out.
    changes.push_back({withoutFolder(path), {}});
    changes.push_back({path, {}});
  }
  // Entries under a name of their own can only be found by the path they lead to, so the section
  // is read for them.
  for (const BoundLibrary& library : entries())
    if (std::find(paths.begin(), paths.end(), library.path) != paths.end())
      changes.push_back({library.key, {}});
  return changes;
}

}  // namespace

std::vector<std::string> boundLibraries() {
  std::vector<std::string> libraries;
  // Libraries that are loaded already are left out.
  for (const BoundLibrary& library : entries())
    if (!FindDatabaseName(library.path.c_str())) libraries.push_back(library.path);
  return libraries;
}

std::vector<std::string> askForLibraries(const std::vector<std::string>& listed) {
  // The file dialog shares this global name, so it is kept and put back after the pattern has been
  // used.
  const std::string kept = LoadFilename;
  std::strcpy(LoadFilename, "*.llb");
  std::vector<char*> names(kMostChosenFiles + 1);
  const int count = UAskOpenFiles(LangStr(kAddTitle), "Library|*.llb|Old Library|*.lib|Board|*.zib",
                                  ".llb", names.data());
  std::strcpy(LoadFilename, kept.c_str());
  // The chosen files start at index 1, hence the one extra place in names.
  std::vector<std::string> chosen(names.begin() + 1, names.begin() + 1 + count);
  std::erase_if(chosen, [&](const std::string& path) { return !canBind(path, listed); });
  return chosen;
}

void bindLibraries(const std::vector<std::string>& added, const std::vector<std::string>& bound) {
  // The bound ones are removed first and then written again behind the added ones, each under its
  // full path. The removals must come first in the list, or they would undo the new entries.
  Changes changes = unbinding(bound);
  for (const auto* paths : {&added, &bound})
    for (const std::string& path : *paths) changes.push_back({path, path});
  changePreferences(kSection, changes);
}

void unbindLibraries(const std::vector<std::string>& paths) {
  changePreferences(kSection, unbinding(paths));
}

void LibUnbindProfile(const char* path) { unbindLibraries({path}); }

std::string libraryTitle(const std::string& path) {
  const std::string name = withoutFolder(path);
  // Cuts at the last dot only: "parts.v2.llb" becomes "parts.v2". Without a dot the name stays
  // whole.
  return name.substr(0, name.rfind('.'));
}
