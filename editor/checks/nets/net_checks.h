// What is checked net by net, and what length tuning shares with it.
#pragma once

#include <limits>
#include <map>
#include <vector>

/// Marks the pins that do not reach the net's plane; 1 when there are none.
int NetCheckDispersion(int net);

double lengthTolerance();  ///< a net that is shorter by less than this is long enough

std::map<int, std::vector<int>> matchedGroups();  ///< the nets of each, rising
double longestOf(const std::vector<int>& nets);

struct LengthRange {
  double least = 0, most = std::numeric_limits<double>::infinity();

  bool holds(double length) const { return length >= least && length <= most; }
};
/// For each net with length rules, the lengths with which it breaks none that it keeps now, and
/// makes no other net of its group too short.
std::map<int, LengthRange> lengthsToKeep();
