// Nets whose pins a fan-out has led to their planes. Nobody routes them for as long as they have
// one; but a pin that the plane does not reach is shown and counted as open.
#pragma once

#include "zibdb/records.h"

constexpr int16_t kNetLeftToPlanes = 0x0100;  ///< a NetFlag; kNetNotSelectable follows from it

/// Whether nobody is to be told of its gaps: it is not to be routed.
bool hidesGaps(const DbConn& connection);
