// Reading a form.
#include <charconv>

#include "editor/dialogs/forms/form.h"
#include "editor/sheets/sheets.h"
#include "messages/edits.h"
#include "messages/library.h"
#include "platform/dialogs.h"
#include "platform/text.h"
#include "zibdb.h"

namespace dialogs {

namespace {

using namespace texts::dialog_kit;

// A three-state box reports this while it is neither on nor off; decision() turns it into an empty
// result.
constexpr int kUndecided = 2;

constexpr int kLongestLength = 1 << 28;  ///< sums of a few still fit an int
constexpr int kFarthestInInches = 0x3FFFFFF, kFarthestInMetres = 0x55FFFFF;

// Empty when the length is beyond the limit in either direction; exactly 1 << 28 (268435456) still
// passes.
std::optional<int> lengthIn(const std::string& text) {
  const int value = UiUnitsToBase(text.c_str(), 0);
  return std::abs(value) > kLongestLength ? std::nullopt : std::optional(value);
}

// Trims spaces only, so tabs and inner spaces stay: " a b " has its first letter at 1 and its last
// at 3, which gives a substring of 3 characters, "a b".
std::string withoutBlanks(const std::string& text) {
  const size_t first = text.find_first_not_of(' ');
  if (first == std::string::npos) return {};
  return text.substr(first, text.find_last_not_of(' ') + 1 - first);
}

}  // namespace

// Null for an id that the form lacks and for a greyed field alike. Most readers below start here,
// which is why a greyed field reads as if it held nothing.
const Form::Field* Form::usable(int id) const {
  const auto field = fields_.find(id);
  return field != fields_.end() && field->second.enabled ? &field->second : nullptr;
}

// Throws for an id that was never added, so callers check usable() first.
std::string Form::evenIfGreyed(int id) const {
  return platform::controlText(UDWindow(), fields_.at(id).control);
}

std::string Form::wholeText(int id) const {
  if (!usable(id)) return "";
  // What was there already is as the board has it.
  return isTouched(id) ? platform::withoutTwins(evenIfGreyed(id)) : evenIfGreyed(id);
}

std::string Form::text(int id) const {
  const std::string text = withoutBlanks(wholeText(id));
  // Only a touched field is held to the limit; a longer name that was already there must not block
  // the dialog.
  if (text.size() > kMaxNameLength && isTouched(id)) refuse(id, texts::typed_names::kTooLong);
  return text;
}

// Unlike text(), this neither replaces twins nor limits the length.
std::string Form::fileName(int id) const {
  return usable(id) ? withoutBlanks(evenIfGreyed(id)) : "";
}

// Compares contents, not keystrokes: a field that was changed and then changed back counts as
// untouched.
bool Form::isTouched(int id) const {
  const Field* field = usable(id);
  return field && evenIfGreyed(id) != field->shown;
}

bool Form::isTypedIn(int id) const {
  const Field* field = usable(id);
  return field && platform::isControlTypedIn(UDWindow(), field->control);
}

// Empty both for an untouched field and for one that was cleared, so a caller cannot tell these
// apart.
std::optional<std::string> Form::typed(int id) const {
  if (!isTouched(id) || text(id).empty()) return {};
  return text(id);
}

std::optional<Point> Form::lengths(int id) const {
  const Field* field = usable(id);
  if (!field) return {};
  // An untouched field gives back the stored value instead of parsing its text, so rounding in the
  // display cannot alter it.
  if (!isTouched(id) && field->exact) return field->exact;
  const std::string given = text(id);
  // In a grid field "25,50" gives x 25 and y 50, while "25" alone serves for both. Other fields
  // pass their whole text on, comma included.
  const size_t comma = field->isGrid ? given.find(',') : given.npos;
  const std::optional<int> x = lengthIn(given.substr(0, comma));
  const std::optional<int> y = comma == given.npos ? x : lengthIn(given.substr(comma + 1));
  if (!x || !y) return {};
  return Point{*x, *y};
}

// A blank field is no error and gives nothing; text that cannot be read as a length is refused.
std::optional<Point> Form::grid(int id, Text complaint) const {
  if (text(id).empty()) return {};
  const std::optional<Point> value = lengths(id);
  if (!value) refuse(id, complaint);
  return value;
}

std::optional<int> Form::length(int id, Text complaint) const {
  const std::optional<Point> value = grid(id, complaint);
  return value ? std::optional(value->x) : std::nullopt;
}

std::optional<int> Form::length(int id, int message) const { return length(id, LangStr(message)); }

std::optional<int> Form::size(int id, int message) const {
  const std::optional<int> value = length(id, message);
  // A negative size that was there before passes through unchanged; only a typed one is refused.
  if (isTouched(id) && value.value_or(0) < 0) refuse(id, message);
  return value;
}

std::optional<int> Form::coordinate(int id, int message, int origin) const {
  const std::optional<int> relative = length(id, message);
  if (!relative) return {};
  // The field is relative to the origin and the result is absolute: 200 with an origin of 1000
  // gives 1200. The sum is made in 64 bits so that it cannot overflow before the range is checked.
  const int64_t value = int64_t{*relative} + origin;
  const int farthest = boardHeader().flags & kBoardMetric ? kFarthestInMetres : kFarthestInInches;
  if (isTouched(id) && std::abs(value) > farthest) refuse(id, message);
  return int(value);
}

std::optional<int> Form::number(int id, int low, int high, Text complaint) const {
  const std::string given = text(id);
  if (given.empty()) return {};
  int value = 0;
  const char* const end = given.data() + given.size();
  const auto [rest, error] = std::from_chars(given.data(), end, value);
  // The range binds only a touched field. The text must still be a whole number to its very end:
  // "12a" leaves a rest and is refused, as is a number too large for an int.
  const bool isInRange = (value >= low && value <= high) || !isTouched(id);
  if (error == std::errc{} && rest == end && isInRange) return value;
  if (!complaint.empty()) refuse(id, complaint);
  // The complaint names the field by its label without the shortcut mark and colon: "&Group:"
  // becomes "Group".
  std::string name = platform::controlText(UDWindow(), id);
  std::erase(name, '&');
  if (name.ends_with(':')) name.pop_back();
  refuse(id, kOutOfRange, name, low, high);
}

// Untouched and cleared fields both give nothing, so the caller's records can keep their rotation.
std::optional<int> Form::rotation(int id, int message) const {
  const std::optional<std::string> given = typed(id);
  if (!given) return {};
  int value = 0;
  if (!ParseRotation(given->c_str(), &value)) refuse(id, message);
  return value;
}

std::optional<int> Form::listValue(int id) const {
  const Field* field = usable(id);
  if (!field) return {};
  // What was typed over an entry leaves it selected.
  const int entry = platform::selectedEntry(UDWindow(), field->control);
  // The selected entry counts only while the control still shows that entry's own text.
  if (entry < 0 || platform::entryText(UDWindow(), field->control, entry) != evenIfGreyed(id))
    return {};
  return UDGetComboValue(id);
}

// Searches from the end, so the last of several equal values wins; -1 when there is none.
int Form::entryWith(const Field& list, int value) const {
  int entry = platform::entryCount(UDWindow(), list.control) - 1;
  while (entry >= 0 && platform::entryData(UDWindow(), list.control, entry) != value) --entry;
  return entry;
}

bool Form::isChosen(int list, int value) const {
  const Field& field = fields_.at(list);
  const int entry = entryWith(field, value);
  return entry >= 0 && platform::isEntrySelected(UDWindow(), field.control, entry);
}

// Greyed boxes are read as well, and an undecided one counts as not checked.
bool Form::isChecked(int id) const { return fields_.contains(id) && UDIsButtonChecked(id) == 1; }

// Empty means that the records keep what they have, whether the box is greyed or undecided.
std::optional<bool> Form::decision(int id) const {
  if (!usable(id) || UDIsButtonChecked(id) == kUndecided) return {};
  return isChecked(id);
}

// Each decided box puts its flag into either `set` or `clear`, and an inverted box swaps the two:
// ticking it clears the flag. An undecided box puts it into neither, so each record keeps its own
// bit.
FlagChange Form::flags(std::span<const FlagBox> boxes) const {
  FlagChange change;
  for (const FlagBox& box : boxes)
    if (const std::optional<bool> checked = decision(box.id))
      (*checked != box.inverted ? change.set : change.clear) |= box.flag;
  return change;
}

std::optional<int> Form::chosen(std::span<const Option> options) const {
  for (const Option& option : options)
    if (isChecked(option.id)) return option.value;
  return {};
}

}  // namespace dialogs
