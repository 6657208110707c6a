// How the autorouter and the autoplacer are to work on a board: nine routing strategies, of
// which the header names the current one, and one placement strategy.
#pragma once

#include <array>

#include "zibdb/records.h"

struct StrategyTable {
  std::array<DbSf, 9> routing{};
  DbPs placement{};
};
