// Where the points of a dimension go: beside which edge of the board they lie, and which pad or
// corner of the outline gives them their coordinate.
#pragma once

#include "editor/tools/dimensions/dimension.h"

/// Inside the board and beyond its corners the last zone holds, which `memory` keeps.
Zone dimZoneOf(Point p, Zone& memory);

/// By the snap mode in force. The coordinate that the zone measures becomes that of the target.
Point dimSnap(Point p, Zone zone);
void dimForgetMissingOutline();  ///< it is complained about once for each dimension

/// The mark at the target of the last snap.
void dimShowTarget();
void dimHideTarget();
