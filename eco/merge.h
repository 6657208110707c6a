// Brings a board in line with a netlist and keeps all of the designer's work that still fits.
//
// Parts keep their places and nets their rules. Only nets whose pins change are touched: their
// copper is set aside, less what touches a pad that has left them, and traced to the new pins.
#pragma once

#include "eco/netlist.h"

struct Merged {
  std::vector<std::string> lines;  ///< what was done
  std::set<PinName> changedPins;   ///< they have left a net or have another pad now
  std::vector<std::string> newParts;
  std::set<std::string> otherFootprints;  ///< parts that have another one now
};

/// Changes the active database. After a MergeRefused the database is of no use.
Merged mergeNetlist(const Netlist& wanted);
