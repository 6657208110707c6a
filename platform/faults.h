// What a program can still do after it has done something impossible.
//
// Faults are the signals of a broken program: a bad address, a bad calculation, abort() with all
// that ends in it. Their handler has a stack of its own, so that an overflow is caught too.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace platform {

struct Fault {
  enum Kind { Read, Write, Other } kind;
  uintptr_t address;
};

/// Runs `work` and returns the fault that ended it, if one did. What ran then is left where it
/// stood: no destructor runs, and locks stay held.
std::optional<Fault> runGuarded(const std::function<void()>& work);

/// Runs `step` in a copy of this process, which it can neither break nor hold up. True when it
/// returned true in time.
bool runApart(const std::function<bool()>& step, int seconds);

/// From now on a fault, or that many seconds without an end, starts `program` in place of this
/// process: the way out of a state in which nothing else can be trusted.
void replaceOnFault(int seconds, const std::string& program,
                    const std::vector<std::string>& arguments);

/// Ends the process at once: no destructor runs, for the data may be the very thing that is wrong.
[[noreturn]] void endProcess(int status);

}  // namespace platform
