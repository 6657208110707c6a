// Windows of other programs on the desktop. Only X11 lets a program see them; elsewhere there are
// none.
#pragma once

#include <cstdint>
#include <string_view>

#include "platform/shapes.h"

namespace platform {

using OutsideWindow = uint32_t;  ///< 0: none

/// The topmost window whose program gives it exactly this class name.
OutsideWindow findOutsideWindow(std::string_view className);

/// Brings it out of its minimised or maximised state and puts it there, without making it active.
void placeOutsideWindow(OutsideWindow, const Rect&);

}  // namespace platform
