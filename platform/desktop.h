// How fine the desktop's pixels are.
#pragma once

namespace platform {

/// That many pixels of a desktop with 96 to the inch, in the display's own. What has a fixed size
/// in pixels (dialogs, buttons) grows by it; a board's picture does not.
int scaledToDesktop(int pixels);

}  // namespace platform
