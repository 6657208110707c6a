// Putting what a trace has made of a net's connections in their place.
//
// Nothing is changed before the whole net has been traced and all its copper found in the new
// connections. Those that come out as they were keep their records and ids.
#pragma once

#include "zibdb/geometry/connections/connection_store.h"
#include "zibdb/geometry/connectivity/net_trace.h"

struct OldConnection {
  int id;
  const DbConn* record;
};
std::vector<OldConnection> storedConnections(int net);
std::vector<const DbConn*> recordsOf(const std::vector<OldConnection>& connections);

/// How many vias became free, or kNotReplaced: the trace is incomplete, or there is no room for it.
constexpr int kNotReplaced = -1;
int replaceConnections(const std::vector<OldConnection>& old, const NetTrace& trace,
                       ConnectionStore& store);
