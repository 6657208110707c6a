// What the component tool and the pin tool hand over to.
#pragma once

/// Exchanges the places of the two picked components; with one, asks for the other.
void swapComp();
/// Drops the picked components into the cells of the board's matrices, and ends the edit.
bool placeInMatrix();  ///< false after telling that there is none
/// The mode in which the picked pin, or its gate, waits for a partner. It begins with IDM_EXPOSE.
int UpSwap(int command);

/// Exchanges place, side and rotation in the open edit.
void doCompSwap(int a, int b);
/// The component under the pointer that a swap is meant for; 0, with a beep, when there is none.
int partnerAtPointer();
