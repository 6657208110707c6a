// A pad that has left a net is foreign to that net's copper: what lay on it would be a short now.
#pragma once

#include "editor/edits/edited_connections.h"

namespace edits {

/// Unroutes the net's tracks and vias wherever they come too near the pad, also those that only
/// pass over it.
void clearPad(EditedConnections& connections, Pin pin, int net);

/// A free via of the net that is too near the pad, which no unrouting takes away; 0 none.
int freeViaAtPad(const EditedConnections& connections, Pin pin, int net);

}  // namespace edits
