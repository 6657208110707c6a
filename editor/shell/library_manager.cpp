/*
 * Runs the library manager as a popup at the left of the client area, together with a footprint
 * database that takes turns with the board's. The frame's messages pass LibManFrameFilter and
 * those of graphic windows LibManChildHook, which between them switch the database, redirect
 * saving and hold back commands while the person wants to stay. Clicks in the popup reach
 * onControl, which calls the work on libraries and footprints. Everything hangs on the one manager
 * object: CreateLibraryManager makes it, LibManClose takes it away, and most entry points test it
 * first.
 */
#include "editor/shell/library_manager.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "editor/shell/blank_footprint.h"
#include "editor/shell/commands.h"
#include "editor/shell/footprint_dialogs.h"
#include "editor/shell/footprint_library.h"
#include "editor/shell/frame.h"
#include "editor/shell/menus.h"
#include "editor/shell/outside.h"
#include "editor/shell/scopes.h"
#include "editor/shell/status.h"
#include "editor/shell/view_kinds.h"
#include "editor/shell/windows.h"
#include "editor/views/views.h"
#include "platform/dialogs.h"
#include "platform/files.h"
#include "zibdb.h"
#include "zibdb/core/database_visit.h"
#include "zibdb/core/scratch.h"
#include "zibdb/tools/bound_libraries.h"
#include "zibdb/tools/footprint_list.h"
#include "zibdb/tools/footprint_preview.h"

using platform::WindowId;

