// Changing sides.
#pragma once

struct DbSym;

/// Whether the board has room for the mirrored padstacks that the footprint's pads need.
bool canMirror(const DbSym& footprint);
