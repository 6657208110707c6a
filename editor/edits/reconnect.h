// Keeps a net sensible after one of its connections, the held one, was edited by hand. All of it
// works inside the caller's open level.
#pragma once

#include "editor/edits/held_span.h"
#include "zibdb/extents.h"
#include "zibdb/records.h"

enum Reconnection : int {
  kReconnectionRefused = 0,  ///< the held connection is as it was
  kReconnected = 1,
  kReconnectedWithLink = 2,  ///< and a new connection keeps the pin that it left in the net
};

/// Leads the unrouted rest of the held connection to the nearest pad or track of its net; with
/// `duplicate` it locks the connection and doubles it instead. Only connections of the open edit
/// are looked at: `loadNet` first puts the whole net there.
Reconnection UrRecon(HeldSpan& held, int duplicate, int loadNet);

/// Moves the connections that followed the held one's old track onto its edited one, and takes the
/// loops out of all of them. No track outside `area` swings along. False where a via that the edit
/// has moved stays at its old place for others.
bool removeEditLoops(HeldSpan& held, const Extents& area);

/// Makes one of two unrouted segments in a row, between corners `from` and `to`; where `to` went.
int mergeUnroutedRuns(DbConn* connection, int from, int to);

/// Joins the net's pins anew by the shortest ways, around the copper that they have. All its
/// connections come into the open edit.
bool reconnectNetInEdit(int net);
