#include "platform/writers_turn.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <filesystem>
#include <thread>

#include "platform/own_files.h"
#include "platform/process_mark.h"

namespace platform {
namespace {

std::string folderBehindLinks(std::string_view name) {
  return std::filesystem::path(nameBehindLinks(name)).parent_path().string();
}

bool isLockedByOthers(int folder) {
  return folder >= 0 && flock(folder, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
}

/// Whose sign it is has ended, or it is ours and was left when it could not be removed. On another
/// machine only its age tells; and that of a sign whose maker was killed before he could sign.
bool isLeft(const std::string& sign) {
  constexpr int64_t kLongestTurn = 60, kLongestSigning = 5;  // seconds
  std::string owner;
  const bool isUnsigned = readFile(sign, owner) && owner.empty();
  const Life life = lifeOf(owner);
  if (life != Life::Unknown) return life == Life::Ended || owner == processMark();
  return ageOfSign(sign) > (isUnsigned ? kLongestSigning : kLongestTurn);
}

/// The sign that counts in place of one that is left; "" while that counts itself.
std::string nextTo(const std::string& sign) {
  const int64_t time = fileTime(sign);
  return time != 0 && isLeft(sign) ? sign + "-" + std::to_string(time) : "";
}

}  // namespace

WritersTurn::WritersTurn(std::string_view name)
    : signs_{folderBehindLinks(name) + "/.vantry.writing"},
      folder_(open(folderBehindLinks(name).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
  constexpr std::chrono::milliseconds kPatience{10'000}, kPause{10};
  const auto end = std::chrono::steady_clock::now() + kPatience;
  while (!take() && std::chrono::steady_clock::now() < end) std::this_thread::sleep_for(kPause);
}

/// Our own goes last: until then nobody else can have passed the others by.
WritersTurn::~WritersTurn() {
  std::string owner;
  if (hasSign_ && readFile(signs_.back(), owner) && owner == processMark())
    for (const std::string& sign : signs_) removeFile(sign);
  if (folder_ >= 0) close(folder_);
}

/// Where no sign can be made, nothing can be written either, and that will tell.
bool WritersTurn::take() {
  if (isLockedByOthers(folder_)) return false;
  signs_.resize(1);
  for (std::string next; !(next = nextTo(signs_.back())).empty();) signs_.push_back(next);
  const std::string owner = processMark();
  const int sign = open(signs_.back().c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0644);
  if (sign < 0) return isOurs_ = errno != EEXIST;
  fchmod(sign, 0644);  // whoever waits must see whose it is
  const bool isWritten = ::write(sign, owner.data(), owner.size()) == ssize_t(owner.size());
  hasSign_ = close(sign) == 0 && isWritten;
  // Who has passed the same signs by may have removed them since, and somebody else begun anew.
  isOurs_ = true;
  for (size_t i = 1; i < signs_.size(); ++i) isOurs_ &= nextTo(signs_[i - 1]) == signs_[i];
  if (!hasSign_ || !isOurs_) removeFile(signs_.back());
  hasSign_ = hasSign_ && isOurs_;
  return isOurs_;
}

}  // namespace platform
