// Mouse and keys in a sheet. Every press of the left button or the space bar begins a drag; its end
// tells whether it was a click or marks a block.
#include <algorithm>
#include <utility>

#include "editor/sheets/sheets.h"
#include "editor/sheets/window/grid.h"
#include "editor/sheets/window/text_window.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/menus/menus.h"
#include "messages/sheets.h"
#include "platform/keys.h"
#include "platform/pointer.h"
#include "zibdb.h"

using namespace platform;

namespace {

namespace msg = texts::sheets;

/// There is one at most: it holds the mouse.
struct Drag {
  // Non-null is what isDragging goes by. EditEndDrag clears only this one and still reads the
  // other fields afterwards.
  WindowId window = nullptr;
  bool bySpace = false;
  bool moved = false;
  uint32_t since = 0;
  bool inHeadings = false;  ///< where it began
  // Filled in by IDM_START_DRAG. The row is an index in the sheet, so scrolling during the drag
  // does not shift it.
  int row = 0, column = 0;
} drag;

bool extends() { return isKeyDown(VK_SHIFT) || isKeyDown(VK_CONTROL); }

bool pointsAtHeadings(const EditGrid& grid) {
  return grid.mouse.y / grid.rowHeight < grid.headerRows();
}

/// Over the headings it is the first one in sight.
int rowUnderPointer(const EditGrid& grid) { return std::max(grid.rowAt(grid.mouse.y), Ui->topRow); }

void beginDrag(bool bySpace) {
  EditEndDrag(0);
  const EditGrid* const grid = builtGrid();
  if (!grid) return;
  // This has to be set before IDM_START_DRAG runs: dragCommand writes the first row and column
  // into it, and a later assignment would zero them.
  drag = {.window = grid->window,
          .bySpace = bySpace,
          .since = messageTime(),
          .inHeadings = pointsAtHeadings(*grid)};
  grabMouse(drag.window);
  hidePointer(true);
  EditCommand(IDM_START_DRAG);
}

/// Beyond the rows in sight the sheet scrolls, and the band's first corner with it.
void stretchBand(EditGrid& grid) {
  Rect& band = *grid.band;
  const int line = grid.mouse.y / grid.rowHeight;
  // Scrolling up moves the rows down a line on screen and the corner follows, but not past the
  // window's last line; scrolling down is the reverse and stops under the headings. With 20 lines
  // of 16 pixels and 3 header rows those limits are 320 and 48.
  if (line < grid.headerRows() && !drag.inHeadings && EditVScroll(kLineUp, 0))
    band.top = std::min(band.top + grid.rowHeight, grid.visibleLines * grid.rowHeight);
  if (line > grid.visibleLines - 2 && EditVScroll(kLineDown, 0))
    band.top = std::max(band.top - grid.rowHeight, grid.headerRows() * grid.rowHeight);
  band.right = grid.mouse.x;
  band.bottom = grid.mouse.y;
}

/// Row titles and what lies beside the table stand for all columns up to that side.
void selectDragged(const EditGrid& grid) {
  const int row = rowUnderPointer(grid);
  const int last = grid.columnCount() - 1;
  const int column =
      grid.mouse.x >= grid.edge(last) ? last : std::max(grid.columnAt(grid.mouse.x), 0);
  const int left = std::min(drag.column, column), right = std::max(drag.column, column);
  // Column 0 holds the titles, so the block starts at 1. From column 3 to the titles gives 1 to 3;
  // when both ends are 0, right is 0 and the block takes whole rows, 1 to last.
  EditSelectBlock(std::min(drag.row, row), std::max(left, 1), std::max(drag.row, row),
                  right ? right : last);
}

void onMove(EditGrid& grid, Point at) {
  UserActive = 1;
  // The place is stored before any command runs, as the commands read it from the grid. Windows
  // also sends this message without motion, and that must not count as a move.
  const bool moves = std::exchange(grid.mouse, at) != at;
  if (!boardHeader().loaded) return void(USetCursor(kCursorCross));
  UStatusFollowWindow(grid.window);
  if (isDragging()) drag.moved |= moves;
  EditCommand(isDragging() ? IDM_MOUSE_DRAG : IDM_MOUSE_MOVE);
}

void onOtherButton(WindowId window, int message) {
  const bool twice = message == WM_RBUTTONDBLCLK || message == WM_MBUTTONDBLCLK;
  const bool letsGo = isLetGoButton(message);
  if (twice && !letsGo) return;
  setFocus(window);
  // Read before EditEndDrag clears it: a press during a drag only abandons the drag.
  const bool dragged = isDragging();
  EditEndDrag(0);
  if (twice && extends())
    UStatusBeep(LangStr(msg::kNoSecondButtonWithKey));
  else if (twice)
    EditCommand(cmd::kSelectRelatedRows);
  else if (dragged)
    return;
  else if (letsGo)
    EditCommand(IDM_LET_GO);
  else if (isKeyDown(VK_SHIFT))
    EditCommand(cmd::kProperties);
  else
    EditCommand(IDM_CONTEXT_MENU);
}

bool scrollByKey(int key) {
  // With Shift or Control the page keys go sideways. A scrolling key gives true even when nothing
  // could move, so it is not looked up as a command.
  const auto page = extends() ? EditHScroll : EditVScroll;
  switch (key) {
    case VK_PRIOR:
      return page(kPageUp, 0), true;
    case VK_NEXT:
      return page(kPageDown, 0), true;
    case VK_HOME:
      return EditScrollToRow(0), true;
    case VK_END:
      return EditScrollToRow(rowCount()), true;
    case VK_LEFT:
      return EditHScroll(kLineUp, 0), true;
    case VK_RIGHT:
      return EditHScroll(kLineDown, 0), true;
    case VK_UP:
      return EditVScroll(kLineUp, 0), true;
    case VK_DOWN:
      return EditVScroll(kLineDown, 0), true;
    default:
      return false;
  }
}

bool EditKeyDown(WindowId window, int key, uint32_t keyData) {
  if (key == VK_SPACE) {
    if (extends()) return EditCommand(IDM_EXTEND);
    if (keyData & kKeyWithAlt) return false;
    // A held key repeats its message; without this test each repeat would start the drag afresh.
    if (!isDragging() || !drag.bySpace) beginDrag(true);
    return true;
  }
  // The plus key of the number pad acts on its release, in onSheetInput.
  if (key == VK_ADD || scrollByKey(key)) return true;
  const int command = UKeyToCommand(key, keyData);
  if (command == 0) return false;
  if (command == IDM_NULL || frameTakes(command)) return true;
  // Sent through the window procedure, so that it takes the same way as other WM_COMMAND messages;
  // an answer of 0 means that nothing used it.
  if (!sendMessage(window, WM_COMMAND, command)) beepUnusedKey();
  return true;
}

}  // namespace

