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

  /// What nobody sees. Pads on the grid of another unit, and boards of other programs, leave tracks
  /// so much off the eight directions, where no rule for 45 degrees fits.
  int hair = 1;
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

/// Whether the three lie on one line, `b` at most `hair` beside it.
inline bool areInLine(Point a, Point b, Point c, int hair = 0) {
  const Point in = wayBetween(a, b), out = wayBetween(b, c);
  const int64_t across = int64_t{in.x} * out.y - int64_t{in.y} * out.x;
  return across == 0 ||
         std::abs(double(across)) <= hair * std::hypot(double(c.x) - a.x, double(c.y) - a.y);
}

/// Whether `a` and `b` lie on the same side of `centre`, in x or in y.
bool onSameSide(Point centre, Point a, Point b);

/// Doubles an end of the held segment. The outer twin keeps via and flags and stays where it is;
/// the held segment gets the inner one. False when the connection is full.
[[nodiscard]] bool anchorStart(HeldRoute& held);
[[nodiscard]] bool anchorEnd(HeldRoute& held);

/// Brings the held segment and its neighbours into line: their joints move by little more than
/// `hair`, and those go that would say nothing then.
void straighten(HeldRoute& held, int hair);
/// Where that has not helped, the last hair of the held segment becomes one of its own. False when
/// the connection is full.
[[nodiscard]] bool squareOff(HeldRoute& held, int hair);
/// Takes that out again where it has stayed. The route had the corners of `before`.
void dropSquaredOff(DbConn& route, const DbConn& before, int hair);

bool isSameToTheEye(DbConn a, DbConn b, int hair);

/// Lets `change` add and remove corners; afterwards the same copper is held, under its new index.
void changeHeldRoute(HeldRoute& held, const std::function<void(DbConn&)>& change);
