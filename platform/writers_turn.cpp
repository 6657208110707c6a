#include "platform/writers_turn.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <filesystem>
#include <thread>

#include "platform/own_files.h"

namespace platform {
namespace {

std::string folderBehindLinks(std::string_view name) {
  return std::filesystem::path(nameBehindLinks(name)).parent_path().string();
}

bool isTaken(int folder) {
  return folder >= 0 && flock(folder, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
}

}  // namespace

WritersTurn::WritersTurn(std::string_view name)
    : folder_(open(folderBehindLinks(name).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
  constexpr std::chrono::milliseconds kPatience{10'000}, kPause{5};
  const auto end = std::chrono::steady_clock::now() + kPatience;
  while (!(isOurs_ = !isTaken(folder_)) && std::chrono::steady_clock::now() < end)
    std::this_thread::sleep_for(kPause);
}

WritersTurn::~WritersTurn() {
  if (folder_ >= 0) close(folder_);
}

}  // namespace platform
