/*
 * Builds a text from machine, process number and start time, and later judges from such a text
 * whether that process still runs. The start time is needed because numbers are given out again.
 * For readers on other machines, one side renews the time of a file and the other measures its
 * age.
 */
#include "platform/process_mark.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <climits>
#include <csignal>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <functional>
#include <sstream>
#include <utility>

#include "platform/own_files.h"

namespace platform {
namespace {

std::string contentOf(const std::string& path) {
  std::string content;
  readFile(path, content);
  return content;
}

std::string shortened(const std::string& text) {
  std::ostringstream digits;
  digits << std::hex << std::hash<std::string>{}(text);
  return digits.str();
}

/// Within a machine, containers may count their processes for themselves. It may get another name
/// while the process runs, whose mark stays.
const std::string& machine() {
  static const std::string machine = [] {
    char name[HOST_NAME_MAX + 1] = {};
    gethostname(name, HOST_NAME_MAX);
    std::error_code ignored;
    const std::string count = std::filesystem::read_symlink("/proc/self/ns/pid", ignored).string();
    return shortened(contentOf("/etc/machine-id") + name + count);
  }();
  return machine;
}

/// Another one for each process that ever has this number; "" when the system tells nothing.
std::string startOf(long process) {
  constexpr int kStateToStart = 19;  // fields
  const std::string status = contentOf("/proc/" + std::to_string(process) + "/stat");
  // The program's name stands in parentheses and may itself hold blanks or ')', so reading starts
  // behind the last one. For an empty text size() - 1 wraps round, and adding 1 gives 0.
  std::istringstream fields(status.substr(std::min(status.rfind(')'), status.size() - 1) + 1));
  std::string state, start;
  fields >> state >> start;
  // The first field after the state is already in `start`; 18 more reads reach the 19th, the start
  // time counted from boot.
  for (int field = 1; field < kStateToStart; ++field) fields >> start;
  if (state == "Z") return "ended";  // nobody has asked for its status yet
  return start.empty() ? "" : shortened(contentOf("/proc/sys/kernel/random/boot_id") + start);
}

}  // namespace

std::string processMark() {
  return machine() + '-' + std::to_string(getpid()) + '-' + startOf(getpid());
}

Life lifeOf(std::string_view mark) {
  std::istringstream parts{std::string(mark)};
  std::string where, process, start;
  std::getline(parts, where, '-'), std::getline(parts, process, '-'),
      std::getline(parts, start, '-');
  const bool isNumber = where == mark && where.find_first_not_of("0123456789") == where.npos;
  if (isNumber && !where.empty()) process = std::exchange(where, machine());  // of older programs
  if (where != machine()) return Life::Unknown;
  const long number = std::strtol(process.c_str(), nullptr, 10);
  // Numbers up to 0 would address process groups. Signal 0 only tests, and an error such as a
  // missing permission still means that the process exists.
  if (number <= 0 || (kill(pid_t(number), 0) != 0 && errno == ESRCH)) return Life::Ended;
  const std::string now = startOf(number);
  if (now.empty() || now == start) return Life::Running;
  // A bare number brings no start time, so a reused number cannot be told from the old process.
  return start.empty() ? Life::Unknown : Life::Ended;
}

bool refreshSign(const std::string& file) {
  return utimensat(AT_FDCWD, resolved(file).c_str(), nullptr, 0) == 0;
}

int64_t ageOfSign(const std::string& file) {
  // A file made now in the same folder gets its time from the clock that stamped the sign. The
  // local clock serves only when that file cannot be made.
  const std::string now = passingName(file.substr(0, file.rfind('/') + 1), "now");
  const bool hasClock = claimFile(now, {});
  const int64_t time = hasClock ? fileTime(now) : std::time(nullptr);
  if (hasClock) removeFile(now);
  const int64_t signing = fileTime(file);
  return signing != 0 ? time - signing : 0;
}

}  // namespace platform
