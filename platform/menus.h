// Menus, whose items and popups are found by id, wherever they stand.
//
// A chosen item posts its id as WM_COMMAND. While a menu is open its frame is told with
// WM_MENUSELECT which item the pointer is on. Keys are the program's own affair: the text after a
// tab only tells them. '&' marks the letter that chooses an item in an open menu.
#pragma once

#include <string>
#include <string_view>

#include "platform/messages.h"

namespace platform {

/// Posts what a menu would. Dialogs work on what the program holds, and a command may end that: it
/// waits as long as one stands before the window.
void postCommand(WindowId, int command);

using MenuId = void*;  ///< as a WindowId

enum MenuSelection { kMenuItem = 0, kMenuPopup = 0x10, kMenuClosed = 0xFFFF };

MenuId createMenu();
void destroyMenu(MenuId);  ///< with the popups in it
void setMenuBar(WindowId frame, MenuId);

/// `before` is the id of the item that the new one precedes; 0: it becomes the last.
void addItem(MenuId, int id, std::string_view text, int before = 0);
void addSeparator(MenuId);
MenuId addPopup(MenuId, int id, std::string_view text, int before = 0);
/// An entry that its menu's window measures (WM_MEASUREITEM) and draws (WM_DRAWITEM).
void addDrawnItem(MenuId, int id, intptr_t data = 0);

/// These look through all popups below, and answer false or nothing when there is no such id.
bool removeItem(MenuId, int id);  ///< or a popup with all it holds
MenuId findPopup(MenuId, int id);
bool hasItem(MenuId, int id);
bool enableItem(MenuId, int id, bool enabled);
bool checkItem(MenuId, int id, bool checked);
bool isItemEnabled(MenuId, int id);
bool isItemChecked(MenuId, int id);
std::string itemText(MenuId, int id);
int itemCount(MenuId);  ///< with separators, without what its popups hold

/// Shows a popup with its top left corner there, or at the pointer, until it closes. The window
/// gets the choice as WM_COMMAND after this returns.
void trackPopup(MenuId, WindowId, Point screen);
void trackPopup(MenuId, WindowId);

/// Opens the popup of the frame's menu bar whose marked letter this is.
bool openMenuByLetter(WindowId frame, char letter);

// ---------------------------------------------------------------- items drawn by the program

struct MeasureItem {
  int id = 0;
  intptr_t data = 0;
  int width = 0, height = 0;  ///< to be filled in
};

/// Also for entries of the list controls that ask for it.
struct DrawItem {
  int id = 0;      ///< of the menu item or of the control
  int entry = -1;  ///< of the list, from 0
  intptr_t data = 0;
  bool selected = false;
  class Surface* surface = nullptr;  ///< as large as the item
};

struct MenuColours {
  uint32_t background, text, selection, selectedText;
  int checkWidth;  ///< what an item leaves free at its left
};
MenuColours menuColours();

}  // namespace platform
