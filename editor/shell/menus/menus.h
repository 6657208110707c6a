// The menu bar, the keys of commands, and the popup menus of windows and tools.
#pragma once

#include <cstdint>

void* UMenuInit(void* frame);  ///< builds the bar; the Window popup

enum MenuState { kMenuEnabled = 1, kMenuGreyed = 2, kMenuChecked = 3, kMenuUnchecked = 4 };
void UMenuSetState(int command, int state);  ///< the menu item and the toolbar's button
void UMenuEnable(int command, int enabled);
void UMenuInvalidate();
void UMenuRefresh();     ///< asks the active window for its states when they are stale
void UpdateMenuState();  ///< at idle
void UMenuLibManState();
void UMenuSetUserClass(int userClass);
int ToolbarDropMenu(int button);

void UMenuAddItem(int level, int popup, int command);
void UMenuAddSeparator(int level, int popup);

int UKeyToCommand(int virtualKey, uint32_t keyData);  ///< 0 when the key has no command
const char* UHotkeyText(int command);                 ///< " (Hotkey is Ctrl+Z)" or nothing

// Popup menus: begin, add, track. The chosen command arrives later.
void UMenuBeginPopup();
void UMenuAddPopupItem(int command);
void UMenuAddPopupCheck(int command);
void UMenuAddPopupColor(int command, uint32_t colour);
void UMenuAddPopupSeparator();
int UMenuTrackPopup();
int UMenuTrackPopupAt(void* window);
int OwnerDrawMenu(void* window, int message, intptr_t wParam, intptr_t item);
