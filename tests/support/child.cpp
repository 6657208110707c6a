/*
 * Runs a function in a forked child and turns the way it ended and what it logged into values that
 * a test can compare.
 */
#include "support/child.h"

#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>

#include "platform/files.h"

namespace {

constexpr char kLog[] = "vantry.log";
constexpr unsigned kLongestRun = 300;  ///< seconds, on a machine that has other work
constexpr int kFatalStatus = 6;

int exitStatus(pid_t child) {
  int state = 0;
  if (waitpid(child, &state, 0) != child) return -1;
  if (WIFEXITED(state)) return WEXITSTATUS(state);
  // SIGALRM comes from the alarm set in inChild and counts as hung. A crash by signal 11 gives
  // 139.
  return WTERMSIG(state) == SIGALRM ? -1 : 128 + WTERMSIG(state);
}

}  // namespace

ChildResult inChild(const std::function<void()>& act) {
  platform::removeFile(kLog);
  // Output still buffered at the fork would exist in both processes and could be written twice.
  std::fflush(nullptr);
  const pid_t child = fork();
  if (child == 0) {
    alarm(kLongestRun);
    act();
    // _Exit runs no exit handlers and need not flush, so buffered output is written out by hand.
    std::fflush(nullptr);
    std::_Exit(0);
  }
  ChildResult result{exitStatus(child), ""};
  platform::readFile(kLog, result.log);
  return result;
}

std::string fatalError(const std::function<void()>& act) {
  const ChildResult result = inChild(act);
  const size_t start = result.log.find("Error code ");
  if (result.status != kFatalStatus || start == std::string::npos) return "";
  return result.log.substr(start, result.log.find('\n', start) - start);
}
