// A segment that follows the pointer parallel to itself.
//
// The connection is seen as three pieces: what comes before the held segment, that segment, and
// what comes after it. Only the two corners where they join ever move, and only so that each
// neighbour keeps its kind of direction, square or diagonal. Where there is no neighbour, one
// without length stands in and grows. Gripped near an end, the segment shrinks to that corner, and
// dragging cuts the corner off.
//
// Pieces are a value: a step is tried on a copy, and the copy kept when the board allows its shape.
#pragma once

#include <array>
#include <vector>

#include "editor/routing/slide/geometry.h"

class SplitPieces {
 public:
  enum Outcome {
    kNoShape,
    kPlaced,
    kSlideInstead,  ///< this is a case for splitSeg
  };

  /// Nothing for an arc, and when the connection has no room for more corners.
  static std::optional<SplitPieces> buildSplitPieces(const HeldRoute& held,
                                                     const SlideRules& rules);

  /// Prepares for a drag that began at `grip`.
  void startSplitConfig(Point grip);
  /// Brings the held segment to the pointer.
  Outcome stepSplitConfig(Point pointer, const SlideRules& rules);

  /// The pieces joined; it may have segments without length.
  const HeldRoute& shape() const { return held_; }

 private:
  enum Side { kPrev, kNext };
  enum class Direction { kSquare, kDiagonal, kAny };
  enum class Family { kNone, kSweep, kDiagonal, kSlide };  ///< once chosen it stays for the drag

  /// The ends of the held segment, by Side.
  using Ends = std::array<Point, 2>;

  /// In it the held segment is upright or diagonal, and runs upwards from its `low` end.
  struct Frame : SlideFrame {
    Side low = kPrev;
    Side high() const { return Side(1 - low); }
  };

  /// What the sweep found last for one end. Heights count from that end towards the other.
  struct SweepMemory {
    std::optional<int> height;
    int rise = 0;
  };

  explicit SplitPieces(const HeldRoute& held) : held_(held) {}

  // pieces.cpp: cutting, and what can be said about a shape.
  Ends ends() const { return {held_.start(), held_.end()}; }
  Point farCorner(Side side) const;
  int layerOf(Side side) const;
  const DbCrn& heldCorner() const { return held_.route.corner[held_.segment]; }
  static Frame frameOf(const Ends& ends);
  Frame frame() const { return forcedFrame_ ? *forcedFrame_ : frameOf(ends()); }
  static Direction directionOf(Point a, Point b, bool ninety);
  bool holdCornerBetweenDiagonals();
  void classify(bool ninety);
  std::optional<Side> endNear(Point grip) const;
  bool gripEnd(Side side);
  bool runsInLine(Side side) const;
  bool goesOnStraight(Side side) const;
  bool obliqueNeighbour() const;
  bool alignedNeighbours() const;
  bool overshoots(const Ends& ends) const;

  // placing.cpp: the families of placements.
  Point endPinSnap(Point pointer, Side side) const;
  bool mustSlide() const;
  void setAlgChoice(Family family);
  bool fitPieceEnd(Side side, Point place) const;
  bool pointerOnActual(Point pointer, const Ends& ends) const;
  bool place(const Ends& ends, Point pointer);
  bool gridFit(Point pointer);
  bool tryDiagonalMoves(Point pointer, bool shifts, bool slants);
  bool moveDiag(Point pointer);
  int sweepLimit(Side side, const Frame& frame) const;
  std::vector<int> sweepStops(Side side, const Frame& frame, Point pointer, int shift) const;
  bool orthSweep(Point pointer);

  HeldRoute held_;
  SlideRules rules_;
  Direction direction_ = Direction::kSquare;  ///< of the held segment
  Direction neighbour_[2] = {};               ///< that each must keep
  std::optional<Frame> forcedFrame_;          ///< for a segment that begins without length
  Family family_ = Family::kNone;
  bool startsAtPad_ = false;
  bool cornerGripped_ = false;  ///< the neighbours may then take any multiple of 45 degrees
  bool viaAtSplit_ = false;     ///< a via ends the copper at the gripped segment
  bool overshoot_ = false;      ///< it doubles back already, so the next shape may too
  bool notFortyFive_ = false;   ///< it or a neighbour lies at an odd angle: near enough will do
  SweepMemory sweep_[2];
  int lastShift_ = 0;
};
