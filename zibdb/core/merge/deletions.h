// What one side of a copy has deleted since the two have parted: free vias without tracks, and what
// is drawn on the board itself. It goes, unless the other side has changed it since.
//
// A side that has lost more parts than the two have in common may be only a piece of the board, and
// two boards without a part in common are two designs: there, what is missing is not taken for
// deleted.
#pragma once

#include "zibdb/core/merge/counterparts.h"

enum Side { kBoard, kFile };
constexpr Side otherThan(Side side) { return side == kBoard ? kFile : kBoard; }

class Deletions {
 public:
  Deletions(const FileScope& file, const Counterparts& known);

  /// Whether something is missing there for that reason; with who has changed it.
  bool hasDeleted(Side side, const Changed& change) const {
    return !mayLack_[side] && !(side == kBoard ? change.inFile : change.onBoard);
  }

 private:
  bool hasHad(Side side, int32_t uid) const;

  const FileScope& file_;
  bool mayLack_[2] = {true, true};  ///< a side, what it has not deleted
};
