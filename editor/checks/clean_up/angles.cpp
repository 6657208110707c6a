/*
 * Works out directions, crossings and pad extents in whole board units for the rules that tidy
 * tracks. Line::through turns a point and an angle into two points far apart; crossing intersects
 * two lines without regard to their ends, and crossingOn keeps the result only if it lies between
 * the ends of the second. Nothing is kept between calls: the grid and the pads are read from the
 * board each time.
 */
#include "editor/checks/clean_up/angles.h"

#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/placed_pads.h"

int segAngle(Point from, Point to) {
  const Point way = wayBetween(from, to);
  return normalisedAngle(DbCalcAngle(way.x, way.y));
}

int dirDiff(Point vertex, Point a, Point b) {
  if (a == vertex || b == vertex) return 0;
  const int apart = std::abs(segAngle(vertex, a) - segAngle(vertex, b));
  // Takes the shorter way round: 350 and 10 degrees are 340 apart, which gives 20.
  return std::min(apart, kFullTurn - apart);
}

Point stepped(Point from, int angle, int length) {
  Point way{length, 0};
  ArcRotate(&way.x, &way.y, normalisedAngle(angle));
  return moved(from, way);
}

Point pointAlong(Point from, Point to, int length) {
  const Point way = wayBetween(from, to);
  // A length greater than the distance leads past `to`. From (0,0) towards (30,40), length 25
  // gives a share of 0.5 and the point (15,20).
  const double share = from == to ? 0 : length / std::hypot(way.x, way.y);
  return moved(from, {rounded(way.x * share), rounded(way.y * share)});
}

Elbows elbowsOf(Point a, Point b) {
  // The swap makes the order of the arguments irrelevant: (50,0) and (10,30) give left (10,0) and
  // right (50,30) either way.
  if (b.x < a.x) std::swap(a, b);
  return {{a.x, b.y}, {b.x, a.y}};
}

Line Line::through(Point p, int angle) {
  constexpr int kFar = 10'000'000;
  return {p, stepped(p, angle, kFar)};
}

// Compares boxes only, so the point must already be known to lie on the line.
bool Line::spans(Point onLine) const {
  return areWithin(boxAround(from, to), boxAround(onLine, onLine));
}

bool Line::holds(Point p) const { return IntIsOnSeg(p.x, p.y, from.x, from.y, to.x, to.y); }

Point Line::foot(Point p) const {
  Point found;
  IntProjPoint(&found.x, &found.y, p.x, p.y, from.x, from.y, to.x, to.y);
  return found;
}

std::optional<Point> crossing(const Line& a, const Line& b) {
  constexpr int kOnePoint = 1;
  // A line without length has no direction to extend.
  if (a.from == a.to || b.from == b.to) return std::nullopt;
  Point at;
  const int how = IntSegSeg(&at.x, &at.y, a.from.x, a.from.y, a.to.x, a.to.y, b.from.x, b.from.y,
                            b.to.x, b.to.y);
  return how == kOnePoint ? std::optional(at) : std::nullopt;
}

std::optional<Point> crossingOn(const Line& a, const Line& b) {
  const std::optional<Point> at = crossing(a, b);
  return at && b.spans(*at) ? at : std::nullopt;
}

int usableGrid() {
  constexpr double kMetricInches = 2 / 25.4, kEnglishInches = 0.025;
  const dbView& header = boardHeader();
  if (header.routingGrid > 0) return header.routingGrid;
  const double inches = header.flags & kBoardMetric ? kMetricInches : kEnglishInches;
  // The fallback is 2 mm or 0.025 inch, and at least one unit, so callers never get a zero grid.
  return std::max(rounded(inches / header.baseUnitInches), 1);
}

PadGeometry::PadGeometry(int component, int pin, int layer) {
  // The early returns leave the form at kNone, for which pointInPad answers false.
  if (component == 0 || layer == 0) return;
  const PlacedPad pad(latestComp(component), pin);
  const DbThruLev shape = pad.shape(layer);
  if (shape.shape == kShapeNone) return;
  const bool isLong =
      shape.shape == kShapeOblong || shape.shape == kShapeRectangle || shape.shape == kShapeOval;
  form = isLong ? kLong : shape.shape == kShapeSquare ? kSquare : kRound;
  centre = pad.at;
  box = padExtents(pad.at, shape, pad.rotation);
  const int angle = normalisedAngle(pad.rotation + shape.angle);
  rotation = isExactWhenTurned(shape, angle) ? 0 : angle;
  flags = pad.flags;
}

bool PadGeometry::pointInPad(Point p, int margin) const {
  if (form == kNone || p == centre) return false;
  if (form == kRound) return distance(p, centre) < margin + (box.xMax - box.xMin) / 2;
  // The 1 taken off keeps this as strict as the round case: in whole units, less than `margin` is
  // at most `margin - 1`.
  return areWithin(box, boxAround(p, p), margin - 1);
}
