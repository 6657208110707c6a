// Pins that have changed places, and whose nets stay as the board has them.
//
// Each pin of a swap has a half of it: which pin had its net first. So a swap stays as it is here
// if the file can not show all of it, or has changed none of its pins, or if the board has told the
// schematic of it since.
#pragma once

#include <set>

#include "zibdb/pin.h"

struct Merging;

/// Once the file's parts are on the board: gives pins the halves that belong to their nets. Tells
/// whose nets stay, with those of `pins`, which only the board has changed, that no swap takes
/// along.
std::set<Pin> settleSwaps(const Merging& merge, std::set<Pin> pins);
