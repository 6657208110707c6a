// A plane layer is copper of one net all over. Pours on it cut out zones of other nets.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "editor/pour/pour.h"
#include "zibdb/pin.h"
#include "zibdb/routed_copper.h"

namespace pour {

/// Finds the planes and their zones, and gives each a subnet. The result is what is wrong with
/// them.
std::vector<std::string> GeoPlaneMark();

/// From the next GeoPlaneMark on a plane joins only what lies in one of its pieces.
void setPlanePieces(std::span<const PlaneJoint> joints);

/// Joins the subnet with every plane and zone of the net that a pad at that place lies in.
int GeoPadPlaneAlias(int subnet, Point at, int padstack, int net);

/// Joins the pin with copper that reaches it on the layer, if that can join it. 0: on all layers.
void joinPin(Pin pin, int layer, int subnet);

/// Joins the pins that have a thermal on the layer, or a via to it, with their plane.
void joinThermalPins(int layer);

bool hasThermalsAtHand();  ///< between GeoThermInit and GeoThermFree: a view shows them

int reachFrom(const DbConn& connection, int first);  ///< the last corner that its copper leads to

std::optional<PlacedPad> placedPad(int component, int pin);  ///< as the open edit has it

}  // namespace pour
