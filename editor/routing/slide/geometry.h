// What the two ways of sliding a segment share: the settings that they go by, and the frame in
// which their rules are written for one direction only.
#pragma once

#include <functional>
#include <optional>

#include "editor/edits/connection_corners.h"

struct SlideRules {
  bool ninety = false;      ///< the 90-degree style, else the 135-degree style
  bool snapToGrid = false;  ///< the pointer moves in steps of the grid
  int step = 1;             ///< of the pointer, 1 or more
  Point datum{};            ///< where its grid begins
  int unit = 1;             ///< the display unit, 1 or more
};

/// A connection, and the segment of it that the person holds.
struct HeldRoute {
  DbConn route;
  int segment = 0;

  Point start() const { return placeOf(route.corner[segment]); }
  Point end() const { return placeOf(route.corner[segment + 1]); }
};

/// Exchanges x and y, then mirrors x.
struct SlideFrame {
  bool flip = false, mirror = false;

  Point toCanonical(Point p) const {
    if (flip) std::swap(p.x, p.y);
    return {mirror ? -p.x : p.x, p.y};
  }
  Point fromCanonical(Point p) const {
    if (mirror) p.x = -p.x;
    return flip ? Point{p.y, p.x} : p;
  }
};

/// Where the endless line through `a` and `b` has that y, or that x; nothing when it runs
/// alongside.
std::optional<int> xOnLine(Point a, Point b, int y);
inline std::optional<int> yOnLine(Point a, Point b, int x) {
  return xOnLine({a.y, a.x}, {b.y, b.x}, x);
}

double distanceToSegment(Point p, Point a, Point b);

/// Whether the three lie on one line.
inline bool areInLine(Point a, Point b, Point c) {
  const Point in = wayBetween(a, b), out = wayBetween(b, c);
  return int64_t{in.x} * out.y == int64_t{in.y} * out.x;
}

/// Whether `a` and `b` lie on the same side of `centre`, in x or in y.
bool onSameSide(Point centre, Point a, Point b);

/// Doubles an end of the held segment. The outer twin keeps via and flags and stays where it is;
/// the held segment gets the inner one. False when the connection is full.
[[nodiscard]] bool anchorStart(HeldRoute& held);
[[nodiscard]] bool anchorEnd(HeldRoute& held);

/// Pads on the grid of another unit leave tracks a hair off the square, where no rule for 45
/// degrees fits. Brings such a neighbour into line: its joint moves along the held segment, by
/// `reach` at most.
void squareNeighbours(HeldRoute& held, int reach);

/// Lets `change` add and remove corners; afterwards the same copper is held, under its new index.
void changeHeldRoute(HeldRoute& held, const std::function<void(DbConn&)>& change);
