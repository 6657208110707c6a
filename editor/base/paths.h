// Names of files.
#pragma once

#include <string>

#include "zibdb/config.h"

/// With its last slash; empty for a name without a folder.
inline std::string folderOf(const std::string& path) { return path.substr(0, path.rfind('/') + 1); }

/// Where the suite's search finds a file of that name; empty when nowhere.
inline std::string foundFile(const std::string& name) {
  char path[kPathSize];
  return SwFindFile(name.c_str(), path) ? path : "";
}
