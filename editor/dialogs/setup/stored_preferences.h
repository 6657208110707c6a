// Writing what a setup dialog has accepted into the settings file or the board.
#pragma once

#include <cstring>
#include <string>

#include "zibdb/database.h"
#include "zibdb/message_format.h"
#include "zibdb/settings.h"

namespace dialogs {

struct StoredPreference {
  StoredPreference(const char* name, const std::string& text) : key(name), value(text) {}
  StoredPreference(const char* name, int number) : key(name), value(std::to_string(number)) {}
  StoredPreference(const char* name, double real) : key(name), value(filledText("%f", {real})) {}

  std::string key, value;
};

inline void storePreferences(std::initializer_list<StoredPreference> preferences) {
  std::vector<platform::ProfileChange> changes;
  for (const StoredPreference& one : preferences) changes.push_back({one.key, one.value});
  changePreferences("PREFERENCES", changes);
}

/// As changeHeader; a board whose settings are others afterwards asks to be saved.
template <class Change>
void changeBoardSettings(Change change) {
  changeHeader([&](dbView& header) {
    change(header);
    if (std::memcmp(&header, &boardHeader(), sizeof header) != 0) header.modified = 1;
  });
}

}  // namespace dialogs
