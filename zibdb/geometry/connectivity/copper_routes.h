// Connections made from traced copper.
#pragma once

#include <optional>
#include <vector>

#include "zibdb/geometry/connectivity/copper_graph.h"

struct Route {
  Pin from, to;
  std::vector<DbCrn> corners = {};
  bool freesVia = false;  ///< one of its vias is to become a free via
};

/// An unrouted connection between two pads.
Route linkBetween(const NetCopper& copper, int pad, int other);

/// Connections that hold all copper of the graph; nothing when one would have too many corners.
std::optional<std::vector<Route>> routesOver(const CopperGraph& graph);

/// Leaves out corners in the middle of straight tracks.
void dropStraightCorners(std::vector<DbCrn>& corners);
