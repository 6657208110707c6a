// Two ways to say what a net is.
#pragma once

#include <vector>

/// Whether both lists of connections of that net join the same pins with the same copper. They may
/// cut it into other pieces, have free vias for vias, and lead the unrouted links elsewhere.
bool haveSameCopper(int net, const std::vector<int>& connections, const std::vector<int>& others);
