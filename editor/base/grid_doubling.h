// A routing grid finer than a track and its clearance is doubled while the router's map lies on it.
#pragma once

/// While set, the routing grid in the header is twice the person's own.
extern int gridDoubled;
