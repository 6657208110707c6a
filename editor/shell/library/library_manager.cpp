/*
 * Runs the window of the library manager and decides whether the editor works on the footprint in
 * the manager's own database or on the board. The global `manager` exists exactly while the window
 * is open, so the entry points called from outside test it first. Hooks on the frame and on its
 * child windows see messages early: they redirect or refuse commands, and switch the database
 * through follow when another window becomes the one worked on. LibManClose is the single way out
 * once the manager is running; it offers to save, gives the board back and can be stopped by the
 * person.
 */
#include "editor/shell/library/library_manager.h"

#include <algorithm>
#include <utility>

#include "editor/sheets/query/query.h"
#include "editor/shell/commands.h"
#include "editor/shell/files/board_commands.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/library/library_manager_parts.h"
#include "editor/shell/menus/menu_table.h"
#include "editor/shell/scopes.h"
#include "messages/footprints.h"
#include "platform/desktop.h"
#include "platform/dialogs.h"
#include "zibdb.h"

using namespace library_manager;
using platform::WindowId;

namespace {

using namespace texts::library_manager;

/// Messages, sent once the frame has its layout.
constexpr int kPlaceBeside = platform::WM_USER, kOfferRescued = platform::WM_USER + 1;

int widthOfManager() { return platform::scaledToDesktop(36 * 8); }  ///< 36 letters

/// Its controls for a client area of that size, in pixels.
std::vector<platform::Control> layout(int width, int height) {
  using enum platform::ControlKind;
  constexpr unsigned kStop = platform::kTabStop, kPush = platform::kPushButton | kStop;
  const int gap = platform::scaledToDesktop(8), caption = platform::scaledToDesktop(20),
            between = platform::scaledToDesktop(6), buttonHeight = platform::scaledToDesktop(26),
            row = buttonHeight + between;
  const int left = 2 * gap, right = width - 2 * gap, middle = width / 2;
  // The rows are measured from the bottom up and the lists take what is left. Unscaled, a row is
  // 26 + 6 = 32: at a height of 600 the parting is at 240, the row with Add at 200, and the three
  // footprint rows start at 496, 528 and 560.
  const int parting = height * 2 / 5;  // libraries above, footprints below
  const int addRow = parting - gap - row;
  const int lastRow = height - gap - row, saveRow = lastRow - row, newRow = saveRow - row;
  const auto button = [&](int id, int from, int to, int top, const char* text) {
    return platform::Control{Button, kPush, {from, top, to, top + buttonHeight}, id, text};
  };
  return {
      {Button,
       platform::kGroupFrame,
       {gap, gap, width - gap, parting},
       kLibrariesFrame,
       LangStr(kLibrariesGroup)},
      {ListBox,
       platform::kExtendedSelection | kStop,
       {left, gap + caption, right, addRow - gap},
       kLibraries,
       ""},
      button(kAdd, left, middle - between / 2, addRow, LangStr(kAddButton)),
      button(kRemove, middle + between / 2, right, addRow, LangStr(kRemoveButton)),
      {Button,
       platform::kGroupFrame,
       {gap, parting + gap, width - gap, height - gap},
       kFootprintsFrame,
       LangStr(kFootprintsGroup)},
      {ComboBox,
       platform::kSimpleCombo | kStop,
       {left, parting + gap + caption, right, newRow - gap},
       kFootprints,
       ""},
      button(kCreate, left, right, newRow, LangStr(kCreateButton)),
      button(kSave, left, middle - between / 2, saveRow, LangStr(kSaveButton)),
      button(kSaveAs, middle + between / 2, right, saveRow, LangStr(kSaveAsButton)),
      button(kDelete, left, right, lastRow, LangStr(kDeleteButton)),
  };
}

void onControl(int id, platform::Notice notice) {
  // In this mode a control is asked about and not used, so nothing below may run.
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
  const platform::Rect client = platform::clientRect(ClientWindow);
  const platform::Point corner = platform::toScreen(ClientWindow, {0, 0});
  // In screen coordinates, as the manager is a popup; the library window in placeBeside is a child
  // and is placed in those of the client area.
  return {corner.x, corner.y, corner.x + widthOfManager(), corner.y + client.bottom};
}

/// The manager and the library window share that area.
void placeBeside() {
  platform::moveWindow(manager->window, managerPlace());
  WindowId const view = windowOfKind(kLibraryWindow);
  if (!view || platform::isMinimised(view) || platform::isMaximised(view)) return;
  const platform::Rect client = platform::clientRect(ClientWindow);
  platform::moveWindow(view, {widthOfManager(), 0, client.right, client.bottom});
}

void closeOnRequest() {
  if (!UAskOkCancel(LangStr(kReallyClose)) || !LibManClose()) return;
  postToFrame(kDesignWindow);
}

intptr_t LibraryManagerProc(WindowId window, int message, intptr_t wParam, intptr_t lParam) {
  // While createPopup runs manager->window is not set yet, and during LibManClose `manager` is
  // already empty. Messages sent at those times must not reach the handlers below.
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
    case platform::WM_FONTCHANGE:
      placeBeside();
      return 0;
    case kOfferRescued:
      offerRescued();
      return 0;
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
  manager->window = platform::createPopup(ApplicWindow, {.className = "VANTRY_LIBMAN",
                                                         .title = LangStr(kTitle),
                                                         .place = managerPlace(),
                                                         .background = platform::dialogColour(),
                                                         .procedure = LibraryManagerProc});
  // The first WM_SIZE may have come before manager->window was set and so have gone to the default
  // procedure. The controls therefore get their places here.
  const platform::Rect all = platform::clientRect(manager->window);
  for (const platform::Control& control : layout(all.right, all.bottom))
    platform::addControl(manager->window, control);
}

void showManager(bool shown) {
  if (platform::isVisible(manager->window) != shown) platform::showWindow(manager->window, shown);
}

/// The person works on the footprint, or on the board.
void follow(bool footprint) {
  showManager(footprint);
  // Without this return the redraw below would cause a WM_PAINT, whose hook calls follow again,
  // and so on without end.
  if (manager->usesOwn == footprint) return;
  useDatabase(footprint);
  forgetProbed();
  WinRedrawAll();
}

// 1 means that the command is dealt with and the frame must leave it alone; 0 lets the frame carry
// it out.
int filterCommand(int command, intptr_t lParam) {
  switch (command) {
    case cmd::kRetiredFileCommand:
    case cmd::kNetlistArrived:
      UMessage(LangStr(kDenied));
      return 1;
    case cmd::kShowLibraryManager:
      showManager(lParam == 1);
      return 1;
    case cmd::kBackup:
    case cmd::kSave:
      if (!manager->usesOwn) return 0;
      save();
      return 1;
    case cmd::kSaveAs:
      if (!manager->usesOwn) return 0;
      saveAs();
      return 1;
    case cmd::kOpen:
    case cmd::kNew:
      // If the person stays with the manager the command is swallowed. Otherwise the frame opens
      // the file with the board's database back in use.
      if (!LibManClose()) return 1;
      postToFrame(kDesignWindow);  // all others are minimised, and the person may choose no file
      return 0;
    case cmd::kExit:
    case cmd::kCloseAll:
      return !LibManClose();  // the frame goes on when the person does
    case kLibraryWindow:
      if (!manager->usesOwn) return 0;
      closeOnRequest();
      return 1;
    default:
      // What the menus show greyed has its keys all the same.
      if (!isForBoardsOnly(command)) return 0;
      UBeep();
      return 1;
  }
}

}  // namespace

