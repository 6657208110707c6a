// Two cores that do not cross are nearest either at an end of one of them, or where both are
// perpendicular to the line between them; with an arc that line goes through its centre.
#include "zibdb/exact_distances.h"

#include <algorithm>
#include <cmath>

#include "zibdb/board_tables.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/overlay.h"

namespace {

using Spot = Figure::Spot;

Spot spotOf(Point p) { return {double(p.x), double(p.y)}; }
Spot operator+(Spot a, Spot b) { return {a.x + b.x, a.y + b.y}; }
Spot operator-(Spot a, Spot b) { return {a.x - b.x, a.y - b.y}; }
Spot operator*(Spot a, double factor) { return {a.x * factor, a.y * factor}; }
double dot(Spot a, Spot b) { return a.x * b.x + a.y * b.y; }
double cross(Spot a, Spot b) { return a.x * b.y - a.y * b.x; }
double length(Spot a) { return std::sqrt(dot(a, a)); }

struct Line {
  Spot from, to;

  Spot way() const { return to - from; }
  Spot at(double share) const { return from + way() * share; }
  /// The share of the way at which the endless line passes `p`.
  double foot(Spot p) const {
    const double squared = dot(way(), way());
    // A line without length gets share 0, so callers measure from its one point instead of
    // dividing by zero.
    return squared > 0 ? dot(p - from, way()) / squared : 0;
  }
  double side(Spot p) const { return cross(way(), p - from); }
};

// An arc runs from start to end in the direction of positive cross products, the order into which
// Figure::arc puts the ends.
struct Arc {
  Spot start, end, centre;
  double radius;

  explicit Arc(const Figure& f)
      : start(f.spot[0]), end(f.spot[1]), centre(f.spot[2]), radius(length(start - centre)) {}

