// Where the ends of the held segment go for a pointer. Each family proposes ends in its own order;
// `place` takes the first that the neighbours accept and that lie under the pointer.
#include "editor/routing/slide/pieces.h"

namespace {

constexpr int kSweepMargin = 4;  ///< widths that the pointer may be beyond the far corners

int64_t apart(int a, int b) { return std::abs(int64_t{a} - b); }
int64_t offSquare(Point a, Point b) { return std::min(apart(a.x, b.x), apart(a.y, b.y)); }
int64_t offDiagonal(Point a, Point b) { return std::abs(apart(a.x, b.x) - apart(a.y, b.y)); }

}  // namespace

SplitPieces::Outcome SplitPieces::stepSplitConfig(Point pointer, const SlideRules& rules) {
  rules_ = rules;
  if (rules.snapToGrid) pointer = endPinSnap(endPinSnap(pointer, kPrev), kNext);
  if (mustSlide()) {
    setAlgChoice(Family::kSlide);
    return kSlideInstead;
  }
  bool placed = false;
  if (overshoot_ || notFortyFive_) {
    if (!cornerGripped_ && direction_ != Direction::kAny)
      placed = direction_ == Direction::kSquare ? orthSweep(pointer) : moveDiag(pointer);
    placed = placed || gridFit(pointer);
  } else if (family_ == Family::kDiagonal || cornerGripped_ || direction_ == Direction::kDiagonal) {
    setAlgChoice(Family::kDiagonal);
    placed = moveDiag(pointer) || gridFit(pointer);
  } else {
    setAlgChoice(Family::kSweep);
    placed = orthSweep(pointer);
  }
  return placed ? kPlaced : kNoShape;
}

/// A far corner off the grid draws the pointer, which could otherwise never come in line with it.
Point SplitPieces::endPinSnap(Point pointer, Side side) const {
  const auto drawn = [&](int value, int far, int datum) {
    return apart(far, datum) % rules_.step != 0 && apart(value, far) < rules_.step ? far : value;
  };
  return {drawn(pointer.x, farCorner(side).x, rules_.datum.x),
          drawn(pointer.y, farCorner(side).y, rules_.datum.y)};
}

bool SplitPieces::mustSlide() const {
  if (family_ == Family::kSlide) return true;
  if (!cornerGripped_) return false;
  if (rules_.ninety) return true;
  const Point start = held_.start(), end = held_.end(), before = farCorner(kPrev);
  if (start == end) return startsAtPad_;
  return offSquare(start, end) == 0 && !viaAtSplit_ &&
         (before == start || offSquare(before, start) != 0);
}

void SplitPieces::setAlgChoice(Family family) {
  if (family_ != Family::kNone) return;
  family_ = family;
  sweep_[kPrev] = sweep_[kNext] = {};
  lastShift_ = 0;
}

// ----------------------------------------------------------------------------- judging a shape

/// Whether the neighbour keeps its kind of direction when it ends at `place`.
bool SplitPieces::fitPieceEnd(Side side, Point place) const {
  if (layerOf(side) == 0) return true;
  const Direction wanted = cornerGripped_ ? Direction::kAny : neighbour_[side];
  const int tolerance = notFortyFive_ ? rules_.step / 2 : 0;
  return (wanted != Direction::kDiagonal && offSquare(farCorner(side), place) <= tolerance) ||
         (wanted != Direction::kSquare && offDiagonal(farCorner(side), place) <= tolerance);
}

bool SplitPieces::pointerOnActual(Point pointer, const Ends& ends) const {
  const int rest = rules_.step % rules_.unit;
  const int reach = notFortyFive_ ? rules_.step : rest != 0 ? rest : rules_.unit;
  return distanceToSegment(pointer, ends[kPrev], ends[kNext]) < reach;
}

bool SplitPieces::place(const Ends& ends, Point pointer) {
  if (!fitPieceEnd(kPrev, ends[kPrev]) || !fitPieceEnd(kNext, ends[kNext]) ||
      (!overshoot_ && overshoots(ends)) || !pointerOnActual(pointer, ends))
    return false;
  for (const Side side : {kPrev, kNext})
    moveTo(held_.route.corner[held_.segment + side], ends[side]);
  overshoot_ = false;
  notFortyFive_ = notFortyFive_ && obliqueNeighbour();
  return true;
}

// --------------------------------------------------------------------------------- the last try

/// The segment's start goes to the pointer, or one display unit beside it.
bool SplitPieces::gridFit(Point pointer) {
  const Frame upright = frame();
  for (const int i : {0, -1, 1}) {
    for (const int j : {0, -1, 1}) {
      const Point at = moved(pointer, upright.fromCanonical({i * rules_.unit, j * rules_.unit}));
      Ends tried = ends();
      if (tried[kPrev] == tried[kNext]) tried[kNext] = at;
      tried[kPrev] = at;
      const bool isStraight =
          offSquare(at, tried[kNext]) == 0 || offDiagonal(at, tried[kNext]) == 0;
      if ((isStraight || notFortyFive_) && place(tried, at)) return true;
    }
  }
  return false;
}

// ---------------------------------------------------------------------------------- a diagonal

