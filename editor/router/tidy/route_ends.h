// Improvements at the two ends of a route. Each tells whether it changed the route, which is a copy
// of the connection with display-list index `index`.
#pragma once

#include "zibdb/records.h"

/// Lets it leave its pads straight, in the best of the directions that they allow.
bool adjustPadExits(int index, DbConn& route);

/// Does without a via right behind a pad that reaches the other layer by itself.
bool dropEndVias(int index, DbConn& route);
