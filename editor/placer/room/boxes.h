// Upright boxes, as placing compares them.
#pragma once

#include <algorithm>
#include <cstdint>

#include "zibdb/boxes.h"

// Coordinates are widened to 64 bits before subtracting, since the span between two distant ints
// can exceed an int.
inline int64_t widthOf(const Extents& box) { return int64_t{box.xMax} - box.xMin; }
inline int64_t heightOf(const Extents& box) { return int64_t{box.yMax} - box.yMin; }
inline double areaOf(const Extents& box) { return double(widthOf(box)) * double(heightOf(box)); }
inline Point centreOf(const Extents& box) {
  return {middle(box.xMin, box.xMax), middle(box.yMin, box.yMax)};
}

// Each edge is clamped by itself, so a box pushed past the limit may come out smaller instead of
// wrapping round.
inline Extents shifted(const Extents& box, Point way) {
  return {clamped(int64_t{box.xMin} + way.x), clamped(int64_t{box.yMin} + way.y),
          clamped(int64_t{box.xMax} + way.x), clamped(int64_t{box.yMax} + way.y)};
}

/// Boxes that only touch do not.
inline bool overlap(const Extents& a, const Extents& b) {
  return a.xMin < b.xMax && b.xMin < a.xMax && a.yMin < b.yMax && b.yMin < a.yMax;
}

// Shared edges count as inside, so a box holds itself.
inline bool holds(const Extents& outer, const Extents& inner) {
  return outer.xMin <= inner.xMin && inner.xMax <= outer.xMax && outer.yMin <= inner.yMin &&
         inner.yMax <= outer.yMax;
}

inline int64_t plRangeOverlap(int a1, int a2, int b1, int b2) {
  // Ranges 0..10 and 6..20 give 10 - 6 = 4. Ranges apart give a negative number, raised to 0, as
  // two negatives would multiply to a positive area.
  return std::max<int64_t>(int64_t{std::min(a2, b2)} - std::max(a1, b1), 0);
}

/// The area that two boxes share.
template <class Number = int64_t>
Number plBoxOverlap(const Extents& a, const Extents& b) {
  return Number(plRangeOverlap(a.xMin, a.xMax, b.xMin, b.xMax)) *
         Number(plRangeOverlap(a.yMin, a.yMax, b.yMin, b.yMax));
}
