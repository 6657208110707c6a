// Asking for files to open and to save.
#include <cstring>
#include <string>
#include <string_view>

#include "messages/library.h"
#include "platform/boxes.h"
#include "platform/files.h"
#include "zibdb/base.h"
#include "zibdb/config.h"
#include "zibdb/message_format.h"
#include "zibdb/path_buffer.h"
#include "zibdb/tools.h"

namespace {

using namespace texts::file_questions;

/// A name without a pattern ends the list.
std::vector<platform::FileType> fileTypes(std::string_view filters) {
  std::vector<platform::FileType> types;
  const auto next = [&filters] {
    const std::string part(filters.substr(0, filters.find('|')));
    filters.remove_prefix(std::min(part.size() + 1, filters.size()));
    return part;
  };
  while (!filters.empty()) {
    const std::string name = next();
    const std::string pattern = next();
    if (pattern.empty()) break;
    types.push_back({name, pattern});
  }
  return types;
}

std::string shownType(const platform::FileType& type) {
  return type.name + " (" + type.pattern + ")";
}

/// Some callers begin with a pattern: only its folder is of use.
std::string offered(const std::string& name) {
  return name.find('*') == std::string::npos ? name : name.substr(0, name.find_last_of("/\\") + 1);
}

platform::FileQuestion question(const char* title, const char* name, const char* filters,
                                const char* extension) {
  return {title, offered(name), fileTypes(filters), extension};
}

void* owner() { return UMessageOwner(platform::focusWindow()); }

/// Begins with the name of the other buffer, without its extension, when there is none.
void prepare(char* name, const char* other, const char* extension) {
  if (!*name) {
    std::strcpy(name, other);
    UStripFileExt(name);
  }
  UReplaceFileExt(name, extension);
}

/// The name stays as it was prepared when nothing is chosen.
int take(const platform::FileAnswer& answer, char* name) {
  return !answer.names.empty() && writePath(name, answer.names[0]);
}

/// The desktop leaves the ending away where a folder of the name lies, and has asked about another
/// file then.
int takeToSave(const platform::FileAnswer& answer, char* name, const char* extension) {
  if (!take(answer, name)) return 0;
  const std::string chosen = name;
  UReplaceFileExt(name, extension);
  const std::string question = messageText(kAskReplace, name);
  return chosen == name || !platform::fileExists(name) || UAskYesNo(question.c_str());
}

/// The name with the extension of another type. One for all files has none.
std::string renamed(const std::string& name, const platform::FileType& type) {
  const char* extension = UFilterExt(shownType(type).c_str());
  char path[kPathSize];
  if (std::strcmp(extension, ".*") == 0 || !writePath(path, name)) return name;
  UStripFileExt(path);
  return *path ? path + std::string(extension) : name;  // "lights v1.1" has no other one
}

/// All names together may be as long as a list of one folder and the names in it.
bool isTooMany(const std::vector<std::string>& names) {
  constexpr size_t kLongestList = 2048;
  size_t length = names[0].rfind('/') + 2;
  for (const std::string& name : names) length += name.size() - name.rfind('/');
  if (length <= kLongestList) return false;
  UMessage(messageText(kTooMany, kLongestList).c_str());
  return true;
}

}  // namespace

int UAskOpenFile(const char* title, const char* filters, const char* extension) {
  prepare(LoadFilename, SaveFilename, extension);
  const auto asked = question(title, LoadFilename, filters, extension);
  return take(platform::askFileToOpen(owner(), asked), LoadFilename);
}

int UAskSaveFile(const char* title, const char* filters, const char* extension) {
  prepare(SaveFilename, LoadFilename, extension);
  if (hasSwitch('b')) return 1;
  const auto asked = question(title, SaveFilename, filters, extension);
  return takeToSave(platform::askFileToSave(owner(), asked), SaveFilename, extension);
}

int UAskSaveFileHooked(const char* title, const char* filters, const char* extension, int* type,
                       const char* own) {
  prepare(SaveFilename, LoadFilename, extension);
  const bool isBackup = compareIgnoringCase(SaveFilename, "BACKUP.ZIB") == 0;
  if (hasSwitch('b') && !isBackup) return 1;
  auto asked = question(title, isBackup ? "" : SaveFilename, filters, extension);
  asked.own = own;
  asked.typeChosen = [&asked](int chosen, const std::string& name) {
    return renamed(name, asked.types.at(chosen - 1));
  };
  const platform::FileAnswer answer = platform::askFileToSave(owner(), asked);
  *type = answer.type;
  const bool isKnown = answer.type >= 1 && answer.type <= std::ssize(asked.types);
  const std::string ofType =
      isKnown ? UFilterExt(shownType(asked.types[answer.type - 1]).c_str()) : "";
  return takeToSave(answer, SaveFilename,
                    ofType.empty() || ofType == ".*" ? extension : ofType.c_str());
}

int UAskOpenFiles(const char* title, const char* filters, const char* extension, char** names) {
  constexpr int kLastingHeap = 1;
  const auto asked = question(title, LoadFilename, filters, extension);
  const platform::FileAnswer answer = platform::askFileToOpen(owner(), asked, true);
  if (answer.names.empty() || isTooMany(answer.names)) return 0;
  int count = 0;
  for (const std::string& name : answer.names) {
    const int length = static_cast<int>(name.size()) + 1;
    names[++count] = static_cast<char*>(HeapSlice(length, kLastingHeap, 33195));
    std::memcpy(names[count], name.c_str(), length);
  }
  return count;
}

void UMakeFilter(char* to, const char* filters) {
  for (const platform::FileType& type : fileTypes(filters)) {
    to = std::strcpy(to, shownType(type).c_str()) + shownType(type).size() + 1;
    to = std::strcpy(to, type.pattern.c_str()) + type.pattern.size() + 1;
  }
  *to = '\0';
}

char* UFilterExt(const char* type) {
  const std::string_view shown = type;
  const std::string_view before = shown.substr(0, shown.find(')'));
  const size_t dot = before.rfind('.');
  const bool found = before.size() < shown.size() && dot != std::string_view::npos;
  char* extension = MemStr();
  lstrCpy(extension, found ? std::string(before.substr(dot)).c_str() : "");
  return extension;
}

void UReplaceFileExt(char* path, const char* extension) {
  if (!*path || !*extension) return;
  const std::string dot = *extension == '.' ? "" : ".";
  ComAddFileExt(path, (dot + extension).c_str());
}

void UStripFileExt(char* path) {
  if (*path) ComDeleteFileExt(path + 1);  // a name may begin with a point
}

int UStrEndsWith(const char* text, const char* ending) {
  return std::string_view(text).ends_with(ending);
}
