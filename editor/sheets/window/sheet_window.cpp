// The window of a sheet, from its opening to its end, and the commands that all sheets share.
//
// Any command may close the window: nothing here looks at its records again without asking.
#include <algorithm>
#include <memory>
#include <utility>

#include "editor/base/preferences.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/window/grid.h"
#include "editor/sheets/window/text_window.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/files/board_environment.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/library/library_manager.h"
#include "editor/shell/menus/menus.h"
#include "editor/shell/settings/options.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/message_format.h"

using namespace platform;

namespace {

namespace msg = texts::sheet_window;

// From this class on, closing destroys even a window that is marked to be kept.
constexpr int kExpertClass = 2;

/// Beside the library manager; elsewhere the desktop decides.
Rect firstPlace() {
  if (!LibManIsOpen()) return {};
  const Rect area = clientRect(ClientWindow);
  const int margin = area.height() / 8;
  // In an area of 1200 by 800 with a manager 700 wide, the window starts at 600 and reaches from
  // 100 to 700 in height.
  const int left = std::min(windowRect(LibManWindow()).width(), area.right / 2);
  return {left, margin, area.right, area.bottom - margin};
}

void refuse(WinBlock& block) {
  const int reason = std::exchange(block.record.pendingMessage, 0);
  // The text is made first, because destroying the window frees the block and its title.
  const std::string text = messageText(reason ? reason : msg::kRefused, block.title);
  destroyWindow(block.window);
  UMessage(text.c_str());
}

void paint(WindowId window) {
  const bool browses = LibBrowseWindow() != nullptr;
  const int database = GetActiveDatabase();
  if (browses) LibBrowseUseBoardDb();
  if (EditBuildColumns()) {
    EditGrid& grid = *builtGrid();
    // This finds how many rows are in sight, which fitColumns needs. Wider columns change the
    // horizontal scroll range, so it is measured again after them.
    measure(grid);
    fitColumns(grid, Ui->topRow, Ui->topRow + grid.visibleRows());
    measure(grid);
    invalidate(window);  // the columns may have moved
    const Paint painting(window);
    paintGrid(grid);
  } else if (isWindow(window)) {
    // There is no sheet to show, as when no board is loaded. Painting nothing still validates the
    // window; otherwise Windows would go on sending WM_PAINT.
    const Paint blank(window);
  }
  if (browses) activateIfOpen(database);
}

/// A minimised window hears of no edit: its rows are made anew when it comes back.
void onSize(EditGrid& grid) {
  if (!isMinimised(grid.window)) {
    LibManMakeWay(grid.window);
    measure(grid);
    invalidate(grid.window);
  } else if (grid.built) {
    EditCommand(IDM_DEACTIVATE);
    EditCommand(IDM_DEALLOC);
  }
}

/// The toolbar shows the layer of the current window, and should not change with a sheet.
void takeLayerOfBoard(WinBlock& sheet) {
  const int kind = LibManUsesOwnDb() ? kLibraryWindow : kDesignWindow;
  // Without such a window the sheet keeps the layer it has.
  if (const WinBlock* const view = WinBlockOf(windowOfKind(kind)))
    sheet.record.layer = view->record.layer;
}

void onActivate(WindowId window, bool gains) {
  EditEndDrag(0);
  UMenuInvalidate();
  if (!gains) return void(EditCommand(IDM_DEACTIVATE));
  UEndCommand();
  // Ending a command may have closed this window and freed its block.
  if (!isWindow(window)) return;
  LibManMakeWay(window);
  takeLayerOfBoard(*WinBlockOf(window));
  if (builtGrid()) UMenuRefresh();
}

/// An icon answers no key, so the topmost of the other windows takes over.
void putAway(WindowId window) {
  minimiseWindow(window);
  for (WindowId const other : childrenOf(ClientWindow))
    if (!isMinimised(other)) return activateChildFrame(other);
}

void onDestroy(WindowId window) {
  // Block and grid are freed on return, after the commands below have used them. Locals go in
  // reverse order, so the turn ends before its block is deleted.
  const std::unique_ptr<WinBlock> block(WinBlockOf(window));
  const std::unique_ptr<EditGrid> grid(gridOf(block.get()));
  const TextWindowTurn turn(block.get());
  EditEndDrag(0);
  EditCommand(IDM_DEACTIVATE);
  EditCommand(IDM_DEALLOC);
  UMenuInvalidate();
  // Messages that come after this find no block and go to the default procedure.
  setWindowData(window, 0, nullptr);
}

intptr_t onCommand(const ScopedWindow& turn, WinBlock& block, int command) {
  block.record.inCommand = true;
  if (block.window == activeWindow()) UStatusFollowWindow(block.window);
  const int used = EditCommand(command);
  // The command may have destroyed the window and the block with it, so turn is asked before the
  // block is touched again.
  if (turn) block.record.inCommand = false;
  return used;
}

intptr_t SpreadsheetProc(WindowId window, int message, intptr_t wParam, intptr_t lParam) {
  WinBlock* const block = WinBlockOf(window);
  // So it is during creation, until EditWindowCreate has stored the block, and again after
  // onDestroy.
  if (!block) return defaultProcedure(window, message, wParam, lParam);
  MsgHistoryAdd(window, message, wParam, lParam);
  WinMakeCurrent(window);
  if (const auto answer = onHelpOrMenu(window, message, wParam, lParam)) return *answer;
  if (message == WM_CLOSE) {
    const bool stays = block->keep && prefs.userClass < kExpertClass;
    stays ? putAway(window) : destroyWindow(window);
    LibManComeBack();
    return 1;
  }
  // Handled ahead of the turn below, because onDestroy frees the block.
  if (message == WM_DESTROY) {
    onDestroy(window);
    return defaultProcedure(window, message, wParam, lParam);
  }
  // A key may bring another window to the front, which has to stay the current one.
  const TextWindowTurn turn(Ui == &block->record ? nullptr : block);
  switch (message) {
    case WM_PAINT:
      paint(window);
      return 0;
    case WM_COMMAND:
      return onCommand(TextWindowTurn(block), *block, static_cast<int>(wParam & 0xFFFF));
    case WM_SIZE:
    case WM_FONTCHANGE:
      // Size and activation both go on to the default procedure, which an MDI child relies on for
      // them.
      onSize(*gridOf(block));
      break;
    case WM_MDIACTIVATE:
      // lParam is the window being activated; the one that loses gets this message too.
      onActivate(window, WindowId(lParam) == window);
      break;
    default:
      if (onSheetInput(message, wParam, lParam)) return 1;
  }
  return defaultProcedure(window, message, wParam, lParam);
}

int print() {
  if (Ui->selectedCount > 0)
    EditPrintView();
  else
    UMessage(LangStr(msg::kNothingToPrint));
  uiReset();
  return 1;
}

int commandOfBuiltSheet(EditGrid& grid, int command) {
  switch (command) {
    case IDM_START_DRAG:
    case IDM_MOUSE_DRAG:
      dragCommand(command);
      return 1;
    case IDM_END_DRAG:
    case IDM_SELECT:
    case IDM_EXTEND:
      // IDM_EXTEND clicks without the clearing in dragCommand, so it changes the selection instead
      // of replacing it.
      command == IDM_EXTEND ? EditClick(grid.mouse) : void(dragCommand(command));
      UiRouteCommand(IDM_PROBE_REQUEST);
      return 1;
    case IDM_LET_GO:
      // During a drag this only abandons the drag; selection and edits go when it comes without
      // one.
      if (isDragging()) return EditEndDrag(0), 1;
      EditDeselectAll();
      discardEdits();
      return 1;
    case cmd::kPrintKey:
      return print();
    case cmd::kSelectNone:
      EditDeselectAll();
      return 1;
    default:
      return UiRouteCommand(command);
  }
}

}  // namespace

