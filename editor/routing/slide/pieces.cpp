#include "editor/routing/slide/pieces.h"

#include "editor/base/octant.h"

namespace {

// A grip counts as one of a corner within so many widths of it, on a segment at least so long.
constexpr double kCornerReach = 8, kShortestWithCorners = 4;

bool isSlanted(Point a, Point b) { return a.x != b.x && a.y != b.y; }
bool isOblique(Point a, Point b) { return !isOctilinear(a, b); }
double lengthOf(Point a, Point b) { return distanceToSegment(a, b, b); }

}  // namespace

std::optional<SplitPieces> SplitPieces::buildSplitPieces(const HeldRoute& held,
                                                         const SlideRules& rules) {
  if (isArcPiece(held.route, held.segment)) return std::nullopt;
  SplitPieces pieces(held);
  pieces.rules_ = rules;
  HeldRoute& own = pieces.held_;
  const DbCrn* const corner = held.route.corner + held.segment;
  pieces.startsAtPad_ = held.segment == 0;

  if (pieces.startsAtPad_ || isArc(corner[-1])) {
    if (!anchorStart(own)) return std::nullopt;
  } else if (corner[-1].layer != 0 && isSlanted(placeOf(corner[-1]), held.start()) &&
             isSlanted(held.start(), held.end()) &&
             !areInLine(placeOf(corner[-1]), held.start(), held.end(), rules.hair)) {
    if (!pieces.holdCornerBetweenDiagonals()) return std::nullopt;
  }
  const int after = own.segment + 2;
  if ((after > lastCorner(own.route) || isArc(own.route.corner[after])) && !anchorEnd(own))
    return std::nullopt;

  pieces.classify(rules.ninety);
  const bool isSquaredOff =  // from pad to pad
      held.route.cornerCount == 3 && lengthOf(held.end(), placeOf(corner[2])) <= rules.hair;
  if (held.route.cornerCount == 2 || (held.segment == 0 && isSquaredOff))
    pieces.direction_ = pieces.neighbour_[kPrev] = pieces.neighbour_[kNext] = Direction::kSquare;
  return pieces;
}

Point SplitPieces::farCorner(Side side) const {
  return placeOf(held_.route.corner[held_.segment + (side == kPrev ? -1 : 2)]);
}

int SplitPieces::layerOf(Side side) const {
  return held_.route.corner[held_.segment + (side == kPrev ? -1 : 1)].layer;
}

SplitPieces::Frame SplitPieces::frameOf(const Ends& ends) {
  Frame frame;
  frame.flip = ends[kPrev].y == ends[kNext].y && ends[kPrev].x != ends[kNext].x;
  frame.mirror = frame.toCanonical(ends[kPrev]).x > frame.toCanonical(ends[kNext]).x;
  frame.low = frame.toCanonical(ends[kPrev]).y > frame.toCanonical(ends[kNext]).y ? kNext : kPrev;
  return frame;
}

SplitPieces::Direction SplitPieces::directionOf(Point a, Point b, bool ninety) {
  if (a == b && !ninety) return Direction::kAny;
  return isSlanted(a, b) ? Direction::kDiagonal : Direction::kSquare;
}

/// A square segment grows out of that corner, across the tip that the two diagonals make.
bool SplitPieces::holdCornerBetweenDiagonals() {
  const Point in = wayBetween(farCorner(kPrev), held_.start());
  const Point out = wayBetween(held_.start(), held_.end());
  const Point across =
      signOf(in.y) == signOf(out.y) ? Point{0, signOf(in.y)} : Point{signOf(in.x), 0};
  forcedFrame_ = frameOf({Point{}, across});
  return insertCorner(held_.route, held_.segment, held_.start());
}

/// A segment without length takes the kind of direction that the one beside it has not.
void SplitPieces::classify(bool ninety) {
  const auto other = [](Direction direction) {
    return direction == Direction::kSquare ? Direction::kDiagonal : Direction::kSquare;
  };
  direction_ = forcedFrame_ ? Direction::kSquare : directionOf(held_.start(), held_.end(), ninety);
  for (const Side side : {kPrev, kNext})
    neighbour_[side] = directionOf(farCorner(side), ends()[side], ninety);

  if (direction_ != Direction::kAny) {
    for (Direction& neighbour : neighbour_)
      if (neighbour == Direction::kAny) neighbour = other(direction_);
  } else if (neighbour_[kPrev] != Direction::kAny) {
    neighbour_[kNext] = neighbour_[kPrev];
    direction_ = other(neighbour_[kPrev]);
  }
}

