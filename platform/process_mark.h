// The mark of a running process, for files that others find.
//
// They may find it from another machine, on a share, or after a restart, when the number of the
// process has gone to another program.
#pragma once

#include <string>
#include <string_view>

namespace platform {

std::string processMark();  ///< this one's: letters, digits and '-', and fit for the name of a file

enum class Life { Running, Ended, Unknown };

/// Of the process whose mark the text begins with. Unknown: on another machine.
Life lifeOf(std::string_view mark);

}  // namespace platform
