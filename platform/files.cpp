#include "platform/files.h"

#include <dirent.h>
#include <dlfcn.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <csignal>
#include <cstdlib>
#include <ctime>
#include <filesystem>

#include "platform/own_files.h"
#include "platform/process_mark.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

bool entryExists(const std::string& path) {
  struct stat status;
  return lstat(path.c_str(), &status) == 0;
}

/// The entry of `folder` that equals `name` but for its case; of several the first in order,
/// so that the answer does not depend on the file system. Empty when there is none.
std::string entryIgnoringCase(const std::string& folder, const std::string& name,
                              bool mustBeFolder) {
  std::string found;
  std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(folder.empty() ? "." : folder.c_str()),
                                              closedir);
  if (!entries) return found;
  while (const dirent* entry = readdir(entries.get())) {
    if (!sameName(entry->d_name, name)) continue;
    if (!found.empty() && found <= entry->d_name) continue;
    std::error_code ignored;
    if (mustBeFolder && !fs::is_directory(folder + entry->d_name, ignored)) continue;
    found = entry->d_name;
  }
  return found;
}

/// Where a chain of symbolic links ends, also when nothing lies there yet.
std::string behindLinks(std::string path) {
  constexpr int kMostLinks = 40;  // as many as the system itself follows
  for (int link = 0; link < kMostLinks; ++link) {
    std::error_code error;
    const fs::path target = fs::read_symlink(path, error);
    if (error) break;
    path = (fs::path(path).parent_path() / target).string();
  }
  return path;
}

std::string folderOf(const std::string& path) {
  const size_t separator = path.rfind('/');
  if (separator == std::string::npos) return ".";
  return separator == 0 ? "/" : path.substr(0, separator);
}

constexpr std::string_view kPassing = ".vantry-";

/// Whether a process on another machine still writes nobody knows, but no write takes a day.
bool isLeft(const std::string& path, std::string_view owner) {
  constexpr int64_t kDay = 24 * 60 * 60;  // seconds
  const Life life = lifeOf(owner);
  return life == Life::Ended || (life == Life::Unknown && time(nullptr) - fileTime(path) > kDay);
}

/// Removes what processes that died while they saved have left in the folder.
void sweep(const std::string& folder) {
  std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(folder.c_str()), closedir);
  while (const dirent* entry = entries ? readdir(entries.get()) : nullptr) {
    const std::string_view name = entry->d_name;
    if (name.starts_with(kPassing) &&
        isLeft(folder + "/" + entry->d_name, name.substr(kPassing.size())))
      unlinkat(dirfd(entries.get()), entry->d_name, 0);
  }
}

/// Only the superuser may give files away, but any member may give them the group.
void makeLike(int handle, const struct stat& model, mode_t mode) {
  [[maybe_unused]] const bool given = fchown(handle, model.st_uid, model.st_gid) == 0 ||
                                      fchown(handle, uid_t(-1), model.st_gid) == 0;
  fchmod(handle, mode);
}

/// A write that cannot be fails; by default it would end the process. Files may have a largest
/// size, and whoever reads our output may have gone, as when a remote line drops.
[[maybe_unused]] const bool kSurvivesWrites = [] {
  for (const int signal : {SIGXFSZ, SIGPIPE}) {
    struct sigaction action = {};
    sigaction(signal, nullptr, &action);
    // No SIG_IGN: programs that we start would inherit it.
    if (action.sa_handler == SIG_DFL) std::signal(signal, [](int) {});
  }
  return true;
}();

/// Started with its standard files closed, a program would give their numbers to the first files
/// that it opens, and write its messages into those.
[[maybe_unused]] const bool kHasStandardFiles = [] {
  int handle = 0;
  while (handle <= STDERR_FILENO && handle >= 0) handle = open("/dev/null", O_RDWR);
  if (handle > STDERR_FILENO) close(handle);
  return true;
}();

