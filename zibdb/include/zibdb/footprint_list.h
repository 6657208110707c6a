// The footprints of several libraries in one list.
#pragma once

#include <string>
#include <vector>

struct ListedFootprint {
  std::string name;
  int library;  ///< the caller's number for it
};

/// Adds those of the active database that stand for themselves: a copy belongs to the footprint
/// that it was made from.
void addFootprints(int library, std::vector<ListedFootprint>& found);
void sortByName(std::vector<ListedFootprint>& footprints);
