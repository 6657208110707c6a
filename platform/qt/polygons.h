// The rows inside a polygon. Like those of lines they do not depend on what part is looked at.
#pragma once

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

#include "platform/shapes.h"

namespace platform {

/// Calls draw(y, left, right) for its pieces inside `seen`; `right` lies outside. Where the polygon
/// overlaps itself it is open.
template <class Draw>
void visitPolygonRows(std::span<const Point> corners, const Rect& seen, Draw draw) {
  struct Crossing {
    int y;
    double x;
    bool operator<(const Crossing& other) const { return y != other.y ? y < other.y : x < other.x; }
  };
  static std::vector<Crossing> crossings;  // kept for its memory: boards have many polygons
  crossings.clear();
  Point from = corners.back();
  for (const Point to : corners) {
    const auto [upper, lower] = from.y < to.y ? std::pair(from, to) : std::pair(to, from);
    const double slope =
        upper.y == lower.y ? 0 : (double(lower.x) - upper.x) / (double(lower.y) - upper.y);
    const int end = std::min(lower.y, seen.bottom);
    for (int y = std::max(upper.y, seen.top); y < end; ++y)
      crossings.push_back({y, upper.x + std::ceil(slope * (double(y) - upper.y))});
    from = to;
  }
  std::sort(crossings.begin(), crossings.end());
  for (size_t i = 0; i + 1 < crossings.size(); i += 2) {
    const double left = std::max(crossings[i].x, double(seen.left));
    const double right = std::min(crossings[i + 1].x, double(seen.right));
    if (left < right) draw(crossings[i].y, int(left), int(right));
  }
}

}  // namespace platform