std::string withExactEnd(std::string_view name) {
  const size_t last = name.find_last_of("/\\") + 1;  // 0 without a folder
  if (last == 0) return std::string(name);
  return resolved(name.substr(0, last)) + std::string(name.substr(last));
}

/// A new file in the target's folder, with the target's permissions from its first byte on.
int createBeside(const std::string& target, mode_t mode, std::string& beside) {
  constexpr int kMostTries = 1000;  // only what a killed program of the same id left is in the way
  sweep(folderOf(target));
  for (int attempt = 0; attempt < kMostTries; ++attempt) {
    beside = passingName(folderOf(target) + "/", std::to_string(attempt));
    const int handle = open(beside.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
    if (handle >= 0 || errno != EEXIST) return handle;
  }
  return -1;
}

constexpr char kPrivate[] = "vantry-";
constexpr char kOwned[] = "owned";  ///< a file in each private folder

std::vector<std::string> temporaryFolders() {
  const char* chosen = std::getenv("TMPDIR");
  return {chosen ? chosen : "/tmp", "/tmp"};
}

/// Made on first use. A forked child leaves its parent's folder alone.
///
/// It is locked as long as its process lives, or a copy of that. Whatever ends them, the system
/// takes the lock away, so what is marked and not locked belongs to nobody any more.
class PrivateFolder {
 public:
  PrivateFolder() {
    std::vector<std::string> parents = temporaryFolders();
    parents.emplace_back(".");
    for (const std::string& parent : parents) {
      path = parent + "/" + kPrivate + "XXXXXX";
      if (mkdtemp(path.data())) break;
    }
    path = fs::absolute(path).string();
    lock_ = open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (flock(lock_, LOCK_EX) != 0) return;
    close(openat(lock_, kOwned, O_WRONLY | O_CREAT | O_CLOEXEC, 0600));
  }
  ~PrivateFolder() {
    std::error_code ignored;
    if (getpid() == owner_) fs::remove_all(path, ignored);
    close(lock_);
  }
  PrivateFolder(const PrivateFolder&) = delete;
  PrivateFolder& operator=(const PrivateFolder&) = delete;

  std::string path;

 private:
  pid_t owner_ = getpid();
  int lock_ = -1;
};

/// Others may have made anything of such a name.
bool isAbandoned(int folder) {
  struct stat status;
  return fstat(folder, &status) == 0 && status.st_uid == geteuid() &&
         faccessat(folder, kOwned, F_OK, AT_SYMLINK_NOFOLLOW) == 0 &&
         flock(folder, LOCK_EX | LOCK_NB) == 0;
}

std::unique_ptr<PrivateFolder> ownFolder;

/// The folder that holds bin, lib and share. Found while the library is loaded, for its name may
/// be relative to the working folder of then.
const std::string kSuite = [] {
  Dl_info library;
  std::error_code ignored;
  if (!dladdr(reinterpret_cast<void*>(&suiteProgramFolder), &library)) return std::string("..");
  return fs::canonical(library.dli_fname, ignored).parent_path().parent_path().string();
}();

}  // namespace

std::string resolved(std::string_view name) {
  std::string wanted(name);
  if (entryExists(wanted)) return wanted;  // a '\' can belong to a name
  std::string path = wanted.substr(0, wanted.rfind('/') + 1);
  if (!entryExists(path)) path.clear();
  std::replace(wanted.begin() + ssize_t(path.size()), wanted.end(), '\\', '/');
  if (wanted.empty() || entryExists(wanted)) return wanted;

  for (size_t begin = path.size(); begin < wanted.size();) {
    const size_t end = std::min(wanted.find('/', begin), wanted.size());
    const bool isLast = end == wanted.size();
    std::string component = wanted.substr(begin, end - begin);
    if (!component.empty() && !entryExists(path + component)) {
      const std::string other = entryIgnoringCase(path, component, !isLast);
      if (other.empty()) return path + wanted.substr(begin);
      component = other;
    }
    path += component;
    if (!isLast) path += '/';
    begin = end + 1;
  }
  return path;
}

