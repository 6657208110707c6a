// Keeps a net sensible after one of its connections was edited by hand. All of it works on the
// router's goal (its connection and corner pair), inside the caller's open level.
#pragma once

#include "zibdb/records.h"

enum Reconnection : int {
  kReconnectionRefused = 0,  ///< the goal is as it was
  kReconnected = 1,
  kReconnectedWithLink = 2,  ///< and a new connection keeps the pin that it left in the net
};

/// Leads the unrouted rest of the goal's connection to the nearest pad or track of its net; with
/// `duplicate` it locks the connection and doubles it instead. Only connections of the open edit
/// are looked at: `loadNet` first puts the whole net there.
Reconnection UrRecon(int duplicate, int loadNet);

/// Moves the connections that followed the goal's old track onto its edited one, and takes the
/// loops out of all of them.
void removeEditLoops();

/// Makes one of two unrouted segments in a row, between corners `from` and `to`; where `to` went.
int mergeUnroutedRuns(DbConn* connection, int from, int to);
