// Whether the pins of a net hang together, and whether they reach its plane.
#include "editor/checks/checks.h"
#include "editor/checks/nets/net_checks.h"
#include "editor/checks/trial.h"
#include "editor/clearances/markers.h"
#include "editor/pour/pour.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/disjoint_sets.h"

namespace {

using Pin = std::pair<int, int>;  ///< component and pad

/// Numbered from 0.
std::map<Pin, int> pinsOf(const std::vector<int>& connections) {
  std::map<Pin, int> pins;
  for (const int id : connections) {
    const DbConn& connection = latestConn(id);
    for (const Pin& end :
         {Pin{connection.fromComp, connection.fromPin}, Pin{connection.toComp, connection.toPin}})
      if (end.first != 0) pins.try_emplace(end, int(pins.size()));
  }
  return pins;
}

}  // namespace

int NetCheck(int net) {
  const std::vector<int> connections = latestConnectionsOfNet(net);
  const std::map<Pin, int> pins = pinsOf(connections);
  DisjointSets groups(int(pins.size()));
  int count = groups.size();
  for (const int id : connections) {
    const DbConn& c = latestConn(id);
    if (c.fromComp != 0 && c.toComp != 0)
      count -= groups.join(pins.at({c.fromComp, c.fromPin}), pins.at({c.toComp, c.toPin}));
  }
  return count;
}

int NetCheckDispersion(int net) {
  if (!GeoNetOnPlane(net)) return 1;
  bool allReach = true;
  for (const auto& [end, number] : pinsOf(latestConnectionsOfNet(net))) {
    const auto [component, pin] = end;
    const PlacedPad pad(latestComp(component), pin);
    if (!pad || GeoPinReachesPlane(component, pin, net)) continue;
    addMarker({kErrPlaneNotReached, pad.at, 0, Party::pad(latestComp(component), pin)});
    allReach = false;
  }
  return allReach;
}
