// Saves padstacks of the board in a library: a board file without connections.
//
// The library is a second database for a while, and active only inside `with`: whenever a box or a
// dialog is shown, and windows may paint, the board is the active one.
#include <algorithm>
#include <map>
#include <memory>
#include <optional>

#include "editor/base/paths.h"
#include "editor/dialogs/forms/form.h"
#include "editor/edits/names.h"
#include "editor/sheets/file_name.h"
#include "editor/sheets/objects/objects.h"
#include "editor/sheets/words.h"
#include "messages/sheets.h"
#include "platform/own_files.h"
#include "platform/text.h"
#include "platform/writers_turn.h"
#include "zibdb.h"
#include "zibdb/database_visit.h"
#include "zibdb/file_fault.h"
#include "zibdb/message_format.h"
#include "zibdb/settings.h"

using dialogs::Form, dialogs::refuse;

namespace {

namespace msg = texts::padstack_library;

constexpr const char* kSection = "PADSTACK_LIB";

// Owns the loaded database from constructor to destructor. Copying is barred, since two objects
// would each delete the same one.
class Library {
 public:
  explicit Library(const std::string& path) {
    const DatabaseVisit visit;
    // A failed load leaves the id at 0. Callers must test for that before using `with` or anything
    // built on it.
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
    // Must be made before the switch, and lasts until `act` has returned or thrown, so the board
    // is not left inactive after an error.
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

  // Has to be called outside `with`: the active database is taken as the source, and that must be
  // the board.
  int copy(const DbThru& padstack, bool replaces) const {
    return DbCopyThru(GetActiveDatabase(), &padstack, id_, replaces);
  }

  /// Layers and units are the library's own, so only a copy shows whether two are the same.
  bool hasAnotherOfName(const DbThru& padstack) const {
    // The count is taken before the trial copy. With 20 padstacks and namesake 7, a result of 7
    // means that the two are the same. A result of 21 means that a new one was added, so it is
    // deleted again and the answer is true.
    const int namesake = find(nameText(padstack.name)), before = count(kKindPadstack);
    if (namesake == 0) return false;
    const int copied = copy(padstack, false);
    if (copied > before) with([&] { ThruDelete(copied); });
    return copied != namesake;
  }

  bool save(const std::string& path) const {
    return with([&] {
      // Set at every save, so a library made from a template gets the mark as well.
      changeHeader([](dbView& header) { header.marks |= kMarkLibrary; });
      return DbSave(path.c_str(), 0) != 0;
    });
  }

 private:
  int id_ = 0;
};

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
  // The entries have been copied into strings by now, so the section can be given back.
  ComIniFreeProfileSection(section.get());
  return libraries;
}

std::string baseName(const std::string& path) {
  // "parts/vias.llb" gives "vias". Without a separator the search yields npos, and adding 1 makes
  // that 0, so the whole name is kept; without a dot nothing is cut off.
  const std::string name = path.substr(path.find_last_of("/\\") + 1);
  return name.substr(0, name.rfind('.'));
}

/// A new one comes first, so the others are taken out, whatever their keys, and written again.
void ThruLibProfileWrite(const std::string& path) {
  // With A and B listed and C new, the changes are: take out A, take out B, then write C, A, B. A
  // library that is already listed keeps its place, and nothing is written.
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

/// Refuses what is none.
void checkLibrary(const std::string& name) {
  if (foundFile(name).empty()) refuse(0, msg::kNoLibrary);
  const Library library(foundFile(name));
  if (!library) refuse(0, msg::kNotLoaded);
  // Loading is the only way to tell a board, by its connections. The database goes again when the
  // function is left, also by a refusal.
  if (library.count(kKindConnection) != 0) refuse(0, msg::kIsBoard);
}

void createLibrary(const std::string& path) {
  const std::string pattern =
      foundFile(boardHeader().flags & kBoardMetric ? "template.met" : "template.imp");
  if (pattern.empty()) refuse(0, msg::kNoTemplate);
  const Library library(pattern);
  if (!library) refuse(0, msg::kTemplateNotLoaded);
  // Runs with the library active, so the counts and the header are its own, and its via padstacks
  // stay. Footprints go before the padstacks they use, and each loop counts down, so a deletion
  // cannot shift an id still to come.
  library.with([] {
    for (int id = recordCount(kKindFootprint); id >= 1; --id) SymDelete(id);
    for (int id = recordCount(kKindPadstack); id > boardHeader().viaPadstackCount; --id)
      ThruDelete(id);
  });
  if (!library.save(path)) refuse(0, msg::kNotCreated);
}

/// Empty when the person cancels.
std::string libraryByButton(int button) {
  const bool creates = button == msg::kCreate;
  const std::string path = askFile(creates ? FileUse::Save : FileUse::Open, "*.llb",
                                   creates ? LangStr(msg::kCreateTitle) : LangStr(msg::kAddTitle),
                                   "Library|*.llb", ".llb");
  if (path.empty()) return "";
  // A refusal leaves the function here, so only a library that was created or checked gets into
  // the list.
  creates ? createLibrary(path) : checkLibrary(path);
  ThruLibProfileWrite(path);
  return path;
}

std::string ThruLibChoose() {
  constexpr int kWidth = 68;
  const std::vector<KnownLibrary> libraries = listedLibraries();
  // The list starts with the library added last, which is thus proposed.
  const std::string newest = libraries.empty() ? "" : foundFile(libraries[0].path);
  std::string chosen;
  Form form(msg::kChooseTitle);
  form.combo(msg::kList, ud::kDropDownList | Form::kLabelAbove, kWidth, newest);
  for (const KnownLibrary& library : libraries)
    if (const std::string path = foundFile(library.path); !path.empty())
      form.addEntry(msg::kList, path);
  for (const int button : {msg::kCreate, msg::kAdd}) {
    // `button` is captured by value, because the loop variable no longer exists when the button is
    // pressed.
    const auto choose = [&, button] {
      chosen = libraryByButton(button);
      if (!chosen.empty()) form.pressOk();
    };
    form.button(button, choose, true, button == msg::kCreate ? ud::kNewRow : ud::kSameRow);
  }
  const bool accepted = form.run([&] {
    // A library from one of the buttons has been checked already, and `pressOk` only brings the
    // form to its end.
    if (!chosen.empty()) return;
    const std::string listed = form.fileName(msg::kList);
    if (listed.empty()) refuse(0, msg::kChooseLibrary);
    checkLibrary(listed);
    chosen = listed;
  });
  return accepted ? chosen : "";
}

// ---------------------------------------------------------------- names

using Names = std::map<int, std::string>;  ///< in the library, by the padstack's id on the board

/// Its own name again replaces the library's padstack.
bool ThruLibRename(const Library& library, Names& names, int id) {
  constexpr int kWidth = 16;
  const std::string own = names[id];
  // `names` includes the padstack's own entry, so its own name counts as taken. The proposal
  // therefore differs from it, and the check on OK has to exempt it.
  const auto isTaken = [&](const std::string& name) {
    return library.find(name) || std::ranges::any_of(names, [&](const auto& other) {
             return platform::sameName(other.second, name);
           });
  };
  // Two characters are kept free for "_1", so a name of full length loses its last two.
  std::string proposal = std::string(platform::fitting(own, kMaxNameLength - 2)) + "_1";
  while (isTaken(proposal)) proposal = nextName(proposal);
  Form form(msg::kRenameTitle);
  form.note(messageText(msg::kNameTaken, own));
  form.edit(msg::kNameField, kWidth, proposal.c_str());
  return form.run([&] {
    const std::string typed = form.text(msg::kNameField);
    if (typed.empty()) throw edits::Refusal{};
    if (typed != own && isTaken(typed)) refuse(0, msg::kAlsoTaken);
    names[id] = typed;
  });
}

/// What went wrong, or "". Nothing when somebody else has saved there since.
std::optional<std::string> saveThere(const Names& names, const std::string& path,
                                     const std::string& seen) {
  // Held until the function ends, so nobody who waits for a turn can write between the comparison
  // of the stamps and the save. The library is loaded afresh within it.
  const platform::WritersTurn turn(path);
  if (!hasTurn(turn, path)) return withFileFault(messageText(msg::kNotUpdated, path));
  if (platform::fileStamp(path) != seen) return std::nullopt;
  const Library library(path);
  if (!library) return LangStr(msg::kNotLoaded);
  for (const auto& [id, name] : names) {
    // The board's record is copied, so the new name reaches the library without renaming anything
    // on the board.
    DbThru padstack = *ThruGetPtr(id);
    padstack.name = edits::createName(name);
    library.copy(padstack, true);
  }
  return library.save(path) ? "" : withFileFault(messageText(msg::kNotUpdated, path));
}

/// What to tell the person in the end, if anything. Nothing when it has to begin anew.
std::optional<std::string> askAndSave(const std::vector<int>& padstacks, const std::string& path) {
  // Taken before loading: a save by somebody else in between then shows as a different stamp, and
  // not as the state seen.
  const std::string seen = platform::fileStamp(path);
  const Library library(path);
  if (!library) return LangStr(msg::kNotLoaded);
  Names names;
  for (const int id : padstacks) names[id] = nameOf(kKindPadstack, id);
  // Every padstack counts as an addition, even one that will replace its namesake, so the copying
  // cannot run out of room halfway.
  if (library.count(kKindPadstack) + std::ssize(padstacks) > kMaxPadstacks)
    return messageText(msg::kLibraryFull, kMaxPadstacks);
  // Cancelling one name ends the whole save without a message, and nothing has been written by
  // then.
  for (const int id : padstacks)
    if (library.hasAnotherOfName(*ThruGetPtr(id)) && !ThruLibRename(library, names, id)) return "";
  return saveThere(names, path, seen);
}

}  // namespace

void ThruLibSave(const std::vector<int>& padstacks) {
  const std::string chosen = ThruLibChoose();
  if (chosen.empty()) return;
  const std::string path = foundFile(chosen);
  if (path.empty()) return UMessage(LangStr(msg::kNoLibraryTemplate));
  // No value means that the file changed meanwhile, so it is read and the names are asked for
  // again. An empty text ends the loop without a message.
  std::optional<std::string> told;
  while (!told) told = askAndSave(padstacks, path);
  if (!told->empty()) UMessage(told->c_str());
}
