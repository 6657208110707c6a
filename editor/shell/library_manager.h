// The library manager: footprints of libraries, edited in a database of their own.
#pragma once

#include <cstdint>

/// Sees every message of the frame first. 1: nobody else gets it.
int LibManFrameFilter(void* window, int message, intptr_t wParam, intptr_t lParam);
int LibManIsOpen();
int LibManUsesOwnDb();  ///< the manager's database is the active one
int LibManClose();      ///< 0 when the person wants to stay
