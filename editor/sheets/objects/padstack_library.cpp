// Saves padstacks of the board in a library: a board file without connections.
//
// The library is a second database for a while, and active only inside `with`: whenever a box or a
// dialog is shown, and windows may paint, the board is the active one.
#include <algorithm>
#include <map>
#include <memory>

#include "editor/base/paths.h"
#include "editor/sheets/fields.h"
#include "editor/sheets/file_name.h"
#include "editor/sheets/objects/objects.h"
#include "editor/sheets/words.h"
#include "platform/files.h"
#include "zibdb.h"
#include "zibdb/database_visit.h"
#include "zibdb/message_format.h"
#include "zibdb/settings.h"

namespace {

namespace msg {
enum : int {
  kNameField = 64108,
  kChooseTitle = 64120,
  kList = 64122,
  kCreate = 64125,
  kAdd = 64128,
  kRenameTitle = 64150,
  kLibraryFull = 64152
};
}

constexpr const char* kSection = "PADSTACK_LIB";

class Library {
 public:
  explicit Library(const std::string& path) {
    const DatabaseVisit visit;
    if (DbLoadExtended(path.c_str(), 0)) id_ = GetActiveDatabase();
  }
  ~Library() {
    if (id_) with(DeleteActiveDatabase);
  }
  Library(const Library&) = delete;
  Library& operator=(const Library&) = delete;

  explicit operator bool() const { return id_ != 0; }

  template <class Act>
  std::invoke_result_t<Act> with(Act act) const {
    const DatabaseVisit visit;
    SetActiveDatabase(id_);
    return act();
  }

  int count(int kind) const {
    return with([&] { return recordCount(kind); });
  }
  int find(const std::string& name) const {
    return with([&] { return ThruFind(name.c_str()); });
  }

  int copy(const DbThru& padstack, bool replaces) const {
    return DbCopyThru(GetActiveDatabase(), &padstack, id_, replaces);
  }

  /// Layers and units are the library's own, so only a copy shows whether two are the same.
  bool hasAnotherOfName(const DbThru& padstack) const {
    const int namesake = find(nameText(padstack.name)), before = count(kKindPadstack);
    if (namesake == 0) return false;
    const int copied = copy(padstack, false);
    if (copied > before) with([&] { ThruDelete(copied); });
    return copied != namesake;
  }

  bool save(const std::string& path) const {
    return with([&] {
      changeHeader([](dbView& header) { header.marks |= kMarkLibrary; });
      return DbSave(path.c_str(), 0) != 0;
    });
  }

