// What makes a found and shoved route look drawn: straightening, and the joining of connections of
// one net that run side by side. Both need the routing window's list and map.
#pragma once

#include "zibdb/records.h"

/// Shortens, smooths and chamfers every connection of the open edit where the rules allow; 1.
int StraightenAlt();

/// Lets the connections of the open edit share copper with their neighbours of the same net; 1.
int CleanAlt();
