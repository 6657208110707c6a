// Gives the board's parts what the netlist says of them.
#pragma once

#include "eco/netlist.h"

bool hasFootprintOf(const Part& present, const Part& wanted);
/// Whether the part on the board must change its footprint. One that the designer has chosen among
/// the part's alternates stays.
bool needsOtherFootprint(const Part& present, const Part& wanted);

/// False when there is no footprint for it.
bool addPart(const std::string& reference, const Part& wanted, const Netlist& from);
void replaceFootprint(int component, const Part& wanted,
                      const Netlist& from);  ///< it has no connections
bool updatePart(const Part& present, const Part& wanted,
                const Netlist& from);  ///< whether anything differed

/// With the footprints that were made for them alone.
void removeParts(const std::vector<int>& components);
