// Choosing a footprint from the board or from the libraries, with its picture.
//
// The board is the active database whenever a message has been handled, so that windows below can
// be painted and a fault saves the person's work.
#include <algorithm>
#include <memory>

#include "messages/library.h"
#include "platform/dialogs.h"
#include "zibdb.h"
#include "zibdb/bound_libraries.h"
#include "zibdb/busy_cursor.h"
#include "zibdb/database_visit.h"
#include "zibdb/footprint_list.h"
#include "zibdb/footprint_preview.h"
#include "zibdb/tools/libraries/library_state.h"

using platform::WindowId;

namespace {

using namespace texts::library_browser;

constexpr size_t kMostLibraries = 100;  ///< with the board
constexpr int kNoLibrary = -1;
constexpr int kBoardItself = 0;  ///< among the libraries

constexpr int kHelpTopic = 62204;

enum ControlId {
  kOk = 1,
  kCancel = 2,
  kLibraries = 1000,
  kFootprints = 1001,
  kAdd = 1002,
  kRemove = 1003,
  kPicture = 1015,
  kHelp = 3001,
};

struct Browser {
  WindowId window = nullptr;
  FootprintCallback chosen = nullptr;
  int board = 0;                       ///< the database
  std::vector<std::string> libraries;  ///< paths, the first stands for the board
  int current = kNoLibrary;            ///< whose footprint is shown
  std::string footprint;               ///< the name of it
  FootprintPreview preview;
};
std::unique_ptr<Browser> browser;

platform::DialogSpec layout(const char* title) {
  using enum platform::ControlKind;
  constexpr unsigned kStop = platform::kTabStop;
  return {
      .title = title,
      .place = {0, 0, 345, 215},
      .font = platform::DialogFont::Small,
      .centred = true,
      .controls = {
          {Button, platform::kGroupFrame, {5, 5, 180, 75}, -1, LangStr(kLibrariesGroup)},
          {ListBox, platform::kExtendedSelection | kStop, {10, 20, 135, 70}, kLibraries},
          {Button, platform::kPushButton | kStop, {140, 20, 175, 35}, kAdd, LangStr(kAddButton)},
          {Button,
           platform::kPushButton | kStop,
           {140, 55, 175, 71},
           kRemove,
           LangStr(kRemoveButton)},
          {Button, platform::kGroupFrame, {5, 80, 180, 210}, -1, LangStr(kFootprintsGroup)},
          {ComboBox, platform::kSimpleCombo | kStop, {10, 95, 175, 210}, kFootprints},
          {Canvas, 0, {185, 10, 340, 165}, kPicture},
          {Button, platform::kDefaultButton | kStop, {185, 170, 230, 205}, kOk, LangStr(kOkButton)},
          {Button,
           platform::kPushButton | kStop,
           {240, 170, 285, 205},
           kHelp,
           LangStr(kHelpButton)},
          {Button,
           platform::kPushButton | kStop,
           {295, 170, 340, 205},
           kCancel,
           LangStr(kCancelButton)},
      }};
}

// ---------------------------------------------------------------- the two lists

void listLibraries() {
  browser->libraries = {"Local"};
  for (const std::string& path : boundLibraries())
    if (browser->libraries.size() < kMostLibraries) browser->libraries.push_back(path);
  platform::clearEntries(browser->window, kLibraries);
  for (const std::string& path : browser->libraries)
    platform::addEntry(browser->window, kLibraries, libraryTitle(path));
}

void addFootprintsOf(int library, std::vector<ListedFootprint>& found) {
  const DatabaseVisit visit;
  if (library == kBoardItself) {
    addFootprints(library, found);
  } else if (DbLoadNew(browser->libraries[library].c_str())) {
    addFootprints(library, found);
    DeleteActiveDatabase();
  }
}

/// All footprints of the selected libraries, by name.
void listFootprints() {
  const BusyCursor busy;
  std::vector<ListedFootprint> found;
  for (size_t library = 0; library < browser->libraries.size(); ++library)
    if (platform::isEntrySelected(browser->window, kLibraries, static_cast<int>(library)))
      addFootprintsOf(static_cast<int>(library), found);
  sortByName(found);
  platform::clearEntries(browser->window, kFootprints);
  for (const ListedFootprint& footprint : found)
    platform::addEntry(browser->window, kFootprints, footprint.name, footprint.library);
}

// ---------------------------------------------------------------- the footprint that is shown

void showNothing() {
  browser->current = kNoLibrary;
  browser->preview.close();
  browser->preview.draw(platform::controlWindow(browser->window, kPicture));
}

void choose(int entry) {
  const WindowId window = browser->window;
  const int library = static_cast<int>(platform::entryData(window, kFootprints, entry));
  const std::string name = platform::entryText(window, kFootprints, entry);
  platform::selectEntry(window, kFootprints, entry);
  platform::selectEntry(window, kLibraries, library);
  const bool loaded =
      library == kBoardItself
          ? browser->preview.copyFrom(browser->board, name.c_str())
          : browser->preview.loadFrom(browser->libraries[library].c_str(), name.c_str());
  if (!loaded) {
    showNothing();
    UMessage(LangStr(kNotLoaded));
    return;
  }
  browser->current = library;
  browser->preview.draw(platform::controlWindow(window, kPicture));
}

/// What a person types counts once it is the name of a footprint.
void typed() {
  const std::string text = platform::controlText(browser->window, kFootprints);
  const int entry = platform::findEntry(browser->window, kFootprints, text, true);
  entry < 0 ? showNothing() : choose(entry);
}

// ---------------------------------------------------------------- binding libraries

/// The numbers of the libraries have changed: the shown one is found again by its path.
void relist(const std::vector<std::string>& selected) {
  const std::string shown =
      browser->current == kNoLibrary ? "" : browser->libraries[browser->current];
  listLibraries();
  const std::vector<std::string>& libraries = browser->libraries;
  for (size_t i = 0; i < libraries.size(); ++i)
    if (std::find(selected.begin(), selected.end(), libraries[i]) != selected.end())
      platform::setEntrySelected(browser->window, kLibraries, static_cast<int>(i), true);
  listFootprints();
  const auto found = std::find(libraries.begin(), libraries.end(), shown);
  if (found == libraries.end()) {
    showNothing();
  } else {
    browser->current = static_cast<int>(found - libraries.begin());
  }
  browser->chosen(0, 0, 0);
}

void addLibraries() {
  std::vector<std::string> added = askForLibraries(browser->libraries);
  const size_t room = kMostLibraries - browser->libraries.size();
  if (added.size() > room) {
    UMessage(LangStr(kNoMoreLibraries));
    added.resize(room);
  }
  if (added.empty()) return;
  const BusyCursor busy;
  bindLibraries(added, {browser->libraries.begin() + 1, browser->libraries.end()});
  relist(added);
}

void removeLibraries() {
  std::vector<std::string> selected;
  for (size_t i = 1; i < browser->libraries.size(); ++i)
    if (platform::isEntrySelected(browser->window, kLibraries, static_cast<int>(i)))
      selected.push_back(browser->libraries[i]);
  if (selected.empty()) return UMessage(LangStr(kChooseLibrary));
  std::string question = LangStr(kAskRemove);
  for (const std::string& path : selected) question += path + "\n";
  if (!UAskYesNo(question.c_str())) return;
  unbindLibraries(selected);
  relist({});
}

// ---------------------------------------------------------------- the dialog

void begin(WindowId window) {
  browser->window = library.dialog = window;
  char path[kPathSize];
  if (!SwFindFile("template.imp", path)) return UMessage(LangStr(kNoTemplate));
  listLibraries();
  platform::selectEntry(window, kLibraries, kBoardItself);
  listFootprints();
  const std::string& wanted = browser->footprint;
  const int entry = wanted.empty() ? -1 : platform::findEntry(window, kFootprints, wanted);
  entry < 0 ? showNothing() : choose(entry);
}

/// The callback sees the board, and may keep the browser open.
void confirm() {
  if (browser->current == kNoLibrary) return UMessage(LangStr(kNoneSelected));
  const int fromBoard = browser->current == kBoardItself;
  const bool taken = browser->chosen(browser->preview.database(), fromBoard, 1);
  taken ? platform::endDialog(browser->window, kOk) : platform::setFocus(browser->window);
}

void command(int id, platform::Notice notice) {
  switch (id) {
    case kLibraries:
      if (notice == platform::kChosen) listFootprints();
      break;
    case kFootprints:
      if (notice == platform::kChosen)
        choose(platform::selectedEntry(browser->window, kFootprints));
      if (notice == platform::kEdited) typed();
      break;
    case kAdd:
      addLibraries();
      break;
    case kRemove:
      removeLibraries();
      break;
    case kHelp:
      UHelpContext(kHelpTopic);
      break;
    case kOk:
      confirm();
      break;
    case kCancel:
      platform::endDialog(browser->window, kCancel);
      break;
  }
}

intptr_t procedure(WindowId window, int message, intptr_t wParam, intptr_t) {
  if (message == platform::WM_INITDIALOG) begin(window);
  if (message == platform::WM_COMMAND)
    command(platform::controlOf(wParam), platform::noticeOf(wParam));
  if (message == platform::WM_CLOSE) platform::endDialog(window, kCancel);
  LibBrowseUseBoardDb();  // the callback may have gone to the preview
  return 0;
}

}  // namespace

int RunLibraryBrowser(const char* footprint, const char* title, FootprintCallback chosen) {
  if (browser) ComErrVoid(34101);
  const DatabaseVisit visit;  // a fault finds the board, whatever the callback has done
  browser = std::make_unique<Browser>();
  browser->board = GetActiveDatabase();
  browser->chosen = chosen;
  browser->footprint = footprint;
  void* const outer = library.dialog;
  const intptr_t result =
      platform::runDialog(outer ? outer : library.ownerWindow, layout(title), procedure);
  library.dialog = outer;
  LibBrowseUseBoardDb();
  browser.reset();
  return result == kOk;
}

void* LibBrowseWindow() { return browser ? browser->window : nullptr; }

void LibBrowseUseBoardDb() {
  if (browser) SetActiveDatabase(browser->board);
}

void LibBrowseUsePreviewDb() {
  if (browser && browser->preview.database()) SetActiveDatabase(browser->preview.database());
}

int LibLoadTemplate(const char* name) { return browser && browser->preview.loadTemplate(name); }