// Gives the width that the manager takes up, or 0 when it could not be opened. A second call while
// it is open changes nothing.
int CreateLibraryManager() {
  if (manager) return widthOfManager();
  endTool();
  char path[kPathSize];
  // Tested before a board or window is made, so a missing template leaves the editor as it was.
  // The path itself is not used.
  if (!SwFindFile(kEnglishTemplate, path)) {
    UMessage(LangStr(kNoTemplate));
    return 0;
  }
  if (!isBoardLoaded()) NewUntitledBoard();  // the manager needs a board to give back
  manager = std::make_unique<Manager>();
  openWindow();
  // The window exists by now, so a failure has to take it down again before the manager that holds
  // its handle goes.
  if (!emptyScratch(kEnglishTemplate)) {
    platform::destroyWindow(manager->window);
    manager.reset();
    return 0;
  }
  relist({}, "");
  platform::showWindow(manager->window);
  for (const int message : {kPlaceBeside, kOfferRescued})
    platform::postMessage(manager->window, message);
  return widthOfManager();
}

void* LibManWindow() { return manager ? manager->window : nullptr; }
int LibManIsOpen() { return manager != nullptr; }
int LibManUsesOwnDb() { return manager && manager->usesOwn; }

// 1 when the manager is closed or was not open, 0 when the person chose to stay. Callers must go
// on only after 1.
int LibManClose() {
  if (!manager) return 1;
  const bool wasOnFootprint = manager->usesOwn;
  // On a refusal the database in use before the question is made current again.
  if (!offerToSave()) return useDatabase(wasOnFootprint), 0;
  dropCopy();
  const bool viewIsGoing = manager->viewIsGoing;
  // The board comes back before the scratch database is closed, so the editor is not left working
  // on one that is gone.
  useDatabase(false);
  // What ends now must not find the manager open.
  const std::unique_ptr<Manager> closing = std::move(manager);
  closing->scratch.close();
  forgetProbed();
  // When the library window is itself being destroyed, the child hook has set viewIsGoing, and it
  // must not be destroyed a second time from here.
  if (WindowId const view = viewIsGoing ? nullptr : windowOfKind(kLibraryWindow))
    platform::destroyWindow(view);
  platform::destroyWindow(closing->window);
  WinRedrawAll();
  return 1;
}

