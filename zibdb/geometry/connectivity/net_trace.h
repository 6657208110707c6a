// From the connections of a net to its copper, and from there to new connections.
#pragma once

#include <functional>
#include <vector>

#include "zibdb/geometry/connectivity/copper_routes.h"
#include "zibdb/geometry/connectivity/net_copper.h"
#include "zibdb/records.h"

/// A net that has just begun, or has lost all other pins: there is nothing to connect.
bool holdsOnePin(const DbConn& connection);

struct NetTrace {
  NetCopper copper;
  std::vector<bool> stays;    ///< by given connection: it is not touched
  std::vector<Route> routes;  ///< in place of those that do not stay
  bool complete = false;      ///< else there is copper that connections cannot express

  void takeRoutes(const CopperGraph& graph);
  void addWires();  ///< of jumpers, where they have been lost

  /// Without pads there is nothing to connect: the copper becomes obstacles.
  bool isLoose() const { return copper.pads.empty(); }
  bool freesVias() const;
};

enum class ViaCheck { kOff, kOn };

NetTrace traceNet(int net, const std::vector<const DbConn*>& connections, ViaCheck viaCheck,
                  const std::vector<const DbConn*>& others = {});

/// What a pin is on a high-speed net.
enum PinRole { kLoad = 1, kSource = 2, kTerminator = 4, kAnyRole = 7 };
PinRole roleOf(Pin pin);

/// Unrouted connections that chain the pins of a high-speed net.
std::vector<Route> chainPins(const NetCopper& copper);

/// Shows an obstacle for each track and via. The record is the caller's until the next one.
void visitObstacles(const NetCopper& copper, const std::function<void(DbObs* obstacle)>& visit);
