// How much memory the machine has.
#pragma once

#include <cstdint>

namespace platform {

int64_t installedMemory();  ///< bytes of physical memory
int64_t availableMemory();  ///< bytes free, physical and paging space together

}  // namespace platform
