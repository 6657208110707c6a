// The smallest upright rectangle around what a record draws, and the arcs that corners make.
#pragma once

#include "zibdb/numbers.h"

struct Extents {
  int xMin = kNoCoordinate, yMin = kNoCoordinate;
  int xMax = -kNoCoordinate, yMax = -kNoCoordinate;

  /// A coordinate of kNoCoordinate is none and changes nothing.
  void add(Point p);
  /// Adds the arc from `start` about `centre` to `end`; equal ends make a full circle.
  void addArc(Point start, Point centre, Point end, bool clockwise);
  /// Adds the way over corners 0 to count - 1, with the bulges of its arcs.
  void addCorners(const DbCrn* corner, int count);
  void grow(int distance);

  /// Writes the rectangle into a record that has xMin to yMax of its own.
  template <class Record>
  void storeIn(Record& record) const {
    record.xMin = xMin, record.yMin = yMin, record.xMax = xMax, record.yMax = yMax;
  }
};

/// Whether corner i of n is the centre of an arc between its neighbours.
inline bool isArcCentre(const DbCrn* corner, int i, int n) {
  return i > 0 && i < n - 1 && (corner[i].flags & kCornerArcCentre) != 0;
}

struct ArcFit {
  Point centre;
  int16_t direction = 0;  ///< kCornerClockwise or kCornerCounterClockwise, 0: no arc fits
};

/// The arc from `start` over `middle` to `end`.
ArcFit arcThrough(Point start, Point middle, Point end);