void LibManMoveBeside(void* window) {
  if (!manager || !platform::isVisible(manager->window) || platform::isMinimised(window) ||
      platform::isMaximised(window))
    return;
  platform::Rect place = platform::windowRect(window);
  const platform::Point corner = platform::fromScreen(ClientWindow, {place.left, place.top});
  const int right = platform::clientRect(ClientWindow).right;
  // Nothing moves if the window already starts right of the manager or the area is not more than
  // twice as wide. With a manager of 288 and an area of 1000, a window at x = 50 that is 600 wide
  // goes to 338 and ends at 938; one 800 wide would end at 1138 and is cut to 1000.
  if (corner.x >= widthOfManager() || right <= 2 * widthOfManager()) return;
  const int left = widthOfManager() + corner.x;
  platform::moveWindow(
      window, {left, corner.y, std::min(left + place.width(), right), corner.y + place.height()});
}

int LibManFrameFilter(void*, int message, intptr_t wParam, intptr_t lParam) {
  if (!manager) return 0;
  // Posted and not called, so the windows are placed after the frame has dealt with its new size.
  if (message == platform::WM_SIZE) platform::postMessage(manager->window, kPlaceBeside);
  if (message != platform::WM_COMMAND) return 0;
  return filterCommand(static_cast<int>(wParam & 0xFFFF), lParam);
}

// Only WM_CLOSE of the library window gives 1, which keeps it from closing on its own:
// closeOnRequest asks first and closes both windows together. `viewIsGoing` covers the case that
// it is destroyed some other way.
int LibManChildHook(void* window, int message, intptr_t wParam, intptr_t) {
  const WinBlock* const block = WinBlockOf(window);
  if (!manager || !block) return 0;
  const bool isLibrary = block->record.kind == kLibraryWindow;
  switch (message) {
    case platform::WM_DESTROY:
      if (isLibrary) manager->viewIsGoing = true;
      return 0;
    case platform::WM_CLOSE:
      if (isLibrary) closeOnRequest();
      return isLibrary;
    case platform::WM_SIZE:
      if (isLibrary && platform::isMinimised(window)) showManager(false);
      return 0;
    case platform::WM_COMMAND:
      if ((wParam & 0xFFFF) != IDM_ALLOC) return 0;
      [[fallthrough]];
    case platform::WM_PAINT:
      // Only the active window decides which database is in use; the others are painted too and
      // would switch it back and forth.
      if (platform::isMinimised(window) || activeWindow() != window) return 0;
      manager->isAside = false;
      follow(isLibrary);
      return 0;
    default:
      return 0;
  }
}

void LibManMakeWay(void* sheet) {
  if (!manager || platform::isMinimised(sheet) || activeWindow() != sheet) return;
  const bool isOfBoard = isForBoardsOnly(WinBlockOf(sheet)->record.kind);
  // A sheet for boards matters only while the footprint's database is in use, any other only while
  // the library window has been put aside. Otherwise the right database is there already.
  if (isOfBoard ? !manager->usesOwn : !manager->isAside) return;
  manager->isAside = isOfBoard;
  void* const view = windowOfKind(kLibraryWindow);
  isOfBoard ? platform::minimiseWindow(view) : platform::restoreWindow(view);
  // Minimising or restoring the library window can move the activation, so the sheet gets it back
  // before the database follows.
  platform::activateChildFrame(sheet);
  follow(!isOfBoard);
}

void LibManComeBack() {
  // Putting the window aside has switched to the board, so filterCommand lets this command through
  // to the frame; with the footprint in use it would ask to close the manager.
  if (manager && manager->isAside) postToFrame(kLibraryWindow);
}

int LibManDenyRequest() {
  static bool isTelling = false;
  if (!LibManUsesOwnDb()) return 0;
  // Further requests can arrive while the message is on the screen. They are denied as well, but
  // without a second box on top of the first.
  if (isTelling) return 1;
  const Meanwhile<bool> telling(isTelling, true);
  UMessage(LangStr(kDenied));
  return 1;
}
