// What the library manager asks about a footprint.
#pragma once

#include <optional>
#include <string>
#include <vector>

struct FootprintPlace {
  std::string name;
  std::string library;
};
/// Where to save a footprint. The library can be changed, and what gets replaced may be.
std::optional<FootprintPlace> askFootprintPlace(void* owner, int database, const std::string& name,
                                                const std::vector<std::string>& libraries,
                                                const std::string& current);

struct NewFootprint {
  std::string name;
  bool isMetric;
  bool isArray;  ///< built by the generator
};
std::optional<NewFootprint> askNewFootprint(void* owner, bool hasGenerator);
