/*
 * Tells whether two segments are apart, cross, overlap or meet end to end. The second segment is
 * first pulled onto coordinates of the first that it almost has. Then bounding boxes sort out what
 * is far apart, cross products in 128 bits find the crossing, and segments on one line are
 * compared along it. Ends that barely miss the other segment are tried last.
 */
#include "editor/checks/segment_meeting.h"

#include <algorithm>
#include <cstdlib>

#include "zibdb/geometry.h"

namespace {

constexpr int kSnap = 3;  ///< what is nearer counts as the same

/// Products of two lengths fit.
using Wide = __int128_t;

struct Meeting {
  SegMeeting how = kSegsApart;
  Point at = {};
};

// Works on one coordinate alone: with 100 to snap to, 102 becomes 100 and 103 stays.
void snap(int& value, int first, int second) {
  for (const int to : {first, second})
    if (std::abs(int64_t{value} - to) < kSnap) value = to;
}

bool areApart(int a1, int a2, int b1, int b2) {
  return std::max(a1, a2) < std::min(b1, b2) || std::max(b1, b2) < std::min(a1, a2);
}

Wide cross(Point from, Point to, Point otherFrom, Point otherTo) {
  return (Wide{to.x} - from.x) * (Wide{otherTo.y} - otherFrom.y) -
         (Wide{to.y} - from.y) * (Wide{otherTo.x} - otherFrom.x);
}

/// To the nearest whole number; a half goes towards zero.
int nearestOf(Wide numerator, Wide denominator) {
  const Wide size = (2 * (numerator < 0 ? -numerator : numerator) + denominator - 1);
  return int(size / (2 * denominator)) * (numerator < 0 ? -1 : 1);
}

Meeting onOneLine(Point a1, Point a2, Point b1, Point b2) {
  const auto along = [upright = a1.x == a2.x](Point p) { return upright ? p.y : p.x; };
  if (along(a1) > along(a2)) std::swap(a1, a2);
  if (along(b1) > along(b2)) std::swap(b1, b2);
  if (a1 == b2) return {kSegsEndToEnd, a1};
  if (a2 == b1) return {kSegsEndToEnd, a2};
  return {kSegsOverlap, along(a1) > along(b1) ? a1 : b1};
}

bool isNear(Point p, Point from, Point to) {
  return DistPointSeg(p.x, p.y, from.x, from.y, to.x, to.y) < kSnap;
}

Meeting meetingOf(Point a1, Point a2, Point b1, Point b2) {
  if (a1 == a2 || b1 == b2) return {};
  if (areApart(a1.x, a2.x, b1.x, b2.x) || areApart(a1.y, a2.y, b1.y, b2.y)) return {};
  Wide whole = cross(a1, a2, b1, b2);
  // onA / whole and onB / whole are how far along each segment the lines meet, so both must lie
  // from 0 to 1. For (0,0)-(10,0) and (4,-5)-(4,5) they are 40 / 100 and 50 / 100, which gives
  // (4,0).
  Wide onA = cross(a1, b1, b1, b2), onB = cross(a1, b1, a1, a2);
  if (whole == 0) return onB == 0 ? onOneLine(a1, a2, b1, b2) : Meeting{};
  if (whole < 0) whole = -whole, onA = -onA, onB = -onB;
  if (onA >= 0 && onA <= whole && onB >= 0 && onB <= whole) {
    return {kSegsCross,
            {nearestOf(a1.x * whole + (Wide{a2.x} - a1.x) * onA, whole),
             nearestOf(a1.y * whole + (Wide{a2.y} - a1.y) * onA, whole)}};
  }
  for (const Point end : {a1, a2})
    if (isNear(end, b1, b2)) return {kSegsCross, end};
  for (const Point end : {b1, b2})
    if (isNear(end, a1, a2)) return {kSegsCross, end};
  return {};
}

}  // namespace

SegMeeting segIntersect(Point a1, Point a2, Point b1, Point b2, Point* at) {
  for (Point* const end : {&b1, &b2}) {
    snap(end->x, a1.x, a2.x);
    snap(end->y, a1.y, a2.y);
  }
  const Meeting meeting = meetingOf(a1, a2, b1, b2);
  if (at && meeting.how != kSegsApart) *at = meeting.at;
  return meeting.how;
}
