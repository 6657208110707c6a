// From the places of a file to those of the board.
//
// Both count from their datums, but somebody may have given a copy or the board another datum
// since. Then nothing that both have lies as far from there, and a drawing has gone the way of
// parts.
#pragma once

#include <optional>
#include <vector>

#include "zibdb/database.h"
#include "zibdb/numbers.h"

/// What a copy and the board both have, in the units that each had then.
struct SamePlace {
  Point inFile, onBoard;
};

class WayToBoard {
 public:
  void readHeader(const dbView& ofFile);
  void notePart(Point inFile, Point onBoard) { parts_.push_back({inFile, onBoard}); }
  void noteDrawing(Point inFile, Point onBoard) { drawings_.push_back({inFile, onBoard}); }

  /// What places count from, unless that is the datum.
  std::optional<SamePlace> unlikeDatum() const;
  Point get() const;  ///< in the units of the board
  Point inUnitsOfBoard(Point inFile) const;

 private:
  Point wayOf(const SamePlace& place) const;

  double unit_ = 1;  ///< of the file, in those of the board
  Point ofDatum_ = {};
  std::vector<SamePlace> parts_, drawings_;
};
