// Which pins have changed places, as the file and the board know it.
//
// Where they have not told the schematic the same, their halves lead to where the pins were before
// all that. A side may have got a swap by a netlist, though, and the nets show it.
#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "zibdb/core/merge/file_scope.h"

using Pins = std::set<std::string>;

const std::string& firstOf(const FormerPins& halves, const std::string& pin);
bool isOnBoard(const std::string& pin);

/// Pins that have changed places with one another.
struct SwappedPins {
  Pins pins;
  bool isOlderInFile = false;  ///< the board has told the schematic more of it
};

class KnownSwaps {
 public:
  explicit KnownSwaps(const FileScope& file);

  const std::vector<SwappedPins>& groups() const { return groups_; }
  bool lacks(const std::string& pin) const;
  /// The board has the pin where the file has it after the swap, and the schematic knows.
  bool isTold(const std::string& pin) const { return !onBoard.contains(pin) && hasNetOf(pin, pin); }
  /// Whether it is in the net there that the other one has on the board.
  bool hasNetOf(const std::string& pinInFile, const std::string& onBoard) const;
  /// The pin that has this one's first net on the board, or would have if it came back; "" none.
  std::string holderOf(const std::string& first) const { return holderOf(first, onBoard, now_); }

  const Pins parts;  ///< of the file
  FormerPins onBoard, inFile;

 private:
  std::string holderOf(const std::string& first, const FormerPins& halves,
                       const FormerPins& now) const;
  void takeToldOnes(FormerPins& ofBoard, FormerPins& ofFile);
  int explained(const FormerPins& board, const FormerPins& file, const Pins& group) const;

  const FileScope& file_;
  FormerPins now_;                                 ///< by those that had the net first
  std::map<std::string, std::string> netsInFile_;  ///< by pin
  std::vector<SwappedPins> groups_;
  bool lacksParts_ = false;
};