std::string fullName(std::string_view name) {
  std::error_code ignored;
  return fs::absolute(resolved(name), ignored).lexically_normal().string();
}

bool fileExists(std::string_view name) {
  std::error_code ignored;
  return fs::is_regular_file(resolved(name), ignored);
}

bool folderExists(std::string_view name) {
  std::error_code ignored;
  return fs::is_directory(resolved(name), ignored);
}

int64_t fileTime(std::string_view name) {
  struct stat status;
  return stat(resolved(name).c_str(), &status) == 0 ? status.st_mtime : 0;
}

int64_t fileSize(std::string_view name) {
  struct stat status;
  return stat(resolved(name).c_str(), &status) == 0 ? status.st_size : -1;
}

std::string fileStamp(std::string_view name) {
  std::string content;
  if (!readFile(name, content)) return {};
  return std::to_string(content.size()) + " " + std::to_string(std::hash<std::string>{}(content));
}

bool removeFile(std::string_view name) { return unlink(resolved(name).c_str()) == 0; }

bool renameFile(std::string_view from, std::string_view to) {
  return std::rename(resolved(from).c_str(), resolved(to).c_str()) == 0;
}

bool makeFolder(std::string_view name) {
  std::error_code ignored;
  fs::create_directories(resolved(name), ignored);
  return folderExists(name);
}

std::vector<std::string> filesIn(std::string_view folder) {
  std::vector<std::string> names;
  std::error_code error;
  fs::directory_iterator entry(resolved(folder), error);
  for (; !error && entry != fs::directory_iterator(); entry.increment(error)) {
    std::error_code ignored;
    if (entry->is_regular_file(ignored)) names.push_back(entry->path().filename().string());
  }
  std::sort(names.begin(), names.end());
  return names;
}

File openFile(std::string_view name, const char* mode) {
  // Programs started later must not inherit it.
  File file(std::fopen(resolved(name).c_str(), (std::string(mode) + "e").c_str()));
  struct stat status;
  // The system opens a folder for reading and fails only then.
  if (file && fstat(fileno(file.get()), &status) == 0 && S_ISDIR(status.st_mode)) file.reset();
  return file;
}

bool readFile(std::string_view name, std::string& content) {
  content.clear();
  const File file = openFile(name, "rb");
  if (!file) return false;
  char block[65536];
  while (const size_t length = std::fread(block, 1, sizeof block, file.get())) {
    content.append(block, length);
  }
  return !std::ferror(file.get());
}

void dropLink(std::string_view name) {
  std::error_code ignored;
  if (fs::is_symlink(withExactEnd(name), ignored)) fs::remove(withExactEnd(name), ignored);
}

File openOwnFile(std::string_view name, const char* mode) {
  dropLink(name);
  const int place = *mode == 'a' ? O_APPEND : O_TRUNC;
  const int handle =
      open(withExactEnd(name).c_str(), O_WRONLY | O_CREAT | O_NOFOLLOW | O_CLOEXEC | place, 0666);
  return File(handle < 0 ? nullptr : fdopen(handle, mode));
}

