// Pins that have changed places, and whose nets stay as the board has them.
//
// Each pin of a swap has a half of it: which pin had its net first. So a swap stays as it is here
// if the file can not show all of it, or if the board has told the schematic of it since.
#pragma once

#include <set>
#include <vector>

#include "zibdb/pin.h"

struct Merging;

class Swaps {
 public:
  /// Of the file, but with the board's ids.
  void noteInFile(const DbAttr& half) { inFile_.push_back(half); }
  /// Once the file's parts are on the board: gives pins the halves that belong to their nets.
  void settle(const Merging& merge);
  bool keepsNet(Pin pin) const { return kept_.contains(pin); }

 private:
  std::vector<DbAttr> inFile_;
  std::set<Pin> kept_;
};
