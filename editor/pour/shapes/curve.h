// The centre lines that fills and outlines are made of: straight pieces and arcs.
//
// An arc never leaves one quadrant of its circle. So every curve rises or falls steadily in x and
// in y: its ends give its box, and its chord puts its points in order. No angle is ever needed.
#pragma once

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

namespace pour {

/// Nearer than this, in pour units, is the same place.
constexpr double kHair = 0.01;

struct Vec {
  double x = 0, y = 0;

  friend bool operator==(const Vec&, const Vec&) = default;
  Vec operator+(Vec v) const { return {x + v.x, y + v.y}; }
  Vec operator-(Vec v) const { return {x - v.x, y - v.y}; }
  Vec operator*(double factor) const { return {x * factor, y * factor}; }
};

inline double dot(Vec a, Vec b) { return a.x * b.x + a.y * b.y; }
inline double cross(Vec a, Vec b) { return a.x * b.y - a.y * b.x; }
inline double length(Vec v) { return std::sqrt(dot(v, v)); }
inline Vec leftOf(Vec v) { return {-v.y, v.x}; }
inline Vec unit(Vec v) {
  const double size = length(v);
  return size > 0 ? Vec{v.x / size, v.y / size} : Vec{1, 0};
}
Vec GeoDirFromAngle(int angle);  ///< of a board's angle; exact for quarter turns

struct Box {
  static constexpr double kFar = std::numeric_limits<double>::max();
  Vec low{kFar, kFar}, high{-kFar, -kFar};

  static Box around(Vec a, Vec b) {
    return {{std::min(a.x, b.x), std::min(a.y, b.y)}, {std::max(a.x, b.x), std::max(a.y, b.y)}};
  }
  void add(const Box& other) {
    low = {std::min(low.x, other.low.x), std::min(low.y, other.low.y)};
    high = {std::max(high.x, other.high.x), std::max(high.y, other.high.y)};
  }
  Box grown(double by) const { return {low - Vec{by, by}, high + Vec{by, by}}; }
  bool meets(const Box& other) const {
    return low.x <= other.high.x && other.low.x <= high.x && low.y <= other.high.y &&
           other.low.y <= high.y;
  }
  bool holds(Vec p) const { return meets({p, p}); }
};

struct Curve {
  Vec a, b;  ///< an arc runs counter-clockwise, a line upwards or, when level, to the right
  Vec centre{};
  double radius = 0;  ///< 0: straight

  static Curve line(Vec from, Vec to) {
    return to.y < from.y || (to.y == from.y && to.x < from.x) ? Curve{to, from} : Curve{from, to};
  }

  bool isArc() const { return radius > 0; }
  Box box() const { return Box::around(a, b); }
  double chord() const { return length(b - a); }

  /// Places along the curve run from 0 at `a` to 1 at `b`.
  Vec at(double place) const;
  double placeOf(Vec onCurve) const;
  Curve part(double from, double to) const { return {at(from), at(to), centre, radius}; }
  double distanceTo(Vec p) const;
};

/// Where two curves cross or touch: two points at most. Curves that run along each other have none.
int crossings(const Curve& one, const Curve& other, Vec out[2]);

/// Appends the arc that runs counter-clockwise between two points of a circle, in quadrants. Equal
/// points make the whole circle.
void addArc(std::vector<Curve>& curves, Vec from, Vec to, Vec centre, double radius);

}  // namespace pour