namespace {

constexpr size_t kMostLibraries = 250;
constexpr int kNoLibrary = -1;
constexpr char kEnglishTemplate[] = "template.imp";
constexpr char kDenied[] = "Inter-tool request denied in library manager.";
constexpr char kReallyClose[] = "Close Library Manager?";
constexpr int kWidth = 36 * 8;                    ///< 36 letters, in pixels
constexpr int kPlaceBeside = platform::WM_USER;   ///< message, sent once the frame has its layout
constexpr int kShowManager = 30088;               ///< command; lParam 1 shows it
// Greyed in CreateLibraryManager once the manager has opened, and enabled again in LibManClose.
constexpr int kGreyed[] = {30342, 30714, 30716};  ///< while the manager is open

enum ControlId {
  kLibraries = 1000,
  kFootprints = 1001,
  kAdd = 1002,
  kRemove = 1003,
  kSave = 1010,
  kDelete = 1011,
  kCreate = 1012,
  kSaveAs = 1014,
  kLibrariesFrame = 1030,
  kFootprintsFrame = 1031,
};

// Lives from CreateLibraryManager to LibManClose. The field current is an index into libraries or
// kNoLibrary, and has to be set anew whenever that vector is rebuilt.
struct Manager {
  WindowId window = nullptr;
  FootprintPreview scratch;            ///< the footprint that is being edited
  bool usesOwn = false;                ///< its database is the active one
  bool viewIsGoing = false;            ///< somebody ends the library window already
  std::vector<std::string> libraries;  ///< full paths, as the list shows them
  int current = kNoLibrary;            ///< where the footprint came from
  std::string footprint;               ///< its name there
};
std::unique_ptr<Manager> manager;

// Empty while the footprint came from no library, as after Create or a failed load.
std::string currentPath() {
  return manager->current == kNoLibrary ? "" : manager->libraries[manager->current];
}

// ---------------------------------------------------------------- the two databases

void useDatabase(bool own) {
  // Board and footprint are reached through the same database calls, so this switch decides which
  // of them the calls change. The flag and the draw setting must follow it.
  manager->usesOwn = own;
  drawSettings.editsLibrary = own;
  SetActiveDatabase(own ? manager->scratch.database() : BoardDb);
}

void endTool() { UiRouteCommand(IDM_LET_GO); }

// What was probed or highlighted belongs to one database and would mean something else in the
// other. Ui may be null.
void clearProbe() {
  if (Ui) Ui->probed = {};
  HighlightLastClear();
}

/// The edited footprint is another one now.
void showFootprint() {
  // The database has to be active before the extents are computed and the change mark is cleared.
  // Changes that should count as unsaved must come after this call.
  useDatabase(true);
  clearProbe();
  DbCalcMinMax();
  forgetChanges();
  UStatusSetPrefix(manager->footprint.c_str());
  WinRedrawAll();
  postToFrame(cmd::kZoomAll);
}

bool emptyScratch(const char* from) {
  // On failure the board's database becomes active, so that work does not go on in a scratch
  // without content.
  const bool isLoaded = manager->scratch.loadTemplate(from);
  useDatabase(isLoaded);
  return isLoaded;
}

/// Empty when the person has deleted it.
std::string editedName() {
  // Looks at footprint 1 of the active database, so useDatabase(true) has to come first.
  dbView header;
  DbGet(&header);
  if (header.footprintCount == 0) return "";
  const ScratchSym head;
  SymGetHeader(1, head.get());
  return NameStr(head->name);
}

// Enters the name in the active database and stores its number in the footprint, which is read and
// written back whole.
void renameEdited(const std::string& name) {
  const ScratchSym footprint;
  SymGet(1, footprint.get());
  footprint->name = NameCreate(name.c_str());
  SymPut(1, footprint.get());
}

// ---------------------------------------------------------------- the two lists

std::vector<std::string> selectedLibraries() {
  // Asks the list box by number, which holds as long as its entries and manager->libraries have
  // the same order.
  std::vector<std::string> selected;
  for (size_t i = 0; i < manager->libraries.size(); ++i)
    if (platform::isEntrySelected(manager->window, kLibraries, static_cast<int>(i)))
      selected.push_back(manager->libraries[i]);
  return selected;
}

/// The footprints of all selected libraries, by name.
void scanFootprints() {
  const BusyCursor busy;
  std::vector<ListedFootprint> found;
  for (size_t i = 0; i < manager->libraries.size(); ++i) {
    // This number goes along as the data of each entry and leads from a footprint back to its
    // library.
    const int library = static_cast<int>(i);
    if (!platform::isEntrySelected(manager->window, kLibraries, library)) continue;
    const std::string& path = manager->libraries[i];
    UStatusText(("Scanning library '" + path + "'...").c_str());
    // Scoped to one round, so that each library's names are loaded and deleted apart from the
    // database in use. When loading fails, the library is passed over.
    const DatabaseVisit visit;
    if (!DbLoadFpNames(path.c_str())) continue;
    addFootprints(library, found);
    DeleteActiveDatabase();
  }
  sortByName(found);
  platform::clearEntries(manager->window, kFootprints);
  for (const ListedFootprint& footprint : found)
    platform::addEntry(manager->window, kFootprints, footprint.name, footprint.library);
  UStatusText("All footprints scanned.");
}

/// The numbers of the libraries may have changed: all is found again by path.
void relist(const std::vector<std::string>& selected, const std::string& current) {
  manager->libraries = boundLibraries();
  if (manager->libraries.size() > kMostLibraries) manager->libraries.resize(kMostLibraries);
  // Stays at kNoLibrary when the path is no longer bound, and then the next save asks for a place.
  manager->current = kNoLibrary;
  platform::clearEntries(manager->window, kLibraries);
  for (const std::string& path : manager->libraries) {
    const int entry = platform::addEntry(manager->window, kLibraries, libraryTitle(path));
    if (std::find(selected.begin(), selected.end(), path) != selected.end())
      platform::setEntrySelected(manager->window, kLibraries, entry, true);
    if (path == current) manager->current = entry;
  }
  // Has to come last, because it reads the selection that the loop above has just set.
  scanFootprints();
}

bool isListed(const std::string& path) {
  return std::any_of(manager->libraries.begin(), manager->libraries.end(),
                     [&](const std::string& known) { return platform::sameName(known, path); });
}

/// After a library was written, which may be one that nobody has bound yet.
void relistWith(const std::string& path, const std::string& current) {
  // Read before relist clears the list box. At 250 libraries the new one is not bound, and relist
  // then ignores its path in the selection.
  std::vector<std::string> selected = selectedLibraries();
  if (!isListed(path)) {
    if (manager->libraries.size() >= kMostLibraries)
      UMessage(
          ("A maximum of " + std::to_string(kMostLibraries) + " libraries is allowed.").c_str());
    else
      bindLibraries({path}, manager->libraries);
    selected.push_back(path);
  }
  relist(selected, current);
}

// ---------------------------------------------------------------- saving

bool hasFootprintToSave() {
  // Makes the manager's database active and leaves it so for the callers.
  useDatabase(true);
  if (!manager->footprint.empty() && !editedName().empty()) return true;
  UMessage("No footprint to save.");
  return false;
}

void savedTo(const std::string& library) {
  // Takes the name from the database, where a person may have changed it, before the prefix shows
  // it. The library that was written becomes both selected and current.
  useDatabase(true);
  forgetChanges();
  manager->footprint = editedName();
  UStatusSetPrefix(manager->footprint.c_str());
  relistWith(library, library);
}

bool saveAs() {
  endTool();
  if (!hasFootprintToSave()) return false;
  const auto place = askFootprintPlace(manager->window, manager->scratch.database(),
                                       manager->footprint, manager->libraries, currentPath());
  if (!place) return false;
  const std::string before = editedName();
  // The footprint gets its new name before it is stored, and the old one again when storing fails,
  // so a failed attempt leaves the database as it was.
  if (before != place->name) renameEdited(place->name);
  if (!storeFootprint(manager->scratch.database(), place->name, place->library)) {
    if (before != place->name) renameEdited(before);
    return false;
  }
  savedTo(place->library);
  ViewRepaintAll();
  return true;
}

// Goes over to saveAs when there is no library to go back to. An empty answer from
// changeableLibrary ends the save with the changes still in place.
bool save() {
  endTool();
  if (!hasFootprintToSave()) return false;
  if (manager->current == kNoLibrary) return saveAs();
  const std::string library = changeableLibrary(manager->window, currentPath());
  if (library.empty() || !storeFootprint(manager->scratch.database(), manager->footprint, library))
    return false;
  savedTo(library);
  return true;
}

/// False while the footprint is neither saved nor given up.
bool offerToSave() {
  // The running tool is ended first, since the question is about the state that it leaves. Without
  // a database there is nothing to lose and the answer is true.
  endTool();
  if (!manager->scratch.database()) return true;
  useDatabase(true);
  dbView header;
  DbGet(&header);
  if (!header.modified) return true;
  if (manager->footprint.empty()) return forgetChanges(), true;  // only units or grids
  const std::string name = editedName();
  if (name.empty()) {
    UMessage("No symbol to save.");
    forgetChanges();
    WinRedrawAll();
    return true;
  }
  // No counts as given up and gives true. After Yes the result is that of the save, so a cancelled
  // Save As gives false and the caller stops.
  if (!UAskYesNo(("Save changes to '" + name + "'?").c_str())) return true;
  if (name == manager->footprint) return save();
  // The footprint was renamed while editing, so the person confirms name and place instead of the
  // old entry being written without asking.
  manager->footprint = name;
  return saveAs();
}

// ---------------------------------------------------------------- footprints

void openFootprint(int entry) {
  // Name and path are copied before offerToSave, since saving may fill both lists anew and the
  // entry would then point elsewhere.
  const std::string name = platform::entryText(manager->window, kFootprints, entry);
  const auto library = static_cast<int>(platform::entryData(manager->window, kFootprints, entry));
  const std::string path = manager->libraries[library];
  if (!offerToSave()) return;
  const BusyCursor busy;
  if (!manager->scratch.loadFrom(path.c_str(), name.c_str())) {
    UMessage("Failed to load footprint.");
    manager->footprint.clear();
    manager->current = kNoLibrary;
    if (emptyScratch(kEnglishTemplate)) showFootprint();
    return;
  }
  // Sought again by path, because the number read above may be out of date after a save.
  const auto found = std::find(manager->libraries.begin(), manager->libraries.end(), path);
  manager->current = static_cast<int>(found - manager->libraries.begin());
  manager->footprint = name;
  showFootprint();
}

void closeSheets() {
  for (WindowId const window : platform::childrenOf(ClientWindow)) {
    // A window of the list may have gone along with one destroyed before it, so that is tested
    // before its block is read.
    const WinBlock* const block = platform::isWindow(window) ? WinBlockOf(window) : nullptr;
    if (block && !block->record.graphic) platform::destroyWindow(window);
  }
}

void createFootprint() {
  closeSheets();
  // A generator that is still open comes to the front instead of a second footprint being begun.
  if (void* const generator = arrayGeneratorWindow()) return platform::raiseWindow(generator);
  if (!offerToSave()) return;
  const auto wanted = askNewFootprint(manager->window, hasArrayGenerator());
  if (!wanted || !emptyScratch(wanted->isMetric ? "template.met" : kEnglishTemplate)) return;
  // With no library and no selected entry the new footprint stands for itself, and its first save
  // goes to saveAs.
  manager->current = kNoLibrary;
  manager->footprint = wanted->name;
  platform::selectEntry(manager->window, kFootprints, -1);
  // Comes before the footprint is filled, because it clears the change mark that
  // makeBlankFootprint is to leave.
  showFootprint();
  if (wanted->isArray)
    runArrayGenerator(wanted->name.c_str());
  else
    makeBlankFootprint(wanted->name.c_str());  // which is a change that nobody has saved
}

void deleteSelected() {
  const int entry = platform::selectedEntry(manager->window, kFootprints);
  if (entry < 0) return;
  endTool();
  const std::string name = platform::entryText(manager->window, kFootprints, entry);
  const auto library = static_cast<int>(platform::entryData(manager->window, kFootprints, entry));
  const std::string path = manager->libraries[library];
  const std::string question =
      "Are you sure you want to remove '" + name + "' from library\n'" + path + "'?";
  if (!UAskYesNo(question.c_str())) return;
  // Gives the path that may be written, which can differ from the listed one. Empty ends the
  // deletion.
  const std::string changed = changeableLibrary(manager->window, path);
  if (changed.empty() || !deleteFootprint(name, changed)) return;
  // Compared before relistWith, which gives the libraries new numbers.
  const bool isEdited = library == manager->current && name == manager->footprint;
  // The empty path takes the current library away when the edited footprint itself was deleted.
  // The scratch is then filled from the template below.
  relistWith(changed, isEdited ? "" : currentPath());
  if (!isEdited) return;
  manager->footprint.clear();
  if (emptyScratch(kEnglishTemplate)) showFootprint();
}

// ---------------------------------------------------------------- binding libraries

void addLibraries() {
  endTool();
  const std::vector<std::string> added = askForLibraries(manager->libraries);
  if (added.empty()) return;
  const size_t count = manager->libraries.size() + added.size();
  // All or nothing: 245 bound and 10 chosen make 255, which exceeds the limit by 5, and none is
  // bound.
  if (count > kMostLibraries) {
    char text[160];
    std::snprintf(text, sizeof text,
                  "A maximum of %zu libraries is allowed.\nAdding %zu more will exceed the limit "
                  "by %zu.",
                  kMostLibraries, added.size(), count - kMostLibraries);
    return UMessage(text);
  }
  // Kept as a path, since relist rebuilds the list that the number belongs to.
  const std::string current = currentPath();
  bindLibraries(added, manager->libraries);
  relist(added, current);
}

void removeLibraries() {
  constexpr size_t kMostNamed = 6;
  const std::vector<std::string> selected = selectedLibraries();
  if (selected.empty()) return UMessage("You must first select a library.");
  std::string question = "Are you sure you want to remove the following libraries?\n";
  // The question names six libraries at most. With seven or more a line of dots follows, but all
  // selected ones are removed.
  for (size_t i = 0; i < std::min(selected.size(), kMostNamed); ++i)
    question += libraryTitle(selected[i]) + "\n";
  if (selected.size() > kMostNamed) question += "...\n";
  if (!UAskYesNo(question.c_str())) return;
  const std::string current = currentPath();
  unbindLibraries(selected);
  // Selects nothing, so the list of footprints is empty afterwards while the edited footprint
  // stays open.
  relist({}, current);
  useDatabase(true);
}

// ---------------------------------------------------------------- the window

/// Its controls for a client area of that size, in pixels.
std::vector<platform::Control> layout(int width, int height) {
  using enum platform::ControlKind;
  constexpr unsigned kStop = platform::kTabStop, kPush = platform::kPushButton | kStop;
  constexpr int kGap = 8, kCaption = 20, kButton = 26, kRow = kButton + 6;
  const int left = 2 * kGap, right = width - 2 * kGap, middle = width / 2;
  // For 288 by 600 pixels the parting is at 240. A row takes 32, so Add stands at 200, and the
  // lower rows at 496, 528 and 560, counted up from the bottom edge.
  const int parting = height * 2 / 5;  // libraries above, footprints below
  const int addRow = parting - kGap - kRow;
  const int lastRow = height - kGap - kRow, saveRow = lastRow - kRow, newRow = saveRow - kRow;
  // Rectangles are given as left, top, right, bottom. The 3 pixels at each side of the middle
  // leave a gap of 6 between two buttons in a row.
  const auto button = [&](int id, int from, int to, int top, const char* text) {
    return platform::Control{Button, kPush, {from, top, to, top + kButton}, id, text};
  };
  return {
      {Button,
       platform::kGroupFrame,
       {kGap, kGap, width - kGap, parting},
       kLibrariesFrame,
       "Libraries"},
      {ListBox,
       platform::kExtendedSelection | kStop,
       {left, kGap + kCaption, right, addRow - kGap},
       kLibraries,
       ""},
      button(kAdd, left, middle - 3, addRow, "Add..."),
      button(kRemove, middle + 3, right, addRow, "Remove"),
      {Button,
       platform::kGroupFrame,
       {kGap, parting + kGap, width - kGap, height - kGap},
       kFootprintsFrame,
       "Footprints"},
      {ComboBox,
       platform::kSimpleCombo | kStop,
       {left, parting + kGap + kCaption, right, newRow - kGap},
       kFootprints,
       ""},
      button(kCreate, left, right, newRow, "Create New Footprint..."),
      button(kSave, left, middle - 3, saveRow, "Save"),
      button(kSaveAs, middle + 3, right, saveRow, "Save As..."),
      button(kDelete, left, right, lastRow, "Delete Footprint"),
  };
}

// While help is being picked, a notice explains its control instead of working it. The lists
// answer to a choice and the buttons to a click, and other notices are dropped.
void onControl(int id, platform::Notice notice) {
  if (helpPickMode) return helpOnPicked(id);
  if (notice == platform::kChosen) {
    if (id == kLibraries) scanFootprints();
    if (id == kFootprints) openFootprint(platform::selectedEntry(manager->window, kFootprints));
    return;
  }
  if (notice != platform::kClicked) return;
  if (id == kAdd) addLibraries();
  if (id == kRemove) removeLibraries();
  if (id == kCreate) createFootprint();
  if (id == kSave) save();
  if (id == kSaveAs) saveAs();
  if (id == kDelete) deleteSelected();
}

/// Over the left part of the area in which the other windows live.
platform::Rect managerPlace() {
  // The popup is placed in screen coordinates, so the corner of the client area is converted. A
  // client rectangle starts at 0, which makes its bottom the height.
  const platform::Rect client = platform::clientRect(ClientWindow);
  const platform::Point corner = platform::toScreen(ClientWindow, {0, 0});
  return {corner.x, corner.y, corner.x + kWidth, corner.y + client.bottom};
}

/// The manager and the library window share that area.
void placeBeside() {
  platform::moveWindow(manager->window, managerPlace());
  WindowId const view = windowOfKind(kLibraryWindow);
  // A minimised or maximised view keeps its state, as moving it would spoil that. Otherwise it
  // begins at 288, where the manager ends.
  if (!view || platform::isMinimised(view) || platform::isMaximised(view)) return;
  const platform::Rect client = platform::clientRect(ClientWindow);
  platform::moveWindow(view, {kWidth, 0, client.right, client.bottom});
}

void closeOnRequest() {
  // The first question may be cancelled, and LibManClose may still be refused over unsaved
  // changes. Only when both pass is the frame sent to the design window.
  if (!UAskOkCancel(kReallyClose) || !LibManClose()) return;
  postToFrame(kDesignWindow);
}

intptr_t LibraryManagerProc(WindowId window, int message, intptr_t wParam, intptr_t lParam) {
  // Messages come while the window is being created, before its handle is stored, and again while
  // it is destroyed, when LibManClose has already emptied manager. Both kinds go to the default
  // procedure.
  if (!manager || manager->window != window)
    return platform::defaultProcedure(window, message, wParam, lParam);
  switch (message) {
    case platform::WM_COMMAND:
      if (platform::controlOf(wParam) == cmd::kExit) return LibManClose();
      onControl(platform::controlOf(wParam), platform::noticeOf(wParam));
      return 0;
    case platform::WM_CLOSE:
      closeOnRequest();
      return 0;
    case kPlaceBeside:
      placeBeside();
      return 0;
    // Uses the same layout as openWindow, so a control added there is moved here without further
    // work.
    case platform::WM_SIZE: {
      const platform::Rect all = platform::clientRect(window);
      for (const platform::Control& control : layout(all.right, all.bottom))
        platform::moveControl(window, control.id, control.place);
      return 0;
    }
    default:
      return platform::defaultProcedure(window, message, wParam, lParam);
  }
}

void openWindow() {
  // The handle is needed before the controls, which are placed by the client area that the window
  // really has.
  manager->window = platform::createPopup(ApplicWindow, {.className = "VANTRY_LIBMAN",
                                                         .title = "Library Manager",
                                                         .place = managerPlace(),
                                                         .background = platform::rgb(239, 239, 239),
                                                         .procedure = LibraryManagerProc});
  const platform::Rect all = platform::clientRect(manager->window);
  for (const platform::Control& control : layout(all.right, all.bottom))
    platform::addControl(manager->window, control);
}

void showManager(bool shown) {
  // Calls showWindow only for a real change, as follow comes here on each paint of the active
  // window.
  if (platform::isVisible(manager->window) != shown) platform::showWindow(manager->window, shown);
}

/// The person works on the footprint, or on the board.
void follow(bool footprint) {
  showManager(footprint);
  // Ends the round that WinRedrawAll starts: its paints lead back here through LibManChildHook,
  // and by then the database is already the right one.
  if (manager->usesOwn == footprint) return;
  useDatabase(footprint);
  clearProbe();
  WinRedrawAll();
}

// The result 1 keeps the command from the frame, and 0 lets the frame carry it out.
int filterCommand(int command, intptr_t lParam) {
  switch (command) {
    case 1:
    case cmd::kNetlistArrived:
      UMessage(kDenied);
      return 1;
    case kShowManager:
      showManager(lParam == 1);
      return 1;
    case cmd::kBackup:
    case cmd::kSave:
      // With the board in front, saving is the frame's own affair. Otherwise the footprint is
      // saved and the command ends here, even when the save was refused.
      if (!manager->usesOwn) return 0;
      save();
      return 1;
    case cmd::kSaveAs:
      if (!manager->usesOwn) return 0;
      saveAs();
      return 1;
    case cmd::kOpen:
    case cmd::kNew:
    case cmd::kExit:
    case cmd::kCloseAll:
      // LibManClose gives 1 when the manager is gone, which becomes 0 here and lets the command
      // through. When the person stays, 0 becomes 1 and the command is dropped.
      return !LibManClose();  // the frame goes on when the person does
    case kLibraryWindow:
      // While the board is in front, the command still opens or raises the library window in the
      // frame's way. With the footprint in front it is a wish to close.
      if (!manager->usesOwn) return 0;
      closeOnRequest();
      return 1;
    default:
      return 0;
  }
}

}  // namespace

