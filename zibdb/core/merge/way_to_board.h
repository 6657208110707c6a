// From the places of a file to those of the board.
//
// They count from the datum, but somebody may have given a copy or the board another one since.
// Then nothing that both have lies as far from there, and a drawing has gone the way of parts.
#pragma once

#include "zibdb/core/merge/counterparts.h"
#include "zibdb/numbers.h"

/// Of the board's base units that are one of the file's.
double unitOfFile(const dbView& inFile);

/// In the board's units.
Point wayToBoard(const FileScope& file, const Counterparts& known);
