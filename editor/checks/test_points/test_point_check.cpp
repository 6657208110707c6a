// Nets that need a test point must have one that a probe can reach.
#include "editor/checks/checks.h"
#include "editor/checks/test_points/test_points.h"
#include "editor/checks/trial.h"
#include "editor/clearances/markers.h"
#include "zibdb.h"
#include "zibdb/copper.h"

namespace {

// Left at its defaults, it tells that the net has a test point but not where. That is enough for a
// pin that goes through the board, as its pitch is not measured.
struct TestPoint {
  Point at;
  int padstack;  ///< 0: a pin that goes through the board
  int layer;
  Party party;
};

/// The padstack of a test point that is a component; 0 for other components.
int padstackOfFree(int component) {
  return FrViaIsFreeVia(component, kTestPoint) ? PlacedPad(latestComp(component), 1).padstack : 0;
}

bool isThroughPin(int component, int pin) {
  return component != 0 && PlacedPad(latestComp(component), pin) && !ThruIsSMT(component, pin);
}

// Looks first for test points that are components at the ends, then for through pins if the board
// lets them serve, then for vias along the way. The first hit decides.
std::optional<TestPoint> firstTestPointOf(int id) {
  const DbConn& c = latestConn(id);
  // A corner has the layer of the piece that starts there, so the last piece has that of the last
  // corner but one: index 2 of 4 corners. With a single corner the index stays 0.
  const int endLayer = c.corner[std::max(c.cornerCount - 2, 0)].layer;
  for (const auto& [component, layer] : {std::pair<int, int>(c.fromComp, c.corner[0].layer),
                                         std::pair<int, int>(c.toComp, endLayer)}) {
    if (const int padstack = padstackOfFree(component)) {
      const DbComp& via = latestComp(component);
      return TestPoint{{via.x, via.y}, padstack, layer, Party::pad(via, 1)};
    }
  }
  if (boardHeader().testPinsThrough &&
      (isThroughPin(c.fromComp, c.fromPin) || isThroughPin(c.toComp, c.toPin)))
    return TestPoint{};
  for (const DbCrn& corner : cornersOf(c))
    if (isTestPadstack(corner.via))
      return TestPoint{placeOf(corner), corner.via, corner.layer, Party::connection(id)};
  return std::nullopt;
}

std::optional<TestPoint> testPointOf(int net) {
  for (const int id : latestConnectionsOfNet(net))
    if (const std::optional<TestPoint> found = firstTestPointOf(id)) return found;
  return std::nullopt;
}

using Violations = std::vector<Violation>;

void checkPitch(const TestPoint& point, const TestPointMap& others, Violations& found) {
  const auto near = point.padstack ? others.tooNear(point.at, point.padstack) : std::nullopt;
  if (!near) return;
  // Without a component to name, the other party stays empty.
  const Party other = near->component ? Party::pad(latestComp(near->component), 1) : Party{};
  found.push_back({kErrTestPointPitch, point.at, point.layer, point.party, other, near->distance,
                   boardHeader().testPitch});
}

void checkCover(int id, Violations& found) {
  const DbConn& connection = latestConn(id);
  for (int i = 0; i < connection.cornerCount; ++i) {
    const DbCrn& corner = connection.corner[i];
    // Only the first and last corners can have a component. A free test point there counts with
    // its own padstack, before the via of the corner.
    const int end = i == 0                        ? connection.fromComp
                    : i == lastCorner(connection) ? connection.toComp
                                                  : 0;
    const int padstack = padstackOfFree(end) ? padstackOfFree(end) : corner.via;
    if (const int cover = isTestPadstack(padstack) ? tpOverComp(corner.x, corner.y, padstack) : 0) {
      found.push_back({kErrTestPointCovered, placeOf(corner), corner.layer,
                       Party::pad(latestComp(cover), 0), Party::connection(id, i)});
    }
  }
}

Violations violationsOfAll() {
  Violations found;
  const TestPointMap all;
  for (int net = 1; net <= boardHeader().netCount; ++net) {
    if (!(NetGetPtr(net)->flags & kNetTestPoint)) continue;
    const std::vector<int> connections = latestConnectionsOfNet(net);
    if (const std::optional<TestPoint> point = testPointOf(net)) {
      checkPitch(*point, all, found);
    } else if (!connections.empty()) {
      // A net without connections has no corner to mark and is passed over.
      const int first = connections.front();
      found.push_back(
          {kErrNoTestPoint, placeOf(latestConn(first).corner[0]), 0, Party::connection(first)});
    }
    // Covers are looked for in all connections of the net, also when it has its test point.
    for (const int id : connections) checkCover(id, found);
  }
  return found;
}

}  // namespace

int tpNetCheck(int net) { return testPointOf(net).has_value(); }

void tpCheckAll() {
  renewMarkers(
      [](const DbError& marker) {
        // This compares the numbers of the types, so a type that belongs to this check must lie
        // between these two to be renewed with the others.
        return marker.type >= kErrNoTestPoint && marker.type <= kErrTestPointCovered &&
               !(marker.flags & kMarkerStays);
      },
      violationsOfAll());
}
