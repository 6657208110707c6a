// What is on the board, and what lies beside it.
#pragma once

#include <vector>

#include "zibdb/copper.h"

/// The board's outlines as they were when this was made.
class BoardOutlines {
 public:
  BoardOutlines();

  bool exist() const { return !shapes_.empty(); }
  int first() const { return first_; }  ///< an obstacle

  /// A panel has several. Without any, nothing lies outside.
  bool leaveOut(Point place) const;

 private:
  std::vector<ObstacleShape> shapes_;
  int first_ = 0;
};
