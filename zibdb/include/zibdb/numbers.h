// Numbers as the records hold them: whole base units and 1/60 degrees.
#pragma once

#include <climits>
#include <cmath>
#include <numbers>

#include "zibdb/records.h"

struct Point {
  int x = 0, y = 0;
  friend bool operator==(const Point&, const Point&) = default;
};

/// `value` without its fraction; beyond the range of int its nearest end, 0 for no number.
inline int truncated(double value) {
  if (std::isnan(value)) return 0;
  if (value >= INT_MAX) return INT_MAX;
  if (value <= INT_MIN) return INT_MIN;
  return int(value);
}

/// `value` to the nearest whole number, halves away from zero.
inline int rounded(double value) { return truncated(value > 0 ? value + 0.5 : value - 0.5); }

/// `value`, or the nearest int to it.
inline int clamped(int64_t value) {
  return int(value < INT_MIN ? INT_MIN : value > INT_MAX ? INT_MAX : value);
}

/// The whole number in the middle.
inline int middle(int a, int b) { return int((int64_t{a} + b) / 2); }

/// The way from one point to another, and where a way leads; both end at the range of int.
inline Point wayBetween(Point from, Point to) {
  return {clamped(int64_t{to.x} - from.x), clamped(int64_t{to.y} - from.y)};
}
inline Point moved(Point p, Point way) {
  return {clamped(int64_t{p.x} + way.x), clamped(int64_t{p.y} + way.y)};
}

/// `angle` brought into 0 to 21599.
inline int normalisedAngle(int angle) {
  const int rest = angle % kFullTurn;
  return rest < 0 ? rest + kFullTurn : rest;
}

/// `p` turned about (0, 0): exact for quarter turns, else truncated toward zero.
inline Point turned(Point p, int angle) {
  angle = normalisedAngle(angle);
  if (angle % kQuarterTurn == 0) {
    switch (angle / kQuarterTurn) {
      case 1:
        return {-p.y, p.x};
      case 2:
        return {-p.x, -p.y};
      case 3:
        return {p.y, -p.x};
      default:
        return p;
    }
  }
  const double radians = angle * std::numbers::pi / (kFullTurn / 2);
  const double c = std::cos(radians), s = std::sin(radians);
  return {truncated(p.x * c - p.y * s), truncated(p.x * s + p.y * c)};
}
