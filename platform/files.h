// Files as the suite sees them.
//
// Names come from boards, settings and people, with '/' or '\' between folders and in any
// case. Every name given here is resolved the same way: each component exactly first, then
// without regard to case; a missing last component stays as given. The working directory is
// never changed behind a caller's back.
#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/text.h"

namespace platform {

/// The name of the existing file that `name` means, or the name under which it would be made.
std::string resolved(std::string_view name);

/// The same from the root of all folders, so that it stays right in any working folder.
std::string fullName(std::string_view name);

bool fileExists(std::string_view name);  ///< a regular file
bool folderExists(std::string_view name);
int64_t fileTime(std::string_view name);  ///< seconds, 0 when there is none
int64_t fileSize(std::string_view name);  ///< -1 when there is none
bool removeFile(std::string_view name);
bool renameFile(std::string_view from, std::string_view to);  ///< replaces `to`
bool makeFolder(std::string_view name);                       ///< with its parents
std::vector<std::string> filesIn(std::string_view folder);    ///< bare names, sorted

struct CloseFile {
  void operator()(std::FILE* file) const { std::fclose(file); }
};
using File = std::unique_ptr<std::FILE, CloseFile>;

/// fopen on the resolved name; null when it cannot be opened.
File openFile(std::string_view name, const char* mode);

/// The whole content; false when it cannot be read.
bool readFile(std::string_view name, std::string& content);

/// Writes a file without ever endangering the one of that name: the bytes go beside it and
/// take its place only when all of them are safely on the disk.
class SafeWriter {
 public:
  explicit SafeWriter(std::string_view name);
  ~SafeWriter();  ///< what is not committed leaves no trace
  SafeWriter(const SafeWriter&) = delete;
  SafeWriter& operator=(const SafeWriter&) = delete;

  bool isOpen() const { return file_ != nullptr; }
  bool write(const void* bytes, size_t length);
  bool write(std::string_view text) { return write(text.data(), text.size()); }
  bool settle();  ///< all is on the disk, and nothing is left to fail but the change of names
  bool commit();  ///< false: the old file is as it was

 private:
  std::string target_;
  std::string beside_;
  File file_;
  bool failed_ = false;
  bool isSettled_ = false;
};

std::string workingFolder();       ///< these five end without a separator
std::string programFolder();       ///< of the running program
std::string suiteProgramFolder();  ///< of the suite's programs
std::string installationFolder();  ///< where the suite's data lies: share/vantry, or VANTRY_DATA
std::string privateFolder();       ///< this process's own, removed when it ends

/// Only for whoever was asked to: names that people gave are relative to it.
bool changeWorkingFolder(std::string_view name);

/// For an end by _Exit, which runs nothing that could remove it.
void removePrivateFolder();

/// Those of processes that were killed.
void removeAbandonedFolders();

}  // namespace platform
