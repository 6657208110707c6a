// A newer design may call a net by another name. The board's net then goes on under that one, with
// its tracks, pours and rules.
#pragma once

#include <map>
#include <set>
#include <string>

using PinsOfNets = std::map<std::string, std::set<std::string>>;  ///< by the nets' names

/// The new names by the old ones. A net is renamed when none of its pins stays under its name and
/// most of those that the design still has are together under another, which no pin of the board
/// keeps. A net without pins that bears it gets the name that has become free.
std::map<std::string, std::string> renamedNets(const PinsOfNets& board, const PinsOfNets& design);

/// Of the active board; all at once, so that nets can exchange their names.
void renameNets(const std::map<std::string, std::string>& names);

/// What the editor calls a net unless the person names it.
std::string offeredNetName(int number);
bool isOfferedNetName(const std::string& name);
/// What a schematic program does: after a pin, as Net-(R1-Pad2), or by a number, as N-000012.
bool isNetNameOfSchematic(const std::string& name);
