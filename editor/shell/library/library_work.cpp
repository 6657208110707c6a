// The work of the library manager: footprints are loaded from the bound libraries into a database
// of its own, edited there and saved back.
#include <algorithm>
#include <optional>
#include <utility>

#include "editor/base/preferences.h"
#include "editor/sheets/query/query.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/files/board_file.h"
#include "editor/shell/files/rescue.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/outside.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/library/blank_footprint.h"
#include "editor/shell/library/footprint_copy.h"
#include "editor/shell/library/footprint_dialogs.h"
#include "editor/shell/library/footprint_library.h"
#include "editor/shell/library/library_manager_parts.h"
#include "editor/shell/scopes.h"
#include "editor/views/views.h"
#include "messages/footprints.h"
#include "platform/dialogs.h"
#include "platform/files.h"
#include "platform/own_files.h"
#include "zibdb.h"
#include "zibdb/ask_with_cancel.h"
#include "zibdb/bound_libraries.h"
#include "zibdb/database_visit.h"
#include "zibdb/footprint_list.h"
#include "zibdb/message_format.h"
#include "zibdb/numbers.h"
#include "zibdb/scratch.h"

namespace library_manager {

// Keeps one footprint at a time in the manager's own database, follows whether it has unsaved
// changes, and writes it back to a bound library. Opening or creating a footprint first goes
// through offerToSave, which may refuse, then fills the database, carries unit and grids over and
// ends in showFootprint. The functions share the manager object, and their database calls act on
// whichever database useDatabase made active last. An index into manager->libraries is stale once
// relist has rebuilt that list, so paths are carried across it instead of numbers.
std::unique_ptr<Manager> manager;

namespace {

using namespace texts::library_work;

// relist cuts a longer bound list to this length, while addLibraries refuses a whole choice that
// would pass it.
constexpr size_t kMostLibraries = 250;

// Empty while the footprint has no library. The number fits the present list only, so callers take
// the path before a relist and hand it over.
std::string currentPath() {
  return manager->current == kNoLibrary ? "" : manager->libraries[manager->current];
}

// ---------------------------------------------------------------- the edited footprint

/// Before what its window prompts, whichever is the current one.
void showName() {
  // The prefix belongs to a window's status, so the library window is made the current one for
  // this scope. Without such a window the block is null.
  platform::WindowId const view = windowOfKind(kLibraryWindow);
  const ScopedWindow named(view ? WinBlockOf(view) : nullptr);
  UStatusSetPrefix(manager->footprint.c_str());
}

/// What a person has set to work with goes on to the next footprint, unless one of the two is
/// metric.
void keepUnitAndGrids(const dbView& before) {
  // The caller has to read the former header before the load replaces it. From here on boardHeader
  // and DbPut work on the new footprint.
  useDatabase(true);
  dbView h = boardHeader();
  // The exclusive or leaves the metric bit set just when one of the two headers has it and the
  // other has not.
  if ((h.flags ^ before.flags) & kBoardMetric) return;
  // Grids are counted in base units, so they are scaled to keep their real length. With a former
  // unit of 0.001 inch and a new one of 0.0005 the factor is 2, and a grid of 25 becomes 50.
  // Rotation is no length and goes over as it is.
  const double finer = before.baseUnitInches / h.baseUnitInches;  // an odd routing grid halves it
  const auto length = [=](int inFormer) { return rounded(inFormer * finer); };
  h.displayUnit = before.displayUnit, h.displayResolution = length(before.displayResolution);
  h.visibleGridX = length(before.visibleGridX), h.visibleGridY = length(before.visibleGridY);
  h.detailGridX = length(before.detailGridX), h.detailGridY = length(before.detailGridY);
  h.placementGridX = length(before.placementGridX);
  h.placementGridY = length(before.placementGridY);
  h.routingGrid = length(before.routingGrid), h.viaGrid = length(before.viaGrid);
  h.rotationStep = before.rotationStep, h.rotationGrid = before.rotationGrid;
  DbPut(&h);
}

/// The edited footprint is another one now.
void showFootprint() {
  // The copy on disk belongs to the footprint that is leaving, so it goes first. Whatever should
  // count as an unsaved change must be made after this function, because forgetChanges clears the
  // mark.
  dropCopy();
  useDatabase(true);
  forgetProbed();
  DbCalcMinMax();
  forgetChanges();
  showName();
  WinRedrawAll();
  if (void* const view = windowOfKind(kLibraryWindow))  // a sheet may be in front
    platform::postMessage(view, platform::WM_COMMAND, cmd::kZoomAll);
}

/// Empty when the person has deleted it.
std::string editedName() {
  // Reads footprint 1 of the active database, so the caller chooses the database first.
  // offerRescued uses this for a copy that it has just loaded.
  if (boardHeader().footprintCount == 0) return "";
  const ScratchSym head;
  SymGetHeader(1, head.get());
  return NameStr(head->name);
}

// The record holds the number of a name and not its text, so the new name is entered in the active
// database before the footprint is written back.
void renameEdited(const std::string& name) {
  const ScratchSym footprint;
  SymGet(1, footprint.get());
  footprint->name = NameCreate(name.c_str());
  SymPut(1, footprint.get());
}

// ---------------------------------------------------------------- the two lists

std::vector<std::string> selectedLibraries() {
  // Relies on entry i of the list box being manager->libraries[i]. It must therefore run before
  // that vector is replaced.
  std::vector<std::string> selected;
  for (size_t i = 0; i < manager->libraries.size(); ++i)
    if (platform::isEntrySelected(manager->window, kLibraries, static_cast<int>(i)))
      selected.push_back(manager->libraries[i]);
  return selected;
}

/// A library of the suite that was changed gave way to the person's own copy.
int libraryAt(const std::string& path) {
  // The exact path wins, and the person's own copy is tried only when that path is no longer
  // listed. kNoLibrary when neither is there.
  const std::vector<std::string>& listed = manager->libraries;
  auto found = std::find(listed.begin(), listed.end(), path);
  if (found == listed.end()) found = std::find(listed.begin(), listed.end(), ownLibrary(path));
  return found == listed.end() ? kNoLibrary : static_cast<int>(found - listed.begin());
}

bool isListed(const std::string& path) {
  return std::any_of(manager->libraries.begin(), manager->libraries.end(),
                     [&](const std::string& known) { return platform::sameName(known, path); });
}

/// After a library was written, which may be one that nobody has bound yet. The person's own copy
/// takes the place of the suite's.
void relistWith(const std::string& path, const std::string& current) {
  // The selection is read while vector and list box still agree. A selected library whose own copy
  // was just written is swapped for that copy, so that it stays selected.
  std::vector<std::string> selected = selectedLibraries();
  for (std::string& library : selected)
    if (ownLibrary(library) == path) library = path;
  manager->libraries = boundLibraries();
  if (!isListed(path)) {
    if (manager->libraries.size() >= kMostLibraries)
      UMessage(messageText(kTooMany, kMostLibraries).c_str());
    else
      bindLibraries({path}, manager->libraries);
    // Selected even when the limit kept it from being bound. That does no harm, as relist selects
    // only paths that it finds among the bound ones.
    selected.push_back(path);
  }
  // Unbinds the library that the own copy at this path stands in for, otherwise both would be
  // listed. The relist below then reads what is still bound.
  for (const std::string& library : manager->libraries)
    if (library != path && ownLibrary(library) == path) unbindLibraries({library});
  relist(selected, current);
}

// Each entry carries the number of its library as data, put there by scanFootprints. The result
// holds texts, so it stays valid when the lists are filled anew.
FootprintPlace placeOf(int entry) {
  const auto library = platform::entryData(manager->window, kFootprints, entry);
  return {platform::entryText(manager->window, kFootprints, entry),
          manager->libraries[static_cast<size_t>(library)]};
}

void chooseEdited() {
  // Searches from the last entry down by name and path. Without a match, or in an empty list,
  // entry ends at -1 and nothing is selected.
  int entry = platform::entryCount(manager->window, kFootprints) - 1;
  const auto isEdited = [](const FootprintPlace& place) {
    return place.name == manager->footprint && place.library == currentPath();
  };
  while (entry >= 0 && !isEdited(placeOf(entry))) --entry;
  platform::selectEntry(manager->window, kFootprints, entry);
}

// ---------------------------------------------------------------- saving

bool hasFootprintToSave() {
  // Leaves the manager's database active, on which the saving functions go on to work.
  useDatabase(true);
  if (!manager->footprint.empty() && !editedName().empty()) return true;
  UMessage(LangStr(kNothingToSave));
  return false;
}

// The name is read back from the database, since a person may have renamed the footprint while
// editing. The last message comes after relistWith because scanFootprints writes its own status
// text.
void savedTo(const std::string& library, const std::string& stamp) {
  dropCopy();
  useDatabase(true);
  forgetChanges();
  manager->known = stamp;
  manager->footprint = editedName();
  showName();
  relistWith(library, library);
  UStatusTextHold(messageText(kSaved, library).c_str());
}

// Destroying one window may take others of the list along, so each is checked to be still there
// before its block is read. Graphic windows stay.
void closeSheets() {
  for (platform::WindowId const window : platform::childrenOf(ClientWindow)) {
    const WinBlock* const block = platform::isWindow(window) ? WinBlockOf(window) : nullptr;
    if (block && !block->record.graphic) platform::destroyWindow(window);
  }
}

}  // namespace

// Flag, draw setting and active database change together here, so switching the database elsewhere
// without them would leave them at odds.
void useDatabase(bool own) {
  if (own && !manager->usesOwn) {
    checkEnvironment();  // a doubled grid and an enlarged map are the board's alone
    forgetEnvironment();
  }
  manager->usesOwn = own;
  drawSettings.editsLibrary = own;
  SetActiveDatabase(own ? manager->scratch.database() : BoardDb);
  trueWidthOnNewBoard();
}

// When the template cannot be loaded, the board's database becomes the active one and the caller
// gets false.
bool emptyScratch(const char* from) {
  const bool isLoaded = manager->scratch.loadTemplate(from);
  useDatabase(isLoaded);
  return isLoaded;
}

void endTool() {
  UEndCommand();
  UiRouteCommand(IDM_LET_GO);
}

// ---------------------------------------------------------------- libraries

void relist(const std::vector<std::string>& selected, const std::string& current) {
  // Entries are added in the order of the vector, so that both share their numbers. The current
  // number is looked up in the new list, and the scan comes last as it reads the selection made
  // here.
  manager->libraries = boundLibraries();
  if (manager->libraries.size() > kMostLibraries) manager->libraries.resize(kMostLibraries);
  platform::clearEntries(manager->window, kLibraries);
  for (const std::string& path : manager->libraries) {
    const int entry = platform::addEntry(manager->window, kLibraries, libraryTitle(path));
    if (std::find(selected.begin(), selected.end(), path) != selected.end())
      platform::setEntrySelected(manager->window, kLibraries, entry, true);
  }
  manager->current = libraryAt(current);
  scanFootprints();
}

/// The footprints of all selected libraries, by name.
void scanFootprints() {
  const BusyCursor busy;
  std::vector<ListedFootprint> found;
  for (size_t i = 0; i < manager->libraries.size(); ++i) {
    const int library = static_cast<int>(i);
    if (!platform::isEntrySelected(manager->window, kLibraries, library)) continue;
    const std::string& path = manager->libraries[i];
    UStatusText(messageText(kScanning, path).c_str());
    // Made anew in each round, so that loading the names of one library does not leave its
    // database active for the next. A library that fails to load adds no names.
    const DatabaseVisit visit;
    if (!DbLoadFpNames(path.c_str())) continue;
    addFootprints(library, found);
    DeleteActiveDatabase();
  }
  sortByName(found);
  platform::clearEntries(manager->window, kFootprints);
  for (const ListedFootprint& footprint : found)
    platform::addEntry(manager->window, kFootprints, footprint.name, footprint.library);
  chooseEdited();
  UStatusText(LangStr(kScanned));
}

void addLibraries() {
  endTool();
  const std::vector<std::string> added = askForLibraries(manager->libraries);
  if (added.empty()) return;
  // With 240 bound and 15 chosen the count is 255, which is 5 over the limit, and none of the 15
  // is bound.
  const size_t count = manager->libraries.size() + added.size();
  if (count > kMostLibraries) {
    return UMessage(
        messageText(kWouldBeTooMany, kMostLibraries, added.size(), count - kMostLibraries).c_str());
  }
  // Taken before relist, which replaces the list that the number points into. Afterwards just the
  // added libraries are selected.
  const std::string current = currentPath();
  bindLibraries(added, manager->libraries);
  relist(added, current);
}

void removeLibraries() {
  constexpr size_t kMostNamed = 6;
  const std::vector<std::string> selected = selectedLibraries();
  if (selected.empty()) return UMessage(LangStr(kChooseLibrary));
  std::string question = LangStr(kAskRemove);
  for (size_t i = 0; i < std::min(selected.size(), kMostNamed); ++i)
    question += libraryTitle(selected[i]) + "\n";
  if (selected.size() > kMostNamed) question += "...\n";
  if (!UAskYesNo(question.c_str())) return;
  // When the footprint's own library is among the removed ones, relist finds no number for this
  // path, and the next save asks for a place.
  const std::string current = currentPath();
  unbindLibraries(selected);
  relist({}, current);
  useDatabase(true);
}

// ---------------------------------------------------------------- footprints

void openFootprint(int entry) {
  // Read before offerToSave, because saving fills both lists anew and this entry may then be
  // another footprint.
  const auto [name, listed] = placeOf(entry);
  if (!offerToSave()) return chooseEdited();
  const BusyCursor busy;
  const dbView before = boardHeader();
  manager->current = libraryAt(listed);  // that may have made the person's own copy of it
  const std::string path = currentPath();
  // Read before the load, so a write that falls in between leaves the older stamp here.
  manager->known = platform::fileStamp(path);
  if (!manager->scratch.loadFrom(path.c_str(), name.c_str())) {
    UMessage(LangStr(kNotLoaded));
    manager->footprint.clear();
    manager->current = kNoLibrary;
    if (emptyScratch(kEnglishTemplate)) keepUnitAndGrids(before), showFootprint();
    return;
  }
  keepUnitAndGrids(before);
  manager->footprint = name;
  chooseEdited();  // saving the former one has listed all anew
  showFootprint();
  if (!manager->scratch.isWhole()) UMessage(messageText(kNotWhole, name).c_str());
}

void createFootprint() {
  // The sheets go first, before the questions below. A cancelled question leaves the edited
  // footprint in place.
  closeSheets();
  if (void* const generator = arrayGeneratorWindow()) return platform::raiseWindow(generator);
  if (!offerToSave()) return;
  const dbView before = boardHeader();
  const auto wanted = askNewFootprint(manager->window, hasArrayGenerator());
  if (!wanted || !emptyScratch(wanted->isMetric ? "template.met" : kEnglishTemplate)) return;
  keepUnitAndGrids(before);
  manager->current = kNoLibrary;
  manager->footprint = wanted->name;
  platform::selectEntry(manager->window, kFootprints, -1);
  showFootprint();
  // Both ways of filling the footprint come after showFootprint, which would otherwise clear the
  // mark of their change.
  if (wanted->isArray)
    runArrayGenerator(wanted->name.c_str());
  else
    makeBlankFootprint(wanted->name.c_str());  // which is a change that nobody has saved
}

void deleteSelected() {
  const int entry = platform::selectedEntry(manager->window, kFootprints);
  if (entry < 0) return;
  endTool();
  const dbView before = boardHeader();
  const auto [name, path] = placeOf(entry);
  const std::string question = messageText(kAskDelete, name, path);
  if (!UAskYesNo(question.c_str())) return;
  // May be another path than the one listed, namely the person's own copy. Empty means that
  // nothing may be changed.
  const std::string changed = changeableLibrary(manager->window, path);
  if (changed.empty() || !deleteFootprint(name, changed)) return;
  // The deletion has changed the file itself, so the stamp is renewed, or the next save would meet
  // a library that it does not know.
  if (path == currentPath()) manager->known = platform::fileStamp(changed);
  const bool isEdited = path == currentPath() && name == manager->footprint;
  relistWith(changed, isEdited ? "" : currentPath());
  UStatusTextHold(messageText(kDeleted, changed).c_str());
  if (!isEdited) return;
  manager->footprint.clear();
  if (emptyScratch(kEnglishTemplate)) keepUnitAndGrids(before), showFootprint();
}

bool saveAs() {
  endTool();
  if (!hasFootprintToSave()) return false;
  const auto place = askFootprintPlace(manager->window, manager->scratch.database(),
                                       manager->footprint, manager->libraries, currentPath());
  if (!place) return false;
  const std::string before = editedName();
  // The footprint is renamed inside the database before it is stored. When storing fails the
  // former name is put back.
  if (before != place->name) renameEdited(place->name);
  std::string known = platform::fileStamp(place->library);  // the person has chosen what goes there
  if (!storeFootprint(manager->scratch.database(), place->name, place->library, known)) {
    if (before != place->name) renameEdited(before);
    return false;
  }
  savedTo(place->library, known);
  ViewRepaintAll();
  return true;
}

// Without a library this becomes saveAs. A footprint renamed while editing is stored only after
// mayReplace has agreed to its new name.
bool save() {
  endTool();
  if (!hasFootprintToSave()) return false;
  if (manager->current == kNoLibrary) return saveAs();
  const std::string library = changeableLibrary(manager->window, currentPath());
  const std::string name = editedName();
  if (library.empty() || (name != manager->footprint && !mayReplace(name, library))) return false;
  const bool isInNewForm = library != ownLibrary(currentPath());  // made for it a moment ago
  std::string known = isInNewForm ? platform::fileStamp(library) : manager->known;
  if (!storeFootprint(manager->scratch.database(), manager->footprint, library, known))
    return false;
  savedTo(library, known);
  return true;
}

// Does nothing without a copy. The path is emptied as the file is removed, so a second call is
// harmless.
void dropCopy() {
  if (manager->copy.empty()) return;
  dismissCopy(manager->copy);
  platform::removeFile(std::exchange(manager->copy, {}));
}

void offerRescued() {
  // Takes over one copy at most: the first that loads ends the loop, and the later ones stay noted
  // for another time.
  for (const std::string& copy : unsavedCopies(kFootprintWork)) {
    const std::string question = messageText(kGoOn, copy);
    const bool goesOn = UAskYesNo(question.c_str());
    dismissCopy(copy);
    if (!goesOn) continue;
    std::string name;
    {
      // loadFrom wants a footprint's name, so the copy is first loaded on its own just to read it.
      const DatabaseVisit visit;
      if (!DbLoadExtended(copy.c_str(), 0)) continue;
      name = editedName();
      DeleteActiveDatabase();
    }
    if (!manager->scratch.loadFrom(copy.c_str(), name.c_str())) continue;
    manager->footprint = name;
    showFootprint();
    // Must follow showFootprint, which clears the change mark and removes the file named in
    // manager->copy. Set earlier, the rescued file itself would be deleted.
    markModified();
    manager->copy = copy;
    return noteCopy(kFootprintWork, copy);
  }
}

bool offerToSave() {
  endTool();
  if (!manager->scratch.database()) return true;
  useDatabase(true);
  if (!boardHeader().modified) return true;
  if (manager->footprint.empty()) return forgetChanges(), true;  // only units or grids
  const std::string name = editedName();
  if (name.empty()) {
    UMessage(LangStr(kNoSymbol));
    forgetChanges();
    WinRedrawAll();
    return true;
  }
  const std::optional<bool> saves = askWithCancel(messageText(kSaveChanges, name).c_str());
  // Cancel gives no value and so false, and No gives true without saving. Only Yes goes on below.
  if (!saves.value_or(false)) return saves.has_value();
  if (name == manager->footprint) return save();
  // The footprint was renamed while editing, so saveAs offers the new name and asks where it goes.
  manager->footprint = name;
  return saveAs();
}

}  // namespace library_manager

using library_manager::manager;

void keepFootprintCopy(bool (*save)(const char* path)) {
  if (!manager || !manager->scratch.database() || manager->footprint.empty()) return;
  {
    // This visit only looks for changes and ends with its block, before save is called.
    const DatabaseVisit visit;
    SetActiveDatabase(manager->scratch.database());
    if (!boardHeader().modified || boardHeader().footprintCount == 0) return;
  }
  // The first time a new file is made and its path kept. Later calls overwrite that file and note
  // it again only when that worked.
  if (manager->copy.empty())
    manager->copy = writeRescue(kFootprintWork, save);
  else if (save(manager->copy.c_str()))
    noteCopy(kFootprintWork, manager->copy);
}

// The manager must be open with a footprint database, which is not checked here.
int saveFootprintCopy(const char* path) {
  const DatabaseVisit visit;
  SetActiveDatabase(manager->scratch.database());
  return DbSave(path, 0);
}
