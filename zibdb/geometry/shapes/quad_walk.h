// Which quads and items a box or a rectangle meets.
#pragma once

#include "zibdb/geometry/shapes/quad_tree.h"

struct QuadRect {
  int xMin, yMin, xMax, yMax;  ///< all inside
};

inline bool meets(const Quad& quad, const QuadRect& rect) {
  return rect.xMax >= quad.xMin && rect.yMax >= quad.yMin && rect.xMin < quad.xMax &&
         rect.yMin < quad.yMax;
}

inline bool meetsBox(const Quad& quad, const CopperItem& item) {
  return meets(quad, {item.xMin, item.y1, item.xMax, item.y2});
}

inline bool meets(const CopperItem& item, const QuadRect& rect) {
  return item.xMax >= rect.xMin && item.y2 >= rect.yMin && item.xMin <= rect.xMax &&
         item.y1 <= rect.yMax;
}
