// Directions, lines and pads as the rules for tidy tracks see them. Angles run from 0 to a full
// turn.
#pragma once

#include <optional>

#include "editor/base/distance.h"
#include "zibdb/extents.h"

constexpr int kEighth = kQuarterTurn / 2, kHalf = kFullTurn / 2;

int segAngle(Point from, Point to);  ///< 0 when they are the same

inline bool isOrthogonal(int angle) { return angle % kQuarterTurn == 0; }
inline bool areParallel(int a, int b) { return (a - b) % kHalf == 0; }

/// The angle at `vertex`, up to half a turn; 0 when a leg has no length.
int dirDiff(Point vertex, Point a, Point b);
inline bool isAcute(int angle) { return angle > 0 && angle < kQuarterTurn; }

Point stepped(Point from, int angle, int length);
Point pointAlong(Point from, Point to, int length);

/// The other two corners of the rectangle around a slanting segment, the left one first.
struct Elbows {
  Point left, right;
};
Elbows elbowsOf(Point a, Point b);

/// A segment, and the endless line along it.
struct Line {
  Point from, to;

  static Line through(Point p, int angle);
  int angle() const { return segAngle(from, to); }
  bool spans(Point onLine) const;  ///< it lies between the ends
  bool holds(Point p) const;       ///< it lies on the segment
  Point foot(Point p) const;
};

/// Where two endless lines cross; nothing when they are parallel.
std::optional<Point> crossing(const Line& a, const Line& b);
/// The same when that is on the segment `b`.
std::optional<Point> crossingOn(const Line& a, const Line& b);

/// The routing grid; a board may have none.
int usableGrid();

/// A pad on one layer.
struct PadGeometry {
  enum Form { kNone, kRound, kSquare, kLong };

  Form form = kNone;
  Point centre;
  Extents box;
  int rotation = 0;  ///< 0 where it stands square or is round
  int flags = 0;     ///< PadFlag

  PadGeometry(int component, int pin, int layer);  ///< none without component or layer

  /// Whether the point is within `margin` of it, but not its centre.
  bool pointInPad(Point p, int margin) const;
};
