// Points, rectangles and colours as the window side takes them: whole pixels, y grows downwards.
#pragma once

#include <algorithm>
#include <cstdint>

namespace platform {

struct Point {
  int x = 0, y = 0;
  friend bool operator==(const Point&, const Point&) = default;
};

/// The right and bottom edges lie just outside.
struct Rect {
  int left = 0, top = 0, right = 0, bottom = 0;

  int width() const { return right - left; }
  int height() const { return bottom - top; }
  Point centre() const { return {left + width() / 2, top + height() / 2}; }
  bool empty() const { return right <= left || bottom <= top; }
  bool contains(Point p) const { return p.x >= left && p.x < right && p.y >= top && p.y < bottom; }
  friend bool operator==(const Rect&, const Rect&) = default;
};

inline Rect intersection(const Rect& a, const Rect& b) {
  return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
          std::min(a.bottom, b.bottom)};
}

/// The smallest rectangle around both; an empty one adds nothing.
inline Rect united(const Rect& a, const Rect& b) {
  if (a.empty()) return b;
  if (b.empty()) return a;
  return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
          std::max(a.bottom, b.bottom)};
}

/// 0x00BBGGRR.
using Colour = uint32_t;

constexpr Colour rgb(int red, int green, int blue) {
  return static_cast<Colour>(red | green << 8 | blue << 16);
}

}  // namespace platform
