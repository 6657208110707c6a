#include "zibdb/geometry/connectivity/net_trace.h"

#include <algorithm>

#include "zibdb/corners.h"

namespace {

/// Marks vias that connect nothing between segments of one layer: they stand better on their own.
bool markFreeVias(std::vector<DbCrn>& corners) {
  bool marked = false;
  for (size_t i = 1; i + 1 < corners.size(); ++i) {
    const DbCrn& before = corners[i - 1];
    DbCrn& corner = corners[i];
    if (corner.via == 0 || hasTestPoint(corner) || corner.layer != before.layer || isHeld(before) ||
        isHeld(corner)) {
      continue;
    }
    corner.flags |= kCornerFreeVia;
    marked = true;
  }
  return marked;
}

}  // namespace

bool NetTrace::freesVias() const {
  return std::any_of(routes.begin(), routes.end(), [](const Route& r) { return r.freesVia; });
}

void NetTrace::takeRoutes(const CopperGraph& graph) {
  auto found = routesOver(graph);
  complete = found.has_value();
  if (complete) routes = std::move(*found);
}

NetTrace traceNet(int net, const std::vector<const DbConn*>& connections, ViaCheck viaCheck) {
  NetTrace trace;
  trace.copper = collectCopper(net, connections, trace.stays);
  if (trace.isLoose()) {
    trace.complete = true;
  } else if (trace.copper.isChained()) {
    trace.routes = chainPins(trace.copper);
    trace.complete = true;
  } else {
    cutAtJunctions(trace.copper);
    CopperGraph graph(trace.copper);
    linkCopper(graph);
    trace.takeRoutes(graph);
  }
  if (viaCheck == ViaCheck::kOn) {
    for (Route& route : trace.routes) route.freesVia = markFreeVias(route.corners);
  }
  return trace;
}
