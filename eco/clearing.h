// A pad that has changed its net or its shape may lie under copper that was right before.
#pragma once

#include "eco/netlist.h"

/// Takes up the tracks and vias, free ones too, of other nets that come too near these pins; what
/// it did, line by line. Copper that the designer has drawn is not ours to cut: if it touches one,
/// this refuses. Pads that meet other parts or the board's outline are a matter of placing, and get
/// a warning.
std::vector<std::string> clearPins(const std::set<PinName>& pins);

/// Tracks stay where a new footprint of these parts wants none; a line for each net.
std::vector<std::string> copperInKeepOutsOf(const std::set<std::string>& parts);
