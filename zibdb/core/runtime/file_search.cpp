// Where the suite's files are found: boards name libraries and data by bare names, by the prefix
// "$EDA_ROOT", and by paths of other machines.
#include <algorithm>
#include <cstdlib>
#include <string>
#include <string_view>

#include "platform/files.h"
#include "platform/own_files.h"
#include "zibdb/base.h"
#include "zibdb/config.h"
#include "zibdb/path_buffer.h"

namespace {

constexpr const char* kPathKey = "\\shell\\open\\path";

std::string installation() { return platform::installationFolder() + "/"; }

/// A search for one file: each look keeps where it looked.
class Search {
 public:
  explicit Search(char* path) : path_(path) { *path_ = '\0'; }

  bool in(const std::string& folder, std::string_view name) {
    return at(folder + "/" + std::string(name));
  }
  bool at(const std::string& candidate) {
    return writePath(path_, platform::resolved(candidate)) && platform::fileExists(path_);
  }
  /// In each folder of a list that is separated by colons.
  bool along(const char* folders, std::string_view name) {
    std::string_view rest = folders ? folders : "";
    while (!rest.empty()) {
      const size_t end = std::min(rest.find(':'), rest.size());
      if (end > 0 && in(std::string(rest.substr(0, end)), name)) return true;
      rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    return false;
  }

 private:
  char* path_;
};

bool isSeparator(char c) { return c == '/' || c == '\\'; }

/// What follows "$EDA_ROOT\FOLDER\" in `name`, null when it begins otherwise.
const char* behindRoot(const char* name, std::string_view folder) {
  const std::string prefix = "$EDA_ROOT/" + std::string(folder) + "/";
  std::string start = std::string(name).substr(0, prefix.size());
  for (char& c : start) c = isSeparator(c) ? '/' : c;
  return platform::sameName(start, prefix) ? name + prefix.size() : nullptr;
}

/// The folder that the name's prefix means, else the working folder.
bool findFirst(Search& search, const char* name) {
  for (const char* folder : {"LIBRARY", "FP_LIB"}) {
    const char* rest = behindRoot(name, folder);
    if (!rest) continue;
    char root[kPathSize];
    SwFindRoot(root);
    return search.at(std::string(root) + folder + "/" + rest);
  }
  return search.in(platform::workingFolder(), name);
}

}  // namespace

int SwFindFile(const char* name, char* path) {
  const std::string wanted = name;  // it may lie in the buffer
  Search search(path);
  if (wanted.empty()) return 0;
  if (isSeparator(wanted[0])) return search.at(wanted);  // means this file and no other
  if (findFirst(search, wanted.c_str())) return 1;
  if (search.in(platform::personalFolder(), wanted)) return 1;

  for (const char* folder : {"", "data/", "library/", "fp_lib/", "tutorial/"}) {
    if (search.at(installation() + folder + wanted)) return 1;
  }
  if (search.along(std::getenv("PATH"), wanted)) return 1;
  if (const char* root = std::getenv("EDA_ROOT")) {
    if (search.in(root, wanted) || search.in(std::string(root) + "/DATA", wanted)) return 1;
  }
  return 0;
}

void SwFindRoot(char* path) {
  if (SwFindFile("VANTRY.EXE", path)) {
    ComStripFileName(path);
  } else {
    writePath(path, installation());
  }
}

void SwRegistryProductPath(void*, const char*, char* path) { writePath(path, installation()); }

void SwRegistryEntry(void*, const char* subkey, char* path) {
  char known[kPathSize];
  GetRegistryKey(known);
  if (!platform::sameName(subkey, std::string(known) + kPathKey)) {
    const std::string text = std::string("Error accessing Vantry Registry key,\n") + subkey;
    UFatalError(38401, text.c_str());
  }
  writePath(path, installation());
}

void ComGetInstallationPath(char* path) { writePath(path, installation()); }

void GetRegistryKey(char* key) {
  char version[kPathSize];
  GetVersionStr(version, 0);
  writePath(key, std::string("ZorvaVantry") + version);
}

int FileGetTimestamp(const char* path) {
  const int time = int(platform::fileTime(path));  // records keep 32 bits
  if (time == 0 && DebugEnabled) ComErrVoid(6070253);
  if (DebugMode)
    LogStr(("Timestamp for " + std::string(path) + " is " + std::to_string(time)).c_str());
  return time;
}
