// The toolbar: a row of buttons over the fields that follow the pointer, and the overview map. What
// the mouse does there.
//
// A button is a command. Whoever sets a command's state in the menus sets its button's too, and
// what no frame command is goes to the active window, be it a sheet.
#include <algorithm>
#include <string>

#include "editor/base/preferences.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/library/library_manager.h"
#include "editor/shell/menus/accelerators.h"
#include "editor/shell/menus/menus.h"
#include "editor/views/graphic_view.h"
#include "editor/views/toolbar_fields.h"
#include "editor/views/toolbar_parts.h"
#include "editor/views/views.h"
#include "messages/views.h"
#include "platform/desktop.h"
#include "platform/dialogs.h"
#include "zibdb.h"

using namespace platform;

// Creates the toolbar window, lays it out, paints it, and turns mouse messages into commands,
// hints and work for the overview map. ToolbarInit measures the font, creates the window and
// arranges it; its messages then arrive in ToolbarWndProc. For moves and left presses partAt tells
// whether a button, the free space or the map is meant. Placing, painting and hit testing share
// the measures in `layout`, so heightOfToolbar has to run before arrange. While `toolbarWindow` is
// null, ToolbarSetField stores nothing and ToolbarRefresh does nothing.
WindowId toolbarWindow = nullptr;

