// Distances, intersections, arcs, connectivity, reconnection, free vias.
#pragma once

#include "records.h"
