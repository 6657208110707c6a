// Keys with a character that have a fixed command. Menu texts give more of them, after a
// vertical bar; the message compiler checks that no key means two commands.
#pragma once

#include <cstdint>

enum KeyModifiers : uint8_t {
  kPlainKey = 0x01,  ///< the key is a character
  kAltKey = 0x05,
  kCtrlKey = 0x09,
  kShiftKey = 0x11,
};

struct CharacterKey {
  char key;  ///< letters in upper case
  KeyModifiers modifiers;
  int command;
};

constexpr CharacterKey kCharacterKeys[] = {
    {'\n', kPlainKey, 30038},   {'\r', kPlainKey, 30038}, {'\t', kPlainKey, 30202},
    {'\x1B', kPlainKey, 30026}, {'*', kPlainKey, 30332},  {'A', kPlainKey, 30232},
    {'B', kPlainKey, 30320},    {'C', kPlainKey, 30332},  {'D', kPlainKey, 30260},
    {'E', kPlainKey, 34476},    {'F', kPlainKey, 30268},  {'G', kPlainKey, 30230},
    {'H', kPlainKey, 34448},    {'I', kPlainKey, 30302},  {'J', kPlainKey, 30186},
    {'K', kPlainKey, 30154},    {'L', kPlainKey, 34504},  {'M', kPlainKey, 30368},
    {'N', kPlainKey, 34442},    {'O', kPlainKey, 30304},  {'P', kPlainKey, 30296},
    {'Q', kPlainKey, 30710},    {'R', kPlainKey, 30224},  {'S', kPlainKey, 30234},
    {'T', kPlainKey, 30150},    {'U', kPlainKey, 30254},  {'V', kPlainKey, 30252},
    {'W', kPlainKey, 30258},    {'X', kPlainKey, 30282},  {'Y', kPlainKey, 30954},
    {'Z', kPlainKey, 30318},    {',', kShiftKey, 34446},  {'.', kShiftKey, 34444},
    {',', kCtrlKey, 30352},     {'.', kCtrlKey, 30350},   {'J', kCtrlKey, 30172},
    {'L', kCtrlKey, 34506},     {'M', kCtrlKey, 30220},   {'Q', kCtrlKey, 29626},
    {'R', kCtrlKey, 44014},     {'T', kCtrlKey, 30264},   {'W', kCtrlKey, 30156},
    {'Z', kCtrlKey, 30254},     {'D', kAltKey, 30262},    {'S', kAltKey, 30212},
    {'M', kAltKey, 34494},      {'Z', kAltKey, 30306},
};

/// Windows that open with Shift and the letter marked in their text.
constexpr int kWindowsWithKeys[] = {
    30834, 30836, 30138, 30830, 30842, 30844, 30846, 30848, 30850, 30852, 30854, 30856,
    30858, 30862, 30864, 30866, 30860, 30868, 30870, 30874, 30878, 30876, 30872,
};
