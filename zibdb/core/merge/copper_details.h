// How copper that both sides of a copy have is locked, and of what kinds its vias are.
//
// Each follows the side that alone has changed it, whichever tracks the net has. So nobody loses a
// track to another's locks or vias. Else it is as with the tracks that stay, or as on the board. So
// are vias of a kind that the board lacks.
#pragma once

#include "zibdb/core/merge/copper_choice.h"

/// On the connections that stay or come; whether any has changed.
bool settleDetails(const Merging& merge, const SidesOfNets& sides, const CopperChoice& choice);
