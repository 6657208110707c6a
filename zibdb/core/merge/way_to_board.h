// What the places of a file count from.
//
// That is the datum, but somebody may have given a copy or the board another one since. Then
// nothing that both have lies as far from there, and a drawing has gone the way of parts.
#pragma once

#include <optional>

#include "zibdb/numbers.h"

class FileScope;
struct Counterparts;

/// What a copy and the board both have, in the units that each had then.
struct SamePlace {
  Point inFile, onBoard;
};

/// Nothing where it is the datum.
std::optional<SamePlace> placeInBoth(const FileScope& file, const Counterparts& known);
