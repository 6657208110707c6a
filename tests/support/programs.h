// The suite's programs, started through a shell.
#pragma once

#include <iomanip>
#include <sstream>
#include <string>

#include "platform/files.h"

/// Its path in quotes: the folder that the suite was built in may have a space in its name.
inline std::string shellPathOf(const std::string& program) {
  std::ostringstream path;
  path << std::quoted(platform::suiteProgramFolder() + "/" + program);
  return path.str();
}
