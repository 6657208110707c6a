/*
 * Turns a fault in guarded work into a return value, by jumping from the signal handler back to
 * the guard. runGuarded sets the way back, onFault notes the fault and jumps, and the guard
 * returns it. They share one state for the whole process, so guards may nest, but on one thread
 * only. runApart goes without the jump: it forks and judges the copy by its exit status.
 */
#include "platform/faults.h"

#include <dlfcn.h>
#include <pthread.h>
#include <setjmp.h>
#include <sys/wait.h>
#include <ucontext.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <utility>

#include "platform/files.h"

namespace platform {
namespace {

constexpr int kFaultSignals[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};
constexpr size_t kHandlerStack = 256 * 1024;
constexpr unsigned kLongestRescue = 120;  ///< seconds

/// What the handler needs, all of it made before: it can trust nothing else.
struct GuardState {
  sigjmp_buf* wayBack = nullptr;  ///< of the innermost guard
  pthread_t thread = {};          ///< that the guards belong to
  Fault fault = {};
  // Stays set in this process after the first rescue, so that a later fault goes to lastResort.
  bool hasCaught = false;
  void (*lastResort)() = nullptr;
  char* allocatorIsAlone = nullptr;  ///< the C library's own note that there is one thread
  char wasAlone = 0;
};
GuardState state;

bool wasWrite([[maybe_unused]] const void* context) {
#if defined(__x86_64__)
  constexpr greg_t kWriteAccess = 2;
  // On x86 this bit of the page fault's error code is set for a write.
  return static_cast<const ucontext_t*>(context)->uc_mcontext.gregs[REG_ERR] & kWriteAccess;
#else
  return false;
#endif
}

void onFault(int signal, siginfo_t* info, void* context) {
  if (state.hasCaught && state.lastResort) state.lastResort();
  // A jump to another thread's stack is undefined, so the guards' thread gets the signal and this
  // one parks.
  if (!pthread_equal(pthread_self(), state.thread)) {  // the guards are on another stack
    pthread_kill(state.thread, signal);
    for (;;) pause();
  }
  // A positive si_code comes from the kernel. A signal sent by pthread_kill or raise has none, and
  // is noted as Other with address 0.
  const bool isAddress = (signal == SIGSEGV || signal == SIGBUS) && info->si_code > 0;
  const Fault::Kind kind =
      !isAddress ? Fault::Other : (wasWrite(context) ? Fault::Write : Fault::Read);
  const bool hasAddress = info->si_code > 0 && signal != SIGABRT;
  state.fault = {kind, hasAddress ? reinterpret_cast<uintptr_t>(info->si_addr) : 0};
  if (state.wayBack) {
    state.hasCaught = true;
    // The fault may have come from inside the allocator, whose lock nobody will ever release.
    if (state.allocatorIsAlone) state.wasAlone = std::exchange(*state.allocatorIsAlone, char{1});
    if (state.lastResort) alarm(kLongestRescue);
    siglongjmp(*state.wayBack, 1);
  }
  // Without a guard the default action ends the process. SA_NODEFER keeps the signal unblocked, so
  // raise acts at once.
  std::signal(signal, SIG_DFL);
  raise(signal);
}

void onTimeout(int) {
  if (state.lastResort) state.lastResort();
}

void setHandler(int signal, void (*handler)(int, siginfo_t*, void*)) {
  struct sigaction action = {};
  action.sa_sigaction = handler;
  action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
  sigaction(signal, &action, nullptr);
}

char* findAllocatorNote() {
  // RTLD_NOLOAD finds only a library that is loaded already. Without it the note stays null and is
  // left out of use.
  void* const library = dlopen("libc.so.6", RTLD_LAZY | RTLD_NOLOAD);
  return library ? static_cast<char*>(dlsym(library, "__libc_single_threaded")) : nullptr;
}

void catchFaults() {
  if (!state.allocatorIsAlone) state.allocatorIsAlone = findAllocatorNote();
  static void* const stack = std::malloc(kHandlerStack);
  const stack_t place{stack, 0, kHandlerStack};
  sigaltstack(&place, nullptr);
  for (const int signal : kFaultSignals) setHandler(signal, onFault);
}

void leaveFaultsAlone() {
  for (const int signal : kFaultSignals) std::signal(signal, SIG_DFL);
}

}  // namespace

std::optional<Fault> runGuarded(const std::function<void()>& work) {
  sigjmp_buf* const outer = state.wayBack;
  sigjmp_buf here;
  if (sigsetjmp(here, 1) != 0) {
    // The handlers stay installed on this path, even for the outermost guard, so a second fault is
    // still noticed.
    state.wayBack = outer;
    return state.fault;
  }
  if (!outer) catchFaults();
  state.thread = pthread_self();
  state.wayBack = &here;
  work();
  state.wayBack = outer;
  if (!outer) leaveFaultsAlone();
  return std::nullopt;
}

void takeLocksAgain() {
  if (state.hasCaught && state.allocatorIsAlone) *state.allocatorIsAlone = state.wasAlone;
}

bool runApart(const std::function<bool()>& step, int seconds) {
  // Otherwise text still in the buffers would be written by both processes.
  std::fflush(nullptr);
  const pid_t copy = fork();
  // Without a copy the step runs right here, with neither protection nor time limit.
  if (copy < 0) return step();
  if (copy == 0) {
    // Forgets the parent's guards, so that a fault or the alarm simply ends the copy.
    state = {};
    leaveFaultsAlone();
    std::signal(SIGALRM, SIG_DFL);
    alarm(static_cast<unsigned>(seconds));
    const bool done = step();
    std::fflush(nullptr);
    _exit(done ? EXIT_SUCCESS : EXIT_FAILURE);
  }
  int result = 0;
  while (waitpid(copy, &result, 0) < 0)
    if (errno != EINTR) return false;
  // A copy ended by a signal, its alarm included, counts as failed.
  return WIFEXITED(result) && WEXITSTATUS(result) == EXIT_SUCCESS;
}

void setLastResort(void (*act)()) {
  state.lastResort = act;
  std::signal(SIGALRM, onTimeout);
}

void callLastResortIn(int seconds) { alarm(static_cast<unsigned>(seconds)); }

void replaceProcess(char* const* arguments) {
  alarm(0);  // it would ring in the new program, and end that in the middle of a person's work
  sigset_t none;
  sigemptyset(&none);
  // The signal mask survives execv, so signals blocked here would stay blocked in the new program.
  pthread_sigmask(SIG_SETMASK, &none, nullptr);
  execv(arguments[0], arguments);
  _exit(EXIT_FAILURE);
}

void endProcess(int status) {
  std::fflush(nullptr);
  // Done by hand, since _Exit runs no destructors.
  removePrivateFolder();
  std::_Exit(status);
}

}  // namespace platform
