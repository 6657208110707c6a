#include "zibdb/tools/bound_libraries.h"

#include <memory>

#include "zibdb/config.h"
#include "zibdb/database.h"
#include "zibdb/tools.h"

namespace {

constexpr char kSection[] = "LIBRARY";

std::string withoutFolder(const std::string& path) {
  return path.substr(path.find_last_of("/\\") + 1);
}

}  // namespace

std::vector<std::string> boundLibraries() {
  std::vector<std::string> libraries;
  const auto section = std::make_unique<ProfileSection>();
  ComIniGetProfileSection(kSection, section.get());
  for (int i = 0; i < section->count; ++i) {
    char path[kPathSize];
    const ProfileEntry& entry = section->entry[i];
    if (!SwFindFile(entry.key, path) && !SwFindFile(entry.value, path)) continue;
    if (!FindDatabaseName(path)) libraries.push_back(path);
  }
  ComIniFreeProfileSection(section.get());
  return libraries;
}

void bindLibraries(const std::vector<std::string>& added, const std::vector<std::string>& bound) {
  for (const std::string& path : bound) LibUnbindProfile(path.c_str());
  for (const auto* paths : {&added, &bound})
    for (const std::string& path : *paths) USetProfileString(kSection, path.c_str(), path.c_str());
}

void LibUnbindProfile(const char* path) {
  USetProfileString(kSection, withoutFolder(path).c_str(), nullptr);
  USetProfileString(kSection, path, nullptr);
}

std::string libraryTitle(const std::string& path) {
  const std::string name = withoutFolder(path);
  return name.substr(0, name.rfind('.'));
}
