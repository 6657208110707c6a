// The checks of drawn copper and of the silkscreen.
#pragma once

#include <span>

/// Copper obstacles that have a net must touch a connection of it, and none of another.
void checkObstacleNets(std::span<const int> obstacles);

/// Marks each silkscreen object that lies on a pad or via of its side. False, and a box, when a
/// layer is missing.
bool checkSilkInHoles();
