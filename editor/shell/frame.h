// The frame window: menu bar, and the area in which the other windows live.
#pragma once

#include "platform/windows.h"

extern void* ApplicWindow;  ///< the frame
extern void* ClientWindow;  ///< the area

bool createFrameWindow();  ///< with its menu bar and the library started
