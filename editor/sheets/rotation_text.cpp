// Rotations as people type and read them.
#include <algorithm>
#include <cstring>
#include <string>
#include <string_view>

#include "editor/base/lookups.h"
#include "editor/sheets/sheets.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/numbers.h"

namespace {

using namespace texts::rotation_text;

// Turns typed angles into minutes of a degree, 60 to a degree, and back into text. `scan` splits
// the text into digit groups, `read` converts them and checks the limits, and `parse` shows the
// message for a refused text. The last functions format an angle, step to the next one and round.
constexpr int kPerDegree = 60;
// Nineteen digits always fit in 64 bits, so `std::stoull` cannot overflow.
constexpr size_t kMostDigits = 19, kLongestText = 255;

/// "-10 30'" taken apart.
struct Typed {
  bool minus = false, apostrophe = false;
  char divider = 0;  ///< a point or a blank between the groups
  std::string first, second;
};

bool scan(std::string_view text, Typed& typed) {
  if (text.size() > kLongestText) return false;
  while (text.starts_with(' ')) text.remove_prefix(1);
  while (text.ends_with(' ')) text.remove_suffix(1);
  // A lone minus is not taken as a sign and is then refused as a bad character. Blank text passes
  // and reads as 0.
  typed.minus = text.size() > 1 && text[0] == '-';
  for (const char letter : text.substr(typed.minus)) {
    typed.apostrophe = letter == '\'';
    if (typed.apostrophe) break;
    // Only the first point or blank divides the groups; a second one is refused, as in "1.2.3".
    if ((letter == '.' || letter == ' ') && !typed.divider)
      typed.divider = letter;
    else if (letter >= '0' && letter <= '9')
      (typed.divider ? typed.second : typed.first) += letter;
    else
      return false;
  }
  return typed.first.size() <= kMostDigits && typed.second.size() <= kMostDigits;
}

uint64_t numberOf(const std::string& digits) { return digits.empty() ? 0 : std::stoull(digits); }

double minutesOfFraction(const std::string& digits, bool whole) {
  __uint128_t unit = 1;
  for (size_t i = 0; i < digits.size(); ++i) unit *= 10;
  // Sixty times a number of 19 digits needs more than 64 bits. For "10.05" the digits 05 give 5 *
  // 60 / 100 = 3 minutes, since the unit counts leading zeros. Whole minutes are cut off, not
  // rounded: 999 gives 59.
  const __uint128_t scaled = __uint128_t{numberOf(digits)} * kPerDegree;
  return whole ? double(scaled / unit) : double(scaled) / double(unit);
}

/// The message that refuses the text, or 0.
int read(const char* text, bool wholeMinutes, double& rotation) {
  Typed typed;
  if (!scan(text, typed)) return kBadCharacter;
  const auto first = double(numberOf(typed.first));
  // "90'" means 90 minutes. With a divider the first group is degrees, so "10 30" and "10 30'"
  // both give 630.
  if (typed.apostrophe && !typed.divider) {
    if (first > kFullTurn) return kMinutesBeyondTurn;
    rotation = first;
  } else {
    if (first * kPerDegree > kFullTurn) return kTooManyDegrees;
    const double minutes = typed.divider == '.' ? minutesOfFraction(typed.second, wholeMinutes)
                                                : double(numberOf(typed.second));
    if (minutes > kPerDegree) return kTooManyMinutes;
    rotation = first * kPerDegree + minutes;
    if (rotation > kFullTurn) return kTooManyDegrees;
  }
  // The sign comes last, so the limits above apply to the size of the angle in both directions.
  if (typed.minus) rotation = -rotation;
  return 0;
}

template <class Rotation>
int parse(const char* text, Rotation* rotation) {
  OutFormat("ParseRotation:1 string=%s", text);
  double value = 0;
  // A refused text shows its message and leaves `*rotation` as it was. For an `int` the fraction
  // is already cut to whole minutes.
  if (const int fault = read(text, std::is_integral_v<Rotation>, value)) {
    UMessage(LangStr(fault));
    return 0;
  }
  *rotation = Rotation(value);
  return 1;
}

}  // namespace

int ParseRotation(const char* text, int* rotation) { return parse(text, rotation); }
int ParseRotationDbl(const char* text, double* rotation) { return parse(text, rotation); }

// The caller's buffer must have room for the text and its final zero.
int FormatRotation(char* text, int rotation) {
  std::strcpy(text, rotationText(rotation).c_str());
  return 1;
}

int NextRotation(int rotation) {
  const int step = boardHeader().rotationStep, grid = boardHeader().rotationGrid;
  const int next = normalisedAngle(rotation + (step ? step : kQuarterTurn));
  // Goes to the nearest multiple of the grid, halves upwards: 100 on a grid of 60 gives 130 / 60 *
  // 60 = 120. A grid of 0 or 1 changes nothing and must not reach the division.
  return grid < 2 ? next : (next + grid / 2) / grid * grid;
}

// Anything smaller than one minute counts as no rotation, so 0.7 gives 0 and not 1.
int RotRound(double rotation) { return std::abs(rotation) < 1 ? 0 : int16_t(rounded(rotation)); }
