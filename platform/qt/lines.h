// Straight lines, row by row.
//
// Most of what a board shows are these. Which pixels a line has does not depend on what part of it
// is looked at, nor on where it lies, so that a strip painted alone fits what is around it.
#pragma once

#include <cmath>
#include <cstdlib>
#include <utility>

#include "platform/shapes.h"

namespace platform {

/// A line of one pixel, without its last one. Calls draw(y, left, right) for its pieces inside
/// `seen`; `right` lies outside.
template <class Draw>
void visitThinLine(Point from, Point to, const Rect& seen, Draw draw) {
  const int64_t dx = int64_t(to.x) - from.x, dy = int64_t(to.y) - from.y;
  const bool flat = std::abs(dx) >= std::abs(dy);
  const int64_t steps = flat ? std::abs(dx) : std::abs(dy);
  const int64_t rise = flat ? std::abs(dy) : std::abs(dx);
  const int ahead = (flat ? dx : dy) < 0 ? -1 : 1, aside = (flat ? dy : dx) < 0 ? -1 : 1;
  const int64_t start = flat ? from.x : from.y;
  const int64_t low = flat ? seen.left : seen.top, high = flat ? seen.right : seen.bottom;
  const int64_t first = std::max<int64_t>(ahead > 0 ? low - start : start - (high - 1), 0);
  const int64_t last = std::min(ahead > 0 ? high - 1 - start : start - low, steps - 1);
  if (first > last) return;

  // How far aside the line is at each step, rounded: a whole part and a rest.
  const __int128 climbed = __int128(first) * rise * 2 + steps;
  int64_t rest = int64_t(climbed % (2 * steps));
  int x = flat ? int(start + ahead * first) : from.x + aside * int(climbed / (2 * steps));
  int y = flat ? from.y + aside * int(climbed / (2 * steps)) : int(start + ahead * first);
  int begin = x;
  auto finishRow = [&] { draw(y, std::min(begin, x), std::max(begin, x) + 1); };
  for (int64_t i = first; i < last; ++i) {
    rest += 2 * rise;
    const bool turns = rest >= 2 * steps;
    if (turns) rest -= 2 * steps;
    if (flat && !turns) {
      x += ahead;
      continue;
    }
    finishRow();
    if (flat) {
      x += ahead;
      y += aside;
    } else {
      x += turns ? aside : 0;
      y += ahead;
    }
    begin = x;
  }
  finishRow();
}

/// A wide line with round ends. Both directions cover the same pixels.
template <class Draw>
void visitWideLine(Point from, Point to, int width, const Rect& seen, Draw draw) {
  if (to.y < from.y || (to.y == from.y && to.x < from.x)) std::swap(from, to);
  const double radius = width / 2.0;
  const double dx = double(to.x) - from.x, dy = double(to.y) - from.y;
  const double length = std::hypot(dx, dy);
  // From the middle of an end to the corners of the straight part.
  const double across = length > 0 ? radius * dy / length : 0;  // to the right
  const double along = length > 0 ? radius * dx / length : 0;   // downwards on the left side
  const double slope = dy > 0 ? dx / dy : 0;

  const int first = std::max(int(std::ceil(std::max(from.y - radius, -2e9))), seen.top);
  const int end = std::min(int(std::ceil(std::min(to.y + radius, 2e9))), seen.bottom);
  for (int y = first; y < end; ++y) {
    const double down = double(y) - from.y;  // all is measured from the upper end
    double left = 1e18, right = -1e18;
    auto cover = [&](double x) {
      left = std::min(left, x);
      right = std::max(right, x);
    };
    for (const auto& [x, away] : {std::pair{0.0, down}, {dx, down - dy}}) {
      if (std::abs(away) > radius) continue;
      const double half = std::sqrt(radius * radius - away * away);
      cover(x - half);
      cover(x + half);
    }
    // The two long sides, each between the heights of its own ends.
    for (const int side : {-1, 1}) {
      const double top = -side * along;
      if (dy > 0 && down >= top && down <= top + dy) cover(side * across + (down - top) * slope);
    }
    const double begin = std::max(from.x + std::ceil(left), double(seen.left));
    const double stop = std::min(from.x + std::ceil(right), double(seen.right));
    if (begin < stop) draw(y, int(begin), int(stop));
  }
}

}  // namespace platform
