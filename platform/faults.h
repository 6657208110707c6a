// What a program can still do after it has done something impossible.
//
// Faults are the signals of a broken program: a bad address, a bad calculation, abort() with all
// that ends in it. Their handler has a stack of its own, so that an overflow is caught too.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>

namespace platform {

struct Fault {
  enum Kind { Read, Write, Other } kind;
  uintptr_t address;
};

/// Runs `work` and returns the fault that ended it, if one did. What ran then is left where it
/// stood: no destructor runs, and locks stay held. From then on only this thread may work.
std::optional<Fault> runGuarded(const std::function<void()>& work);

/// After a fault the C library takes no locks, lest the rescue wait for one that the fault has left
/// held. Whatever needs the other threads again, a window for instance, needs the locks back.
void takeLocksAgain();

/// Runs `step` in a copy of this process, which it can neither break nor hold up. True when it
/// returned true in time.
bool runApart(const std::function<bool()>& step, int seconds);

/// What is left when a second fault follows the first, or two minutes pass: `act` is called from a
/// signal handler and can use nothing but what was made before.
void setLastResort(void (*act)());
void callLastResortIn(int seconds);  ///< from now, unless the process has ended by then

/// Starts another program in place of this process. The first argument is its path.
[[noreturn]] void replaceProcess(char* const* arguments);

/// Ends the process at once: no destructor runs, for the data may be the very thing that is wrong.
[[noreturn]] void endProcess(int status);

}  // namespace platform
