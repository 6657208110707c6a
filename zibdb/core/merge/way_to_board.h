// From the places of a file to those of the board.
//
// They count from the datum, but somebody may have given a copy or the board another one since. So
// the way is that of what neither side has moved or, where most has been moved together, of that.
#pragma once

#include "zibdb/core/merge/counterparts.h"
#include "zibdb/numbers.h"

/// Of the board's base units that are one of the file's.
double unitOfFile(const dbView& inFile);

/// In the board's units.
Point wayToBoard(const FileScope& file, const Counterparts& known);
