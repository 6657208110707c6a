// Upright boxes. Their edges belong to them, and they end at the range of int.
#pragma once

#include <algorithm>
#include <cstdint>

#include "zibdb/extents.h"

/// Of a record that has xMin to yMax of its own.
template <class Record>
Extents boxOf(const Record& record) {
  return {record.xMin, record.yMin, record.xMax, record.yMax};
}

inline Extents boxAround(Point a, Point b, int reach = 0) {
  return {
      clamped(int64_t{std::min(a.x, b.x)} - reach), clamped(int64_t{std::min(a.y, b.y)} - reach),
      clamped(int64_t{std::max(a.x, b.x)} + reach), clamped(int64_t{std::max(a.y, b.y)} + reach)};
}

inline Extents grown(const Extents& box, int64_t x, int64_t y) {
  return {clamped(box.xMin - x), clamped(box.yMin - y), clamped(box.xMax + x),
          clamped(box.yMax + y)};
}
inline Extents grown(const Extents& box, int by) { return grown(box, by, by); }

/// Makes `box` hold `other` too.
template <class Box>
void extend(Extents& box, const Box& other) {
  box = {std::min<int>(box.xMin, other.xMin), std::min<int>(box.yMin, other.yMin),
         std::max<int>(box.xMax, other.xMax), std::max<int>(box.yMax, other.yMax)};
}

inline bool isInside(Point p, const Extents& box) {
  return p.x >= box.xMin && p.x <= box.xMax && p.y >= box.yMin && p.y <= box.yMax;
}

/// Whether two boxes, or records that have one, are `reach` apart or less, along both axes.
template <class A, class B>
bool areWithin(const A& a, const B& b, int64_t reach = 0) {
  return a.xMin - reach <= b.xMax && b.xMin - reach <= a.xMax && a.yMin - reach <= b.yMax &&
         b.yMin - reach <= a.yMax;
}
