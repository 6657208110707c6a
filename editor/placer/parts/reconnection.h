// The shortest tree over a net's pins, by the measure that the net's kind of reconnection asks for.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <span>
#include <vector>

#include "editor/placer/phases.h"
#include "zibdb/drawing.h"
#include "zibdb/numbers.h"

enum class Metric { kStandard, kHorizontal, kVertical, kMinimumOrthogonal, kMaximumOrthogonal };

Metric reconnMetric(int net);

template <class Number>
Number reconnDist(Metric metric, Number dx, Number dy) {
  dx = std::abs(dx), dy = std::abs(dy);
  switch (metric) {
    case Metric::kHorizontal:
      return dx + 8 * dy;
    case Metric::kVertical:
      return 8 * dx + dy;
    case Metric::kMinimumOrthogonal:
      return dy < dx ? 8 * dx + dy : dx + 8 * dy;
    case Metric::kMaximumOrthogonal:
      return dy < dx ? dx + 4 * dy : dy + 4 * dx;
    default:
      return dx + dy;
  }
}

constexpr int kMostTreePins = 50;      ///< larger nets are neither measured nor reconnected
constexpr int kFarthestPin = 1 << 20;  ///< from 0, for ReconnLength

/// The length of the tree over `count` pins. It uses the arrays up.
int64_t ReconnLength(Metric metric, int* x, int* y, int count);

/// The pairs of a net, joined anew after the ends at selected components have gone `way`. Pairs
/// with both ends selected stay pairs. More than kMostTreePins pairs are only shifted.
std::vector<RatsnestPair> reconnectedPairs(std::vector<RatsnestPair> pairs, int net,
                                           const Selection& selection, Point way = {});

struct NetPairs;
void ReconnPair(NetPairs& list, int net);  ///< for the selection of PairSelect
/// The net's selected list after the selection has gone `total`.
void ReconnDragPairs(int net, Point total, NetPairs& out);
