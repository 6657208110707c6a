// Bounded texts and the comparisons that names need. Case means a to z, whatever the locale.
#include <algorithm>
#include <charconv>
#include <cstring>
#include <string_view>

#include "platform/text.h"
#include "zibdb/config.h"

namespace {

using platform::upperCase;

// Without the terminating zero: a buffer that is filled up to this limit needs 256 bytes.
constexpr size_t kLongestText = 255;

bool isDigit(char c) { return c >= '0' && c <= '9'; }
// Compares as unsigned, so characters above 127 come after the ASCII ones.
int order(char a, char b) { return uint8_t(a) - uint8_t(b); }

/// Copies what fits; `from` may lie within `to`. Returns the end of the copy.
char* copyText(char* to, std::string_view from, size_t longest = kLongestText) {
  from = platform::fitting(from, longest);
  // LstrTrimRtn copies part of a text onto its own start, which memcpy does not allow.
  std::memmove(to, from.data(), from.size());
  to[from.size()] = '\0';
  return to + from.size();
}

void appendText(char* to, std::string_view text) {
  const size_t length = std::strlen(to);
  // The whole text stays within the limit: 250 characters take at most 5 more, and a full text
  // stays as it is.
  if (length < kLongestText) copyText(to + length, text, kLongestText - length);
}

std::string_view withoutBlanks(std::string_view text) {
  const size_t first = text.find_first_not_of(' ');
  // A text of blanks alone ends here; substr would throw on npos.
  if (first == std::string_view::npos) return {};
  return text.substr(first, text.find_last_not_of(' ') + 1 - first);
}

/// The digits at the start of `text`, which loses them, without leading zeros.
std::string_view takeNumber(const char*& text) {
  while (*text == '0') ++text;
  // "007" gives "7", while "0" and "000" both give an empty view.
  const char* begin = text;
  while (isDigit(*text)) ++text;
  return {begin, size_t(text - begin)};
}

}  // namespace

char* lstrCpy(char* to, const char* from) { return copyText(to, from); }

void lstrCat(char* to, const char* from) { appendText(to, from); }

void ComLongToStr(char* text, int value) { ComLongToStrRadix(text, value, 10); }

void ComLongToStrRadix(char* text, int value, int radix) {
  // Other radixes leave the text as it was. The number is appended, so `text` must already hold a
  // terminated text.
  if (radix < 2 || radix > 10) return;
  // Radix 2 needs the most room, one character for each bit and one for the sign, so to_chars
  // cannot run out of space.
  char digits[sizeof value * 8 + 1];
  const auto [end, error] = std::to_chars(digits, digits + sizeof digits, value, radix);
  appendText(text, {digits, size_t(end - digits)});
}

int lstrAlphaCmp(const char* a, const char* b) {
  const char* const wholeA = a;
  const char* const wholeB = b;
  while (*a || *b) {
    if (isDigit(*a) && isDigit(*b)) {
      const std::string_view x = takeNumber(a), y = takeNumber(b);
      // Without leading zeros the longer number is the greater one, so R9 comes before R10 and
      // numbers of any length compare without overflow.
      if (x.size() != y.size()) return x.size() < y.size() ? -1 : 1;
      if (const int difference = x.compare(y)) return difference;
    } else {
      if (*a != *b) return order(*a, *b);
      ++a, ++b;
    }
  }
  return std::strcmp(wholeA, wholeB);  // R2 and R02 are two names
}

char* LstrToUpper(char* to, const char* from) {
  // copyText runs first, as an argument, and its result marks the end of the range to change.
  std::transform(to, copyText(to, from), to, [](char letter) { return upperCase(letter); });
  return to;
}

int LstrWildMatch(const char* text, const char* pattern) {
  std::string_view rest = text, wanted = pattern;
  while (!rest.empty()) {
    // A star stands for any rest only as the last sign of the pattern; elsewhere it matches just a
    // star.
    if (wanted == "*") return 1;
    if (wanted.empty()) return 0;
    const char32_t letter = platform::takeLetter(rest), sign = platform::takeLetter(wanted);
    if (sign != '?' && upperCase(sign) != upperCase(letter)) return 0;
  }
  return wanted.find_first_not_of("?*") == wanted.npos;
}

char* LstrTrim(char* to, const char* from) {
  copyText(to, withoutBlanks(from));
  return to;
}

int LstrIsNumber(const char* text) {
  return *text && text[std::strspn(text, "0123456789")] == '\0';
}

char* LstrTrimRtn(char* text) {
  // The limit is the length of the text itself, so one longer than 255 is not cut.
  copyText(text, withoutBlanks(text), std::strlen(text));
  return text;
}

int compareIgnoringCase(const char* a, const char* b) {
  while (*a && upperCase(*a) == upperCase(*b)) ++a, ++b;
  // The loop stops at the first difference or the common end; the result is brought to -1, 0 or 1.
  const int difference = order(upperCase(*a), upperCase(*b));
  return (difference > 0) - (difference < 0);
}
