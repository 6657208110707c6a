// What one side of a copy has deleted since the two have parted: free vias without tracks, and what
// is drawn on the board itself. It goes, unless the other side has changed it since.
//
// A side that has lost more than one part, and more than a third as many as both have, may be only
// a piece of the board; and two boards that share no more than half of the smaller one are two
// designs. There, what is missing is not taken for deleted: what returns by mistake is a nuisance,
// and what goes by mistake is lost.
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
  /// A part of the other side.
  bool hasHad(Side side, int32_t uid) const;

 private:
  const FileScope& file_;
  bool mayLack_[2] = {true, true};  ///< a side, what it has not deleted
};
