// The log "vantry.log" in the working directory: a line for each entry, begun with its time.
//
// The file is opened for every line, so that nothing is lost when the program ends at once. An
// entry that cannot be written is dropped.
#include <cstdio>
#include <ctime>
#include <string>

#include "messages/library.h"
#include "platform/files.h"
#include "platform/own_files.h"
#include "platform/text.h"
#include "zibdb/base.h"

namespace {

using namespace texts::database;

constexpr char kLogName[] = "vantry.log";
constexpr int64_t kLogLimit = 150000;
constexpr size_t kLongestLine = 255;

/// "Mon Jan 05 14:03:59 ", in English whatever the locale.
std::string timeStamp() {
  constexpr const char* kDays[] = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
  constexpr const char* kMonths[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                     "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  char text[64];
  std::snprintf(text, sizeof text, "%s %s %02d %02d:%02d:%02d ", kDays[local.tm_wday],
                kMonths[local.tm_mon], local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec);
  return text;
}

}  // namespace

void LogStrStr(const char* text, const char* data) {
  std::string line = timeStamp() + text + data;
  line.resize(platform::fitting(line, kLongestLine).size());
  OutStr(line.c_str());
  const platform::File log = platform::openOwnFile(kLogName, "a");
  if (log) std::fprintf(log.get(), "%s\n", line.c_str());
}

void LogStr(const char* text) { LogStrStr(text, ""); }

void LogReset() {
  platform::removeFile(kLogName);
  LogStr(LangStr(kNewLogMessage));
}

int LogTest() { return platform::fileSize(kLogName) < kLogLimit; }