int CreateLibraryManager() {
  // A second call changes nothing and gives the width again.
  if (manager) return kWidth;
  endTool();
  char path[kPathSize];
  // Looked for before anything is made, so that a lacking template leaves no window to clear away.
  if (!SwFindFile(kEnglishTemplate, path)) {
    UMessage("Failed to find library template.");
    return 0;
  }
  manager = std::make_unique<Manager>();
  openWindow();
  // When this fails, the board's database is active again, and window and manager are taken back
  // before 0 is returned.
  if (!emptyScratch(kEnglishTemplate)) {
    platform::destroyWindow(manager->window);
    manager.reset();
    return 0;
  }
  // Fills the list box, so it needs the window with its controls. No library is selected at first,
  // hence no footprints are listed.
  relist({}, "");
  for (const int command : kGreyed) UMenuSetState(command, kMenuGreyed);
  platform::showWindow(manager->window);
  platform::postMessage(manager->window, kPlaceBeside);
  return kWidth;
}

void* LibManWindow() { return manager ? manager->window : nullptr; }
int LibManIsOpen() { return manager != nullptr; }
int LibManUsesOwnDb() { return manager && manager->usesOwn; }

// 1 means closed, also when it was not open. 0 leaves all as it was, because the question comes
// before anything is taken down.
int LibManClose() {
  if (!manager) return 1;
  if (!offerToSave()) return 0;
  const bool viewIsGoing = manager->viewIsGoing;
  // Needs manager and therefore precedes the move below. The board's database must be active
  // before the scratch is closed, or the active one would vanish.
  useDatabase(false);
  // What ends now must not find the manager open.
  const std::unique_ptr<Manager> closing = std::move(manager);
  closing->scratch.close();
  for (const int command : kGreyed) UMenuSetState(command, kMenuEnabled);
  clearProbe();
  UStatusSetPrefix("");
  // A view that is already being destroyed is left alone. Destroying it here calls
  // LibManChildHook, which finds manager empty and does nothing.
  if (WindowId const view = viewIsGoing ? nullptr : windowOfKind(kLibraryWindow))
    platform::destroyWindow(view);
  platform::destroyWindow(closing->window);
  WinRedrawAll();
  return 1;
}

