// Deletes components and closes their nets around them. Copper that led to their pads stays as far
// as it still has two ends to join.
#include <algorithm>
#include <set>

#include "editor/edits/component_edits.h"
#include "editor/edits/connection_corners.h"
#include "editor/edits/layer_changes.h"
#include "editor/edits/net_membership.h"
#include "editor/edits/owned_drawing.h"
#include "editor/edits/reconnect.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/routed_copper.h"
#include "zibdb/scratch.h"

namespace edits {

namespace {

using enum EditedConnections::State;

/// One unrouted segment stays, between the copper at both ends.
void dropLooseMiddle(DbConn& connection) {
  int first = 0, last = lastCorner(connection) - 1;
  while (first < last && connection.corner[first].layer != 0) ++first;
  while (last > first && connection.corner[last].layer != 0) --last;
  if (last > first) ConnCrnDelete(&connection, first + 1, last - first);
}

/// Where a pad has gone in which the route went on: its tracks have nothing between them.
std::vector<Point> seamsOf(const DbConn& connection) {
  std::vector<Point> seams;
  for (int i = 1; i + 1 < lastCorner(connection); ++i)
    if (connection.corner[i].layer == 0 &&
        placeOf(connection.corner[i]) == placeOf(connection.corner[i + 1]))
      seams.push_back(placeOf(connection.corner[i]));
  return seams;
}

/// Unroutes what follows the change of layer there.
void openAt(Point seam, DbConn& connection) {
  for (int i = 1; i < lastCorner(connection); ++i) {
    DbCrn& corner = connection.corner[i];
    if (placeOf(corner) != seam || !changesLayer(connection, i)) continue;
    if (startsArc(connection, i)) eraseCorners(connection, i + 1);
    corner.via = corner.layer = 0;
  }
}

/// Lets the router lead an unrouted end to whatever of the net is nearer.
void connReconnect(int id) {
  const ScratchConn connection;
  AltGet(kKindConnection, id, connection.get());
  const bool isTurned = connection->corner[0].layer == 0;
  if (isTurned) ConnReverse(connection.get());
  const int last = lastCorner(*connection);
  if (last < 2 || connection->corner[last - 1].layer != 0) return;

  HeldSpan span{id, AltLoadPtr(AltGetObj(kKindConnection, id))->view.obj, last - 1, last};
  putInEdit(kKindConnection, id, connection.get(), 0);
  UrRecon(span, 0, 0);
  if (!isTurned) return;
  AltGet(kKindConnection, id, connection.get());
  ConnReverse(connection.get());
  putInEdit(kKindConnection, id, connection.get(), 0);
}

class Deletion {
 public:
  explicit Deletion(std::span<const int> components)
      : components_(components.begin(), components.end()) {}

  void run() {
    markDeleted();
    EditedConnections connections;
    loosenRoutes(connections);
    for (const int component : components_) leaveNets(connections, component);
    checkAltConns(connections);
  }

 private:
  void markDeleted() const;
  void loosenRoutes(EditedConnections& connections);
  static void leaveNets(EditedConnections& connections, int component);
  void checkAltConns(EditedConnections& connections);
  Pin connFindEnd(const DbConn& connection) const;
  bool settleEnds(EditedConnections& connections, int id) const;

  std::set<int> components_;
  std::set<int> touched_;  ///< the connections that ended on them
};

/// Their attributes go with the commit.
void Deletion::markDeleted() const {
  OwnedDrawing drawing;
  for (const int id : components_) {
    DbComp component;
    AltGet(kKindComponent, id, &component);
    putInEdit(kKindComponent, id, &component, kAltDeleted);
    drawing.remove(-id);
  }
}

void Deletion::loosenRoutes(EditedConnections& connections) {
  for (const int component : components_)
    for (const int id : connections.at(component)) touched_.insert(id);
  const ScratchConn connection;
  for (const int id : touched_) {
    ConnCpy(connection.get(), &connections.get(id));
    if (connection->cornerCount < 2) continue;
    if (components_.contains(connection->fromComp)) loosenFromEnd(*connection);
    if (components_.contains(connection->toComp)) loosenToEnd(*connection);
    connections.put(id, *connection, connections.stateOf(id));
  }
}

void Deletion::leaveNets(EditedConnections& connections, int component) {
  std::set<int> pads;
  for (const int id : connections.at(component))
    for (const Pin end : {fromPin(connections.get(id)), toPin(connections.get(id))})
      if (end.component == component) pads.insert(end.pad);
  for (const int pad : pads) {
    const int net = connections.netAt({component, pad});
    if (net > 0)
      takeOutOfNet(connections, {component, pad}, net, {.dropLast = true, .padStays = false});
  }
}

/// Each connection that ended on them gets another end, or goes.
void Deletion::checkAltConns(EditedConnections& connections) {
  std::erase_if(touched_, [&](int id) { return !settleEnds(connections, id); });
  for (const int id : touched_) connReconnect(id);
}

/// Another pin of the net, for a `to` end that is free.
Pin Deletion::connFindEnd(const DbConn& connection) const {
  for (int id = ConnNetFirst(connection.net); id != 0; id = ConnNetNext(id))
    for (const Pin end : {fromPin(*ConnGetPtr(id)), toPin(*ConnGetPtr(id))})
      if (end.component != 0 && !components_.contains(end.component) && end != fromPin(connection))
        return end;
  return {};
}

/// Whether the connection stays.
bool Deletion::settleEnds(EditedConnections& connections, int id) const {
  if (connections.stateOf(id) != kLive) return false;
  const ScratchConn connection;
  ConnCpy(connection.get(), &connections.get(id));
  const auto isGone = [&](int component) {
    return component == 0 || components_.contains(component);
  };
  if (isGone(connection->fromComp)) ConnReverse(connection.get());
  if (isGone(connection->toComp)) {
    const Pin other = isGone(connection->fromComp) ? Pin{} : connFindEnd(*connection);
    if (other.component == 0 || connection->cornerCount < 2) {
      connections.put(id, connections.get(id), kDeleted);
      return false;
    }
    setToPin(*connection, other);
    loosenToEnd(*connection);
    moveTo(connection->corner[lastCorner(*connection)], placeOf(other));
  }
  const std::vector<Point> seams = seamsOf(*connection);
  int crossing;
  connReduce(connection.get());
  ConnUnwind(connection.get(), 0, lastCorner(*connection), &crossing);
  for (const Point seam : seams)
    if (!mayChangeLayerAt(seam, id, *connection)) openAt(seam, *connection);
  dropLooseMiddle(*connection);
  connections.put(id, *connection);
  if (!AltGetObj(kKindNet, connection->net))  // for those who hear of the edit
    putInEdit(kKindNet, connection->net, NetGetPtr(connection->net), 0);
  return true;
}

}  // namespace

}  // namespace edits

void deleteComponents(std::span<const int> components) { edits::Deletion(components).run(); }
