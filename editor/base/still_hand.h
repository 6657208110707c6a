// What a click has picked stays where it is until the hand moves it.
#pragma once

#include <cstdlib>
#include <optional>

#include "zibdb/numbers.h"
#include "zibdb/views.h"

/// A hand that only trembles may cross a line of the grid: half a step of that is meant.
inline bool isStillAt(Point place) {
  return 2 * std::abs(int64_t{Ui->mouseX} - place.x) < Ui->gridX &&
         2 * std::abs(int64_t{Ui->mouseY} - place.y) < Ui->gridY;
}

/// Whether the pointer has stayed where it was at the pick. Once it has left, `pickedAt` is empty.
inline bool isStill(std::optional<Point>& pickedAt) {
  if (pickedAt && !isStillAt(*pickedAt)) pickedAt.reset();
  return pickedAt.has_value();
}
