// Links for nets whose connections are set aside (saveConnCopy) and traced anew.
#pragma once

#include <utility>
#include <vector>

/// From each of these pads, by component and number, to the next. The trace drops the links that
/// copper makes needless, and finds better ones for the rest. A single pad stays in the net.
void saveLinks(int net, const std::vector<std::pair<int, int>>& pads);
