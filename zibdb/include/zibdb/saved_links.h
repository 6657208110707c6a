// Links for nets whose connections are set aside (saveConnCopy) and traced anew.
#pragma once

#include <vector>

#include "zibdb/pin.h"

/// From each of these pins to the next. The trace drops the links that
/// copper makes needless, and finds better ones for the rest. A single pin stays in the net.
void saveLinks(int net, const std::vector<Pin>& pins);
