// How a path from a corner to the pointer bends. Geometry only: no board, no window.
#pragma once

#include <optional>
#include <vector>

#include "editor/routing/hand.h"

/// The corner that a path leaves.
struct PathStart {
  Point at;
  Point before;                  ///< the corner before it; `at` again when there is none
  bool isFree = false;           ///< nothing before it on this layer: any direction will do
  bool forbidsDiagonal = false;  ///< a pad that is neither round nor square
};

/// Remembers how the pointer has moved, since that decides which leg comes first.
class CornerRules {
 public:
  enum Gestures : int { kNever = 0, kAtFreeCorners = 1, kAlways = 2 };

  CornerRules(int gestures = kNever, int grid = 1) : gestures_(gestures), grid_(grid) {}

  /// The corners after the start, the target last: none, one or two. `isFinal`: the target is the
  /// end of what is to be routed.
  std::vector<Point> addPathCorners(const PathStart& start, Point target, RouteStyle style,
                                    bool isFinal);

 private:
  enum class Turn { None, Straight, Diagonal };

  void noteGesture(const PathStart& start, int64_t dx, int64_t dy, bool diagonals, bool isFinal);
  void noteDirection(Point from, Point to, bool isStraight);
  Point diagonalBend(const PathStart& start, Point target) const;

  int gestures_, grid_;
  Turn gestureTurn_ = Turn::None;
  std::optional<bool> alongX_;  ///< the first leg of a right angle,
  bool isRising_ = false;       ///< and whether it leads to larger coordinates
};

/// The place moved onto the nearest of eight directions from the anchor, or of four.
Point snapTo45(Point place, Point anchor, bool diagonals);

/// Centres and ends of the one or two quarter circles that lead on from a level or upright track
/// towards the pointer, and last the end of the straight piece after them. Empty where none fits.
std::vector<Point> arcsTo(const PathStart& start, Point pointer, bool diagonals);

/// The same two legs in the other order. False where the track would then double back, or leave its
/// pad aslant.
bool exchangeLegs(const PathStart& start, std::vector<Point>& legs);
