#include "platform/process_mark.h"

#include <unistd.h>

#include <array>
#include <cerrno>
#include <climits>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <sstream>

#include "platform/files.h"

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

/// Within a machine, containers may count their processes for themselves.
std::string machine() {
  char name[HOST_NAME_MAX + 1] = {};
  gethostname(name, HOST_NAME_MAX);
  std::error_code ignored;
  const std::string count = std::filesystem::read_symlink("/proc/self/ns/pid", ignored).string();
  return shortened(contentOf("/etc/machine-id") + name + count);
}

/// Another one for each process that ever has this number; "" when the system tells nothing.
std::string startOf(long process) {
  constexpr int kStateToStart = 19;  // fields
  const std::string status = contentOf("/proc/" + std::to_string(process) + "/stat");
  std::istringstream fields(status.substr(std::min(status.rfind(')'), status.size() - 1) + 1));
  std::string state, start;
  fields >> state >> start;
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
  if (where != machine()) return Life::Unknown;
  const long number = std::strtol(process.c_str(), nullptr, 10);
  if (number <= 0 || (kill(pid_t(number), 0) != 0 && errno == ESRCH)) return Life::Ended;
  const std::string now = startOf(number);
  return now.empty() || now == start ? Life::Running : Life::Ended;
}

}  // namespace platform
