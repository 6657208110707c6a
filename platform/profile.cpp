/*
 * Reads and edits settings as one text in memory. A single search, line by line, gives the place
 * of an entry, and reading, replacing, adding and removing all build on it. Changes are applied
 * one after another to the text, which is written once at the end and only if it differs. The
 * views that the search returns point into the text and must not be used after it changes.
 */
#include "platform/profile.h"

#include <algorithm>
#include <vector>

#include "platform/files.h"

namespace platform {
namespace {

std::string_view trimmed(std::string_view text) {
  const size_t first = text.find_first_not_of(" \t\r\n");
  if (first == std::string_view::npos) return {};
  return text.substr(first, text.find_last_not_of(" \t\r\n") + 1 - first);
}

std::string_view unquoted(std::string_view text) {
  const bool isQuoted = text.size() >= 2 && text.front() == text.back() &&
                        (text.front() == '"' || text.front() == '\'');
  return isQuoted ? text.substr(1, text.size() - 2) : text;
}

/// Where an entry stands in a file's text, or where it would be added.
struct Place {
  size_t begin = std::string::npos;  ///< npos: there is no such section
  size_t length = 0;                 ///< with the line end; 0: there is no such entry
  std::string_view value;
};

/// A new entry goes behind the last one of its section, before the empty lines that follow.
Place findEntry(std::string_view content, std::string_view section, std::string_view key) {
  Place place;
  for (size_t begin = 0; begin < content.size();) {
    // Without a final line end, npos is cut to the last character, so the line reaches the end of
    // the text.
    const size_t end = std::min(content.find('\n', begin), content.size() - 1) + 1;
    const ProfileLine line = profileLine(content.substr(begin, end - begin));
    const bool isInside = place.begin != std::string::npos;
    if (line.kind == ProfileLine::kSection) {
      if (isInside) break;
      if (sameName(line.key, section)) place.begin = end;
    } else if (isInside && line.kind == ProfileLine::kEntry) {
      if (sameName(line.key, key)) return {begin, end - begin, line.value};
      // With the lines [a], x=1, an empty one and [b], each ending in "\n", a search for y in a
      // stops with begin 8 and length 0: behind x=1 and before the empty line.
      place.begin = end;
    }
    begin = end;
  }
  return place;
}

void setEntry(std::string& content, std::string_view section, std::string_view key,
              std::string_view value) {
  const std::string lineEnd = content.find("\r\n") == std::string::npos ? "\n" : "\r\n";
  // This must precede the search, or a new entry could be joined to an unfinished last line.
  if (!content.empty() && content.back() != '\n') content += lineEnd;
  const Place place = findEntry(content, section, key);
  if (place.length > 0 && place.value == value) return;  // as it was written
  const std::string line = std::string(key) + "=" + std::string(value) + lineEnd;
  if (place.begin == std::string::npos) {
    content += "[" + std::string(section) + "]" + lineEnd + line;
  } else {
    // Length 0 makes this an insertion. Otherwise the whole line goes, and the key takes the
    // caller's spelling.
    content.replace(place.begin, place.length, line);
  }
}

void removeEntry(std::string& content, std::string_view section, std::string_view key) {
  const Place place = findEntry(content, section, key);
  // Without a section `begin` is npos, with which erase would throw.
  if (place.length > 0) content.erase(place.begin, place.length);
}

bool replaceFile(std::string_view file, std::string_view content) {
  SafeWriter writer(file);
  writer.write(content);
  return writer.commit();
}

}  // namespace

ProfileLine profileLine(std::string_view line) {
  if (line.starts_with('#')) return {};
  line = trimmed(line);
  if (line.empty()) return {};
  if (line.front() == '[') {
    // Without a ']' the count becomes huge, and the rest of the line is the name.
    return {ProfileLine::kSection, line.substr(1, line.find(']') - 1), {}};
  }
  const size_t equals = line.find('=');
  if (equals == std::string_view::npos) return {ProfileLine::kEntry, line, {}};
  return {ProfileLine::kEntry, trimmed(line.substr(0, equals)), trimmed(line.substr(equals + 1))};
}

std::string profileValue(std::string_view file, std::string_view section, std::string_view key) {
  std::string content;
  if (!readFile(file, content)) return {};
  // The value is copied because it points into the local text.
  return std::string(unquoted(findEntry(content, section, key).value));
}

bool changeProfile(std::string_view file, std::string_view section,
                   const std::vector<ProfileChange>& changes) {
  std::string content;
  // A missing file starts as an empty text. One that exists but cannot be read must stop the
  // change, or the new text would replace all its entries.
  if (fileExists(file) && !readFile(file, content)) return false;
  const std::string before = content;
  for (const ProfileChange& change : changes)
    change.value ? setEntry(content, section, change.key, *change.value)
                 : removeEntry(content, section, change.key);
  return content == before || replaceFile(file, content);  // spares the disk
}

}  // namespace platform
