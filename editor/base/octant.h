// The eight directions in which tracks run.
#pragma once

#include "zibdb/numbers.h"

/// One bit for each, clockwise from +y.
enum Direction : int {
  kUp = 0x01,
  kUpRight = 0x02,
  kRight = 0x04,
  kDownRight = 0x08,
  kDown = 0x10,
  kDownLeft = 0x20,
  kLeft = 0x40,
  kUpLeft = 0x80,
  kOrthogonal = kUp | kRight | kDown | kLeft,
  kAnyDirection = 0xFF,
};

constexpr int signOf(int64_t value) { return (value > 0) - (value < 0); }

/// The direction of a way, by its signs alone; 0 when it leads nowhere.
constexpr int exitDirection(int dx, int dy) {
  constexpr int kBySigns[3][3] = {
      {kDownLeft, kLeft, kUpLeft}, {kDown, 0, kUp}, {kDownRight, kRight, kUpRight}};
  return kBySigns[signOf(dx) + 1][signOf(dy) + 1];
}

/// Whether the way from a to b is horizontal, vertical or at 45 degrees.
inline bool isOctilinear(Point a, Point b) {
  const Point way = wayBetween(a, b);
  return way.x == 0 || way.y == 0 || way.x == way.y || way.x == -way.y;
}

/// Whether the corner at `vertex` is no acute one. A leg without length makes none.
inline bool turnOk(Point vertex, Point previous, Point next) {
  const Point a = wayBetween(vertex, previous), b = wayBetween(vertex, next);
  return signOf(a.x) * signOf(b.x) + signOf(a.y) * signOf(b.y) <= 0;
}

inline Point transposed(Point p) { return {p.y, p.x}; }