namespace {

using namespace texts::toolbar;

constexpr int kToolbarHelp = 35908;

constexpr Colour kInk = rgb(0, 0, 0);
constexpr Colour kShade = rgb(128, 128, 128);
constexpr Colour kLight = rgb(255, 255, 255);

// ---------------------------------------------------------------- layout

struct Layout {
  int letter = 0;  ///< average width, also that of a gap
  int column = 0;  ///< of the fields
  int line = 0;    ///< height of a text
  int row = 0;     ///< height of the buttons
  int buttonsEnd = 0;
};
// All zero until heightOfToolbar has measured the font; `buttonsEnd` follows later, from arrange.
Layout layout;

constexpr int kLongestField = 10, kNarrowestField = 7;  ///< in letters, in columns

/// The narrowest field still shows the longest number.
int widthOfColumn() {
  constexpr int kFrame = 6;
  const int field = kLongestField * textWidth("0") + kFrame;
  return std::max(layout.letter + 2, (field + kNarrowestField - 1) / kNarrowestField);
}

// Fills `layout` as well as giving the height; the caller stores the result in `toolbarHeight`.
// The letter comes before the column, as widthOfColumn reads it. With a line of 16 and no scaling
// the row is max(23, 24) = 24 and the toolbar 24 + 16 + 9 = 49 high.
int heightOfToolbar() {
  constexpr int kLeastRow = 24;
  layout.letter = averageLetterWidth();
  layout.column = widthOfColumn();
  layout.line = textHeight();
  layout.row = std::max(layout.line + 7, scaledToDesktop(kLeastRow));
  return layout.row + layout.line + 9;
}

void placeMap(const Rect& client) {
  constexpr int kMargin = 4, kLeastWidth = 4;
  const int size = client.height() - 2 * kMargin;
  const int right = client.right - kMargin;
  // A square at the right edge, cut on its left where the buttons need the space. In a client area
  // of 800 by 49 it is 41 wide, from 755 to 796; with buttons up to 770 it starts at 774, and with
  // buttons up to 790 only 2 would be left, so the area becomes empty.
  const int left = std::max(right - size, layout.buttonsEnd + kMargin);
  const bool hasRoom = right - left >= kLeastWidth;
  placeOverviewMap(hasRoom ? Rect{left, kMargin, right, kMargin + size} : Rect{});
}

// ---------------------------------------------------------------- fields

struct Field {
  int number;
  const char* label;
  int labelColumn;
  int column, endColumn;
};
// Positions count in columns, not pixels. kFieldLayer has no row here because the list control
// shows it, from kLayerColumn on.
constexpr Field kFields[] = {
    {kFieldX, "X", 1, 3, 10}, {kFieldY, "Y", 11, 13, 21}, {kFieldGrid, "G", 22, 24, 30}};
constexpr int kLayerColumn = 31, kLayerEndColumn = 53;

// Indexed by field number, so entry 0 stays unused. Painting takes the texts from here.
std::string fieldText[kFieldGrid + 1];

int columnX(int column) { return column * layout.column; }

Rect fieldRow() {
  const Rect client = clientRect(toolbarWindow);
  return {0, layout.row + 4, client.right, client.bottom - 4};
}

/// In a narrow frame it ends before the overview map.
void placeLayerList(const Rect& client) {
  constexpr int kLeastWidth = 60, kGap = 4;
  const int left = columnX(kLayerColumn);
  const int limit = (overviewMapArea().empty() ? client.right : overviewMapArea().left) - kGap;
  // The least width wins over the limit. With columns of 11 the list starts at 341; a map at 500
  // ends it at 496, but a map at 380 still leaves it reaching to 401.
  const int right = std::max(std::min(columnX(kLayerEndColumn), limit), left + kLeastWidth);
  addLayerList({left, layout.row + 3, right, toolbarHeight - 2});
}

// The order matters: the map starts after the end of the buttons, and the list of layers ends
// before the map.
void arrange() {
  const Rect client = clientRect(toolbarWindow);
  layout.buttonsEnd = placeButtons(layout.letter, client.width());
  placeMap(client);
  placeLayerList(client);
}

/// The frame lies around the line of text.
void drawField(const Field& field) {
  Surface& surface = surfaceOf(toolbarWindow);
  const Rect row = fieldRow();
  const Rect box{columnX(field.column), row.top - 1, columnX(field.endColumn), row.bottom + 1};
  // The former text has to go first, since ToolbarSetField draws here directly, without a repaint
  // of the window.
  surface.fill(box, kToolbarFace);
  UDrawBevel(0, surface, 1, box);
  surface.textColour(kInk);
  surface.background(kToolbarFace, false);
  surface.clip({box.left + 1, box.top + 1, box.right - 1, box.bottom - 1});
  surface.text(box.left + 4, row.top, fieldText[field.number]);
  surface.unclip();
}

void drawLabel(const Field& field) {
  Surface& surface = surfaceOf(toolbarWindow);
  surface.textColour(kInk);
  surface.background(kToolbarFace, false);
  surface.text(columnX(field.labelColumn) + 3, fieldRow().top, field.label);
}

// ---------------------------------------------------------------- painting

void drawEtchedLine(Surface& surface, int y, int right) {
  surface.fill({0, y, right, y + 1}, kShade);
  surface.fill({0, y + 1, right, y + 2}, kLight);
}

void paintToolbar() {
  const Paint paint(toolbarWindow);
  Surface& surface = surfaceOf(toolbarWindow);
  const Rect client = clientRect(toolbarWindow);
  surface.fill(client, kToolbarFace);
  surface.fill({0, client.bottom - 1, client.right, client.bottom}, kShade);
  const Rect& map = overviewMapArea();
  // The map reaches over both rows, so the line stops 4 short of it.
  drawEtchedLine(surface, layout.row, map.empty() ? client.right : map.left - 4);
  drawButtons();
  for (const Field& field : kFields) {
    drawLabel(field);
    drawField(field);
  }
  ToolbarOverview();
}

// ---------------------------------------------------------------- what the mouse is over

/// The number of a button, or one of these.
enum Part { kNothing = 0, kFreeSpace = -1, kMap = -2 };

int partAt(Point at) {
  const Rect& map = overviewMapArea();
  // Tested before the height, because the map covers part of the button row and of the row below.
  if (map.contains(at)) return kMap;
  if (at.y < 0 || at.y >= layout.row) return kNothing;
  if (const int button = buttonAt(at.x)) return button;
  const int end = map.empty() ? clientRect(toolbarWindow).right : map.left;
  // A gap between two buttons lies before `buttonsEnd` and so counts as nothing, not as free
  // space.
  return at.x >= layout.buttonsEnd && at.x < end ? kFreeSpace : kNothing;
}

// The part whose hint is shown. The mouse moves far more often than it changes parts, and showHint
// returns early while this stays the same.
int hot = kNothing;

void showHint(int part) {
  constexpr int kBesideButtons = 29, kFromMap = 24;
  if (part == hot) return;
  hot = part;
  const Rect& map = overviewMapArea();
  const int limit = map.empty() ? clientRect(toolbarWindow).right : map.left - kFromMap;
  const int y = layout.row + 2;
  if (part == kNothing) return showButtonHint("", {}, 0);
  if (part == kMap) return showButtonHint(LangStr(kMapHint), {map.left, y}, limit);
  if (part == kFreeSpace)
    return showButtonHint(LangStr(kZoomsHere), {layout.buttonsEnd + kBesideButtons, y}, limit);
  const ToolbarButton button = toolbarButton(part);
  showButtonHint(helpOn(button.command).c_str(), {button.x + 2, y}, limit);
}

void leave() {
  // With no hint shown the status line is left alone, so help put there by a menu is not wiped
  // out.
  if (hot == kNothing) return;
  UStatusClearMenuHelp();
  showHint(kNothing);
}

void moveOver(Point at) {
  constexpr int kExpertClass = 2;
  if (helpPickMode) USetCursor(kCursorHelp);
  // The map is asked first; once it has used the move, a hint still shown goes away. This comes
  // before the test of the user class, so the map also works for those who get no hints.
  if (ToolbarMapMouse(WM_MOUSEMOVE, at)) return leave();
  const int part = partAt(at);
  if (part == kNothing || prefs.userClass == kExpertClass) return leave();
  if (part > 0)
    UStatusMenuHelp(toolbarButton(part).command);
  else
    UStatusClearMenuHelp();
  showHint(part);
}

// ---------------------------------------------------------------- clicks

/// The board's window, active. Null when there is none.
WindowId activateBoardWindow() {
  WinRecord* found = nullptr;
  const int count = WinFindGraphic(&found);
  if (!found) return nullptr;
  // With a negative count the window found needs no UWindowCreate, and the current one is returned
  // as it is. Otherwise a failed UWindowCreate gives null.
  if (count >= 0 && !UWindowCreate(found->kind, 0, 0)) return nullptr;
  return currentGraphicWindow;
}

WindowId windowInFront() { return currentGraphicWindow ? currentGraphicWindow : activeWindow(); }

void askForBoardWindow() {
  UMenuInvalidate();
  UMenuRefresh();
  UStatusBeep(LangStr(kNeedsBoardWindow));
}

// The frame gets the command first, and only what it leaves goes on as WM_COMMAND. For the frame's
// own buttons the board's window is activated beforehand, but the command runs even when there is
// none.
void runCommand(const ToolbarButton& button) {
  if (button.command == cmd::kCheckDesign) verifyFromToolbar = 1;
  if (button.isForFrame) activateBoardWindow();
  // The toolbar is tested again after FrameCommand, as the command may have closed it.
  if (FrameCommand(button.command) || !toolbarWindow) return;
  WindowId const window = button.isForFrame ? ApplicWindow : windowInFront();
  const bool isUsed = window && sendMessage(window, WM_COMMAND, button.command);
  // An unused command is reported only without a board window; with one it passes silently.
  if (!isUsed && !currentGraphicWindow) askForBoardWindow();
}

/// Keys go on to the window in front, not to the toolbar.
void giveFocusBack() {
  // When the command has moved the focus elsewhere, such as to a dialog, it stays there.
  if (!toolbarWindow || focusWindow() != toolbarWindow) return;
  if (WindowId const window = windowInFront()) setFocus(window);
}

void pressLeftButton(Point at) {
  const int part = partAt(at);
  if (helpPickMode) return helpOnPicked(part > 0 ? toolbarButton(part).command : int{kToolbarHelp});
  // Concerns the whole toolbar but the buttons, even the row of fields. Buttons pass, since some
  // commands need no board window.
  if (part <= 0 && !currentGraphicWindow) return askForBoardWindow();
  if (ToolbarMapMouse(WM_LBUTTONDOWN, at) || part == kNothing) return;
  // The free space, or the map when it had no use for the press: both zoom in.
  if (part < 0) {
    if (WindowId const window = activateBoardWindow())
      sendMessage(window, WM_COMMAND, cmd::kZoomIn);
    return giveFocusBack();
  }
  // A copy, which stays valid when the command closes the toolbar and forgetButtons clears the
  // states.
  const ToolbarButton button = toolbarButton(part);
  if (!button.enabled) return;
  leave();
  runCommand(button);
  giveFocusBack();
}

void pressRightButton(Point at) {
  if (helpPickMode) return setHelpPick(0);
  if (ToolbarMapMouse(WM_RBUTTONDOWN, at)) return;
  WinRecord* found = nullptr;
  // At -1 the board is redrawn within the turn of the window found; with any other answer that
  // window is only brought up.
  if (WinFindGraphic(&found) == -1) {
    const ScopedWindow turn(found->block);
    RepaintCommand(cmd::kRedrawBoard);
  } else if (found) {
    UWindowCreate(found->kind, 0, 0);
  }
}

// ---------------------------------------------------------------- the window

void onFontChange() {
  const int height = heightOfToolbar();
  if (layout.line <= 0) ComErrInt(34982, layout.line);
  if (layout.letter <= 0) ComErrInt(34984, layout.letter);
  // Stored before the list is placed, because placeLayerList takes the list's lower edge from it.
  toolbarHeight = height;
  placeLayerList(clientRect(toolbarWindow));
  FrameArrange(ApplicWindow, kSizeRestored, 0);
}

// Puts the shared state back so that ToolbarInit can start anew. `fieldText` is kept, and a later
// toolbar paints the last texts again.
void onDestroy() {
  forgetButtons();
  hot = kNothing;
  toolbarWindow = nullptr;
  toolbarHeight = 0;
}

void onListNotice(Notice notice) {
  if (notice == kListOpened) leave();
  if (notice == kChosen) {
    takeChosenLayer();
    if (!LibManIsOpen()) activateBoardWindow();  // afterwards: the list is filled anew for it
  }
  if (notice == kChosen || notice == kListClosed) setFocus(currentGraphicWindow);
}

intptr_t ToolbarWndProc(WindowId window, int message, intptr_t wParam, intptr_t lParam) {
  // Unpacked for each message, but a point only for those of the mouse: WM_DRAWITEM carries an
  // address there and WM_CAPTURECHANGED a window.
  const Point at = unpackedPoint(lParam);
  switch (message) {
    case WM_DESTROY:
      onDestroy();
      break;
    case WM_SIZE:
      arrange();
      invalidate(window);
      return 0;
    case WM_PAINT:
      paintToolbar();
      return 0;
    case WM_FONTCHANGE:
      onFontChange();
      return 0;
    case WM_SETCURSOR:
      if (!helpPickMode) break;
      USetCursor(kCursorHelp);
      // Ends the handling here; the default procedure would set the arrow again.
      return 1;
    case WM_MEASUREITEM:
      // Relies on `layout.line`, which is why ToolbarInit measures before it creates anything.
      reinterpret_cast<MeasureItem*>(lParam)->height = layout.line + 4;
      return 1;
    case WM_DRAWITEM:
      drawLayerEntry(*reinterpret_cast<const DrawItem*>(lParam));
      return 1;
    case WM_COMMAND:
      if (controlOf(wParam) == kLayerList) onListNotice(noticeOf(wParam));
      return 0;
    case WM_MOUSEMOVE:
      moveOver(at);
      return 0;
    case WM_MOUSELEAVE:
      leave();
      return 0;
    case WM_LBUTTONDBLCLK:
      // On the map a double click has a meaning of its own and must not fall through to a single
      // press.
      if (partAt(at) == kMap) {
        if (currentGraphicWindow) ToolbarMapMouse(message, at);
        return 0;
      }
      [[fallthrough]];  // two quick presses of a button
    case WM_LBUTTONDOWN:
      pressLeftButton(at);
      return 0;
    case WM_MBUTTONDOWN:
      if (currentGraphicWindow) ToolbarMapMouse(message, at);
      return 0;
    case WM_RBUTTONDOWN:
      pressRightButton(at);
      return 0;
    // Passed on wherever the pointer is, so that a box dragged out of the map also comes to its
    // end.
    case WM_LBUTTONUP:
    case WM_CAPTURECHANGED:
      ToolbarMapMouse(message, at);
      return 0;
    default:
      break;
  }
  return defaultProcedure(window, message, wParam, lParam);
}

}  // namespace

