/*
 * Reads one named section into a table when constructed and answers typed questions from it until
 * the destructor frees it. The typed readers all go through text, a search in which the first
 * matching entry wins, so a missing key turns into an empty text and from there into false or 0.
 * The writeSetting functions work apart from any table and format a number as text for the file.
 */
#include "editor/shell/settings/settings_section.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <iterator>

#include "platform/files.h"
#include "zibdb/tools.h"

SettingsSection::SettingsSection(const char* name) : table_(std::make_unique<ProfileSection>()) {
  ComIniGetProfileSection(name, table_.get());
}

SettingsSection::~SettingsSection() { ComIniFreeProfileSection(table_.get()); }

std::string SettingsSection::text(const char* key) const {
  for (int i = 0; i < table_->count; ++i)
    if (platform::sameName(table_->entry[i].key, key)) return table_->entry[i].value;
  return "";
}

bool SettingsSection::isTrue(const char* key) const {
  constexpr const char* kTrueWords[] = {"YES", "Y", "TRUE", "PASS", "1"};
  return std::any_of(
      std::begin(kTrueWords), std::end(kTrueWords),
      [value = text(key)](const char* word) { return platform::sameName(value, word); });
}

int SettingsSection::number(const char* key) const { return std::atoi(text(key).c_str()); }

double SettingsSection::real(const char* key) const {
  const std::string value = text(key);
  double number = 0;
  // Reading stops at the first character that does not fit, so "12mm" gives 12, and a text without
  // a number leaves the 0.
  std::from_chars(value.data(), value.data() + value.size(), number);
  return number;
}

void writeSetting(const char* section, const char* key, int value) {
  USetProfileString(section, key, std::to_string(value).c_str());
}

void writeSetting(const char* section, const char* key, double value) {
  constexpr int kDigits = 6;
  char text[512];  // with a point in every country
  *std::to_chars(text, std::end(text) - 1, value, std::chars_format::fixed, kDigits).ptr = '\0';
  USetProfileString(section, key, text);
}