void SplitPieces::startSplitConfig(Point grip) {
  const std::optional<Side> end = endNear(grip);
  if (end && !goesOnStraight(*end) && gripEnd(*end)) {
    cornerGripped_ = true;
    viaAtSplit_ = heldCorner().via && layerOf(kPrev) == 0;
  } else if (goesOnStraight(kPrev) || goesOnStraight(kNext) ||
             (layerOf(kPrev) == 0 && runsInLine(kPrev))) {
    setAlgChoice(Family::kSlide);
  }
  if (overshoots(ends()) && !alignedNeighbours()) overshoot_ = true;
  if (obliqueNeighbour()) notFortyFive_ = true;
}

std::optional<SplitPieces::Side> SplitPieces::endNear(Point grip) const {
  const Frame upright = frame();
  const Point start = upright.toCanonical(held_.start()), end = upright.toCanonical(held_.end());
  const int y = upright.toCanonical(grip).y;
  const std::optional<int> x = xOnLine(start, end, y);
  if (!x) return std::nullopt;
  const double length = lengthOf(start, end), width = heldCorner().width;
  const double toStart = lengthOf({*x, y}, start), toEnd = lengthOf({*x, y}, end);
  const double nearer = std::min(toStart, toEnd);
  if (length < kShortestWithCorners * width || nearer > kCornerReach * width ||
      nearer >= length / 4)
    return std::nullopt;
  return toStart <= toEnd ? kPrev : kNext;
}

/// Shrinks the held segment to that end, and leaves its copper to the other neighbour. After a
/// diagonal it stays as it is, for splitSeg.
bool SplitPieces::gripEnd(Side side) {
  if (direction_ == Direction::kSquare && neighbour_[kPrev] == Direction::kDiagonal &&
      layerOf(kPrev) != 0)
    return true;
  if (isSlanted(held_.start(), held_.end()) ||
      !insertCorner(held_.route, held_.segment, ends()[side]))
    return false;
  if (side == kNext) ++held_.segment;
  direction_ = directionOf(held_.start(), held_.end(), rules_.ninety);
  return true;
}

/// Whether that neighbour's far corner lies on the line of a square held segment.
bool SplitPieces::runsInLine(Side side) const {
  const Point far = farCorner(side), start = held_.start(), end = held_.end();
  return (far.x == start.x && far.x == end.x) || (far.y == start.y && far.y == end.y);
}

/// Whether that neighbour is the rest of a straight run, which has another layer or width, or
/// something at their joint. It is not in hand: it stays as it is.
bool SplitPieces::goesOnStraight(Side side) const {
  const Point joint = ends()[side], other = ends()[1 - side], far = farCorner(side);
  const bool isStub = lengthOf(joint, far) <= rules_.hair;  // as squareOff leaves it
  return layerOf(side) != 0 && !isStub && joint != other &&
         areInLine(other, joint, far, rules_.hair) && !onSameSide(joint, other, far);
}

bool SplitPieces::obliqueNeighbour() const {
  const auto isOdd = [&](Side side) {
    return layerOf(side) != 0 && isOblique(farCorner(side), ends()[side]);
  };
  return isOdd(kPrev) || isOdd(kNext) || isOblique(held_.start(), held_.end());
}

/// Diagonals that meet at a right angle look like an overshoot in x or in y, and are none.
bool SplitPieces::alignedNeighbours() const {
  const Point start = held_.start(), end = held_.end();
  const bool prevSlants = isSlanted(farCorner(kPrev), start);
  const bool nextSlants = isSlanted(farCorner(kNext), end);
  if (start == end) return prevSlants && nextSlants;
  return (layerOf(kPrev) != 0 && prevSlants && isSlanted(start, end)) ||
         (layerOf(kNext) != 0 && nextSlants && start.x != end.x);
}

/// Whether, with these ends, a neighbour on its layer would double back along the held segment.
bool SplitPieces::overshoots(const Ends& ends) const {
  const auto isAlike = [&](Side side) { return layerOf(side) == heldCorner().layer; };
  if (ends[kPrev] == ends[kNext])
    return isAlike(kPrev) && isAlike(kNext) &&
           onSameSide(ends[kPrev], farCorner(kPrev), farCorner(kNext));
  return (isAlike(kPrev) && onSameSide(ends[kPrev], farCorner(kPrev), ends[kNext])) ||
         (isAlike(kNext) && onSameSide(ends[kNext], farCorner(kNext), ends[kPrev]));
}
