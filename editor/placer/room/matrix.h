// Matrices: column and row lines over the board, into whose cells components are dropped.
//
// A matrix is stored as an obstacle of kind kObsGrid. Corner i holds column line i in its x and row
// line i in its y, each kNoCoordinate where that list is the shorter one.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "zibdb/extents.h"

struct MatrixLines {
  std::vector<int> columns, rows;

  static MatrixLines of(const DbObs& obstacle);
  /// In order, each line once.
  void storeIn(DbObs& obstacle) const;

  bool hasCells() const { return columns.size() > 1 && rows.size() > 1; }
};

/// Fills a box with lines, as far apart as the pointer is from the corner where the drag began (the
/// one across from `dragEnd`), in whole `step`s. Nothing when the pointer is not inside the box or
/// the lines would be too many.
struct GuessedMatrix {
  MatrixLines matrix;
  Point pitch;
};
std::optional<GuessedMatrix> guessRows(const Extents& box, Point dragEnd, Point pointer,
                                       Point step);

/// Puts components into the cells, the largest into the best in which it stands free; with
/// `noTest` into the best. Those left over become a cluster on the best cell. Returns the others.
std::vector<int> PlMatrix(std::span<const int> components, std::span<const MatrixLines> matrices,
                          bool noTest);
