/*
 * Takes the placed board outlines of more than two corners as shapes, once, and tells whether a
 * point lies outside all of them.
 */
#include "editor/clearances/board_outlines.h"

BoardOutlines::BoardOutlines() {
  const std::vector<Placed> outlines = placedObstacles([](const DbObs& obstacle) {
    return obstacle.kind == kObsBoardOutline && obstacle.cornerCount > 2;
  });
  for (const auto [id, component] : outlines) shapes_.push_back(obstacleShape(id, component));
  // front() needs an outline; without one first_ stays 0.
  if (exist()) first_ = outlines.front().id;
}

bool BoardOutlines::leaveOut(Point place) const {
  const auto holds = [=](const ObstacleShape& outline) { return outline.holds(place); };
  return exist() && std::ranges::none_of(shapes_, holds);
}
