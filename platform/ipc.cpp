/*
 * Carries short messages between one user's programs as datagrams on Unix sockets, with the folder
 * itself as the list of who listens. A listener binds a socket named after its process id and
 * desktop; a sender walks the folder, connects to each other name with the same ending and sends
 * one datagram. Reading drops what other users sent and what does not parse, until a message fits
 * or none waits. Reading needs the one mailbox that listenToPrograms makes; sending works without
 * it.
 */
#include "platform/ipc.h"

#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <vector>

namespace platform {
namespace {

namespace fs = std::filesystem;

// Also the size of the receive buffer, so a datagram that tellPrograms lets through is not cut
// short.
constexpr size_t kLongestMessage = 65536;
constexpr int kPatience = 1000;  ///< milliseconds for a program whose messages pile up

/// The folder of the user's sockets, "" when it cannot be had for this user alone.
std::string socketFolder() {
  const std::string user = std::to_string(geteuid());
  const char* runtime = std::getenv("XDG_RUNTIME_DIR");
  std::string folder = runtime ? runtime : "/run/user/" + user;
  std::error_code ignored;
  folder = fs::is_directory(folder, ignored) ? folder + "/vantry" : "/tmp/vantry-" + user;

  // The result is ignored because the folder may exist already; the check below decides. lstat
  // does not follow a symbolic link, so a link in its place is refused, as is mode 0755, where &
  // 077 leaves 055.
  mkdir(folder.c_str(), 0700);
  struct stat status;
  const bool isOwn = lstat(folder.c_str(), &status) == 0 && S_ISDIR(status.st_mode) &&
                     status.st_uid == geteuid() && (status.st_mode & 077) == 0;
  return isOwn ? folder : "";
}

bool fillAddress(sockaddr_un& address, const std::string& path) {
  address = {};
  address.sun_family = AF_UNIX;
  // A path that would fill sun_path is refused, since one of the zeros set above must remain to
  // end the string that unlink reads.
  if (path.size() >= sizeof address.sun_path) return false;
  std::memcpy(address.sun_path, path.data(), path.size());
  return true;
}

class Socket {
 public:
  explicit Socket(int flags = 0) : handle(socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC | flags, 0)) {}
  ~Socket() {
    if (handle >= 0) close(handle);
  }
  Socket(const Socket&) = delete;
  Socket& operator=(const Socket&) = delete;

