// Nets that have another name in a copy than on the board.
#pragma once

#include <map>
#include <set>
#include <string>

#include "zibdb/core/merge/copied_board.h"

/// By their names in the copy: those that stay called as on the board.
std::set<std::string> netsThatKeepNames(const CopiedBoard& file);
