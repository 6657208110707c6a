// Lengths as people read and write them, and sums with grids.
#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <string>
#include <string_view>

#include "platform/files.h"
#include "zibdb/base.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/geometry.h"
#include "zibdb/numbers.h"

namespace {

constexpr int kTextLength = 512;  ///< of the shared buffers

// Compared with displayUnit in the database header, so the order must match the numbers stored
// there.
enum DisplayUnit { kOwnUnit, kMils, kInches, kCentimetres, kMillimetres, kMicrons, kBaseUnits };

struct UnitName {
  std::string_view name;
  double inches;
};
constexpr UnitName kUnitNames[] = {
    {"mil", 0.001},
    {"mils", 0.001},
    {"in", 1},
    {"inch", 1},
    {"inches", 1},
    {"\"", 1},
    {"cm", 1 / 2.54},
    {"mm", 1 / 25.4},
    {"um", 0.001 / 25.4},
    {"\u00B5m", 0.001 / 25.4},
    {"\u03BCm", 0.001 / 25.4},  // the Greek letter, which looks the same
    {"micron", 0.001 / 25.4},
    {"microns", 0.001 / 25.4},
};

// Shortens the view only; it still points into the caller's text.
std::string_view trimmed(std::string_view text) {
  const auto isBlank = [](char c) { return c == ' ' || c == '\t'; };
  while (!text.empty() && isBlank(text.front())) text.remove_prefix(1);
  while (!text.empty() && isBlank(text.back())) text.remove_suffix(1);
  return text;
}

/// How many base units one of the unit is that follows a number; 0 for a name that is none.
double baseUnitsIn(std::string_view unit) {
  const dbView& header = activeDb->header;
  // A bare number is in the unit the database displays. With displayPerBase 0.01, one displayed
  // unit is 100 base units.
  if (unit.empty()) return header.displayUnit == kBaseUnits ? 1 : 1 / header.displayPerBase;
  const auto named = std::ranges::find_if(
      kUnitNames, [unit](const UnitName& known) { return platform::sameName(known.name, unit); });
  return named == std::end(kUnitNames) ? 0 : named->inches / header.baseUnitInches;
}

/// Takes a fraction such as "1/3" off the front of `text`; 0 when it does not begin with one.
double takeFraction(std::string_view& text) {
  // `text` moves on only when a whole fraction was read. "1/3 mm" returns a third and leaves "mm";
  // plain "mm" returns 0 and stays, to be looked up as a unit.
  const char* const end = text.data() + text.size();
  int over = 0, under = 0;
  const char* const slash = std::from_chars(text.data(), end, over).ptr;
  // A failed read leaves `over` at 0. The end is tested before the character is read, since the
  // view need not be terminated.
  if (over <= 0 || slash == end || *slash != '/') return 0;
  const char* const rest = std::from_chars(slash + 1, end, under).ptr;
  if (under <= 0) return 0;
  text = trimmed({rest, size_t(end - rest)});
  return double(over) / under;
}

// Reads a number, an optional fraction and an optional unit. Whatever cannot be read or is too
// large comes back as kNoCoordinate, which callers must test for.
int lengthOf(std::string_view text) {
  text = trimmed(text);
  // std::from_chars does not accept a leading plus.
  if (text.starts_with('+')) text.remove_prefix(1);
  const char* const end = text.data() + text.size();
  double number = 0;
  // Does not depend on the locale, and takes no exponent: "1e3" reads as 1 followed by the unknown
  // unit "e3", which is refused.
  const auto [rest, error] = std::from_chars(text.data(), end, number, std::chars_format::fixed);
  // std::from_chars also accepts "inf" and "nan".
  if (error != std::errc{} || !std::isfinite(number)) return kNoCoordinate;
  std::string_view name = trimmed({rest, size_t(end - rest)});
  // The fraction takes the sign of the number, so "-8 1/3" is -8.333 and not -7.667. It has to
  // come off before the rest is looked up as a unit.
  number += std::copysign(takeFraction(name), number);  // grids are shown as "8 1/3"
  const double unit = baseUnitsIn(name);
  // Checked before rounding, so that no real length can equal the marker for none.
  if (unit == 0 || std::abs(number * unit) >= kNoCoordinate) return kNoCoordinate;
  return rounded(number * unit);
}

/// The value in a shared buffer, with the decimal point that it has in every country.
char* textOf(int value) {
  char* const text = MemStr();
  // Leaves room for the closing 0.
  char* const end = text + kTextLength - 1;
  const dbView& header = activeDb->header;
  const double shown = value * header.displayPerBase;
  if (header.displayUnit == kBaseUnits) {
    *std::to_chars(text, end, value).ptr = 0;
  } else if (header.displayDigits == 0) {
    // Rounds to the nearest whole number, with halves going towards zero: 2.5 becomes 2.9999999
    // and is cut to 2.
    const int whole = truncated(value < 0 ? shown - 0.4999999 : shown + 0.4999999);
    *std::to_chars(text, end, whole).ptr = 0;
  } else {
    char* last =
        std::to_chars(text, end, shown, std::chars_format::fixed, header.displayDigits).ptr;
    *last-- = 0;
    // Limits the stripping to decimals, so zeros before the point survive. Inches keep three
    // places: 1.50000 becomes 1.500. Elsewhere 2.000 becomes "2.", and the point stays.
    int zeros = header.displayDigits - (header.displayUnit == kInches ? 3 : 0);
    for (; zeros > 0 && *last == '0'; --zeros) *last-- = 0;
  }
  return text;
}

}  // namespace

