/*
 * Reads the steady clock, which setting the system time does not move.
 */
#include "platform/clock.h"

#include <chrono>

namespace platform {

int64_t milliseconds() {
  using namespace std::chrono;
  return duration_cast<std::chrono::milliseconds>(steady_clock::now().time_since_epoch()).count();
}

}  // namespace platform