int LibManFrameFilter(void*, int message, intptr_t wParam, intptr_t lParam) {
  if (!manager) return 0;
  if (message == platform::WM_TIMER) return 1;  // the backup would be one of the footprint
  // Posted and not done at once, so the frame first gives the client area its new size. The
  // message itself goes on to the frame.
  if (message == platform::WM_SIZE) platform::postMessage(manager->window, kPlaceBeside);
  if (message != platform::WM_COMMAND) return 0;
  return filterCommand(static_cast<int>(wParam & 0xFFFF), lParam);
}

int LibManChildHook(void* window, int message, intptr_t wParam, intptr_t) {
  const WinBlock* const block = WinBlockOf(window);
  if (!manager || !block) return 0;
  const bool isLibrary = block->record.kind == kLibraryWindow;
  switch (message) {
    case platform::WM_DESTROY:
      // Remembered for LibManClose, which must not destroy the window a second time when this
      // leads to closing.
      if (isLibrary) manager->viewIsGoing = true;
      return 0;
    case platform::WM_CLOSE:
      // closeOnRequest asks and destroys the window itself, so the message is kept from it. When
      // the person stays, nothing has been closed.
      if (isLibrary) closeOnRequest();
      return isLibrary;
    case platform::WM_SIZE:
      if (isLibrary && platform::isMinimised(window)) showManager(false);
      return 0;
    case platform::WM_COMMAND:
      if ((wParam & 0xFFFF) != IDM_ALLOC) return 0;
      [[fallthrough]];
    case platform::WM_PAINT:
      // Only the active window decides, since a board window that is merely repainted behind the
      // library would otherwise switch the database back.
      if (!platform::isMinimised(window) && activeWindow() == window) follow(isLibrary);
      return 0;
    default:
      return 0;
  }
}

int LibManDenyRequest() {
  static bool isTelling = false;
  if (!LibManUsesOwnDb()) return 0;
  // Another request can arrive while the message is still shown. It is denied as well, but without
  // a second message on top.
  if (isTelling) return 1;
  const Meanwhile<bool> telling(isTelling, true);
  UMessage(kDenied);
  return 1;
}
