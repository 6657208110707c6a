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

/// Whose sign it is has ended, or it is ours and was left when it could not be removed.
bool isLeft(const std::string& sign) {
  std::string owner;
  return readFile(sign, owner) && (lifeOf(owner) == Life::Ended || owner == processMark());
}

bool isOld(const std::string& sign) {
  constexpr int64_t kLongestTurn = 60, kLongestSigning = 5;  // seconds
  std::string owner;
  const bool isUnsigned = readFile(sign, owner) && owner.empty();
  return lifeOf(owner) == Life::Unknown &&
         ageOfSign(sign) > (isUnsigned ? kLongestSigning : kLongestTurn);
}

}  // namespace

WritersTurn::WritersTurn(std::string_view name)
    : sign_(folderBehindLinks(name) + "/.vantry.writing"),
      folder_(open(folderBehindLinks(name).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
  // Most turns end in a moment. A sign that is old by then is waited for no longer.
  constexpr std::chrono::milliseconds kMoment{100}, kPatience{10'000}, kPause{10};
  for (const auto patience : {kMoment, kPatience}) {
    const auto end = std::chrono::steady_clock::now() + patience;
    while (!take() && std::chrono::steady_clock::now() < end) std::this_thread::sleep_for(kPause);
    if (isOurs_ || takeFromOld()) return;
  }
}

WritersTurn::~WritersTurn() {
  std::string owner;
  if (hasSign_ && readFile(sign_, owner) && owner == processMark()) removeFile(sign_);
  if (folder_ >= 0) close(folder_);
}

/// Somebody else may do so at the same time, and in some folders only its owner can remove it: what
/// is there afterwards tells.
bool WritersTurn::takeFromOld() {
  if (isLockedByOthers(folder_) || !isOld(sign_)) return false;
  removeFile(sign_);
  return isOurs_ = take() || isOld(sign_);
}

/// Where no sign can be made, nothing can be written either, and that will tell.
bool WritersTurn::take() {
  if (isLockedByOthers(folder_)) return false;
  const std::string owner = processMark();
  const int sign = open(sign_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0644);
  if (sign < 0 && errno == EEXIST) return isOurs_ = isLeft(sign_) && !removeFile(sign_);
  if (sign >= 0) {
    fchmod(sign, 0644);  // whoever waits must see whose it is
    const bool isWritten = ::write(sign, owner.data(), owner.size()) == ssize_t(owner.size());
    hasSign_ = close(sign) == 0 && isWritten;
    if (!hasSign_) removeFile(sign_);
  }
  return isOurs_ = true;
}

}  // namespace platform
