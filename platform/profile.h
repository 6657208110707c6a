// Settings files: "[section]" lines, each followed by its "key=value" lines.
//
// Sections and keys are found without regard to case, the first of a name counts. Lines that
// begin with '#' or ';' are comments. Whoever writes a value leaves every other line as it is.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

struct ProfileLine {
  enum Kind { kNothing, kSection, kEntry } kind = kNothing;
  std::string_view key;    ///< or the section's name
  std::string_view value;  ///< blanks around it and around the key are gone
};

/// Takes one line apart; the parts are views into it.
ProfileLine profileLine(std::string_view line);

/// Empty when the file, the section or the key is missing. One pair of quotes is removed.
std::string profileValue(std::string_view file, std::string_view section, std::string_view key);

struct ProfileChange {
  std::string key;
  std::optional<std::string> value;  ///< none removes the entry
};
/// Makes all the changes, in their order, or none. False when the file cannot be written.
bool changeProfile(std::string_view file, std::string_view section,
                   const std::vector<ProfileChange>& changes);

}  // namespace platform
