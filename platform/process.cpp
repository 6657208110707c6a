/*
 * Finds programs in the suite's folder and the absolute folders of the search path, starts them in
 * sessions of their own, and converts between command lines and lists of arguments. Each started
 * child goes into a shared list, which the next start or status query sweeps; the sweep also saves
 * the exit status of the newest child. That shared state has no lock, so calls must not overlap.
 */
#include "platform/process.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>

#include "platform/files.h"

namespace platform {
namespace {

bool isProgram(const std::string& path) {
  return fileExists(path) && access(path.c_str(), X_OK) == 0;
}

/// Where programs may come from. Entries of the search path that depend on the working folder
/// are left out.
std::vector<std::string> programFolders() {
  // The suite's folder comes first, so its programs win over others of the same name. From
  // "/usr/bin:.:/bin" the loop adds /usr/bin and /bin; an empty entry, which also means the
  // working folder, fails the same test.
  std::vector<std::string> folders = {suiteProgramFolder()};
  const char* searchPath = std::getenv("PATH");
  std::string_view rest = searchPath ? searchPath : "";
  while (!rest.empty()) {
    const size_t end = std::min(rest.find(':'), rest.size());
    if (rest.starts_with('/')) folders.emplace_back(rest.substr(0, end));
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
  return folders;
}

constexpr std::string_view kQuoteInside = "\\\"";  ///< a quote that belongs to a name

std::string replaced(std::string_view text, std::string_view from, std::string_view to) {
  std::string result;
  for (size_t at; (at = text.find(from)) != std::string_view::npos;) {
    result.append(text.substr(0, at)).append(to);
    text.remove_prefix(at + from.size());
  }
  return result.append(text);
}

/// Ended children stay in the system's table until someone asks for them.
std::vector<pid_t> children;  ///< that may still run
pid_t lastChild = 0;
int lastStatus = 0;

void forgetEnded() {
  std::erase_if(children, [](pid_t child) {
    int status = 0;
    // Zero means still running. Once a child has been collected, its number may go to another
    // process, so it must leave the list.
    if (waitpid(child, &status, WNOHANG) == 0) return false;
    // A child that a signal ended has no exit status of its own.
    if (child == lastChild) lastStatus = WIFEXITED(status) ? WEXITSTATUS(status) : EXIT_FAILURE;
    return true;
  });
}

}  // namespace

std::string findProgram(std::string_view name) {
  const std::string given(name);
  const bool hasEnding = name.size() > 4 && sameName(name.substr(name.size() - 4), ".exe");
  // The spelling as given is tried first in each folder, but an earlier folder wins over a better
  // spelling.
  const std::string names[] = {given,
                               hasEnding ? given.substr(0, given.size() - 4) : given + ".exe"};
  const bool hasFolder = name.find_first_of("/\\") != std::string_view::npos;
  const bool isAbsolute = name.starts_with('/') || name.starts_with('\\');
  if (hasFolder && !isAbsolute) return {};

  for (const std::string& folder : isAbsolute ? std::vector<std::string>{""} : programFolders()) {
    for (const std::string& candidate : names) {
      const std::string path = resolved(isAbsolute ? candidate : folder + "/" + candidate);
      if (isProgram(path)) return path;
    }
  }
  return {};
}

int startProgram(const std::string& path, const std::vector<std::string>& arguments) {
  forgetEnded();

  std::vector<char*> texts = {const_cast<char*>(path.c_str())};
  for (const std::string& argument : arguments)
    texts.push_back(const_cast<char*>(argument.c_str()));
  texts.push_back(nullptr);

  // A session of its own: it outlives this program and its terminal.
  posix_spawnattr_t attributes;
  posix_spawnattr_init(&attributes);
  posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);
  pid_t child = 0;
  const int error = posix_spawn(&child, path.c_str(), nullptr, &attributes, texts.data(), environ);
  posix_spawnattr_destroy(&attributes);
  if (error != 0) return 0;
  children.push_back(child);
  return lastChild = child;
}

std::optional<int> statusOfLastProgram() {
  forgetEnded();
  // New children go to the end and the sweep keeps the order, so the newest is last for as long as
  // it runs.
  if (!children.empty() && children.back() == lastChild) return std::nullopt;
  return lastStatus;
}

size_t argumentLength(std::string_view text) {
  bool isQuoted = false;
  for (size_t i = 0; i < text.size(); ++i) {
    if (uint8_t(text[i]) < ' ' || (text[i] == ' ' && !isQuoted)) return i;
    if (text[i] == '"') isQuoted = !isQuoted;
    // Steps over the quote behind the backslash, so that it neither opens nor closes a quoted
    // part.
    if (text.substr(i).starts_with(kQuoteInside)) ++i;
  }
  return text.size();
}

std::string argumentText(std::string_view written) {
  if (written.starts_with('"')) written.remove_prefix(1);
  // From "a \"b\"" this leaves a \"b\", which becomes a "b". A final \" is part of the text and
  // stays.
  if (written.ends_with('"') && !written.ends_with(kQuoteInside)) written.remove_suffix(1);
  return replaced(written, kQuoteInside, "\"");
}

std::vector<std::string> splitArguments(std::string_view commandLine) {
  std::vector<std::string> arguments;
  while (!commandLine.empty()) {
    const size_t length = argumentLength(commandLine);
    if (length > 0) arguments.push_back(argumentText(commandLine.substr(0, length)));
    // Length 0 means that a separator stands here, and stepping over it keeps the loop going. A
    // written "" has length 2 and so gives an empty argument.
    commandLine.remove_prefix(std::max<size_t>(length, 1));
  }
  return arguments;
}

std::string joinArguments(const std::vector<std::string>& arguments) {
  std::string commandLine;
  for (const std::string& argument : arguments) {
    // Without quotes an empty argument would vanish when the line is split.
    const bool needsQuotes = argument.empty() || argument.find(' ') != std::string::npos;
    const char* quotes = needsQuotes ? "\"" : "";
    if (!commandLine.empty()) commandLine += ' ';
    commandLine += quotes + replaced(argument, "\"", kQuoteInside) + quotes;
  }
  return commandLine;
}

}  // namespace platform
