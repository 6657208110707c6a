// Rebuilding nets from their segments: what touches becomes connections, and what is open is
// linked by the rules of the net.
//
// The records of a net are replaced when the new ones hold all its copper; else they stay.
#include <algorithm>
#include <cstring>

#include "zibdb/board_tables.h"
#include "zibdb/core/overlay/aftermath.h"
#include "zibdb/core/tables/net_table.h"
#include "zibdb/geometry.h"
#include "zibdb/geometry/connections/connection_replacement.h"
#include "zibdb/geometry/connectivity/net_chaining.h"
#include "zibdb/geometry/connectivity/segment_lists.h"
#include "zibdb/overlay.h"

namespace {

/// Replaces `old`, which the trace was collected from; false: all stays as it is.
bool chain(NetTrace& trace, const std::vector<OldConnection>& old) {
  if (trace.copper.pads.size() < 2) return false;
  cutAtJunctions(trace.copper);
  // Stubs change the copper after the first cut, so it is cut once more before the graph is built
  // from it.
  if (addStubs(trace.copper)) cutAtJunctions(trace.copper);
  CopperGraph graph(trace.copper);
  chainCopper(graph);
  trace.takeRoutes(graph);
  trace.addWires();
  TableStore tables;
  return replaceConnections(old, trace, tables) != kNotReplaced;
}

/// Nodes of nets are known to the connections alone that end there.
bool endsAtNode(const DbConn& connection) {
  // Component 0 with a pin other than 0 is a node: 0/7 is one, 0/0 is not.
  return (connection.fromComp == 0 && connection.fromPin != 0) ||
         (connection.toComp == 0 && connection.toPin != 0);
}

void chainStored(int net) {
  std::vector<OldConnection> old = storedConnections(net);
  // Connections that end at nodes drop out of `old` first, so they are neither given to
  // collectCopper nor replaced, and stay in the tables.
  std::erase_if(old, [](const OldConnection& c) { return endsAtNode(*c.record); });
  NetTrace trace;
  trace.copper = collectCopper(net, recordsOf(old), trace.stays);
  chain(trace, old);
}

// Nothing is passed as old, so connections are only added. The list is emptied on success alone;
// otherwise its copper stays for ReconnGetSeg or a later try.
void chainListed(SegmentLists& lists, int net) {
  if (!lists.has(net)) return;
  lists.claimFor(net);
  NetTrace trace;
  trace.copper = lists.at(net).copper(net);
  if (chain(trace, {})) lists.at(net).clear();
}

bool isLeftAlone(const DbNet& net) {
  return (net.flags & kNetNotSelectable) || (net.reconnection & kReconnectNone);
}

/// Widths that a net lacks are those of its first tracks.
bool completeWidths(DbNet& net, const DbConn& connection) {
  const DbNet before = net;
  for (int i = 0; i + 1 < connection.cornerCount; ++i) {
    const int width = connection.corner[i].width;
    if (net.minWidth == 0) {
      // With both limits 0, connWidth 8 and tracks of 0 and 12, the first pass sets the minimum to
      // 8 and leaves the maximum at 0; the second sets the maximum to 12.
      net.minWidth = width > 0 ? width : net.connWidth > 0 ? net.connWidth : net.maxWidth;
    }
    if (net.maxWidth == 0) net.maxWidth = width;
  }
  return net.minWidth != before.minWidth || net.maxWidth != before.maxWidth;
}

SegmentLists& requireLists() {
  // The dereference below relies on ComErrInt not returning.
  if (!activeDb->segments) ComErrInt(5234087, 1585);
  return *activeDb->segments;
}

}  // namespace

void NetSegRepair() {
  const DbBlock& db = requireDb(5233264, 91);
  const Aftermath aftermath;
  if (AltGetDepth() > 0) return;
  for (int id = db.header.netCount; id > 0; --id) {
    DbNet net;
    NetGet(id, &net);
    net.flags &= ~kNetLooseEnds;
    // Stored before chaining, as putting this copy back later would undo whatever chaining had
    // written to the net.
    NetPut(id, &net);
    if (!isLeftAlone(net)) chainStored(id);
  }
}

void ReconnAddSeg(const DbConn* connection) {
  DbBlock& db = requireDb(5234201, 104);
  if (connection->net < 0 || connection->net > kMaxNets) ComErrInt(5234049, connection->net);
  if (connection->net > 0) {
    DbNet net;
    NetGet(connection->net, &net);
    if (completeWidths(net, *connection)) NetPut(connection->net, &net);
  }
  // The lists come into being with the first piece added. From then on SegReconn works from them
  // instead of the stored connections, until ReconnNet drops them.
  if (!db.segments) db.segments = std::make_unique<SegmentLists>();
  db.segments->add(*connection);
}

// Each successful call takes one item out and returns 1; 0 tells that the net has none left, and
// `connection` is then untouched.
int ReconnGetSeg(int net, DbConn* connection) {
  const DbBlock& db = requireDb(5234204, 118);
  if (net < 1 || net > db.header.netCount) ComErrInt(5234086, net);
  SegmentLists& lists = requireLists();
  if (!lists.has(net) || lists.at(net).items().empty()) return 0;
  std::memset(connection, 0, connectionSize(0));
  connection->net = int16_t(net);
  lists.at(net).takeNewest(*connection);
  return 1;
}

void SegReconn(int net) {
  DbBlock& db = requireDb(5234231, 129);
  const Aftermath aftermath;
  if (AltGetDepth() > 0) return;
  if (!db.segments) {
    if (net != 0) chainStored(net);
  } else if (net != 0) {
    chainListed(*db.segments, net);
  } else {
    // List 0 is the free copper itself, so claiming starts at 1. A free piece that touches two
    // nets goes to the lower number. Nothing is chained here.
    for (int id = 1; id < db.segments->count(); ++id) db.segments->claimFor(id);
  }
}

void ReconnNet(int net) {
  DbBlock& db = requireDb(5234261, 142);
  const Aftermath aftermath;
  db.segments.reset();
  if (AltGetDepth() > 0) return;  // who opened the edit retraces the nets after it
  const DbNet record = *NetGetPtr(net);
  if (!isLeftAlone(record) && !SegSkipNet(net)) chainStored(net);
}

// Gives 1 for a net with a plane layer of its own and at least 50 connections with track; 49 still
// give 0. The connections are read only after the other tests have passed.
int SegSkipNet(int net) {
  constexpr int kManyRoutes = 50;
  const DbBlock& db = requireDb(5234262, 151);
  if (!(NetGetPtr(net)->flags & kNetPlaneLayers)) return 0;
  const auto isOwnPlane = [net](int layer) {
    DbAttr attribute;
    return AttrGet(kAttrNetPlane, kKindNet, net, layer, &attribute) &&
           (LevGetPtr(layer)->flags & kLayerPlane);
  };
  int layer = db.header.layerCount;
  while (layer > 0 && !isOwnPlane(layer)) --layer;
  if (layer == 0) return 0;
  const std::vector<OldConnection> connections = storedConnections(net);
  return std::ranges::count_if(connections, [](const OldConnection& c) {
           return hasTrack(*c.record);
         }) >= kManyRoutes;
}
