/*
 * Takes the connections of a net apart into copper and finds new routes over it. In the general
 * case the copper is cut at its junctions, linked in a graph and read back as routes; copper
 * without pads skips this, and a chained net gets its routes from chainPins. Wires follow once the
 * routes are set, because takeRoutes replaces the whole list.
 */
#include "zibdb/geometry/connectivity/net_trace.h"

#include <algorithm>
#include <map>

#include "zibdb/corners.h"
#include "zibdb/joined_pins.h"

namespace {

/// Marks vias that connect nothing between segments of one layer: they stand better on their own.
bool markFreeVias(std::vector<DbCrn>& corners) {
  bool marked = false;
  // The corners at both ends are left out, so fewer than three corners mark nothing.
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

/// Pins of the copper that these connections join, also by way of pins that it does not have.
std::vector<PinPair> joinedBy(const std::vector<const DbConn*>& others, const NetCopper& copper) {
  if (others.empty()) return {};
  JoinedPins joined;
  for (const DbConn* other : others) joined.join(*other);
  // The first pad of a group is paired with each later one: pads A, B and C of one group give A-B
  // and A-C.
  std::map<int, Pin> firstOf;  // in each group
  std::vector<PinPair> pairs;
  for (const CopperPad& pad : copper.pads) {
    const auto [first, isFirst] = firstOf.try_emplace(joined.groupOf(pad.pin), pad.pin);
    if (!isFirst) pairs.emplace_back(first->second, pad.pin);
  }
  return pairs;
}

}  // namespace

bool holdsOnePin(const DbConn& connection) {
  if (hasVia(connection)) return false;
  if ((connection.fromComp == 0) != (connection.toComp == 0)) return !hasTrack(connection);
  // Without corners this is not called, so corner[0] is read only where there is one.
  const auto isAtStart = [&](const DbCrn& corner) {
    return placeOf(corner) == placeOf(connection.corner[0]);
  };
  return connection.fromComp != 0 && connection.fromComp == connection.toComp &&
         connection.fromPin == connection.toPin &&
         std::ranges::all_of(cornersOf(connection), isAtStart);
}

bool NetTrace::freesVias() const {
  return std::any_of(routes.begin(), routes.end(), [](const Route& r) { return r.freesVia; });
}

void NetTrace::takeRoutes(const CopperGraph& graph) {
  auto found = routesOver(graph);
  complete = found.has_value();
  if (complete) routes = std::move(*found);
}

void NetTrace::addWires() {
  for (const auto& [from, to] : copper.wires)
    routes.push_back(linkBetween(copper, copper.padOf(from), copper.padOf(to)));
}

NetTrace traceNet(int net, const std::vector<const DbConn*>& connections, ViaCheck viaCheck,
                  const std::vector<const DbConn*>& others) {
  NetTrace trace;
  trace.copper = collectCopper(net, connections, trace.stays);
  // Walks the pads, so the copper must have been collected before.
  trace.copper.joinedElsewhere = joinedBy(others, trace.copper);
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
  trace.addWires();
  // Comes last, so that the wires are checked as well.
  if (viaCheck == ViaCheck::kOn) {
    for (Route& route : trace.routes) route.freesVia = markFreeVias(route.corners);
  }
  return trace;
}
