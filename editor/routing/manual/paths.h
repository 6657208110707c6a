// The held connection as it would be after a click: led on to the pointer, on the first layer that
// keeps the rules.
#pragma once

#include "editor/routing/manual/corner_rules.h"

struct Path {
  DbConn connection;
  int first = 0;    ///< the corner that it leaves,
  int last = 0;     ///< and the one where its copper ends
  int bandEnd = 0;  ///< up to here it is shown
  int layer = 0;
  bool dragsVia = false;  ///< to the pointer, in place of laying track from it
  bool isOneLeg = false;  ///< it reaches the pointer without a bend, but for a jog onto the grid
  bool hasSecondLeg = false;  ///< from `last` on: it is shown and checked, but a click leaves it
};

struct PathWish {
  Point pointer;
  int layer = 0;         ///< tried first
  bool isFinal = false;  ///< to the end of the held segment, wherever the pointer is
  bool movesVia = false;
};

enum class PathResult { Found, NoLength, Refused };
PathResult routeFindPath(const PathWish& wish, CornerRules& rules, Path& path);

void showPath(const Path& path);  ///< as the band
