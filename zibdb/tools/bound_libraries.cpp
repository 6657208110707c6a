/*
 * Reads and rewrites one section of the settings, which holds the bound libraries as pairs of key
 * and value. Reading goes through entries(), which resolves a pair to a path and keeps the key
 * beside it. boundLibraries() narrows that result for callers, while LibUnbindProfile() needs the
 * keys to reach entries whose key is not the path.
 */
#include "zibdb/tools/bound_libraries.h"

#include <memory>

#include "zibdb/config.h"
#include "zibdb/database.h"
#include "zibdb/tools.h"

namespace {

constexpr char kSection[] = "LIBRARY";

std::string withoutFolder(const std::string& path) {
  // Without a separator find_last_of gives npos, and npos + 1 wraps to 0, so the whole name is
  // kept.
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
    // The key is tried first, and the value counts only when the key leads to no file.
    if (SwFindFile(entry.key, path) || SwFindFile(entry.value, path))
      found.push_back({entry.key, path});
  }
  // Freed only now, because the loop refers into the section; found holds its own strings.
  ComIniFreeProfileSection(section.get());
  return found;
}

}  // namespace

std::vector<std::string> boundLibraries() {
  std::vector<std::string> libraries;
  // Open databases are dropped here and not in entries(), so that LibUnbindProfile() still finds
  // their keys.
  for (const BoundLibrary& library : entries())
    if (!FindDatabaseName(library.path.c_str())) libraries.push_back(library.path);
  return libraries;
}

void bindLibraries(const std::vector<std::string>& added, const std::vector<std::string>& bound) {
  // The bound ones go first and are written again after the added ones, which puts new libraries
  // in front.
  for (const std::string& path : bound) LibUnbindProfile(path.c_str());
  for (const auto* paths : {&added, &bound})
    for (const std::string& path : *paths) USetProfileString(kSection, path.c_str(), path.c_str());
}

void LibUnbindProfile(const char* path) {
  USetProfileString(kSection, withoutFolder(path).c_str(), nullptr);
  USetProfileString(kSection, path, nullptr);
  for (const BoundLibrary& library : entries())  // under a name that a person gave it
    if (library.path == path) USetProfileString(kSection, library.key.c_str(), nullptr);
}

std::string libraryTitle(const std::string& path) {
  const std::string name = withoutFolder(path);
  return name.substr(0, name.rfind('.'));
}