/// `shifts`: both ends move alike, in x or in y. `slants`: one moves in x and the other in y.
bool SplitPieces::tryDiagonalMoves(Point pointer, bool shifts, bool slants) {
  const Frame upright = frame();
  const Point low = upright.toCanonical(ends()[upright.low]),
              high = upright.toCanonical(ends()[upright.high()]);
  const Point at = upright.toCanonical(pointer);
  auto [dx, dy] = wayBetween(
      {xOnLine(low, high, at.y).value_or(at.x), yOnLine(low, high, at.x).value_or(at.y)}, at);
  // The diagonal through the pointer cuts so much off either leg of a corner.
  if (low == high) dx = dy = clamped(apart(at.x, low.x) + apart(at.y, low.y));

  const struct {
    Point low, high;
  } moves[] = {{{dx, 0}, {dx, 0}},   {{0, dy}, {0, dy}},  {{dx, 0}, {0, -dx}}, {{0, dy}, {-dy, 0}},
               {{0, -dx}, {dx, 0}},  {{-dy, 0}, {0, dy}}, {{dx, 0}, {0, dx}},  {{0, dy}, {dy, 0}},
               {{0, -dx}, {-dx, 0}}, {{-dy, 0}, {0, -dy}}};
  constexpr size_t kShifts = 2;
  const int tolerance = notFortyFive_ ? rules_.step / 2 : 0;
  for (size_t i = shifts ? 0 : kShifts; i < (slants ? std::size(moves) : kShifts); ++i) {
    Ends tried;
    tried[upright.low] = upright.fromCanonical(moved(low, moves[i].low));
    tried[upright.high()] = upright.fromCanonical(moved(high, moves[i].high));
    if (slants && offDiagonal(tried[kPrev], tried[kNext]) > tolerance) continue;
    if (!place(tried, pointer)) continue;
    direction_ = directionOf(held_.start(), held_.end(), rules_.ninety);
    return true;
  }
  return false;
}

bool SplitPieces::moveDiag(Point pointer) {
  if (overshoot_) {  // a shape that does not double back is better, where there is one
    overshoot_ = false;
    if (tryDiagonalMoves(pointer, true, true)) return true;
    overshoot_ = true;
    return tryDiagonalMoves(pointer, true, true);
  }
  const Point in = wayBetween(farCorner(kPrev), held_.start());
  const Point out = wayBetween(held_.end(), farCorner(kNext));
  if (in == Point{} || out == Point{}) return tryDiagonalMoves(pointer, true, true);
  const bool onRails = (in.x == 0 && out.x == 0) || (in.y == 0 && out.y == 0) ||
                       layerOf(kPrev) == 0 || layerOf(kNext) == 0;
  return tryDiagonalMoves(pointer, onRails, !onRails);
}

// ----------------------------------------------------------------------------- a square segment

/// How far along its line the segment may reach on that side.
int SplitPieces::sweepLimit(Side side, const Frame& frame) const {
  if (layerOf(side) == 0 || runsInLine(side)) return frame.toCanonical(ends()[side]).y;
  const int y = frame.toCanonical(farCorner(side)).y;
  if (neighbour_[side] != Direction::kDiagonal) return y;
  return truncated(std::floor(double(y) / rules_.step + 0.5) * rules_.step);
}

/// The values of y at which that end, shifted, is in line with its neighbour's far corner. They
/// come as a sweep would meet them that sets out from the last one, first the way that it moved.
std::vector<int> SplitPieces::sweepStops(Side side, const Frame& frame, Point pointer,
                                         int shift) const {
  const Point end = moved(frame.toCanonical(ends()[side]), {shift, 0}),
              far = frame.toCanonical(farCorner(side));
  if (layerOf(side) == 0) return {end.y};
  std::vector<int> stops;
  if (neighbour_[side] != Direction::kDiagonal) stops.push_back(far.y);
  if (neighbour_[side] != Direction::kSquare) {
    stops.push_back(clamped(far.y - apart(far.x, end.x)));
    stops.push_back(clamped(far.y + apart(far.x, end.x)));
  }

  const int64_t inwards = side == frame.low ? 1 : -1, step = rules_.step;
  const int64_t from = sweep_[side].height.value_or(clamped(inwards * end.y - 2 * step));
  const bool inwardsFirst = (sweep_[side].rise >= 0) == (int64_t{lastShift_} * shift >= 0);
  const auto order = [&](int y) {
    const int64_t height = inwards * y;
    const int64_t ahead = inwardsFirst ? height - from : from - height;
    return std::pair(ahead < -step, std::abs(ahead + step));
  };
  std::erase_if(stops, [&](int y) { return inwards * y > inwards * pointer.y + step; });
  std::ranges::sort(stops, {}, order);
  // A square neighbour in line with the segment fits wherever they join.
  if (neighbour_[side] != Direction::kDiagonal && far.x == end.x)
    stops.insert(stops.begin(), end.y);
  return stops;
}

bool SplitPieces::orthSweep(Point pointer) {
  const Frame upright = frame();
  const Side lowSide = upright.low, highSide = upright.high();
  const Point low = upright.toCanonical(ends()[lowSide]),
              high = upright.toCanonical(ends()[highSide]);
  const Point at = upright.toCanonical(pointer);
  const int64_t margin = int64_t{kSweepMargin} * heldCorner().width;
  if (at.y < sweepLimit(lowSide, upright) - margin || at.y > sweepLimit(highSide, upright) + margin)
    return false;

  const int shift = clamped(int64_t{at.x} - xOnLine(low, high, at.y).value_or(low.x));
  const auto remember = [&](Side side, int height) {
    sweep_[side] = {height, clamped(int64_t{height} - sweep_[side].height.value_or(height))};
  };
  for (const int lowY : sweepStops(lowSide, upright, at, shift)) {
    for (const int highY : sweepStops(highSide, upright, at, shift)) {
      Ends tried;
      tried[lowSide] = upright.fromCanonical(moved({low.x, lowY}, {shift, 0}));
      tried[highSide] = upright.fromCanonical(moved({high.x, highY}, {shift, 0}));
      if (lowY > highY || !place(tried, pointer)) continue;
      remember(lowSide, lowY);
      remember(highSide, -highY);
      lastShift_ = shift;
      if (lowY == highY) forcedFrame_ = upright;
      return true;
    }
  }
  return false;
}