  const int handle;
};

/// The desktop that the program is on, as part of a file's name. One at another desktop is another
/// person's seat, or another day's work: what is done here is none of its business.
std::string desktop() {
  const char *x11 = std::getenv("DISPLAY"), *wayland = std::getenv("WAYLAND_DISPLAY");
  std::string name = x11 && *x11 ? x11 : wayland ? wayland : "";
  const size_t colon = name.rfind(':');
  // Drops the screen number: ":0.1" becomes ":0", so programs on two screens of one display still
  // meet. Without a dot find gives npos, and min makes the erase do nothing.
  if (colon != std::string::npos) name.erase(std::min(name.find('.', colon), name.size()));
  std::ranges::replace(name, '/', '_');
  return "@" + name;
}

std::string ownSocketPath() { return socketFolder() + "/" + std::to_string(getpid()) + desktop(); }

/// Where this program's messages arrive.
class Mailbox {
 public:
  Mailbox() : socket_(SOCK_NONBLOCK) {
    sockaddr_un address;
    const int on = 1;
    if (socketFolder().empty() || !fillAddress(address, ownSocketPath())) return;
    unlink(address.sun_path);  // of an ended program that had this process id
    // Credentials are asked for before bind gives the socket its name, so no datagram can arrive
    // without them.
    isOpen_ = setsockopt(socket_.handle, SOL_SOCKET, SO_PASSCRED, &on, sizeof on) == 0 &&
              bind(socket_.handle, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0;
  }
  ~Mailbox() {
    if (isOpen_) unlink(ownSocketPath().c_str());  // of this process: a forked child has none
  }

  bool isOpen() const { return isOpen_; }
  int handle() const { return socket_.handle; }

 private:
  Socket socket_;
  bool isOpen_ = false;
};

std::unique_ptr<Mailbox> mailbox;

/// Reads one datagram. -1 when none waits; `isTrusted` tells whether this user or the superuser
/// sent it.
ssize_t receive(int handle, std::vector<char>& bytes, bool& isTrusted) {
  alignas(cmsghdr) char control[CMSG_SPACE(sizeof(ucred))];
  iovec part = {bytes.data(), bytes.size()};
  msghdr header = {};
  header.msg_iov = &part;
  header.msg_iovlen = 1;
  header.msg_control = control;
  header.msg_controllen = sizeof control;
  const ssize_t length = recvmsg(handle, &header, 0);

  isTrusted = false;
  const cmsghdr* note = length >= 0 ? CMSG_FIRSTHDR(&header) : nullptr;
  if (note && note->cmsg_type == SCM_CREDENTIALS) {
    ucred peer;
    std::memcpy(&peer, CMSG_DATA(note), sizeof peer);
    isTrusted = peer.uid == geteuid() || peer.uid == 0;
  }
  return length;
}

// Only the first two line feeds divide, so the text may hold more but the name none. The number
// must fill its line: "12x", an empty line or a value beyond int gives nothing.
std::optional<ProgramMessage> parsed(std::string_view bytes) {
  const size_t nameEnd = bytes.find('\n');
  if (nameEnd == std::string_view::npos) return {};
  const size_t numberEnd = bytes.find('\n', nameEnd + 1);
  if (numberEnd == std::string_view::npos) return {};
  ProgramMessage message{std::string(bytes.substr(0, nameEnd)), 0,
                         std::string(bytes.substr(numberEnd + 1))};
  const char* end = bytes.data() + numberEnd;
  const auto [stop, error] = std::from_chars(bytes.data() + nameEnd + 1, end, message.number);
  if (error != std::errc() || stop != end) return {};
  return message;
}

/// Waits a little while the other program's queue is full.
bool deliver(int handle, const std::string& path, const std::string& bytes) {
  sockaddr_un address;
  if (!fillAddress(address, path)) return false;
  // Connecting a datagram socket only sets its peer, but it makes the poll below wait for room in
  // the peer's queue, not just in this socket's own buffer.
  if (connect(handle, reinterpret_cast<sockaddr*>(&address), sizeof address) != 0) {
    if (errno == ECONNREFUSED) unlink(path.c_str());  // its program has ended
    return false;
  }
  pollfd room = {handle, POLLOUT, 0};
  return poll(&room, 1, kPatience) == 1 &&
         send(handle, bytes.data(), bytes.size(), MSG_NOSIGNAL) == ssize_t(bytes.size());
}

}  // namespace

bool listenToPrograms() {
  // A mailbox that failed to open is dropped, so a later call tries again; while one is open,
  // further calls change nothing.
  if (!mailbox) mailbox = std::make_unique<Mailbox>();
  if (!mailbox->isOpen()) mailbox.reset();
  return listensToPrograms();
}

bool listensToPrograms() { return mailbox != nullptr; }

int programMessageHandle() { return mailbox ? mailbox->handle() : -1; }

std::optional<ProgramMessage> nextProgramMessage() {
  if (!mailbox) return {};
  std::vector<char> bytes(kLongestMessage);
  bool isTrusted;
  // Zero is a length too: an empty datagram is read and skipped, and only a negative result ends
  // the loop.
  for (ssize_t length; (length = receive(mailbox->handle(), bytes, isTrusted)) >= 0;) {
    if (!isTrusted) continue;
    if (auto message = parsed({bytes.data(), size_t(length)})) return message;
  }
  return {};
}

int tellPrograms(const ProgramMessage& message) {
  const std::string folder = socketFolder();
  const std::string bytes =
      message.name + "\n" + std::to_string(message.number) + "\n" + message.text;
  if (folder.empty() || bytes.size() > kLongestMessage) return 0;

  int told = 0;
  std::error_code error;
  for (const fs::directory_entry& entry : fs::directory_iterator(folder, error)) {
    // The "@" keeps one display from matching the tail of another: "77@host:1" does not end with
    // "@:1".
    const bool isHere = entry.path().filename().string().ends_with(desktop());
    if (entry.path() == ownSocketPath() || !isHere) continue;
    const Socket socket(SOCK_NONBLOCK);
    told += deliver(socket.handle, entry.path().string(), bytes);
  }
  return told;
}

}  // namespace platform
