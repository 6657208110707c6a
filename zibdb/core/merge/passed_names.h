// Parts of a copy that are others on the board than their uids tell.
//
// A netlist knows parts by their names. So where one side has told the schematic new names, and the
// other one has got its netlist, parts there have got the nets of others together with their names.
// Either may have told it more since. Only what the parts are tells then which is which.
#pragma once

#include <map>

#include "zibdb/core/merge/copied_board.h"

struct PassedName {
  int part = 0;               ///< of the board, 0 none
  bool isToldByBoard = true;  ///< and the file has got it by a netlist; else the other way
};

/// By position in the file.
std::map<int, PassedName> passedNames(const CopiedBoard& file);
