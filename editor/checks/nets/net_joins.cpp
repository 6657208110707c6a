// Whether the pins of a net reach its plane.
#include "editor/checks/nets/net_checks.h"
#include "editor/clearances/markers.h"
#include "editor/edits/edited_connections.h"
#include "editor/edits/net_membership.h"
#include "editor/pour/pour.h"
#include "zibdb/copper.h"

int NetCheckDispersion(int net) {
  if (!GeoNetOnPlane(net)) return 1;
  bool allReach = true;
  for (const auto [component, pin] : edits::pinsOfNet(net)) {
    const PlacedPad pad(latestComp(component), pin);
    // A pin without a pad is passed over and does not change the answer. The loop goes on after a
    // pin that is cut off, so that one call marks them all.
    if (!pad || GeoPinReachesPlane(component, pin, net)) continue;
    addMarker({kErrPlaneNotReached, pad.at, 0, Party::pad(latestComp(component), pin)});
    allReach = false;
  }
  return allReach;
}
