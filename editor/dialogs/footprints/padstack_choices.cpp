/*
 * Gathers the padstacks of the board and of the configured libraries into one list, and turns a
 * chosen or typed entry back into an id on the board. The list is built once, in the constructor,
 * with the board's own entries first; an index in that part therefore converts directly to an id.
 * Library entries hold only names until one is taken, and are then loaded. Names read from
 * libraries are kept between dialogs.
 */
#include "editor/dialogs/footprints/padstack_choices.h"

#include <map>
#include <memory>

#include "editor/edits/names.h"
#include "zibdb.h"
#include "zibdb/busy_cursor.h"
#include "zibdb/database_visit.h"

namespace dialogs {

using namespace edits;

namespace {

constexpr const char* kLocal = "Local";
constexpr size_t kLineLength = 60;

/// Of the active database, without its vias.
std::vector<std::string> padstackNames() {
  std::vector<std::string> names;
  for (int id = boardHeader().viaPadstackCount + 1; id <= boardHeader().padstackCount; ++id)
    names.emplace_back(NameStr(ThruGetPtr(id)->name));
  return names;
}

std::vector<std::string> libraries() {
  const auto section = std::make_unique<ProfileSection>();
  ComIniGetProfileSection("PADSTACK_LIB", section.get());
  std::vector<std::string> paths;
  for (int i = 0; i < section->count; ++i) paths.emplace_back(section->entry[i].value);
  ComIniFreeProfileSection(section.get());
  return paths;
}

/// None for a library that cannot be read. A file is read again only when it may have changed.
std::vector<std::string> padstacksOf(const std::string& library) {
  struct Known {
    int written = 0, read = 0;  ///< seconds
    std::vector<std::string> names;
  };
  // Shared by all dialogs of the session, under the path where the file was found.
  static std::map<std::string, Known> known;
  char path[kPathSize];
  if (!SwFindFile(library.c_str(), path)) return {};
  Known& file = known[path];
  const int written = FileGetTimestamp(path);
  // Times are whole seconds, so a file read in the second it was written may have changed after
  // that: written at 100 and read at 100 is read again, read at 101 is reused.
  if (written == file.written && file.read > written) return file.names;
  // Noted before loading, so a file that fails to load is remembered as empty until its time
  // changes.
  file = {written, int(std::time(nullptr)), {}};
  // Must come before the load: padstackNames() reads whichever database is active.
  const DatabaseVisit visit;
  if (DbLoadFpNames(path)) {
    file.names = padstackNames();
    DeleteActiveDatabase();
  }
  return file.names;
}

/// Leading folders give way to ".." until it fits or one is left.
std::string fitPathText(std::string path, size_t room) {
  // A step of 3 skips "/..". With room for 22, "/home/user/libs/pads.lib" becomes
  // "/../user/libs/pads.lib"; with less room it ends as "/../../libs/pads.lib", which may still be
  // too long.
  for (size_t start = path.find('/'); start != path.npos && path.size() > room; start += 3) {
    const size_t end = path.find('/', start + 1);
    if (end == path.npos || path.find('/', end + 1) == path.npos) break;
    path.replace(start + 1, end - start - 1, "..");
  }
  return path;
}

std::string trimmed(const std::string& text) {
  std::string result(text.size() + 1, '\0');
  return LstrTrim(result.data(), text.c_str());
}

int load(const std::string& name, const std::string& library) {
  if (boardHeader().padstackCount >= kMaxPadstacks) return 0;
  return DbLoadThru(name.c_str(), library.c_str());
}

}  // namespace

PadstackChoices::PadstackChoices() {
  const BusyCursor busy;
  for (const std::string& name : padstackNames()) choices_.push_back({name, ""});
  for (const std::string& library : libraries())
    for (const std::string& name : padstacksOf(library)) choices_.push_back({name, library});
  for (const Choice& choice : choices_)
    longestName_ = std::max(longestName_, platform::letterCount(choice.name));
}

std::string PadstackChoices::shownLibrary(const Choice& choice) const {
  if (choice.library.empty()) return kLocal;
  // The minimum keeps the unsigned difference from wrapping when a name is longer than the line.
  return fitPathText(choice.library, kLineLength - std::min(longestName_, kLineLength));
}

std::string PadstackChoices::text(int index) const {
  return platform::padded(choices_[index].name, longestName_) + " [" +
         shownLibrary(choices_[index]) + "]";
}

std::string PadstackChoices::textOfLocal(int padstack) const {
  if (padstack < 1 || padstack > boardHeader().padstackCount) return {};
  // With 10 vias, padstack 11 is entry 0; a via gives a negative index.
  const int index = padstack - boardHeader().viaPadstackCount - 1;
  return index >= 0 ? text(index) : NameStr(ThruGetPtr(padstack)->name);
}

int PadstackChoices::take(int index) const {
  const Choice& choice = choices_[index];
  if (choice.library.empty()) return boardHeader().viaPadstackCount + 1 + index;
  return load(choice.name, choice.library);
}

int PadstackChoices::takeTyped(const std::string& text) const {
  // Without a closing bracket after an opening one, the library counts as local.
  const size_t open = text.find('['), close = text.find(']', open);
  const std::string name = trimmed(text.substr(0, open));
  const std::string library =
      close == text.npos ? kLocal : trimmed(text.substr(open + 1, close - open - 1));
  if (platform::sameName(library, kLocal)) {
    const int padstack = findTyped(ThruFind, name);
    return padstack != 0 ? padstack : load(upperCase(name), "");
  }
  for (int index = 0; index < count(); ++index) {
    if (!platform::sameName(choices_[index].name, name) ||
        !platform::sameName(shownLibrary(choices_[index]), library))
      continue;
    // Shortened paths can look alike, so a failed load goes on to the next match.
    if (const int padstack = take(index)) return padstack;
  }
  return 0;
}

}  // namespace dialogs
