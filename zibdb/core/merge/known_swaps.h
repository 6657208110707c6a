// Which pins have changed places, as the file and the board know it.
//
// Where only one of them has told the schematic, its halves lead to where the pins were before, as
// long as that explains in which nets both have them. A net may have changed since otherwise.
#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "zibdb/core/merge/file_scope.h"

using Pins = std::set<std::string>;

const std::string& firstOf(const FormerPins& halves, const std::string& pin);
bool isOnBoard(const std::string& pin);

class KnownSwaps {
 public:
  explicit KnownSwaps(const FileScope& file);

  std::vector<Pins> groups() const;  ///< pins that have changed places with one another
  bool lacks(const std::string& pin) const;
  bool isTold(const std::string& pin) const;
  /// The board has told the schematic more of it, and the file nothing new.
  bool isOlderInFile(const std::string& pin) const { return olderInFile_.contains(pin); }
  /// The pin that has this one's first net on the board, or would have if it came back; "" none.
  std::string holderOf(const std::string& first) const { return holderOf(first, onBoard, now_); }

  const Pins parts;  ///< of the file
  FormerPins onBoard, inFile;

 private:
  std::string holderOf(const std::string& first, const FormerPins& halves,
                       const FormerPins& now) const;
  void takeToldOnes();
  bool explains(const FormerPins& board, const FormerPins& file, const Pins& group) const;
  bool lacksPartAt(int net) const;

  const FileScope& file_;
  FormerPins now_;                                 ///< by those that had the net first
  std::map<std::string, std::string> netsInFile_;  ///< by pin
  Pins olderInFile_;
};