const char* BaseToStr(int value) {
  requireDb(5222201, 41);
  return textOf(value);
}

// Like BaseToStr, but without the bare point that textOf can leave: "2." becomes "2". The text is
// never empty, so its last character can be read.
const char* UiUnitsFromBase(int value) {
  requireDb(5222204, 44);
  char* const text = textOf(value);
  if (const size_t length = std::strlen(text); text[length - 1] == '.') text[length - 1] = 0;
  return text;
}

// Gives kNoCoordinate for text that is no length. The second argument is ignored.
int UiUnitsToBase(const char* text, int) {
  requireDb(5222202, 42);
  return lengthOf(text);
}

void UiUnitPairToBase(const char* text, int* first, int* second) {
  requireDb(5222203, 43);
  const std::string_view pair = text;
  // Without a comma this is the whole length: the text is then the first value, and the second
  // becomes kNoCoordinate.
  const size_t comma = std::min(pair.find(','), pair.size());
  *first = lengthOf(pair.substr(0, comma));
  *second = comma == pair.size() ? kNoCoordinate : lengthOf(pair.substr(comma + 1));
}

// 12 and 18 leave the rests 12, 6 and 0, so the result is 6. The first test avoids a division by 0
// and returns `a`.
int gcd(int a, int b) {
  if (b == 0) return a;
  while (const int rest = a % b) {
    a = b;
    b = rest;
  }
  return b;
}

int BaseLCM(int a, int b) {
  if (a == 0 || b == 0) return 0;
  // Divided first to keep the product small, and the limit is tested by division before
  // multiplying. 12 and 18 give 2 * 18 = 36. A multiple too large for a coordinate returns 0, as a
  // zero argument does.
  const int quotient = a / gcd(a, b);
  return kNoCoordinate / quotient > b ? b * quotient : 0;
}

// Cuts towards zero, since % keeps the sign: with resolution 10, 17 becomes 10 and -17 becomes
// -10. Unlike the conversions above, this does not call requireDb, so a database must already be
// open, with a resolution other than 0.
int BaseTruncUnit(int value) { return value - value % activeDb->header.resolution; }

// Always upwards: with resolution 10, 17 becomes 20 and -17 becomes -10. The sum is made in 64
// bits and clamped, because the next step can lie beyond an int.
int BaseCeilUnit(int value) {
  const int rest = value % activeDb->header.resolution;
  return rest > 0 ? clamped(int64_t{value} - rest + activeDb->header.resolution) : value - rest;
}

// From 0 to 996. Signs and the last two digits are dropped, so points close together often share a
// value: (250, 120) gives 2 * 3 + 1 * 5 = 11. Equal hashes do not mean equal points.
int PointHash(int x, int y) {
  return int((std::abs(int64_t{x}) / 100 * 3 + std::abs(int64_t{y}) / 100 * 5) % 997);
}