bool isDragging() { return drag.window != nullptr; }

int dragCommand(int command) {
  EditGrid* const grid = Ui ? gridOf(Ui->block) : nullptr;
  if (!grid || (!grid->band && command != IDM_START_DRAG)) return 0;
  invalidate(grid->window);
  if (!grid->built) return grid->band.reset(), 1;
  const Point at = grid->mouse;
  if (command == IDM_START_DRAG) {
    grid->band = Rect{at.x, at.y, at.x, at.y};
    drag.row = rowUnderPointer(*grid);
    drag.column = std::max(grid->columnAt(at.x), 0);
  } else if (command == IDM_MOUSE_DRAG) {
    stretchBand(*grid);
  } else {
    grid->band.reset();
    if (command == IDM_LET_GO) return 1;
    // The corner goes from all to nothing, so it has to see what is selected.
    if (command != IDM_SELECT || !isInCorner(*grid, at)) EditDeselectAll();
    command == IDM_SELECT ? EditClick(at) : selectDragged(*grid);
  }
  return 1;
}

void EditEndDrag(int release) {
  if (!isDragging()) return;
  // Releasing the mouse makes Windows send WM_CAPTURECHANGED, which calls this function again;
  // with the window already taken out, that call returns at once.
  const TextWindowTurn turn(WinBlockOf(std::exchange(drag.window, nullptr)));
  releaseMouse();
  hidePointer(false);
  if (!release) return void(dragCommand(IDM_LET_GO));
  // The unsigned subtraction stays right when the clock wraps. With a double-click time of 500 a
  // press shorter than 250 is a click, however far it moved.
  const bool lasted = messageTime() - drag.since >= static_cast<uint32_t>(doubleClickTime() / 2);
  const EditGrid* const grid = builtGrid();
  const bool isOnHeadings = grid && drag.inHeadings && pointsAtHeadings(*grid);
  EditCommand(drag.moved && lasted && !isOnHeadings ? IDM_END_DRAG : IDM_SELECT);
}

bool onSheetInput(int message, intptr_t wParam, intptr_t lParam) {
  EditGrid& grid = *gridOf(Ui->block);
  const int code = static_cast<int>(wParam);
  switch (message) {
    case WM_MOUSEMOVE:
      onMove(grid, unpackedPoint(lParam));
      return false;
    case WM_LBUTTONDOWN:
      grid.mouse = unpackedPoint(lParam);
      extends() ? void(EditCommand(IDM_EXTEND)) : beginDrag(false);
      return false;
    case WM_LBUTTONUP:
    case WM_CAPTURECHANGED:
      EditEndDrag(message == WM_LBUTTONUP);
      return true;
    case WM_LBUTTONDBLCLK:
      EditEndDrag(0);
      extends() ? UStatusBeep(LangStr(msg::kNoDoubleClickWithKey)) : void(EditCommand(IDM_DEFAULT));
      return true;
    case WM_RBUTTONDOWN:
    case WM_MBUTTONDOWN:
    case WM_RBUTTONDBLCLK:
    case WM_MBUTTONDBLCLK:
      onOtherButton(grid.window, message);
      return true;
    case WM_VSCROLL:
      return EditVScroll(code, static_cast<int>(lParam)), true;
    case WM_HSCROLL:
      return EditHScroll(code, static_cast<int>(lParam)), true;
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
      return EditKeyDown(grid.window, code, static_cast<uint32_t>(lParam));
    case WM_KEYUP:
      // bySpace may be left over from an earlier drag, which does not matter because EditEndDrag
      // does nothing without a running one.
      if (code == VK_SPACE && drag.bySpace) EditEndDrag(1);
      if (code == VK_ADD) EditCommand(IDM_CONTEXT_MENU);
      return true;
    default:
      return false;
  }
}
