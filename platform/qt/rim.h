// The rim of an ellipse, pixel by pixel, and the rows that it encloses.
//
// Each pixel comes once, at most half a pixel off, whatever the radius; only those inside `seen`
// are looked at. An ellipse has the same pixels wherever it lies, so a scrolled one fits a new one.
#pragma once

#include <cmath>
#include <numbers>

#include "platform/shapes.h"

namespace platform {

struct Rim {
  double cx, cy, rx, ry;

  /// The ellipse that touches the edges of the box from within.
  explicit Rim(const Rect& box)
      : cx((double(box.left) + box.right - 1) / 2),
        cy((double(box.top) + box.bottom - 1) / 2),
        rx(std::max((double(box.right) - box.left - 1) / 2, kThinnest)),
        ry(std::max((double(box.bottom) - box.top - 1) / 2, kThinnest)) {}

  /// Of the ray through the point, counter-clockwise as seen, on the ellipse made a circle.
  double angle(double x, double y) const { return std::atan2((cy - y) / ry, (x - cx) / rx); }

  Point at(double angle) const {
    return {nearest(cx, rx * std::cos(angle)), nearest(cy, -ry * std::sin(angle))};
  }

  /// Calls draw(x, y) for the pixels from the angle `start` on over `sweep`.
  template <class Draw>
  void visit(const Rect& seen, double start, double sweep, Draw draw) const {
    // Where the rim runs flat there is one pixel to a column, elsewhere one to a row.
    const double flat = rx * rx / std::hypot(rx, ry);
    auto isFlat = [&](int x) { return std::abs(x - cx) <= flat; };
    auto offer = [&](int x, int y) {
      if (!seen.contains({x, y})) return;
      double turned = angle(x, y) - start;
      while (turned < 0) turned += 2 * std::numbers::pi;
      if (turned <= sweep) draw(x, y);
    };
    for (int x = first(cx - flat, seen.left); x < end(cx + flat, seen.right); ++x) {
      if (!isFlat(x)) continue;
      const int upper = rowAt(x, -1), lower = rowAt(x, 1);
      offer(x, upper);
      if (lower != upper) offer(x, lower);
    }
    for (int y = first(cy - ry, seen.top); y < end(cy + ry, seen.bottom); ++y) {
      const int left = columnAt(y, -1), right = columnAt(y, 1);
      auto isDrawn = [&](int x) { return isFlat(x) && (rowAt(x, -1) == y || rowAt(x, 1) == y); };
      const bool steep = std::abs(y - cy) <= ry * ry / std::hypot(rx, ry);
      if (steep && !isDrawn(left)) offer(left, y);
      if (steep && left != right && !isDrawn(right)) offer(right, y);
    }
  }

  /// Calls draw(y, left, right) for each row, its rim included; `right` lies outside.
  template <class Draw>
  void visitRows(const Rect& seen, Draw draw) const {
    for (int y = first(cy - ry, seen.top); y < end(cy + ry, seen.bottom); ++y) {
      const int side = y < cy ? -1 : 1;
      int left = std::max(columnAt(y, -1), seen.left);
      int right = std::min(columnAt(y, 1), seen.right - 1);
      // At the top and bottom the rim has many pixels to a row.
      while (left > seen.left && left - 1 >= cx - rx && rowAt(left - 1, side) == y) --left;
      while (right < seen.right - 1 && right + 1 <= cx + rx && rowAt(right + 1, side) == y) ++right;
      if (left <= right) draw(y, left, right + 1);
    }
  }

 private:
  static constexpr double kThinnest = 0.25;

  static int first(double from, int limit) {
    return from <= limit ? limit : int(std::min(std::ceil(from), 2e9));
  }
  static int end(double to, int limit) {
    return to >= limit ? limit : int(std::max(std::floor(to) + 1, -2e9));
  }
  static double other(double along, double r1, double r2) {
    const double part = along / r1;
    return part * part >= 1 ? 0 : r2 * std::sqrt(1 - part * part);
  }
  /// Rounded alike on both sides of zero, and at any distance from it.
  static int nearest(double centre, double away) {
    const double whole = std::floor(centre);
    return int(whole + std::floor(centre - whole + away + 0.5));
  }
  int rowAt(int x, int side) const { return nearest(cy, side * other(x - cx, rx, ry)); }
  int columnAt(int y, int side) const { return nearest(cx, side * other(y - cy, ry, rx)); }
};

}  // namespace platform
