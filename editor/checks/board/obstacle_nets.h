// The check of drawn copper.
#pragma once

#include <span>

/// Copper obstacles that have a net must touch a connection of it, and none of another.
void checkObstacleNets(std::span<const int> obstacles);
