// Storing what a trace has made, and telling the debugger of it.
#pragma once

#include "zibdb/disjoint_sets.h"
#include "zibdb/geometry/connections/connection_store.h"
#include "zibdb/geometry/connectivity/net_trace.h"

/// Stores traced connections, marks those that go through planes, and writes them to the debug
/// output when that is wanted.
class TraceWriter {
 public:
  TraceWriter(const NetTrace& trace, ConnectionStore& store);
  void add(const Route& route);
  void addObstacles();
  void markThroughPlane(DbConn* stored);

 private:
  const NetTrace& trace_;
  ConnectionStore& store_;
  DisjointSets planes_;  ///< of pads
};

/// To the debugger's output, while ReconnSetTrace has turned that on.
void writeTrace(const char* label, int id, const DbConn& connection);
