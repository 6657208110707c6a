// How the autorouter and the autoplacer are to work on a board: nine routing strategies, of
// which the header names the current one, and one placement strategy.
#pragma once

#include <array>

#include "zibdb/records.h"

constexpr int kRoutingStrategies = 9;

struct StrategyTable {
  std::array<DbSf, kRoutingStrategies> routing{};
  DbPs placement{};
};