// Gives 0 when the window cannot be created; `toolbarHeight` is then left as it was. Changes of
// button states are not drawn yet: that starts with ToolbarRefresh.
int ToolbarInit() {
  loadButtons();
  const int height = heightOfToolbar();
  const Rect frame = clientRect(ApplicWindow);
  toolbarWindow = createChild(ApplicWindow, {.className = "ZibTool",
                                             .title = "Tool",
                                             .place = {0, 0, frame.right, height},
                                             .style = kOwnArrow,
                                             .background = kToolbarFace,
                                             .procedure = ToolbarWndProc});
  if (!toolbarWindow) return 0;
  toolbarHeight = height;
  arrange();
  showWindow(toolbarWindow);
  return 1;
}

// `text` must not be null. It is cut to 10 characters, so "12345.67890" is kept as "12345.6789".
void ToolbarSetField(int number, const char* text, int force) {
  if (number < kFieldX || number > kFieldGrid) ComErrInt(33957, number);
  const std::string shown = std::string(text).substr(0, kLongestField);
  // Without a toolbar the text is dropped, not kept for later. `force` draws even an unchanged
  // text.
  if (!toolbarWindow || (shown == fieldText[number] && !force)) return;
  fieldText[number] = shown;
  // A text that does not start with a number selects layer 0.
  if (number == kFieldLayer) return selectInLayerList(std::atoi(shown.c_str()));
  for (const Field& field : kFields)
    if (field.number == number) drawField(field);
}

void ToolbarRefresh() {
  if (!toolbarWindow) return;
  // Has to come before the states are set, or they would be recorded without being drawn.
  showButtonChanges();
  for (const int command : {int{cmd::kSheetsButton}, int{cmd::kAutoRefreshAll}})
    ToolbarSetState(command, kMenuEnabled);
  ToolbarFillLayers();
  invalidate(toolbarWindow);
}
