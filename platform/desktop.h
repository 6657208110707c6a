// How fine the desktop's pixels are.
#pragma once

namespace platform {

/// How many pixels stand for one of a desktop with 96 to the inch. What has a fixed size in pixels
/// (dialogs, buttons) grows by it; a board's picture does not.
int desktopScale();

}  // namespace platform
