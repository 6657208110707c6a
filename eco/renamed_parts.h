// A schematic that is annotated anew calls its parts by other names, and may give one the name of
// another. The board notes by which id the netlist knows each part, so the next one finds it.
#pragma once

#include "eco/netlist.h"

using NewNames = std::map<std::string, std::string>;  ///< by the old ones

/// Gives parts of the active board the names that they have in the netlist. Some programs count the
/// ids of each netlist anew: they tell nothing when more pins stay joined with the names.
NewNames adoptPartNames(const Netlist& wanted);
