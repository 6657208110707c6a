// The keys of commands: one table that keys are looked up in and menus take their hints from.
#pragma once

#include <string>

/// What goes with a key in the table; exactly one of the first two, for the same number may be a
/// character and another key.
enum AcceleratorModifier : int {
  kCharacter = 0x01,  ///< the key is a character, letters in upper case
  kVirtualKey = 0x02,
  kWithAlt = 0x04,
  kWithCtrl = 0x08,
  kWithShift = 0x10,
};

constexpr int kMostAccelerators = 150;

void AccelInit();                                     ///< an empty table
void UAccelAdd(int key, int modifiers, int command);  ///< fatal when the key has another command
int UAccelFind(int modifiers, int key);               ///< 0: no command
void UMenuMnemonicAccel(int command, int modifiers);  ///< the key marked in the command's text
void addCommandKeys();                                ///< those of command_table.h

std::string keyNameOf(int command);  ///< "Ctrl+Z"; empty when no key of it has a name

/// "Zoom in: Shows less of the board, in more detail (Hotkey is I)"
std::string helpOn(int command);
