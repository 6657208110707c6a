#include "editor/routing/slide/drag.h"

#include "editor/router/cells.h"
#include "editor/routing/slide/jog.h"
#include "zibdb.h"

namespace {

void reduce(HeldRoute& held) {
  changeHeldRoute(held, [](DbConn& route) { connReduce(&route); });
}

/// Cuts out the loops that the part between the two corners makes with itself. Where it crosses
/// other track of the connection, what lies between is not in hand.
void unwind(DbConn& route, int first, int last) {
  DbConn part = route;
  eraseCorners(part, last + 1, lastCorner(part) - last);
  eraseCorners(part, 0, first);
  int crossing = 0;
  ConnUnwind(&part, 0, lastCorner(part), &crossing);
  eraseCorners(route, first, last + 1 - first - part.cornerCount);
  std::ranges::copy(cornersOf(part), route.corner + first);
}

/// Whether the vias beyond the segments that move are all there. Where the slid part has come to
/// lie on other track of the connection, they look like a part of a loop, and may hang on a pour.
bool keepsOtherVias(const DbConn& shape, const HeldRoute& held) {
  const DbConn& route = held.route;
  const bool movesBefore = held.segment > 0 && route.corner[held.segment - 1].layer != 0;
  const bool movesAfter = route.corner[held.segment + 1].layer != 0;
  const int first = held.segment - movesBefore, last = held.segment + 1 + movesAfter;
  const auto isThere = [&](const DbCrn& via) {
    return std::ranges::any_of(cornersOf(shape), [&](const DbCrn& corner) {
      return corner.via != 0 && placeOf(corner) == placeOf(via);
    });
  };
  for (int i = 0; i < route.cornerCount; ++i)
    if (route.corner[i].via != 0 && (i < first || i > last) && !isThere(route.corner[i]))
      return false;
  return true;
}

}  // namespace

void simplify(HeldRoute& held) {
  changeHeldRoute(held, [](DbConn& route) { ConnReduce2(&route, 0, keepsVia); });
}

SegmentDrag::SegmentDrag(const HeldRoute& held, Point grip, const SlideRules& rules, bool checked)
    : held_(held), start_(held), shape_(held), grip_(grip) {
  if (checked) {
    window_ = UrState.innerBox;
    start_.segment = connSplitAtWindow(&start_.route, start_.segment);
    wasSplit_ = start_.route.cornerCount != held.route.cornerCount;
  }
  HeldRoute straight = start_;
  straighten(straight, rules.hair);
  if (squareOff(straight, rules.hair)) pieces_ = SplitPieces::buildSplitPieces(straight, rules);
  if (pieces_) pieces_->startSplitConfig(grip);
}

bool SegmentDrag::splitFindPath(const Step& step) {
  if (step.slideOnly || !pieces_) return trySlide(step) == kNewShape;
  Answer answer = tryPieces(*pieces_, step);
  if (answer == kNoShape) {  // the grip may lie near a corner by now
    SplitPieces regripped = *pieces_;
    regripped.startSplitConfig(grip_);
    answer = tryPieces(regripped, step);
  }
  return answer == kNewShape;
}

SegmentDrag::Answer SegmentDrag::tryPieces(SplitPieces pieces, const Step& step) {
  const SplitPieces::Outcome outcome = pieces.stepSplitConfig(step.pointer, step.rules);
  if (outcome == SplitPieces::kNoShape) return kNoShape;
  if (outcome == SplitPieces::kSlideInstead || !staysInWindow(pieces.shape()))
    return trySlide(step);
  HeldRoute shape = pieces.shape();
  simplify(shape);
  if (wasSplit_) reduce(shape);
  const Answer answer = offer(shape, step);
  if (answer == kNewShape) pieces_ = pieces;
  return answer;
}

SegmentDrag::Answer SegmentDrag::trySlide(const Step& step) {
  HeldRoute shape = start_;
  if (!squareOff(shape, step.rules.hair) ||
      !splitSeg(shape, step.pointer, step.rules, step.width, window_ ? &*window_ : nullptr))
    return kRefused;
  const int first = shape.segment - 1, last = shape.segment + 4;  // from P to N
  changeHeldRoute(shape, [&](DbConn& route) {
    unwind(route, first, last);
    dropSquaredOff(route, start_.route, step.rules.hair);
    connReduce(&route);
  });
  return offer(shape, step);
}

SegmentDrag::Answer SegmentDrag::offer(const HeldRoute& shape, const Step& step) {
  if (!keepsOtherVias(shape.route, held_) || !step.isAllowed(shape.route)) return kRefused;
  // One step of a fine grid is meant, too.
  const SlideRules& rules = step.rules;
  const int hair = rules.snapToGrid ? std::min(rules.hair, (rules.step - 1) / 2) : rules.hair;
  shape_ = isSameToTheEye(shape.route, held_.route, hair) ? held_ : shape;
  return kNewShape;
}

bool SegmentDrag::staysInWindow(const HeldRoute& shape) const {
  const auto isIn = [&](const DbCrn& corner) { return isInside(placeOf(corner), *window_); };
  const DbCrn* const corner = shape.route.corner + shape.segment;
  return !window_ ||
         (isIn(corner[0]) && isIn(corner[1]) && (corner[-1].layer == 0 || isIn(corner[-1])) &&
          (corner[1].layer == 0 || isIn(corner[2])));
}
