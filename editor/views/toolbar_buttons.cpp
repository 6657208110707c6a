// The buttons of the toolbar: which there are, how they look, and where they stand.
#include <array>

#include "editor/shell/commands.h"
#include "editor/shell/menus/menus.h"
#include "editor/views/toolbar_parts.h"
#include "editor/views/views.h"
#include "platform/desktop.h"
#include "zibdb.h"

using namespace platform;

namespace {

// Keeps the table of buttons and, in a parallel array, what changes about each: state, position
// and pictures. The index in the table is the button's number everywhere, and 0 means no button.
// loadButtons fetches the pictures, placeButtons then settles positions, and only after that can
// drawButtons and buttonAt find anything. ToolbarSetState records a state at any time, but draws
// it only once showButtonChanges has been called and while there is a toolbar.
struct Button {
  int command;               ///< 0: a gap
  const char* picture = "";  ///< its file's name without the state
  bool inCaption = false;    ///< the window's caption tells of its state
};

constexpr Button kGap{0};

// The first entry has to stay a gap, since buttonOf and buttonAt use 0 for "none". A command
// should stand here once, as buttonOf stops at the first match. The three entries after the first
// gap are the frame's; a button put among them shifts the border held in toolbarButton.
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
    {cmd::kSheetsButton, "ss"},
    {cmd::kZoomIn, "zin"},
    {cmd::kZoomOut, "zout"},
    {cmd::kZoomAll, "zall"},
    kGap,
    {cmd::kQueryButton, "query"},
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
    {kPlainPathTool, "auto", true},
    {kManualShoveTool, "shove", true},
    kGap,
    {cmd::kSegmentEditing, "seg", true},
    {kRouteTool, "rerout", true},
    kGap,
    {cmd::kAutoRefreshAll, "recalc"},
    {cmd::kCheckDesign, "drchk"},
};
constexpr int kButtonCount = std::size(kButtons);

// `x` is the left edge of the button's place; its picture starts kPictureX further right. Until
// placeButtons has run `fits` is false, and the button is neither drawn nor hit.
struct ButtonState {
  bool enabled = true;
  bool down = false;
  int x = 0;
  bool fits = false;
  Picture normal, grey, selected;
};
std::array<ButtonState, kButtonCount> states;

int pictureSize() { return scaledToDesktop(20); }
int buttonWidth() { return pictureSize() + 1; }
constexpr int kPictureX = 3, kPictureY = 2;  ///< within the button

Picture pictureOf(const std::string& name, int error) {
  const Picture picture(name);
  if (!picture) UFatalError(error, name.c_str());
  return picture;
}

// Gives 0 for a command without a button. Command 0 is ruled out, or it would match a gap.
int buttonOf(int command) {
  for (int i = 0; i < kButtonCount; ++i)
    if (command != 0 && kButtons[i].command == command) return i;
  return 0;
}

bool isLive = false;  ///< a change of state is drawn at once

void drawButton(int index) {
  const ButtonState& state = states[index];
  if (!state.fits || kButtons[index].command == 0) return;
  Surface& surface = surfaceOf(toolbarWindow);
  const Point at{state.x + kPictureX, kPictureY};
  surface.fill({at.x, at.y, at.x + pictureSize(), at.y + pictureSize()}, kToolbarFace);
  // Down goes before grey, so a greyed button that is down keeps its selected picture, though
  // isButtonDown denies it.
  surface.picture(at.x, at.y,
                  state.down      ? state.selected
                  : state.enabled ? state.normal
                                  : state.grey);
}

}  // namespace

void loadButtons() {
  for (int i = 0; i < kButtonCount; ++i) {
    if (kButtons[i].command == 0) continue;
    // "open" becomes "open2", with "open2g" for the grey and "open2s" for the selected picture.
    const std::string name = std::string(kButtons[i].picture) + "2";
    states[i].normal = pictureOf(name, 34915);
    states[i].grey = pictureOf(name + "g", 34916);
    states[i].selected = pictureOf(name + "s", 34917);
  }
}

void forgetButtons() {
  // Back to enabled and up: a new toolbar must be told the states again.
  states = {};
  isLive = false;
}

// With a gap of 6, buttons of 21 and a width of 100 the first button starts at 6 and the fourth at
// 75, ending at 99. The fifth would end at 120 and does not fit, and as `x` runs on, neither does
// anything after it. The result is 99.
int placeButtons(int gap, int width) {
  int x = 0, end = 0;
  for (int i = 0; i < kButtonCount; ++i) {
    const int needed = kButtons[i].command ? buttonWidth() : gap;
    states[i].x = x;
    states[i].fits = x + needed + kPictureX <= width;
    x += needed;
    if (states[i].fits && kButtons[i].command) end = x + kPictureX;
  }
  return end;
}

void showButtonChanges() { isLive = true; }

void drawButtons() {
  for (int i = 0; i < kButtonCount; ++i) drawButton(i);
}

int buttonAt(int x) {
  for (int i = 0; i < kButtonCount; ++i) {
    const int left = states[i].x + kPictureX;
    // As wide as the button's whole place, so neighbours meet without a dead strip: a button at 6
    // takes 9 to 29, the next one starts at 30. Greyed buttons are found too; the caller has to
    // test `enabled`.
    if (kButtons[i].command && states[i].fits && x >= left && x < left + buttonWidth()) return i;
  }
  return 0;
}

// A snapshot, not a reference. The number is not checked and must come from buttonAt.
ToolbarButton toolbarButton(int number) {
  constexpr int kFirstOfWindow = 4;
  return {kButtons[number].command, states[number].x, states[number].enabled,
          number < kFirstOfWindow};
}

int ToolbarSetState(int command, int state) {
  if (state < kMenuEnabled || state > kMenuUnchecked) ComErrInt(34971, state);
  const int index = buttonOf(command);
  if (index == 0) return 0;
  ButtonState& button = states[index];
  const ButtonState before = button;
  // Enabled and down are kept apart: greying a button does not forget that it is down.
  if (state == kMenuEnabled || state == kMenuGreyed)
    button.enabled = state == kMenuEnabled;
  else
    button.down = state == kMenuChecked;
  if (!toolbarWindow || !isLive) return 1;
  if (button.enabled == before.enabled && button.down == before.down) return 1;
  drawButton(index);
  // Only after the new state is stored, because the caption reads it back through isButtonDown.
  if (kButtons[index].inCaption) UpdateWindowCaption();
  return 1;
}

// Gaps are left out, so a position in this list is not a button's number.
std::vector<int> toolbarCommands() {
  std::vector<int> commands;
  for (const Button& button : kButtons)
    if (button.command != 0) commands.push_back(button.command);
  return commands;
}

bool isButtonDown(int command) {
  const int index = buttonOf(command);
  return index != 0 && states[index].enabled && states[index].down;
}
