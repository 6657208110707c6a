// Pins that were swapped with those of parts which the file lacks, or whose nets it can not show
// without such parts.
//
// Each pin of a swap has a half of it: which pin had its net first. The file can only have some of
// the halves then, and the board would be left with the others. So the board keeps all of them, and
// where the file knows nothing of the swap, or of its end, also the nets of these pins. A part that
// the board does not have yet comes without the half, and without the net that it came with.
#pragma once

#include <map>
#include <string>

#include "zibdb/core/merge/file_scope.h"

class SharedSwaps {
 public:
  SharedSwaps() = default;
  explicit SharedSwaps(const FileScope& file);  ///< before parts of the board are updated

  bool holds(int component, int pin) const { return find(component, pin) != pins_.end(); }
  bool keepsNet(int component, int pin) const {
    const auto found = find(component, pin);
    return found != pins_.end() && found->second;
  }

 private:
  using Pins = std::map<std::string, bool>;  ///< whether the file has another half

  Pins::const_iterator find(int component, int pin) const;

  Pins pins_;
};