  /// Whether the ray from the centre in this direction meets it.
  bool spans(Spot direction) const {
    const Spot first = start - centre, last = end - centre;
    const double turn = cross(first, last);
    if (turn == 0 && dot(first, last) >= 0) return true;  // a full circle
    const bool pastFirst = cross(first, direction) >= 0, beforeLast = cross(direction, last) >= 0;
    // A sweep of less than half a turn needs both tests, a longer one either. From (1, 0) to (0,
    // 1) the turn is 1 and the direction (1, 1) passes both; with the ends exchanged the turn is
    // -1 and (1, 1) passes neither.
    return turn > 0 ? pastFirst && beforeLast : pastFirst || beforeLast;
  }
};

double between(Spot p, const Line& line) {
  const double share = line.foot(p);
  if (share <= 0) return length(p - line.from);
  if (share >= 1) return length(p - line.to);
  return std::abs(line.side(p)) / length(line.way());
}

double between(Spot p, const Arc& arc) {
  if (arc.spans(p - arc.centre)) return std::abs(length(p - arc.centre) - arc.radius);
  return std::min(length(p - arc.start), length(p - arc.end));
}

double between(const Line& a, const Line& b) {
  // Each line must have its ends strictly on either side of the other. Lines that only touch get
  // their 0 from the end distances below.
  if (a.side(b.from) * a.side(b.to) < 0 && b.side(a.from) * b.side(a.to) < 0) return 0;
  return std::min({between(a.from, b), between(a.to, b), between(b.from, a), between(b.to, a)});
}

double between(const Line& line, const Arc& arc) {
  double least = std::min({between(line.from, arc), between(line.to, arc), between(arc.start, line),
                           between(arc.end, line)});
  const double span = length(line.way());
  if (span == 0) return least;
  const auto isOnBoth = [&](double share) {
    return share >= 0 && share <= 1 && arc.spans(line.at(share) - arc.centre);
  };
  const double foot = line.foot(arc.centre), off = std::abs(line.side(arc.centre)) / span;
  if (off >= arc.radius) return isOnBoth(foot) ? std::min(least, off - arc.radius) : least;
  // Half the chord as a share of the line's length. A line from (-10, 0) to (10, 0) and a radius
  // of 5 about the origin give foot 0.5 and 0.25 here, so the shares 0.25 and 0.75 are tried.
  const double halfChord = std::sqrt(arc.radius * arc.radius - off * off) / span;
  return isOnBoth(foot - halfChord) || isOnBoth(foot + halfChord) ? 0 : least;
}

double between(const Arc& a, const Arc& b) {
  double least =
      std::min({between(a.start, b), between(a.end, b), between(b.start, a), between(b.end, a)});
  const double apart = length(b.centre - a.centre);
  // With one centre there is no direction between centres, and where the arcs run side by side
  // their distance is constant, so the ends suffice.
  if (apart == 0) return least;
  const Spot along = (b.centre - a.centre) * (1 / apart), across{-along.y, along.x};
  for (const double reach : {a.radius, -a.radius}) {
    if (a.spans(along * reach)) least = std::min(least, between(a.centre + along * reach, b));
  }
  // How far from a's centre the line through the circles' crossings lies. Radii of 5 with centres
  // 6 apart give 36 / 12 = 3, and half a chord of 4. Beyond a's radius the circles do not meet.
  const double foot = (apart * apart + a.radius * a.radius - b.radius * b.radius) / (2 * apart);
  if (std::abs(foot) > a.radius) return least;
  const double halfChord = std::sqrt(a.radius * a.radius - foot * foot);
  for (const double side : {halfChord, -halfChord}) {
    const Spot fromA = along * foot + across * side;
    if (a.spans(fromA) && b.spans(a.centre + fromA - b.centre)) return 0;
  }
  return least;
}

double between(const Line& line, const Figure& thin) {
  return thin.core == Figure::kArc ? between(line, Arc(thin))
                                   : between(line, Line{thin.spot[0], thin.spot[1]});
}

Line sideOf(const Figure& area, int i) { return {area.spot[i], area.spot[(i + 1) % 4]}; }

// Needs the corners in counter-clockwise order. A point on a side is not held, but its distance to
// that side is 0 anyway.
bool holds(const Figure& area, Spot p) {
  for (int i = 0; i < 4; ++i) {
    if (sideOf(area, i).side(p) <= 0) return false;
  }
  return true;
}

/// `a` has the core with the higher number.
double betweenCores(const Figure& a, const Figure& b) {
  if (a.core == Figure::kArc && b.core == Figure::kArc) return between(Arc(a), Arc(b));
  // Relies on the line having the lowest core number and the area the highest: with no area and
  // not two arcs, b must be a line.
  if (a.core != Figure::kArea) return between(Line{b.spot[0], b.spot[1]}, a);
  // One point of each core is enough: a core that is only partly inside crosses a side, and the
  // loops below find 0 there.
  if (holds(a, b.spot[0]) || (b.core == Figure::kArea && holds(b, a.spot[0]))) return 0;
  double least = HUGE_VAL;
  for (int i = 0; i < 4; ++i) {
    if (b.core != Figure::kArea) {
      least = std::min(least, between(sideOf(a, i), b));
      continue;
    }
    for (int k = 0; k < 4; ++k) least = std::min(least, between(sideOf(a, i), sideOf(b, k)));
  }
  return least;
}

/// Exact for quarter turns.
Spot directionOf(int angle) {
  if (angle % kQuarterTurn == 0) return spotOf(turned({1, 0}, angle));
  const double radians = angle * std::numbers::pi / (kFullTurn / 2);
  return {std::cos(radians), std::sin(radians)};
}

}  // namespace

Figure Figure::line(Point from, Point to, int width) {
  return {kLine, {spotOf(from), spotOf(to), {}, {}}, width / 2.0};
}

Figure Figure::rectangle(Point corner, Point opposite) {
  const Spot low = spotOf({std::min(corner.x, opposite.x), std::min(corner.y, opposite.y)});
  const Spot high = spotOf({std::max(corner.x, opposite.x), std::max(corner.y, opposite.y)});
  return {kArea, {low, {high.x, low.y}, high, {low.x, high.y}}, 0};
}

