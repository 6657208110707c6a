// Asks for a file without touching the names under which the board is loaded and saved.
#pragma once

#include <string>

#include "zibdb/config.h"
#include "zibdb/path_buffer.h"
#include "zibdb/tools.h"

/// One of those two names is another until the scope ends.
class BorrowedName {
 public:
  BorrowedName(char* name, const std::string& value) : name_(name), before_(name) {
    writePath(name, value);
  }
  ~BorrowedName() { writePath(name_, before_); }
  BorrowedName(const BorrowedName&) = delete;
  BorrowedName& operator=(const BorrowedName&) = delete;

 private:
  char* name_;
  const std::string before_;
};

enum class FileUse { Open, Save };

/// Empty when the person changed their mind.
inline std::string askFile(FileUse use, const std::string& proposal, const char* title,
                           const char* filter, const char* extension) {
  const BorrowedName load(LoadFilename, proposal), save(SaveFilename, proposal);
  if (use == FileUse::Open) return UAskOpenFile(title, filter, extension) ? LoadFilename : "";
  return UAskSaveFile(title, filter, extension) ? SaveFilename : "";
}
