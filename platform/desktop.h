// How fine the desktop's pixels are, and what colour its dialogs have.
#pragma once

#include "platform/shapes.h"

namespace platform {

/// That many pixels of a desktop with 96 to the inch, in the display's own. What has a fixed size
/// in pixels (dialogs, buttons) grows by it; a board's picture does not.
int scaledToDesktop(int pixels);

/// For what lies under buttons and captions: the desktop chooses the colour of their letters.
Colour dialogColour();

}  // namespace platform
