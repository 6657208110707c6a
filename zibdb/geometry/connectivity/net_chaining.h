// Connecting a net by its own rules: its reconnection type says which distances count as short,
// or that pins follow each other from the source over the loads to the terminator.
#pragma once

#include "zibdb/geometry/connectivity/copper_graph.h"
#include "zibdb/geometry/connectivity/landing_tree.h"

/// Adds stubs to the centres of pads and vias from tracks that end on them; false: none was needed.
bool addStubs(NetCopper& copper);

/// Adds links until all copper hangs together and leads from pad to pad.
void chainCopper(CopperGraph& graph);

std::vector<int> jointsOfPads(const CopperGraph& graph);

/// How long a link is for a net of this reconnection type.
Measure measureFor(int reconnection);

/// Adds links that put the pins of a high-speed net in a row. Pins for which the rules find no
/// place are left out.
void chainInOrder(CopperGraph& graph, DisjointSets& groups);
