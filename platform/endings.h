// What tells the type of a file: the end of its name.
#pragma once

#include <string_view>

namespace platform {

/// With its point; "" when there is none, as in "lights v1.1": none has a digit or a blank.
constexpr std::string_view endingOf(std::string_view name) {
  const size_t point = name.find_last_of("./\\");
  if (point == name.npos || name[point] != '.') return {};
  return name.find_first_of("0123456789 ", point) == name.npos ? name.substr(point) : "";
}

}  // namespace platform
