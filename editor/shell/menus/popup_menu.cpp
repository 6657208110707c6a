// The menu at the pointer, made anew each time by the tool or window that shows it.
#include <algorithm>

#include "editor/base/preferences.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/menus/menu_bar.h"
#include "editor/shell/menus/menus.h"
#include "editor/tools/tools.h"
#include "platform/surface.h"
#include "zibdb.h"

using namespace platform;

namespace {

// Builds one popup menu at a time in a record that begin, add and track share: the menu, its
// number of entries and a running height. Callers begin, add, then track; adding without a menu is
// reported as an error, while tracking without one returns 0. The height serves to move the menu
// up until it fits above the bottom of the window. Colour entries are drawn by hand when
// OwnerDrawMenu gets the messages for them.
constexpr int kMostEntries = 26;
constexpr size_t kLongestName = 39;
constexpr size_t kLongestKey = 7;

struct ContextMenu {
  MenuId menu = nullptr;
  int entries = 0;  ///< without separators
  int height = 0;   ///< pixels, about
};
ContextMenu popup;

/// `code` and `code` + 1 are the faults of having no menu and of having no room.
void takeRoom(int code, int height) {
  if (!popup.menu) ComErrInt(code, 0);
  // The 27th entry is reported. Separators do not raise the count, but they are refused, too, once
  // 26 entries are there.
  if (popup.entries == kMostEntries) ComErrInt(code + 1, popup.entries);
  popup.height += height;
}

/// The command that adds is named for what it would add. What cannot be copied yet is new.
int textOf(int command) {
  if (command != cmd::kNewItem) return command;
  if (Mode.choice == ObsAddChoice) return cmd::kAddCornerAfter;
  const bool copiesTracks = Ui && Ui->graphic && isRoutingTool(Ui->tool);
  return AltGetMax() > 0 || copiesTracks ? command : cmd::kNewComponent;
}

void add(int command, bool checked) {
  takeRoom(16789, textHeight());
  ++popup.entries;
  // Only the name may be borrowed from another command. The key and the id stay those of
  // `command`, so a kNewItem that reads differently still arrives as kNewItem.
  CommandText text = {commandText(textOf(command)).name, commandText(command).key};
  if (const size_t mark = text.name.find('&'); mark != std::string::npos) text.name.erase(mark, 1);
  if (text.name.size() > kLongestName || text.key.size() > kLongestKey) ComErrInt(16735, command);
  addItem(popup.menu, command, text.key.empty() ? text.name : text.name + '\t' + text.key);
  if (checked) checkItem(popup.menu, command, true);
}

/// Only colours are drawn here.
bool isColour(int id) { return popup.menu && hasItem(popup.menu, id); }

int measure(MeasureItem& item) {
  constexpr int kWidth = 100;
  if (!isColour(item.id)) return 0;
  item.width = kWidth;
  item.height = textHeight() * 2 / 3;
  return 1;
}

int draw(const DrawItem& item) {
  if (!isColour(item.id)) return 0;
  const MenuColours colours = menuColours();
  const int width = item.surface->width(), height = item.surface->height();
  // Filled over the whole entry first, so that the selection shows around the swatch, which leaves
  // the check column and a small margin free.
  item.surface->fill(item.surface->area(), item.selected ? colours.selection : colours.background);
  item.surface->pen(PenStyle::Solid, 1, rgb(0, 0, 0));
  item.surface->brush(BrushKind::Solid, static_cast<Colour>(item.data));
  item.surface->rectangle(colours.checkWidth + 3, 1, width - 3, height - 1);
  return 1;
}

int track(WindowId window, platform::Point at) {
  if (!popup.menu) return 0;
  trackPopup(popup.menu, window, at);
  return 1;
}

}  // namespace

void UMenuBeginPopup() {
  // A menu outlives its tracking and goes only here, before the record is emptied, or its handle
  // would be lost.
  if (popup.menu) destroyMenu(popup.menu);
  popup = {};
  popup.menu = createMenu();
  if (prefs.microsoftStyle) UMenuAddPopupItem(IDM_LET_GO);
}

void UMenuAddPopupItem(int command) { add(command, false); }
void UMenuAddPopupCheck(int command) { add(command, true); }

void UMenuAddPopupColor(int command, uint32_t colour) {
  takeRoom(16795, textHeight() / 2);
  ++popup.entries;
  addDrawnItem(popup.menu, command, static_cast<intptr_t>(colour));
}

void UMenuAddPopupSeparator() {
  if (DebugMode) OutFormat("UMenuAddPopupSeparator %d", popup.entries);
  takeRoom(16798, textHeight() * 2 / 3);
  addSeparator(popup.menu);
}

int UMenuTrackPopup() {
  constexpr int kMargin = 10;
  WindowId const window = activeWindow() ? activeWindow() : ApplicWindow;
  platform::Point at = mousePosition();
  // Moves the menu up, never down: with bottom 600 and height 200, a pointer at y = 500 gives 390,
  // and one at 300 stays.
  at.y = std::min(at.y, windowRect(window).bottom - popup.height - kMargin);
  return track(window, at);
}

// Opens at the pointer itself, without the move upwards of UMenuTrackPopup().
int UMenuTrackPopupAt(void* window) { return track(window, mousePosition()); }

int OwnerDrawMenu(void*, int message, intptr_t, intptr_t item) {
  if (message == WM_MEASUREITEM) return measure(*reinterpret_cast<MeasureItem*>(item));
  if (message == WM_DRAWITEM) return draw(*reinterpret_cast<DrawItem*>(item));
  return 0;
}
