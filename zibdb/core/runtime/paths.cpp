// The parts of a path. '/' and '\' both separate folders.
#include <cstring>
#include <string>
#include <string_view>

#include "platform/files.h"
#include "zibdb/base.h"
#include "zibdb/config.h"
#include "zibdb/path_buffer.h"

namespace {

constexpr const char* kSeparators = "/\\";

/// Where the file name begins.
size_t nameStart(std::string_view path) {
  const size_t separator = path.find_last_of(kSeparators);
  return separator == std::string_view::npos ? 0 : separator + 1;
}

/// Where the extension begins, with its dot; the path's end when it has none.
size_t extensionStart(std::string_view path) {
  const size_t dot = path.rfind('.');
  return dot == std::string_view::npos || dot < nameStart(path) ? path.size() : dot;
}

/// 1 to 26 for a letter and a colon in front, else 0.
int driveOf(std::string_view path) {
  if (path.size() < 2 || path[1] != ':') return 0;
  const int letter = path[0] | ('a' - 'A');
  return letter >= 'a' && letter <= 'z' ? letter - 'a' + 1 : 0;
}

}  // namespace

void FileGetDirNameExt(const char* path, int* drive, char* directory, char* name, char* extension) {
  std::string_view rest = path;
  *drive = driveOf(rest);
  if (*drive) rest.remove_prefix(2);

  const size_t nameAt = nameStart(rest);
  const size_t dot = extensionStart(rest);
  // The root is a separator alone and keeps it.
  writePath(directory, rest.substr(0, nameAt > 1 ? nameAt - 1 : nameAt));
  writePath(name, rest.substr(nameAt, dot - nameAt));
  writePath(extension, dot < rest.size() ? rest.substr(dot + 1) : "");
}

void FileBuildFullName(char* path, int drive, const char* directory, const char* name,
                       const char* extension) {
  if (drive < 0 || drive > 26) ComErrInt(6070278, drive);
  std::string full = drive ? std::string{char('a' + drive - 1), ':'} : "";
  const bool isAbsolute = *directory && std::strchr(kSeparators, *directory);
  if (!drive && !isAbsolute) full = platform::workingFolder() + "/";
  full += directory;
  if (full.empty() || !std::strchr(kSeparators, full.back())) full += '/';
  writePath(path, full + name + extension);
}

void ComAddFileExt(char* path, const char* extension) {
  const std::string_view given = path;
  if (extensionStart(given) == given.size()) writePath(path, std::string(given) + extension);
}

void ComDeleteFileExt(char* path) { path[extensionStart(path)] = '\0'; }

void ComStripPath(char* path) {
  const size_t start = nameStart(path);
  if (path[start]) std::memmove(path, path + start, std::strlen(path + start) + 1);
}

void ComStripFileName(char* path) {
  const size_t start = nameStart(path);
  path[start == 0 && driveOf(path) ? 2 : start] = '\0';
}
