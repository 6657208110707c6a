// Pins that were swapped with those of parts which the file lacks, or whose nets it can not show
// without such parts.
//
// Each pin of a swap has a half of it: which pin had its net first. The file can only have some of
// the halves then, and the board would be left with the others. So the board keeps all of them, and
// where the file knows nothing of the swap, or of its end, also the nets of these pins.
#pragma once

#include <map>

#include "zibdb/core/merge/file_scope.h"

class SharedSwaps {
 public:
  SharedSwaps() = default;
  explicit SharedSwaps(const FileScope& file);  ///< before parts of the board are updated

  bool holds(int component, int pin) const { return pins_.contains({component, pin}); }
  bool keepsNet(int component, int pin) const {
    const auto found = pins_.find({component, pin});
    return found != pins_.end() && found->second;
  }

 private:
  std::map<std::pair<int, int>, bool> pins_;  ///< whether the file has another half
};
