// A schematic that is annotated anew calls its parts by other names, and may give one the name of
// another. The board notes by which id the netlist knows each part, so the next one finds it.
#pragma once

#include "eco/netlist.h"

using NewNames = std::map<std::string, std::string>;  ///< the new ones by the old ones

/// What parts of the board are called now. Nothing when fewer of its joins would stay with the ids
/// than with the names: some programs count the ids of each netlist anew.
NewNames renamedParts(const Netlist& board, const Netlist& wanted);

/// Of the active board; all at once, so that parts can exchange their names.
void renameParts(const NewNames& names);
