/*
 * Measures, cuts and converts texts whose bytes are UTF-8, with any byte that fits no UTF-8 letter
 * read as one Latin-1 letter. lengthInUtf8 decides what the front of a text holds; takeLetter and
 * utf8 follow it, and counting, padding, fitting and the Latin-1 form build on those two. So a
 * text has the same letters wherever it is counted, cut or converted.
 */
#include "platform/text.h"

#include <algorithm>

namespace platform {

namespace {

constexpr char32_t kLastOfLatin = 0xFF;

/// The length of the letter in UTF-8 that a text begins with; 0 for any other byte.
size_t lengthInUtf8(std::string_view text) {
  // Bytes past the end read as 0, which continues no letter, so a letter that the end of the text
  // cuts off has length 0.
  const auto byte = [&](size_t at) { return at < text.size() ? uint8_t(text[at]) : 0; };
  const int first = byte(0), second = byte(1);
  if (first < 0x80) return 1;
  const size_t length = first < 0xC2   ? 0
                        : first < 0xE0 ? 2
                        : first < 0xF0 ? 3
                        : first < 0xF5 ? 4
                                       : 0;
  for (size_t i = 1; i < length; ++i)
    if ((byte(i) & 0xC0) != 0x80) return 0;
  // The first test rejects letters spelt with more bytes than they need, such as E0 80 80. The
  // second one rejects surrogates, from ED A0 80 on, and all above U+10FFFF, from F4 90 80 80 on.
  const bool isTooLong = (first == 0xE0 && second < 0xA0) || (first == 0xF0 && second < 0x90);
  const bool isNone = (first == 0xED && second >= 0xA0) || (first == 0xF4 && second >= 0x90);
  return isTooLong || isNone ? 0 : length;
}

bool isAscii(std::string_view text) {
  return std::ranges::all_of(text, [](char c) { return uint8_t(c) < 0x80; });
}

}  // namespace

char32_t takeLetter(std::string_view& text) {
  const size_t length = std::max<size_t>(lengthInUtf8(text), 1);
  char32_t letter = uint8_t(text[0]);
  // Two bytes leave 5 bits of the first one, three leave 4 and four leave 3. C3 A4 gives 03, then
  // 03 << 6 | 24, which is E4.
  if (length > 1) letter &= 0x7F >> length;
  for (size_t i = 1; i < length; ++i) letter = letter << 6 | (text[i] & 0x3F);
  text.remove_prefix(length);
  return letter;
}

size_t letterCount(std::string_view text) {
  size_t count = 0;
  for (; !text.empty(); ++count) takeLetter(text);
  return count;
}

std::string utf8(std::string_view text) {
  if (isAscii(text)) return std::string(text);
  std::string result;
  while (!text.empty()) {
    const size_t length = lengthInUtf8(text);
    if (length > 0) {
      result += text.substr(0, length);
    } else {
      // A byte without a UTF-8 letter is 80 or above, so it becomes two bytes: E4 turns into C3
      // A4.
      result += {char(0xC0 | uint8_t(text[0]) >> 6), char(0x80 | (text[0] & 0x3F))};
    }
    text.remove_prefix(std::max<size_t>(length, 1));
  }
  return result;
}

std::string withoutTwins(std::string text) {
  for (const auto& [twin, letter] :
       {std::pair<std::string_view, std::string_view>{"\u03BC", "\u00B5"}, {"\u2126", "\u03A9"}})
    for (size_t at = 0; (at = text.find(twin, at)) != text.npos;)
      text.replace(at, twin.size(), letter);
  return text;
}

std::string latinOrUtf8(std::string_view text) {
  if (isAscii(text)) return std::string(text);
  const std::string whole = utf8(text);
  std::string latin;
  for (std::string_view rest = whole; !rest.empty();) {
    const char32_t letter = takeLetter(rest);
    if (letter > kLastOfLatin) return whole;
    latin += char(letter);
  }
  return utf8(latin) == whole ? latin : whole;  // "Ã¶" would come back as "ö"
}

std::string_view fitting(std::string_view text, size_t bytes) {
  if (text.size() <= bytes) return text;
  std::string_view rest = text;
  // The text is longer than the limit here, so the loop ends at the latest when the rest is empty,
  // and takeLetter gets no empty text.
  size_t end = 0;
  while (takeLetter(rest), text.size() - rest.size() <= bytes) end = text.size() - rest.size();
  return text.substr(0, end);
}

std::string padded(std::string text, size_t letters) {
  const size_t count = letterCount(text);
  return count < letters ? text.append(letters - count, ' ') : text;
}

std::string upperCase(std::string text) {
  for (char& letter : text) letter = upperCase(letter);
  return text;
}

bool sameName(std::string_view a, std::string_view b) {
  return std::ranges::equal(a, b, [](char x, char y) { return upperCase(x) == upperCase(y); });
}

}  // namespace platform
