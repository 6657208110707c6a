// Deletes components and closes their nets around them. Copper that led to their pads stays as far
// as it still has two ends to join.
#include <algorithm>
#include <set>

#include "editor/base/meanwhile.h"
#include "editor/base/shared_texts.h"
#include "editor/clearances/object_list.h"
#include "editor/dialogs/component_edits.h"
#include "editor/dialogs/forms/record_edit.h"
#include "editor/edits/connection_corners.h"
#include "editor/edits/net_membership.h"
#include "editor/edits/owned_drawing.h"
#include "editor/edits/reconnect.h"
#include "editor/router/router_state.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/library/library_manager.h"
#include "zibdb.h"
#include "zibdb/busy_cursor.h"
#include "zibdb/scratch.h"

namespace dialogs {

namespace {

using enum EditedConnections::State;

enum Text { kSoManyConnected = 64432, kDeleteOne = 64481, kDeleteMany = 64482 };

bool goesUnasked(const std::vector<AltView>& entries) {
  const auto allAre = [&](int kinds) {
    return std::ranges::all_of(entries, [=](auto& one) { return FrViaIsFreeVia(one.id, kinds); });
  };
  return std::ranges::any_of(entries, [](auto& one) { return one.flags & kAltExists; }) ||
         allAre(kFreeViaOrTestPoint) || allAre(kJumper);
}

void ask(const std::vector<AltView>& entries) {
  confirm(0, entries.size() == 1 ? messageText(kDeleteOne, componentName(entries[0].id))
                                 : messageText(kDeleteMany, entries.size()));
  const auto connected =
      std::ranges::count_if(entries, [](auto& one) { return ConnCompFirst(one.id) != 0; });
  if (connected > 0) confirm(0, messageText(kSoManyConnected, connected));
}

/// One unrouted segment stays, between the copper at both ends.
void dropLooseMiddle(DbConn& connection) {
  int first = 0, last = lastCorner(connection) - 1;
  while (first < last && connection.corner[first].layer != 0) ++first;
  while (last > first && connection.corner[last].layer != 0) --last;
  if (last > first) ConnCrnDelete(&connection, first + 1, last - first);
}

/// Lets the router lead an unrouted end to whatever of the net is nearer.
void connReconnect(int id) {
  const ScratchConn connection;
  AltGet(kKindConnection, id, connection.get());
  const bool isTurned = connection->corner[0].layer == 0;
  if (isTurned) ConnReverse(connection.get());
  const int last = lastCorner(*connection);
  if (last < 2 || connection->corner[last - 1].layer != 0) return;

  const Meanwhile keptGoal(MzGoal, MzGoal);
  MzGoal.connIndex = id;
  MzGoal.objIndex = AltLoadPtr(AltGetObj(kKindConnection, id))->view.obj;
  MzGoal.crn1Index = last - 1;
  MzGoal.crn2Index = last;
  putInEdit(kKindConnection, id, connection.get(), 0);
  UrRecon(0, 0);
  if (!isTurned) return;
  AltGet(kKindConnection, id, connection.get());
  ConnReverse(connection.get());
  putInEdit(kKindConnection, id, connection.get(), 0);
}

class Deletion {
 public:
  explicit Deletion(const std::vector<AltView>& entries) {
    for (const AltView& entry : entries) components_.insert(entry.id);
  }

  void run() {
    markDeleted();
    restoreRoutes();
    EditedConnections connections;
    loosenRoutes(connections);
    for (const int component : components_) leaveNets(connections, component);
    checkAltConns(connections);
  }

 private:
  void markDeleted() const;
  static void restoreRoutes();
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

/// A drag may have pulled them along.
void Deletion::restoreRoutes() {
  for (const AltView& entry : editEntries(kKindConnection))
    if (!(entry.flags & (kAltCreated | kAltDeleted)))
      putInEdit(kKindConnection, entry.id, ConnGetPtr(entry.id), 0);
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
  int crossing;
  connReduce(connection.get());
  ConnUnwind(connection.get(), 0, lastCorner(*connection), &crossing);
  dropLooseMiddle(*connection);
  connections.put(id, *connection);
  if (!AltGetObj(kKindNet, connection->net))  // for those who hear of the edit
    putInEdit(kKindNet, connection->net, NetGetPtr(connection->net), 0);
  return true;
}

}  // namespace

}  // namespace dialogs

int UcCompDelete(int asks) {
  using namespace dialogs;
  const bool commits = !Ui || !Ui->graphic;
  const std::vector<AltView> entries = selectedEntries(kKindComponent);
  const bool isDone = attempt([&] {
    if (asks && !goesUnasked(entries)) ask(entries);
    const BusyCursor busy;
    Deletion(entries).run();
  });
  if (!isDone) {
    if (commits) AltPop(0), UStatusText(LangStr(shared_text::kCancelled));
    return 0;
  }
  if (LibManUsesOwnDb() || (Ui && Ui->kind == kPlaceWindow))
    changeHeader([](dbView& header) { header.flags |= kPendingConnections; });
  if (commits) commitEdit();
  return 1;
}
