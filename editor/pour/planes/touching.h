// Copper that touches joins its pins, wherever their tracks were meant to end.
#pragma once

#include <set>

namespace pour {

/// Joins the subnets of pins that pads, vias, tracks and drawn copper of these nets lead between.
void joinTouchingCopper(const std::set<int>& nets);

}  // namespace pour
