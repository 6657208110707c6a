// A pad that has left a net is foreign to that net's copper: what lay on it would be a short now.
#pragma once

#include <string>

#include "editor/edits/edited_connections.h"

namespace edits {

/// Unroutes the net's tracks and vias wherever they come too near the pad, also those that only
/// pass over it.
void clearPad(EditedConnections& connections, Pin pin, int net);

/// Asks whether what no unrouting takes away may stay: a free via or an area of the net that is too
/// near the pad, or another pad that touches it. Empty for nothing.
std::string copperAtPad(const EditedConnections& connections, Pin pin, int net);

}  // namespace edits
