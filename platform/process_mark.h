// The mark of a running process, for files that others find.
//
// They may find it from another machine, on a share, or after a restart, when the number of the
// process has gone to another program.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace platform {

std::string processMark();  ///< this one's: letters, digits and '-', and fit for the name of a file

enum class Life { Running, Ended, Unknown };

/// Of the process whose mark the text begins with. Unknown: on another machine.
Life lifeOf(std::string_view mark);

/// A file with the mark tells those on other machines more, if its process refreshes it.
bool refreshSign(const std::string& file);  ///< false when it has gone

/// Seconds since then, by the clock of the disk, which may be another machine's. 0 when it has
/// gone.
int64_t ageOfSign(const std::string& file);

}  // namespace platform