int EditWindowCreate(WinBlock* block, int minimised) {
  auto* const grid = new EditGrid;
  // onDestroy deletes both the grid and the block.
  block->sheet = grid;
  if (Ui) block->record.probed = Ui->probed;
  grid->window = block->window = createChildFrame(ClientWindow,
                                                  {.className = "ZibEdit",
                                                   .title = block->title,
                                                   .place = firstPlace(),
                                                   .style = kHorizontalScroll | kVerticalScroll,
                                                   .procedure = SpreadsheetProc,
                                                   .icon = "E_ZIBEDIT"},
                                                  minimised);
  if (!block->window) ComErrInt(34342, 0);
  setWindowData(block->window, 0, block);
  // Its rows wait until it is restored, since EditBuildColumns does nothing for a minimised
  // window.
  if (minimised) return 1;
  takeLayerOfBoard(*block);
  activateChildFrame(block->window);
  LibManMakeWay(block->window);  // it was in front before it could hear of it
  WinMakeCurrent(block->window);
  // Posted rather than called: a refused build destroys the window and frees the block, which must
  // not happen while the creation is still running.
  postMessage(block->window, WM_COMMAND, IDM_ALLOC);
  return 1;
}

int EditBuildColumns() {
  EditGrid* const grid = Ui ? gridOf(Ui->block) : nullptr;
  if (!grid || !boardHeader().loaded || isMinimised(grid->window)) return 0;
  // Each paint comes through here, so rows that are still current cost no more than this check.
  if (grid->built && !isOutOfDate(*grid)) return 1;
  WinBlock& block = *Ui->block;
  // Routed straight on, since EditCommand would answer IDM_ALLOC by calling this function again.
  // After a refusal the grid and the block are gone.
  if (!UiRouteCommand(IDM_ALLOC)) return refuse(block), 0;
  invalidate(grid->window);
  UMenuInvalidate();
  if (grid->window == activeWindow()) UMenuRefresh();
  return builtGrid() != nullptr;
}

int EditCommand(int command) {
  EditGrid* const grid = Ui ? gridOf(Ui->block) : nullptr;
  if (!grid || postPan(grid->window, command)) return 1;
  UserActive = 1;
  if (RecorderActive) RecorderMenu(command);
  switch (command) {
    case IDM_MOUSE_MOVE:
      USetCursor(kCursorArrow);
      return 1;
    case IDM_INIT:
      UStatusPrompt(msg::kPrompt);
      UiRouteCommand(command);
      return 1;
    case IDM_ALLOC:
      return EditBuildColumns();
    case IDM_DEALLOC:
      // The sheet's own handler gets the command before EditSheetFree runs.
      UiRouteCommand(command);
      EditSheetFree();
      return 1;
    case IDM_ALIVE:
      for (int i = 0; i < 2; ++i) flashWindow(grid->window);
      return 1;
    case IDM_IDLE:
      if (!Mode.busy) ComErrInt(34525, 0);
      Mode.busy();
      return 1;
    default:
      // The cases above also work before the sheet is built. Until then other commands count as
      // used, so a key for one does not beep.
      return grid->built ? commandOfBuiltSheet(*grid, command) : 1;
  }
}
