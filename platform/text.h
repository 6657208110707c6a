// Texts are UTF-8 everywhere in the suite. A byte that is no valid UTF-8 is one letter of Latin-1,
// which boards, netlists and settings have from former days.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace platform {

/// Takes the first letter off a text that is not empty.
char32_t takeLetter(std::string_view& text);
size_t letterCount(std::string_view text);

/// The same letters, all of them in UTF-8.
std::string utf8(std::string_view text);

/// Two letters that look the same are one where a person types: µ is that of Latin-1, which old
/// boards have, and Ω the Greek one.
std::string withoutTwins(std::string text);

/// As files have it that other programs read: in Latin-1 where that has all letters, else in
/// UTF-8. `utf8` gives the text back.
std::string latinOrUtf8(std::string_view text);

/// What fits into so many bytes, without half a letter.
std::string_view fitting(std::string_view text, size_t bytes);

/// With blanks up to so many letters.
std::string padded(std::string text, size_t letters);

/// Case means a to z, whatever the locale.
constexpr char32_t upperCase(char32_t letter) {
  return letter >= 'a' && letter <= 'z' ? letter - ('a' - 'A') : letter;
}
constexpr char upperCase(char letter) { return char(upperCase(char32_t(uint8_t(letter)))); }
std::string upperCase(std::string text);
bool sameName(std::string_view a, std::string_view b);  ///< equal but for the case

}  // namespace platform
