// Components in the open edit, and the connections that follow them.
#pragma once

#include <span>

#include "zibdb/numbers.h"

void moveComponent(DbComp& component, Point way);  ///< its origin and its extents
void CompExtentsFromAlt(int id, DbComp* component);

/// Deletes them and joins their nets around them. It may refuse (refusal.h).
void deleteComponents(std::span<const int> components);

/// The connections of those that the edit has moved become straight and unrouted.
void unrouteMovedParts();

/// Brings the connections of the edit's components into it and back onto their pads. What no longer
/// meets its pad's copper is open.
void UcConnAltRepair();
/// Takes a pin out of a net; the connections that met there are joined. One that is left over is
/// deleted, or (without `dropLast`) may be cut off the pin and marked kAltDeleted | kAltRejoined.
/// Routes that are kept are cut back until they are clear of the pad.
void UcConnJoinAtPin(int component, int pin, int net, int keepRoutes, int dropLast);
void UcConnAddPin(int component, int pin, int net);
