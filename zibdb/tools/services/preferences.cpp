// Single keys of "vantry.ini", for whoever needs one without reading the file.
#include <algorithm>
#include <cstdlib>
#include <string>

#include "platform/clock.h"
#include "platform/files.h"
#include "platform/own_files.h"
#include "zibdb/base.h"
#include "zibdb/config.h"
#include "zibdb/settings.h"
#include "zibdb/tools.h"

namespace {

std::string personalFile() { return platform::personalFolder() + "/vantry.ini"; }
std::string installedFile() { return platform::installationFolder() + "/vantry.ini"; }

/// Empty while there is none.
std::string preferencesFile() {
  for (const std::string& file : {personalFile(), installedFile()})
    if (platform::fileExists(file)) return platform::resolved(file);
  char path[kPathSize];
  return SwFindFile("vantry.ini", path) ? path : "";
}

/// What came with the suite goes with it, so the first change makes a personal copy. Only an
/// installation that was chosen on purpose keeps its settings itself.
std::string fileToChange() {
  const std::string file = preferencesFile();
  if (file != platform::resolved(installedFile())) return file;
  if (std::getenv("VANTRY_DATA") && platform::canWrite(file)) return file;
  std::string settings;
  platform::makeFolder(platform::personalFolder());
  platform::SafeWriter copy(personalFile());
  const bool isCopied = platform::readFile(file, settings) && copy.write(settings) && copy.commit();
  return isCopied ? personalFile() : "";
}

}  // namespace

void UGetProfileString(const char* section, const char* key, char* value, int size) {
  if (size <= 0) return;
  const std::string file = preferencesFile();
  if (file.empty() && DebugMode) OutFormat("UGetProfileString: Can't find INI file");
  std::string text = platform::profileValue(file, section, key);
  text.resize(std::min({text.size(), text.find(';'), size_t(size - 1)}));
  value[text.copy(value, text.size())] = '\0';
}

bool changePreferences(const char* section, const std::vector<platform::ProfileChange>& changes) {
  const std::string file = fileToChange();
  if (!file.empty() && platform::changeProfile(file, section, changes)) return true;
  LogStrStr("Cannot write ", file.empty() ? "vantry.ini" : file.c_str());
  return false;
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
