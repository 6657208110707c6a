// Single keys of "vantry.ini", for whoever needs one without reading the file.
#include <algorithm>
#include <string>

#include "platform/clock.h"
#include "platform/files.h"
#include "zibdb/base.h"
#include "zibdb/config.h"
#include "zibdb/settings.h"
#include "zibdb/tools.h"

namespace {

/// Looked for until it is found, then kept. Empty while there is none.
const std::string& preferencesFile() {
  static std::string found;
  if (!found.empty()) return found;
  char path[kPathSize];
  const std::string installed = platform::installationFolder() + "/vantry.ini";
  if (platform::fileExists(installed)) {
    found = installed;
  } else if (SwFindFile("vantry.ini", path)) {
    found = path;
  }
  return found;
}

}  // namespace

void UGetProfileString(const char* section, const char* key, char* value, int size) {
  if (size <= 0) return;
  const std::string& file = preferencesFile();
  if (file.empty() && DebugMode) OutFormat("UGetProfileString: Can't find INI file");
  std::string text = platform::profileValue(file, section, key);
  text.resize(std::min({text.size(), text.find(';'), size_t(size - 1)}));
  value[text.copy(value, text.size())] = '\0';
}

void changePreferences(const char* section, const std::vector<platform::ProfileChange>& changes) {
  const std::string& file = preferencesFile();
  if (file.empty()) return;
  if (!platform::changeProfile(file, section, changes)) LogStrStr("Cannot write ", file.c_str());
}

void USetProfileString(const char* section, const char* key, const char* value) {
  if (!section || !key) return;  // nothing is held back that could be flushed
  changePreferences(section, {{key, value ? std::optional<std::string>(value) : std::nullopt}});
}

int UGetProfileBool(const char* section, const char* key) {
  char value[256];
  UGetProfileString(section, key, value, sizeof value);
  const auto isValue = [&](const char* word) { return platform::sameName(value, word); };
  constexpr const char* kTrueWords[] = {"YES", "Y", "TRUE", "PASS", "1"};
  return std::any_of(std::begin(kTrueWords), std::end(kTrueWords), isValue);
}

int UGetTicks() { return int(platform::ticks()); }