bool claimFile(std::string_view name, std::string_view like) {
  struct stat model;
  const bool hasModel = stat(resolved(like).c_str(), &model) == 0;
  const mode_t mode = hasModel ? (model.st_mode & 0666) | 0600 : 0666;
  const int handle = open(resolved(name).c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
  if (handle < 0) return false;
  if (hasModel) makeLike(handle, model, mode);
  close(handle);
  return true;
}

std::string passingName(std::string_view folder, std::string_view purpose) {
  return std::string(folder).append(kPassing) + processMark() + "-" + std::string(purpose);
}

void settleNames(std::string_view file) {
  const int handle = open(folderOf(resolved(file)).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (handle < 0) return;
  fsync(handle);
  close(handle);
}

std::string nameToWrite(std::string_view name) {
  std::error_code ignored;
  return fs::absolute(withExactEnd(name), ignored).lexically_normal().string();
}

std::string nameBehindLinks(std::string_view name) {
  std::error_code ignored;
  return fs::weakly_canonical(nameToWrite(name), ignored).string();
}

bool canWrite(std::string_view name) {
  return faccessat(AT_FDCWD, resolved(name).c_str(), W_OK, AT_EACCESS) == 0;
}

bool isSameFile(std::string_view a, std::string_view b) {
  std::error_code ignored;
  return fs::equivalent(withExactEnd(a), withExactEnd(b), ignored);
}

std::string homeFolder() {
  const char* home = std::getenv("HOME");
  return home ? home : "";
}

std::string personalFolder() {
  const char* data = std::getenv("XDG_DATA_HOME");
  return data && *data ? std::string(data) + "/vantry" : homeFolder() + "/.local/share/vantry";
}

SafeWriter::SafeWriter(std::string_view name) : target_(behindLinks(withExactEnd(name))) {
  struct stat old;
  const bool exists = stat(target_.c_str(), &old) == 0;
  if (exists && !S_ISREG(old.st_mode)) {  // a device is written to, never replaced
    file_ = openFile(target_, "wb");
    return;
  }
  if (exists && faccessat(AT_FDCWD, target_.c_str(), W_OK, AT_EACCESS) != 0) return;

  const int handle = createBeside(target_, exists ? old.st_mode & 0777 : 0666, beside_);
  if (handle < 0) {
    beside_.clear();
    return;
  }
  if (exists) makeLike(handle, old, old.st_mode & 0777);
  file_.reset(fdopen(handle, "wb"));
}

SafeWriter::~SafeWriter() {
  file_.reset();
  if (!beside_.empty()) unlink(beside_.c_str());
}

bool SafeWriter::write(const void* bytes, size_t length) {
  if (!file_ || failed_) return false;
  failed_ = std::fwrite(bytes, 1, length, file_.get()) != length;
  return !failed_;
}

bool SafeWriter::settle() {
  if (!file_) return isSettled_;
  std::FILE* file = file_.get();
  bool good = !failed_ && std::fflush(file) == 0;
  if (!beside_.empty()) good = good && fsync(fileno(file)) == 0;
  return isSettled_ = std::fclose(file_.release()) == 0 && good;
}

bool SafeWriter::commit() {
  if (!settle() || beside_.empty()) return isSettled_;
  if (std::rename(beside_.c_str(), target_.c_str()) != 0) return false;
  beside_.clear();
  settleNames(target_);
  return true;
}

std::string workingFolder() {
  std::error_code ignored;
  return fs::current_path(ignored).string();
}

bool changeWorkingFolder(std::string_view name) { return chdir(resolved(name).c_str()) == 0; }

std::string programFolder() {
  std::error_code ignored;
  return fs::read_symlink("/proc/self/exe", ignored).parent_path().string();
}

std::string suiteProgramFolder() { return kSuite + "/bin"; }

std::string installationFolder() {
  const char* chosen = std::getenv("VANTRY_DATA");
  return chosen ? chosen : kSuite + "/share/vantry";
}

std::string privateFolder() {
  if (!ownFolder) ownFolder = std::make_unique<PrivateFolder>();
  return ownFolder->path;
}

void removePrivateFolder() { ownFolder.reset(); }

void removeAbandonedFolders() {
  for (const std::string& parent : temporaryFolders()) {
    std::error_code error;
    for (fs::directory_iterator entry(parent, error), end; !error && entry != end;
         entry.increment(error)) {
      const std::string path = entry->path().string();
      if (!entry->path().filename().string().starts_with(kPrivate)) continue;
      const int folder = open(path.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
      if (folder < 0) continue;
      std::error_code ignored;
      if (isAbandoned(folder)) fs::remove_all(path, ignored);
      close(folder);
    }
  }
}

}  // namespace platform