Figure Figure::arc(const GeoArc& arc, int width) {
  Spot start = spotOf({arc.x1, arc.y1}), end = spotOf({arc.x2, arc.y2});
  const Spot centre = spotOf({arc.xc, arc.yc});
  const int direction = arc.flags & kCornerArcCentre;
  const bool hasOne = direction == kCornerClockwise || direction == kCornerCounterClockwise;
  // Arcs are stored counter-clockwise, so a clockwise one exchanges its ends. Without a single
  // direction flag the shorter way round is taken; at exactly half a turn the cross product is 0
  // and the ends are exchanged as well.
  if (hasOne ? direction == kCornerClockwise : cross(start - centre, end - centre) <= 0) {
    std::swap(start, end);
  }
  return {kArc, {start, end, centre, {}}, width / 2.0};
}

Figure Figure::arc(const DbCrn* start, int width) {
  const DbCrn &centre = start[1], &end = start[2];
  return arc(GeoArc{start->x, start->y, centre.x, centre.y, end.x, end.y, 0, centre.flags, 0},
             width);
}

Figure Figure::pad(Point at, const DbThruLev& shape, int rotation) {
  const Spot right = directionOf(rotation + shape.angle), up{-right.y, right.x};
  // The pad's point need not be its middle: a reach of 10 to the left and 30 to the right moves
  // the centre 10 to the right, with a half width of 20.
  const Spot centre = spotOf(at) + right * ((double(shape.right) - shape.left) / 2) +
                      up * ((double(shape.top) - shape.bottom) / 2);
  const double halfWidth = (double(shape.left) + shape.right) / 2;
  const double halfHeight = (double(shape.bottom) + shape.top) / 2;
  if (shape.shape == kShapeSquare || shape.shape == kShapeRectangle) {
    const Spot x = right * halfWidth, y = up * halfHeight;
    return {kArea, {centre - x - y, centre + x - y, centre + x + y, centre - x + y}, 0};
  }
  if (shape.shape != kShapeOblong && shape.shape != kShapeOval) {
    return {kLine, {centre, centre, {}, {}}, halfWidth};
  }
  // Half sizes of 30 and 10 give a core reaching 20 either way along the longer axis, with radius
  // 10. Equal ones shrink the core to a point.
  const Spot half = (halfWidth > halfHeight ? right : up) * std::abs(halfWidth - halfHeight);
  return {kLine, {centre - half, centre + half, {}, {}}, std::min(halfWidth, halfHeight)};
}

std::optional<Figure> Figure::pad(int component, int pin, int layer) {
  const auto* placed = static_cast<const DbComp*>(AltGetPtr(kKindComponent, component));
  DbSymPad record;
  SymGetPadFromAlt(placed, pin, &record);
  DbThruLev shape;
  ThruGetLev(record.padstack, layer, &shape);
  if (shape.shape == kShapeNone) return std::nullopt;
  return pad(Point{record.x, record.y}, shape, placed->rotation);
}

Extents Figure::extents() const {
  Extents box;
  const auto add = [&](Spot p) {
    box.add({truncated(std::floor(p.x - radius)), truncated(std::floor(p.y - radius))});
    box.add({truncated(std::ceil(p.x + radius)), truncated(std::ceil(p.y + radius))});
  };
  for (int i = 0; i < (core == kArea ? 4 : 2); ++i) add(spot[i]);
  if (core != kArc) return box;
  const Arc arc(*this);
  // Apart from its ends, an arc can reach furthest only in these four directions from the centre.
  for (const Spot axis : {Spot{1, 0}, Spot{0, 1}, Spot{-1, 0}, Spot{0, -1}}) {
    if (arc.spans(axis)) add(arc.centre + axis * arc.radius);
  }
  return box;
}

double gap(const Figure& a, const Figure& b) {
  const double cores = a.core >= b.core ? betweenCores(a, b) : betweenCores(b, a);
  return std::max(0.0, cores - a.radius - b.radius);
}

bool overlap(const Figure& a, const Figure& b) {
  constexpr double kRim = 0.5;
  // The rim comes off a thin figure, so that one goes first. Between two areas nothing comes off,
  // and touching counts as overlap.
  if (a.core == Figure::kArea && b.core != Figure::kArea) return overlap(b, a);
  Figure inner = a;
  // Two lines of radius 5 with cores 10 apart only touch: the inner radius of 4.5 leaves a gap of
  // 0.5. At 9.5 apart the gap is 0 and they overlap.
  if (a.core != Figure::kArea) inner.radius -= kRim;
  return gap(inner, b) == 0;
}
