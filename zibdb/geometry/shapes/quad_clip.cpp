/*
 * Cuts a piece of copper down to the bounds of a quad tree, changing the item in place, and tells
 * whether it then lies within them. The tree's upper bounds are outside it, so the last usable
 * coordinate is one less. Segments and arcs have their ends moved along their own course, first to
 * the left and right bounds and then to the bottom and top; other kinds only have their box
 * narrowed. Items that are turned down late may already have been changed.
 */
#include "zibdb/geometry/shapes/quad_clip.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "zibdb/geometry/shapes/quad_tree.h"
#include "zibdb/numbers.h"

namespace {

/// The other coordinate of an arc where one of them is `distance` off the centre: the greater
/// one first, if it is a point of the arc inside the tree.
template <class IsOnArc>
bool arcCrossing(const CopperItem& arc, double distance, int centre, IsOnArc&& isOnArc, int* at) {
  const double square = double(arc.radius) * arc.radius - distance * distance;
  // With radius 5 and distance 3 the square is 16, and the candidates are 4 either side of the
  // centre. A negative square means that the circle does not reach that far.
  if (square < 0) return false;
  const double reach = std::sqrt(square);
  for (const double candidate : {centre + reach, centre - reach}) {
    *at = truncated(candidate);
    if (isOnArc(*at)) return true;
  }
  return false;
}

bool sharesQuadrant(const CopperItem& arc, int x, int y) {
  return (quadrantsOf(x, y, arc.xc, arc.yc) & arc.flags & kCopperQuadrants) != 0;
}

bool crossesUpright(const QuadTree& tree, const CopperItem& item, int x, int* y) {
  if (item.kind == kCopperArc) {
    const auto isOnArc = [&](int at) {
      return at >= tree.yMin && at < tree.yMax && sharesQuadrant(item, x, at);
    };
    return arcCrossing(item, double(x) - item.xc, item.yc, isOnArc, y);
  }
  if (item.flags & kCopperUpright) return false;
  *y = truncated(item.slope * x + item.intercept);
  return true;
}

bool crossesLevel(const QuadTree& tree, const CopperItem& item, int y, int* x) {
  if (item.kind == kCopperArc) {
    const auto isOnArc = [&](int at) {
      return at >= tree.xMin && at < tree.xMax && sharesQuadrant(item, at, y);
    };
    return arcCrossing(item, double(y) - item.yc, item.xc, isOnArc, x);
  }
  if (item.flags & kCopperLevel) return false;
  *x = item.flags & kCopperUpright ? item.x1 : truncated((y - item.intercept) / item.slope);
  return true;
}

void clipSides(const QuadTree& tree, CopperItem& item) {
  const auto moveEnd = [&](bool first, int x, int y) {
    (first ? item.x1 : item.x2) = x;
    (first ? item.y1 : item.y2) = y;
  };
  const int left = tree.xMin, right = tree.xMax - 1;
  int y;
  if (item.xMin < left && crossesUpright(tree, item, left, &y)) {
    item.xMin = left;
    moveEnd(item.x1 < left, left, y);
  }
  if (item.xMax > right && crossesUpright(tree, item, right, &y)) {
    item.xMax = right;
    moveEnd(item.x1 > right, right, y);
  }
}

void clipBottomAndTop(const QuadTree& tree, CopperItem& item) {
  const auto moveEnd = [&](bool first, int x, int y) {
    (first ? item.x1 : item.x2) = x;
    (first ? item.y1 : item.y2) = y;
    item.xMin = std::min(item.xMin, x);
    item.xMax = std::max(item.xMax, x);
  };
  const int bottom = tree.yMin, top = tree.yMax - 1;
  int x;
  if (std::min(item.y1, item.y2) < bottom && crossesLevel(tree, item, bottom, &x)) {
    moveEnd(item.y1 < bottom, x, bottom);
  }
  if (std::max(item.y1, item.y2) > top && crossesLevel(tree, item, top, &x)) {
    moveEnd(item.y1 > top, x, top);
  }
  // Moving ends can reverse their order, and the last test in clipToTree takes y1 as the lower
  // one.
  if (item.y1 > item.y2) {
    std::swap(item.x1, item.x2);
    std::swap(item.y1, item.y2);
  }
}

/// The box of a pad or via, which stays where it is.
void clampBox(const QuadTree& tree, CopperItem& item) {
  item.xMin = std::max(item.xMin, tree.xMin);
  item.xMax = std::min(item.xMax, tree.xMax - 1);
  item.y1 = std::max(item.y1, tree.yMin);
  item.y2 = std::min(item.y2, tree.yMax - 1);
}

}  // namespace

int quadrantsOf(int x, int y, int xc, int yc) {
  constexpr int kNear = 2;
  const int64_t dx = int64_t{x} - xc, dy = int64_t{y} - yc;
  // Each test strikes out the quadrants on the far side. An offset of (10, 10) leaves 1, while
  // (10, -1) leaves 1 and 8, since within 2 of an axis both sides stay.
  int quadrants = 0xFF;
  if (dx < -kNear) quadrants &= 2 | 4;
  if (dx > kNear) quadrants &= 1 | 8;
  if (dy < -kNear) quadrants &= 4 | 8;
  if (dy > kNear) quadrants &= 1 | 2;
  return quadrants;
}

bool clipToTree(const QuadTree& tree, CopperItem& item) {
  const bool isLine = item.kind == kCopperSegment || item.kind == kCopperArc;
  if (isLine && item.width > 0 && item.x1 == item.x2 && item.y1 == item.y2) return false;
  if (item.xMin > tree.xMax || item.y1 > tree.yMax || item.xMax < tree.xMin ||
      item.y2 < tree.yMin) {
    return false;
  }
  if (isLine) {
    clipSides(tree, item);
    clipBottomAndTop(tree, item);
  } else {
    clampBox(tree, item);
  }
  // Catches lines that pass a corner outside. With bounds 0 to 100, the line from (5, -10) to
  // (-10, 5) is cut at the left to (0, -5), then at the bottom to (-5, 0), which puts xMin back to
  // -5.
  return item.xMin >= tree.xMin && item.xMax < tree.xMax && item.y1 >= tree.yMin &&
         item.y2 < tree.yMax;
}
