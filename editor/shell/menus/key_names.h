// How command_table.h writes keys: "U Ctrl+Z Shift+Back".
#pragma once

#include <algorithm>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "editor/shell/menus/accelerators.h"
#include "platform/keys.h"
#include "platform/text.h"

// Turns the written names of keys into codes with AcceleratorModifier bits. keysNamed cuts a list
// at its blanks and gives each name to keyNamed, which takes off the modifiers and then tries a
// single character, the named keys and the function keys, in that order.
struct Key {
  int key;
  int modifiers;  ///< AcceleratorModifier
};

// keyNamed("&") returns this like any other character, so only the value tells it from a real key.
constexpr int kMarkedLetter = '&';  ///< in place of a key: the letter after '&' in the text

struct NamedKey {
  std::string_view name;
  int key;
  AcceleratorModifier kind;
};
constexpr NamedKey kNamedKeys[] = {
    {"Back", '\b', kCharacter},
    {"Tab", '\t', kCharacter},
    {"LineFeed", '\n', kCharacter},
    {"Enter", '\r', kCharacter},
    {"Esc", 0x1B, kCharacter},
    {"PageUp", platform::VK_PRIOR, kVirtualKey},
    {"PageDown", platform::VK_NEXT, kVirtualKey},
    {"Home", platform::VK_HOME, kVirtualKey},
    {"Insert", platform::VK_INSERT, kVirtualKey},
    {"Delete", platform::VK_DELETE, kVirtualKey},
    {"Menu", platform::VK_APPS, kVirtualKey},
    {"Help", platform::VK_HELP, kVirtualKey},
    {"Print", platform::VK_PRINT, kVirtualKey},
    {"Execute", platform::VK_EXECUTE, kVirtualKey},
    {"Cancel", platform::VK_CANCEL, kVirtualKey},
    {"Clear", platform::VK_CLEAR, kVirtualKey},
};

inline Key keyNamed(std::string_view name) {
  constexpr NamedKey kModifiers[] = {
      {"Ctrl+", 0, kWithCtrl}, {"Alt+", 0, kWithAlt}, {"Shift+", 0, kWithShift}};
  for (const NamedKey& modifier : kModifiers) {
    if (!name.starts_with(modifier.name)) continue;
    const Key key = keyNamed(name.substr(modifier.name.size()));
    // The bit is added on the way back from the recursion: "Ctrl+Z" gives 'Z' with 0x01 | 0x08 =
    // 0x09.
    return {key.key, key.modifiers | modifier.kind};
  }
  // Tested before the function keys, so "F" alone is the letter.
  if (name.size() == 1) return {platform::upperCase(name[0]), kCharacter};
  for (const NamedKey& known : kNamedKeys)
    if (known.name == name) return {known.key, known.kind};
  // Relies on consecutive codes: "F5" gives VK_F1 + 4.
  if (name.starts_with('F'))
    return {platform::VK_F1 + std::stoi(std::string(name.substr(1))) - 1, kVirtualKey};
  throw std::invalid_argument("there is no key \"" + std::string(name) + '"');
}

inline std::vector<Key> keysNamed(std::string_view names) {
  std::vector<Key> keys;
  while (!names.empty()) {
    // For the last name find returns npos, which min cuts to the length. Names are parted by
    // exactly one blank, as a second one would yield an empty name and throw.
    const size_t end = std::min(names.find(' '), names.size());
    keys.push_back(keyNamed(names.substr(0, end)));
    names.remove_prefix(std::min(end + 1, names.size()));
  }
  return keys;
}
