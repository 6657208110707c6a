// A part stands on a copy of its footprint, which is mirrored on the bottom, and owns its drawing.
#pragma once

#include <vector>

/// Gives that to components that stand on a footprint of the board itself, as every load does.
/// False when the board has no room for it.
bool settleOnFootprints(const std::vector<int>& components);
