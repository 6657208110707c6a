// Changing sides.
#pragma once

#include <string>

struct DbSym;

/// Whether the board has room for the mirrored padstacks that the footprint's pads need.
bool canMirror(const DbSym& footprint);

/// A padstack's name without what mirroring has added to it.
std::string nameFromAbove(int padstack);
