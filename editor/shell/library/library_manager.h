// The library manager: footprints of libraries, edited in a database of their own.
//
// It opens with the library window. While that window is in front, the manager's database is the
// active one; while a window of the board is, the board's.
#pragma once

#include <cstdint>

/// The width that the manager takes at the left of the client area, 0 when it cannot open.
int CreateLibraryManager();
void* LibManWindow();                 ///< null while it is closed
void LibManMoveBeside(void* window);  ///< a new window of the frame, which it would cover

/// Sees every message of the frame first. 1: nobody else gets it.
int LibManFrameFilter(void* window, int message, intptr_t wParam, intptr_t lParam);
/// The same for the graphic windows.
int LibManChildHook(void* window, int message, intptr_t wParam, intptr_t lParam);
/// A sheet is in front: the library goes aside for one that only boards have, and comes back for
/// the others, which show the footprint then.
void LibManMakeWay(void* sheet);
void LibManComeBack();  ///< a sheet was closed, for which the library may have gone
int LibManDenyRequest();  ///< 1 when another program's request cannot be met now; it says so

int LibManIsOpen();
int LibManUsesOwnDb();  ///< the manager's database is the active one
int LibManClose();      ///< 0 when the person wants to stay
