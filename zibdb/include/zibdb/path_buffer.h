// Writing into callers' path buffers.
#pragma once

#include <cstring>
#include <string_view>

#include "zibdb/config.h"

/// False when the path does not fit: the buffer is empty then, for a cut path names another file.
inline bool writePath(char* buffer, std::string_view path) {
  const bool fits = path.size() < kPathSize;
  if (!fits) path = "";
  std::memmove(buffer, path.data(), path.size());
  buffer[path.size()] = '\0';
  return fits;
}
