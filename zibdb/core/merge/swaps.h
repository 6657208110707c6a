// Pins that have changed places, and whose nets stay as the board has them.
//
// Each pin of a swap has a half of it: which pin had its net first. So a swap stays as it is here
// if the file can not show all of it, or if the board has told the schematic of it since.
#pragma once

#include <set>

#include "zibdb/pin.h"

struct Merging;

/// Once the file's parts are on the board: gives pins the halves that belong to their nets. Tells
/// whose nets stay.
std::set<Pin> settleSwaps(const Merging& merge);
