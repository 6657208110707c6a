// The smallest upright rectangle around what a record draws.
#pragma once

#include "zibdb/core/numbers.h"

struct Extents {
  int xMin = kNoCoordinate, yMin = kNoCoordinate;
  int xMax = -kNoCoordinate, yMax = -kNoCoordinate;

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
