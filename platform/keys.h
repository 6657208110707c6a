// Keys, whatever the keyboard's layout and whether or not Shift is down, and the presses that
// long work must learn of while it runs.
#pragma once

#include <cstdint>

namespace platform {

/// Letters and digits are their own characters in upper case.
enum VirtualKey : int {
  VK_CANCEL = 0x03,
  VK_BACK = 0x08,
  VK_TAB = 0x09,
  VK_CLEAR = 0x0C,
  VK_RETURN = 0x0D,
  VK_SHIFT = 0x10,
  VK_CONTROL = 0x11,
  VK_MENU = 0x12,  ///< Alt
  VK_PAUSE = 0x13,
  VK_CAPITAL = 0x14,
  VK_ESCAPE = 0x1B,
  VK_SPACE = 0x20,
  VK_PRIOR = 0x21,  ///< Page Up
  VK_NEXT = 0x22,
  VK_END = 0x23,
  VK_HOME = 0x24,
  VK_LEFT = 0x25,
  VK_UP = 0x26,
  VK_RIGHT = 0x27,
  VK_DOWN = 0x28,
  VK_PRINT = 0x2A,
  VK_EXECUTE = 0x2B,
  VK_SNAPSHOT = 0x2C,
  VK_INSERT = 0x2D,
  VK_DELETE = 0x2E,
  VK_HELP = 0x2F,
  VK_APPS = 0x5D,
  VK_NUMPAD0 = 0x60,  ///< to 0x69
  VK_MULTIPLY = 0x6A,
  VK_ADD = 0x6B,
  VK_SUBTRACT = 0x6D,
  VK_DECIMAL = 0x6E,
  VK_DIVIDE = 0x6F,
  VK_F1 = 0x70,  ///< to 0x87
  VK_F12 = 0x7B,
  VK_NUMLOCK = 0x90,
  VK_SCROLL = 0x91,
  VK_OEM_1 = 0xBA,       ///< ;
  VK_OEM_PLUS = 0xBB,    ///< =
  VK_OEM_COMMA = 0xBC,   ///< ,
  VK_OEM_MINUS = 0xBD,   ///< -
  VK_OEM_PERIOD = 0xBE,  ///< .
  VK_OEM_2 = 0xBF,       ///< /
  VK_OEM_3 = 0xC0,       ///< `
  VK_OEM_4 = 0xDB,       ///< [
  VK_OEM_5 = 0xDC,       ///< the backslash
  VK_OEM_6 = 0xDD,       ///< ]
  VK_OEM_7 = 0xDE,       ///< '
};

/// What comes with a key message. Its lowest 16 bits count repeats and are 1.
constexpr uint32_t kKeyWithAlt = 1u << 29;
constexpr uint32_t kKeyWasDown = 1u << 30;  ///< the keyboard repeats a held key
constexpr uint32_t kKeyReleased = 1u << 31;
constexpr int kTypedSignShift = 16;

/// Which sign the key types on the person's keyboard, alone or with Shift; 0 for letters, digits
/// and the numeric pad.
constexpr int typedSign(uint32_t keyData) { return keyData >> kTypedSignShift & 0x7F; }

/// The character that a key gives alone, in upper case; 0 when it gives none.
int characterOf(int virtualKey);

bool isKeyDown(int virtualKey);

/// Whether the key was pressed since this was last asked, whether or not its message has been
/// handled. Each press is told once.
bool takeKeyPress(int virtualKey);

/// What a press would leave for takeKeyPress.
void latchKeyPress(int virtualKey);

/// Long work calls this between its steps, as often as it likes: every 20 ms or so it lets presses
/// be noticed and shows what has been drawn. No message is handled meanwhile; all keep their order.
void pollKeys();

}  // namespace platform
