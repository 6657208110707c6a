/*
 * Asks the Linux sysinfo call for memory counts and scales them by mem_unit to bytes, giving 0 on
 * failure.
 */
#include "platform/memory.h"

#include <sys/sysinfo.h>

namespace platform {

int64_t installedMemory() {
  struct sysinfo machine {};
  return sysinfo(&machine) == 0 ? int64_t(machine.totalram) * machine.mem_unit : 0;
}

int64_t availableMemory() {
  struct sysinfo machine {};
  if (sysinfo(&machine) != 0) return 0;
  return int64_t(machine.freeram + machine.freeswap) * machine.mem_unit;
}

}  // namespace platform