 private:
  int id_ = 0;
};

bool refuse(const std::string& why) { return UMessage(why.c_str()), false; }

// ---------------------------------------------------------------- the list of libraries

struct KnownLibrary {
  std::string key, path;
};

std::vector<KnownLibrary> listedLibraries() {
  const auto section = std::make_unique<ProfileSection>();
  ComIniGetProfileSection(kSection, section.get());
  std::vector<KnownLibrary> libraries;
  for (int i = 0; i < section->count; ++i)
    libraries.push_back({section->entry[i].key, section->entry[i].value});
  ComIniFreeProfileSection(section.get());
  return libraries;
}

std::string baseName(const std::string& path) {
  const std::string name = path.substr(path.find_last_of("/\\") + 1);
  return name.substr(0, name.rfind('.'));
}

/// A new one comes first, so the others are taken out, whatever their keys, and written again.
void ThruLibProfileWrite(const std::string& path) {
  const std::vector<KnownLibrary> others = listedLibraries();
  const auto isThis = [&](const KnownLibrary& known) {
    return platform::sameName(known.path, path);
  };
  if (std::ranges::any_of(others, isThis)) return;
  std::vector<platform::ProfileChange> changes;
  for (const KnownLibrary& known : others) changes.push_back({known.key, {}});
  changes.push_back({baseName(path), path});
  for (const KnownLibrary& known : others) changes.push_back({baseName(known.path), known.path});
  changePreferences(kSection, changes);
}

// ---------------------------------------------------------------- choosing one

bool isLibrary(const std::string& name) {
  if (foundFile(name).empty()) return refuse("Cannot find library file.");
  const Library library(foundFile(name));
  if (!library) return refuse("Failed to load library file.");
  return library.count(kKindConnection) == 0 || refuse("Cannot save padstacks into a board file.");
}

bool createLibrary(const std::string& path) {
  const std::string pattern =
      foundFile(boardHeader().flags & kBoardMetric ? "template.met" : "template.imp");
  if (pattern.empty()) return refuse("Cannot find template file.");
  const Library library(pattern);
  if (!library) return refuse("Failed to load template file.");
  library.with([] {
    for (int id = recordCount(kKindFootprint); id >= 1; --id) SymDelete(id);
    for (int id = recordCount(kKindPadstack); id > boardHeader().viaPadstackCount; --id)
      ThruDelete(id);
  });
  return library.save(path) || refuse("Failed to create new padstack library file.");
}

void listLibraries() {
  const std::vector<KnownLibrary> libraries = listedLibraries();
  for (const KnownLibrary& library : libraries) {
    const std::string path = foundFile(library.path);
    if (path.empty()) continue;
    UDAddListString(msg::kList, path.c_str(), 0);
    if (&library == &libraries.front()) UDSetEntry(msg::kList, path.c_str());
  }
}

/// Empty when there is none.
std::string libraryByButton(int button) {
  const bool creates = button == msg::kCreate;
  const std::string path = askFile(creates ? FileUse::Save : FileUse::Open, "*.llb",
                                   creates ? "Create New Padstack Library" : "Add Padstack Library",
                                   "Library|*.llb", ".llb");
  if (path.empty() || !(creates ? createLibrary(path) : isLibrary(path))) return "";
  ThruLibProfileWrite(path);
  return path;
}

std::string ThruLibChoose() {
  constexpr int kWidth = 68, kLines = 10;
  std::string chosen;
  const auto describe = [] {
    UDAddComboId(ud::kDropDownList, msg::kList, kWidth, kLines, ud::kNewRow, 1);
    UDAddButton(ud::kPushButton, msg::kCreate, ud::kNewRow, 0, 1);
    UDAddButton(ud::kPushButton, msg::kAdd, ud::kSameRow, 0, 1);
  };
  const auto accept = [&] {
    if (!chosen.empty()) return true;
    char listed[kPathSize] = "";
    UDGetComboText(msg::kList, listed, sizeof listed);
    if (!*listed) return refuse("Please select a library.");
    if (isLibrary(listed)) chosen = listed;
    return !chosen.empty();
  };
  const auto react = [&](int reason) {
    if (reason == ud::kStart) listLibraries();
    if (reason != msg::kCreate && reason != msg::kAdd) return;
    chosen = libraryByButton(reason);
    if (!chosen.empty()) UDPressOK();
  };
  return runDialog(msg::kChooseTitle, describe, accept, react) ? chosen : "";
}

// ---------------------------------------------------------------- names

using Names = std::map<int, std::string>;  ///< in the library, by the padstack's id on the board

/// Its own name again replaces the library's padstack.
bool ThruLibRename(const Library& library, Names& names, int id) {
  constexpr int kWidth = 16, kLongest = 255;
  const std::string own = names[id];
  const auto isTaken = [&](const std::string& name) {
    return library.find(name) || std::ranges::any_of(names, [&](const auto& other) {
             return platform::sameName(other.second, name);
           });
  };
  std::string proposal = own.substr(0, kLongest - 2) + "_1";
  proposal.resize(kLongest + 1);
  while (isTaken(proposal.c_str())) NameIncr(proposal.data(), kLongest);
  const auto describe = [&] {
    addHeadline("A Padstack named " + own + " already exists in the Padstack Library.");
    UDAddEdit(0, msg::kNameField, ud::kNewRow, kWidth, proposal.c_str(), -1, 1);
  };
  return runDialog(msg::kRenameTitle, describe, [&] {
    const std::string typed = typedIn(msg::kNameField);
    if (typed.empty()) return false;
    if (typed != own && isTaken(typed))
      return refuse("This is also a duplicate.  Please try another name.");
    names[id] = typed;
    return true;
  });
}

}  // namespace

void ThruLibSave(const std::vector<int>& padstacks) {
  const std::string chosen = ThruLibChoose();
  if (chosen.empty()) return;
  const std::string path = foundFile(chosen);
  if (path.empty()) return UMessage("Failed to find library template.");
  const Library library(path);
  if (!library) return UMessage("Failed to load library file.");
  Names names;
  for (const int id : padstacks) names[id] = nameOf(kKindPadstack, id);
  if (library.count(kKindPadstack) + std::ssize(padstacks) > kMaxPadstacks)
    return UMessage(messageText(msg::kLibraryFull, kMaxPadstacks).c_str());
  for (const int id : padstacks)
    if (library.hasAnotherOfName(*ThruGetPtr(id)) && !ThruLibRename(library, names, id)) return;
  for (const auto& [id, name] : names) {
    DbThru padstack = *ThruGetPtr(id);
    padstack.name = NameCreate(name.c_str());
    library.copy(padstack, true);
  }
  if (!library.save(path))
    UMessage(("Failed to update '" + path + "'. Possibly write protected.").c_str());
}
