// Pins that have changed places, where the board keeps them so: the file can not show the whole of
// it, or the schematic has been told of it since.
//
// Each pin of a swap has a half of it: which pin had its net first. The file has only some of the
// halves then, and the board would be left with the others. So the board keeps its own, with the
// nets of these pins, and what the file says of a pin holds for that which has its net here. A part
// that comes back to the board gets the half that had gone with it.
#pragma once

#include <map>
#include <string>
#include <utility>

#include "zibdb/core/merge/file_scope.h"
#include "zibdb/pin.h"

class SharedSwaps {
 public:
  SharedSwaps() = default;
  explicit SharedSwaps(const FileScope& file);  ///< before parts of the board are updated

  /// Whether the board knows which pin had the net first.
  bool holds(Pin pad) const { return keepsNet_.contains(nameOf(pad)); }
  bool keepsNet(Pin pad) const { return keepsNet(nameOf(pad)); }
  bool keepsNet(const std::string& pin) const;
  /// The pin that has the net here which the file gives to that one; a free end where none has.
  Pin hereOf(Pin inFile) const;
  std::string hereOf(const std::string& pinInFile) const;  ///< "" where none has
  /// Once the file's parts are on the board.
  void giveHalves() const;

 private:
  std::string nameOf(Pin pad) const;  ///< "" when there are none

  std::map<std::string, bool> keepsNet_;  ///< unless the file has the same half
  FormerPins hereOf_;                     ///< by pins of the file, where it is another one
  FormerPins halves_;                     ///< of pins that come back
};
