// The toolbar: a row of buttons over the fields that follow the pointer, and the overview map.
//
// A button is a command. Whoever sets a command's state in the menus sets its button's too, and
// what no frame command is goes to the board's window.
#include <algorithm>
#include <array>
#include <string>

#include "editor/dialogs/property_dialogs.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame.h"
#include "editor/shell/menus.h"
#include "editor/shell/preferences.h"
#include "editor/shell/status.h"
#include "editor/shell/unbuilt.h"
#include "editor/shell/windows.h"
#include "editor/views/graphic_view.h"
#include "editor/views/toolbar_parts.h"
#include "editor/views/views.h"
#include "platform/dialogs.h"
#include "zibdb.h"

using namespace platform;

WindowId toolbarWindow = nullptr;

namespace {

enum Text { kZoomsHere = 34902, kNeedsBoardWindow = 34903, kMapHint = 34909, kToolbarHelp = 35908 };

constexpr Colour kFace = rgb(192, 192, 192);
constexpr Colour kInk = rgb(0, 0, 0);
constexpr Colour kShade = rgb(128, 128, 128);
constexpr Colour kLight = rgb(255, 255, 255);

// ---------------------------------------------------------------- buttons

struct Button {
  int command;               ///< 0: a gap
  const char* picture = "";  ///< its file's name without the state
  bool inCaption = false;    ///< the window's caption tells of its state
};

constexpr Button kGap{0};
constexpr int kCheckDesign = 29684;

constexpr Button kButtons[] = {
    kGap,
    {cmd::kOpen, "open"},
    {cmd::kSave, "save"},
    {cmd::kLibraryManager, "lib", true},
    kGap,
    {cmd::kDelete, "del"},
    {cmd::kFind, "find"},
    {cmd::kProperties, "prop"},
    kGap,
    {30438, "ss"},
    {cmd::kZoomIn, "zin"},
    {cmd::kZoomOut, "zout"},
    {cmd::kZoomAll, "zall"},
    kGap,
    {30436, "query"},
    {kComponentTool, "comp", true},
    {kPinTool, "pin", true},
    {kObstacleTool, "obs", true},
    {kTextTool, "text", true},
    {kConnectionTool, "conn", true},
    {kErrorTool, "error", true},
    kGap,
    {cmd::kColors, "color"},
    {cmd::kOnlineChecks, "drcol", true},
    {cmd::kPlaceMode, "reconn", true},
    kGap,
    {kShoveTool, "auto", true},
    {kManualShoveTool, "shove", true},
    kGap,
    {cmd::kSegmentEditing, "seg", true},
    {kRouteTool, "rerout", true},
    kGap,
    {29604, "recalc"},
    {kCheckDesign, "drchk"},
};
constexpr int kButtonCount = std::size(kButtons);
constexpr int kFrameGroupEnd = 4;  ///< the buttons before it need no board

struct ButtonState {
  bool enabled = true;
  bool down = false;
  int x = 0;
  bool fits = false;
  Picture normal, grey, selected;
};
std::array<ButtonState, kButtonCount> states;

constexpr int kPictureSize = 20;
constexpr int kButtonWidth = kPictureSize + 1;
constexpr int kPictureX = 3, kPictureY = 2;  ///< within the button

Picture pictureOf(const std::string& name, int error) {
  const Picture picture(name);
  if (!picture) UFatalError(error, name.c_str());
  return picture;
}

void loadPictures() {
  for (int i = 0; i < kButtonCount; ++i) {
    if (kButtons[i].command == 0) continue;
    const std::string name = std::string(kButtons[i].picture) + "2";
    states[i].normal = pictureOf(name, 34915);
    states[i].grey = pictureOf(name + "g", 34916);
    states[i].selected = pictureOf(name + "s", 34917);
  }
}

int buttonOf(int command) {
  for (int i = 0; i < kButtonCount; ++i)
    if (command != 0 && kButtons[i].command == command) return i;
  return 0;
}

// ---------------------------------------------------------------- layout

struct Layout {
  int letter = 0;  ///< average width, also that of a gap
  int column = 0;  ///< of the fields
  int line = 0;    ///< height of a text
  int row = 0;     ///< height of the buttons
  int buttonsEnd = 0;
};
Layout layout;

constexpr int kLongestField = 10, kNarrowestField = 7;  ///< in letters, in columns

/// The narrowest field still shows the longest number.
int widthOfColumn() {
  constexpr int kFrame = 6;
  const int field = kLongestField * textWidth("0") + kFrame;
  return std::max(layout.letter + 2, (field + kNarrowestField - 1) / kNarrowestField);
}

int heightOfToolbar() {
  constexpr int kLeastRow = 24;
  layout.letter = averageLetterWidth();
  layout.column = widthOfColumn();
  layout.line = textHeight();
  layout.row = std::max(layout.line + 7, kLeastRow);
  return layout.row + layout.line + 9;
}

/// What does not fit into the frame is left out.
void placeButtons(int width) {
  int x = 0;
  layout.buttonsEnd = 0;
  for (int i = 0; i < kButtonCount; ++i) {
    const int needed = kButtons[i].command ? kButtonWidth : layout.letter;
    states[i].x = x;
    states[i].fits = x + needed + kPictureX <= width;
    x += needed;
    if (states[i].fits && kButtons[i].command) layout.buttonsEnd = x + kPictureX;
  }
}

void placeMap(const Rect& client) {
  constexpr int kMargin = 4, kLeastWidth = 4;
  const int size = client.height() - 2 * kMargin;
  const int right = client.right - kMargin;
  const int left = std::max(right - size, layout.buttonsEnd + kMargin);
  const bool hasRoom = right - left >= kLeastWidth;
  placeOverviewMap(hasRoom ? Rect{left, kMargin, right, kMargin + size} : Rect{});
}

void arrange() {
  const Rect client = clientRect(toolbarWindow);
  placeButtons(client.width());
  placeMap(client);
}

// ---------------------------------------------------------------- fields

enum FieldNumber { kFieldX = 1, kFieldY = 2, kFieldLayer = 3, kFieldGrid = 4 };

struct Field {
  int number;
  const char* label;
  int labelColumn;
  int column, endColumn;
};
constexpr Field kFields[] = {
    {kFieldX, "X", 1, 3, 10}, {kFieldY, "Y", 11, 13, 21}, {kFieldGrid, "G", 22, 24, 30}};
constexpr int kLayerColumn = 31, kLayerEndColumn = 53;

std::string fieldText[kFieldGrid + 1];

int columnX(int column) { return column * layout.column; }

Rect fieldRow() {
  const Rect client = clientRect(toolbarWindow);
  return {0, layout.row + 4, client.right, client.bottom - 4};
}

/// The frame lies around the line of text.
void drawField(const Field& field) {
  Surface& surface = surfaceOf(toolbarWindow);
  const Rect row = fieldRow();
  const Rect box{columnX(field.column), row.top - 1, columnX(field.endColumn), row.bottom + 1};
  surface.fill(box, kFace);
  UDrawBevel(0, surface, 1, box);
  surface.textColour(kInk);
  surface.background(kFace, false);
  surface.clip({box.left + 1, box.top + 1, box.right - 1, box.bottom - 1});
  surface.text(box.left + 4, row.top, fieldText[field.number]);
  surface.unclip();
}

void drawLabel(const Field& field) {
  Surface& surface = surfaceOf(toolbarWindow);
  surface.textColour(kInk);
  surface.background(kFace, false);
  surface.text(columnX(field.labelColumn) + 3, fieldRow().top, field.label);
}

// ---------------------------------------------------------------- painting

bool isLive = false;  ///< a change of state shows at once

void drawButton(int index) {
  const ButtonState& state = states[index];
  if (!state.fits || kButtons[index].command == 0) return;
  Surface& surface = surfaceOf(toolbarWindow);
  const Point at{state.x + kPictureX, kPictureY};
  surface.fill({at.x, at.y, at.x + kPictureSize, at.y + kPictureSize}, kFace);
  surface.picture(at.x, at.y,
                  state.down      ? state.selected
                  : state.enabled ? state.normal
                                  : state.grey);
}

void drawEtchedLine(Surface& surface, int y, int right) {
  surface.fill({0, y, right, y + 1}, kShade);
  surface.fill({0, y + 1, right, y + 2}, kLight);
}

void paintToolbar() {
  const Paint paint(toolbarWindow);
  Surface& surface = surfaceOf(toolbarWindow);
  const Rect client = clientRect(toolbarWindow);
  surface.fill(client, kFace);
  surface.fill({0, client.bottom - 1, client.right, client.bottom}, kShade);
  const Rect& map = overviewMapArea();
  drawEtchedLine(surface, layout.row, map.empty() ? client.right : map.left - 4);
  for (int i = 0; i < kButtonCount; ++i) drawButton(i);
  for (const Field& field : kFields) {
    drawLabel(field);
    drawField(field);
  }
  ToolbarOverview();
}

// ---------------------------------------------------------------- what the mouse is over

/// The index of a button, or one of these.
enum Part { kNothing = 0, kFreeSpace = -1, kMap = -2 };

int partAt(Point at) {
  const Rect& map = overviewMapArea();
  if (map.contains(at)) return kMap;
  if (at.y < 0 || at.y >= layout.row) return kNothing;
  for (int i = 0; i < kButtonCount; ++i) {
    const int left = states[i].x + kPictureX;
    if (kButtons[i].command && states[i].fits && at.x >= left && at.x < left + kButtonWidth)
      return i;
  }
  const int end = map.empty() ? clientRect(toolbarWindow).right : map.left;
  return at.x >= layout.buttonsEnd && at.x < end ? kFreeSpace : kNothing;
}

int hot = kNothing;

void showHint(int part) {
  constexpr int kBesideButtons = 50, kFromMap = 24;
  if (part == hot) return;
  hot = part;
  const Rect& map = overviewMapArea();
  const int limit = map.empty() ? clientRect(toolbarWindow).right : map.left - kFromMap;
  const int y = layout.row + 2;
  if (part == kNothing) return showButtonHint("", {}, 0);
  if (part == kMap) return showButtonHint(LangStr(kMapHint), {map.left, y}, limit);
  if (part == kFreeSpace)
    return showButtonHint(LangStr(kZoomsHere),
                          {layout.buttonsEnd - kButtonWidth + kBesideButtons, y}, limit);
  showButtonHint(LangStr(UMenuHelpId(kButtons[part].command)), {states[part].x + 2, y}, limit);
}

void leave() {
  if (hot == kNothing) return;
  UStatusClearMenuHelp();
  showHint(kNothing);
}

void moveOver(Point at) {
  constexpr int kExpertClass = 2;
  if (helpPickMode) USetCursor(kCursorHelp);
  if (ToolbarMapMouse(WM_MOUSEMOVE, at)) return leave();
  const int part = partAt(at);
  if (part == kNothing || prefs.userClass == kExpertClass) return leave();
  if (part > 0)
    UStatusMenuHelp(kButtons[part].command);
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
  if (count >= 0 && !UWindowCreate(found->kind, 0, 0)) return nullptr;
  return currentGraphicWindow;
}

void runCommand(int index) {
  const int command = kButtons[index].command;
  if (command == kCheckDesign) verifyFromToolbar = 1;
  const bool isFrames = index < kFrameGroupEnd;
  if (isFrames) activateBoardWindow();
  if (FrameCommand(command) || !toolbarWindow) return;
  sendMessage(isFrames ? ApplicWindow : currentGraphicWindow, WM_COMMAND, command);
}

/// Keys go on to the board, not to the toolbar.
void giveFocusBack() {
  if (toolbarWindow && focusWindow() == toolbarWindow && currentGraphicWindow)
    setFocus(currentGraphicWindow);
}

void askForBoardWindow() {
  UMenuInvalidate();
  UMenuRefresh();
  UStatusBeep(LangStr(kNeedsBoardWindow));
}

void pressLeftButton(Point at) {
  const int part = partAt(at);
  if (helpPickMode) return helpOnPicked(part > 0 ? kButtons[part].command : int{kToolbarHelp});
  const bool needsBoard = part <= 0 || part >= kFrameGroupEnd;
  if (needsBoard && !currentGraphicWindow) return askForBoardWindow();
  if (ToolbarMapMouse(WM_LBUTTONDOWN, at) || part == kNothing) return;
  if (part < 0) {
    if (WindowId const window = activateBoardWindow())
      sendMessage(window, WM_COMMAND, cmd::kZoomIn);
    return giveFocusBack();
  }
  if (!states[part].enabled) return;
  leave();
  runCommand(part);
  giveFocusBack();
}

void pressRightButton(Point at) {
  constexpr int kRedraw = 30336;
  if (helpPickMode) return setHelpPick(0);
  if (ToolbarMapMouse(WM_RBUTTONDOWN, at)) return;
  WinRecord* found = nullptr;
  if (WinFindGraphic(&found) == -1) {
    const ScopedWindow turn(found->block);
    RepaintCommand(kRedraw);
  } else if (found) {
    UWindowCreate(found->kind, 0, 0);
  }
}

// ---------------------------------------------------------------- the window

void onFontChange() {
  const int height = heightOfToolbar();
  if (layout.line <= 0) ComErrInt(34982, layout.line);
  if (layout.letter <= 0) ComErrInt(34984, layout.letter);
  toolbarHeight = height;
  addLayerList({columnX(kLayerColumn), layout.row + 3, columnX(kLayerEndColumn), height - 2});
  FrameArrange(ApplicWindow, kSizeRestored, 0);
}

void onDestroy() {
  states = {};
  isLive = false;
  hot = kNothing;
  toolbarWindow = nullptr;
  toolbarHeight = 0;
}

void onListNotice(Notice notice) {
  if (notice == kListOpened) leave();
  if (notice == kChosen) takeChosenLayer();
  if (notice == kChosen || notice == kListClosed) setFocus(currentGraphicWindow);
}

intptr_t ToolbarWndProc(WindowId window, int message, intptr_t wParam, intptr_t lParam) {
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
      return 1;
    case WM_MEASUREITEM:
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

int ToolbarInit() {
  loadPictures();
  const int height = heightOfToolbar();
  const Rect frame = clientRect(ApplicWindow);
  toolbarWindow = createChild(ApplicWindow, {.className = "ZibTool",
                                             .title = "Tool",
                                             .place = {0, 0, frame.right, height},
                                             .style = kOwnArrow,
                                             .background = kFace,
                                             .procedure = ToolbarWndProc});
  if (!toolbarWindow) return 0;
  toolbarHeight = height;
  addLayerList({columnX(kLayerColumn), layout.row + 3, columnX(kLayerEndColumn), height - 2});
  arrange();
  showWindow(toolbarWindow);
  return 1;
}

int ToolbarSetState(int command, int state) {
  if (state < kMenuEnabled || state > kMenuUnchecked) ComErrInt(34971, state);
  const int index = buttonOf(command);
  if (index == 0) return 0;
  ButtonState& button = states[index];
  const ButtonState before = button;
  if (state == kMenuEnabled || state == kMenuGreyed)
    button.enabled = state == kMenuEnabled;
  else
    button.down = state == kMenuChecked;
  if (!toolbarWindow || !isLive) return 1;
  if (button.enabled == before.enabled && button.down == before.down) return 1;
  drawButton(index);
  if (kButtons[index].inCaption) UpdateWindowCaption();
  return 1;
}

bool isButtonDown(int command) {
  const int index = buttonOf(command);
  return index != 0 && states[index].enabled && states[index].down;
}

void ToolbarSetField(int number, const char* text, int force) {
  if (number < kFieldX || number > kFieldGrid) ComErrInt(33957, number);
  const std::string shown = std::string(text).substr(0, kLongestField);
  if (!toolbarWindow || (shown == fieldText[number] && !force)) return;
  fieldText[number] = shown;
  if (number == kFieldLayer) return selectInLayerList(std::atoi(shown.c_str()));
  for (const Field& field : kFields)
    if (field.number == number) drawField(field);
}

void ToolbarRefresh() {
  if (!toolbarWindow) return;
  isLive = true;
  for (const int command : {30438, 29604})
    ToolbarSetState(command, isUnbuilt(command) ? kMenuGreyed : kMenuEnabled);
  fillLayerList();
  invalidate(toolbarWindow);
}
