// Texts as files have them: lines end with a carriage return and a line feed.
#pragma once

#include <string>

#include "platform/files.h"

/// False: the file could not be written, and one of that name is as it was.
inline bool writeTextFile(const std::string& path, const std::string& text) {
  std::string bytes;
  for (const char letter : platform::utf8(text))
    bytes += letter == '\n' ? std::string("\r\n") : std::string(1, letter);
  platform::SafeWriter file(path);
  return file.isOpen() && file.write(bytes) && file.commit();
}
