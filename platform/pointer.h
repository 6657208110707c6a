// The mouse pointer beyond its shape and place.
#pragma once

namespace platform {

void hidePointer(bool hide);  ///< over the suite's windows, whatever the cursor
int doubleClickTime();        ///< milliseconds

}  // namespace platform
