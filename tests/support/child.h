// Runs code that ends its process, such as a failed check, in a process of its own.
#pragma once

#include <functional>
#include <string>

struct ChildResult {
  int status;       ///< exit status; 128 and the signal's number after a crash; -1 when it hung
  std::string log;  ///< what it wrote into "vantry.log"
};

/// The child has everything that the test has made so far. It ends with 0 when `act` returns.
ChildResult inChild(const std::function<void()>& act);

/// The first line that `act` logs when a failed check ends it, without time: "Error code ...".
/// Empty when it did not end with the status of a fatal error.
std::string fatalError(const std::function<void()>& act);
