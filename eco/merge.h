// Brings a board in line with a netlist and keeps all of the designer's work that still fits.
//
// Parts keep their places and nets their rules. Only nets whose pins change are touched: their
// copper is set aside, less what touches a pad that has left them, and traced to the new pins.
#pragma once

#include "eco/netlist.h"

/// Changes the active database; what it did, line by line. After a MergeRefused the database is of
/// no use. New parts stand on the originals of their footprints, as in a file from outside: loading
/// the board gives each its own copy.
std::vector<std::string> mergeNetlist(const Netlist& wanted);
