// Obstacles and texts in their places: those of a part are stored as seen from its origin.
#pragma once

#include <functional>
#include <ranges>
#include <vector>

#include "zibdb/boxes.h"
#include "zibdb/exact_distances.h"
#include "zibdb/layer_table.h"
#include "zibdb/obstacle_kinds.h"

/// What is left of a net that has lost its pins: tracks and vias that hang on no connection. Their
/// corners are like those of one.
inline bool isLooseCopper(const DbObs& obstacle) {
  return obstacle.kind == kObsTrack && (obstacle.flags & kObsLooseTrack) && obstacle.owner == 0;
}

struct ObstacleShape {
  struct Edge {
    Figure figure;  ///< with the obstacle's width; arcs stay arcs
    Extents box;
    Point middle;  ///< between its ends
    int corner;
    int layer;

    bool isOn(int other) const { return layer == 0 || other == 0 || layer == other; }
  };

  int kind = 0, width = 0;
  int layer = 0;  ///< 0 also for a loose via, which has an edge for each layer
  bool isLoose = false, isVia = false, isOfDimension = false;
  int net = 0;      ///< 0 none
  int tiedPin = 0;  ///< the pin of its component whose net it has, 0 none
  Point start;      ///< its first corner
  Extents box;      ///< with its width
  std::vector<Edge> edges;

  bool isOn(int other) const { return layer == 0 || other == 0 || layer == other; }
  auto edgesOn(int other) const {
    return edges | std::views::filter([other](const Edge& edge) { return edge.isOn(other); });
  }
  bool holds(Point p) const;  ///< within its outline's centre line

  /// Whether the point is on its wrong side: inside an area, or outside the board's outline.
  bool excludes(Point p) const {
    return kind == kObsBoardOutline ? edges.size() > 0 && !holds(p) : hasInside(kind) && holds(p);
  }
  /// Copper that is tied to a pin is a part of its pad.
  ObjClass objClass() const { return isVia ? kViaClass : tiedPin ? kPadClass : kTrackClass; }
};

ObstacleShape shapeOf(const DbObs& placed);

/// An obstacle of the board (`component` 0) or of that component, as the open edit has both. Shapes
/// are remembered; this one is good until the board or the edit changes.
const ObstacleShape& obstacleShape(int id, int component);
void forgetObstacleShapes();

/// The same for a text, with what it shows there and the box of that.
DbText placedText(int id, int component);

/// All that a text may cover: the box of its strokes, which has not their width, and that.
Figure textBlock(const DbText& placed);

/// An obstacle or text at one of its places: those of a footprint have one in each component.
struct Placed {
  int id, component;
};

/// Makes `placed` what `record` is at that place.
void placeObstacle(const DbObs& record, int component, DbObs* placed);

/// The pin of its component whose net an obstacle has, 0 none.
inline int tiedPinOf(const DbObs& obstacle) {
  return obstacle.net < 0 && obstacle.net != kNoNet ? -obstacle.net : 0;
}
int netOfObstacle(const DbObs& obstacle, int component);  ///< 0 none

std::vector<Placed> placedObstacles(const std::function<bool(const DbObs&)>& isWanted);
std::vector<Placed> placedTexts(const std::function<bool(int layer)>& isWanted);
