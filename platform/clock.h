// Time that only moves forwards.
#pragma once

#include <cstdint>

namespace platform {

int64_t milliseconds();  ///< since some moment before the program began
inline uint32_t ticks() { return static_cast<uint32_t>(milliseconds()); }

}  // namespace platform
