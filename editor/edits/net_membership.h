// Takes pins out of nets and puts them in, by editing the few connections concerned.
//
// A net is nothing but its connections. A pin leaves it when those that met there are joined to
// each other; it enters through a new unrouted connection from the nearest member.
#pragma once

#include "editor/edits/edited_connections.h"

int NetCheck(int net);  ///< into how many groups its pins fall, as the open edit has it

namespace edits {

struct Leaving {
  bool keepRoutes = true;  ///< else what is joined becomes a straight unrouted connection
  bool dropLast = false;   ///< a connection without a partner goes, rather than being cut off
  bool padStays = true;    ///< so none of the net's copper may stay near it
};
void takeOutOfNet(EditedConnections& connections, Pin pin, int net, Leaving how);
/// The same after a question, where copper of the net would stay at the pad.
void leaveNet(EditedConnections& connections, Pin pin, int net, Leaving how);
void putIntoNet(EditedConnections& connections, Pin pin, int net);
void addUnrouted(EditedConnections& connections, Pin from, Pin to, int net);

/// After pins have left or entered a net: connections with a free end go, or with `keepCut` stay.
/// Asks before the last pin goes, and refuses a net that has fallen apart.
void pinNetCheck(EditedConnections& connections, int net, bool keepCut);

}  // namespace edits
